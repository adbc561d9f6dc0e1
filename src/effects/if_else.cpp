#include "effects/if_else.h"

#include <algorithm>

namespace korvane {
namespace {

struct IfElseVariable {
    std::string name;
    const EffectStatement* thenAssignment = nullptr;
    const EffectStatement* elseAssignment = nullptr;
};

// What a variable was before. With several components, its name alone has them in their places.
std::string itself(const std::string& target) {
    const size_t dot = target.find('.');
    return dot == target.npos || dot + 2 == target.size() ? target : target.substr(0, dot);
}

// One number, the same wherever it is read.
bool isScalar(std::string_view operand) {
    return operand.starts_with("SCALAR_") ||
           (operand.size() > 2 && operand[operand.size() - 2] == '.' &&
            operand.find_first_of("+-*/|(^") == operand.npos);
}

std::string select(const std::string& thenValue, const std::string& elseValue) {
    return "(" + thenValue + ")*ifelse.x+(" + elseValue + ")*ifelse.y";
}

// One selection for each variable does only when no value is read that the other branch, or a later
// assignment, has changed: each variable is assigned once, and in the same order in both.
std::optional<std::vector<IfElseVariable>>
mergeBranches(const std::vector<EffectStatement>& thenBlock,
              const std::vector<EffectStatement>& elseBlock) {
    std::vector<IfElseVariable> variables;
    const auto find = [&](const std::string& name) {
        return std::find_if(variables.begin(), variables.end(),
                            [&](const IfElseVariable& each) { return each.name == name; });
    };
    for (const EffectStatement& each : thenBlock) {
        if (each.target.empty()) continue;
        if (find(each.target) != variables.end()) return std::nullopt;
        variables.push_back({each.target, &each, nullptr});
    }
    ptrdiff_t last = -1;
    for (const EffectStatement& each : elseBlock) {
        if (each.target.empty()) continue;
        auto variable = find(each.target);
        if (variable == variables.end())
            variable = variables.insert(variable, {each.target, nullptr, nullptr});
        if (variable - variables.begin() <= last) return std::nullopt;
        last = variable - variables.begin();
        variable->elseAssignment = &each;
    }
    return variables;
}

} // namespace

Result<std::vector<EffectStatement>> compileIfElse(size_t place, std::string_view condition,
                                                   const std::vector<EffectStatement>& thenBlock,
                                                   const std::vector<EffectStatement>& elseBlock) {
    size_t sign = condition.find('>');
    const bool greater = sign != condition.npos;
    if (!greater) sign = condition.find('<');
    if (sign == condition.npos) return refused("a condition compares with '>' or '<'");
    std::string a(condition.substr(0, sign)), b(condition.substr(sign + 1));
    if (b.starts_with('=')) b.erase(0, 1); // equal values take the first branch in any case
    if (!greater) std::swap(a, b);

    // Of vectors, the first components decide for both branches.
    const std::string otherwise =
        isScalar(a) && isScalar(b) ? "slt(" + a + "," + b + ")" : "SCALAR_ONE-ifelse.x";
    std::vector<EffectStatement> result = {{place, "ifelse.x", "sge(" + a + "," + b + ")", true},
                                           {place, "ifelse.y", otherwise, true}};
    if (const auto variables = mergeBranches(thenBlock, elseBlock)) {
        for (const IfElseVariable& each : *variables) {
            const auto value = [&](const EffectStatement* assignment) {
                return assignment ? assignment->expression : itself(each.name);
            };
            const EffectStatement* first =
                each.thenAssignment ? each.thenAssignment : each.elseAssignment;
            result.push_back({first->place, each.name,
                              select(value(each.thenAssignment), value(each.elseAssignment)),
                              true});
        }
        return result;
    }
    for (const EffectStatement& each : thenBlock)
        if (!each.target.empty())
            result.push_back(
                {each.place, each.target, select(each.expression, itself(each.target)), true});
    for (const EffectStatement& each : elseBlock)
        if (!each.target.empty())
            result.push_back(
                {each.place, each.target, select(itself(each.target), each.expression), true});
    return result;
}

} // namespace korvane
