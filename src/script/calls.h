// The calls of a run that have not returned.
#pragma once

#include "script/program.h"

namespace korvane {

constexpr uint32_t scriptStackWords = 1 << 20;

// Frames are a few words that were written a moment ago. Read together, as memcpy would, they keep
// the processor waiting.
inline void copyFew(ScriptWord* to, const ScriptWord* from, uint32_t count) {
    for (uint32_t k = 0; k < count; k++) to[k].u = static_cast<const volatile uint32_t&>(from[k].u);
}

// The stack of the program holds for each call: the words of its frame that it displaced, if
// the function was running already, then their number, the place of the call and the caller.
class ScriptCalls {
public:
    ScriptCalls(ScriptProgram& program, uint32_t first)
        : function(first), functions_(program.functions.data()), words_(program.words.data()),
          stack_(program.runs.stack.get()), top_(stack_ + program.runs.stackTop) {}

    uint32_t function;       // that runs now
    bool wantsFloat = false; // its caller does

    uint32_t top() const { return uint32_t(top_ - stack_); }

    // A function that calls itself keeps `inUse` words. False when there is no room left.
    bool enter(uint32_t callee, uint32_t from, bool asFloat, uint32_t inUse) {
        ScriptFunction& f = functions_[callee];
        const uint32_t saved = !f.running ? 0 : callee == function ? inUse : f.frameWords;
        if (top() + saved + 3 > scriptStackWords) return false;
        f.running++;
        copyFew(top_, words_ + f.frame, saved);
        top_ += saved + 3;
        top_[-3].u = saved;
        top_[-2].u = from;
        top_[-1].u = function * 2 + wantsFloat;
        function = callee;
        wantsFloat = asFloat;
        return true;
    }

    // Gives the place of the call.
    uint32_t leave() {
        ScriptFunction& f = functions_[function];
        const uint32_t saved = top_[-3].u, from = top_[-2].u;
        function = top_[-1].u / 2;
        wantsFloat = top_[-1].u % 2;
        top_ -= saved + 3;
        copyFew(words_ + f.frame, top_, saved);
        f.running--;
        return from;
    }

private:
    ScriptFunction* functions_;
    ScriptWord* words_;
    ScriptWord *stack_, *top_;
};

} // namespace korvane
