// A compiled script with all the data that it works on. Programs share nothing but their
// binding table.
#pragma once

#include <chrono>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "script/binding_table.h"
#include "script/instructions.h"

namespace korvane {

struct ScriptVariable {
    std::string name;
    ScriptKind kind = ScriptKind::None;
    // Int and Float: the value. Text: a word with the text's number. Arrays and structs: the three
    // words that tell place, count and size.
    uint32_t place = 0;
};

// The frame is the stretch of words that belongs to one call: parameters, int and float locals,
// temporaries. A call while the function is running saves it and puts it back, so recursion
// works. Arrays, structs and texts lie elsewhere and keep their contents from call to call.
// Instructions at the entry give the locals their initial values.
struct ScriptFunction {
    std::string name;
    uint32_t entry = 0; // first instruction
    uint32_t frame = 0, frameWords = 0;
    uint32_t paramWords = 0;            // one for a number or a text, three for a struct
    uint32_t noArguments = 0;           // place of such words for calls from outside
    std::vector<ScriptVariable> locals; // in order of declaration: scripts know them by number
    int running = 0;                    // calls that have not returned
};

// What a run leaves for the runs inside it (a native function may run script functions) and
// for later ones. Only the machine touches it.
struct ScriptRuns {
    std::unique_ptr<ScriptWord[]> stack; // of the calls that have not returned
    uint32_t stackTop = 0;               // where the next run begins
    int open = 0;                        // runs that have not returned
    std::span<ScriptWord> argument;      // the values of the secondary constants
    int32_t jumpsLeft = 0;               // until the clock is read
    std::chrono::steady_clock::time_point begun, hostAsked;
    bool stopped = false, stoppedByHost = false;
    bool late = false; // the host has been told so
    bool wrongSubscriptShown = false, depthShown = false, memoryShown = false;
};

struct ScriptProgram {
    std::string file; // its name, for messages; empty for the script of a scene

    // The first words are always 0, what wrong subscripts lead to when reading: as many as the
    // largest struct has, at least 16. As many from discardPlace on take what is stored through
    // them.
    std::vector<ScriptWord> words;
    uint32_t discardPlace = 0;

    std::vector<ScriptInstruction> code;
    std::vector<uint32_t> lines; // of each instruction
    std::vector<ScriptFunction> functions;
    std::vector<ScriptVariable> globals;
    std::vector<std::string> texts; // quoted texts and char* variables
    const ScriptBindings* bindingTable = nullptr;
    const ScriptSecondaryTable* secondaryTable = &scriptSecondaryTable;

    int openFunction = -1, loopFunction = -1, closeFunction = -1;

    ScriptRuns runs;
};

} // namespace korvane
