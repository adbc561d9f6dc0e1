// A scene of 2,000 objects, and an OpenGL program written for just this scene: the rival of the 3D
// device and of the render device.
#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

#include <EGL/egl.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "compare.h"
#include "platform/device3d/device.h"

namespace korvane::bench::wall {

constexpr int width = 1240, height = 950;
constexpr int objectCount = 2000, textureCount = 64, textureSize = 256;
constexpr int cells = 10, rows = 5; // 100 faces an object

using Matrix = Device3d::Matrix;

struct Vertex {
    float place[3], normal[3], coordinates[2];
};

// What both programs draw: bent patches, a wall of them, lit by three suns.
struct Scene {
    std::vector<std::vector<Vertex>> vertices;
    std::vector<uint32_t> indices;
    std::vector<std::vector<uint32_t>> textures;
    std::vector<Matrix> worlds;
    Matrix view{1, 0, 0, 0, 0, -1, 0, 0, 0, 0, 1, 0, 0, 0, 30, 1}, projection{};
    std::array<DeviceLight, 3> suns{{{true, {0, 0, 1}, {.5f, .5f, .5f}, {}, 0, 0},
                                     {true, {.6f, 0, .8f}, {.4f, .3f, .2f}, {}, 0, 0},
                                     {true, {0, -.6f, .8f}, {.1f, .2f, .3f}, {}, 0, 0}}};

    Scene() {
        const float near = 0.5f, far = 1000, z = far / (far - near);
        projection = {1.2f, 0, 0, 0,         0, 1.2f * width / height, 0, 0, 0, 0, z,
                      1,    0, 0, -near * z, 0};
        for (int row = 0; row < rows; ++row)
            for (int cell = 0; cell < cells; ++cell) {
                const uint32_t first = row * (cells + 1) + cell, below = first + cells + 1;
                indices.insert(indices.end(),
                               {first, first + 1, below, below, first + 1, below + 1});
            }
        for (int object = 0; object < objectCount; ++object) {
            auto& patch = vertices.emplace_back();
            for (int row = 0; row <= rows; ++row)
                for (int cell = 0; cell <= cells; ++cell) {
                    const float u = float(cell) / cells, v = float(row) / rows;
                    const float bend = 2 * (u - .5f), depth = std::sqrt(1 + bend * bend);
                    patch.push_back(
                        {{u, v, bend * bend / 2}, {bend / depth, 0, -1 / depth}, {u, v}});
                }
            worlds.push_back({1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, float(object % 50) - 25,
                              float(object / 50) - 20, 0.2f * float(object % 7), 1});
        }
        for (int texture = 0; texture < textureCount; ++texture) {
            auto& texels = textures.emplace_back(textureSize * textureSize);
            for (int y = 0; y < textureSize; ++y)
                for (int x = 0; x < textureSize; ++x)
                    texels[y * textureSize + x] =
                        0xff000000u | uint32_t(texture * 4) << 16 | uint32_t(x) << 8 | uint32_t(y);
        }
    }
};

constexpr const char* vertexText = R"(#version 330 core
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 coordinates;
uniform mat4 world, viewProjection;
uniform vec3 suns[3], colours[3];
out vec2 at;
out vec3 light;
void main() {
    gl_Position = viewProjection * (world * vec4(place, 1));
    at = coordinates;
    vec3 up = normalize(mat3(world) * normal);
    light = vec3(0);
    for (int i = 0; i < 3; ++i) light += max(dot(up, -suns[i]), 0) * colours[i];
    light = min(light, 1);
})";

constexpr const char* pixelText = R"(#version 330 core
in vec2 at;
in vec3 light;
uniform sampler2D image;
out vec4 colour;
void main() { colour = texture(image, at) * vec4(light, 1); }
)";

// A context and a target of its own, beside those of the 3D device.
class BareContext {
public:
    BareContext() {
        const EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION, 3, EGL_CONTEXT_MINOR_VERSION, 3,
                                  EGL_NONE};
        EGLint id = 0, count = 0;
        eglQueryContext(eglGetCurrentDisplay(), eglGetCurrentContext(), EGL_CONFIG_ID, &id);
        const EGLint same[] = {EGL_CONFIG_ID, id, EGL_NONE};
        EGLConfig config;
        eglChooseConfig(eglGetCurrentDisplay(), same, &config, 1, &count);
        context_ = eglCreateContext(eglGetCurrentDisplay(), config, EGL_NO_CONTEXT, version);
        makeCurrent();

        GLuint targets[2], framebuffer;
        glGenRenderbuffers(2, targets);
        glGenFramebuffers(1, &framebuffer);
        glBindFramebuffer(GL_FRAMEBUFFER, framebuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, targets[0]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_RGB8, width, height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_RENDERBUFFER,
                                  targets[0]);
        glBindRenderbuffer(GL_RENDERBUFFER, targets[1]);
        glRenderbufferStorage(GL_RENDERBUFFER, GL_DEPTH24_STENCIL8, width, height);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                                  targets[1]);
        glViewport(0, 0, width, height);
        glEnable(GL_DEPTH_TEST);
        glDepthFunc(GL_LEQUAL);
        glEnable(GL_CULL_FACE);
        glFrontFace(GL_CW);
    }

    void makeCurrent() {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context_);
    }

    // Rows from the top.
    std::vector<uint32_t> picture() {
        std::vector<uint32_t> pixels(width * height);
        for (int row = 0; row < height; ++row)
            glReadPixels(0, height - 1 - row, width, 1, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                         &pixels[row * width]);
        return pixels;
    }

private:
    EGLContext context_;
};

inline GLuint linkProgram(const char* vertexSource, const char* pixelSource) {
    const GLuint program = glCreateProgram();
    for (const auto& [kind, text] :
         {std::pair{GL_VERTEX_SHADER, vertexSource}, {GL_FRAGMENT_SHADER, pixelSource}}) {
        const GLuint shader = glCreateShader(kind);
        glShaderSource(shader, 1, &text, nullptr);
        glCompileShader(shader);
        glAttachShader(program, shader);
    }
    glLinkProgram(program);
    return program;
}

inline Matrix viewProjectionOf(const Matrix& view, const Matrix& projection) {
    Matrix both{};
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            for (int k = 0; k < 4; ++k) both[4 * r + c] += view[4 * r + k] * projection[4 * k + c];
    // OpenGL's depths run from -1 to 1, and its pixel centres lie between whole coordinates.
    for (int r = 0; r < 4; ++r) {
        both[4 * r] += 0.984f / width * both[4 * r + 3];
        both[4 * r + 1] -= 0.984f / height * both[4 * r + 3];
        both[4 * r + 2] = 2 * both[4 * r + 2] - both[4 * r + 3];
    }
    return both;
}

// For this scene only: everything is laid out before the first frame.
class BareProgram : public BareContext {
public:
    explicit BareProgram(const Scene& scene) : scene_(scene) {
        const GLuint program = linkProgram(vertexText, pixelText);
        glUseProgram(program);
        world_ = glGetUniformLocation(program, "world");
        glUniformMatrix4fv(glGetUniformLocation(program, "viewProjection"), 1, GL_FALSE,
                           viewProjectionOf(scene.view, scene.projection).data());
        for (int i = 0; i < 3; ++i) {
            const std::string index = std::string("[").append(std::to_string(i)) + "]";
            glUniform3fv(glGetUniformLocation(program, ("suns" + index).c_str()), 1,
                         scene.suns[i].place.data());
            glUniform3fv(glGetUniformLocation(program, ("colours" + index).c_str()), 1,
                         scene.suns[i].diffuse.data());
        }

        arrays_.resize(objectCount);
        glGenVertexArrays(objectCount, arrays_.data());
        for (int object = 0; object < objectCount; ++object) {
            glBindVertexArray(arrays_[object]);
            GLuint buffers[2];
            glGenBuffers(2, buffers);
            glBindBuffer(GL_ARRAY_BUFFER, buffers[0]);
            glBufferData(GL_ARRAY_BUFFER, scene.vertices[object].size() * sizeof(Vertex),
                         scene.vertices[object].data(), GL_STATIC_DRAW);
            glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers[1]);
            glBufferData(GL_ELEMENT_ARRAY_BUFFER, scene.indices.size() * 4, scene.indices.data(),
                         GL_STATIC_DRAW);
            for (const auto [attribute, size, offset] :
                 {std::array{0, 3, 0}, {1, 3, 12}, {2, 2, 24}}) {
                glEnableVertexAttribArray(attribute);
                glVertexAttribPointer(attribute, size, GL_FLOAT, GL_FALSE, sizeof(Vertex),
                                      reinterpret_cast<const void*>(size_t(offset)));
            }
        }
        textures_.resize(textureCount);
        glGenTextures(textureCount, textures_.data());
        for (int i = 0; i < textureCount; ++i) {
            glBindTexture(GL_TEXTURE_2D, textures_[i]);
            glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, textureSize, textureSize, 0, GL_BGRA,
                         GL_UNSIGNED_INT_8_8_8_8_REV, scene.textures[i].data());
            glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        }
    }

    void frame() {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        for (int object = 0; object < objectCount; ++object) {
            glBindVertexArray(arrays_[object]);
            glBindTexture(GL_TEXTURE_2D, textures_[object % textureCount]);
            glUniformMatrix4fv(world_, 1, GL_FALSE, scene_.worlds[object].data());
            glDrawElements(GL_TRIANGLES, 6 * cells * rows, GL_UNSIGNED_INT, nullptr);
        }
        glFinish();
    }

    void upload(const std::vector<std::vector<uint32_t>>& levels) {
        GLuint texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        for (int level = 0, side = int(std::sqrt(levels[0].size())); side > 0; ++level, side /= 2)
            glTexImage2D(GL_TEXTURE_2D, level, GL_RGBA8, side, side, 0, GL_BGRA,
                         GL_UNSIGNED_INT_8_8_8_8_REV, levels[level].data());
        useAndDelete(texture);
    }

    void uploadAndMakeLevels(const std::vector<uint8_t>& rgba, int side) {
        GLuint texture;
        glGenTextures(1, &texture);
        glBindTexture(GL_TEXTURE_2D, texture);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, side, side, 0, GL_RGBA, GL_UNSIGNED_BYTE,
                     rgba.data());
        glGenerateMipmap(GL_TEXTURE_2D);
        useAndDelete(texture);
    }

private:
    static void useAndDelete(GLuint texture) {
        glDrawElements(GL_TRIANGLES, 3, GL_UNSIGNED_INT, nullptr);
        glFinish();
        glDeleteTextures(1, &texture);
    }

    const Scene& scene_;
    GLint world_;
    std::vector<GLuint> arrays_, textures_;
};

// How much of both pictures is the same, but for the last bits.
inline std::string samePixels(const std::vector<uint32_t>& a, const std::vector<uint32_t>& b) {
    size_t same = 0;
    for (size_t i = 0; i < a.size(); ++i) {
        int most = 0;
        for (int shift = 0; shift < 32; shift += 8)
            most = std::max(most, std::abs(int(a[i] >> shift & 0xff) - int(b[i] >> shift & 0xff)));
        same += most <= 2;
    }
    char text[64];
    std::snprintf(text, sizeof text, "%.1f %% of the pixels equal", 100.0 * same / a.size());
    return text;
}

// One row: a scene as `ours` draws it, beside the bare program.
template <class Program, class Bare>
void compareFrames(const std::string& what, Program& ours, Bare& bare) {
    bare.makeCurrent();
    bare.frame();
    const auto theirs = bare.picture();
    ours.makeCurrent();
    ours.frame();
    const std::string note = samePixels(ours.picture(), theirs);
    compare(
        what, "bare OpenGL",
        [&] {
            ours.makeCurrent();
            ours.frame();
        },
        [&] {
            bare.makeCurrent();
            bare.frame();
        },
        note);
}

} // namespace korvane::bench::wall
