// Random programs of the effect language, computed by their instructions and by themselves.
#include <random>

#include "vertex_run.h"

namespace korvane {
namespace {

const std::string macros = R"([MACROS]
bend(v, by) {
    own = v * by
    if (own.x > by.y)
    {
        own = own - v
    }
    own = own + by
    own
}
)";

template <class Function>
Vector each(Function function) {
    return {function(0), function(1), function(2), function(3)};
}

float dot(const Vector& a, const Vector& b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; }

Vector bend(const Vector& v, const Vector& by) {
    const bool less = v[0] * by[0] >= by[1];
    return each([&](int i) { return v[i] * by[i] - (less ? v[i] : 0) + by[i]; });
}

struct Value {
    std::string text;
    Vector value;
};

class RandomProgram {
public:
    explicit RandomProgram(int seed) : random_(seed) {
        for (const char* name : {"a", "b", "c"})
            variables[name] = each([&](int) { return number(); });
        for (const char* name : {"x", "y", "z"}) {
            text += name + std::string("=a;");
            variables[name] = variables["a"];
        }
        for (int i = 0; i < 5; ++i) pick(4) == 0 ? branch() : assign(text, true);
    }

    std::string text;
    std::map<std::string, Vector> variables;

private:
    int pick(int count) { return int(random_() % unsigned(count)); }
    float number() { return float(pick(2001) - 1000) / 1000; }

    Value operand() {
        const std::string name = std::array{"a", "b", "c", "x", "y", "z"}[pick(6)];
        Value result{name, variables[name]};
        if (pick(3) == 0) {
            const int component = pick(4);
            result.text += std::string(".") + "xyzw"[component];
            result.value = each([&](int) { return variables[name][component]; });
        }
        if (pick(6) == 0) {
            result.text = "-" + result.text;
            for (float& each : result.value) each = -each;
        }
        return result;
    }

    Value factor(int depth) {
        if (depth == 0 || pick(3) == 0) return operand();
        const Value a = sum(depth - 1), b = sum(depth - 1);
        const Vector &v = a.value, &w = b.value;
        switch (pick(7)) {
        case 0: return {"abs(" + a.text + ")", each([&](int i) { return std::abs(v[i]); })};
        case 1:
            return {"max(" + a.text + "," + b.text + ")",
                    each([&](int i) { return std::max(v[i], w[i]); })};
        case 2:
            return {"tgt(" + a.text + "," + b.text + ")",
                    each([&](int i) { return v[i] - dot(v, w) * w[i]; })};
        case 3: return {"bend(" + a.text + "," + b.text + ")", bend(v, w)};
        default: return {"(" + a.text + ")", v};
        }
    }

    Value product(int depth) {
        const Value a = factor(depth);
        if (pick(2) == 0) return a;
        const Value b = factor(depth);
        const Vector &v = a.value, &w = b.value;
        switch (pick(4)) {
        case 0: return {a.text + "|" + b.text, each([&](int) { return dot(v, w); })};
        case 1:
            return {a.text + "^" + b.text,
                    {v[1] * w[2] - v[2] * w[1], v[2] * w[0] - v[0] * w[2],
                     v[0] * w[1] - v[1] * w[0], 0}};
        default: return {a.text + "*" + b.text, each([&](int i) { return v[i] * w[i]; })};
        }
    }

    Value sum(int depth) {
        Value total = product(depth);
        for (int terms = pick(3); terms > 0; --terms) {
            const Value term = product(depth);
            const bool minus = pick(2) == 0;
            total.text += (minus ? "-" : "+") + term.text;
            for (int i = 0; i < 4; ++i) total.value[i] += minus ? -term.value[i] : term.value[i];
        }
        return total;
    }

    // `runs` is false in a branch that is not taken.
    void assign(std::string& to, bool runs) {
        const std::string name = std::array{"x", "y", "z"}[pick(3)];
        const Value value = sum(1);
        std::string mask;
        for (int i = 0; i < 4; ++i)
            if (pick(2) == 0) mask += "xyzw"[i];
        to += name + (mask.empty() ? "" : "." + mask) + "=" + value.text + ";";
        for (int i = 0; i < 4 && runs; ++i)
            if (mask.empty() || mask.find("xyzw"[i]) != mask.npos)
                variables[name][i] = value.value[i];
    }

    void branch() {
        const Value a = operand(), b = operand();
        const bool greater = pick(2) == 0;
        const bool taken = greater ? a.value[0] >= b.value[0] : a.value[0] <= b.value[0];
        text += "if(" + a.text + (greater ? ">" : "<") + b.text + "){";
        for (int i = pick(3); i >= 0; --i) assignPlainly(taken);
        text += "}else{";
        for (int i = pick(3); i > 0; --i) assignPlainly(!taken);
        text += "}";
    }

    // Macros with an if cannot stand in a branch.
    void assignPlainly(bool runs) {
        std::string line;
        const auto before = variables;
        do {
            variables = before;
            line.clear();
            assign(line, runs);
        } while (line.find("bend") != line.npos);
        text += line;
    }

    std::mt19937 random_;
};

TEST(EffectPrograms, ComputeRandomPrograms) {
    int compiled = 0;
    for (int seed = 0; seed < 1000; ++seed) {
        RandomProgram random(seed);
        const std::string source =
            withSection("[POSITION]", random.text + "oPos=x;oDiffuse=y;oSpecular=z;", macros);
        if (!parseEffectSource(source, {})) continue; // too many registers
        ++compiled;
        VertexRun program(source);
        for (const char* name : {"a", "b", "c"}) program[name] = random.variables[name];
        program.run();
        for (const auto& [name, output] : {std::pair{"x", "oPos"}, {"y", "oD0"}, {"z", "oD1"}}) {
            const Vector expected = random.variables[name];
            for (int i = 0; i < 4; ++i)
                ASSERT_NEAR(program[output][i], expected[i],
                            0.002f * std::max(1.0f, std::abs(expected[i])))
                    << "seed " << seed << ", " << name << ", component " << i << "\n"
                    << random.text << "\n"
                    << instructions(source);
        }
    }
    EXPECT_GT(compiled, 700);
}

} // namespace
} // namespace korvane
