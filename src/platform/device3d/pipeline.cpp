#include "platform/device3d/pipeline.h"

#include <cstdio>
#include <string>
#include <string_view>

#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr const char* valueNames[valueGroupCount] = {
    "viewport", "world", "viewProjection", "factors", "lighting", "bumps", "c"};

// The sums of dp4 run in the order in which the matrices of the callers are multiplied, and the
// position is invariant: a surface that is drawn again in another way has the same depth.
constexpr const char* vertexHead = R"(#version 330 core
layout(location = 0) in vec4 position0;
layout(location = 1) in vec4 blendweight;
layout(location = 2) in vec4 blendindices;
layout(location = 3) in vec4 normal0;
layout(location = 4) in vec4 color0;
layout(location = 5) in vec4 color1;
layout(location = 6) in vec4 texcoord0;
layout(location = 7) in vec4 texcoord1;
layout(location = 8) in vec4 texcoord2;
layout(location = 9) in vec4 texcoord3;
layout(location = 10) in vec4 position1;
layout(location = 11) in vec4 normal1;
uniform vec4 viewport, world[4], viewProjection[4], factors, lighting[29];
invariant gl_Position;
vec4 oPos = vec4(0, 0, 0, 1), oD0 = vec4(1), oD1 = vec4(0);
vec4 oT0 = oPos, oT1 = oPos, oT2 = oPos, oT3 = oPos, oT4 = oPos, oT5 = oPos, oT6 = oPos, oT7 = oPos;
float dp3(vec4 a, vec4 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
float dp4(vec4 a, vec4 b) { return a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w; }
)";

// Pixel centres lie on whole coordinates here and between them in OpenGL. Half a pixel would put
// edges on whole coordinates exactly through centres, where drivers may choose.
constexpr const char* vertexTail = R"(
const float shift = 0.5 - 1.0 / 128.0;
void main() {
    vertexShader();
    gl_Position = vec4(oPos.x + shift * viewport.x * oPos.w, shift * viewport.y * oPos.w - oPos.y,
                       2.0 * oPos.z - oPos.w, oPos.w);
)";

constexpr const char* screenTail = R"(
const float shift = 0.5 - 1.0 / 128.0;
void main() {
    vertexShader();
    gl_Position = vec4((position0.xy * factors.zw + shift) * viewport.xy + viewport.zw,
                       2.0 * clamp(position0.z, 0.0, 1.0) - 1.0, 1);
)";

constexpr const char* transformText = R"(
    vec4 place = vec4(dp4(position, world[0]), dp4(position, world[1]), dp4(position, world[2]),
                      dp4(position, world[3]));
    oPos = vec4(dp4(place, viewProjection[0]), dp4(place, viewProjection[1]),
                dp4(place, viewProjection[2]), dp4(place, viewProjection[3]));
)";

// The normal goes through the inverse transposed matrix, made of the products of its rows.
constexpr const char* lightingText = R"(
    vec3 x = vec3(world[0].x, world[1].x, world[2].x);
    vec3 y = vec3(world[0].y, world[1].y, world[2].y);
    vec3 z = vec3(world[0].z, world[1].z, world[2].z);
    vec3 turned = normal.x * cross(y, z) + normal.y * cross(z, x) + normal.z * cross(x, y);
    vec3 up = normalize(turned * sign(dot(x, cross(y, z))));
    vec3 toEye = normalize(lighting[0].xyz - place.xyz);
    vec3 light = vec3(0), shine = vec3(0);
    for (int i = 5; i < 5 + 3 * int(lighting[0].w); i += 3) {
        vec3 toLight = -lighting[i].xyz;
        float strength = 1.0;
        if (lighting[i].w == 0.0) {
            toLight = lighting[i].xyz - place.xyz;
            float distance = length(toLight);
            toLight /= max(distance, 1e-5);
            strength = distance <= lighting[i + 1].w ? 1.0 / (1.0 + lighting[i + 2].w * distance) : 0.0;
        }
        float facing = dot(up, toLight);
        if (facing <= 0.0) continue;
        light += strength * facing * lighting[i + 1].rgb;
        float mirrored = max(dot(up, normalize(toLight + toEye)), 0.0);
        shine += strength * pow(mirrored, lighting[1].w) * lighting[i + 2].rgb;
    }
    oD0 = vec4(lighting[3].rgb * lighting[1].rgb + material.rgb * light, material.a);
    oD1 = vec4(lighting[4].rgb * shine, 0);
)";

std::string stageSampler(int stage) { return numbered("stages[", stage) + "]"; }

std::string fixedVertexShader(const PipelineSetting& setting) {
    std::string text = "void vertexShader() {\n";
    if (!setting.screenVertices) {
        text += setting.tweening ? "vec4 position = mix(position0, position1, factors.y);\n"
                                   "vec4 normal = mix(normal0, normal1, factors.y);\n"
                                 : "vec4 position = position0, normal = normal0;\n";
        text += transformText;
    }
    if (setting.lighting) {
        text += setting.colouredVertices ? "vec4 material = color0;\n"
                                         : "vec4 material = lighting[2];\n";
        text += lightingText;
    } else {
        text += "oD0 = color0;\noD1 = color1;\n";
    }
    for (int stage = 0; stage < textureStageCount; ++stage)
        text += numbered("oT", stage) + numbered(" = texcoord", setting.stages[stage].coordinates) +
                ";\n";
    return text + "}\n";
}

std::string argument(int argument, int stage, bool bumped) {
    switch (argument) {
    case TA_DIFFUSE: return "v0";
    case TA_SPECULAR: return "v1";
    case TA_TEXTURE:
        return std::string("texture(") + stageSampler(stage) + numbered(", t", stage) + ".xy" +
               (bumped ? numbered(" + shift", stage - 1) : "") + ")";
    default: return stage == 0 ? "v0" : "current";
    }
}

// Arguments are between 0 and 1, and so is the result.
std::string operation(int operation, const std::string& a, const std::string& b) {
    const auto clamped = [](const std::string& text) { return "clamp(" + text + ", 0.0, 1.0)"; };
    switch (operation) {
    case TOP_SELECTARG1: return a;
    case TOP_SELECTARG2: return b;
    case TOP_MODULATE: return a + " * " + b;
    case TOP_MODULATE2X: return clamped("2.0 * " + a + " * " + b);
    case TOP_ADD: return clamped(a + " + " + b);
    case TOP_ADDSIGNED: return clamped(a + " + " + b + " - 0.5");
    case TOP_SUBTRACT: return clamped(a + " - " + b);
    case TOP_DOTPRODUCT3:
        return clamped("vec4(4.0 * dot(" + a + ".rgb - 0.5, " + b + ".rgb - 0.5))");
    default: return "current";
    }
}

// The stages up to the first whose colour is off. A dot product of colours is alpha as well.
std::string fixedPixelShader(const PipelineSetting& setting) {
    std::string text = "void pixelShader() {\nvec4 current = v0;\n";
    for (int i = 0; i < textureStageCount; ++i) {
        const StageSetting& stage = setting.stages[i];
        if (stage.colourOp == 0) break;
        const bool bumped = i > 0 && setting.stages[i - 1].colourOp == TOP_BUMPENVMAP;
        const auto operand = [&](int which) { return argument(which, i, bumped); };
        if (stage.colourOp == TOP_BUMPENVMAP) {
            const std::string matrix = numbered("bumps[", i) + "]";
            text += numbered("vec2 bump", i) + " = (" + operand(stage.colourArg1) +
                    ".rg * 255.0 - 128.0) / 127.0;\n" + numbered("vec2 shift", i) + " = " +
                    numbered("bump", i) + ".x * " + matrix + ".xy + " + numbered("bump", i) +
                    ".y * " + matrix + ".zw;\n";
        }
        const std::string colour =
            operation(stage.colourOp, operand(stage.colourArg1), operand(stage.colourArg2));
        const std::string alpha =
            stage.colourOp == TOP_DOTPRODUCT3
                ? colour
                : operation(stage.alphaOp, operand(stage.alphaArg1), operand(stage.alphaArg2));
        text += "current = " +
                (colour == alpha ? colour : "vec4((" + colour + ").rgb, (" + alpha + ").a)") +
                ";\n";
    }
    text += "r0 = current;\n";
    if (setting.addSpecular) text += "r0.rgb += v1.rgb;\n";
    return text + "}\n";
}

// Coordinates that start half a picture later differ less where a face crosses the seam.
std::string goShorterWay(const std::string& coordinate, const std::string& round) {
    return "if (fwidth(" + round + ") < 0.999 * fwidth(" + coordinate + ")) " + coordinate + " = " +
           round + ";\n";
}

constexpr const char* comparisons[] = {nullptr, "false", "<", "==", "<=", ">", "!=", ">=", "true"};

// Passes on only the colours and coordinates that the pixel shader names.
struct Sources {
    std::string vertex, pixel;
    uint8_t textures = 0;
};

Sources writeSources(const PipelineSetting& setting) {
    Sources sources;
    const std::string pixelShader =
        setting.pixelShader ? setting.pixelShader->glsl : fixedPixelShader(setting);
    const auto names = [&](const std::string& word) {
        return pixelShader.find(word) != std::string::npos;
    };

    sources.vertex = vertexHead;
    sources.pixel =
        "#version 330 core\n"
        "uniform sampler2D stages[8];\nuniform vec4 factors, bumps[8];\nout vec4 colour;\n"
        "vec4 r0 = vec4(0);\n";
    std::string passOn, receive;
    const auto connect = [&](const std::string& to, const std::string& from, const char* how) {
        sources.vertex += how + ("out vec4 " + to) + "_;\n";
        sources.pixel += how + ("in vec4 " + to) + "_;\nvec4 " + to + ";\n";
        passOn += to + "_ = " + from + ";\n";
        receive += to + " = " + to + "_;\n";
    };
    const char* shade = setting.flat ? "flat " : "";
    if (names("v0")) connect("v0", "clamp(oD0, 0.0, 1.0)", shade);
    if (names("v1")) connect("v1", "clamp(oD1, 0.0, 1.0)", shade);
    for (int i = 0; i < textureStageCount; ++i) {
        if (names(numbered("t", i))) {
            const std::string set = numbered("t", i), from = numbered("oT", i);
            connect(set, from, "");
            const int wrap = setting.stages[i].wrap;
            if (wrap) connect(set + "round", "fract(" + from + " + 0.5) - 0.5", "");
            for (const auto& [side, axis] : {std::pair{WRAP_U, ".x"}, {WRAP_V, ".y"}})
                if (wrap & side) receive += goShorterWay(set + axis, set + "round" + axis);
        }
        if (names(stageSampler(i))) sources.textures |= 1 << i;
    }

    if (setting.vertexShader) {
        sources.vertex += numbered("uniform vec4 c[", setting.vertexShader->constantCount) +
                          "];\n" + setting.vertexShader->glsl;
    } else {
        sources.vertex += fixedVertexShader(setting);
    }
    sources.vertex += setting.screenVertices ? screenTail : vertexTail;
    sources.vertex += passOn + "}\n";

    sources.pixel += pixelShader + "void main() {\n" + receive + "pixelShader();\ncolour = r0;\n";
    if (setting.alphaFunc == CMP_NEVER) {
        sources.pixel += "discard;\n";
    } else if (setting.alphaFunc != 0 && setting.alphaFunc != CMP_ALWAYS) {
        sources.pixel += std::string("if (!(floor(clamp(r0.a, 0.0, 1.0) * 255.0 + 0.5) ") +
                         comparisons[setting.alphaFunc] + " factors.x)) discard;\n";
    }
    sources.pixel += "}\n";
    return sources;
}

// 0 when the driver refuses it.
GLuint link(const Sources& sources) {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, source] : {std::pair{GL_VERTEX_SHADER, &sources.vertex},
                                       std::pair{GL_FRAGMENT_SHADER, &sources.pixel}}) {
        const GLuint shader = glCreateShader(kind);
        const char* text = source->c_str();
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        GLint compiled = GL_FALSE;
        glGetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
        if (!compiled) {
            char reason[1024] = "";
            glGetShaderInfoLog(shader, sizeof reason, nullptr, reason);
            std::fprintf(stderr, "The graphics driver refuses a shader: %s\n", reason);
        }
        glAttachShader(program, shader);
        glDeleteShader(shader);
    }
    glLinkProgram(program);
    GLint linked = GL_FALSE;
    glGetProgramiv(program, GL_LINK_STATUS, &linked);
    if (linked) return program;
    glDeleteProgram(program);
    return 0;
}

Pipeline build(const PipelineSetting& setting) {
    Sources sources = writeSources(setting);
    Pipeline pipeline;
    pipeline.program = link(sources);
    if (pipeline.program == 0) {
        PipelineSetting magenta;
        magenta.screenVertices = setting.screenVertices;
        magenta.pixelShader = std::make_shared<PixelShader>(
            PixelShader{"void pixelShader() { r0 = vec4(1, 0, 1, 1); }\n"});
        sources = writeSources(magenta);
        pipeline.program = link(sources);
    }
    pipeline.textures = sources.textures;

    const int constants = setting.vertexShader ? setting.vertexShader->constantCount : 0;
    pipeline.sizes = {1, 4, 4, 1, lightingValues, textureStageCount, constants};
    for (int group = 0; group < valueGroupCount; ++group) {
        pipeline.places[group] = glGetUniformLocation(pipeline.program, valueNames[group]);
        if (pipeline.places[group] < 0) pipeline.sizes[group] = 0;
    }
    GLint inUse = 0;
    glGetIntegerv(GL_CURRENT_PROGRAM, &inUse);
    glUseProgram(pipeline.program);
    for (int stage = 0; stage < textureStageCount; ++stage)
        glUniform1i(glGetUniformLocation(pipeline.program, stageSampler(stage).c_str()), stage);
    glUseProgram(inUse);
    return pipeline;
}

} // namespace

size_t Pipelines::Hash::operator()(const PipelineSetting& setting) const {
    const std::string_view stages(reinterpret_cast<const char*>(setting.stages.data()),
                                  sizeof setting.stages);
    const size_t rest = setting.alphaFunc | setting.screenVertices << 8 | setting.flat << 10 |
                        setting.addSpecular << 11 | setting.lighting << 12 |
                        setting.colouredVertices << 13 | setting.tweening << 14;
    return std::hash<std::string_view>()(stages) ^ rest * 0x9e3779b97f4a7c15 ^
           reinterpret_cast<size_t>(setting.vertexShader.get()) * 31 ^
           reinterpret_cast<size_t>(setting.pixelShader.get()) * 37;
}

Pipeline& Pipelines::find(const PipelineSetting& setting) {
    const auto [place, isNew] = pipelines_.try_emplace(setting);
    if (isNew) place->second = build(setting);
    return place->second;
}

} // namespace korvane
