// Vertex programs of the effect language for the processor, where no graphics card is to run them.
// Offered to programs built on the engine; the modeller does not need them.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/matrix4.h"
#include "effects/translator.h"

namespace korvane {

// Places in the registers of a program.
enum EffectRegister {
    constantRegister = 0,    // c0 to c127
    temporaryRegister = 128, // r0 to r31
    inputRegister = 160,    // v0 to v9: position, weights or second position, bone numbers, normal,
                            // second normal, two colours, three sets of coordinates
    positionRegister = 170, // oPos
    colourRegister = 171,   // oD0, oD1
    coordinateRegister = 173, // oT0 to oT4
    addressRegister = 178,
    productRegister = 179, // of an instruction that is two here
    effectRegisterCount = 180
};

struct EffectInstruction {
    struct Source {
        int place = 0;
        std::array<int, 4> components = {0, 1, 2, 3};
        bool negative = false;
        bool relative = false; // counted on by the address register
    };

    int operation;          // of effectOpTable
    int target, targetMask; // x is 1, y 2, z 4 and w 8
    std::array<Source, 2> sources;
};

struct EffectVertexProgram {
    using Vector = std::array<float, 4>;

    std::vector<EffectInstruction> instructions;
    std::array<Vector, effectRegisterCount> registers{};
    std::array<Matrix4, 128> matrices;                   // by their first constant register
    std::vector<std::pair<std::string, int>> parameters; // with their registers

    // Names that the program does not have are passed over.
    void setVector(std::string_view name, const Vector& value);
    void setMatrix(std::string_view name, const Matrix4& value);

    void run();
};

// One program for each pass.
Result<std::vector<EffectVertexProgram>> translateVertexPrograms(std::string_view source,
                                                                 EffectCaps caps);

} // namespace korvane
