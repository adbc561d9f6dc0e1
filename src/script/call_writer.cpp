// Calls of script functions, of native ones and of what the language itself offers.
#include "core/text_scanners.h"
#include "script/expression_writer.h"

namespace korvane {
namespace {

using Expression = ScriptNode;
using Kind = ScriptNode::Kind;

} // namespace

ScriptExpressionWriter::Value
ScriptExpressionWriter::call(const Expression& e, ScriptReading reading, const Value* into) {
    using Type = Value::Type;
    const uint32_t base = code_.usedFrame();
    const auto function = functions_.find(e.text);
    if (function != functions_.end()) {
        const Arguments args = bindCallArguments(e, function->second.params, reading);
        const bool asFloats = reading.isFloat;
        const Value result = resultIn(asFloats ? Type::Float : Type::Int, into, base);
        code_.emit(asFloats ? ScriptOp::CallForFloat : ScriptOp::CallForInt, result.place,
                   static_cast<uint32_t>(function->second.function), args.first,
                   args.saved.empty() ? base : args.usedFrame);
        endCall(args);
        return result;
    }

    const int row = program_.bindingTable->findFunction(std::string(e.text), e.items.size());
    if (row < 0) return callMath(e, reading, into);
    const BuiltinEntry& builtin = program_.bindingTable->functions[row];
    const Arguments args = bindCallArguments(e, builtin.params, reading);
    const bool rounds = builtin.intFunction && reading.isFloat;
    Value result =
        resultIn(builtin.intFunction ? Type::Int : Type::Float, rounds ? nullptr : into, base);
    result.needsRounding = rounds;
    code_.emit(ScriptOp::CallNative, result.place, static_cast<uint32_t>(row), args.first);
    endCall(args);
    return result;
}

// Any unknown name that contains one of these is taken for it: sqrtf, fabs.
ScriptExpressionWriter::Value
ScriptExpressionWriter::callMath(const Expression& e, ScriptReading reading, const Value* into) {
    struct Function {
        const char* name;
        ScriptMath math;
    };
    static constexpr Function functions[] = {{"acos", ScriptMath::Acos},
                                             {"cos", ScriptMath::Cos},
                                             {"sqrt", ScriptMath::Sqrt},
                                             {"asin", ScriptMath::Asin},
                                             {"sin", ScriptMath::Sin}};
    const uint32_t base = code_.usedFrame();
    const bool toInt = !reading.isFloat;
    const Value::Type type = toInt ? Value::Type::Int : Value::Type::Float;
    if (e.items.empty()) {
        unknownFunction(e);
        return zero();
    }
    for (const Function& function : functions) {
        if (!containsSubstring(e.text, function.name)) continue;
        warnOfCount(e, 1);
        const uint32_t argument = floatWord(asFloat(number(e.items[0], {true, reading.isExact})));
        const Value result = resultIn(type, into, base);
        code_.emit(toInt ? ScriptOp::IntMath : ScriptOp::FloatMath, result.place, argument, 0,
                   static_cast<uint32_t>(function.math));
        return result;
    }
    if (!containsSubstring(e.text, "abs")) {
        unknownFunction(e);
        return zero();
    }
    warnOfCount(e, 1);
    const Value argument = number(e.items[0], reading);
    const uint32_t word = toInt ? intWord(argument) : floatWord(asFloat(argument));
    const Value result = resultIn(type, into, base);
    code_.emit(toInt ? ScriptOp::IntAbs : ScriptOp::FloatAbs, result.place, word, 0,
               argument.needsRounding);
    return result;
}

// Missing arguments are 0, further ones are left out.
ScriptExpressionWriter::Arguments ScriptExpressionWriter::bindCallArguments(
    const Expression& e, const std::vector<ScriptParameter>& params, ScriptReading reading) {
    warnOfCount(e, params.size());
    uint32_t words = 0;
    for (const ScriptParameter& param : params) words += param.words();
    Arguments made;
    made.first = code_.addToFrame(words);
    made.usedFrame = code_.usedFrame();
    uint32_t place = made.first;
    for (size_t i = 0; i < params.size(); ++i) {
        const Expression* argument = i < e.items.size() ? &e.items[i] : nullptr;
        Value target;
        target.place = place;
        if (params[i].words() == 3) {
            structArgument(argument, params[i], place, made);
        } else if (!argument) {
            code_.emit(ScriptOp::Copy, place, code_.intLiteral(0));
        } else if (params[i].kind == ScriptKind::Text) {
            code_.emit(ScriptOp::Copy, place, textArgument(e, *argument));
        } else if (params[i].kind == ScriptKind::Int) {
            numberTo(*argument, {false, reading.isExact}, target);
        } else {
            target.type = Value::Type::Float;
            numberTo(*argument, {true, reading.isExact}, target);
        }
        code_.releaseFrame(made.usedFrame);
        place += params[i].words();
    }
    return made;
}

// Structs and arrays are passed as they lie there. A computed vector gets words of its own.
void ScriptExpressionWriter::structArgument(const Expression* e, const ScriptParameter& param,
                                            uint32_t place, Arguments& made) {
    const ScriptName* variable =
        e && e->kind == Kind::Name && e->member.empty() ? names_.find(e->text) : nullptr;
    const bool isStruct = param.kind == ScriptKind::Struct;
    if (variable && variable->kind == param.kind &&
        (!isStruct || names_.structAt(variable->structIndex).words >=
                          names_.structAt(param.structIndex).words)) {
        if (e->subscript.empty())
            code_.emit(ScriptOp::CopyWords, place, variable->place, 3);
        else
            code_.emit(ScriptOp::ElementsFrom, place, variable->place, subscriptWord(e->subscript));
        return;
    }
    if (!isStruct) {
        if (e) warn(*e, "an array is wanted here");
        code_.emit(ScriptOp::CopyWords, place, code_.describe(0, 0, 1), 3);
        return;
    }

    const uint32_t words = names_.structAt(param.structIndex).words;
    const uint32_t data = code_.allocate(words);
    made.saved.push_back({data, code_.addToFrame(words), words});
    made.usedFrame = code_.usedFrame();
    code_.emit(ScriptOp::CopyWords, made.saved.back().copy, data, words);
    const Value zeros = structAt(0, param.structIndex), target = structAt(data, param.structIndex);
    const Value result = e ? value(*e, readFloats, &target) : zeros;
    if (result.type != Value::Type::Struct || result.structIndex != param.structIndex)
        warn(*e, "a vector or struct is wanted here");
    else if (result.place != target.place)
        code_.emit(ScriptOp::CopyAt, target.place, result.place, words);
    code_.emit(ScriptOp::CopyWords, place, code_.describe(data, 1, words), 3);
}

void ScriptExpressionWriter::endCall(const Arguments& args) {
    for (const Arguments::Saved& saved : args.saved)
        code_.emit(ScriptOp::CopyWords, saved.place, saved.copy, saved.words);
}

// --- texts ---

uint32_t ScriptExpressionWriter::textWord(const Expression& e) {
    if (e.kind == Kind::Text) {
        std::string text;
        for (const char c : e.text) text += c == '\n' ? "\r\n" : std::string(1, c);
        return code_.text(text);
    }
    if (e.kind == Kind::Name && e.subscript.empty())
        if (const ScriptName* variable = names_.find(e.text);
            variable && variable->kind == ScriptKind::Text)
            return variable->place;
    warn(e, "a text is wanted here");
    return code_.intLiteral(0);
}

// A script function could change a global while it reads it as a parameter, so it gets a copy.
uint32_t ScriptExpressionWriter::textArgument(const Expression& call, const Expression& e) {
    const uint32_t text = textWord(e);
    const ScriptName* variable = e.kind == Kind::Name ? names_.find(e.text) : nullptr;
    if (!variable || !variable->isGlobal || !functions_.count(call.text)) return text;
    const uint32_t copy = code_.text("");
    code_.emit(ScriptOp::CopyText, copy, text);
    return copy;
}

void ScriptExpressionWriter::assignText(const Access& target, const Expression& e) {
    const bool allocates = e.kind == Kind::Call && e.text == "malloc" && !e.items.empty();
    if (allocates)
        code_.emit(ScriptOp::AllocateText, target.place,
                   intWord(number(e.items[0], readExactInts)));
    else if (e.kind == Kind::Int)
        code_.emit(ScriptOp::FreeText, target.place);
    else
        code_.emit(ScriptOp::CopyText, target.place, textWord(e));
}

// memset, memcpy and free do nothing unless they are given variables that hold texts.
bool ScriptExpressionWriter::callText(const Expression& e) {
    const bool fills = e.text == "memset", copies = e.text == "memcpy";
    if (!fills && !copies && e.text != "free") return false;
    const auto isText = [&](size_t i) {
        if (i >= e.items.size() || e.items[i].kind != Kind::Name || !e.items[i].subscript.empty())
            return false;
        const ScriptName* variable = names_.find(e.items[i].text);
        return variable && variable->kind == ScriptKind::Text;
    };
    if (!isText(0) || (copies && !isText(1)) || ((fills || copies) && e.items.size() < 3)) {
        warn(e, "this does nothing");
        return true;
    }
    const uint32_t text = textWord(e.items[0]);
    if (!fills && !copies) {
        code_.emit(ScriptOp::FreeText, text);
        return true;
    }
    const uint32_t second = copies ? textWord(e.items[1]) : heldInt(e.items[1]);
    const uint32_t count = intWord(number(e.items[2], readExactInts));
    code_.emit(fills ? ScriptOp::FillText : ScriptOp::CopyBytes, text, second, count);
    return true;
}

// --- statements ---

void ScriptExpressionWriter::callStatement(const Expression& e) {
    const uint32_t base = code_.usedFrame();
    const bool isKnown =
        functions_.count(e.text) || program_.bindingTable->findFunction(std::string(e.text)) >= 0;
    if (e.kind == Kind::Method)
        translateMethodCall(e);
    else if (isKnown)
        call(e, readInts, nullptr);
    else if (!callText(e))
        unknownFunction(e);
    code_.releaseFrame(base);
}

void ScriptExpressionWriter::translateMethodCall(const Expression& e) {
    struct Method {
        const char* name;
        int structIndex;
        ScriptMatrix made; // of a matrix
    };
    static constexpr Method methods[] = {
        {"Id", matrixStruct, ScriptMatrix::Identity},
        {"Rotation", matrixStruct, ScriptMatrix::Rotation},
        {"Translation", matrixStruct, ScriptMatrix::Translation},
        {"Scaling", matrixStruct, ScriptMatrix::Scaling},
        {"Zero", vectorStruct, {}},
        {"Init", vectorStruct, {}},
    };
    const uint32_t first = code_.addToFrame(3);
    const size_t given = e.text == "Zero" ? 0 : e.items.size() - 1;
    for (size_t i = 0; i < 3; ++i) {
        Value target;
        target.type = Value::Type::Float;
        target.place = first + static_cast<uint32_t>(i);
        if (i < given)
            numberTo(e.items[i + 1], readExactFloats, target);
        else
            code_.emit(ScriptOp::Copy, target.place, code_.floatLiteral(0));
    }
    const Access variable = access(e.items[0], true);
    for (const Method& method : methods) {
        if (e.text != method.name || variable.kind != Access::Kind::Struct) continue;
        const uint32_t words = names_.structAt(method.structIndex).words;
        const bool fits = variable.structIndex == method.structIndex;
        if (method.structIndex == vectorStruct) {
            if (!fits) return storeMembers(variable, first, words, e);
            return code_.emit(ScriptOp::CopyAt, variable.place, code_.refTo(first), words);
        }
        const uint32_t matrix = fits ? 0 : code_.addToFrame(words);
        code_.emit(ScriptOp::SetMatrix, fits ? variable.place : code_.refTo(matrix), first, 0,
                   static_cast<uint32_t>(method.made));
        if (!fits) storeMembers(variable, matrix, words, e);
        return;
    }
    unknownFunction(e);
}

// A method serves any struct: its first members, as far as there are some, take the floats.
void ScriptExpressionWriter::storeMembers(const Access& variable, uint32_t floats, uint32_t count,
                                          const Expression& e) {
    const std::vector<ScriptMember>& members = names_.structAt(variable.structIndex).inOrder;
    for (uint32_t i = 0; i < count && i < members.size(); ++i) {
        const ScriptKind kind = members[i].kind;
        store({.kind = Access::Kind::At,
               .isFloat = kind == ScriptKind::Float || kind == ScriptKind::FloatArray,
               .place = variable.place,
               .offset = members[i].offset},
              {.type = Value::Type::Float, .place = floats + i}, e);
    }
}

// The caller decides between int and float, so what has to be computed is written twice.
void ScriptExpressionWriter::returnValue(const Expression& e) {
    const uint32_t base = code_.usedFrame();
    const auto returned = [&](const Value& result) {
        const bool isFloat = result.type == Value::Type::Float || e.kind == Kind::Float;
        code_.emit(isFloat ? ScriptOp::ReturnFloat : ScriptOp::ReturnInt,
                   isFloat ? floatWord(result) : intWord(result));
        code_.releaseFrame(base);
    };
    if (e.kind != Kind::Int && e.kind != Kind::Float && e.kind != Kind::Name) {
        ScriptCodeWriter::Label forFloat;
        code_.jump(ScriptOp::JumpForFloat, forFloat);
        returned(number(e, readExactInts));
        code_.bind(forFloat);
    }
    returned(number(e, readExactFloats));
}

void ScriptExpressionWriter::warn(const Expression& e, const std::string& message) {
    messages_.warning(e.line, e.text, message);
}

void ScriptExpressionWriter::warnOfCount(const Expression& call, size_t wanted) {
    const size_t given = call.items.size();
    if (given == wanted) return;
    warn(call, "wants " + std::to_string(wanted) + (wanted == 1 ? " argument" : " arguments") +
                   ", not " + std::to_string(given) +
                   (given < wanted ? ": what is missing is 0" : ": the rest does nothing"));
}

void ScriptExpressionWriter::unknownOperand(const Expression& e) {
    messages_.reportScriptMessage(e.line, e.written.empty() ? e.text : e.written,
                                  "unknown operand or variable not initialized...");
}

void ScriptExpressionWriter::unknownFunction(const Expression& e) {
    messages_.reportScriptMessage(e.line, e.text, "unknown use of function...");
}

} // namespace korvane
