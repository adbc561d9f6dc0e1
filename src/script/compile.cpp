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
        for (const ScriptDeclaration* local : declared.locals) names.declareScriptLocal(*local);
        names.beginCode();
        ScriptExpressionWriter expressions(program, code, names, signatures, messages);
        ScriptStatementWriter(code, expressions, messages).write(text.body);
        code.emit(ScriptOp::ReturnInt, code.intLiteral(0));
        code.endFunction();
    }
    program.openFunction = findEntry(syntax.functions, "OPEN");
    program.loopFunction = findEntry(syntax.functions, "LOOP");
    program.closeFunction = findEntry(syntax.functions, "CLOSE");
}

} // namespace

ScriptBuild compileScriptProgram(std::string_view text, const ScriptBindings& bindings,
                                 int firstLine, const ScriptSecondaryTable& secondary) {
    ScriptMessages messages;
    auto program = std::make_unique<ScriptProgram>();
    program->bindingTable = &bindings;
    program->secondaryTable = &secondary;
    const ScriptSource source(text, firstLine);
    const std::vector<ScriptToken> tokens = readScriptTokens(source);
    const ScriptSyntax syntax = parseScript(tokens, messages);
    try {
        writeProgram(syntax, *program, messages);
    } catch (const ScriptTooLarge&) {
        messages.reportScriptMessage(firstLine, "", "too much data...");
    }
    if (program->loopFunction < 0 && !messages.refused())
        messages.reportScriptMessage(tokens.back().line, "LOOP", "function missing...");
    if (messages.refused()) program.reset();
    return {std::move(program), messages.take()};
}

} // namespace korvane
