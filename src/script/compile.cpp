#include <algorithm>
#include <optional>
#include <unordered_set>

#include "core/text_scanners.h"
#include "script/script.h"
#include "script/statement_writer.h"

namespace korvane {
namespace {

using Statement = ScriptStatement;

// Every declaration in a function, in order, and the names whose texts it changes.
struct Declared {
    std::vector<const ScriptDeclaration*> locals;
    std::unordered_set<std::string_view> written;

    void collect(const Statement& statement) {
        using Kind = Statement::Kind;
        for (const ScriptDeclaration& local : statement.declarations) locals.push_back(&local);
        if (statement.kind == Kind::TYPE_OPERATION || statement.kind == Kind::Step)
            written.insert(statement.expressions[0].text);
        if (statement.kind == Kind::TYPE_ACTION && !statement.expressions[0].items.empty())
            written.insert(statement.expressions[0].items[0].text);
        for (const Statement& part : statement.parts) collect(part);
    }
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

    for (const ScriptDeclaration& global : syntax.globals) names.declareScriptGlobal(global);
    ScriptSignatures signatures;
    for (size_t i = 0; i < syntax.functions.size(); ++i) {
        ScriptSignature signature{static_cast<int>(i), {}};
        for (const ScriptDeclaration& param : syntax.functions[i].params)
            signature.params.push_back(names.parameter(param));
        const ScriptFunctionText& text = syntax.functions[i];
        if (!signatures.try_emplace(text.name, std::move(signature)).second)
            messages.warning(text.line, text.name,
                             text.name == "OPEN" || text.name == "LOOP" || text.name == "CLOSE"
                                 ? "is there twice: only the last one runs"
                                 : "is there twice: only the first one is called");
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
        for (const ScriptDeclaration* local : declared.locals) names.declareScriptLocal(*local);
        names.beginCode();
        ScriptExpressionWriter expressions(program, code, names, signatures, messages);
        ScriptStatementWriter(code, names, expressions, messages).write(text.body);
        code.emit(ScriptOp::ReturnInt, code.intLiteral(0));
        code.endFunction();
    }
    program.openFunction = findEntry(syntax.functions, "OPEN");
    program.loopFunction = findEntry(syntax.functions, "LOOP");
    program.closeFunction = findEntry(syntax.functions, "CLOSE");
}

// The first '}' that closes nothing, else the last '{' that nothing closes.
std::optional<ScriptFault> findBraceFault(const std::vector<ScriptToken>& tokens, int lastLine) {
    std::vector<size_t> open;
    for (size_t i = 0; i < tokens.size() && tokens[i].line <= lastLine; ++i) {
        if (tokens[i].line < 1 || tokens[i].kind != ScriptToken::Kind::Sign) continue;
        if (tokens[i].text == "{") open.push_back(i);
        if (tokens[i].text != "}") continue;
        if (open.empty()) return {{tokens[i].line, "}", "too many }, the script ends here"}};
        open.pop_back();
    }
    if (open.empty()) return std::nullopt;
    // With the head that it belongs to, which may stand on the line above.
    const ScriptToken& brace = tokens[open.back()];
    size_t first = open.back();
    if (first > 0 && brace.startsLine && tokens[first - 1].line >= 1) --first;
    while (first > 0 && !tokens[first].startsLine) --first;
    const char* const head = tokens[first].text.data();
    return {{brace.line, std::string_view(head, brace.text.data() + 1 - head),
             "accolades missing ??? This { is not closed"}};
}

ScriptBuild compileTokens(const ScriptSource& source, const std::vector<ScriptToken>& tokens,
                          ScriptMessages messages, const ScriptBindings& bindings,
                          const ScriptSecondaryTable& secondary) {
    auto program = std::make_unique<ScriptProgram>();
    program->bindingTable = &bindings;
    program->secondaryTable = &secondary;
    const ScriptSyntax syntax = parseScript(tokens, messages);
    try {
        writeProgram(syntax, *program, messages);
    } catch (const ScriptTooLarge&) {
        messages.reportScriptMessage(source.firstLine, "", "too much data...");
    }
    if (program->loopFunction < 0 && !messages.refused())
        messages.reportScriptMessage(tokens.back().line, "LOOP", "function missing...");
    if (messages.refused()) program.reset();
    std::string firstError = messages.firstError();
    return {std::move(program), messages.take(), std::move(firstError)};
}

} // namespace

std::string warningsInBrief(const std::vector<std::string>& scriptMessageList) {
    const size_t count = scriptMessageList.size();
    if (count == 0) return {};
    const std::string counted = count == 1 ? "1 warning. " : std::to_string(count) + " warnings. ";
    return counted + scriptMessageList[0];
}

ScriptBuild compileScriptProgram(std::string_view text, const ScriptBindings& bindings,
                                 int firstLine, const ScriptSecondaryTable& secondary) {
    const ScriptSource source(text, firstLine);
    return compileTokens(source, readScriptTokens(source), {}, bindings, secondary);
}

ScriptBuild compileScriptBetween(std::string_view head, std::string_view text,
                                 std::string_view tail, const ScriptBindings& bindings) {
    const auto linesOf = [](std::string_view part) {
        return int(std::ranges::count(ScriptSource(part).text, '\n'));
    };
    const ScriptSource source(std::string(head).append(text).append(tail), 1 - linesOf(head));
    const std::vector<ScriptToken> tokens = readScriptTokens(source);
    const int lastLine = 1 + linesOf(text.substr(0, text.find_last_not_of(" \t\r\n") + 1));
    ScriptMessages messages;
    messages.endScriptAt(lastLine, findBraceFault(tokens, lastLine));
    return compileTokens(source, tokens, std::move(messages), bindings, scriptSecondaryTable);
}

} // namespace korvane
