#include "script_api/variables.h"

#include <algorithm>
#include <cstring>

#include "script/arithmetic.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"

namespace korvane {
namespace {

constexpr int32_t firstGlobalHandle = 32768;

enum Scope { local, global };

template <class Element>
std::span<Element> cutToRange(std::span<Element> all, int32_t offset, int32_t count) {
    if (offset < 0 || count < 1 || size_t(offset) >= all.size()) return {};
    return all.subspan(offset, std::min(size_t(count), all.size() - offset));
}

bool holdsFloats(ScriptKind kind) {
    return kind == ScriptKind::Float || kind == ScriptKind::FloatArray;
}

int32_t getVariableIndex(ScriptCall& call) {
    return findScriptLocalIndex(call.program, call.scriptCurrentFunction, call[0].string);
}

int32_t getVariableGlobaleIndex(ScriptCall& call) {
    return findScriptGlobalIndex(call.program, call[0].string);
}

int32_t getPtr(ScriptCall& call) {
    if (const int32_t index = getVariableIndex(call); index >= 0) return index;
    const int32_t index = getVariableGlobaleIndex(call);
    return index >= 0 ? firstGlobalHandle + index : -1;
}

// The array in argument k, from the offset in the argument after it.
template <Scope scope, ScriptKind kind>
std::span<ScriptWord> arrayRange(const ScriptCall& call, int k, int32_t count) {
    const ScriptData array = getScriptVariable(
        call.program, scope == global ? scriptGlobals : call.scriptCurrentFunction,
        call[k].intValue);
    if (array.kind == kind) return wordsInRange(array, call[k + 1].intValue, count);
    tellScriptFault(call, "variable " + std::to_string(call[k].intValue) + " is no array of " +
                              (holdsFloats(kind) ? "floats" : "ints"));
    return {};
}

void moveWords(std::span<ScriptWord> to, std::span<const ScriptWord> from) {
    if (const size_t size = std::min(to.size_bytes(), from.size_bytes()))
        std::memmove(to.data(), from.data(), size);
}

template <Scope scope, ScriptKind kind>
void fillArray(ScriptCall& call) {
    const ScriptWord value =
        holdsFloats(kind) ? ScriptWord{.f = call[2].floatValue} : ScriptWord{.i = call[2].intValue};
    std::ranges::fill(arrayRange<scope, kind>(call, 0, call[3].intValue), value);
}

template <Scope scope, ScriptKind kind>
void copyArray(ScriptCall& call) {
    moveWords(arrayRange<scope, kind>(call, 0, call[4].intValue),
              arrayRange<scope, kind>(call, 2, call[4].intValue));
}

// Elements of any kind, as doubles, which hold all of them exactly.
class Elements {
public:
    Elements(const ScriptData& variable, int32_t offset, int32_t count)
        : words(wordsInRange(variable, offset, count)), floats(holdsFloats(variable.kind)) {
        if (variable.text) characters = cutToRange(std::span<char>(*variable.text), offset, count);
    }

    size_t size() const { return words.size() + characters.size(); }

    double get(size_t i) const {
        if (words.empty()) return int8_t(characters[i]);
        return floats ? double(words[i].f) : double(words[i].i);
    }

    void set(size_t i, double value) {
        if (words.empty())
            characters[i] = char(truncatedToInt(value));
        else if (floats)
            words[i].f = float(value);
        else
            words[i].i = truncatedToInt(value);
    }

    std::span<ScriptWord> words; // these or the characters
    std::span<char> characters;
    bool floats;
};

template <auto argument>
void setMemory(ScriptCall& call) {
    Elements to(variableOfHandle(call, 0), call[1].intValue, call[3].intValue);
    for (size_t i = 0; i < to.size(); ++i) to.set(i, call[2].*argument);
}

// Here a text always starts at its first character.
void copyMemory(ScriptCall& call) {
    const auto side = [&](int k) {
        const ScriptData variable = variableOfHandle(call, k);
        return Elements(variable, variable.text ? 0 : call[k + 1].intValue, call[4].intValue);
    };
    Elements to = side(0), from = side(2);
    if (!to.words.empty() && !from.words.empty() && to.floats == from.floats)
        return moveWords(to.words, from.words);
    for (size_t i = 0; i < std::min(to.size(), from.size()); ++i) to.set(i, from.get(i));
}

} // namespace

ScriptData variableOfHandle(const ScriptCall& call, int k) {
    const int32_t handle = call[k].intValue;
    const ScriptData variable =
        handle >= firstGlobalHandle
            ? getScriptVariable(call.program, scriptGlobals, handle - firstGlobalHandle)
            : getScriptVariable(call.program, call.scriptCurrentFunction, handle);
    if (variable.kind != ScriptKind::None && variable.kind != ScriptKind::Struct) return variable;
    tellScriptFault(call, std::to_string(handle) + " is not the handle of a number, text or array");
    return {};
}

std::span<ScriptWord> wordsInRange(const ScriptData& variable, int32_t offset, int32_t count) {
    const bool single = variable.kind == ScriptKind::Int || variable.kind == ScriptKind::Float;
    return cutToRange(std::span(variable.words, variable.count), single ? 0 : offset, count);
}

BuiltinFamily variableBuiltins() {
    constexpr ScriptKind ints = ScriptKind::IntArray, floats = ScriptKind::FloatArray;
    return {{
        {"int getVariableIndex(char *name)", getVariableIndex},
        {"int getVariableGlobaleIndex(char *name)", getVariableGlobaleIndex},
        {"int getPtr(char *name)", getPtr},
        {"int setMemi(int nvar,int offset,int value,int nb)", acts<fillArray<local, ints>>},
        {"int setMemf(int nvar,int offset,float value,int nb)", acts<fillArray<local, floats>>},
        {"int setgMemi(int nvar,int offset,int value,int nb)", acts<fillArray<global, ints>>},
        {"int setgMemf(int nvar,int offset,float value,int nb)", acts<fillArray<global, floats>>},
        {"int copyMemi(int nvar1,int offset1,int nvar2,int offset2,int nb)",
         acts<copyArray<local, ints>>},
        {"int copyMemf(int nvar1,int offset1,int nvar2,int offset2,int nb)",
         acts<copyArray<local, floats>>},
        {"int copygMemi(int nvar1,int offset1,int nvar2,int offset2,int nb)",
         acts<copyArray<global, ints>>},
        {"int copygMemf(int nvar1,int offset1,int nvar2,int offset2,int nb)",
         acts<copyArray<global, floats>>},
        {"int setMemoryi(int nvar,int offset,int value,int nb)",
         acts<setMemory<&ScriptArg::intValue>>},
        {"int setMemoryf(int nvar,int offset,float value,int nb)",
         acts<setMemory<&ScriptArg::floatValue>>},
        {"int copyMemory(int nvar1,int offset1,int nvar2,int offset2,int nb)", acts<copyMemory>},
    }};
}

} // namespace korvane
