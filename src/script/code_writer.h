// Puts a program together: its words, its texts and its instructions.
#pragma once

#include <string_view>
#include <unordered_map>
#include <vector>

#include "script/program.h"

namespace korvane {

struct ScriptTooLarge {}; // thrown when the data of a script pass every sensible size

class ScriptCodeWriter {
public:
    explicit ScriptCodeWriter(ScriptProgram& program) : program_(program) {}

    // --- words that stay, all 0 at first ---
    uint32_t allocate(uint32_t count);
    ScriptWord& word(uint32_t place) { return program_.words[place]; }
    uint32_t intLiteral(int32_t value);
    uint32_t floatLiteral(float value);
    uint32_t text(std::string_view text); // a word with the number of a new text
    uint32_t refTo(uint32_t place);       // a word that holds this place
    uint32_t describe(uint32_t place, uint32_t count, uint32_t size); // the three words of an array

    // --- the frame of the function being written ---
    // Its words are numbered from framePlaces on until the function is complete.
    void beginFunction(ScriptFunction& function);
    void endFunction();
    uint32_t addToFrame(uint32_t count);
    uint32_t usedFrame() const { return usedFrame_; }
    void releaseFrame(uint32_t used) { usedFrame_ = used; } // frees what was added since

    // --- instructions ---
    struct Label {
        int64_t position = -1;
        std::vector<uint32_t> jumps;
    };
    void setLine(int line) { line_ = line; }
    void emit(ScriptOp op, uint32_t a = 0, uint32_t b = 0, uint32_t c = 0, uint32_t d = 0);
    void jump(ScriptOp op, Label& target, uint32_t b = 0, uint32_t c = 0);
    void bind(Label& label);

private:
    bool fuseWithStep(ScriptOp& op, uint32_t& b, uint32_t& c);

    ScriptProgram& program_;
    ScriptFunction* function_ = nullptr;
    int line_ = 0;
    uint32_t usedFrame_ = 0;
    size_t lastBound_ = 0;
    std::unordered_map<uint32_t, uint32_t> literals_; // from the bits to the place
    std::unordered_map<uint32_t, uint32_t> refs_;
    std::vector<uint32_t> frameRefs_; // words that hold places in this frame
};

} // namespace korvane
