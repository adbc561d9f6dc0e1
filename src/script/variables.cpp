// Variables and functions by name and number, for native functions that work on their caller's.
#include <algorithm>

#include "script/script.h"

namespace korvane {
namespace {

template <class Rows>
int findRow(const Rows& rows, std::string_view name) {
    const auto row = std::find_if(rows.begin(), rows.end(),
                                  [&](const auto& candidate) { return candidate.name == name; });
    return row == rows.end() ? -1 : int(row - rows.begin());
}

const std::vector<ScriptVariable>* variablesOf(const ScriptProgram& program, int function) {
    if (function == scriptGlobals) return &program.globals;
    if (function < 0 || size_t(function) >= program.functions.size()) return nullptr;
    return &program.functions[function].locals;
}

} // namespace

int findScriptFunctionIndex(const ScriptProgram& program, std::string_view name) {
    return findRow(program.functions, name);
}

int findScriptLocalIndex(const ScriptProgram& program, int function, std::string_view name) {
    const auto* variables = variablesOf(program, function);
    return variables ? findRow(*variables, name) : -1;
}

int findScriptGlobalIndex(const ScriptProgram& program, std::string_view name) {
    return findRow(program.globals, name);
}

ScriptData getScriptVariable(ScriptProgram& program, int function, int index) {
    const auto* variables = variablesOf(program, function);
    if (!variables || index < 0 || size_t(index) >= variables->size()) return {};

    const ScriptVariable& variable = (*variables)[index];
    ScriptWord* word = &program.words[variable.place];
    ScriptData data{variable.kind, word, 1, nullptr};
    if (variable.kind == ScriptKind::Text) {
        data.words = nullptr;
        data.count = 0;
        data.text = &program.texts[word->u];
    } else if (variable.kind != ScriptKind::Int && variable.kind != ScriptKind::Float) {
        data.words = &program.words[word->u];
        data.count = word[1].u * word[2].u;
    }
    return data;
}

} // namespace korvane
