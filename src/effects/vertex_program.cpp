#include "effects/vertex_program.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "effects/passes.h"

namespace korvane {
namespace {

using Vector = EffectVertexProgram::Vector;

template <class Function>
Vector each(Function function) {
    return {function(0), function(1), function(2), function(3)};
}
Vector all(float value) { return {value, value, value, value}; }

float dot3(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

// As the graphics card has it: what 0 is divided into stays finite.
float reciprocal(float x) { return 1 / (std::abs(x) < 1e-18f ? 1e-18f : x); }

template <float (*function)(float)>
Vector angle(const Vector& a, const Vector&) {
    return all(function(a[0]));
}

Vector lit(const Vector& a, const Vector&) {
    const float power = std::clamp(a[3], -127.9961f, 127.9961f);
    return {1, std::max(a[0], 0.0f), a[0] > 0 && a[1] > 0 ? std::pow(a[1], power) : 0, 1};
}

struct Operation {
    std::string_view name;
    Vector (*compute)(const Vector& a, const Vector& b);
};

constexpr std::string_view m4x4 = "m4x4", m3x3 = "m3x3";

// Null where the second source is a matrix.
constexpr Operation effectOpTable[] = {
    {"mov", [](const Vector& a, const Vector&) { return a; }},
    {"add",
     [](const Vector& a, const Vector& b) { return each([&](int i) { return a[i] + b[i]; }); }},
    {"sub",
     [](const Vector& a, const Vector& b) { return each([&](int i) { return a[i] - b[i]; }); }},
    {"mul",
     [](const Vector& a, const Vector& b) { return each([&](int i) { return a[i] * b[i]; }); }},
    {"rcp", [](const Vector& a, const Vector&) { return all(reciprocal(a[3])); }},
    {"rsq", [](const Vector& a,
               const Vector&) { return all(1 / std::sqrt(std::max(std::abs(a[3]), 1e-36f))); }},
    {"sge", [](const Vector& a,
               const Vector& b) { return each([&](int i) { return float(a[i] >= b[i]); }); }},
    {"slt", [](const Vector& a,
               const Vector& b) { return each([&](int i) { return float(a[i] < b[i]); }); }},
    {m4x4, nullptr},
    {m3x3, nullptr},
    {"cross",
     [](const Vector& a, const Vector& b) {
         return Vector{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2],
                       a[0] * b[1] - a[1] * b[0], 0};
     }},
    {"max", [](const Vector& a,
               const Vector& b) { return each([&](int i) { return std::max(a[i], b[i]); }); }},
    {"min", [](const Vector& a,
               const Vector& b) { return each([&](int i) { return std::min(a[i], b[i]); }); }},
    {"dp3", [](const Vector& a, const Vector& b) { return all(dot3(a, b)); }},
    {"sin", angle<std::sin>},
    {"cos", angle<std::cos>},
    {"tan", angle<std::tan>},
    {"asin", angle<std::asin>},
    {"acos", angle<std::acos>},
    {"atan", angle<std::atan>},
    {"exp", [](const Vector& a, const Vector&) { return all(std::exp2(a[3])); }},
    {"log", [](const Vector& a,
               const Vector&) { return all(a[3] == 0 ? -1e9f : std::log2(std::abs(a[3]))); }},
    {"tgt",
     [](const Vector& a, const Vector& b) {
         const float along = dot3(a, b);
         return Vector{a[0] - b[0] * along, a[1] - b[1] * along, a[2] - b[2] * along, 0};
     }},
    {"floor",
     [](const Vector& a, const Vector&) { return each([&](int i) { return std::floor(a[i]); }); }},
    {"lit", lit},
    {"dph", [](const Vector& a, const Vector& b) { return all(dot3(a, b) + b[3]); }},
    {"plane",
     [](const Vector& a, const Vector& b) {
         return Vector{a[0], a[1], a[2], -dot3(a, b)};
     }},
    {"abs",
     [](const Vector& a, const Vector&) { return each([&](int i) { return std::abs(a[i]); }); }},
};

int findOperation(std::string_view name) {
    return int(std::find_if(std::begin(effectOpTable), std::end(effectOpTable),
                            [&](const Operation& each) { return each.name == name; }) -
               std::begin(effectOpTable));
}

int componentNumber(char letter) { return int(std::string_view("xyzwrgba").find(letter) % 4); }

// "r12", "c[4+a0.x]", "oT1"
int placeOf(const std::string& name) {
    if (name == "a0") return addressRegister;
    if (name == "oPos") return positionRegister;
    const int number = std::atoi(name.c_str() + name.find_first_of("0123456789"));
    if (name[0] == 'c') return constantRegister + number;
    if (name[0] == 'r') return temporaryRegister + number;
    if (name[0] == 'v') return inputRegister + number;
    return (name[1] == 'D' ? colourRegister : coordinateRegister) + number;
}

// The last letter stands for those that miss.
EffectInstruction::Source decodeSource(const EffectOperand& operand) {
    EffectInstruction::Source source{.place = placeOf(operand.name),
                                     .negative = operand.modifier == EffectOperand::negative,
                                     .relative = operand.name.find("a0.x") != std::string::npos};
    const std::string& letters = operand.components;
    for (size_t i = 0; i < 4 && !letters.empty(); ++i)
        source.components[i] = componentNumber(letters[std::min(i, letters.size() - 1)]);
    return source;
}

void addEffectInstruction(EffectVertexProgram& program, std::string_view opcode, int target,
                          int mask, EffectInstruction::Source a, EffectInstruction::Source b = {}) {
    program.instructions.push_back({findOperation(opcode), target, mask, {a, b}});
}

void addInstruction(EffectVertexProgram& program, const Instruction& instruction) {
    const int target = placeOf(instruction.target.name);
    int mask = instruction.target.components.empty() ? 15 : 0;
    for (const char letter : instruction.target.components) mask |= 1 << componentNumber(letter);
    std::vector<EffectInstruction::Source> sources;
    for (const EffectOperand& each : instruction.sources) sources.push_back(decodeSource(each));
    if (instruction.opcode == "mad") {
        addEffectInstruction(program, "mul", productRegister, 15, sources[0], sources[1]);
        addEffectInstruction(program, "add", target, mask, {productRegister}, sources[2]);
    } else {
        sources.resize(2);
        addEffectInstruction(program, instruction.opcode, target, mask, sources[0], sources[1]);
    }
}

// -1 where the address register leads outside the constants.
int addressed(const EffectVertexProgram& program, const EffectInstruction::Source& source) {
    if (!source.relative) return source.place;
    // No number leads further than this, not even one that is none.
    const float offset = std::fmin(std::fmax(program.registers[addressRegister][0], -1e4f), 1e4f);
    const int place = source.place + int(std::floor(offset));
    return place >= 0 && place < temporaryRegister ? place : -1;
}

Vector read(const EffectVertexProgram& program, const EffectInstruction::Source& source) {
    const int place = addressed(program, source);
    if (place < 0) return {};
    const Vector& value = program.registers[place];
    const float sign = source.negative ? -1.0f : 1.0f;
    return each([&](int i) { return sign * value[source.components[i]]; });
}

Vector multiply(const EffectVertexProgram& program, const Vector& a,
                const EffectInstruction::Source& matrix, int rows) {
    const int place = addressed(program, matrix);
    if (place < 0) return {};
    const Matrix4& m = program.matrices[place];
    return each([&](int column) {
        float sum = 0;
        for (int row = 0; row < rows && column < rows; ++row) sum += a[row] * m(row, column);
        return sum;
    });
}

} // namespace

void EffectVertexProgram::setVector(std::string_view name, const Vector& value) {
    for (const auto& [known, place] : parameters)
        if (known == name) registers[place] = value;
}

void EffectVertexProgram::setMatrix(std::string_view name, const Matrix4& value) {
    for (const auto& [known, place] : parameters)
        if (known == name) matrices[place] = value;
}

void EffectVertexProgram::run() {
    for (const EffectInstruction& each : instructions) {
        const Operation& operation = effectOpTable[each.operation];
        const Vector a = read(*this, each.sources[0]);
        const Vector result =
            operation.compute ? operation.compute(a, read(*this, each.sources[1]))
                              : multiply(*this, a, each.sources[1], operation.name == m4x4 ? 4 : 3);
        for (int i = 0; i < 4; ++i)
            if (each.targetMask >> i & 1) registers[each.target][i] = result[i];
    }
}

Result<std::vector<EffectVertexProgram>> translateVertexPrograms(std::string_view text,
                                                                 EffectCaps caps) {
    const auto source = readEffectSource(text);
    if (!source) return source.refusal();
    const auto passes = choosePasses(*source, caps);
    if (!passes) return passes.refusal();

    std::vector<EffectVertexProgram> vertexPrograms;
    for (const EffectPassSource& pass : *passes) {
        const auto compiled =
            compileProgram(text, *source, pass, ProgramSide::vertex, FunctionStyle::whole);
        if (!compiled) return compiled.refusal();
        EffectVertexProgram& program = vertexPrograms.emplace_back();
        for (const Instruction& each : *compiled) addInstruction(program, each);
        for (const EffectConstant& each : source->constants) {
            program.parameters.emplace_back(each.name, each.firstRegister);
            if (each.value) program.registers[each.firstRegister] = *each.value;
        }
    }
    return vertexPrograms;
}

} // namespace korvane
