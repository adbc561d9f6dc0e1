#include "platform/device3d/gl_state.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace korvane {
namespace {

constexpr int passingBytes = 1 << 20;

constexpr GLenum compareFunctions[] = {GL_ALWAYS,  GL_NEVER,    GL_LESS,   GL_EQUAL, GL_LEQUAL,
                                       GL_GREATER, GL_NOTEQUAL, GL_GEQUAL, GL_ALWAYS};
constexpr GLenum blendFactors[] = {GL_ONE,
                                   GL_ZERO,
                                   GL_ONE,
                                   GL_SRC_COLOR,
                                   GL_ONE_MINUS_SRC_COLOR,
                                   GL_SRC_ALPHA,
                                   GL_ONE_MINUS_SRC_ALPHA,
                                   GL_DST_ALPHA,
                                   GL_ONE_MINUS_DST_ALPHA,
                                   GL_DST_COLOR,
                                   GL_ONE_MINUS_DST_COLOR};
constexpr GLenum stencilOperations[] = {GL_KEEP, GL_KEEP,   GL_ZERO,      GL_REPLACE,  GL_INCR,
                                        GL_DECR, GL_INVERT, GL_INCR_WRAP, GL_DECR_WRAP};

// Effect texts may write any number.
template <size_t size>
GLenum word(const GLenum (&words)[size], uint32_t value) {
    return words[value < size ? value : 0];
}

void enable(GLenum what, uint32_t on) { on ? glEnable(what) : glDisable(what); }

void applyDepth(const RenderStates& s) {
    enable(GL_DEPTH_TEST, s[RS_ZENABLE]);
    glDepthMask(s[RS_ZWRITEENABLE] != 0);
    glDepthFunc(word(compareFunctions, s[RS_ZFUNC]));
}

// Pictures are drawn upside down, so what turns clockwise on the screen is front to OpenGL.
void applyFaces(const RenderStates& s) {
    enable(GL_CULL_FACE, s[RS_CULLMODE] == CULL_CW || s[RS_CULLMODE] == CULL_CCW);
    glCullFace(s[RS_CULLMODE] == CULL_CW ? GL_FRONT : GL_BACK);
    glPolygonMode(GL_FRONT_AND_BACK, s[RS_FILLMODE] == FILL_WIREFRAME ? GL_LINE : GL_FILL);
}

void applyBlending(const RenderStates& s) {
    const GLboolean colours = s[RS_COLORWRITEENABLE] != 0;
    glColorMask(colours, colours, colours, colours);
    enable(GL_BLEND, s[RS_ALPHABLENDENABLE]);
    glBlendFunc(word(blendFactors, s[RS_SRCBLEND]), word(blendFactors, s[RS_DESTBLEND]));
}

// The four states of a side follow one another.
void applyStencilOf(GLenum side, RenderState first, const RenderStates& s) {
    const auto operation = [&](RenderState state) {
        return word(stencilOperations, s[first + state - RS_STENCILFUNC]);
    };
    glStencilFuncSeparate(side, word(compareFunctions, s[first]), GLint(s[RS_STENCILREF] & 0xff),
                          s[RS_STENCILMASK]);
    glStencilOpSeparate(side, operation(RS_STENCILFAIL), operation(RS_STENCILZFAIL),
                        operation(RS_STENCILPASS));
}

void applyStencil(const RenderStates& s) {
    enable(GL_STENCIL_TEST, s[RS_STENCILENABLE]);
    glStencilMask(s[RS_STENCILWRITEMASK]);
    applyStencilOf(GL_FRONT, RS_STENCILFUNC, s);
    applyStencilOf(GL_BACK, s[RS_TWOSIDEDSTENCILMODE] ? RS_CCW_STENCILFUNC : RS_STENCILFUNC, s);
}

void applyBias(const RenderStates& s) {
    const float bias = std::bit_cast<float>(s[RS_DEPTHBIAS]);
    const float slope = std::bit_cast<float>(s[RS_SLOPESCALEDEPTHBIAS]);
    for (const GLenum primitives : {GL_POLYGON_OFFSET_FILL, GL_POLYGON_OFFSET_LINE})
        enable(primitives, bias != 0 || slope != 0);
    glPolygonOffset(slope, bias * float(1 << 24)); // in steps of a 24-bit depth buffer
}

void applyRest(const RenderStates& s) {
    enable(GL_DITHER, s[RS_DITHERENABLE]);
    enable(GL_DEPTH_CLAMP, !s[RS_CLIPPING]);
    enable(GL_LINE_SMOOTH, s[RS_ANTIALIASEDLINEENABLE]);
}

struct StateGroup {
    RenderState first, last;
    void (*apply)(const RenderStates& states);
};

constexpr StateGroup groups[] = {
    {RS_ZENABLE, RS_ZFUNC, applyDepth},
    {RS_CULLMODE, RS_FILLMODE, applyFaces},
    {RS_COLORWRITEENABLE, RS_DESTBLEND, applyBlending},
    {RS_STENCILENABLE, RS_CCW_STENCILZFAIL, applyStencil},
    {RS_DEPTHBIAS, RS_SLOPESCALEDEPTHBIAS, applyBias},
    {RS_DITHERENABLE, RS_ANTIALIASEDLINEENABLE, applyRest},
};

} // namespace

GlState::GlState() {
    GLuint vertexArray;
    glGenVertexArrays(1, &vertexArray);
    glBindVertexArray(vertexArray);
    glProvokingVertex(GL_FIRST_VERTEX_CONVENTION);
    glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
    glPixelStorei(GL_PACK_ALIGNMENT, 1);
    glEnable(GL_SCISSOR_TEST);
    for (const auto& group : groups) group.apply(states_);

    glGenBuffers(1, &passing_);
    passed_ = passingBytes;

    const uint32_t texel = 0xffffffff;
    glGenTextures(1, &white_);
    glActiveTexture(GL_TEXTURE0 + textureStageCount);
    glBindTexture(GL_TEXTURE_2D, white_);
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, 1, 1, 0, GL_RGBA, GL_UNSIGNED_BYTE, &texel);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);

    // A vertex without colour is opaque white.
    glVertexAttrib4f(COLOR0, 1, 1, 1, 1);
    glVertexAttrib4f(COLOR1, 0, 0, 0, 0);
}

void GlState::apply(const RenderStates& states) {
    for (const auto& group : groups)
        if (!std::equal(&states[group.first], &states[group.last] + 1, &states_[group.first]))
            group.apply(states);
    states_ = states;
}

void GlState::bindTexture(int stage, GLuint texture, const SamplerStates& sampler) {
    if (textures_[stage] != texture) {
        glActiveTexture(GL_TEXTURE0 + stage);
        glBindTexture(GL_TEXTURE_2D, texture);
        textures_[stage] = texture;
    }
    const bool clampU = sampler[SAMP_ADDRESSU] == TADDRESS_CLAMP;
    const bool clampV = sampler[SAMP_ADDRESSV] == TADDRESS_CLAMP;
    const bool magnify = sampler[SAMP_MAGFILTER] == TEXF_LINEAR;
    const bool minify = sampler[SAMP_MINFILTER] == TEXF_LINEAR;
    const bool levels = sampler[SAMP_MIPFILTER] == TEXF_LINEAR;
    GLuint& object =
        samplerObjects_[clampU | clampV << 1 | magnify << 2 | minify << 3 | levels << 4];
    if (object == 0) {
        glGenSamplers(1, &object);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_S, clampU ? GL_CLAMP_TO_EDGE : GL_REPEAT);
        glSamplerParameteri(object, GL_TEXTURE_WRAP_T, clampV ? GL_CLAMP_TO_EDGE : GL_REPEAT);
        glSamplerParameteri(object, GL_TEXTURE_MAG_FILTER, magnify ? GL_LINEAR : GL_NEAREST);
        glSamplerParameteri(object, GL_TEXTURE_MIN_FILTER,
                            levels   ? minify ? GL_LINEAR_MIPMAP_LINEAR : GL_NEAREST_MIPMAP_LINEAR
                            : minify ? GL_LINEAR
                                     : GL_NEAREST);
    }
    if (samplers_[stage] != object) {
        glBindSampler(stage, object);
        samplers_[stage] = object;
    }
}

void GlState::bindVertices(const VertexSource& source) {
    if (source == vertices_) return;
    vertices_ = source;
    uint32_t arrays = 0;
    const int stride = vertexStride(source.format);
    glBindBuffer(GL_ARRAY_BUFFER, source.buffer);
    size_t offset = 0;
    const auto field = [&](int attribute, GLint size, GLenum type, int bytes) {
        const bool colour = size == GL_BGRA;
        glVertexAttribPointer(attribute, size, type, colour, stride,
                              reinterpret_cast<const void*>(offset));
        offset += bytes;
        arrays |= 1u << attribute;
    };
    field(POSITION0, 3, GL_FLOAT, 12);
    if ((source.format & FVF_XYZB5) == FVF_XYZB5) {
        field(BLENDWEIGHT, 4, GL_FLOAT, 16);
        field(BLENDINDICES, 4, GL_UNSIGNED_BYTE, 4);
    } else if (source.format & FVF_XYZRHW) {
        offset += 4;
    }
    if (source.format & FVF_NORMAL) field(NORMAL0, 3, GL_FLOAT, 12);
    if (source.format & FVF_DIFFUSE) field(COLOR0, GL_BGRA, GL_UNSIGNED_BYTE, 4);
    const int sets = source.format >> 8 & 0xf;
    for (int set = 0; set < std::min(sets, 4); ++set) field(TEXCOORD0 + set, 2, GL_FLOAT, 8);
    if (source.second) {
        glBindBuffer(GL_ARRAY_BUFFER, source.second);
        offset = 0;
        field(POSITION1, 3, GL_FLOAT, (source.format & FVF_XYZB5) == FVF_XYZB5 ? 32 : 12);
        if (source.format & FVF_NORMAL) field(NORMAL1, 3, GL_FLOAT, 12);
    }
    for (int attribute = 0; attribute < attributeCount; ++attribute) {
        const uint32_t bit = 1u << attribute;
        if ((arrays & bit) == (arrays_ & bit)) continue;
        arrays& bit ? glEnableVertexAttribArray(attribute) : glDisableVertexAttribArray(attribute);
    }
    arrays_ = arrays;
}

void GlState::bindIndices(GLuint buffer) {
    if (buffer == indices_) return;
    glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffer);
    indices_ = buffer;
}

void GlState::bindFramebuffer(GLuint framebuffer) {
    if (framebuffer == framebuffer_) return;
    glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
    framebuffer_ = framebuffer;
}

void GlState::setViewport(const DeviceViewport& rect) {
    if (rect == viewport_) return;
    glViewport(rect.x, rect.y, rect.width, rect.height);
    glScissor(rect.x, rect.y, rect.width, rect.height);
    viewport_ = rect;
}

void GlState::use(const Pipeline& pipeline) {
    if (pipeline.program == program_) return;
    glUseProgram(pipeline.program);
    program_ = pipeline.program;
}

void GlState::clear(GLbitfield what) {
    RenderStates open = states_;
    open[RS_COLORWRITEENABLE] = open[RS_ZWRITEENABLE] = 1;
    open[RS_STENCILWRITEMASK] = 0xffffffff;
    apply(open);
    glClear(what);
}

int GlState::pass(const void* vertices, int count, int stride) {
    const int bytes = count * stride;
    int first = (passed_ + stride - 1) / stride;
    glBindBuffer(GL_COPY_WRITE_BUFFER, passing_);
    if (first * stride + bytes > passingBytes) {
        // Fresh memory: earlier draws may still read the old.
        glBufferData(GL_COPY_WRITE_BUFFER, std::max(bytes, passingBytes), nullptr, GL_STREAM_DRAW);
        first = 0;
    }
    passed_ = first * stride + bytes;
    void* place = glMapBufferRange(GL_COPY_WRITE_BUFFER, first * stride, bytes,
                                   GL_MAP_WRITE_BIT | GL_MAP_UNSYNCHRONIZED_BIT |
                                       GL_MAP_INVALIDATE_RANGE_BIT);
    if (place) std::memcpy(place, vertices, bytes);
    glUnmapBuffer(GL_COPY_WRITE_BUFFER);
    return first;
}

// OpenGL may use a deleted name again, for something that is not bound yet.
void GlState::collect() {
    for (const auto& [kind, name] : takeDiscarded()) {
        switch (kind) {
        case GlKind::texture:
            glDeleteTextures(1, &name);
            std::replace(textures_.begin(), textures_.end(), name, 0u);
            break;
        case GlKind::renderbuffer: glDeleteRenderbuffers(1, &name); break;
        case GlKind::framebuffer:
            glDeleteFramebuffers(1, &name);
            if (framebuffer_ == name) framebuffer_ = 0;
            break;
        case GlKind::buffer:
            glDeleteBuffers(1, &name);
            if (indices_ == name) indices_ = 0;
            if (vertices_.buffer == name || vertices_.second == name) vertices_ = {};
            break;
        }
    }
}

} // namespace korvane
