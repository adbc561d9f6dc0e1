// Random formulas with vectors and matrices. Each is computed while it is written, straight from
// the textbook, and the script must come to the same numbers.
#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <sstream>

#include "run_script.h"

namespace korvane::test {
namespace {

struct Value {
    char type = 's'; // a number, 'v' a vector or 'm' a matrix
    std::array<double, 16> n{};
};
struct Formula {
    std::string text;
    Value value;
};

Value compute(const Value& a, char sign, const Value& b) {
    Value result;
    if (sign == '/' && std::fabs(b.n[0]) < 0.01) return {'s', {NAN}}; // rounding would decide
    const std::string types{a.type, b.type};
    const auto each = [&](auto with) {
        result.type = 'v';
        for (int k = 0; k < 3; k++) result.n[k] = with(k);
        return result;
    };
    if (types == "ss") {
        const double x = a.n[0], y = b.n[0];
        result.n[0] = sign == '+' ? x + y : sign == '-' ? x - y : sign == '*' ? x * y : x / y;
        return result;
    }
    if (sign == '+') return each([&](int k) { return a.n[k] + b.n[k]; });
    if (sign == '-') return each([&](int k) { return a.n[k] - b.n[k]; });
    if (sign == '/') return each([&](int k) { return a.n[k] / b.n[0]; });
    if (sign == '^')
        return each([&](int k) {
            const int i = (k + 1) % 3, j = (k + 2) % 3;
            return a.n[i] * b.n[j] - a.n[j] * b.n[i];
        });
    if (sign == '|') {
        for (int k = 0; k < 3; k++) result.n[0] += a.n[k] * b.n[k];
        return result;
    }
    if (types == "sv") return each([&](int k) { return a.n[0] * b.n[k]; });
    if (types == "vs") return each([&](int k) { return a.n[k] * b.n[0]; });

    // A vector counts as (x, y, z, 1), a row on the left and a column on the right.
    const auto cell = [](const Value& value, int row, int column) {
        if (value.type == 'm') return value.n[4 * row + column];
        const int k = std::max(row, column);
        return k == 3 ? 1 : value.n[k];
    };
    result.type = types == "mm" ? 'm' : 'v';
    const int rows = a.type == 'm' ? 4 : 1, columns = b.type == 'm' ? 4 : 1;
    for (int r = 0; r < rows; r++)
        for (int c = 0; c < columns; c++)
            for (int k = 0; k < 4; k++) result.n[columns * r + c] += cell(a, r, k) * cell(b, k, c);
    return result;
}

class Maker {
public:
    explicit Maker(uint32_t seed) : random_(seed) {}

    std::string script =
        "v0.Init(1,0.5,-0.5); v1.Init(0,-1,0.25); p[0]=v0+v1; p[1]=v0^v1; p[2]=-v0; "
        "s0=0.5; s1=-1.5; m0.Translation(0.5,1,-1); m1.Scaling(0.5,1,-0.5);\n";
    std::vector<double> expected;

    void addStatement() {
        const char type = "ssvvvvm"[pick(7)];
        const int row = pick(type == 'v' ? 5 : 2);
        const Formula made = sum(type, 3);
        for (const double n : made.value.n)
            if (!(std::fabs(n) < 9)) return; // the numbers must stay comparable
        variable(type, row) = made.value;
        script += name(type, row) + "=" + made.text + ";\n";
        const int member = type == 's' ? 0 : pick(type == 'v' ? 3 : 16);
        const std::string members[] = {"", ".x", ".y", ".z"};
        script +=
            "show(" + name(type, row) +
            (type == 'm' ? ".a" + std::to_string(member / 4 + 1) + std::to_string(member % 4 + 1)
                         : members[type == 's' ? 0 : member + 1]) +
            ");\n";
        expected.push_back(made.value.n[member]);
    }

private:
    int pick(int count) { return int(random_() % uint32_t(count)); }

    Value& variable(char type, int row) {
        return type == 's' ? numbers_[row] : type == 'v' ? vectors_[row] : matrices_[row];
    }
    std::string name(char type, int row) {
        if (type == 'v' && row > 1)
            return pick(2) ? "p[" + std::to_string(row - 2) + "]"
                           : "p[one+" + std::to_string(row - 3) + "]";
        return type + std::to_string(row);
    }

    Formula operand(char type, int depth) {
        if (depth > 0 && !pick(3)) {
            const Formula inner = sum(type, depth - 1);
            return {"(" + inner.text + ")", inner.value};
        }
        if (type == 's' && !pick(4)) {
            const int row = pick(5), member = pick(3);
            return {name('v', row) + "." + "xyz" [member], {
                        's', { vectors_[row].n[member] }
                    }};
        }
        if (type == 's' && depth > 0 && !pick(4)) {
            const Formula inner = sum('v', depth - 1);
            return {"square(" + inner.text + ")", compute(inner.value, '|', inner.value)};
        }
        const int row = pick(type == 'v' ? 5 : 2);
        return {name(type, row), variable(type, row)};
    }

    // Products group to the right: what stands behind the sign is a product itself. But
    // beside vectors a division binds first.
    Formula product(char type, int depth) {
        if (depth == 0 || !pick(3)) return operand(type, depth);
        static const std::vector<std::string> rules[] = {
            {"s*s", "v|v"}, {"v*s", "s*v", "v/s", "v^v", "v*m", "m*v"}, {"m*m"}};
        const auto& fitting = rules[type == 's' ? 0 : type == 'v' ? 1 : 2];
        const std::string& rule = fitting[pick(int(fitting.size()))];
        const Formula right = rule[1] == '/' ? operand(rule[2], depth - 1)
                                             : product(rule[2], depth - 1),
                      left = operand(rule[0], depth - 1);
        return {left.text + rule[1] + right.text, compute(left.value, rule[1], right.value)};
    }

    Formula sum(char type, int depth) {
        Formula made = product(type, depth);
        if (type == 'm' || pick(3)) return made;
        const char sign = "+-"[pick(2)];
        const Formula right = product(type, depth);
        return {made.text + sign + right.text, compute(made.value, sign, right.value)};
    }

    std::mt19937 random_;
    std::array<Value, 2> numbers_{Value{'s', {0.5}}, Value{'s', {-1.5}}};
    std::array<Value, 5> vectors_{Value{'v', {1, 0.5, -0.5}}, Value{'v', {0, -1, 0.25}},
                                  Value{'v', {1, -0.5, -0.25}}, Value{'v', {-0.375, -0.25, -1}},
                                  Value{'v', {-1, -0.5, 0.5}}};
    std::array<Value, 2> matrices_{
        Value{'m', {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0.5, 1, -1, 1}},
        Value{'m', {0.5, 0, 0, 0, 0, 1, 0, 0, 0, 0, -0.5, 0, 0, 0, 0, 1}}};
};

TEST(ScriptRandomVectors, ComeOutAsInTheTextbook) {
    for (uint32_t seed = 0; seed < 500; seed++) {
        Maker maker(seed);
        for (int k = 0; k < 20; k++) maker.addStatement();
        std::istringstream printed(run(maker.script,
                                       "vector v0,v1,p[3]; matrix m0,m1; float s0,s1; int one=1;\n"
                                       "float square(vector v) { return v|v; }\n"));
        for (size_t k = 0; k < maker.expected.size(); k++) {
            double value = NAN;
            printed >> value;
            ASSERT_NEAR(value, maker.expected[k], 0.01)
                << "seed " << seed << ", number " << k << " of\n"
                << maker.script << printed.str();
        }
    }
}

} // namespace
} // namespace korvane::test
