#include "script/compared_fractions.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <unordered_map>

namespace korvane {
namespace {

using Expression = ScriptNode;
using Kind = ScriptNode::Kind;

bool isFractionText(const std::string& number) {
    const size_t point = number.find('.');
    return point != number.npos && number.find_first_of("123456789", point) != number.npos;
}

bool isFractionNumber(const Expression& e) {
    return e.kind == Kind::Float && e.floatValue != std::trunc(e.floatValue);
}

// Many floats only ever hold whole numbers, such as a direction of -1, 0 or 1.
class Fractions {
public:
    Fractions(const ScriptSyntax& syntax, const ScriptBindings& bindings) : bindings_(bindings) {
        for (const ScriptDeclaration& global : syntax.globals) declare(globals_, global);
        for (const ScriptFunctionText& function : syntax.functions) {
            Variables& own = own_[&function];
            visitStatements(function.body, [&](const ScriptStatement& part) {
                for (const ScriptDeclaration& local : part.declarations) declare(own, local);
            });
            for (const ScriptDeclaration& param : function.params) declare(own, param);
        }
        for (const ScriptDeclaration& global : syntax.globals) start(global);
        for (const ScriptFunctionText& function : syntax.functions) {
            enter(function);
            visitStatements(function.body, [this](const auto& part) { follow(part); });
        }
        while (!spreading_.empty()) {
            const Variable& from = *spreading_.back();
            spreading_.pop_back();
            for (Variable* to : from.givenTo) giveFraction(*to);
        }
    }

    // Names mean what they mean in this function from here on.
    void enter(const ScriptFunctionText& function) { names_ = &own_.at(&function); }

    // A variable that may hold one, or a number like 0.5.
    bool isFraction(const Expression& e) {
        if (isFractionNumber(e)) return true;
        const Variable* variable =
            e.kind == Kind::Name && e.member.empty() ? find(e.text) : nullptr;
        return variable && variable->holdsFraction;
    }

private:
    struct Variable {
        bool isFloat = false, holdsFraction = false;
        std::vector<Variable*> givenTo{};
    };
    using Variables = std::unordered_map<std::string_view, Variable>;

    // Of several with one name, the first is meant.
    static void declare(Variables& variables, const ScriptDeclaration& declaration) {
        variables.try_emplace(declaration.name,
                              Variable{declaration.type.kind == ScriptKind::Float});
    }

    Variable* find(std::string_view name) {
        for (Variables* variables : {names_, &globals_})
            if (const auto found = variables->find(name); found != variables->end())
                return &found->second;
        return nullptr;
    }

    void giveFraction(Variable& variable) {
        if (!variable.isFloat || variable.holdsFraction) return;
        variable.holdsFraction = true;
        spreading_.push_back(&variable);
    }

    void start(const ScriptDeclaration& declaration) {
        Variable* variable = find(declaration.name);
        if (!variable) return;
        for (const Expression& value : declaration.value) give(value, *variable);
        if (std::ranges::any_of(declaration.values, isFractionText)) giveFraction(*variable);
    }

    void follow(const ScriptStatement& statement) {
        for (const ScriptDeclaration& local : statement.declarations) start(local);
        if (statement.kind != ScriptStatement::Kind::TYPE_OPERATION) return;
        Variable* target = find(statement.expressions[0].text);
        if (!target) return;
        if (statement.sign == '/') giveFraction(*target);
        give(statement.expressions[1], *target);
    }

    void give(const Expression& e, Variable& to) {
        switch (e.kind) {
        case Kind::Float:
            if (isFractionNumber(e)) giveFraction(to);
            break;
        case Kind::Name: {
            const int row = bindings_.findScriptConstantIndex(std::string(e.text));
            Variable* from = row < 0 && e.member.empty() ? find(e.text) : nullptr;
            if (row >= 0 && bindings_.constants[row].isFloat) giveFraction(to);
            if (from) from->givenTo.push_back(&to);
            break;
        }
        case Kind::Call: {
            const int row = bindings_.findFunction(std::string(e.text), e.items.size());
            if (row >= 0 ? !bindings_.functions[row].intFunction
                         : e.text == "sin" || e.text == "cos" || e.text == "sqrt")
                giveFraction(to);
            break;
        }
        case Kind::Sum:
        case Kind::Difference:
        case Kind::Product:
            if (e.signs.find('/') != e.signs.npos) giveFraction(to);
            for (const Expression& item : e.items) give(item, to);
            break;
        default: break;
        }
    }

    const ScriptBindings& bindings_;
    Variables globals_;
    std::unordered_map<const ScriptFunctionText*, Variables> own_; // locals and parameters
    Variables* names_ = &globals_;                                 // of the function that is read
    std::vector<Variable*> spreading_; // hold fractions, and have yet to hand them on
};

} // namespace

void warnOfComparedFractions(const ScriptSyntax& syntax, const ScriptBindings& bindings,
                             ScriptMessages& messages) {
    Fractions fractions(syntax, bindings);
    const auto check = [&](const Expression& e) {
        if (e.kind != Kind::Comparison || (e.signs[0] != '=' && e.signs[0] != '!')) return;
        if (fractions.isFraction(e.items[0]) || fractions.isFraction(e.items[1]))
            messages.warning(e.line, e.text,
                             "== and != compare whole parts, so 0.9 equals 0: use < or >");
    };
    for (const ScriptFunctionText& function : syntax.functions) {
        fractions.enter(function);
        visitStatements(function.body, [&](const ScriptStatement& statement) {
            for (const Expression& e : statement.expressions) visitExpressions(e, check);
        });
    }
}

} // namespace korvane
