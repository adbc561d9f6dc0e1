// A source of the effect language, taken apart into its sections. `if` and `else` are gone: they
// have become assignments.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "effects/render_states.h"
#include "platform/result.h"

namespace korvane {

// Without blanks. A line without '=' has no target.
struct EffectStatement {
    size_t place; // in the source
    std::string target, expression;
    bool selects = false; // made of an if
};

struct EffectMacro {
    std::string name;
    std::vector<std::string> parameters;
    std::vector<EffectStatement> body;
};

// Registers of vertex constants that the 3D device is given; more can be defined, but not used.
constexpr int setConstantCount = 96;

struct EffectConstant {
    enum Kind { matrix, vector, dword };

    std::string name;
    Kind kind = vector;
    int firstRegister = 0;
    std::optional<std::array<float, 4>> value = {};
    // Of "MATRIX PALETTE[10];" each matrix is a constant, PALETTE0 to PALETTE9.
    std::string array = {};
    int arrayIndex = 0, arrayLength = 0;

    int registerCount() const { return kind == matrix ? 4 : 1; }
};

enum VertexFormatBits : uint32_t {
    VERTEX_XYZ = 0x4,
    VERTEX_NORMAL = 0x8,
    VERTEX_DIFFUSE = 0x10,
    VERTEX_SPECULAR = 0x20,
    VERTEX_TEX0 = 0x40,
    VERTEX_TEX1 = 0x80,
    VERTEX_TEX2 = 0x100,
    VERTEX_BLEND = 0x8000,
    VERTEX_MORPH = 0x20000 // two poses; the other bits do not count then
};

enum EffectSectionNumber {
    positionSection,
    diffuseSection,
    specularSection,
    mappingSection, // 0 to 4
    shaderSection = mappingSection + 5,
    effectSectionCount
};

struct EffectPassSource {
    std::array<std::optional<std::vector<EffectStatement>>, effectSectionCount> sections;
    RenderStateBlock renderStates;
};

enum TechniqueRequirement : uint32_t {
    REQUIRES_DOT3 = 1,
    REQUIRES_MULTITEXTURE = 2,
    REQUIRES_SHADERS = 4
};

struct EffectTechniqueSource {
    uint32_t requirements = 0;
    std::vector<EffectPassSource> passes;
};

struct EffectSource {
    uint32_t vertexFormat = 0;
    std::vector<EffectConstant> constants; // the built-in ones last
    std::vector<EffectConstant> pixelConstants;
    std::vector<std::string> textureNames;
    std::vector<EffectMacro> macros;
    std::vector<EffectTechniqueSource> techniques;
};

Result<EffectSource> readEffectSource(std::string_view text);

// Of defines, variables and macros.
bool isNameLetter(char c);
bool isName(std::string_view text);

// At the commas outside parentheses.
std::vector<std::string> splitEffectArguments(std::string_view text);

// "0.5000f,1.0000f,0.0000f,0.0000f", with the ending "f".
std::string formatNumbers(const std::array<float, 4>& values, std::string_view ending = "");

// "line 12: ..."
Refusal refusedAt(std::string_view source, size_t place, const std::string& reason);

} // namespace korvane
