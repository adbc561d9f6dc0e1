// Turns the statements of a function into instructions: blocks, branches, loops and returns.
#pragma once

#include "script/expression_writer.h"

namespace korvane {

class ScriptStatementWriter {
public:
    ScriptStatementWriter(ScriptCodeWriter& code, ScriptNames& names,
                          ScriptExpressionWriter& expressions, ScriptMessages& messages)
        : code_(code), names_(names), expressions_(expressions), messages_(messages) {}

    void write(const ScriptStatement& statement);

private:
    using Label = ScriptCodeWriter::Label;

    // While it lives, break and continue lead to these labels.
    struct Inside {
        Inside(ScriptStatementWriter& w, Label* breakTo, Label* continueAt)
            : writer(w), outerBreak(w.breakTo_), outerContinue(w.continueAt_) {
            w.breakTo_ = breakTo;
            w.continueAt_ = continueAt;
        }
        ~Inside() {
            writer.breakTo_ = outerBreak;
            writer.continueAt_ = outerContinue;
        }
        ScriptStatementWriter& writer;
        Label *outerBreak, *outerContinue;
    };

    void writeInitialValues(const ScriptDeclaration& local);
    void writeIf(const ScriptStatement& statement);
    void writeLoop(const ScriptStatement& statement);
    void writeStart(const ScriptStatement& start);
    void writeSwitch(const ScriptStatement& statement);

    ScriptCodeWriter& code_;
    ScriptNames& names_;
    ScriptExpressionWriter& expressions_;
    ScriptMessages& messages_;
    Label *breakTo_ = nullptr, *continueAt_ = nullptr; // null outside loops
};

} // namespace korvane
