// Turns expressions, conditions, assignments and calls into instructions.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "script/names.h"

namespace korvane {

struct ScriptSignature {
    int function = 0;
    std::vector<ScriptParameter> params;
};
using ScriptSignatures = std::unordered_map<std::string_view, ScriptSignature>;

// How numbers are read: as floats where a value is assigned or compared, as ints where a subscript,
// a case or an int argument is wanted. Ints are rounded on the way, as floats round them, but not
// where a function returns them; there, the operands of % are exact ints, too.
struct ScriptReading {
    bool isFloat, isExact;
};
constexpr ScriptReading readFloats{true, false}, readInts{false, false};
constexpr ScriptReading readExactFloats{true, true}, readExactInts{false, true};

class ScriptExpressionWriter {
public:
    ScriptExpressionWriter(ScriptProgram& program, ScriptCodeWriter& code, ScriptNames& names,
                           const ScriptSignatures& functions, ScriptMessages& messages)
        : program_(program), code_(code), names_(names), functions_(functions),
          messages_(messages) {}

    void assign(const ScriptNode& target, char sign, const ScriptNode& value,
                ScriptReading reading = readFloats);
    void step(const ScriptNode& target, char sign);
    void callStatement(const ScriptNode& call);
    void returnValue(const ScriptNode& value);

    // Jumps when the condition comes out as `when`, else goes on.
    void jumpIf(const ScriptNode& condition, bool when, ScriptCodeWriter::Label& target);

    // A word with the int, which nothing changes before the frame is released.
    uint32_t heldInt(const ScriptNode& value);

private:
    struct Value {
        enum class Type { Int, Float, Struct, Literal };
        Type type = Type::Int;
        uint32_t place = 0; // of a struct: a ref
        int structIndex = -1;
        bool isVariable = false;    // a call may change it
        bool needsRounding = false; // an int that may lie beyond those that floats hold exactly
        bool isWhole = false;       // a literal that serves as int and as float
        int32_t intValue = 0;
        float floatValue = 0;
    };

    // Where a name leads, with its subscripts and member.
    struct Access {
        enum class Kind {
            Nothing,
            Word,
            Element,
            Member,
            At,
            Char,
            Live,
            LiveElement,
            Argument,
            Struct,
            Text
        };
        Kind kind = Kind::Nothing;
        bool isFloat = false;
        uint32_t place = 0; // the word, the array, the ref, the text's word, the row or the number
        uint32_t index = 0; // the word with the subscript
        uint32_t offset = 0;
        int structIndex = -1;
    };

    // A computed vector lies at a fixed place while it is an argument. What lay there before, for
    // a call that has not returned, waits in the frame of the caller.
    struct Arguments {
        struct Saved {
            uint32_t place, copy, words;
        };
        uint32_t first = 0;     // place in the frame
        uint32_t usedFrame = 0; // what has to stay of it until the call
        std::vector<Saved> saved;
    };

    Value value(const ScriptNode& e, ScriptReading reading, const Value* into = nullptr);
    Value number(const ScriptNode& e, ScriptReading reading, const Value* into = nullptr);
    void numberTo(const ScriptNode& e, ScriptReading reading, const Value& target);
    Value literal(const ScriptNode& e, ScriptReading reading);
    Value zero();
    bool holdsStruct(const ScriptNode& e);
    Value arithmetic(const ScriptNode& e, ScriptReading reading, const Value* into);
    Value chain(const ScriptNode& e, ScriptReading reading, const Value* into);
    Value difference(const ScriptNode& e, ScriptReading reading, const Value* into);
    Value truth(const ScriptNode& e);
    static bool isFraction(const Value& value); // a number like 0.5
    bool mayBeFraction(const ScriptNode& e);
    static bool losesFractions(char sign, const Value& left, const Value& right);
    // Frees what was added to the frame behind `base` before it makes room for the result.
    Value binary(char sign, const ScriptNode& e, Value left, Value right, ScriptReading reading,
                 const Value* into, uint32_t base);
    Value structBinary(char sign, const ScriptNode& e, Value left, Value right, const Value* into,
                       uint32_t base);
    void compare(const ScriptNode& e, bool when, ScriptCodeWriter::Label& target);

    Value temporary(Value::Type type);
    Value structAt(uint32_t place, int structIndex);
    Value temporaryStruct(int structIndex);
    Value resultIn(Value::Type type, const Value* into, uint32_t base);
    Value held(const Value& value);
    Value asInt(const Value& value);
    Value asFloat(const Value& value);
    Value rounded(const Value& value);
    uint32_t intWord(const Value& value);
    uint32_t floatWord(const Value& value);
    void move(const Value& value, const Value& target);

    Access access(const ScriptNode& name, bool toStore);
    Access accessStruct(const ScriptNode& name, const ScriptName& variable, bool toStore);
    uint32_t subscriptWord(const std::vector<ScriptNode>& subscript);
    static bool isLive(Access::Kind kind);
    Value load(const Access& from, ScriptReading reading, const Value* into, uint32_t base);
    void store(const Access& to, const Value& value, const ScriptNode& e);
    Value changed(const Access& place, char sign, const ScriptNode& target, const Value& by,
                  const Value* into);
    void assignText(const Access& target, const ScriptNode& value);

    Value call(const ScriptNode& e, ScriptReading reading, const Value* into);
    Value callMath(const ScriptNode& e, ScriptReading reading, const Value* into);
    Arguments bindCallArguments(const ScriptNode& e, const std::vector<ScriptParameter>& params,
                                ScriptReading reading);
    void structArgument(const ScriptNode* e, const ScriptParameter& param, uint32_t place,
                        Arguments& made);
    void endCall(const Arguments& arguments);
    uint32_t textWord(const ScriptNode& e);
    uint32_t textArgument(const ScriptNode& call, const ScriptNode& e);
    bool callText(const ScriptNode& e);
    void translateMethodCall(const ScriptNode& e);
    void storeMembers(const Access& variable, uint32_t floats, uint32_t count, const ScriptNode& e);

    void warn(const ScriptNode& e, const std::string& message);
    void warnOfCount(const ScriptNode& call, size_t wanted);
    void unknownOperand(const ScriptNode& e);
    void unknownFunction(const ScriptNode& e);

    ScriptProgram& program_;
    ScriptCodeWriter& code_;
    ScriptNames& names_;
    const ScriptSignatures& functions_;
    ScriptMessages& messages_;
    std::unordered_set<std::string_view> fractions_; // floats that do not only count
};

} // namespace korvane
