// Random programs, printed as scripts and also walked as the trees they are: slowly, one node
// after the other, each by the rule that the language gives for it. Both must print the same.
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <optional>
#include <random>

#include "run_script.h"
#include "script/arithmetic.h"

namespace korvane::test {
namespace {

struct Node {
    enum Kind { Int, Float, Variable, Element, Sum, Difference, Product, Minus, Call, Abs, Sqrt };
    Kind kind = Int;
    int number = 0; // an int literal, else the row of a variable, an array or a function
    float value = 0;
    std::string signs; // between the factors
    std::vector<Node> items;
};

struct Condition {
    char sign = '<'; // = ! < > [ ] compare the two sides, & | connect the two parts
    std::vector<Node> sides;
    std::vector<Condition> parts;
};

struct Statement {
    enum Kind {
        Assign,
        Add,
        Subtract,
        StepUp,
        StepDown,
        If,
        For,
        While,
        Switch,
        Leave,
        Again,
        Return,
        Call,
        Show
    };
    Kind kind = Show;
    int loop = 0; // the variable that counts the turns, which nothing else changes
    std::vector<Node> nodes;
    std::vector<Condition> condition;
    std::vector<std::vector<Statement>> bodies;
};

struct Variable {
    const char* name;
    bool isFloat, isLocal;
    float start;
};
constexpr Variable variables[] = {
    {"a", false, false, 3},  {"b", false, false, -7},   {"big", false, false, 16777213},
    {"x", true, false, 1.5}, {"y", true, false, -0.25}, {"n", false, true, 0},
    {"u", true, true, 0},    {"k", false, true, 5},     {"w", true, true, 0.5},
    {"i", false, true, 0},   {"j", false, true, 0},     {"l", false, true, 0}};
constexpr int firstLocal = 5, firstLoop = 9, variableCount = 12;
constexpr int elements = 5; // of the int array s and the float array t
constexpr int functionCount = 3;

struct Program {
    std::vector<std::vector<Statement>> functions; // the last one is LOOP
};

// --- making programs ---

class Maker {
public:
    explicit Maker(uint32_t seed) : random_(seed) {}

    Program make() {
        Program program;
        for (function_ = 0; function_ <= functionCount; function_++) {
            program.functions.push_back(block(function_ == functionCount ? 8 : 4, 2));
            if (function_ == functionCount) continue;
            Statement end; // the way out of the recursion stands first
            end.kind = Statement::If;
            end.condition = {{'<', {variable(firstLocal), literal(1)}, {}}};
            end.bodies.resize(1);
            end.bodies[0].push_back(simple(Statement::Return, {sum(0)}));
            program.functions.back().insert(program.functions.back().begin(), end);
            program.functions.back().push_back(simple(Statement::Return, {sum(2)}));
        }
        for (int row = 0; row < firstLocal; row++)
            program.functions.back().push_back(simple(Statement::Show, {variable(row)}));
        for (int k = 0; k < 2 * elements; k++)
            program.functions.back().push_back(
                simple(Statement::Show, {{Node::Element, k % 2, 0, {}, {literal(k / 2)}}}));
        return program;
    }

private:
    int pick(int count) { return int(random_() % uint32_t(count)); }

    static Node literal(int value) { return {Node::Int, value, float(value), {}, {}}; }
    static Node variable(int row) { return {Node::Variable, row, 0, {}, {}}; }
    static Statement simple(Statement::Kind kind, std::vector<Node> nodes) {
        return {kind, 0, std::move(nodes), {}, {}};
    }

    Node operand(int depth) {
        switch (pick(depth > 0 ? 14 : 8)) {
        case 0:
        case 1: return literal(pick(5) ? pick(9) : pick(1 << 30));
        case 2: {
            const int digits = pick(1000), decimals = 1 + pick(3);
            return {Node::Float, decimals, float(digits), {}, {}};
        }
        case 8: return {Node::Element, pick(2), 0, {}, {sum(depth - 1)}};
        case 9: return {Node::Minus, 0, 0, {}, {operand(depth - 1)}};
        case 10: return {pick(2) ? Node::Abs : Node::Sqrt, 0, 0, {}, {sum(depth - 1)}};
        case 11: return call(depth);
        case 12:
        case 13: return sum(depth - 1);
        default: return variable(pick(variableCount));
        }
    }

    // Functions call those before them, or themselves with a smaller n.
    Node call(int depth) {
        Node made{Node::Call, pick(std::min(function_ + 1, functionCount)), 0, {}, {}};
        if (made.number == function_)
            made.items = {{Node::Difference, 0, 0, {}, {variable(firstLocal), literal(1)}}};
        else
            made.items = {literal(pick(4))};
        made.items.push_back(sum(depth - 1));
        return made;
    }

    Node list(Node::Kind kind, int depth) {
        Node made{kind, 0, 0, {}, {}};
        const int count = pick(4) ? 1 : 2 + pick(2);
        for (int k = 0; k < count; k++) {
            made.items.push_back(kind == Node::Sum          ? list(Node::Difference, depth)
                                 : kind == Node::Difference ? list(Node::Product, depth)
                                                            : operand(depth));
            if (k > 0) made.signs += "*/%"[pick(3)];
        }
        return count == 1 ? made.items[0] : made;
    }
    Node sum(int depth) { return list(Node::Sum, std::max(depth, 0)); }

    Condition condition(int depth) {
        if (depth == 0 || pick(3)) return {"=!<>[]" [pick(6)], { sum(1), sum(1) }, {}};
        return {"&|" [pick(2)], {}, {condition(0), condition(depth - 1)}};
    }

    Node target() {
        if (!pick(3)) return {Node::Element, pick(2), 0, {}, {sum(1)}};
        const int row = pick(firstLoop);
        return variable(row == firstLocal ? 0 : row); // n counts the recursion
    }

    std::vector<Statement> block(int length, int depth) {
        std::vector<Statement> made;
        for (int k = pick(length) + 1; k > 0; k--) made.push_back(statement(depth));
        return made;
    }

    Statement statement(int depth) {
        if (depth > 0 && !pick(3)) return compound(depth);
        switch (pick(10)) {
        case 0: return simple(Statement::Add, {target(), sum(1)});
        case 1: return simple(Statement::Subtract, {target(), sum(2)});
        case 2: return simple(pick(2) ? Statement::StepUp : Statement::StepDown, {target()});
        case 3: return simple(Statement::Show, {sum(2)});
        case 4: return simple(Statement::Call, {call(1)});
        case 5:
            if (loops_ > 0) return simple(pick(2) ? Statement::Leave : Statement::Again, {});
            [[fallthrough]];
        default: return simple(Statement::Assign, {target(), sum(2)});
        }
    }

    Statement compound(int depth) {
        Statement made;
        made.kind =
            std::array{Statement::If, Statement::For, Statement::While, Statement::Switch}[pick(4)];
        const bool isLoop = made.kind == Statement::For || made.kind == Statement::While;
        if (isLoop && loops_ == 3) made.kind = Statement::If;
        made.loop = firstLoop + loops_;
        loops_ += isLoop;
        if (made.kind == Statement::For || made.kind == Statement::Switch)
            made.nodes = {{Node::Product, 0, 0, "%", {sum(1), literal(4)}}};
        if (made.kind == Statement::If || pick(2)) made.condition = {condition(2)};
        const int bodies = made.kind == Statement::Switch ? 3
                           : made.kind == Statement::If   ? 1 + pick(2)
                                                          : 1;
        for (int k = 0; k < bodies; k++) made.bodies.push_back(block(3, depth - 1));
        loops_ -= isLoop;
        return made;
    }

    std::mt19937 random_;
    int function_ = 0, loops_ = 0;
};

// --- printing them ---

std::string print(const Node& node);

// An operand between signs. A sum needs brackets there, as does a minus in front.
std::string printOperand(const Node& node, bool isFirst) {
    const bool isList = node.kind == Node::Sum || node.kind == Node::Difference ||
                        node.kind == Node::Product || (node.kind == Node::Minus && isFirst);
    return isList ? "(" + print(node) + ")" : print(node);
}

std::string print(const Node& node) {
    std::string text;
    switch (node.kind) {
    case Node::Int: return std::to_string(node.number);
    case Node::Float:
        text = std::to_string(int(node.value));
        text.insert(0, std::max(0, node.number + 1 - int(text.size())), '0');
        return text.insert(text.size() - node.number, ".");
    case Node::Variable: return variables[node.number].name;
    case Node::Element: return (node.number ? "t[" : "s[") + print(node.items[0]) + "]";
    case Node::Minus: return "-" + printOperand(node.items[0], true);
    case Node::Abs: return "abs(" + print(node.items[0]) + ")";
    case Node::Sqrt: return "sqrt(" + print(node.items[0]) + ")";
    case Node::Call:
        return "f" + std::to_string(node.number) + "(" + print(node.items[0]) + "," +
               print(node.items[1]) + ")";
    default: break;
    }
    for (size_t k = 0; k < node.items.size(); k++) {
        const Node& item = node.items[k];
        const bool isInner = (node.kind == Node::Sum && item.kind != Node::Sum) ||
                             (node.kind == Node::Difference && item.kind == Node::Product);
        if (k > 0)
            text += node.kind == Node::Sum          ? '+'
                    : node.kind == Node::Difference ? '-'
                                                    : node.signs[k - 1];
        if (!text.empty() && text.back() == '-' && item.kind == Node::Minus) text += ' ';
        text += isInner && item.kind != Node::Minus ? print(item) : printOperand(item, k == 0);
    }
    return text;
}

std::string print(const Condition& condition) {
    if (!condition.parts.empty())
        return print(condition.parts[0]) + (condition.sign == '&' ? " && " : " || ") +
               print(condition.parts[1]);
    const std::string sign = condition.sign == '='   ? "=="
                             : condition.sign == '!' ? "!="
                             : condition.sign == '[' ? "<="
                             : condition.sign == ']' ? ">="
                                                     : std::string(1, condition.sign);
    return print(condition.sides[0]) + sign + print(condition.sides[1]);
}

std::string print(const std::vector<Statement>& block);

std::string print(const Statement& s) {
    const auto node = [&](int k) { return print(s.nodes[k]); };
    const std::string loop = variables[s.loop].name;
    const std::string more = s.condition.empty() ? "" : " && " + print(s.condition[0]);
    std::string text;
    switch (s.kind) {
    case Statement::Assign: return node(0) + "=" + node(1) + ";\n";
    case Statement::Add: return node(0) + "+=" + node(1) + ";\n";
    case Statement::Subtract: return node(0) + "-=" + node(1) + ";\n";
    case Statement::StepUp: return node(0) + "++;\n";
    case Statement::StepDown: return node(0) + "--;\n";
    case Statement::Leave: return "break;\n";
    case Statement::Again: return "continue;\n";
    case Statement::Return: return "return " + node(0) + ";\n";
    case Statement::Call: return node(0) + ";\n";
    case Statement::Show: return "show(" + node(0) + ");\n";
    case Statement::If:
        text = "if (" + print(s.condition[0]) + ")\n" + print(s.bodies[0]);
        return s.bodies.size() < 2 ? text : text + "else\n" + print(s.bodies[1]);
    case Statement::For:
        return "for (" + loop + "=" + node(0) + ";" + loop + "<4" + more + ";" + loop + "++)\n" +
               print(s.bodies[0]);
    case Statement::While:
        return loop + "=0;\nwhile (" + loop + "<4" + more + ")\n{\n" + loop + "++;\n" +
               print(s.bodies[0]) + "}\n";
    case Statement::Switch:
        text = "switch (" + node(0) + ")\n{\n";
        for (size_t k = 0; k < s.bodies.size(); k++)
            text += "case " + std::to_string(k) + ":\n" + print(s.bodies[k]);
        return text + "}\n";
    }
    return text;
}

std::string print(const std::vector<Statement>& block) {
    std::string text = "{\n";
    for (const Statement& statement : block) text += print(statement);
    return text + "}\n";
}

std::string print(const Program& program) {
    std::string text = "int s[5]={1,2,3,4,5};\nfloat t[5]={0.5,1.5,2.5,3.5,4.5};\n", locals;
    for (int k = 0; k < variableCount; k++) {
        const Variable& v = variables[k];
        const bool isParam = k == firstLocal || k == firstLocal + 1;
        std::string number = std::to_string(v.start);
        if (!v.isFloat) number.resize(number.find('.'));
        (v.isLocal || isParam ? locals : text) +=
            (v.isFloat ? "float " : "int ") + std::string(v.name) + "=" + number + ";\n";
    }
    const std::string own = locals.substr(locals.find("int k"));
    for (int k = 0; k < functionCount; k++)
        text += "float f" + std::to_string(k) + "(int n,float u)\n{\n" + own +
                print(program.functions[k]).substr(2);
    text += "void LOOP()\n{\n" + locals + print(program.functions[functionCount]).substr(2);
    return text;
}

// --- walking them ---

struct TooLong {};

class Walker {
public:
    explicit Walker(const Program& program) : program_(program) {}

    std::string run() {
        call(functionCount, 0, 0, false);
        return printed_;
    }

private:
    struct Cell {
        int32_t i = 0;
        float f = 0;
    };
    using Frame = std::array<Cell, variableCount>;
    enum Way { On, Left, Again, Returned };

    static Cell start(int row) {
        return {variables[row].isFloat ? 0 : int32_t(variables[row].start), variables[row].start};
    }

    Cell call(int function, int32_t n, float u, bool wantsFloat) {
        count(20); // a shortened program may call itself for ever
        Frame frame;
        for (int k = firstLocal; k < variableCount; k++) frame[k] = start(k);
        frame[firstLocal].i = n;
        frame[firstLocal + 1].f = u;
        Frame* const caller = std::exchange(frame_, &frame);
        const bool callerWantsFloat = std::exchange(wantsFloat_, wantsFloat);
        result_ = {};
        run(program_.functions[function]);
        frame_ = caller;
        wantsFloat_ = callerWantsFloat;
        return std::exchange(result_, {});
    }

    Cell& cell(int row) { return (row < firstLocal ? globals_ : *frame_)[row]; }

    Cell called(const Node& node, bool exact, bool wantsFloat) {
        const int32_t n = intOf(node.items[0], exact);
        const float u = floatOf(node.items[1], exact);
        return call(node.number, n, u, wantsFloat);
    }

    // a-b+c is computed from the left, all other sums from the right. It shows when calls change
    // what the other side reads.
    static bool startsWithMinuses(const Node& sum, size_t from) {
        const Node::Kind kind = sum.items[from].kind;
        return kind == Node::Difference || (kind == Node::Minus && from > 0);
    }

    // `exact` is how a returned expression reads ints.
    int32_t intOf(const Node& node, bool exact, size_t from = 0) {
        const auto item = [&](size_t k) { return intOf(node.items[k], exact); };
        const auto rest = [&] {
            return from + 2 == node.items.size() ? item(from + 1) : intOf(node, exact, from + 1);
        };
        int32_t left, right;
        switch (node.kind) {
        case Node::Int: return exact ? node.number : throughFloat(node.number);
        case Node::Float: return truncatedToInt(floatOf(node, exact));
        case Node::Variable:
            if (variables[node.number].isFloat) return truncatedToInt(cell(node.number).f);
            return exact ? cell(node.number).i : throughFloat(cell(node.number).i);
        case Node::Element: {
            const uint32_t k = uint32_t(intOf(node.items[0], false));
            if (k >= elements) return 0;
            return node.number ? truncatedToInt(t_[k]) : s_[k];
        }
        case Node::Sum:
            if (startsWithMinuses(node, from)) {
                left = item(from);
                right = rest();
            } else {
                right = rest();
                left = item(from);
            }
            return wrappedSum(left, right);
        case Node::Difference:
            left = item(0);
            for (size_t k = 1; k < node.items.size(); k++) left = wrappedDifference(left, item(k));
            return left;
        case Node::Product:
            right = rest();
            left = item(from);
            if (node.signs[from] == '*') return wrappedProduct(left, right);
            if (node.signs[from] == '%') return remainder(left, right);
            return quotient(left, right, exact ? 99999999 : 999999);
        case Node::Minus: return wrappedDifference(0, item(0));
        case Node::Abs: left = item(0); return left < 0 ? wrappedDifference(0, left) : left;
        case Node::Sqrt: return truncatedToInt(std::sqrt(double(floatOf(node.items[0], exact))));
        default: return called(node, exact, false).i;
        }
    }

    float floatOf(const Node& node, bool exact, size_t from = 0) {
        const auto item = [&](size_t k) { return floatOf(node.items[k], exact); };
        const auto rest = [&] {
            return from + 2 == node.items.size() ? item(from + 1) : floatOf(node, exact, from + 1);
        };
        float left, right;
        switch (node.kind) {
        case Node::Int: return float(node.number);
        case Node::Float: return node.value / float(std::pow(10.0, node.number));
        case Node::Variable: {
            const Cell& variable = cell(node.number);
            return variables[node.number].isFloat ? variable.f : float(variable.i);
        }
        case Node::Element: {
            const uint32_t k = uint32_t(intOf(node.items[0], false));
            if (k >= elements) return 0;
            return node.number ? t_[k] : float(s_[k]);
        }
        case Node::Sum:
        case Node::Product:
            if (exact && node.kind == Node::Product && node.signs[from] == '%')
                return float(intOf(node, exact, from));
            if (node.kind == Node::Sum ? startsWithMinuses(node, from) : node.signs[from] == '/') {
                left = item(from);
                right = rest();
            } else {
                right = rest();
                left = item(from);
            }
            if (node.kind == Node::Sum) return left + right;
            if (node.signs[from] == '*') return left * right;
            if (node.signs[from] == '/') return left / right;
            return float(remainder(truncatedToInt(left), truncatedToInt(right)));
        case Node::Difference:
            left = item(0);
            for (size_t k = 1; k < node.items.size(); k++) left = left - item(k);
            return left;
        case Node::Minus: return 0 - item(0);
        case Node::Abs: return std::fabs(item(0));
        case Node::Sqrt: return float(std::sqrt(double(item(0))));
        default: return called(node, exact, true).f;
        }
    }

    bool holds(const Condition& condition) {
        if (condition.sign == '&') return holds(condition.parts[0]) && holds(condition.parts[1]);
        if (condition.sign == '|') return holds(condition.parts[0]) || holds(condition.parts[1]);
        const float left = floatOf(condition.sides[0], false);
        const float right = floatOf(condition.sides[1], false);
        switch (condition.sign) {
        case '=': return truncatedToInt(left) == truncatedToInt(right);
        case '!': return truncatedToInt(left) != truncatedToInt(right);
        case '<': return left < right;
        case '>': return left > right;
        case '[': return left <= right;
        default: return left >= right;
        }
    }

    // Counts ints exactly, everything else is added as floats.
    void change(const Node& target, char sign, float value, bool isStep = false) {
        int32_t* whole = &cell(target.number).i;
        float* real = variables[target.number].isFloat ? &cell(target.number).f : nullptr;
        if (target.kind == Node::Element) {
            const uint32_t k = uint32_t(intOf(target.items[0], false));
            if (k >= elements) return;
            whole = &s_[k];
            real = target.number ? &t_[k] : nullptr;
        }
        const float old = real ? *real : float(*whole);
        const float changed = sign == '=' ? value : sign == '+' ? old + value : old - value;
        if (real)
            *real = changed;
        else if (isStep)
            *whole = wrappedSum(*whole, sign == '+' ? 1 : -1);
        else
            *whole = truncatedToInt(changed);
    }

    void count(int steps = 1) {
        if ((steps_ += steps) > 20000) throw TooLong();
    }

    Way run(const std::vector<Statement>& block) {
        for (const Statement& statement : block)
            if (const Way way = run(statement); way != On) return way;
        return On;
    }

    Way run(const Statement& s) {
        count();
        const auto goesOn = [&] {
            count();
            return cell(s.loop).i < 4 && (s.condition.empty() || holds(s.condition[0]));
        };
        switch (s.kind) {
        case Statement::Assign: change(s.nodes[0], '=', floatOf(s.nodes[1], false)); break;
        case Statement::Add: change(s.nodes[0], '+', floatOf(s.nodes[1], false)); break;
        case Statement::Subtract: change(s.nodes[0], '-', floatOf(s.nodes[1], false)); break;
        case Statement::StepUp: change(s.nodes[0], '+', 1, true); break;
        case Statement::StepDown: change(s.nodes[0], '-', 1, true); break;
        case Statement::Leave: return Left;
        case Statement::Again: return Again;
        case Statement::Call: intOf(s.nodes[0], false); break;
        case Statement::Return:
            if (wantsFloat_)
                result_.f = floatOf(s.nodes[0], true);
            else
                result_.i = intOf(s.nodes[0], true);
            return Returned;
        case Statement::Show: {
            char number[32];
            std::snprintf(number, sizeof number, "%.9g\n", floatOf(s.nodes[0], false));
            printed_ += number;
            break;
        }
        case Statement::If:
            if (holds(s.condition[0])) return run(s.bodies[0]);
            return s.bodies.size() > 1 ? run(s.bodies[1]) : On;
        case Statement::For:
            for (cell(s.loop).i = intOf(s.nodes[0], false); goesOn(); cell(s.loop).i++) {
                const Way way = run(s.bodies[0]);
                if (way == Left) break;
                if (way == Returned) return way;
            }
            break;
        case Statement::While:
            cell(s.loop).i = 0;
            while (goesOn()) {
                cell(s.loop).i++;
                const Way way = run(s.bodies[0]);
                if (way == Left) break;
                if (way == Returned) return way;
            }
            break;
        case Statement::Switch: {
            const uint32_t value = uint32_t(intOf(s.nodes[0], false));
            for (size_t k = value; k < s.bodies.size(); k++) {
                const Way way = run(s.bodies[k]);
                if (way == Left) break;
                if (way != On) return way;
            }
        }
        }
        return On;
    }

    const Program& program_;
    Frame globals_{start(0), start(1), start(2), start(3), start(4)};
    std::array<int32_t, elements> s_{1, 2, 3, 4, 5};
    std::array<float, elements> t_{0.5, 1.5, 2.5, 3.5, 4.5};
    Frame* frame_ = nullptr;
    bool wantsFloat_ = false;
    Cell result_;
    std::string printed_;
    int steps_ = 0;
};

// The sign of what is no number means nothing.
std::string withoutSignOfNan(std::string text) {
    for (size_t at; (at = text.find("-nan")) != text.npos;) text.erase(at, 1);
    return text;
}

// What the program should print; nothing when it runs for too long.
std::optional<std::string> expectedFrom(const Program& program) {
    try {
        return withoutSignOfNan(Walker(program).run());
    } catch (const TooLong&) {
        return std::nullopt;
    }
}

// What it does print, up to the end of patience.
std::string printedBy(const Program& program) {
    scriptHost.mayContinue = [turns = 0]() mutable { return ++turns < 50; };
    std::string text = withoutSignOfNan(runProgram(print(program)));
    scriptHost = {};
    return text;
}

bool isWrong(const Program& program) {
    const auto expected = expectedFrom(program);
    return expected && printedBy(program) != *expected;
}

// Leaves out statements and operands for as long as the rest is still wrong.
void shorten(Program& program) {
    bool shorter = true;
    const auto tryWithout = [&](auto& list, size_t k) {
        auto before = list;
        list.erase(list.begin() + k);
        if (isWrong(program)) return shorter = true;
        list = std::move(before);
        return false;
    };
    const std::function<void(Node&)> shortenNode = [&](Node& node) {
        for (size_t k = 0; k < node.items.size(); k++) {
            Node before = node, part = node.items[k];
            node = part;
            if (isWrong(program)) {
                shorter = true;
                return;
            }
            node = before;
            shortenNode(node.items[k]);
        }
    };
    const std::function<void(std::vector<Statement>&)> shortenBlock = [&](auto& block) {
        for (size_t k = 0; k < block.size();) {
            if (tryWithout(block, k)) continue;
            Statement& statement = block[k++];
            for (auto& body : statement.bodies) shortenBlock(body);
            for (size_t n = statement.kind < Statement::StepUp; n < statement.nodes.size(); n++)
                if (statement.kind != Statement::Call) shortenNode(statement.nodes[n]);
        }
    };
    while (std::exchange(shorter, false))
        for (auto& function : program.functions) shortenBlock(function);
}

// SCRIPT_SEEDS=100000 in the environment tries more of them.
TEST(ScriptRandomPrograms, PrintWhatTheRulesSay) {
    const char* more = std::getenv("SCRIPT_SEEDS");
    const uint32_t seeds = more ? uint32_t(std::atoi(more)) : 1000;
    int wrong = 0;
    for (uint32_t seed = 0; seed < seeds && wrong < 3; seed++) {
        Program program = Maker(seed).make();
        if (!isWrong(program)) continue;
        wrong++;
        shorten(program);
        const std::string text = print(program);
        ADD_FAILURE() << "seed " << seed << "\n"
                      << text << "prints\n"
                      << runProgram(text) << "instead of\n"
                      << *expectedFrom(program);
    }
}

} // namespace
} // namespace korvane::test
