// The shaders of the 3D device. Each distinct setting of the states that shape them is built once
// and kept.
#pragma once

#include <array>
#include <cstdint>
#include <unordered_map>

#include "platform/device3d/gl.h"
#include "platform/device3d/shader.h"
#include "platform/device3d/states.h"

namespace korvane {

// Where the fields of a vertex arrive.
enum Attribute {
    POSITION0,
    BLENDWEIGHT,
    BLENDINDICES,
    NORMAL0,
    COLOR0,
    COLOR1,
    TEXCOORD0,                 // to 3
    POSITION1 = TEXCOORD0 + 4, // of the second stream
    NORMAL1,
    attributeCount
};

struct StageSetting {
    uint8_t colourOp, colourArg1, colourArg2, alphaOp, alphaArg1, alphaArg2;
    uint8_t coordinates, wrap;

    friend bool operator==(const StageSetting&, const StageSetting&) = default;
};

struct PipelineSetting {
    std::shared_ptr<const VertexShader> vertexShader; // or null
    std::shared_ptr<const PixelShader> pixelShader;   // or null
    std::array<StageSetting, textureStageCount> stages{};
    uint8_t alphaFunc = 0; // 0 without alpha test
    bool screenVertices = false, flat = false, addSpecular = false;
    bool lighting = false, colouredVertices = false, tweening = false;

    friend bool operator==(const PipelineSetting&, const PipelineSetting&) = default;
};

// What shaders read, in groups that change together; each is an array of four-component vectors.
enum ValueGroup {
    VIEWPORT,        // 2 / size, and the pixel (0, 0) in it
    WORLD,           // columns
    VIEW_PROJECTION, // columns
    FACTORS,         // the alpha reference, tweening, enlargement x and y
    LIGHTING,        // see lightingValues
    BUMPS,           // the matrices of TOP_BUMPENVMAP, one a stage
    CONSTANTS,       // of the vertex shader
    valueGroupCount
};

// Eye and number of lights; ambient light and power; the material's diffuse, ambient and specular
// colours; then for each light its place and whether it is a direction, its diffuse colour and
// range, its specular colour and attenuation.
constexpr int lightingHead = 5;
constexpr int maxShiningLights = 8;
constexpr int lightingValues = lightingHead + 3 * maxShiningLights;

struct Pipeline {
    GLuint program = 0;
    uint8_t textures = 0;                     // bit n: it samples stage n
    std::array<int, valueGroupCount> sizes{}; // in vectors; 0 when it does not read the group
    std::array<GLint, valueGroupCount> places{};
    std::array<uint64_t, valueGroupCount> versions{}; // of the values that it has
};

class Pipelines {
public:
    // When the driver refuses the shaders, it says so on the error output and draws in magenta.
    Pipeline& find(const PipelineSetting& setting);

    // How many were built.
    int count() const { return static_cast<int>(pipelines_.size()); }

private:
    struct Hash {
        size_t operator()(const PipelineSetting& setting) const;
    };
    std::unordered_map<PipelineSetting, Pipeline, Hash> pipelines_;
};

} // namespace korvane
