// What the names of a script stand for: types, constants, variables and their places.
#pragma once

#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "script/code_writer.h"
#include "script/syntax.h"

namespace korvane {

struct ScriptMember {
    ScriptKind kind = ScriptKind::None; // Int, Float or an array of them
    uint32_t offset = 0, count = 1;     // in words
};

struct ScriptStruct {
    std::unordered_map<std::string_view, ScriptMember> members;
    std::vector<ScriptMember> inOrder;
    uint32_t words = 0;

    void add(std::string_view name, ScriptKind kind, uint32_t count);
};

struct ScriptName {
    ScriptKind kind = ScriptKind::None;
    uint32_t place = 0; // as in ScriptVariable
    int liveRow = -1;   // of a live constant, which has no place
    int argument = -1;  // number of a secondary constant, which has none either
    bool isConstant = false, isGlobal = false;
    int structIndex = -1;
    // Of an array or struct that lies here for good; a parameter has no data of its own.
    uint32_t data = 0, count = 0;
};

class ScriptNames {
public:
    ScriptNames(ScriptProgram& program, ScriptCodeWriter& code, ScriptMessages& messages);

    void addStructs(const std::vector<ScriptStructText>& texts);
    const ScriptStruct& structAt(int index) const { return structs_[index]; }
    uint32_t largestStruct() const;

    ScriptParameter parameter(const ScriptDeclaration& declaration);
    void declareScriptGlobal(const ScriptDeclaration& declaration);

    // Parameters first, then every local, then beginCode(), which gives the locals their values.
    void beginFunction(ScriptFunction& function);
    void addParameter(const ScriptDeclaration& declaration, bool isWritten);
    void declareScriptLocal(const ScriptDeclaration& declaration);
    void beginCode();

    // Where a local stands, for it may have been declared before.
    void warnOfOtherNumber(const ScriptDeclaration& local);

    // Constants hide variables, locals hide parameters, parameters hide globals. Null: unknown.
    const ScriptName* find(std::string_view name);

private:
    struct Reset {
        uint32_t to, from, count;
    };
    using Scope = std::unordered_map<std::string_view, ScriptName>;

    void add(const ScriptDeclaration& declaration, const ScriptName& name, Scope& scope);
    int findStruct(const ScriptDeclaration& declaration);
    ScriptName declare(const ScriptDeclaration& declaration, bool isLocal);
    const ScriptName* findConstant(std::string_view name);

    ScriptProgram& program_;
    ScriptCodeWriter& code_;
    ScriptMessages& messages_;
    std::vector<ScriptStruct> structs_;
    std::unordered_map<std::string_view, int> structIndexes_;
    Scope constants_, globals_, locals_, params_;

    ScriptFunction* function_ = nullptr;
    uint32_t firstNumber_ = 0;        // place of the first int or float local
    std::vector<ScriptWord> numbers_; // initial values of these locals
    std::vector<Reset> resets_;       // of arrays with initial values
    std::vector<ScriptWord> noArguments_;
    std::vector<uint32_t> ownTexts_; // parameters that work on a copy
};

} // namespace korvane
