#include "script/statement_writer.h"

#include "core/text_scanners.h"

namespace korvane {
namespace {

using Expression = ScriptNode;
using Statement = ScriptStatement;
using Kind = ScriptStatement::Kind;

Expression nameOf(const ScriptDeclaration& declaration) {
    Expression name;
    name.kind = Expression::Kind::Name;
    name.line = declaration.line;
    name.text = name.written = declaration.name;
    return name;
}

Expression numberOf(int32_t value) {
    Expression number;
    number.intValue = value;
    number.floatValue = static_cast<float>(value);
    return number;
}

// The statements of a block, with those of inner blocks in their place.
void flatten(const Statement& block, std::vector<const Statement*>& statements) {
    for (const Statement& part : block.parts) {
        if (part.kind == Kind::Block)
            flatten(part, statements);
        else
            statements.push_back(&part);
    }
}

} // namespace

void ScriptStatementWriter::write(const Statement& statement) {
    code_.setLine(statement.line);
    const std::vector<Expression>& values = statement.expressions;
    switch (statement.kind) {
    case Kind::Block:
        for (const Statement& part : statement.parts) write(part);
        break;
    case Kind::Declare:
        for (const ScriptDeclaration& local : statement.declarations) writeInitialValues(local);
        break;
    case Kind::TYPE_OPERATION: expressions_.assign(values[0], statement.sign, values[1]); break;
    case Kind::Step: expressions_.step(values[0], statement.sign); break;
    case Kind::TYPE_ACTION: expressions_.callStatement(values[0]); break;
    case Kind::TYPE_CONDITION: writeIf(statement); break;
    case Kind::TYPE_WHILE:
    case Kind::DoWhile:
    case Kind::TYPE_FOR: writeLoop(statement); break;
    case Kind::TYPE_SWITCH: writeSwitch(statement); break;
    case Kind::TYPE_CASE:
    case Kind::Default:
        messages_.reportScriptMessage(statement.line, "case", "syntax error...");
        break;
    case Kind::TYPE_BREAK:
        if (breakTo_) code_.jump(ScriptOp::Jump, *breakTo_);
        break;
    case Kind::Continue:
        if (continueAt_) code_.jump(ScriptOp::Jump, *continueAt_);
        break;
    case Kind::TYPE_RETOUR:
        if (values.empty())
            code_.emit(ScriptOp::ReturnInt, code_.intLiteral(0));
        else
            expressions_.returnValue(values[0]);
        break;
    }
}

// Those that have to be computed. Plain numbers are set once, when the function starts.
void ScriptStatementWriter::writeInitialValues(const ScriptDeclaration& local) {
    names_.warnOfOtherNumber(local);
    if (!local.value.empty()) expressions_.assign(nameOf(local), '=', local.value[0]);
    constexpr std::string_view vectorMembers = "xyz";
    const bool isVector = local.type.structName == "vector" && !local.isArray;
    for (const auto& [index, value] : local.elements) {
        Expression target = nameOf(local);
        if (isVector && index < vectorMembers.size())
            target.member = vectorMembers.substr(index, 1);
        else if (local.type.kind != ScriptKind::Struct && index < local.count)
            target.subscript.push_back(numberOf(static_cast<int32_t>(index)));
        else
            continue;
        expressions_.assign(target, '=', value);
    }
}

void ScriptStatementWriter::writeIf(const Statement& statement) {
    Label end;
    for (size_t i = 0; i < statement.expressions.size(); ++i) {
        Label next;
        expressions_.jumpIf(statement.expressions[i], false, next);
        write(statement.parts[i]);
        if (i + 1 < statement.parts.size()) code_.jump(ScriptOp::Jump, end);
        code_.bind(next);
    }
    if (statement.parts.size() > statement.expressions.size()) write(statement.parts.back());
    code_.bind(end);
}

// The condition is tested before the first turn and then at the end of each.
void ScriptStatementWriter::writeLoop(const Statement& statement) {
    const bool isFor = statement.kind == Kind::TYPE_FOR;
    const Expression* condition =
        statement.expressions.empty() ? nullptr : &statement.expressions[0];
    if (isFor) writeStart(statement.parts[0]);
    Label body, step, end;
    if (condition && statement.kind != Kind::DoWhile) expressions_.jumpIf(*condition, false, end);
    code_.bind(body);
    {
        const Inside inside(*this, &end, &step);
        write(statement.parts.back());
    }
    code_.bind(step);
    code_.setLine(statement.line);
    if (isFor) write(statement.parts[1]);
    if (condition)
        expressions_.jumpIf(*condition, true, body);
    else
        code_.jump(ScriptOp::Jump, body);
    code_.bind(end);
}

// A loop variable starts with an int.
void ScriptStatementWriter::writeStart(const Statement& start) {
    for (const ScriptDeclaration& local : start.declarations) {
        const Expression number =
            numberOf(local.values.empty() ? 0 : scanInt(local.values[0]).value_or(0));
        const Expression& value = local.value.empty() ? number : local.value[0];
        expressions_.assign(nameOf(local), '=', value, readInts);
    }
    for (const Statement& part : start.parts) {
        if (part.kind == Kind::TYPE_OPERATION && part.sign == '=')
            expressions_.assign(part.expressions[0], '=', part.expressions[1], readInts);
        else
            write(part);
    }
}

void ScriptStatementWriter::writeSwitch(const Statement& statement) {
    std::vector<const Statement*> parts;
    flatten(statement.parts[0], parts);
    const uint32_t base = code_.usedFrame();
    const uint32_t value = expressions_.heldInt(statement.expressions[0]);
    Label end;
    Label* otherwise = &end;
    std::vector<Label> labels(parts.size());
    for (size_t i = 0; i < parts.size(); ++i) {
        if (parts[i]->kind == Kind::Default) otherwise = &labels[i];
        if (parts[i]->kind != Kind::TYPE_CASE) continue;
        code_.setLine(parts[i]->line);
        const uint32_t inner = code_.usedFrame();
        const uint32_t caseValue = expressions_.heldInt(parts[i]->expressions[0]);
        code_.jump(ScriptOp::JumpSame, labels[i], value, caseValue);
        code_.releaseFrame(inner);
    }
    code_.jump(ScriptOp::Jump, *otherwise);
    code_.releaseFrame(base);

    const Inside inside(*this, &end, continueAt_);
    for (size_t i = 0; i < parts.size(); ++i) {
        if (parts[i]->kind == Kind::TYPE_CASE || parts[i]->kind == Kind::Default)
            code_.bind(labels[i]);
        else
            write(*parts[i]);
    }
    code_.bind(end);
}

} // namespace korvane
