#include "platform/device3d/assembly.h"
#include "platform/device3d/shader.h"

#include <array>
#include <charconv>

namespace korvane {
namespace {

constexpr int sampledStages = 6;

// The device looks for the names of what a program reads, so they are written plainly. S is the
// stage of the target.
constexpr AssemblyInstruction instructions[] = {
    {"texld", 1, "texture(stages[S], A.xy)"},
    {"texcrd", 1, "A"},
    {"mov", 1, "A"},
    {"add", 2, "A + B"},
    {"sub", 2, "A - B"},
    {"mul", 2, "A * B"},
    {"mad", 3, "A * B + C"},
    {"dp3", 2, "vec4(dot(A.xyz, B.xyz))"},
    {"dp4", 2, "vec4(dot(A, B))"},
    {"lrp", 3, "mix(C, B, A)"},
};

bool cutOff(std::string_view& text, std::string_view ending) {
    if (!text.ends_with(ending)) return false;
    text.remove_suffix(ending.size());
    return true;
}

// A literal of GLSL, never an integer.
std::string literal(float value) {
    char text[32];
    return {text, std::to_chars(text, std::end(text), value, std::chars_format::scientific).ptr};
}

class Assembler {
public:
    Result<void> read(const AssemblyLine& line) {
        if (line.name == "phase" && line.operands.empty()) return {};
        if (line.name == "def") return define(line);

        std::string_view name = line.name;
        const bool saturate = cutOff(name, "_sat");
        const int factor = cutOff(name, "_x2") ? 2 : cutOff(name, "_x4") ? 4 : 1;
        const AssemblyInstruction* instruction = findInstruction(instructions, name);
        if (!instruction) return refused("unknown instruction " + quoted(line.name));
        const size_t operands = size_t(instruction->sources) + 1;
        if (line.operands.size() != operands)
            return refused(line.name + " has " + std::to_string(operands) + " operands");

        std::vector<std::string> sources;
        for (size_t i = 1; i < operands; ++i) {
            const auto source = readSource(line.operands[i]);
            if (!source) return refused(quoted(line.operands[i]) + " cannot be read");
            sources.push_back(*source);
        }
        const RegisterText target = readRegister(line.operands[0]);
        const auto mask = writeMask(target.components);
        const bool samples = name == "texld";
        if (target.kind != "r" || !target.number || !mask ||
            *target.number >= (samples ? sampledStages : temporaryCount))
            return refused(quoted(line.operands[0]) + " cannot be written");

        std::string value = fillIn(instruction->glsl, sources);
        if (samples) value.replace(value.find('S'), 1, std::to_string(*target.number));
        if (factor > 1) value = std::to_string(factor) + ".0 * (" + value + ")";
        if (saturate) value = "clamp(" + value + ", 0.0, 1.0)";
        body_ += assign(temporary(*target.number), *mask, value);
        return {};
    }

    PixelShader finish() const {
        std::string text = "void pixelShader() {\n";
        for (size_t i = 0; i < constants_.size(); ++i)
            if (!constants_[i].empty())
                text += "const vec4 " + numbered("c", int(i)) + " = vec4(" + constants_[i] + ");\n";
        return {text + declareTemporaries(temporaries_ & ~1u) + body_ + "}\n"}; // r0 is there
    }

private:
    Result<void> define(const AssemblyLine& line) {
        if (line.operands.size() != 5) return refused("def has a constant and four numbers");
        const RegisterText constant = readRegister(line.operands[0]);
        if (constant.kind != "c" || !constant.number ||
            *constant.number >= int(constants_.size()) || !constant.components.empty())
            return refused(quoted(line.operands[0]) + " is none of c0 to c7");
        std::string values;
        for (size_t i = 1; i < 5; ++i) {
            const auto value = readNumber(line.operands[i]);
            if (!value) return refused(quoted(line.operands[i]) + " is no number");
            values += (i == 1 ? "" : ", ") + literal(*value);
        }
        constants_[*constant.number] = values;
        return {};
    }

    std::string temporary(int number) {
        temporaries_ |= 1u << number;
        return numbered("r", number);
    }

    // "-r0", "1-r0", "r0_bx2", with components behind it.
    std::optional<std::string> readSource(std::string_view text) {
        const bool negative = text.starts_with('-'), complement = text.starts_with("1-");
        text.remove_prefix(complement ? 2 : negative ? 1 : 0);
        const size_t dot = std::min(text.find('.'), text.size());
        std::string_view whole = text.substr(0, dot);
        const bool expand = cutOff(whole, "_bx2");
        const RegisterText parts = readRegister(whole);
        const auto swizzle = readSwizzle(readRegister(text).components);
        if (!parts.number || !swizzle) return {};

        const int n = *parts.number;
        std::string value;
        if (parts.kind == "r" && n < temporaryCount)
            value = temporary(n);
        else if ((parts.kind == "c" && n < int(constants_.size()) && !constants_[n].empty()) ||
                 (parts.kind == "v" && n < 2) || (parts.kind == "t" && n < 5))
            value = numbered(parts.kind, n);
        else
            return {};
        value += *swizzle;
        if (expand) value = "(2.0 * " + value + " - 1.0)";
        if (negative) value = "(-" + value + ")";
        if (complement) value = "(1.0 - " + value + ")";
        return value;
    }

    std::array<std::string, 8> constants_; // as literals; empty when the program has none
    uint32_t temporaries_ = 0;
    std::string body_;
};

} // namespace

Result<std::shared_ptr<const PixelShader>> assemblePixelShader(std::string_view text,
                                                               int firstLine) {
    Assembler assembler;
    if (const auto read = assembleLines(assembler, text, "ps.1.4", firstLine); !read)
        return read.refusal();
    return shareProgram(assembler.finish());
}

} // namespace korvane
