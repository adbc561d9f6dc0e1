#include "script/code_writer.h"

#include <algorithm>
#include <cstring>

namespace korvane {
namespace {

constexpr uint32_t maxWords = 1 << 25;
constexpr uint32_t maxFrameWords = UINT16_MAX; // calls tell how much of it is in use
constexpr uint32_t framePlaces = 1 << 30;

bool isInFrame(uint32_t place) { return place >= framePlaces && place < 2 * framePlaces; }

} // namespace

uint32_t ScriptCodeWriter::allocate(uint32_t count) {
    const size_t place = program_.words.size();
    if (place + count > maxWords) throw ScriptTooLarge();
    program_.words.resize(place + count, ScriptWord{});
    return static_cast<uint32_t>(place);
}

uint32_t ScriptCodeWriter::intLiteral(int32_t value) {
    const auto [entry, isNew] = literals_.try_emplace(static_cast<uint32_t>(value), 0);
    if (isNew) {
        entry->second = allocate(1);
        word(entry->second).i = value;
    }
    return entry->second;
}

uint32_t ScriptCodeWriter::floatLiteral(float value) {
    int32_t bits;
    std::memcpy(&bits, &value, sizeof bits);
    return intLiteral(bits);
}

uint32_t ScriptCodeWriter::text(std::string_view text) {
    const uint32_t place = allocate(1);
    word(place).u = static_cast<uint32_t>(program_.texts.size());
    program_.texts.emplace_back(text);
    return place;
}

uint32_t ScriptCodeWriter::refTo(uint32_t place) {
    if (!isInFrame(place)) return intLiteral(static_cast<int32_t>(place));
    const auto [entry, isNew] = refs_.try_emplace(place, 0);
    if (isNew) {
        entry->second = allocate(1);
        word(entry->second).u = place;
        frameRefs_.push_back(entry->second);
    }
    return entry->second;
}

uint32_t ScriptCodeWriter::describe(uint32_t place, uint32_t count, uint32_t size) {
    const uint32_t words = allocate(3);
    word(words).u = place;
    word(words + 1).u = count;
    word(words + 2).u = size;
    if (isInFrame(place)) frameRefs_.push_back(words);
    return words;
}

void ScriptCodeWriter::beginFunction(ScriptFunction& function) {
    function_ = &function;
    function.entry = static_cast<uint32_t>(program_.code.size());
    lastBound_ = program_.code.size();
    usedFrame_ = 0;
}

void ScriptCodeWriter::endFunction() {
    const uint32_t frame = allocate(function_->frameWords);
    const auto settle = [=](uint32_t& place) {
        if (isInFrame(place)) place += frame - framePlaces;
    };
    for (size_t i = function_->entry; i < program_.code.size(); ++i) {
        settle(program_.code[i].a);
        settle(program_.code[i].b);
        settle(program_.code[i].c);
    }
    for (const uint32_t ref : frameRefs_) settle(word(ref).u);
    for (ScriptVariable& local : function_->locals) settle(local.place);
    function_->frame = frame;
    frameRefs_.clear();
    refs_.clear();
}

uint32_t ScriptCodeWriter::addToFrame(uint32_t count) {
    const uint32_t place = framePlaces + usedFrame_;
    usedFrame_ += count;
    if (usedFrame_ > maxFrameWords) throw ScriptTooLarge();
    function_->frameWords = std::max(function_->frameWords, usedFrame_);
    return place;
}

void ScriptCodeWriter::emit(ScriptOp op, uint32_t a, uint32_t b, uint32_t c, uint32_t d) {
    program_.code.push_back({op, static_cast<uint16_t>(d), a, b, c});
    program_.lines.push_back(static_cast<uint32_t>(line_));
}

void ScriptCodeWriter::jump(ScriptOp op, Label& target, uint32_t b, uint32_t c) {
    const uint32_t limit = c;
    if (fuseWithStep(op, b, c)) {
        program_.code.pop_back();
        program_.lines.pop_back();
    }
    if (target.position < 0) target.jumps.push_back(static_cast<uint32_t>(program_.code.size()));
    emit(op, static_cast<uint32_t>(std::max<int64_t>(target.position, 0)), b, c);
    if (op == ScriptOp::AddLess) emit(ScriptOp::Extra, limit);
}

void ScriptCodeWriter::bind(Label& label) {
    label.position = static_cast<int64_t>(program_.code.size());
    lastBound_ = program_.code.size();
    for (const uint32_t at : label.jumps)
        program_.code[at].a = static_cast<uint32_t>(label.position);
}

// "i++" followed by the test of the loop is one instruction.
bool ScriptCodeWriter::fuseWithStep(ScriptOp& op, uint32_t& b, uint32_t& c) {
    if (program_.code.size() == lastBound_) return false;
    const ScriptInstruction step = program_.code.back();
    const bool isLess = op == ScriptOp::JumpIntLess;
    if (isLess && step.op == ScriptOp::AddIII && step.a == step.b && step.a == b && c != b) {
        op = ScriptOp::AddLess;
        c = step.c;
        return true;
    }
    if (step.op != ScriptOp::IntStep) return false;
    if (!isLess && op != ScriptOp::JumpIntLessEqual) return false;
    if (static_cast<int32_t>(step.b) == 1 && b == step.a) {
        op = isLess ? ScriptOp::StepUpLess : ScriptOp::StepUpLessEqual;
        return true;
    }
    if (static_cast<int32_t>(step.b) == -1 && c == step.a) {
        op = isLess ? ScriptOp::StepDownGreater : ScriptOp::StepDownGreaterEqual;
        std::swap(b, c);
        return true;
    }
    return false;
}

} // namespace korvane
