// Scripts as tests write them: the text is wrapped as the editor wraps it, and what the script
// prints comes back, one line a call.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <optional>
#include <string>
#include <utility>

#include "script/script.h"

namespace korvane::test {

struct Printed {
    std::string text;
    std::string input; // a line of the player, which scripts read letter by letter
    int32_t live = 7, ranged = 10;
    int32_t calls = 0;
};
inline Printed printed;

inline const ScriptBindings& testBindings() {
    static const auto line = [](const std::string& text) {
        printed.text += text + "\n";
        return ++printed.calls;
    };
    static const ScriptBindings bindings(
        {{"LEFT", 3},
         {"PI", 3.1415927f},
         {"LIVE", &std::as_const(printed.live)},
         {"SPEED", &printed.ranged, 1, 500}},
        {{"int say(char *text)", [](ScriptCall& call) -> int32_t { return line(call[0].string); }},
         {"int show(float value)",
          [](ScriptCall& call) -> int32_t {
              char number[32];
              std::snprintf(number, sizeof number, "%.9g", call[0].floatValue);
              return line(number);
          }},
         {"int showInt(int value)",
          [](ScriptCall& call) -> int32_t { return line(std::to_string(call[0].intValue)); }},
         {"int letter(int n)",
          [](ScriptCall& call) -> int32_t {
              const size_t n = call[0].intValue;
              return n < printed.input.size() ? printed.input[n] : 0;
          }},
         {"int mod(int a,int b)",
          [](ScriptCall& call) -> int32_t {
              return call[1].intValue ? call[0].intValue % call[1].intValue : 0;
          }},
         {"float half(float a)", [](ScriptCall& call) -> float { return call[0].floatValue / 2; }},
         {"int modify(int index,int act)", [](ScriptCall& call) -> int32_t {
              return line("modify " + std::to_string(call[0].intValue) + " " +
                          std::to_string(call[1].intValue));
          }}});
    return bindings;
}

inline ScriptBuild compile(const std::string& text) {
    return compileScriptBetween("{\n", text, "\n}\n", testBindings());
}

// Collects what the host is told, and lets scripts run for `turns` questions: else one that never
// ends, as a fault of the compiler makes them, would hold up all tests.
struct Host {
    explicit Host(int turns = 1000) {
        scriptHost.showMessage = [this](const std::string& text) { told += text + "\n"; };
        scriptHost.mayContinue = [turns]() mutable { return turns-- > 0; };
    }
    ~Host() { scriptHost = {}; }
    std::string told;
};

// What a whole program prints; its messages when it is refused.
inline std::string runProgram(const std::string& text) {
    const ScriptBuild build = compile(text);
    if (!build.program) {
        std::string all;
        for (const std::string& message : build.scriptMessageList) all += message + "\n";
        return all;
    }
    std::optional<Host> host;
    if (!scriptHost.mayContinue) host.emplace();
    printed = {};
    runScriptFunction(*build.program, build.program->openFunction);
    runScriptFunction(*build.program, build.program->loopFunction);
    runScriptFunction(*build.program, build.program->closeFunction);
    return printed.text;
}

// The same for the statements of a LOOP; `before` stands outside it.
inline std::string run(const std::string& statements, const std::string& before = "") {
    return runProgram(before + "\nvoid LOOP()\n{\n" + statements + "\n}\n");
}

} // namespace korvane::test
