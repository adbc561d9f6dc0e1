#include "script/expression_writer.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <utility>

#include "script/arithmetic.h"

namespace korvane {
namespace {

using Expression = ScriptNode;
using Kind = ScriptNode::Kind;
using Label = ScriptCodeWriter::Label;

constexpr uint32_t zeroPlace = 0; // the first words of a program are 0
constexpr int32_t largestExactInt = 1 << 24;

ScriptOp opAfter(ScriptOp op, int steps) {
    return static_cast<ScriptOp>(static_cast<int>(op) + steps);
}

ScriptOp floatOp(char sign) {
    switch (sign) {
    case '+': return ScriptOp::AddIII;
    case '-': return ScriptOp::SubtractIII;
    case '*': return ScriptOp::MultiplyIII;
    default: return ScriptOp::DivideIII;
    }
}

ScriptOp intOp(char sign) {
    switch (sign) {
    case '+': return ScriptOp::IntAdd;
    case '-': return ScriptOp::IntSubtract;
    case '*': return ScriptOp::IntMultiply;
    case '/': return ScriptOp::IntDivide;
    default: return ScriptOp::IntRemainder;
    }
}

bool isArithmetic(const Expression& e) {
    return e.kind == Kind::Sum || e.kind == Kind::Difference || e.kind == Kind::Product;
}

bool isDivision(char sign) { return sign == '/' || sign == '%'; }

// Whether a product goes on behind a division, here or further inside: a / b * c.
bool goesOnBehindDivision(const Expression& e) {
    if (!isArithmetic(e)) return false;
    return !std::is_partitioned(e.signs.begin(), e.signs.end(), std::not_fn(isDivision)) ||
           std::any_of(e.items.begin(), e.items.end(), goesOnBehindDivision);
}

// a / b * c is a / (b * c), and among ints a * b / c is a * (b / c): in C both give something else.
bool differsFromC(const Expression& product, bool isFloat) {
    const std::string& signs = product.signs;
    const size_t division = signs.find_first_of("/%"), remainder = signs.find('%');
    if (division == signs.npos) return false;
    return division + 1 < signs.size() || (division > 0 && (!isFloat || remainder != signs.npos));
}

// Makes (a / b) * c of every a / b * c.
void bindDivisionsFirst(Expression& e) {
    if (!isArithmetic(e)) return;
    for (Expression& item : e.items) bindDivisionsFirst(item);
    if (e.kind != Kind::Product) return;
    std::vector<Expression> items = std::exchange(e.items, {});
    const std::string signs = std::exchange(e.signs, {});
    Expression quotient = e;
    for (size_t i = 0; i < items.size(); ++i) {
        quotient.items.push_back(std::move(items[i]));
        if (i < signs.size() && isDivision(signs[i])) {
            quotient.signs += signs[i];
            continue;
        }
        e.items.push_back(quotient.signs.empty() ? quotient.items[0] : quotient);
        if (i < signs.size()) e.signs += signs[i];
        quotient.items.clear();
        quotient.signs.clear();
    }
}

} // namespace

// --- values ---

ScriptExpressionWriter::Value ScriptExpressionWriter::temporary(Value::Type type) {
    Value made;
    made.type = type;
    made.place = code_.addToFrame(1);
    return made;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::structAt(uint32_t place, int structIndex) {
    Value made;
    made.type = Value::Type::Struct;
    made.structIndex = structIndex;
    made.place = code_.refTo(place);
    return made;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::temporaryStruct(int structIndex) {
    return structAt(code_.addToFrame(names_.structAt(structIndex).words), structIndex);
}

ScriptExpressionWriter::Value ScriptExpressionWriter::resultIn(Value::Type type, const Value* into,
                                                               uint32_t base) {
    code_.releaseFrame(base);
    return into && into->type == type ? *into : temporary(type);
}

ScriptExpressionWriter::Value ScriptExpressionWriter::zero() {
    Value made;
    made.type = Value::Type::Literal;
    made.isWhole = true;
    return made;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::held(const Value& value) {
    if (!value.isVariable) return value;
    Value copy;
    if (value.type == Value::Type::Struct) {
        copy = temporaryStruct(value.structIndex);
        code_.emit(ScriptOp::CopyAt, copy.place, value.place,
                   names_.structAt(value.structIndex).words);
    } else {
        copy = temporary(value.type);
        copy.needsRounding = value.needsRounding;
        code_.emit(ScriptOp::Copy, copy.place, value.place);
    }
    return copy;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::asInt(const Value& value) {
    if (value.type == Value::Type::Literal) {
        Value whole = value;
        whole.floatValue = static_cast<float>(value.intValue);
        return whole;
    }
    if (value.type != Value::Type::Float) return value;
    const Value made = temporary(Value::Type::Int);
    code_.emit(ScriptOp::FloatToInt, made.place, value.place);
    return made;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::asFloat(const Value& value) {
    if (value.type != Value::Type::Int) return value;
    const Value made = temporary(Value::Type::Float);
    code_.emit(ScriptOp::IntToFloat, made.place, value.place);
    return made;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::rounded(const Value& value) {
    if (!value.needsRounding) return value;
    const Value made = temporary(Value::Type::Int);
    code_.emit(ScriptOp::Round, made.place, value.place);
    return made;
}

uint32_t ScriptExpressionWriter::intWord(const Value& value) {
    return value.type == Value::Type::Literal ? code_.intLiteral(value.intValue) : value.place;
}

uint32_t ScriptExpressionWriter::floatWord(const Value& value) {
    return value.type == Value::Type::Literal ? code_.floatLiteral(value.floatValue) : value.place;
}

void ScriptExpressionWriter::move(const Value& value, const Value& target) {
    const bool toFloat = target.type == Value::Type::Float;
    if (value.type == Value::Type::Literal)
        return code_.emit(ScriptOp::Copy, target.place,
                          toFloat ? floatWord(value) : intWord(value));
    if (value.place == target.place && !value.isVariable) return; // computed there
    ScriptOp op = ScriptOp::Copy;
    if (value.type != target.type)
        op = toFloat ? ScriptOp::IntToFloat : ScriptOp::FloatToInt;
    else if (value.needsRounding)
        op = ScriptOp::Round;
    code_.emit(op, target.place, value.place);
}

// --- expressions ---

ScriptExpressionWriter::Value ScriptExpressionWriter::literal(const Expression& e,
                                                              ScriptReading reading) {
    Value made = zero();
    made.floatValue = e.floatValue;
    made.intValue =
        e.kind == Kind::Int && reading.isExact ? e.intValue : truncatedToInt(e.floatValue);
    made.isWhole =
        e.kind == Kind::Int && std::abs(static_cast<int64_t>(e.intValue)) <= largestExactInt;
    return made;
}

ScriptExpressionWriter::Value
ScriptExpressionWriter::value(const Expression& e, ScriptReading reading, const Value* into) {
    switch (e.kind) {
    case Kind::Int:
    case Kind::Float: return literal(e, reading);
    case Kind::Text: warn(e, "a text where a number is wanted"); return zero();
    case Kind::Name: {
        const uint32_t base = code_.usedFrame();
        return load(access(e, false), reading, into, base);
    }
    case Kind::Call: return call(e, reading, into);
    case Kind::Method: unknownFunction(e); return zero();
    case Kind::Sum:
    case Kind::Product:
    case Kind::Difference: return arithmetic(e, reading, into);
    default: return truth(e);
    }
}

// A number, an int one unless floats are read.
ScriptExpressionWriter::Value
ScriptExpressionWriter::number(const Expression& e, ScriptReading reading, const Value* into) {
    const Value result = value(e, reading, into);
    if (result.type == Value::Type::Struct) {
        warn(e, "a vector or struct where a number is wanted");
        return zero();
    }
    return reading.isFloat ? result : asInt(result);
}

void ScriptExpressionWriter::numberTo(const Expression& e, ScriptReading reading,
                                      const Value& target) {
    move(number(e, reading, &target), target);
}

// Whether a whole vector, matrix or struct is among the operands.
bool ScriptExpressionWriter::holdsStruct(const Expression& e) {
    if (isArithmetic(e))
        return std::any_of(e.items.begin(), e.items.end(),
                           [this](const Expression& item) { return holdsStruct(item); });
    const ScriptName* variable =
        e.kind == Kind::Name && e.member.empty() ? names_.find(e.text) : nullptr;
    return variable && variable->kind == ScriptKind::Struct;
}

// Among numbers 1 / n * a is 1 / (n * a). Beside a vector or matrix, / and % bind first.
ScriptExpressionWriter::Value
ScriptExpressionWriter::arithmetic(const Expression& e, ScriptReading reading, const Value* into) {
    if (goesOnBehindDivision(e) && holdsStruct(e)) {
        Expression regrouped = e;
        bindDivisionsFirst(regrouped);
        return value(regrouped, reading, into);
    }
    return e.kind == Kind::Difference ? difference(e, reading, into) : chain(e, reading, into);
}

// a + (b + c) and a * (b / c). Between + * and % the right operand is computed first, as it always
// was; it shows when both call something.
ScriptExpressionWriter::Value
ScriptExpressionWriter::chain(const Expression& e, ScriptReading reading, const Value* into) {
    const bool isSum = e.kind == Kind::Sum;
    const size_t last = e.items.size() - 1;
    // What a function returns may be read as a float, too.
    if (!isSum && differsFromC(e, reading.isFloat || reading.isExact))
        warn(e, "* / and % are worked out from the right: use parentheses");
    const size_t exactFrom = reading.isFloat && reading.isExact ? e.signs.find('%') : e.signs.npos;
    const auto readingOf = [&](size_t i) { return i >= exactFrom ? readExactInts : reading; };
    const auto leftFirst = [&](size_t i) {
        if (!e.calls) return false;
        return isSum ? e.items[i].kind == Kind::Difference && !e.items[i].isOperand
                     : e.signs[i] == '/' && readingOf(i).isFloat;
    };
    std::vector<Value> early;
    for (size_t i = 0; i < last; ++i)
        if (leftFirst(i)) early.push_back(held(value(e.items[i], reading)));

    const uint32_t base = code_.usedFrame();
    Value result = value(e.items[last], readingOf(last));
    for (size_t i = last; i-- > 0;) {
        Value left;
        if (leftFirst(i)) {
            left = early.back();
            early.pop_back();
        } else {
            if (e.items[i].calls) result = held(result);
            left = value(e.items[i], readingOf(i));
        }
        result = binary(isSum ? '+' : e.signs[i], e, left, result, readingOf(i),
                        i == 0 ? into : nullptr, base);
    }
    return result;
}

ScriptExpressionWriter::Value
ScriptExpressionWriter::difference(const Expression& e, ScriptReading reading, const Value* into) {
    const uint32_t base = code_.usedFrame();
    Value result = value(e.items[0], reading);
    for (size_t i = 1; i < e.items.size(); ++i) {
        if (e.items[i].calls) result = held(result);
        const Value right = value(e.items[i], reading);
        result =
            binary('-', e, result, right, reading, i + 1 == e.items.size() ? into : nullptr, base);
    }
    return result;
}

// A comparison as a number: 1 or 0.
ScriptExpressionWriter::Value ScriptExpressionWriter::truth(const Expression& e) {
    const Value result = temporary(Value::Type::Int);
    Label done;
    code_.emit(ScriptOp::Copy, result.place, code_.intLiteral(1));
    jumpIf(e, true, done);
    code_.emit(ScriptOp::Copy, result.place, zeroPlace);
    code_.bind(done);
    return result;
}

bool ScriptExpressionWriter::isFraction(const Value& value) {
    return value.type == Value::Type::Literal && value.floatValue != std::trunc(value.floatValue);
}

bool ScriptExpressionWriter::mayBeFraction(const Expression& e) {
    if (e.kind == Kind::Float) return e.floatValue != std::trunc(e.floatValue);
    if (e.kind == Kind::Name) {
        const ScriptName* name = names_.find(e.text);
        return fractions_.contains(e.written) ||
               (name && name->liveRow >= 0 && name->kind == ScriptKind::Float);
    }
    const bool isArithmetic =
        e.kind == Kind::Sum || e.kind == Kind::Difference ||
        (e.kind == Kind::Product && e.signs.find('%') == e.signs.npos); // which is a whole number
    return isArithmetic && std::ranges::any_of(e.items, [&](const Expression& item) {
               return mayBeFraction(item);
           });
}

// A whole number may be added, or divide, before or after the cut.
bool ScriptExpressionWriter::losesFractions(char sign, const Value& left, const Value& right) {
    const auto hasFraction = [](const Value& value) {
        return value.type == Value::Type::Float || isFraction(value);
    };
    switch (sign) {
    case '%': return false;
    case '*': return hasFraction(left) || hasFraction(right);
    case '/': return hasFraction(right);
    default: return hasFraction(left) && hasFraction(right);
    }
}

ScriptExpressionWriter::Value ScriptExpressionWriter::binary(char sign, const Expression& e,
                                                             Value left, Value right,
                                                             ScriptReading reading,
                                                             const Value* into, uint32_t base) {
    using Type = Value::Type;
    if (left.type == Type::Struct || right.type == Type::Struct)
        return structBinary(sign, e, left, right, into, base);
    if (sign == '^' || sign == '|') {
        warn(e, "^ and | are for vectors, here they give 0");
        return zero();
    }

    if (!reading.isFloat && !reading.isExact && losesFractions(sign, left, right))
        warn(e, "is reckoned in whole numbers here: store the result in a variable first");
    if (!reading.isFloat || sign == '%') {
        const bool roundedResult = reading.isFloat && !right.isWhole;
        left = asInt(left);
        right = asInt(right);
        Value result = resultIn(Type::Int, roundedResult ? nullptr : into, base);
        result.needsRounding = roundedResult;
        const uint32_t exact = sign == '/' && reading.isExact ? 4 : 0;
        code_.emit(intOp(sign), result.place, intWord(left), intWord(right),
                   left.needsRounding | right.needsRounding << 1 | exact);
        return result;
    }

    // Where an int takes the result and both sides are ints, the machine can stay with ints.
    const bool toInt = into && into->type == Type::Int;
    const auto isInt = [&](const Value& one, const Value& other) {
        return one.type == Type::Int ||
               (one.isWhole && toInt && (other.type == Type::Int || other.isWhole));
    };
    const bool leftInt = isInt(left, right), rightInt = isInt(right, left);
    const uint32_t leftWord = leftInt ? intWord(left) : floatWord(left);
    const uint32_t rightWord = rightInt ? intWord(right) : floatWord(right);
    const Value result = resultIn(toInt ? Type::Int : Type::Float, into, base);
    code_.emit(opAfter(floatOp(sign), 4 * !toInt + 2 * !leftInt + !rightInt), result.place,
               leftWord, rightWord);
    return result;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::structBinary(char sign, const Expression& e,
                                                                   Value left, Value right,
                                                                   const Value* into,
                                                                   uint32_t base) {
    struct Rule {
        char left, sign, right; // s a number, v a vector, m a matrix
        ScriptOp op;
        char result;
    };
    static constexpr Rule rules[] = {
        {'v', '+', 'v', ScriptOp::VectorAdd, 'v'},
        {'v', '-', 'v', ScriptOp::VectorSubtract, 'v'},
        {'v', '^', 'v', ScriptOp::VectorCross, 'v'},
        {'v', '|', 'v', ScriptOp::VectorDot, 's'},
        {'v', '*', 's', ScriptOp::VectorScale, 'v'},
        {'v', '/', 's', ScriptOp::VectorDivide, 'v'},
        {'v', '*', 'm', ScriptOp::VectorTimesMatrix, 'v'},
        {'m', '*', 'v', ScriptOp::MatrixTimesVector, 'v'},
        {'m', '*', 'm', ScriptOp::MatrixTimesMatrix, 'm'},
    };
    const auto letter = [](const Value& value) {
        if (value.type != Value::Type::Struct) return 's';
        return value.structIndex == vectorStruct   ? 'v'
               : value.structIndex == matrixStruct ? 'm'
                                                   : '?';
    };
    if (sign == '*' && letter(left) == 's') std::swap(left, right);
    if (sign == '-' && left.type == Value::Type::Literal && left.floatValue == 0) { // -v
        left = structAt(zeroPlace, vectorStruct);
    }
    for (const Rule& rule : rules) {
        if (rule.left != letter(left) || rule.sign != sign || rule.right != letter(right)) continue;
        const uint32_t rightWord = rule.right == 's' ? floatWord(asFloat(right)) : right.place;
        Value result;
        if (rule.result == 's') {
            result = resultIn(Value::Type::Float, into, base);
        } else {
            const int index = rule.result == 'v' ? vectorStruct : matrixStruct;
            code_.releaseFrame(base);
            const bool fits =
                into && into->type == Value::Type::Struct && into->structIndex == index;
            result = fits ? *into : temporaryStruct(index);
        }
        code_.emit(rule.op, result.place, left.place, rightWord);
        return result;
    }
    warn(e, "these cannot be combined and give 0");
    return zero();
}

uint32_t ScriptExpressionWriter::heldInt(const Expression& e) {
    const Value held = temporary(Value::Type::Int);
    const Value result = number(e, readInts, &held);
    if (result.type == Value::Type::Literal) return intWord(result);
    move(result, held);
    return held.place;
}

// --- conditions ---

// && and || bind alike and group to the right: a && (b || c).
void ScriptExpressionWriter::jumpIf(const Expression& condition, bool when, Label& target) {
    const uint32_t base = code_.usedFrame();
    if (condition.kind == Kind::Not) {
        jumpIf(condition.items[0], !when, target);
    } else if (condition.kind == Kind::Condition) {
        Label next;
        for (size_t i = 0; i < condition.signs.size(); ++i) {
            const bool decides = condition.signs[i] == '|'; // what ends the test at this item
            jumpIf(condition.items[i], decides, decides == when ? target : next);
        }
        jumpIf(condition.items.back(), when, target);
        code_.bind(next);
    } else if (condition.kind == Kind::Comparison) {
        compare(condition, when, target);
    } else {
        const Value result = number(condition, readFloats);
        if (result.type == Value::Type::Int)
            code_.jump(when ? ScriptOp::JumpIntNotEqual : ScriptOp::JumpIntEqual, target,
                       result.place, zeroPlace);
        else
            code_.jump(when ? ScriptOp::JumpFloatNotEqual : ScriptOp::JumpFloatEqual, target,
                       floatWord(result), zeroPlace);
    }
    code_.releaseFrame(base);
}

void ScriptExpressionWriter::compare(const Expression& e, bool when, Label& target) {
    using Type = Value::Type;
    Value left = number(e.items[0], readFloats);
    if (e.items[1].calls) left = held(left);
    Value right = number(e.items[1], readFloats);
    const bool ints =
        (left.type == Type::Int || left.isWhole) && (right.type == Type::Int || right.isWhole);
    uint32_t a = ints ? intWord(left) : floatWord(asFloat(left));
    uint32_t b = ints ? intWord(right) : floatWord(asFloat(right));

    char sign = e.signs[0];
    if (sign == '>' || sign == ']') {
        std::swap(a, b);
        sign = sign == '>' ? '<' : '[';
    }
    if (sign == '=' || sign == '!') {
        // One that is compared with 2 is mostly a whole number, but x != 0 is meant of 0.1, too.
        const auto mayLoseFraction = [&](int side, const Value& other) {
            return e.items[side].kind == Kind::Name && fractions_.contains(e.items[side].written) &&
                   (other.type == Type::Float ||
                    (other.type == Type::Literal && other.floatValue == 0));
        };
        if (isFraction(left) || isFraction(right) || mayLoseFraction(0, right) ||
            mayLoseFraction(1, left))
            warn(e, "== and != compare whole parts, so 0.9 equals 0: use < or >");
        const bool equal = (sign == '=') == when;
        if (ints)
            code_.jump(equal ? ScriptOp::JumpIntEqual : ScriptOp::JumpIntNotEqual, target, a, b);
        else
            code_.jump(equal ? ScriptOp::JumpFloatEqual : ScriptOp::JumpFloatNotEqual, target, a,
                       b);
    } else if (!ints) {
        if (sign == '<')
            code_.jump(when ? ScriptOp::JumpFloatLess : ScriptOp::JumpFloatNotLess, target, a, b);
        else
            code_.jump(when ? ScriptOp::JumpFloatLessEqual : ScriptOp::JumpFloatNotLessEqual,
                       target, a, b);
    } else {
        if (!when) std::swap(a, b); // not a < b is b <= a
        code_.jump((sign == '<') == when ? ScriptOp::JumpIntLess : ScriptOp::JumpIntLessEqual,
                   target, a, b);
    }
}

} // namespace korvane
