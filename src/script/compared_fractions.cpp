#include "script/compared_fractions.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_set>

namespace korvane {
namespace {

using Expression = ScriptNode;
using Kind = ScriptNode::Kind;

template <class Visit>
void visitStatements(const ScriptStatement& statement, const Visit& visit) {
    visit(statement);
    for (const ScriptStatement& part : statement.parts) visitStatements(part, visit);
}

template <class Visit>
void visitExpressions(const Expression& e, const Visit& visit) {
    visit(e);
    for (const auto* list : {&e.items, &e.subscript, &e.memberSubscript})
        for (const Expression& item : *list) visitExpressions(item, visit);
}

bool isFractionText(const std::string& number) {
    const size_t point = number.find('.');
    return point != number.npos && number.find_first_of("123456789", point) != number.npos;
}

// Many floats only ever hold whole numbers, such as a direction of -1, 0 or 1. Variables that share
// a name count as one.
class Fractions {
public:
    Fractions(const ScriptSyntax& syntax, const ScriptBindings& bindings) : bindings_(bindings) {
        for (const ScriptDeclaration& global : syntax.globals) declare(global);
        size_t known;
        do {
            known = names_.size() + floats_.size();
            for (const ScriptFunctionText& function : syntax.functions) {
                for (const ScriptDeclaration& param : function.params) declare(param);
                visitStatements(function.body, [this](const auto& part) { follow(part); });
            }
        } while (names_.size() + floats_.size() > known);
    }

    bool isVariable(const Expression& e) const {
        return e.kind == Kind::Name && e.member.empty() && names_.contains(e.text);
    }

private:
    void declare(const ScriptDeclaration& declaration) {
        if (declaration.type.kind != ScriptKind::Float) return;
        floats_.insert(declaration.name);
        const auto mayHold = [this](const Expression& e) { return mayHoldFraction(e); };
        if (std::ranges::any_of(declaration.value, mayHold) ||
            std::ranges::any_of(declaration.values, isFractionText))
            names_.insert(declaration.name);
    }

    void follow(const ScriptStatement& statement) {
        for (const ScriptDeclaration& local : statement.declarations) declare(local);
        if (statement.kind != ScriptStatement::Kind::TYPE_OPERATION) return;
        const Expression& target = statement.expressions[0];
        if (floats_.contains(target.text) &&
            (statement.sign == '/' || mayHoldFraction(statement.expressions[1])))
            names_.insert(target.text);
    }

    bool mayHoldFraction(const Expression& e) const {
        switch (e.kind) {
        case Kind::Float: return e.floatValue != std::trunc(e.floatValue);
        case Kind::Name:
            return isVariable(e) || std::ranges::any_of(bindings_.constants, [&](const auto& row) {
                       return row.isFloat && row.name == e.text;
                   });
        case Kind::Call: {
            const int row = bindings_.findFunction(std::string(e.text), e.items.size());
            return row >= 0 ? !bindings_.functions[row].intFunction
                            : e.text == "sin" || e.text == "cos" || e.text == "sqrt";
        }
        case Kind::Sum:
        case Kind::Difference:
        case Kind::Product:
            return e.signs.find('/') != e.signs.npos ||
                   std::ranges::any_of(
                       e.items, [this](const Expression& item) { return mayHoldFraction(item); });
        default: return false;
        }
    }

    const ScriptBindings& bindings_;
    std::unordered_set<std::string_view> floats_, names_;
};

} // namespace

void warnOfComparedFractions(const ScriptSyntax& syntax, const ScriptBindings& bindings,
                             ScriptMessages& messages) {
    const Fractions fractions(syntax, bindings);
    const auto check = [&](const Expression& e) {
        if (e.kind != Kind::Comparison || (e.signs[0] != '=' && e.signs[0] != '!')) return;
        if (fractions.isVariable(e.items[0]) || fractions.isVariable(e.items[1]))
            messages.warning(e.line, e.text,
                             "== and != compare whole parts, so 0.9 equals 0: use < or >");
    };
    for (const ScriptFunctionText& function : syntax.functions)
        visitStatements(function.body, [&](const ScriptStatement& statement) {
            for (const Expression& e : statement.expressions) visitExpressions(e, check);
        });
}

} // namespace korvane
