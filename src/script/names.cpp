#include "script/names.h"

#include <algorithm>

#include "core/text_scanners.h"

namespace korvane {
namespace {

ScriptKind arrayOf(ScriptKind kind) {
    return kind == ScriptKind::Int ? ScriptKind::IntArray : ScriptKind::FloatArray;
}

ScriptWord initialWord(ScriptKind kind, const std::string& written) {
    ScriptWord word{};
    if (kind == ScriptKind::Float)
        word.f = scanFloat(written).value_or(0.0f);
    else
        word.i = scanInt(written).value_or(0);
    return word;
}

} // namespace

void ScriptStruct::add(std::string_view name, ScriptKind kind, uint32_t count) {
    inOrder.push_back({kind, words, count});
    members.try_emplace(name, inOrder.back());
    words += count;
}

ScriptNames::ScriptNames(ScriptProgram& program, ScriptCodeWriter& code, ScriptMessages& messages)
    : program_(program), code_(code), messages_(messages) {
    ScriptStruct vector, matrix;
    for (const char* name : {"x", "y", "z"}) vector.add(name, ScriptKind::Float, 1);
    for (const char* name : {"a11", "a12", "a13", "a14", "a21", "a22", "a23", "a24", "a31", "a32",
                             "a33", "a34", "a41", "a42", "a43", "a44"})
        matrix.add(name, ScriptKind::Float, 1);
    structs_ = {vector, matrix};
    structIndexes_ = {{"vector", vectorStruct}, {"matrix", matrixStruct}};
}

void ScriptNames::addStructs(const std::vector<ScriptStructText>& texts) {
    for (const ScriptStructText& text : texts) {
        ScriptStruct made;
        for (const ScriptDeclaration& member : text.members) {
            const ScriptKind kind = member.type.kind;
            made.add(member.name, member.isArray ? arrayOf(kind) : kind, member.count);
            if (made.words > (1 << 24)) throw ScriptTooLarge();
        }
        structIndexes_.try_emplace(text.name, static_cast<int>(structs_.size()));
        structs_.push_back(std::move(made));
    }
}

uint32_t ScriptNames::largestStruct() const {
    uint32_t largest = 0;
    for (const ScriptStruct& type : structs_) largest = std::max(largest, type.words);
    return largest;
}

int ScriptNames::findStruct(const ScriptDeclaration& declaration) {
    const auto found = structIndexes_.find(declaration.type.structName);
    if (found != structIndexes_.end()) return found->second;
    messages_.reportScriptMessage(declaration.line, declaration.type.structName,
                                  "error in definition...");
    return vectorStruct;
}

void ScriptNames::add(const ScriptDeclaration& declaration, const ScriptName& name, Scope& scope) {
    const bool isNew = scope.try_emplace(declaration.name, name).second;
    const auto warn = [&](const char* message) {
        messages_.warning(declaration.line, declaration.name, message);
    };
    if (program_.bindingTable->findScriptConstantIndex(std::string(declaration.name)) >= 0)
        warn("is the name of a constant, and means that one everywhere");
    else if (&scope == &locals_ && params_.contains(declaration.name))
        warn("hides the parameter of the same name");
    else if (!isNew && &scope != &locals_) // in other blocks, the same name is usual
        warn("is declared twice: only the first one counts");
}

ScriptName ScriptNames::declare(const ScriptDeclaration& declaration, bool isLocal) {
    ScriptName name;
    name.kind = declaration.type.kind;
    if (name.kind == ScriptKind::Text) {
        name.place = code_.text(declaration.text);
        if (declaration.isArray) {
            std::string& text = program_.texts[code_.word(name.place).u];
            text.resize(std::max<size_t>(text.size(), declaration.count), '\0');
        }
        return name;
    }

    const ScriptKind number = name.kind;
    if (number != ScriptKind::Struct && !declaration.isArray) {
        const ScriptWord initial =
            initialWord(number, declaration.values.empty() ? "" : declaration.values[0]);
        name.place = isLocal ? code_.addToFrame(1) : code_.allocate(1);
        if (isLocal && numbers_.empty()) firstNumber_ = name.place;
        if (isLocal)
            numbers_.push_back(initial);
        else
            code_.word(name.place) = initial;
        return name;
    }

    uint32_t size = 1;
    if (number == ScriptKind::Struct) {
        name.structIndex = findStruct(declaration);
        size = structs_[name.structIndex].words;
    } else {
        name.kind = arrayOf(number);
    }
    const uint64_t words = static_cast<uint64_t>(size) * declaration.count;
    if (words > (1 << 24)) throw ScriptTooLarge();
    name.count = declaration.count;
    name.data = code_.allocate(static_cast<uint32_t>(words));
    name.place = code_.describe(name.data, name.count, size);

    // Of the structs only a single vector can be given values.
    if (number == ScriptKind::Struct && (declaration.isArray || name.structIndex != vectorStruct))
        return name;
    const ScriptKind element = number == ScriptKind::Struct ? ScriptKind::Float : number;
    const uint32_t given =
        static_cast<uint32_t>(std::min<uint64_t>(declaration.values.size(), words));
    for (uint32_t i = 0; i < given; ++i)
        code_.word(name.data + i) = initialWord(element, declaration.values[i]);
    if (!isLocal || given == 0 || number == ScriptKind::Struct) return name;
    if (declaration.values.size() != declaration.count)
        messages_.reportScriptMessage(declaration.line, declaration.name,
                                      "number of data do not match definition...");
    const uint32_t initial = code_.allocate(given);
    std::copy_n(program_.words.begin() + name.data, given, program_.words.begin() + initial);
    resets_.push_back({name.data, initial, given});
    return name;
}

void ScriptNames::declareScriptGlobal(const ScriptDeclaration& declaration) {
    ScriptName name = declare(declaration, false);
    name.isGlobal = true;
    program_.globals.push_back({std::string(declaration.name), name.kind, name.place});
    add(declaration, name, globals_);
    if (!declaration.value.empty() || !declaration.elements.empty())
        messages_.warning(declaration.line, declaration.name,
                          "starts as 0: a global can only start as a number or a text");
}

void ScriptNames::beginFunction(ScriptFunction& function) {
    function_ = &function;
    code_.beginFunction(function);
    locals_.clear();
    params_.clear();
    numbers_.clear();
    resets_.clear();
    ownTexts_.clear();
    noArguments_.clear();
}

ScriptParameter ScriptNames::parameter(const ScriptDeclaration& declaration) {
    const ScriptKind kind = declaration.type.kind;
    if (kind == ScriptKind::Struct) return {kind, findStruct(declaration)};
    return {declaration.isArray && kind != ScriptKind::Text ? arrayOf(kind) : kind, -1};
}

void ScriptNames::addParameter(const ScriptDeclaration& declaration, bool isWritten) {
    const ScriptParameter param = parameter(declaration);
    ScriptName name;
    name.kind = param.kind;
    name.structIndex = param.structIndex;
    name.place = code_.addToFrame(param.words());
    function_->paramWords = code_.usedFrame();
    if (name.kind == ScriptKind::Text && isWritten) ownTexts_.push_back(name.place);
    if (name.kind == ScriptKind::Struct) { // each call from outside finds what the last one left
        const uint32_t words = structAt(name.structIndex).words;
        noArguments_.insert(noArguments_.end(),
                            {{.u = code_.allocate(words)}, {.u = 1}, {.u = words}});
    } else {
        noArguments_.resize(code_.usedFrame(), ScriptWord{0});
    }
    add(declaration, name, params_);
}

void ScriptNames::declareScriptLocal(const ScriptDeclaration& declaration) {
    const ScriptName name = declare(declaration, true);
    function_->locals.push_back({std::string(declaration.name), name.kind, name.place});
    add(declaration, name, locals_);
}

void ScriptNames::beginCode() {
    function_->noArguments = code_.allocate(function_->paramWords);
    std::copy(noArguments_.begin(), noArguments_.end(),
              program_.words.begin() + function_->noArguments);
    for (const uint32_t param : ownTexts_) {
        const uint32_t own = code_.text("");
        code_.emit(ScriptOp::CopyText, own, param);
        code_.emit(ScriptOp::Copy, param, own);
    }
    if (!numbers_.empty()) {
        const uint32_t count = static_cast<uint32_t>(numbers_.size());
        const uint32_t initial = code_.allocate(count);
        std::copy(numbers_.begin(), numbers_.end(), program_.words.begin() + initial);
        resets_.push_back({firstNumber_, initial, count});
    }
    for (const Reset& reset : resets_)
        code_.emit(ScriptOp::CopyWords, reset.to, reset.from, reset.count);
}

void ScriptNames::warnOfOtherNumber(const ScriptDeclaration& local) {
    const ScriptName& first = locals_.at(local.name);
    const bool isNumber = first.kind == ScriptKind::Int || first.kind == ScriptKind::Float;
    if (!isNumber || local.isArray || local.values.empty() || !local.value.empty()) return;
    if (first.kind != local.type.kind ||
        numbers_[first.place - firstNumber_].u != initialWord(first.kind, local.values[0]).u)
        messages_.warning(local.line, local.name,
                          "is declared twice in this function: only the first one counts");
}

const ScriptName* ScriptNames::findConstant(std::string_view name) {
    const auto known = constants_.find(name);
    if (known != constants_.end()) return &known->second;
    const int row = program_.bindingTable->findScriptConstantIndex(std::string(name));
    ScriptName made;
    made.isConstant = true;
    if (row < 0) {
        made.argument = findScriptSecondaryIndex(*program_.secondaryTable, name);
        if (made.argument < 0) return nullptr;
        const bool isFloat = (*program_.secondaryTable)[made.argument].isFloat;
        made.kind = isFloat ? ScriptKind::Float : ScriptKind::Int;
        return &constants_.emplace(name, made).first->second;
    }
    const ScriptConstant& constant = program_.bindingTable->constants[row];
    made.kind = constant.isFloat ? ScriptKind::Float : ScriptKind::Int;
    if (constant.access == ScriptConstant::Access::Fixed) {
        made.place = code_.allocate(1);
        if (constant.isFloat)
            code_.word(made.place).f = static_cast<float>(constant.low);
        else
            code_.word(made.place).i = static_cast<int32_t>(constant.low);
    } else {
        made.liveRow = row;
        made.count = constant.count;
    }
    return &constants_.emplace(name, made).first->second;
}

const ScriptName* ScriptNames::find(std::string_view name) {
    if (const ScriptName* constant = findConstant(name)) return constant;
    for (const Scope* scope : {&locals_, &params_, &globals_}) {
        const auto found = scope->find(name);
        if (found != scope->end()) return &found->second;
    }
    return nullptr;
}

} // namespace korvane
