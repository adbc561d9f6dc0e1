// What OpenGL is set to. The devices tell it before each draw what they want, and only what
// differs from the draw before, of whichever device, reaches the driver.
#pragma once

#include <array>
#include <cstdint>

#include "platform/device3d/gl.h"
#include "platform/device3d/pipeline.h"
#include "platform/device3d/states.h"

namespace korvane {

using RenderStates = std::array<uint32_t, renderStateCount>;
using SamplerStates = std::array<uint32_t, samplerStateCount>;

// Buffers by their names on the graphics card.
struct VertexSource {
    uint32_t format;
    GLuint buffer;
    GLuint second = 0; // with other places and normals of the same vertices

    friend bool operator==(const VertexSource&, const VertexSource&) = default;
};

class GlState {
public:
    GlState();

    void apply(const RenderStates& states);
    void bindTexture(int stage, GLuint texture, const SamplerStates& sampler);
    void bindVertices(const VertexSource& source);
    void bindIndices(GLuint buffer);
    void bindFramebuffer(GLuint framebuffer);
    void setViewport(const DeviceViewport& rect);
    void use(const Pipeline& pipeline);

    // Clears ignore the masks of the states.
    void clear(GLbitfield what);

    // Copies vertices to where the card can read them; the result is the number of the first in
    // `passing()`.
    int pass(const void* vertices, int count, int stride);
    GLuint passing() const { return passing_; }

    // Deletes what nobody refers to any more.
    void collect();

    GLuint white() const { return white_; }

private:
    RenderStates states_{};
    std::array<GLuint, textureStageCount> textures_{}, samplers_{};
    std::array<GLuint, 32> samplerObjects_{};
    VertexSource vertices_{};
    uint32_t arrays_ = 0; // bit n: attribute n is read from a buffer
    GLuint indices_ = 0, framebuffer_ = 0, program_ = 0;
    DeviceViewport viewport_{-1, -1, -1, -1};
    GLuint passing_ = 0, white_ = 0;
    int passed_ = 0; // bytes
};

} // namespace korvane
