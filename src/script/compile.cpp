#include <algorithm>
#include <unordered_set>

#include "core/text_scanners.h"
#include "script/expression_writer.h"
#include "script/script.h"

namespace korvane {
namespace {

using Expression = ScriptExpression;
using Statement = ScriptStatement;
using Label = ScriptCodeWriter::Label;

// Every declaration in a function, in order, and the names whose texts it changes.
struct Declared {
    std::vector<const ScriptDeclaration*> locals;
    std::unordered_set<std::string_view> written;

    void collect(const Statement& statement) {
        using Kind = Statement::Kind;
        for (const ScriptDeclaration& local : statement.declarations) locals.push_back(&local);
        if (statement.kind == Kind::Assign || statement.kind == Kind::Step)
            written.insert(statement.expressions[0].text);
        if (statement.kind == Kind::Call && !statement.expressions[0].items.empty())
            written.insert(statement.expressions[0].items[0].text);
        for (const Statement& part : statement.parts) collect(part);
    }
};

class StatementWriter {
public:
    StatementWriter(ScriptCodeWriter& code, ScriptExpressionWriter& expressions,
                    ScriptMessages& messages)
        : code_(code), expressions_(expressions), messages_(messages) {}

    void write(const Statement& statement) {
        using Kind = Statement::Kind;
        code_.setLine(statement.line);
        const auto& values = statement.expressions;
        switch (statement.kind) {
        case Kind::Block:
            for (const Statement& part : statement.parts) write(part);
            break;
        case Kind::Declare: writeComputedValues(statement); break;
        case Kind::Assign: expressions_.assign(values[0], statement.sign, values[1]); break;
        case Kind::Step: expressions_.step(values[0], statement.sign); break;
        case Kind::Call: expressions_.callStatement(values[0]); break;
        case Kind::If: writeIf(statement); break;
        case Kind::While:
        case Kind::DoWhile:
        case Kind::For: writeLoop(statement); break;
        case Kind::Switch: writeSwitch(statement); break;
        case Kind::Case:
        case Kind::Default: messages_.error(statement.line, "case", "syntax error..."); break;
        case Kind::Break:
            if (breakTo_) code_.jump(ScriptOp::Jump, *breakTo_);
            break;
        case Kind::Continue:
            if (continueAt_) code_.jump(ScriptOp::Jump, *continueAt_);
            break;
        case Kind::Return:
            if (values.empty())
                code_.emit(ScriptOp::ReturnInt, code_.intLiteral(0));
            else
                expressions_.returnValue(values[0]);
            break;
        }
    }

private:
    // While it lives, break and continue lead to these labels.
    struct Inside {
        Inside(StatementWriter& w, Label* breakTo, Label* continueAt)
            : writer(w), outerBreak(w.breakTo_), outerContinue(w.continueAt_) {
            w.breakTo_ = breakTo;
            w.continueAt_ = continueAt;
        }
        ~Inside() {
            writer.breakTo_ = outerBreak;
            writer.continueAt_ = outerContinue;
        }
        StatementWriter& writer;
        Label *outerBreak, *outerContinue;
    };

    static Expression nameOf(const ScriptDeclaration& declaration) {
        Expression name;
        name.kind = Expression::Kind::Name;
        name.line = declaration.line;
        name.text = declaration.name;
        return name;
    }

    // Plain numbers are set once, when the function starts.
    void writeComputedValues(const Statement& statement) {
        for (const ScriptDeclaration& local : statement.declarations)
            if (!local.value.empty()) expressions_.assign(nameOf(local), '=', local.value[0]);
    }

    void writeIf(const Statement& statement) {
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
    void writeLoop(const Statement& statement) {
        const bool isFor = statement.kind == Statement::Kind::For;
        const Expression* condition =
            statement.expressions.empty() ? nullptr : &statement.expressions[0];
        if (isFor) writeStart(statement.parts[0]);
        Label body, step, end;
        if (condition && statement.kind != Statement::Kind::DoWhile)
            expressions_.jumpIf(*condition, false, end);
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
    void writeStart(const Statement& start) {
        for (const ScriptDeclaration& local : start.declarations) {
            Expression value;
            if (local.value.empty() && local.values.empty()) continue;
            if (!local.value.empty())
                value = local.value[0];
            else
                value.intValue = scanInt(local.values[0]).value_or(0);
            value.floatValue = static_cast<float>(value.intValue);
            expressions_.assign(nameOf(local), '=', value, readInts);
        }
        for (const Statement& part : start.parts) {
            if (part.kind == Statement::Kind::Assign && part.sign == '=')
                expressions_.assign(part.expressions[0], '=', part.expressions[1], readInts);
            else
                write(part);
        }
    }

    void writeSwitch(const Statement& statement) {
        const std::vector<Statement>& parts = statement.parts[0].parts;
        const uint32_t base = code_.usedFrame();
        const uint32_t value = expressions_.heldInt(statement.expressions[0]);
        Label end;
        Label* otherwise = &end;
        std::vector<Label> labels(parts.size());
        for (size_t i = 0; i < parts.size(); ++i) {
            if (parts[i].kind == Statement::Kind::Default) otherwise = &labels[i];
            if (parts[i].kind != Statement::Kind::Case) continue;
            code_.setLine(parts[i].line);
            const uint32_t inner = code_.usedFrame();
            const uint32_t caseValue = expressions_.heldInt(parts[i].expressions[0]);
            code_.jump(ScriptOp::JumpSame, labels[i], value, caseValue);
            code_.releaseFrame(inner);
        }
        code_.jump(ScriptOp::Jump, *otherwise);
        code_.releaseFrame(base);

        const Inside inside(*this, &end, continueAt_);
        for (size_t i = 0; i < parts.size(); ++i) {
            if (parts[i].kind == Statement::Kind::Case || parts[i].kind == Statement::Kind::Default)
                code_.bind(labels[i]);
            else
                write(parts[i]);
        }
        code_.bind(end);
    }

    ScriptCodeWriter& code_;
    ScriptExpressionWriter& expressions_;
    ScriptMessages& messages_;
    Label *breakTo_ = nullptr, *continueAt_ = nullptr;
};

// The function of this name, else the last one whose name contains it.
int findEntry(const std::vector<ScriptFunctionText>& functions, std::string_view name) {
    int found = -1;
    bool isExact = false;
    for (size_t i = 0; i < functions.size(); ++i) {
        const bool exact = functions[i].name == name;
        if (!exact && (isExact || !containsSubstring(functions[i].name, name))) continue;
        found = static_cast<int>(i);
        isExact = exact;
    }
    return found;
}

void writeProgram(const ScriptSyntax& syntax, ScriptProgram& program, ScriptMessages& messages) {
    ScriptCodeWriter code(program);
    ScriptNames names(program, code, messages);
    names.addStructs(syntax.structs);
    const uint32_t largest = names.largestStruct();
    code.allocate(largest);
    program.discardPlace = code.allocate(largest);
    program.texts.emplace_back(); // number 0 is the text that is missing

    for (const ScriptDeclaration& global : syntax.globals) names.addGlobal(global);
    ScriptSignatures signatures;
    for (size_t i = 0; i < syntax.functions.size(); ++i) {
        ScriptSignature signature{static_cast<int>(i), {}};
        for (const ScriptDeclaration& param : syntax.functions[i].params)
            signature.params.push_back(names.parameter(param));
        signatures.try_emplace(syntax.functions[i].name, std::move(signature));
    }

    program.functions.resize(syntax.functions.size());
    for (size_t i = 0; i < syntax.functions.size(); ++i) {
        const ScriptFunctionText& text = syntax.functions[i];
        ScriptFunction& function = program.functions[i];
        function.name = text.name;
        Declared declared;
        declared.collect(text.body);
        code.setLine(text.line);
        names.beginFunction(function);
        for (const ScriptDeclaration& param : text.params)
            names.addParameter(param, declared.written.count(param.name) > 0);
        for (const ScriptDeclaration* local : declared.locals) names.addLocal(*local);
        names.beginCode();
        ScriptExpressionWriter expressions(program, code, names, signatures, messages);
        StatementWriter(code, expressions, messages).write(text.body);
        code.emit(ScriptOp::ReturnInt, code.intLiteral(0));
        code.endFunction();
    }
    program.openFunction = findEntry(syntax.functions, "OPEN");
    program.loopFunction = findEntry(syntax.functions, "LOOP");
    program.closeFunction = findEntry(syntax.functions, "CLOSE");
}

} // namespace

ScriptBuild compileScript(std::string_view text, const ScriptBindings& bindings, int firstLine) {
    ScriptMessages messages;
    auto program = std::make_unique<ScriptProgram>();
    program->bindings = &bindings;
    const ScriptSource source(text, firstLine);
    const std::vector<ScriptToken> tokens = readScriptTokens(source, messages);
    const ScriptSyntax syntax = parseScript(tokens, messages);
    try {
        writeProgram(syntax, *program, messages);
    } catch (const ScriptTooLarge&) {
        messages.error(firstLine, "", "too much data...");
    }
    if (program->loopFunction < 0 && !messages.refused())
        messages.error(tokens.back().line, "LOOP", "function missing...");
    if (messages.refused()) program.reset();
    return {std::move(program), messages.take()};
}

} // namespace korvane
