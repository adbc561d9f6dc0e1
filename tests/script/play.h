// Whole scripts from the folder programs/, played beside the same algorithm in C++.
#pragma once

#include <fstream>
#include <sstream>
#include <utility>
#include <vector>

#include "run_script.h"
#include "support/fixtures.h"

namespace korvane::test {

// What the C++ side prints, in the form in which scripts do.
inline std::ostringstream expected = [] {
    std::ostringstream stream;
    stream.precision(9);
    return stream;
}();

template <class Value>
void expect(const Value& value) {
    expected << value << '\n';
}

inline std::string takeExpected() {
    std::string text = expected.str();
    expected.str("");
    return text;
}

// OPEN, a LOOP for each line of input, CLOSE.
inline std::string play(const std::string& name, const std::vector<std::string>& inputs) {
    std::ifstream file(fixture("programs/") + name);
    const std::string text(std::istreambuf_iterator<char>(file), {});
    const ScriptBuild build = compileScriptProgram(text, testBindings(), 1);
    for (const std::string& message : build.scriptMessageList)
        ADD_FAILURE() << name << ": " << message;
    if (!build.program) return {};

    const Host host;
    printed = {};
    runScriptFunction(*build.program, build.program->openFunction);
    for (const std::string& input : inputs) {
        printed.input = input;
        runScriptFunction(*build.program, build.program->loopFunction);
    }
    runScriptFunction(*build.program, build.program->closeFunction);
    EXPECT_EQ(host.told, "") << name;
    return printed.text;
}

} // namespace korvane::test
