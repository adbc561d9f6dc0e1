#include "script/lost_values.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

namespace korvane {
namespace {

using Statement = ScriptStatement;
using Kind = ScriptStatement::Kind;

constexpr const char* declaredTwice =
    "is declared twice in this function: only the first one counts";
constexpr const char* setOnce = "is set once in a call, not in each turn of the loop";

// Whether the way through a statement ends there, so that what follows has not seen its changes.
bool leaves(const Statement& statement) {
    switch (statement.kind) {
    case Kind::TYPE_RETOUR:
    case Kind::TYPE_BREAK:
    case Kind::Continue: return true;
    case Kind::Block: return !statement.parts.empty() && leaves(statement.parts.back());
    default: return false;
    }
}

bool endsWith(const Statement& block, Kind last) {
    return block.kind == Kind::Block && !block.parts.empty() && block.parts.back().kind == last;
}

// Follows a function from its first line to its last. A value is missed where its variable is used
// before it is set again.
class LostValues {
public:
    LostValues(const ScriptFunctionText& function, ScriptMessages& messages) : messages_(messages) {
        follow(function.body, false);
    }

private:
    void follow(const Statement& statement, bool isInLoop) {
        const std::vector<ScriptNode>& values = statement.expressions;
        if (statement.kind == Kind::TYPE_FOR) {
            for (const ScriptDeclaration& local : statement.parts[0].declarations) {
                first_.try_emplace(local.name, &local);
                set(local.name); // a loop sets its variable
            }
            for (const Statement& start : statement.parts[0].parts) follow(start, isInLoop);
        }
        if (statement.kind == Kind::TYPE_OPERATION || statement.kind == Kind::Step)
            change(values[0].text);
        if (statement.kind == Kind::TYPE_OPERATION && statement.sign == '=' &&
            values[0].subscript.empty() && values[0].member.empty()) {
            use(values[1]);
            set(values[0].text);
            return;
        }
        for (const ScriptNode& value : values) use(value);
        for (const ScriptDeclaration& local : statement.declarations) declare(local, isInLoop);
        const bool isLoop = statement.kind == Kind::TYPE_FOR ||
                            statement.kind == Kind::TYPE_WHILE || statement.kind == Kind::DoWhile;
        if (isLoop) changeAllOf(statement, true); // its next turn finds them
        if (statement.kind == Kind::Block || statement.kind == Kind::DoWhile)
            followInTurn(statement.parts, isInLoop || isLoop);
        else
            followWays(statement, isInLoop || isLoop);
        if (isLoop || statement.kind == Kind::TYPE_SWITCH) changeAllOf(statement, false);
    }

    void followInTurn(const std::vector<Statement>& parts, bool isInLoop) {
        const size_t changesBefore = changes_.size();
        for (size_t i = 0; i < parts.size(); ++i) {
            const bool isCase = parts[i].kind == Kind::TYPE_CASE || parts[i].kind == Kind::Default;
            if (isCase && i > 0 && leaves(parts[i - 1])) takeChangesBack(changesBefore);
            follow(parts[i], isInLoop);
        }
    }

    // What only some of the ways set may still be missed behind them.
    void followWays(const Statement& statement, bool isInLoop) {
        std::unordered_map<std::string_view, size_t> ways;
        std::vector<std::string_view> changedBehind;
        size_t waysOn = 0;
        const size_t before = set_.size(), changesBefore = changes_.size();
        for (size_t i = statement.kind == Kind::TYPE_FOR; i < statement.parts.size(); ++i) {
            const Statement& part = statement.parts[i];
            follow(part, isInLoop);
            const bool goesOn = !leaves(part);
            waysOn += goesOn;
            for (; set_.size() > before; set_.pop_back()) {
                ways[set_.back().first] += goesOn;
                lost_.insert(set_.back());
            }
            if (goesOn)
                changedBehind.insert(changedBehind.end(), changes_.begin() + changesBefore,
                                     changes_.end());
            takeChangesBack(changesBefore);
        }
        for (const std::string_view name : changedBehind) change(name);
        const bool hasElse = statement.kind == Kind::TYPE_CONDITION &&
                             statement.parts.size() > statement.expressions.size();
        for (const auto& [name, count] : ways)
            if (hasElse && count == waysOn) set(name);
    }

    void change(std::string_view name) {
        if (changed_.insert(name).second) changes_.push_back(name);
    }

    void takeChangesBack(size_t count) {
        for (; changes_.size() > count; changes_.pop_back()) changed_.erase(changes_.back());
    }

    // But for ways that end in a return or, for the next turn of a loop, in its break.
    void changeAllOf(const Statement& statement, bool forNextTurn) {
        if (statement.kind == Kind::TYPE_OPERATION || statement.kind == Kind::Step)
            change(statement.expressions[0].text);
        for (const Statement& part : statement.parts) {
            const bool isOneWay = statement.kind != Kind::TYPE_SWITCH;
            if (isOneWay && endsWith(part, Kind::TYPE_RETOUR)) continue;
            if (isOneWay && forNextTurn && endsWith(part, Kind::TYPE_BREAK)) continue;
            const bool hasOwnBreaks = part.kind == Kind::TYPE_FOR || part.kind == Kind::DoWhile ||
                                      part.kind == Kind::TYPE_WHILE ||
                                      part.kind == Kind::TYPE_SWITCH;
            changeAllOf(part, forNextTurn && !hasOwnBreaks);
        }
    }

    void set(std::string_view name) {
        const auto found = lost_.find(name);
        if (found == lost_.end()) return;
        set_.push_back(*found);
        lost_.erase(found);
    }

    void use(const ScriptNode& value) {
        visitExpressions(value, [this](const ScriptNode& item) {
            const auto found =
                item.kind == ScriptNode::Kind::Name ? lost_.find(item.text) : lost_.end();
            if (found == lost_.end()) return;
            const auto& [declaration, message] = found->second;
            messages_.warning(declaration->line, declaration->name, message);
            lost_.erase(found);
        });
    }

    void declare(const ScriptDeclaration& local, bool isInLoop) {
        for (const ScriptNode& value : local.value) use(value);
        const auto [entry, isFirst] = first_.try_emplace(local.name, &local);
        const ScriptDeclaration& first = *entry->second;
        const bool isOfOtherType = first.type.kind != local.type.kind ||
                                   first.type.structName != local.type.structName ||
                                   first.isArray != local.isArray || first.count < local.count;
        const bool isOther = first.values != local.values || first.text != local.text;
        const bool isChanged = changed_.contains(local.name);
        lost_.erase(local.name);
        if (!isFirst && isOfOtherType)
            messages_.warning(local.line, local.name, declaredTwice);
        else if (!local.value.empty() || (local.values.empty() && local.text.empty()))
            return; // set where it stands, or not at all
        else if (isFirst ? isInLoop && isChanged : isOther || isChanged)
            lost_[local.name] = {&local, isFirst ? setOnce : declaredTwice};
    }

    struct Lost {
        const ScriptDeclaration* declaration;
        const char* message;
    };

    ScriptMessages& messages_;
    std::unordered_set<std::string_view> changed_; // on the way that is followed
    std::vector<std::string_view> changes_;        // the same in order
    std::unordered_map<std::string_view, const ScriptDeclaration*> first_;
    std::unordered_map<std::string_view, Lost> lost_; // values that nobody has missed yet
    std::vector<std::pair<std::string_view, Lost>>
        set_; // no longer lost on the way that is followed
};

} // namespace

void warnOfLostValues(const ScriptSyntax& syntax, ScriptMessages& messages) {
    for (const ScriptFunctionText& function : syntax.functions) LostValues(function, messages);
}

} // namespace korvane
