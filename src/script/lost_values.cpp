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

// Follows a function from its first line to its last. A value is missed where its variable is used
// before it is set again.
class LostValues {
public:
    LostValues(const ScriptFunctionText& function, ScriptMessages& messages) : messages_(messages) {
        visitStatements(function.body, [this](const Statement& part) {
            if (part.kind == Kind::TYPE_OPERATION || part.kind == Kind::Step)
                changed_.insert(part.expressions[0].text);
        });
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
        if (statement.kind == Kind::Block || statement.kind == Kind::DoWhile) {
            for (const Statement& part : statement.parts) follow(part, isInLoop || isLoop);
            return;
        }

        // What only some of the ways set may still be missed behind them.
        std::unordered_map<std::string_view, size_t> ways;
        const size_t before = set_.size();
        for (size_t i = statement.kind == Kind::TYPE_FOR; i < statement.parts.size(); ++i) {
            follow(statement.parts[i], isInLoop || isLoop);
            for (; set_.size() > before; set_.pop_back()) {
                ++ways[set_.back().first];
                lost_.insert(set_.back());
            }
        }
        const bool hasElse = statement.kind == Kind::TYPE_CONDITION &&
                             statement.parts.size() > statement.expressions.size();
        for (const auto& [name, count] : ways)
            if (hasElse && count == statement.parts.size()) set(name);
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
    std::unordered_set<std::string_view> changed_;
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
