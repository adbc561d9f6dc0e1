#include "platform/device3d/assembly.h"
#include "platform/device3d/shader.h"

#include <array>

namespace korvane {
namespace {

// What 0 is divided into stays finite, also when it is squared: times 0 it is 0 again.
constexpr std::string_view functions = R"(
float reciprocal(float x) { return 1.0 / (abs(x) < 1e-18 ? 1e-18 : x); }
float reciprocalRoot(float x) { return inversesqrt(max(abs(x), 1e-36)); }
float logarithm(float x) { return abs(x) < 1e-36 ? -1e18 : log2(abs(x)); }
vec4 partialExponent(float x) { return vec4(exp2(floor(x)), fract(x), exp2(x), 1); }
vec4 lit(vec4 s) {
    float shine = s.x > 0.0 && s.y > 0.0 ? pow(s.y, clamp(s.w, -128.0, 128.0)) : 0.0;
    return vec4(1, max(s.x, 0.0), shine, 1);
}
vec4 constantAt(int place) {
    int inside = clamp(place, 0, c.length() - 1);
    return place == inside ? c[inside] : vec4(0);
}
)";

// Operations on one component read the last one.
constexpr AssemblyInstruction instructions[] = {
    {"mov", 1, "A"},
    {"add", 2, "A + B"},
    {"sub", 2, "A - B"},
    {"mul", 2, "A * B"},
    {"mad", 3, "A * B + C"},
    {"dp3", 2, "vec4(dp3(A, B))"},
    {"dp4", 2, "vec4(dp4(A, B))"},
    {"min", 2, "min(A, B)"},
    {"max", 2, "max(A, B)"},
    {"sge", 2, "vec4(greaterThanEqual(A, B))"},
    {"slt", 2, "vec4(lessThan(A, B))"},
    {"rcp", 1, "vec4(reciprocal(A.w))"},
    {"rsq", 1, "vec4(reciprocalRoot(A.w))"},
    {"exp", 1, "vec4(exp2(A.w))"},
    {"log", 1, "vec4(logarithm(A.w))"},
    {"expp", 1, "partialExponent(A.w)"},
    {"lit", 1, "lit(A)"},
};

// What dcl_ may name; the number 0 can be left out.
constexpr std::string_view attributes[] = {"position0", "position1", "blendweight", "blendindices",
                                           "normal0",   "normal1",   "color0",      "color1",
                                           "texcoord0", "texcoord1", "texcoord2",   "texcoord3"};

class Assembler {
public:
    explicit Assembler(int constantLimit) : constantLimit_(constantLimit) {}

    Result<void> read(const AssemblyLine& line) {
        if (line.name.starts_with("dcl_")) return declare(line);
        const bool matrix = line.name == "m4x4" || line.name == "m3x3";
        const AssemblyInstruction* instruction = findInstruction(instructions, line.name);
        if (!matrix && !instruction) return refused("unknown instruction " + quoted(line.name));
        const size_t operands = matrix ? 3 : size_t(instruction->sources) + 1;
        if (line.operands.size() != operands)
            return refused(line.name + " has " + std::to_string(operands) + " operands");
        if (matrix) return multiplyMatrix(line);

        std::vector<std::string> sources;
        for (size_t i = 1; i < operands; ++i) {
            const auto source = readSource(line.operands[i]);
            if (!source) return unreadable(line.operands[i]);
            sources.push_back(*source);
        }
        if (line.name == "mov" && line.operands[0] == "a0.x") {
            body_ += "a0 = int(floor(" + sources[0] + ".x));\n";
            return {};
        }
        return write(line.operands[0], fillIn(instruction->glsl, sources));
    }

    VertexShader finish() const {
        return {std::string(functions) + "void vertexShader() {\nint a0 = 0;\n" +
                    declareTemporaries(temporaries_) + body_ + "}\n",
                constantCount_};
    }

private:
    Result<void> declare(const AssemblyLine& line) {
        const std::string name = line.name.substr(4);
        const auto attribute =
            std::find_if(std::begin(attributes), std::end(attributes),
                         [&](std::string_view each) { return each == name || each == name + "0"; });
        if (attribute == std::end(attributes)) return refused("unknown input " + quoted(name));
        if (line.operands.size() != 1) return refused(line.name + " has one operand");
        const RegisterText input = readRegister(line.operands[0]);
        if (input.kind != "v" || !input.number || *input.number >= int(inputs_.size()) ||
            !input.components.empty())
            return refused(quoted(line.operands[0]) + " is none of v0 to v15");
        inputs_[*input.number] = *attribute;
        return {};
    }

    Refusal unreadable(const std::string& operand) const {
        std::string reason = quoted(operand) + " cannot be read";
        if (operand.find('c') != operand.npos)
            reason += ", there are " + std::to_string(constantLimit_) + " constants";
        return refused(reason);
    }

    // Temporaries and outputs.
    std::optional<std::string> nameVariable(const RegisterText& text) {
        if (text.kind == "opos" && !text.number) return "oPos";
        if (!text.number) return {};
        const int n = *text.number;
        if (text.kind == "r" && n < temporaryCount) {
            temporaries_ |= 1u << n;
            return numbered("r", n);
        }
        if (text.kind == "od" && n < 2) return numbered("oD", n);
        if (text.kind == "ot" && n < 5) return numbered("oT", n);
        return {};
    }

    // "c4", "c[4]", "c[4+a0.x]" or "c[a0.x+4]", and the rows behind it.
    std::optional<std::string> readConstant(std::string_view text, int row) {
        bool relative = false;
        if (text.starts_with("c[") && text.ends_with(']')) {
            text = text.substr(2, text.size() - 3);
            relative = true;
            if (text == "a0.x")
                text = "0";
            else if (text.starts_with("a0.x+"))
                text.remove_prefix(5);
            else if (text.ends_with("+a0.x"))
                text.remove_suffix(5);
            else
                relative = false;
        } else {
            text.remove_prefix(1);
        }
        const RegisterText place = readRegister(text);
        if (!place.kind.empty() || !place.number || !place.components.empty() ||
            *place.number >= constantLimit_ - row)
            return {};
        const std::string number = std::to_string(*place.number + row);
        constantCount_ =
            relative ? constantLimit_ : std::max(constantCount_, *place.number + row + 1);
        return relative ? "constantAt(" + number + " + a0)" : "c[" + number + "]";
    }

    std::optional<std::string> readSource(std::string_view text) {
        const bool negative = text.starts_with('-');
        if (negative) text.remove_prefix(1);
        const size_t bracket = text.find(']') + 1; // 0 without
        const RegisterText parts = readRegister(text.substr(bracket));
        const auto swizzle = readSwizzle(parts.components);
        if (!swizzle) return {};

        std::optional<std::string> name;
        if (text.starts_with('c')) {
            name = readConstant(text.substr(0, text.find('.', bracket)), 0);
        } else if (parts.kind == "v") {
            if (parts.number && *parts.number < int(inputs_.size()))
                name = std::string(inputs_[*parts.number]);
        } else {
            name = nameVariable(parts);
        }
        if (!name || name->empty()) return {};
        return negative ? "(-" + *name + *swizzle + ")" : *name + *swizzle;
    }

    Result<void> write(const std::string& target, const std::string& value) {
        const RegisterText parts = readRegister(target);
        const auto name = nameVariable(parts);
        const auto mask = writeMask(parts.components);
        if (!name || !mask) return refused(quoted(target) + " cannot be written");
        body_ += assign(*name, *mask, value);
        return {};
    }

    // Without a fourth row, w stays as it is.
    Result<void> multiplyMatrix(const AssemblyLine& line) {
        const auto source = readSource(line.operands[1]);
        if (!source) return unreadable(line.operands[1]);
        const bool four = line.name == "m4x4";
        std::string value = "vec4(";
        for (int row = 0; row < (four ? 4 : 3); ++row) {
            const auto constant = line.operands[2].starts_with('c')
                                      ? readConstant(line.operands[2], row)
                                      : std::nullopt;
            if (!constant) return unreadable(line.operands[2]);
            value +=
                (four ? "dp4(" : "dp3(") + *source + ", " + *constant + (row < 3 ? "), " : ")");
        }
        value += four ? ")" : "0)";
        const bool masked = line.operands[0].find('.') != std::string::npos;
        return write(four || masked ? line.operands[0] : line.operands[0] + ".xyz", value);
    }

    const int constantLimit_;
    int constantCount_ = 1;
    uint32_t temporaries_ = 0;
    std::array<std::string_view, 16> inputs_;
    std::string body_;
};

} // namespace

Result<std::shared_ptr<const VertexShader>> assembleVertexShader(std::string_view text,
                                                                 int firstLine, int constantLimit,
                                                                 std::string_view inputs) {
    Assembler assembler(constantLimit);
    constexpr std::string_view version = "vs.1.1";
    if (!inputs.empty())
        if (const auto read = assembleLines(
                assembler, std::string(version).append("\n").append(inputs), version, firstLine);
            !read)
            return read.refusal();
    if (const auto read = assembleLines(assembler, text, version, firstLine); !read)
        return read.refusal();
    return shareProgram(assembler.finish());
}

} // namespace korvane
