#include "script/binding_table.h"

#include "script/tokens.h"

namespace korvane {
namespace {

// "int add(char *name,int type)": the name stands before the '(', each type before its name.
void readPrototype(const char* prototype, BuiltinEntry& builtin) {
    const ScriptSource source(prototype);
    bool inParams = false;
    std::string_view last;
    for (const ScriptToken& token : readScriptTokens(source)) {
        if (token.text == "(") {
            builtin.name = last;
            inParams = true;
        }
        last = token.text;
        if (!inParams) continue;
        if (token.text == "int") builtin.params.push_back({ScriptKind::Int});
        if (token.text == "float") builtin.params.push_back({ScriptKind::Float});
        if (token.text == "char") builtin.params.push_back({ScriptKind::Text});
        if (token.text == "vector") builtin.params.push_back({ScriptKind::Struct, vectorStruct});
        if (token.text == "matrix") builtin.params.push_back({ScriptKind::Struct, matrixStruct});
    }
}

int findRow(const std::unordered_map<std::string, int>& rows, const std::string& name) {
    const auto found = rows.find(name);
    return found == rows.end() ? -1 : found->second;
}

} // namespace

BuiltinEntry::BuiltinEntry(const char* prototype, ScriptIntFunction function)
    : intFunction(function) {
    readPrototype(prototype, *this);
}

BuiltinEntry::BuiltinEntry(const char* prototype, ScriptFloatFunction function)
    : floatFunction(function) {
    readPrototype(prototype, *this);
}

ScriptBindings::ScriptBindings(std::vector<ScriptConstant> constantRows,
                               std::vector<BuiltinEntry> functionRows)
    : constants(std::move(constantRows)), functions(std::move(functionRows)) {
    for (size_t i = 0; i < constants.size(); ++i)
        constantRows_.try_emplace(constants[i].name, static_cast<int>(i));
    for (size_t i = 0; i < functions.size(); ++i)
        functionRows_.try_emplace(functions[i].name, static_cast<int>(i));
}

int findScriptSecondaryIndex(const ScriptSecondaryTable& table, std::string_view name) {
    for (size_t i = 0; i < table.size(); ++i)
        if (table[i].name == name) return static_cast<int>(i);
    return -1;
}

int ScriptBindings::findScriptConstantIndex(const std::string& name) const {
    return findRow(constantRows_, name);
}

int ScriptBindings::findFunction(const std::string& name) const {
    return findRow(functionRows_, name);
}

int ScriptBindings::findFunction(const std::string& name, size_t arguments) const {
    const int first = findFunction(name);
    for (size_t row = first < 0 ? functions.size() : static_cast<size_t>(first);
         row < functions.size(); ++row)
        if (functions[row].name == name && functions[row].params.size() == arguments)
            return static_cast<int>(row);
    return first;
}

} // namespace korvane
