// The script language, as the rest of the system sees it: compile a text, run its functions.
//
//   ScriptBuild build = compileScriptProgram(text, sceneBuiltins);
//   if (!build.program) show(build.scriptMessageList);
//   else runScriptFunction(*build.program, build.program->loopFunction);
#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "script/program.h"

namespace korvane {

struct ScriptBuild {
    std::unique_ptr<ScriptProgram> program;     // null when the text is refused
    std::vector<std::string> scriptMessageList; // by line: why it is refused, and warnings
    std::string firstError;                     // of them
};

// Every refusal has a message with its line. The text's first line has the number firstLine:
// 0 suits the wrapper "{\n%s\n}\n", in which the user's text starts one line later. Both tables
// have to outlive the program.
ScriptBuild compileScriptProgram(std::string_view text, const ScriptBindings& bindings,
                                 int firstLine = 0,
                                 const ScriptSecondaryTable& secondary = scriptSecondaryTable);

// A text that needs code around it, such as braces. Its own lines count from 1, and messages name
// only those.
ScriptBuild compileScriptBetween(std::string_view head, std::string_view text,
                                 std::string_view tail, const ScriptBindings& bindings);

// For a single line of text: how many there are, and the first. Empty without any.
std::string warningsInBrief(const std::vector<std::string>& scriptMessageList);

// The result is 0 when there is no such function and when the run was stopped. The run argument
// holds the secondary constants, also for all functions that this one calls. The script may change
// them; those that are missing are 0.
int32_t runScriptFunction(ScriptProgram& program, int function,
                          std::span<ScriptWord> runArgument = {});
float runScriptFunctionFloat(ScriptProgram& program, int function,
                             std::span<ScriptWord> runArgument = {});

// What the machine tells of a running script it tells once. After this, once more.
void forgetShownFaults(ScriptProgram& program);

// A native function that runs script functions again and again has to end when this is true.
bool isScriptStopped(const ScriptProgram& program);

// The opposite, after the host was asked if that is due: for such a function to call now and then.
bool mayScriptContinue(ScriptProgram& program);

// Where a native function was called, and what it has to tell behind that.
size_t lineOfCall(const ScriptCall& call);
std::string faultOfCall(const ScriptCall& call, const std::string& fault);

int findScriptFunctionIndex(const ScriptProgram& program, std::string_view name); // -1: none

// What running scripts ask of the program around them, which sets it once at start-up.
struct ScriptHost {
    std::function<bool()> mayContinue; // asked every few milliseconds; false stops the script
    std::function<void(const std::string&)> showMessage; // faults while running, each kind once

    // Where `mayContinue` has stopped one.
    std::function<void(const ScriptProgram&, size_t line)> showStopped;

    // With true when a call does not come back for so long, and with false when it has.
    std::function<void(bool isLate)> showLate;
    std::chrono::milliseconds lateAfter{5000};
};
extern ScriptHost scriptHost;

// Variables by number: those of a function in order of declaration, or the program's globals.
constexpr int scriptGlobals = -1;

// -1: there is none of that name.
int findScriptLocalIndex(const ScriptProgram& program, int function, std::string_view name);
int findScriptGlobalIndex(const ScriptProgram& program, std::string_view name);

struct ScriptData {
    ScriptKind kind = ScriptKind::None; // None: there is no such variable
    ScriptWord* words = nullptr;        // numbers, elements and members
    uint32_t count = 0;                 // of words
    std::string* text = nullptr;        // of a char* variable
};
ScriptData getScriptVariable(ScriptProgram& program, int function, int index);

} // namespace korvane
