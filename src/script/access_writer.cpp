// Names with their subscripts and members: reading them, and storing into them.
#include <algorithm>

#include "script/expression_writer.h"

namespace korvane {
namespace {

using Expression = ScriptNode;
using Kind = ScriptNode::Kind;

constexpr uint32_t largestMemberOffset = UINT16_MAX;

// The element that is known before running: -1 when there is none. No subscript means the first.
int64_t knownSubscript(const std::vector<Expression>& subscript, uint32_t count) {
    if (subscript.empty()) return 0;
    const Expression& e = subscript[0];
    const bool isKnown =
        e.kind == Kind::Int && e.intValue >= 0 && static_cast<uint32_t>(e.intValue) < count;
    return isKnown ? e.intValue : -1;
}

} // namespace

uint32_t ScriptExpressionWriter::subscriptWord(const std::vector<Expression>& subscript) {
    if (subscript.empty()) return code_.intLiteral(0);
    return intWord(number(subscript[0], readInts));
}

ScriptExpressionWriter::Access ScriptExpressionWriter::access(const Expression& name,
                                                              bool toStore) {
    using To = Access::Kind;
    Access found;
    if (name.kind != Kind::Name) {
        unknownOperand(name);
        return found;
    }
    const ScriptName* variable = names_.find(name.text);
    const bool hasMember = !name.member.empty();
    if (!variable || (variable->isConstant && variable->count == 0 && !name.subscript.empty())) {
        unknownOperand(name);
        return found;
    }
    if (hasMember && variable->kind != ScriptKind::Struct) warn(name, "this has no members");
    found.place = variable->place;
    found.isFloat = variable->kind == ScriptKind::Float || variable->kind == ScriptKind::FloatArray;

    switch (variable->kind) {
    case ScriptKind::Int:
    case ScriptKind::Float:
        found.kind = To::Word;
        if (variable->argument >= 0) {
            found.kind = To::Argument;
            found.place = static_cast<uint32_t>(variable->argument);
        } else if (variable->liveRow >= 0) {
            found.kind = name.subscript.empty() ? To::Live : To::LiveElement;
            found.place = static_cast<uint32_t>(variable->liveRow);
            if (!name.subscript.empty()) found.index = subscriptWord(name.subscript);
        } else if (!name.subscript.empty()) {
            warn(name, "this is one number and no list");
        }
        break;
    case ScriptKind::Text:
        found.kind = name.subscript.empty() ? To::Text : To::Char;
        if (!name.subscript.empty()) found.index = subscriptWord(name.subscript);
        break;
    case ScriptKind::IntArray:
    case ScriptKind::FloatArray:
        if (name.subscript.empty()) {
            warn(name, "a list is read and set by its elements alone");
            break;
        }
        if (const int64_t known = knownSubscript(name.subscript, variable->count); known >= 0) {
            found.kind = To::Word;
            found.place = variable->data + static_cast<uint32_t>(known);
        } else {
            found.kind = To::Element;
            found.index = subscriptWord(name.subscript);
        }
        break;
    default: return accessStruct(name, *variable, toStore);
    }
    return found;
}

ScriptExpressionWriter::Access ScriptExpressionWriter::accessStruct(const Expression& name,
                                                                    const ScriptName& variable,
                                                                    bool toStore) {
    using To = Access::Kind;
    const ScriptStruct& type = names_.structAt(variable.structIndex);
    const int64_t known = variable.data ? knownSubscript(name.subscript, variable.count) : -1;
    const uint32_t start =
        variable.data + static_cast<uint32_t>(std::max<int64_t>(known, 0)) * type.words;

    // A word that holds the place of the element.
    const auto ref = [&] {
        if (known >= 0) return code_.refTo(start);
        if (name.subscript.empty()) return variable.place;
        const uint32_t index = subscriptWord(name.subscript);
        const uint32_t word = code_.addToFrame(1);
        code_.emit(ScriptOp::Element, word, variable.place, index, toStore);
        return word;
    };

    Access found;
    if (name.member.empty()) {
        found.kind = To::Struct;
        found.structIndex = variable.structIndex;
        found.place = ref();
        return found;
    }
    const auto entry = type.members.find(name.member);
    if (entry == type.members.end()) {
        unknownOperand(name);
        return found;
    }
    const ScriptMember& member = entry->second;
    const bool isArray =
        member.kind == ScriptKind::IntArray || member.kind == ScriptKind::FloatArray;
    if (!isArray && !name.memberSubscript.empty()) warn(name, "this is one number and no list");
    found.isFloat = member.kind == ScriptKind::Float || member.kind == ScriptKind::FloatArray;
    found.offset = member.offset;

    const int64_t knownMember = isArray ? knownSubscript(name.memberSubscript, member.count) : 0;
    if (known >= 0 && knownMember >= 0) {
        found.kind = To::Word;
        found.place = start + member.offset + static_cast<uint32_t>(knownMember);
    } else if (known >= 0) {
        found.kind = To::Element;
        found.place = code_.describe(start + member.offset, member.count, 1);
        found.index = subscriptWord(name.memberSubscript);
    } else if (isArray) {
        const uint32_t element = ref();
        const uint32_t index = subscriptWord(name.memberSubscript);
        found.kind = To::At;
        found.place = code_.addToFrame(1);
        found.offset = 0;
        code_.emit(ScriptOp::ElementWord, found.place, element, index, toStore);
        code_.emit(ScriptOp::Extra, member.offset, member.count);
    } else if (name.subscript.empty() || member.offset > largestMemberOffset) {
        found.kind = To::At;
        found.place = ref();
    } else {
        found.kind = To::Member;
        found.place = variable.place;
        found.index = subscriptWord(name.subscript);
    }
    return found;
}

bool ScriptExpressionWriter::isLive(Access::Kind kind) {
    using From = Access::Kind;
    return kind == From::Live || kind == From::LiveElement || kind == From::Argument;
}

ScriptExpressionWriter::Value ScriptExpressionWriter::load(const Access& from,
                                                           ScriptReading reading, const Value* into,
                                                           uint32_t base) {
    using From = Access::Kind;
    Value result;
    result.type = from.isFloat ? Value::Type::Float : Value::Type::Int;
    if (from.kind == From::Nothing || from.kind == From::Text) return zero();
    if (from.kind == From::Word || from.kind == From::Struct) {
        if (from.kind == From::Struct) result.type = Value::Type::Struct;
        result.structIndex = from.structIndex;
        result.place = from.place;
        result.isVariable = true;
        result.needsRounding = result.type == Value::Type::Int && !reading.isExact;
        return result;
    }

    // As floats all ints are read rounded, as ints only the live constants.
    const bool rounds = !from.isFloat && from.kind != From::Char &&
                        (reading.isFloat || (!reading.isExact && isLive(from.kind)));
    const bool canRoundHere = from.kind == From::Element;
    const Value place = resultIn(result.type, rounds && !canRoundHere ? nullptr : into, base);
    const bool isTarget = into && place.place == into->place;
    result.place = place.place;
    result.needsRounding = rounds && !isTarget;
    switch (from.kind) {
    case From::Element:
        code_.emit(rounds && isTarget ? ScriptOp::LoadRoundedElement : ScriptOp::LoadElement,
                   result.place, from.place, from.index);
        break;
    case From::Member:
        code_.emit(ScriptOp::LoadMember, result.place, from.place, from.index, from.offset);
        break;
    case From::At: code_.emit(ScriptOp::LoadAt, result.place, from.place, from.offset); break;
    case From::Char: code_.emit(ScriptOp::LoadChar, result.place, from.place, from.index); break;
    case From::LiveElement:
        code_.emit(ScriptOp::LoadLiveElement, result.place, from.place, from.index);
        break;
    case From::Argument: code_.emit(ScriptOp::LoadArgument, result.place, from.place); break;
    default: code_.emit(ScriptOp::LoadLive, result.place, from.place); break;
    }
    return result;
}

void ScriptExpressionWriter::store(const Access& to, const Value& value, const Expression& e) {
    using To = Access::Kind;
    if (to.kind == To::Nothing) return;
    const bool isStruct = value.type == Value::Type::Struct;
    if (isStruct != (to.kind == To::Struct)) {
        warn(e, "a number and a vector or struct: nothing is stored");
        return;
    }
    if (isStruct) {
        const uint32_t words = std::min(names_.structAt(to.structIndex).words,
                                        names_.structAt(value.structIndex).words);
        if (value.place != to.place) code_.emit(ScriptOp::CopyAt, to.place, value.place, words);
        return;
    }
    if (to.kind == To::Word) {
        Value target;
        target.type = to.isFloat ? Value::Type::Float : Value::Type::Int;
        target.place = to.place;
        return move(value, target);
    }

    const bool roundsThere = to.kind == To::Element && !to.isFloat && value.needsRounding;
    const uint32_t word = to.isFloat ? floatWord(asFloat(value))
                                     : intWord(roundsThere ? value : rounded(asInt(value)));
    switch (to.kind) {
    case To::Element:
        code_.emit(roundsThere ? ScriptOp::StoreRoundedElement : ScriptOp::StoreElement, to.place,
                   to.index, word);
        break;
    case To::Member: code_.emit(ScriptOp::StoreMember, to.place, to.index, word, to.offset); break;
    case To::At: code_.emit(ScriptOp::StoreAt, to.place, to.offset, word); break;
    case To::Char: code_.emit(ScriptOp::StoreChar, to.place, to.index, word); break;
    case To::LiveElement: warn(e, "this cannot be changed"); break;
    case To::Argument: code_.emit(ScriptOp::StoreArgument, to.place, word); break;
    default: code_.emit(ScriptOp::StoreLive, to.place, word); break;
    }
}

ScriptExpressionWriter::Value ScriptExpressionWriter::changed(const Access& place, char sign,
                                                              const Expression& target,
                                                              const Value& by, const Value* into) {
    const Value old = load(place, readFloats, nullptr, code_.usedFrame());
    return binary(sign, target, old, by, readFloats, into, code_.usedFrame());
}

void ScriptExpressionWriter::assign(const Expression& target, char sign, const Expression& e,
                                    ScriptReading reading) {
    const uint32_t base = code_.usedFrame();
    const bool isPlain = target.subscript.empty() && target.memberSubscript.empty();
    if (!isPlain && (e.calls || target.calls)) { // the value comes before the subscripts
        const Value result = held(value(e, reading));
        const Access place = access(target, true);
        store(place, sign == '=' ? result : changed(place, sign, target, result, nullptr), target);
        return code_.releaseFrame(base);
    }

    // The result goes straight to its place, or to a number on the way to one.
    const Access place = access(target, true);
    if (place.isFloat && mayBeFraction(e)) fractions_.insert(target.written);
    Value direct;
    direct.place = place.place;
    direct.structIndex = place.structIndex;
    if (place.kind == Access::Kind::Struct)
        direct.type = Value::Type::Struct;
    else if (place.isFloat)
        direct.type = Value::Type::Float;
    const bool isDirect = place.kind == Access::Kind::Word || place.kind == Access::Kind::Struct;
    if (!isDirect) direct = temporary(direct.type);
    const Value* into = &direct;

    if (place.kind == Access::Kind::Text)
        assignText(place, e);
    else if (sign != '=')
        store(place, changed(place, sign, target, value(e, reading), into), target);
    else if (reading.isFloat)
        store(place, value(e, reading, into), target);
    else
        store(place, number(e, reading, into), target);
    code_.releaseFrame(base);
}

// Ints are counted exactly.
void ScriptExpressionWriter::step(const Expression& target, char sign) {
    const uint32_t base = code_.usedFrame();
    const Access place = access(target, true);
    if (place.isFloat) {
        Expression one;
        one.intValue = 1;
        one.floatValue = 1;
        store(place, changed(place, sign, target, literal(one, readFloats), nullptr), target);
    } else if (place.kind == Access::Kind::Word) {
        code_.emit(ScriptOp::IntStep, place.place, sign == '+' ? 1u : UINT32_MAX);
    } else if (const Value result = load(place, readExactInts, nullptr, code_.usedFrame());
               result.type == Value::Type::Int) {
        code_.emit(ScriptOp::IntStep, result.place, sign == '+' ? 1u : UINT32_MAX);
        store(place, result, target);
    }
    code_.releaseFrame(base);
}

} // namespace korvane
