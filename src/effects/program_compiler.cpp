#include "effects/program_compiler.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "core/text_scanners.h"
#include "effects/functions.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr int registerLimit = 32, ifElseRegister = 11;
constexpr size_t instructionLimit = 4096;
constexpr int expressionDepthLimit = 64, macroDepthLimit = 8;
constexpr int stageCount = 6;

constexpr std::string_view operators = "+-*/|^";

struct RegisterName {
    std::string_view name, registerName;
    uint32_t format = 0; // the vertices must have one of these
};

constexpr RegisterName inputRegisters[] = {
    {"iPos", "v0", VERTEX_XYZ | VERTEX_MORPH},
    {"iPos2", "v1", VERTEX_MORPH},
    {"iWeights", "v1", VERTEX_BLEND},
    {"iWIndices", "v2", VERTEX_BLEND},
    {"iNorm", "v3", VERTEX_NORMAL | VERTEX_MORPH},
    {"iNorm2", "v4", VERTEX_MORPH},
    {"iDiffuse", "v5", VERTEX_DIFFUSE},
    {"iSpecular", "v6", VERTEX_SPECULAR},
    {"iTexture0", "v7", VERTEX_TEX0 | VERTEX_MORPH},
    {"iTexture1", "v8", VERTEX_TEX1},
    {"iTexture2", "v9", VERTEX_TEX2},
};

constexpr RegisterName outputRegisters[] = {
    {"oPos", "oPos"},     {"oDiffuse", "oD0"},  {"oSpecular", "oD1"},
    {"oTexture0", "oT0"}, {"oTexture1", "oT1"}, {"oTexture2", "oT2"},
    {"oTexture3", "oT3"}, {"oTexture4", "oT4"}, {"Address", "a0"},
};

constexpr RegisterName pixelInputs[] = {{"Diffuse", "v0"}, {"Specular", "v1"}, {"Tex0", "t0"},
                                        {"Tex1", "t1"},    {"Tex2", "t2"},     {"Tex3", "t3"},
                                        {"Tex4", "t4"}};

struct ScalarName {
    std::string_view name, constant, component;
};

constexpr ScalarName scalarNames[] = {{"SCALAR_ZERO", "trigo_cst", "x"},
                                      {"SCALAR_ONE", "trigo_cst", "z"},
                                      {"SCALAR_PI", "trigo_cst", "w"},
                                      {"SCALAR_HALF", "trigo_cst2", "w"}};

template <class Row, size_t count>
const Row* findRow(const Row (&rows)[count], std::string_view name) {
    const auto row = std::find_if(std::begin(rows), std::end(rows),
                                  [&](const Row& each) { return each.name == name; });
    return row == std::end(rows) ? nullptr : row;
}

// x and r are 1, y and g 2, z and b 4, w and a 8; nothing written means all.
int componentBits(std::string_view components) {
    if (components.empty()) return 15;
    int bits = 0;
    for (const char c : components) bits |= 1 << std::string_view("xyzwrgba").find(c) % 4;
    return bits;
}

bool areComponents(std::string_view text) {
    return text.size() <= 4 && text.find_first_not_of("xyzwrgba") == text.npos;
}

// "name.xy" is read where any of the components is.
bool readsName(std::string_view text, std::string_view name, int components) {
    for (size_t i = 0; i < text.size();) {
        size_t end = i;
        while (end < text.size() && isNameLetter(text[end])) ++end;
        if (end == i) {
            ++i;
            continue;
        }
        const bool isComponent = i > 0 && text[i - 1] == '.';
        if (!isComponent && text.substr(i, end - i) == name) {
            size_t after = end + 1;
            while (after < text.size() && isNameLetter(text[after])) ++after;
            const std::string_view read = end < text.size() && text[end] == '.'
                                              ? text.substr(end + 1, after - end - 1)
                                              : std::string_view();
            if (!areComponents(read) || componentBits(read) & components) return true;
        }
        i = end;
    }
    return false;
}

// The first of these operators outside brackets. A '-' behind another operator is a sign.
size_t findOperator(std::string_view text, std::string_view wanted, size_t from) {
    int depth = 0;
    for (size_t i = from; i < text.size(); ++i) {
        const char c = text[i];
        depth += (c == '(' || c == '[') - (c == ')' || c == ']');
        if (depth == 0 && i > 0 && wanted.find(c) != wanted.npos &&
            operators.find(text[i - 1]) == operators.npos)
            return i;
    }
    return text.npos;
}

bool isRelative(const EffectOperand& operand) {
    return operand.name.find("a0.x") != std::string::npos;
}

} // namespace

std::string EffectOperand::text() const {
    return (modifier == negative     ? "-"
            : modifier == complement ? "1-"
                                     : "") +
           name + (biased ? "_bx2" : "") + (components.empty() ? "" : "." + components);
}

std::string Instruction::text() const {
    std::string text(opcode);
    if (!target.name.empty()) text += " " + target.text();
    for (const EffectOperand& source : sources) text += "," + source.text();
    return text;
}

EffectOperand withComponents(EffectOperand operand, std::string_view components) {
    operand.components = components;
    return operand;
}

EffectOperand negated(EffectOperand operand) {
    operand.modifier = operand.modifier == EffectOperand::negative ? EffectOperand::plain
                                                                   : EffectOperand::negative;
    return operand;
}

EffectOperand scalar(EffectOperand operand) {
    if (operand.components.empty()) operand.components = "w";
    return operand;
}

EffectOperand asSource(EffectOperand target) {
    if (target.components.size() > 1) target.components.clear();
    return target;
}

ProgramCompiler::ProgramCompiler(const EffectSource& source, ProgramSide side, FunctionStyle style)
    : source_(source), side_(side), style_(style) {
    if (side_ == ProgramSide::pixel) nameTarget("Out"); // r0, the result
}

void ProgramCompiler::fail(const std::string& reason) {
    if (!fault_) fault_ = Fault{place_, reason};
}

void ProgramCompiler::failNumber(std::string_view number) {
    fail(quoted(number) + " is a number: define a " +
         (side_ == ProgramSide::vertex ? "CONST" : "PSCONST"));
}

// --- Instructions -------------------------------------------------------------------------------

void ProgramCompiler::emitEffectLine(std::string_view opcode, const EffectOperand& target,
                                     std::vector<EffectOperand> sources) {
    if (instructions_.size() == instructionLimit) fail("the program is too long");
    if (!fault_) instructions_.push_back({opcode, target, std::move(sources)});
}

void ProgramCompiler::emitMatrixProduct(int rows, const EffectOperand& target,
                                        const EffectOperand& vector, const EffectOperand& matrix) {
    const bool isConstant = matrix.name[0] == 'c' && matrix == EffectOperand{matrix.name};
    const int place =
        isConstant ? std::atoi(matrix.name.c_str() + (matrix.name[1] == '[' ? 2 : 1)) : -1;
    if (!isConstant || std::none_of(source_.constants.begin(), source_.constants.end(),
                                    [&](const EffectConstant& each) {
                                        return each.kind == EffectConstant::matrix &&
                                               each.firstRegister == place;
                                    }))
        fail("a vector is multiplied by what is no MATRIX");
    emitEffectLine(rows == 4 ? "m4x4" : "m3x3", target, {vector, matrix});
    if (rows == 3) emitEffectLine("mov", withComponents(target, "w"), {constant("trigo_cst", "x")});
}

EffectOperand ProgramCompiler::allocateScratchTemp() {
    if (scratchTempIndex_ == ifElseRegister) ++scratchTempIndex_;
    if (scratchTempIndex_ >= registerLimit) fail("the program needs too many registers");
    return {numbered("r", scratchTempIndex_++)};
}

EffectOperand ProgramCompiler::scratchLike(const EffectOperand& target) {
    return withComponents(allocateScratchTemp(), target.components);
}

EffectOperand ProgramCompiler::constant(std::string_view name, std::string_view components) {
    const auto& all = source_.constants;
    const auto found = std::find_if(all.rbegin(), all.rend(),
                                    [&](const EffectConstant& each) { return each.name == name; });
    if (found->firstRegister >= setConstantCount)
        fail(quoted(name) + " has register " + std::to_string(found->firstRegister) +
             ", and only 96 are set: define fewer");
    return {numbered("c", found->firstRegister), std::string(components)};
}

EffectOperand ProgramCompiler::bare(const EffectOperand& operand) {
    if (operand == EffectOperand{operand.name}) return operand;
    const EffectOperand copy = allocateScratchTemp();
    emitEffectLine("mov", copy, {operand});
    return copy;
}

// --- Operands -----------------------------------------------------------------------------------

ProgramCompiler::NamedTemporary* ProgramCompiler::findNamedTemporary(std::string_view name) {
    for (auto* names : {&macroTemporaries_, &namedTemporaries_})
        for (NamedTemporary& each : *names)
            if (each.name == name) return &each;
    return nullptr;
}

std::optional<EffectOperand> ProgramCompiler::findConstantByName(std::string_view name) {
    const bool vertex = side_ == ProgramSide::vertex;
    for (const EffectConstant& each : vertex ? source_.constants : source_.pixelConstants)
        if (each.name == name)
            return vertex ? constant(name, "") : EffectOperand{numbered("c", each.firstRegister)};
    return std::nullopt;
}

// Inputs and outputs.
std::optional<EffectOperand> ProgramCompiler::findRegister(std::string_view name) {
    if (side_ == ProgramSide::pixel) {
        const RegisterName* input = findRow(pixelInputs, name);
        return input ? std::optional(EffectOperand{std::string(input->registerName)})
                     : std::nullopt;
    }
    if (const RegisterName* output = findRow(outputRegisters, name))
        return EffectOperand{std::string(output->registerName), name == "Address" ? "x" : ""};
    const RegisterName* input = findRow(inputRegisters, name);
    if (!input) return std::nullopt;
    const bool morphs = source_.vertexFormat & VERTEX_MORPH;
    if (!(input->format & (morphs ? uint32_t(VERTEX_MORPH) : source_.vertexFormat)))
        fail("the vertices have no " + quoted(name) + ", see [VERTEXFORMAT]");
    return EffectOperand{std::string(input->registerName)};
}

// "PALETTE[2]" is a constant of its own; another index goes to the address register, and counts
// registers.
EffectOperand ProgramCompiler::indexConstant(std::string_view name, std::string_view index) {
    const bool fixed = isDigitString(index);
    if (!fixed) {
        const EffectOperand value = compileEffectExpression(index, allocateScratchTemp());
        if (value.name != "a0") emitEffectLine("mov", {"a0", "x"}, {value});
    }
    const auto element = findConstantByName(std::string(name).append(fixed ? index : "0"));
    if (!element) {
        fail("there is no " + quoted(std::string(name) + "[" + std::string(index) + "]"));
        return {};
    }
    return fixed ? *element : EffectOperand{"c[" + element->name.substr(1) + "+a0.x]"};
}

EffectOperand ProgramCompiler::formatEffectOperand(std::string_view text) {
    const size_t sign = signLength(text);
    std::string_view name = text.substr(sign), components;
    const auto index = extractBracketed(name);
    const size_t indexEnd = index ? name.find('[') + index->size() + 2 : 0;
    if (const size_t dot = name.find('.', indexEnd); dot != name.npos) {
        components = name.substr(dot + 1);
        name = name.substr(0, dot);
        if (components.empty() || !areComponents(components))
            fail(quoted(text) + " has no sensible components");
    }

    EffectOperand operand;
    if (index && indexEnd == name.size()) {
        operand = indexConstant(name.substr(0, name.find('[')), *index);
    } else if (const ScalarName* scalarName = findRow(scalarNames, name);
               scalarName && side_ == ProgramSide::vertex) {
        operand = constant(scalarName->constant, scalarName->component);
    } else if (NamedTemporary* variable = findNamedTemporary(name)) {
        if (!variable->written) fail(quoted(name) + " is read before it is written");
        operand = variable->operand;
    } else if (name == "ifelse") {
        operand = {numbered("r", ifElseRegister)};
    } else if (const auto constant = findConstantByName(name)) {
        operand = *constant;
    } else if (const auto found = findRegister(name)) {
        operand = *found;
    } else if (isDigitString(name.substr(0, 1))) {
        failNumber(name);
    } else {
        fail("there is no " + quoted(name));
    }
    if (!components.empty()) operand.components = components;
    if (sign > 0)
        operand.modifier = sign == 1 ? EffectOperand::negative : EffectOperand::complement;
    return operand;
}

EffectOperand ProgramCompiler::addNamedTemporary(std::string_view name) {
    // Those of a section are named before anything is computed, those of a macro in passing.
    if (macroDepth_ == 0) scratchTempIndex_ = tempCount_;
    const EffectOperand operand = allocateScratchTemp();
    if (macroDepth_ == 0) tempCount_ = scratchTempIndex_;
    (macroDepth_ > 0 ? macroTemporaries_ : namedTemporaries_)
        .push_back({std::string(name), operand});
    return operand;
}

EffectOperand ProgramCompiler::nameTarget(std::string_view text) {
    const size_t dot = std::min(text.find('.'), text.size());
    const std::string_view name = text.substr(0, dot);
    const std::string_view components = text.substr(std::min(dot + 1, text.size()));
    if (!isName(name) || !areComponents(components) || (components.empty() && dot < text.size())) {
        fail(quoted(text) + " cannot be written");
        return {};
    }
    if (name == "ifelse") {
        if (side_ == ProgramSide::pixel) fail("a [SHADER] has no if");
        return {numbered("r", ifElseRegister), std::string(components)};
    }
    if (const NamedTemporary* known = findNamedTemporary(name))
        return withComponents(known->operand, components);
    if (side_ == ProgramSide::vertex)
        if (const RegisterName* output = findRow(outputRegisters, name))
            return {std::string(output->registerName),
                    std::string(name == "Address" ? "x" : components)};
    if (findConstantByName(name) || findRegister(name)) {
        fail(quoted(name) + " cannot be written");
        return {};
    }
    return withComponents(addNamedTemporary(name), components);
}

// --- Statements ---------------------------------------------------------------------------------

std::optional<ProgramCompiler::Fault>
ProgramCompiler::compileEffectSection(const std::vector<EffectStatement>& statements) {
    for (const EffectStatement& each : statements) {
        place_ = each.place;
        if (!each.target.empty()) nameTarget(each.target);
    }
    for (const EffectStatement& each : statements) compileEffectStatement(each);
    return fault_;
}

// Whether the expression reads what the statement writes, itself or in a macro.
bool ProgramCompiler::isRead(const EffectStatement& statement) const {
    const std::string_view target = statement.target;
    const size_t dot = std::min(target.find('.'), target.size());
    const std::string_view name = target.substr(0, dot);
    const int components = componentBits(target.substr(std::min(dot + 1, target.size())));
    if (readsName(statement.expression, name, components)) return true;
    return std::any_of(source_.macros.begin(), source_.macros.end(), [&](const EffectMacro& macro) {
        return readsName(statement.expression, macro.name, 15) &&
               std::any_of(macro.body.begin(), macro.body.end(), [&](const auto& line) {
                   return readsName(line.target, name, 15) || readsName(line.expression, name, 15);
               });
    });
}

void ProgramCompiler::compileEffectStatement(const EffectStatement& statement) {
    if (fault_) return;
    place_ = statement.place;
    if (statement.target.empty()) {
        if (statement.expression == "phase" && side_ == ProgramSide::pixel) {
            emitEffectLine("phase", {}, {});
            phaseEmitted_ = true;
        }
        return;
    }
    scratchTempIndex_ = firstScratch();
    const EffectOperand target = nameTarget(statement.target);
    if (macroDepth_ > 0) macroScratchBase_ = std::max(macroScratchBase_, scratchTempIndex_);
    scratchTempIndex_ = firstScratch();

    const std::string_view name =
        std::string_view(statement.target).substr(0, statement.target.find('.'));
    const auto markWritten = [&] {
        if (NamedTemporary* variable = findNamedTemporary(name)) variable->written = true;
    };
    if (statement.selects) markWritten(); // where nothing else is selected, it keeps its value
    selecting_ = statement.selects;
    targetRegister_ = target.name;
    accumulateInTemp_ = isRead(statement) || target.name[0] == 'o';

    // Only mov writes the address register.
    const EffectOperand place = target.name == "a0" ? allocateScratchTemp() : target;
    const EffectOperand result = compileEffectExpression(statement.expression, place);
    if (result != asSource(target)) emitEffectLine("mov", target, {result});
    markWritten();
}

// --- Expressions --------------------------------------------------------------------------------

// 1 for a leading '-'; 2 for "1-", which pixel programs have as a sign, too.
size_t ProgramCompiler::signLength(std::string_view text) const {
    if (text.starts_with('-')) return 1;
    return side_ == ProgramSide::pixel && text.starts_with("1-") ? 2 : 0;
}

// Named as it is, without computing.
bool ProgramCompiler::isSimpleEffectOperand(std::string_view text) const {
    return text.substr(signLength(text)).find_first_of("+-*/|(^") == text.npos;
}

size_t ProgramCompiler::findSign(std::string_view text) const {
    return findOperator(text, "+-", signLength(text));
}

EffectOperand ProgramCompiler::compileEffectExpression(std::string_view text,
                                                       const EffectOperand& target) {
    while (isWrappedInParentheses(text)) text = text.substr(1, text.size() - 2);
    if (text.empty()) fail("a value is missing");
    if (expressionDepth_ == expressionDepthLimit) fail("brackets stand too deep in one another");
    if (fault_) return target;
    ++expressionDepth_;
    const EffectOperand result =
        isSimpleEffectOperand(text) ? formatEffectOperand(text) : compileOperator(text, target);
    --expressionDepth_;
    return result;
}

EffectOperand ProgramCompiler::compileOperator(std::string_view text, const EffectOperand& target) {
    if (const size_t sign = findSign(text); sign != text.npos)
        return compileSum(text, sign, target);
    // A leading '-' goes with the first factor, "1-" with the whole product.
    const size_t signs = signLength(text);
    if (const size_t sign = findOperator(text, "*/|^", 0); sign != text.npos && signs < 2)
        return compileProduct(text, sign, target);
    if (signs > 0) {
        EffectOperand result = compileEffectExpression(text.substr(signs), target);
        if (result.modifier != EffectOperand::plain) result = bare(result);
        result.modifier = signs == 1 ? EffectOperand::negative : EffectOperand::complement;
        return result;
    }
    const size_t open = text.find_first_of("([");
    return open != text.npos && text[open] == '(' ? compileCall(text, open, target)
                                                  : formatEffectOperand(text);
}

EffectOperand ProgramCompiler::compileValue(std::string_view text) {
    return isSimpleEffectOperand(text) ? formatEffectOperand(text)
                                       : compileEffectExpression(text, allocateScratchTemp());
}

// There is one address register: what was found through it is copied before `text` changes it.
void ProgramCompiler::copyRelative(std::vector<EffectOperand>& values, std::string_view text) {
    if (text.find_first_of("[(") == text.npos) return;
    for (EffectOperand& each : values) {
        if (!isRelative(each)) continue;
        const EffectOperand copy = allocateScratchTemp();
        emitEffectLine("mov", copy, {each});
        each = copy;
    }
}

template <class Text>
std::vector<EffectOperand> ProgramCompiler::compileValues(const std::vector<Text>& texts) {
    std::vector<EffectOperand> values;
    for (const auto& text : texts) {
        copyRelative(values, text);
        values.push_back(compileValue(text));
    }
    return values;
}

EffectOperand ProgramCompiler::compileSum(std::string_view text, size_t sign,
                                          const EffectOperand& target) {
    const auto opcode = [&](size_t place) { return text[place] == '-' ? "sub" : "add"; };
    std::string_view left = text.substr(0, sign), right = text.substr(sign + 1);
    if (left == "1" && text[sign] == '-') left = "SCALAR_ONE";
    // Behind a '-', "1-" is no sign.
    if (side_ == ProgramSide::pixel && text.find("-1-") != text.npos) failNumber("1");

    if (isSimpleEffectOperand(right)) {
        std::vector values = {isSimpleEffectOperand(left)
                                  ? formatEffectOperand(left)
                                  : compileEffectExpression(left, scratchLike(target))};
        copyRelative(values, right);
        values.push_back(formatEffectOperand(right));
        emitEffectLine(opcode(sign), target, {values[0], values[1]});
        return asSource(target);
    }

    const EffectOperand term = scratchLike(target);
    const EffectOperand sum = accumulateInTemp_ ? scratchLike(target) : target;
    const EffectOperand first = compileEffectExpression(left, sum);
    if (first != asSource(sum)) emitEffectLine("mov", sum, {first});
    const int free = scratchTempIndex_;
    while (sign != text.npos) {
        const size_t begin = sign + 1, next = findSign(text.substr(begin));
        const size_t end = next == text.npos ? text.npos : begin + next;
        const EffectOperand value =
            compileEffectExpression(text.substr(begin, end == text.npos ? end : next), term);
        scratchTempIndex_ = free;
        emitEffectLine(opcode(sign), sum, {asSource(sum), value});
        sign = end;
    }
    return asSource(sum);
}

EffectOperand ProgramCompiler::compileProduct(std::string_view text, size_t sign,
                                              const EffectOperand& target) {
    const std::string_view left = text.substr(0, sign), right = text.substr(sign + 1);
    if (text[sign] == '*' && (right.starts_with('4') || right.starts_with('3')))
        return compileMatrixProduct(right[0] - '0', left, right.substr(1), target);

    const std::vector<EffectOperand> values = compileValues(std::vector{left, right});
    const EffectOperand &a = values[0], &b = values[1];
    if (text[sign] == '*') emitEffectLine("mul", target, {a, b});
    if (text[sign] == '|') emitEffectLine("dp3", target, {a, b});
    if (text[sign] == '/') {
        if (side_ == ProgramSide::pixel) fail("a [SHADER] has no division");
        const EffectOperand t = allocateScratchTemp();
        emitEffectLine("rcp", t, {scalar(b)});
        emitEffectLine("mul", target, {a, t});
    }
    if (text[sign] == '^') {
        const EffectOperand first = bare(a), second = bare(b);
        if (style_ == FunctionStyle::whole) {
            emitEffectLine("cross", target, {first, second});
            return asSource(target);
        }
        const EffectOperand t = allocateScratchTemp();
        const bool aliased = target.name == first.name || target.name == second.name;
        const EffectOperand result = aliased ? allocateScratchTemp() : target;
        emitEffectLine("mul", t, {withComponents(first, "yzxw"), withComponents(second, "zxyw")});
        emitEffectLine("mad", result,
                       {negated(withComponents(first, "zxyw")), withComponents(second, "yzxw"), t});
        return asSource(result);
    }
    return asSource(target);
}

// The matrix comes first, unless the vector changes the address register, too.
EffectOperand ProgramCompiler::compileMatrixProduct(int rows, std::string_view vector,
                                                    std::string_view matrix,
                                                    const EffectOperand& target) {
    if (side_ == ProgramSide::pixel) fail("a [SHADER] has no matrices");
    EffectOperand v, m;
    if (isSimpleEffectOperand(vector) && vector.find('[') == vector.npos) {
        m = formatEffectOperand(matrix);
        v = formatEffectOperand(vector);
    } else {
        const std::vector<EffectOperand> values = compileValues(std::vector{vector, matrix});
        v = values[0];
        m = values[1];
    }
    if (fault_) return target;
    const bool direct = target.name != v.name && (rows == 4 || target.components.empty());
    const EffectOperand result = direct ? target : allocateScratchTemp();
    emitMatrixProduct(rows, result, v, m);
    return asSource(result);
}

// --- Functions and macros -----------------------------------------------------------------------

EffectOperand ProgramCompiler::compileCall(std::string_view text, size_t open,
                                           const EffectOperand& target) {
    const std::string_view name = text.substr(0, open);
    if (!isWrappedInParentheses(text.substr(open))) {
        fail(quoted(text) + " cannot be understood");
        return target;
    }
    const std::vector<std::string> arguments =
        splitEffectArguments(text.substr(open + 1, text.size() - open - 2));
    if (name == "sample") return compileSample(arguments);

    const EffectFunction* function = findEffectFunction(name);
    if (!function) {
        const auto macro = std::find_if(source_.macros.begin(), source_.macros.end(),
                                        [&](const EffectMacro& each) { return each.name == name; });
        if (macro != source_.macros.end()) return expandEffectMacro(*macro, arguments, target);
        fail("there is no function " + quoted(name));
        return target;
    }
    const bool pixel = side_ == ProgramSide::pixel;
    if (function->sides == (pixel ? EffectFunction::vertexOnly : EffectFunction::pixelOnly))
        fail(quoted(name) +
             (pixel ? " does not exist in a [SHADER]" : " exists only in a [SHADER]"));
    if (arguments.size() != function->argumentCount)
        fail(quoted(name) + " has " + std::to_string(function->argumentCount) + " arguments");
    if (fault_) return target;

    // A target of some components cannot hold all that the function reads.
    const std::vector<EffectOperand> values =
        function->arguments == EffectFunction::inTarget && target.components.empty()
            ? std::vector{compileEffectExpression(arguments[0], target)}
            : compileValues(arguments);
    if (fault_) return target;
    if (style_ == FunctionStyle::expanded || function->whole.empty())
        return function->write(*this, target, values);
    emitEffectLine(function->whole, target, values);
    return asSource(target);
}

// The stage decides on the register, so that it must belong to a variable without value.
EffectOperand ProgramCompiler::compileSample(const std::vector<std::string>& arguments) {
    if (side_ == ProgramSide::vertex) fail("'sample' exists only in a [SHADER]");
    if (arguments.size() != 2) fail("'sample' has 2 arguments");
    if (fault_) return {};
    const int stage = isDigitString(arguments[0]) ? scanInt(arguments[0]).value_or(-1) : -1;
    if (stage < 0 || stage >= stageCount) fail("a stage is one of 0 to 5");

    const EffectOperand result{numbered("r", stage)};
    const auto variable =
        std::find_if(namedTemporaries_.begin(), namedTemporaries_.end(),
                     [&](const NamedTemporary& each) { return each.operand == result; });
    if (variable == namedTemporaries_.end() ||
        (variable->written && result.name != targetRegister_))
        fail("sample " + std::to_string(stage) + " takes the place of " +
             (variable == namedTemporaries_.end() ? "other values" : quoted(variable->name)) +
             ": the first variables are the samples, by stage");

    const EffectOperand place = compileValue(arguments[1]);
    if (place.name[0] == 'r' && !phaseEmitted_) {
        emitEffectLine("phase", {}, {});
        phaseEmitted_ = true;
    }
    emitEffectLine("texld", result, {place});
    return result;
}

EffectOperand ProgramCompiler::expandEffectMacro(const EffectMacro& macro,
                                                 const std::vector<std::string>& arguments,
                                                 const EffectOperand& target) {
    if (macroDepth_ == macroDepthLimit) fail("macros stand too deep in one another");
    if (arguments.size() != macro.parameters.size())
        fail(quoted(macro.name) + " has " + std::to_string(macro.parameters.size()) +
             " parameters");
    if (selecting_ && std::any_of(macro.body.begin(), macro.body.end(),
                                  [](const EffectStatement& each) { return each.selects; }))
        fail(quoted(macro.name) + " has an if, and cannot stand in another");
    const int free = scratchTempIndex_;
    const std::vector<EffectOperand> values = compileValues(arguments);
    if (fault_) return target;

    // What the statements of the body change, and the caller goes on with.
    const auto outerTemporaries = std::exchange(macroTemporaries_, {});
    const int outerBase = macroScratchBase_;
    const bool outerAccumulate = accumulateInTemp_, outerSelecting = selecting_;
    const std::string outerTarget = targetRegister_;
    const size_t outerPlace = place_;

    ++macroDepth_;
    for (size_t i = 0; i < values.size(); ++i) {
        const EffectOperand parameter = addNamedTemporary(macro.parameters[i]);
        macroTemporaries_.back().written = true;
        emitEffectLine("mov", parameter, {values[i]});
    }
    macroScratchBase_ = scratchTempIndex_;
    std::string_view value;
    for (const EffectStatement& each : macro.body) {
        if (each.target.empty())
            value = each.expression;
        else
            compileEffectStatement(each);
    }
    scratchTempIndex_ = macroScratchBase_;
    accumulateInTemp_ = true;
    if (value.empty()) fail(quoted(macro.name) + " has no value");
    const EffectOperand result = compileEffectExpression(value, target);
    if (result != asSource(target)) emitEffectLine("mov", target, {result});
    --macroDepth_;

    macroTemporaries_ = outerTemporaries;
    macroScratchBase_ = outerBase;
    accumulateInTemp_ = outerAccumulate;
    selecting_ = outerSelecting;
    targetRegister_ = outerTarget;
    place_ = outerPlace;
    scratchTempIndex_ = free;
    return asSource(target);
}

} // namespace korvane
