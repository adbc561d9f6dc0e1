// Sources for the tests, and the programs that come out of them.
#pragma once

#include <sstream>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "effects/translator.h"

namespace korvane {

constexpr EffectCaps allCaps{true, true, true};

// Registers c0 to c20: M, V, one constant and the palettes; then those of the functions.
inline const std::string defines = R"(
[VERTEXFORMAT] XYZ NORMAL BLEND DIFFUSE TEX0 TEX1
[DEFINES]
    MATRIX M; VECTOR a; VECTOR b; VECTOR c; CONST half=0.5,0.5,0.5,0.5; PSCONST p=0.5;
    MATRIX PALETTE[3]; VECTOR V[2];
)";

inline std::string withSection(const std::string& header, const std::string& statements,
                               const std::string& macros = "") {
    return defines + macros + "[TECHNIQUE] any [PASS0] " + header + "\n" + statements + "\n[END]";
}

// The instructions of the vertex program, or of the pixel program, joined by " / ".
inline std::string instructions(const std::string& source, bool pixel = false) {
    const auto text = parseEffectSource(source, allCaps);
    if (!text) return text.reason();
    std::istringstream lines(text->substr(text->find(pixel ? "ps.1.4" : "vs.1.1")));
    std::string result;
    for (std::string line; std::getline(lines, line) && line.find('}') == line.npos;) {
        line.erase(0, line.find_first_not_of(' '));
        const bool head = line.starts_with("vs.") || line.starts_with("ps.") ||
                          line.starts_with("dcl_") || line.starts_with("def ");
        if (!head && !line.empty()) result += (result.empty() ? "" : " / ") + line;
    }
    return result;
}

inline std::string vertexInstructions(const std::string& statements,
                                      const std::string& macros = "") {
    return instructions(withSection("[POSITION]", statements, macros));
}
inline std::string pixelInstructions(const std::string& statements) {
    return instructions(withSection("[SHADER]", statements), true);
}

} // namespace korvane
