#include "platform/device3d/assembly.h"

#include <charconv>
#include <cmath>

namespace korvane {
namespace {

constexpr std::string_view blanks = " \t\r";

// "name a, b, c"
AssemblyLine takeApart(int number, std::string_view text) {
    const size_t nameEnd = std::min(text.find_first_of(blanks), text.size());
    std::string name, rest;
    for (size_t i = 0; i < text.size(); ++i)
        if (blanks.find(text[i]) == blanks.npos) (i < nameEnd ? name : rest) += lowerCase(text[i]);
    AssemblyLine line{number, name, {}};
    for (size_t from = 0; from < rest.size();) {
        const size_t comma = std::min(rest.find(',', from), rest.size());
        line.operands.push_back(rest.substr(from, comma - from));
        from = comma + 1;
        if (from == rest.size()) line.operands.emplace_back();
    }
    return line;
}

// Colours have the same four components: 0 to 3, or -1.
int componentNumber(char letter) {
    const size_t place = std::string_view("xyzwrgba").find(letter);
    return place == std::string_view::npos ? -1 : int(place % 4);
}

} // namespace

Refusal refusedLine(int line, const std::string& reason) {
    return refused("line " + std::to_string(line) + ": " + reason);
}

Result<std::vector<AssemblyLine>> readAssembly(std::string_view text, std::string_view version,
                                               int firstLine) {
    std::vector<AssemblyLine> lines;
    int number = firstLine;
    for (size_t from = 0; from <= text.size(); ++number) {
        const size_t end = std::min(text.find('\n', from), text.size());
        std::string_view line = text.substr(from, end - from);
        from = end + 1;
        line.remove_prefix(std::min(line.find_first_not_of(blanks), line.size()));
        line = line.substr(0, line.find_last_not_of(blanks) + 1);
        if (!line.empty()) lines.push_back(takeApart(number, line));
    }
    if (lines.empty() || lines[0].name != version || !lines[0].operands.empty())
        return refusedLine(lines.empty() ? firstLine : lines[0].number,
                           "a program begins with " + std::string(version));
    lines.erase(lines.begin());
    return lines;
}

std::string fillIn(std::string_view glsl, const std::vector<std::string>& sources) {
    std::string result;
    for (const char c : glsl) {
        if (c >= 'A' && c <= 'C')
            result += sources[c - 'A'];
        else
            result += c;
    }
    return result;
}

std::string assign(const std::string& name, const std::string& mask, const std::string& value) {
    return name + mask + " = " + (mask.empty() ? value : "(" + value + ")" + mask) + ";\n";
}

RegisterText readRegister(std::string_view text) {
    RegisterText result;
    const size_t dot = text.find('.');
    if (dot != text.npos) {
        // A dot without components is a fault, and no component has this name.
        result.components = dot + 1 < text.size() ? text.substr(dot + 1) : ".";
        text = text.substr(0, dot);
    }
    const size_t digits = text.find_last_not_of("0123456789") + 1;
    result.kind = text.substr(0, digits);
    int number;
    if (std::from_chars(text.data() + digits, text.data() + text.size(), number).ec == std::errc())
        result.number = number;
    return result;
}

std::optional<std::string> writeMask(std::string_view components) {
    std::string mask;
    for (const char letter : components) {
        const int component = componentNumber(letter);
        if (component < 0 || (!mask.empty() && component <= componentNumber(mask.back())))
            return {};
        mask += "xyzw"[component];
    }
    return mask.empty() || mask.size() == 4 ? "" : "." + mask;
}

std::optional<std::string> readSwizzle(std::string_view components) {
    if (components.empty()) return "";
    if (components.size() > 4) return {};
    std::string swizzle;
    for (const char letter : components) {
        const int component = componentNumber(letter);
        if (component < 0) return {};
        swizzle += "xyzw"[component];
    }
    swizzle.resize(4, swizzle.back());
    return swizzle == "xyzw" ? "" : "." + swizzle;
}

std::string declareTemporaries(uint32_t registers) {
    std::string text;
    for (int i = 0; i < temporaryCount; ++i)
        if (registers >> i & 1) text += "vec4 " + numbered("r", i) + " = vec4(0);\n";
    return text;
}

std::optional<float> readNumber(std::string_view text) {
    if (text.ends_with('f') || text.ends_with('F')) text.remove_suffix(1);
    float value;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error != std::errc() || end != text.data() + text.size() || !std::isfinite(value))
        return {};
    return value;
}

} // namespace korvane
