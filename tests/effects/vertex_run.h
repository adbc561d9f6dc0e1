// Runs the vertex program of a translated pass, with its parameters set by name.
#pragma once

#include <array>
#include <cstdio>
#include <set>
#include <string>

#include "../platform/device3d/vertex_interpreter.h"
#include "effect_source.h"

namespace korvane {

using Vector = VertexInterpreter::Vector;
using Matrix = std::array<float, 16>; // row by row; points are rows on the left

class VertexRun {
public:
    explicit VertexRun(const std::string& source, EffectCaps caps = allCaps, int pass = 0) {
        const auto text = parseEffectSource(source, caps);
        EXPECT_TRUE(text.ok()) << text.reason();
        if (!text) return;
        std::istringstream lines(text->substr(text->find(numbered("PASS P", pass))));
        std::string line;
        while (std::getline(lines, line) && line.find("vs.1.1") == line.npos) readConstant(line);
        while (std::getline(lines, line) && line.find('}') == line.npos) program_ += line + "\n";
    }

    Vector& operator[](const std::string& name) {
        const auto parameter = parameters_.find(name);
        return processor_
            .registers[parameter == parameters_.end() ? name : numbered("c", parameter->second)];
    }

    bool has(const std::string& name) const { return parameters_.contains(name); }
    bool isMatrix(const std::string& name) const { return matrices_.contains(name); }

    void setMatrix(const std::string& name, const Matrix& m) {
        for (int i = 0; i < 4; ++i)
            processor_.registers[numbered("c", parameters_.at(name) + i)] = {m[i], m[4 + i],
                                                                             m[8 + i], m[12 + i]};
    }

    VertexRun& run() {
        processor_.run(program_);
        return *this;
    }

private:
    void readConstant(const std::string& line) {
        int count, place;
        char name[64];
        Vector v;
        const char* text = line.c_str() + std::min(line.find_first_not_of(' '), line.size());
        if (std::sscanf(text, "VertexShaderConstant%d[%d] = <%63[^>]>", &count, &place, name) ==
            3) {
            parameters_[name] = place;
            if (count == 4) matrices_.insert(name);
        } else if (std::sscanf(text, "VertexShaderConstant%d[%d] = { %ff,%ff,%ff,%ff }", &count,
                               &place, &v[0], &v[1], &v[2], &v[3]) == 6)
            processor_.registers[numbered("c", place)] = v;
    }

    std::string program_;
    std::map<std::string, int> parameters_;
    std::set<std::string> matrices_;
    VertexInterpreter processor_;
};

inline void expectNear(const Vector& found, const Vector& expected, float tolerance,
                       const std::string& what, int components = 4) {
    for (int i = 0; i < components; ++i)
        EXPECT_NEAR(found[i], expected[i], tolerance) << what << ", component " << i;
}

} // namespace korvane
