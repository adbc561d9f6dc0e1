// Runs vertex programs line by line: a second opinion on what the 3D device makes of them, and a
// judge of programs where there is no device.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>

#include "platform/plain_text.h"

namespace korvane {

class VertexInterpreter {
public:
    using Vector = std::array<float, 4>;

    // "v0", "c12", "r3", "oPos"; those that nobody set are 0.
    std::map<std::string, Vector> registers;

    // Operands must be written without blanks.
    void run(const std::string& program) {
        std::istringstream lines(program);
        for (std::string line; std::getline(lines, line);) {
            std::replace(line.begin(), line.end(), ',', ' ');
            std::istringstream words(line);
            std::string name, target, a, b, c;
            words >> name >> target >> a >> b >> c;
            if (name.empty() || name == "vs.1.1" || name.starts_with("dcl_")) continue;
            if (name == "m4x4" || name == "m3x3")
                multiply(name == "m4x4" ? 4 : 3, target, read(a), b);
            else
                write(target, operate(name, read(a), read(b), read(c)));
        }
    }

private:
    template <class Function>
    static Vector each(Function function) {
        return {function(0), function(1), function(2), function(3)};
    }
    static Vector all(float value) { return {value, value, value, value}; }

    static float dot(const Vector& a, const Vector& b, int components) {
        float sum = 0;
        for (int i = 0; i < components; ++i) sum += a[i] * b[i];
        return sum;
    }

    static Vector operate(const std::string& name, const Vector& a, const Vector& b,
                          const Vector& c) {
        const float w = a[3], large = 1e18f;
        if (name == "mov") return a;
        if (name == "add") return each([&](int i) { return a[i] + b[i]; });
        if (name == "sub") return each([&](int i) { return a[i] - b[i]; });
        if (name == "mul") return each([&](int i) { return a[i] * b[i]; });
        if (name == "mad") return each([&](int i) { return a[i] * b[i] + c[i]; });
        if (name == "min") return each([&](int i) { return std::min(a[i], b[i]); });
        if (name == "max") return each([&](int i) { return std::max(a[i], b[i]); });
        if (name == "sge") return each([&](int i) { return a[i] >= b[i] ? 1.0f : 0.0f; });
        if (name == "slt") return each([&](int i) { return a[i] < b[i] ? 1.0f : 0.0f; });
        if (name == "dp3") return all(dot(a, b, 3));
        if (name == "dp4") return all(dot(a, b, 4));
        if (name == "rcp") return all(w == 0 ? large : 1 / w);
        if (name == "rsq") return all(w == 0 ? large : 1 / std::sqrt(std::abs(w)));
        if (name == "exp") return all(std::exp2(w));
        if (name == "log") return all(w == 0 ? -large : std::log2(std::abs(w)));
        if (name == "expp") return {std::exp2(std::floor(w)), w - std::floor(w), std::exp2(w), 1};
        if (name == "lit")
            return {1, std::max(a[0], 0.0f),
                    a[0] > 0 && a[1] > 0 ? std::pow(a[1], std::clamp(w, -128.0f, 128.0f)) : 0, 1};
        throw std::invalid_argument(name);
    }

    // "-c[4+a0.x].yz": the sign, the name of the register, the letters.
    Vector read(std::string text, int row = 0) {
        if (text.empty()) return {};
        const bool negative = text[0] == '-';
        if (negative) text.erase(0, 1);
        std::string letters;
        const size_t bracket = text.find('['), end = text.find(']');
        const size_t dot = text.find('.', end == text.npos ? 0 : end);
        if (dot != text.npos) letters = text.substr(dot + 1);
        int number = 0;
        if (bracket != text.npos) {
            number = std::atoi(&text[bracket + 1]) + int(registers["a0"][0]);
            text = numbered("c", number + row);
        } else {
            text = text.substr(0, dot);
            if (row > 0) text = numbered("c", std::stoi(text.substr(1)) + row);
        }
        const Vector value = registers[text];
        if (letters.empty()) letters = "xyzw";
        letters.resize(4, letters.back());
        return each([&](int i) {
            const float component = value[std::string("xyzw").find(letters[i])];
            return negative ? -component : component;
        });
    }

    void write(const std::string& target, const Vector& value) {
        const size_t dot = target.find('.');
        Vector& to = registers[target.substr(0, dot)];
        for (const char letter : dot == target.npos ? "xyzw" : target.substr(dot + 1)) {
            const size_t i = std::string("xyzw").find(letter);
            to[i] = target == "a0.x" ? std::floor(value[i]) : value[i];
        }
    }

    void multiply(int rows, const std::string& target, const Vector& a, const std::string& matrix) {
        Vector product{};
        for (int row = 0; row < rows; ++row) product[row] = dot(a, read(matrix, row), rows);
        write(rows == 3 && target.find('.') == target.npos ? target + ".xyz" : target, product);
    }
};

} // namespace korvane
