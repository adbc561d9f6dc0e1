// What a script text says, before any name has a meaning. Texts point into the source.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "script/binding_table.h"
#include "script/messages.h"
#include "script/tokens.h"

namespace korvane {

// Long chains are lists, so that only brackets nest:
//   Sum         a + (b + (c + ...)), each a product or a difference
//   Difference  ((a - b) - c) - ...
//   Product     a * (b / (c * ...)), the signs * / % ^ |
//   Condition   a && (b || (c && ...)), the signs & and |
//   Comparison  of two values, the sign = ! < > [ for <= or ] for >=
struct ScriptNode {
    enum class Kind {
        Int,
        Float,
        Text,
        Name,
        Call,
        Method, // the first item is the variable
        Sum,
        Difference,
        Product,
        Not,
        Comparison,
        Condition,
    };

    Kind kind = Kind::Int;
    int line = 0;
    bool calls = false;     // something is called in here, so the order of evaluation shows
    bool isOperand = false; // (a - b) or -a
    int32_t intValue = 0;
    float floatValue = 0;          // of an Int, too
    std::string_view text;         // a name or a quoted text
    std::string signs;             // between the items
    std::vector<ScriptNode> items; // operands or arguments

    // name[subscript].member[memberSubscript], where a subscript is a list of one or none
    std::string_view member;
    std::string_view written; // all of that, for messages
    std::vector<ScriptNode> subscript, memberSubscript;
};

struct ScriptType {
    ScriptKind kind = ScriptKind::None; // Int, Float, Text or Struct; None is void
    std::string_view structName;
};

// One of the initial values in braces, where it has to be computed.
struct ScriptComputedElement {
    size_t index = 0;
    ScriptNode value;
};

struct ScriptDeclaration {
    ScriptType type;
    std::string_view name;
    int line = 0;
    bool isArray = false;
    uint32_t count = 1;              // elements, or bytes of a text
    std::vector<std::string> values; // initial numbers as written
    std::string_view text;           // initial text
    std::vector<ScriptNode> value;   // an initial value that has to be computed, or none
    std::vector<ScriptComputedElement> elements;
};

struct ScriptStatement {
    enum class Kind {
        Block,
        Declare,
        TYPE_OPERATION, // target and value, the sign = + - * / or %
        Step,           // ++ or --, the sign + or -
        TYPE_ACTION,
        TYPE_CONDITION, // a condition for each part but a last else
        TYPE_WHILE,
        DoWhile,
        TYPE_FOR, // parts: start, step, body; its condition may be missing
        TYPE_SWITCH,
        TYPE_CASE,
        Default,
        TYPE_BREAK,
        Continue,
        TYPE_RETOUR,
    };

    Kind kind = Kind::Block;
    int line = 0;
    char sign = 0;
    std::vector<ScriptNode> expressions;
    std::vector<ScriptStatement> parts;
    std::vector<ScriptDeclaration> declarations;
};

struct ScriptFunctionText {
    std::string_view name;
    int line = 0;
    std::vector<ScriptDeclaration> params;
    ScriptStatement body;
};

struct ScriptStructText {
    std::string_view name;
    std::vector<ScriptDeclaration> members;
};

struct ScriptSyntax {
    std::vector<ScriptStructText> structs;
    std::vector<ScriptDeclaration> globals;
    std::vector<ScriptFunctionText> functions;
};

ScriptSyntax parseScript(const std::vector<ScriptToken>& tokens, ScriptMessages& messages);

} // namespace korvane
