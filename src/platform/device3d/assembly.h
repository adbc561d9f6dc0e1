// What the assemblers of vertex and pixel programs share: instructions are taken apart, and come
// back as GLSL.
#pragma once

#include <algorithm>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/plain_text.h"
#include "platform/result.h"

namespace korvane {

// In lower case, operands without blanks.
struct AssemblyLine {
    int number;
    std::string name;
    std::vector<std::string> operands;
};

// All lines but empty ones. The first must be `version`.
Result<std::vector<AssemblyLine>> readAssembly(std::string_view text, std::string_view version,
                                               int firstLine);

Refusal refusedLine(int line, const std::string& reason);

// Hands the assembler each line, until it refuses one.
template <class Assembler>
Result<void> assembleLines(Assembler& assembler, std::string_view text, std::string_view version,
                           int firstLine) {
    const auto lines = readAssembly(text, version, firstLine);
    if (!lines) return lines.refusal();
    for (const AssemblyLine& line : *lines)
        if (const auto read = assembler.read(line); !read)
            return refusedLine(line.number, read.reason());
    return {};
}

struct AssemblyInstruction {
    std::string_view name;
    int sources;
    std::string_view glsl; // A, B and C stand for the sources
};

// Null for an unknown name.
template <size_t count>
const AssemblyInstruction* findInstruction(const AssemblyInstruction (&all)[count],
                                           std::string_view name) {
    const auto found =
        std::find_if(std::begin(all), std::end(all),
                     [&](const AssemblyInstruction& each) { return each.name == name; });
    return found == std::end(all) ? nullptr : found;
}

std::string fillIn(std::string_view glsl, const std::vector<std::string>& sources);
std::string assign(const std::string& name, const std::string& mask, const std::string& value);

// "r12.xy" is the register r, 12, with the components xy.
struct RegisterText {
    std::string_view kind;
    std::optional<int> number;
    std::string_view components;
};
RegisterText readRegister(std::string_view text);

// Components in GLSL, with the dot; empty for all four in order, nothing for a fault. A mask has
// each component once at most, in order; the last one of a swizzle stands for those that miss.
std::optional<std::string> writeMask(std::string_view components);
std::optional<std::string> readSwizzle(std::string_view components);

// `vec4 r1 = vec4(0);` for each bit that is set.
std::string declareTemporaries(uint32_t registers);
constexpr int temporaryCount = 32;

std::optional<float> readNumber(std::string_view text);

// Programs that say the same are one, as long as somebody holds it.
template <class Shader>
std::shared_ptr<const Shader> shareProgram(Shader made) {
    static std::vector<std::weak_ptr<const Shader>> all;
    std::erase_if(all, [](const auto& known) { return known.expired(); });
    for (const auto& known : all)
        if (const auto shader = known.lock(); *shader == made) return shader;
    const auto shader = std::make_shared<const Shader>(std::move(made));
    all.push_back(shader);
    return shader;
}

} // namespace korvane
