#include "effects/arb_text.h"

#include <algorithm>
#include <cstdlib>

#include "core/text_scanners.h"
#include "effects/passes.h"

namespace korvane {
namespace {

struct Row {
    std::string_view name, arb;
};

// What is not just the same word in capitals.
constexpr Row opcodes[] = {{"exp", "EX2"}, {"log", "LG2"}, {"expp", "EXP"}};

// They read one component.
constexpr std::string_view scalarOpcodes[] = {"rcp", "rsq", "exp", "log", "expp"};

constexpr Row outputs[] = {
    {"oPos", "OUTPUT oPos = result.position"},
    {"oD0", "OUTPUT oDiffuse = result.color.primary"},
    {"oD1", "OUTPUT oSpecular = result.color.secondary"},
    {"oT0", "OUTPUT oTexture0 = result.texcoord[0]"},
    {"oT1", "OUTPUT oTexture1 = result.texcoord[1]"},
    {"oT2", "OUTPUT oTexture2 = result.texcoord[2]"},
    {"oT3", "OUTPUT oTexture3 = result.texcoord[3]"},
    {"oT4", "OUTPUT oTexture4 = result.texcoord[4]"},
};

struct Attribute {
    std::string_view name, arb;
    uint32_t format;
};

// The second pose of morphed vertices takes the places of weights and bone numbers.
constexpr Attribute attributes[] = {
    {"v0", "ATTRIB iPos = vertex.attrib[0]", VERTEX_XYZ | VERTEX_MORPH},
    {"v1", "ATTRIB iPos2 = vertex.attrib[1]", VERTEX_MORPH},
    {"v1", "ATTRIB iWeights = vertex.attrib[1]", VERTEX_BLEND},
    {"v2", "ATTRIB iWIndices = vertex.attrib[6]", VERTEX_BLEND},
    {"v3", "ATTRIB iNorm = vertex.attrib[2]", VERTEX_NORMAL | VERTEX_MORPH},
    {"v4", "ATTRIB iNorm2 = vertex.attrib[3]", VERTEX_MORPH},
    {"v5", "ATTRIB iDiffuse = vertex.attrib[3]", VERTEX_DIFFUSE},
    {"v6", "ATTRIB iSpecular = vertex.attrib[4]", VERTEX_SPECULAR},
    {"v7", "ATTRIB iTexture0 = vertex.attrib[8]", VERTEX_TEX0 | VERTEX_MORPH},
    {"v8", "ATTRIB iTexture1 = vertex.attrib[9]", VERTEX_TEX1},
    {"v9", "ATTRIB iTexture2 = vertex.attrib[10]", VERTEX_TEX2},
};

// "iPos" of "ATTRIB iPos = ..."
std::string declaredName(std::string_view line) {
    const size_t begin = line.find(' ') + 1;
    return std::string(line.substr(begin, line.find(' ', begin) - begin));
}

std::string indexed(std::string_view name, int index) {
    return std::string(name).append("[").append(std::to_string(index)).append("]");
}

class Writer {
public:
    explicit Writer(const EffectSource& source) : source_(source) {}

    std::string write(std::vector<Instruction> program) {
        text_ = "!!ARBvp1.0\n";
        writeParameters();
        const int free = replaceReadOutputs(program);
        for (int i = 0; i < free; ++i) line("TEMP r" + std::to_string(i));
        text_ += "\n";
        for (const Attribute& each : attributes)
            if (has(each)) line(std::string(each.arb));
        text_ += "\n";
        const auto writes = [&](std::string_view output) {
            return std::any_of(program.begin(), program.end(),
                               [&](const auto& each) { return each.target.name == output; });
        };
        for (const Row& each : outputs)
            if (writes(each.name))
                line(each.name == "oD0" && !writes("oD1") ? "OUTPUT oDiffuse = result.color"
                                                          : std::string(each.arb));
        text_ += "\n";
        line("ADDRESS A0");
        text_ += "\n";
        for (const Instruction& each : program) writeInstruction(each);
        return text_ + "END\n";
    }

private:
    bool has(const Attribute& attribute) const {
        const uint32_t format = source_.vertexFormat;
        return attribute.format & (format & VERTEX_MORPH ? uint32_t(VERTEX_MORPH) : format);
    }

    void line(const std::string& text) { text_.append(text).append(";\n"); }

    void writeParameters() {
        int vectors = 0, matrices = 0;
        for (const EffectConstant& each : source_.constants) {
            const bool matrix = each.kind == EffectConstant::matrix;
            if (each.value) {
                line("PARAM " + each.name + " = { " + formatNumbers(*each.value) + " }");
            } else if (each.kind == EffectConstant::dword) { // has no place, but needs a value
                line("PARAM " + each.name + " = { " + formatNumbers({}) + " }");
            } else if (each.arrayLength > 0) {
                if (each.arrayIndex > 0) continue;
                const int count = each.arrayLength * each.registerCount();
                line("PARAM " + indexed(each.array, count) + " = { program.env[" +
                     std::to_string(vectors) + ".." + std::to_string(vectors + count - 1) + "] }");
                vectors += count;
            } else if (matrix) {
                line("PARAM " + each.name + "[4] = { " +
                     indexed("state.matrix.program", matrices++) + " }");
            } else {
                line("PARAM " + each.name + " = " + indexed("program.env", vectors++));
            }
        }
    }

    // Outputs cannot be read: such a one is computed in a register of its own. Gives the number of
    // registers.
    static int replaceReadOutputs(std::vector<Instruction>& program) {
        int free = 0;
        for (const Instruction& each : program)
            if (each.target.name[0] == 'r')
                free = std::max(free, std::atoi(each.target.name.c_str() + 1) + 1);
        for (const Row& output : outputs) {
            const auto isOutput = [&](const EffectOperand& each) {
                return each.name == output.name;
            };
            if (std::none_of(program.begin(), program.end(), [&](const Instruction& each) {
                    return std::any_of(each.sources.begin(), each.sources.end(), isOutput);
                }))
                continue;
            const std::string name = std::string("r").append(std::to_string(free++));
            for (Instruction& each : program) {
                if (isOutput(each.target)) each.target.name = name;
                for (EffectOperand& source : each.sources)
                    if (isOutput(source)) source.name = name;
            }
            program.push_back({"mov", {std::string(output.name)}, {{name}}});
        }
        return free;
    }

    // A register of a constant, and `row` registers behind it.
    std::string nameConstant(const std::string& name, int row) const {
        const size_t bracket = name.find('[');
        const int place = std::atoi(name.c_str() + (bracket == name.npos ? 1 : bracket + 1));
        const EffectConstant& constant =
            *std::find_if(source_.constants.begin(), source_.constants.end(),
                          [&](const EffectConstant& each) { return each.firstRegister == place; });
        if (bracket != name.npos)
            return constant.array + "[A0.x" + (row > 0 ? "+" + std::to_string(row) : "") + "]";
        if (constant.arrayLength > 0)
            return indexed(constant.array, constant.arrayIndex * constant.registerCount() + row);
        return constant.kind == EffectConstant::matrix ? indexed(constant.name, row)
                                                       : constant.name;
    }

    std::string nameRegister(const std::string& name, int row = 0) const {
        if (name[0] == 'c') return nameConstant(name, row);
        for (const Row& each : outputs)
            if (each.name == name) return declaredName(each.arb);
        const auto attribute = [&](const Attribute& each) {
            return each.name == name && has(each);
        };
        const auto found = std::find_if(std::begin(attributes), std::end(attributes), attribute);
        return found == std::end(attributes) ? name : declaredName(found->arb);
    }

    // Sources have one component or four.
    std::string nameSource(EffectOperand operand) const {
        std::string& components = operand.components;
        if (components.size() > 1) components.resize(4, components.back());
        operand.name = nameRegister(operand.name);
        return operand.text();
    }

    void writeInstruction(const Instruction& instruction) {
        const std::string target = nameRegister(instruction.target.name);
        const auto& sources = instruction.sources;
        if (instruction.opcode == "m4x4" || instruction.opcode == "m3x3") {
            const int rows = instruction.opcode == "m4x4" ? 4 : 3;
            for (int row = 0; row < rows; ++row)
                line((rows == 4 ? "DP4 " : "DP3 ") + target + "." + "xyzw"[row] + "," +
                     nameSource(sources[0]) + "," + nameRegister(sources[1].name, row));
            return;
        }
        if (instruction.target.name == "a0") {
            line("ARL A0.x," +
                 nameSource(withComponents(sources[0], sources[0].components.empty()
                                                           ? "x"
                                                           : sources[0].components.substr(0, 1))));
            return;
        }
        std::string opcode = convertToUpperCase(std::string(instruction.opcode));
        for (const Row& each : opcodes)
            if (each.name == instruction.opcode) opcode = each.arb;
        const bool isScalar = std::find(std::begin(scalarOpcodes), std::end(scalarOpcodes),
                                        instruction.opcode) != std::end(scalarOpcodes);
        EffectOperand named = instruction.target;
        named.name = target;
        std::string text = opcode + " " + named.text();
        for (const EffectOperand& each : sources)
            text += "," + nameSource(isScalar ? scalar(each) : each);
        line(text);
    }

    const EffectSource& source_;
    std::string text_;
};

} // namespace

Result<std::string> getEffectArbText(std::string_view text, EffectCaps caps, size_t pass) {
    const auto source = readEffectSource(text);
    if (!source) return source.refusal();
    const auto passes = choosePasses(*source, caps);
    if (!passes) return passes.refusal();
    if (pass >= passes->size()) return refused("the effect has no pass " + std::to_string(pass));
    const auto program = compileProgram(text, *source, (*passes)[pass], ProgramSide::vertex);
    if (!program) return program.refusal();
    return Writer(*source).write(*program);
}

} // namespace korvane
