// What a kind of script can do beyond its own code: named constants and native functions.
// A binding table is made once and shared by all programs of its kind:
//
//   const ScriptBindings bindings({{"LEFT", 0}, {"KEY", &currentKey}, {"SPEED", &speed, 1, 500}},
//                                 {{"int mod(int a,int b)", mod}, {"float getX(int n)", getX}});
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace korvane {

struct BuiltinEntry;
struct ScriptProgram;

union ScriptWord {
    int32_t i;
    uint32_t u;
    float f;
};

constexpr int vectorStruct = 0, matrixStruct = 1;

// One argument of a native function: the fields of its parameter's type are set, the others
// read as 0, 0.0, "" and null. Text and data live as long as the call.
struct ScriptArg {
    int32_t intValue = 0;
    float floatValue = 0;
    const char* string = "";
    ScriptWord* data = nullptr; // the 3 floats of a vector or 16 of a matrix, which it may change
    int structIndex = -1;       // vectorStruct or matrixStruct
};

constexpr int maxScriptParams = 12;

// A running call of a native function. All 12 arguments can be read, also those not passed.
struct ScriptCall {
    const ScriptArg* args;
    ScriptProgram& program;
    int scriptCurrentFunction; // the script function that calls, see script.h for its variables
    const BuiltinEntry& row;   // what it has called
    size_t instruction;        // that calls

    const ScriptArg& operator[](int k) const { return args[k]; }
};

using ScriptIntFunction = int32_t (*)(ScriptCall&);
using ScriptFloatFunction = float (*)(ScriptCall&);

// A fixed value, of which each program has a copy that it may change for itself, or a live word
// of the system, read anew each time. A live word can be written only within its range.
struct ScriptConstant {
    enum class Access { Fixed, ReadOnly, Range };

    ScriptConstant(const char* n, int32_t value) : name(n), low(value) {}
    ScriptConstant(const char* n, float value) : name(n), isFloat(true), low(value) {}
    ScriptConstant(const char* n, const int32_t* word)
        : name(n), access(Access::ReadOnly), live(const_cast<int32_t*>(word)) {}
    ScriptConstant(const char* n, const float* word)
        : name(n), isFloat(true), access(Access::ReadOnly), live(const_cast<float*>(word)) {}
    // Arrays, read as NAME[i].
    ScriptConstant(const char* n, const int32_t* words, uint32_t elements)
        : name(n), access(Access::ReadOnly), live(const_cast<int32_t*>(words)), count(elements) {}
    ScriptConstant(const char* n, const float* words, uint32_t elements)
        : name(n), isFloat(true), access(Access::ReadOnly), live(const_cast<float*>(words)),
          count(elements) {}
    ScriptConstant(const char* n, int32_t* word, int32_t lowest, int32_t highest)
        : name(n), access(Access::Range), live(word), low(lowest), high(highest) {}
    ScriptConstant(const char* n, float* word, float lowest, float highest)
        : name(n), isFloat(true), access(Access::Range), live(word), low(lowest), high(highest) {}

    std::string name;
    bool isFloat = false;
    Access access = Access::Fixed;
    void* live = nullptr;     // an int32_t or a float
    uint32_t count = 0;       // of an array
    double low = 0, high = 0; // the range; low alone is a fixed value
};

// A name for one of the values that whoever runs a function hands over with it, in their order.
struct ScriptSecondaryConstant {
    std::string name;
    bool isFloat = false;
};
using ScriptSecondaryTable = std::vector<ScriptSecondaryConstant>;

// That of all scripts whose runs get no values.
inline const ScriptSecondaryTable scriptSecondaryTable;

int findScriptSecondaryIndex(const ScriptSecondaryTable& table, std::string_view name); // -1: none

enum class ScriptKind : uint8_t {
    None = 0,
    Int = 1,
    Float = 2,
    Text = 3,
    IntArray = 4,
    FloatArray = 6,
    Struct = 7,
};

struct ScriptParameter {
    ScriptKind kind = ScriptKind::None;
    int structIndex = -1;

    uint32_t words() const { return kind <= ScriptKind::Text ? 1 : 3; }
};

// A native function, from a prototype such as "int add(char *name,int type)".
struct BuiltinEntry {
    BuiltinEntry(const char* prototype, ScriptIntFunction function);
    BuiltinEntry(const char* prototype, ScriptFloatFunction function);

    std::string name;
    std::vector<ScriptParameter> params; // int, float, char*, vector or matrix
    ScriptIntFunction intFunction = nullptr;
    ScriptFloatFunction floatFunction = nullptr;
};

// Of constants with equal names the first is found. Functions may share a name when they differ in
// the number of parameters.
class ScriptBindings {
public:
    ScriptBindings(std::vector<ScriptConstant> constants, std::vector<BuiltinEntry> functions);

    const std::vector<ScriptConstant> constants;
    const std::vector<BuiltinEntry> functions;

    int findScriptConstantIndex(const std::string& name) const; // -1 when there is none
    int findFunction(const std::string& name) const;
    // The one with so many parameters, else the first.
    int findFunction(const std::string& name, size_t arguments) const;

private:
    std::unordered_map<std::string, int> constantRows_, functionRows_;
};

} // namespace korvane
