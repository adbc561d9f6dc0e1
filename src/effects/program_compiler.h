// Statements such as "w.x = half.x + Scale.x * (tmp | T);" become the instructions of one vertex or
// pixel program.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "effects/effect_source.h"

namespace korvane {

// "-r2.xyz"
struct EffectOperand {
    enum Modifier { plain, negative, complement };

    std::string name;
    std::string components = {}; // empty: all
    Modifier modifier = plain;
    bool biased = false; // -1..1 is kept as 0..1

    std::string text() const;
    friend bool operator==(const EffectOperand&, const EffectOperand&) = default;
};

EffectOperand withComponents(EffectOperand operand, std::string_view components);
EffectOperand negated(EffectOperand operand);
// For instructions that read w alone.
EffectOperand scalar(EffectOperand operand);
// What reads back that which was written there. In "w.yz" a mask names the places, but a source
// would name what goes to x and y.
EffectOperand asSource(EffectOperand target);

// "mad r1.x,-r3.w,r1.y,r1.x"
struct Instruction {
    std::string_view opcode;
    EffectOperand target = {};
    std::vector<EffectOperand> sources = {};

    std::string text() const;
};

enum class ProgramSide { vertex, pixel };

// Whether a function such as sin is written as the instructions that it takes, or as one.
enum class FunctionStyle { expanded, whole };

class ProgramCompiler {
public:
    ProgramCompiler(const EffectSource& source, ProgramSide side,
                    FunctionStyle style = FunctionStyle::expanded);

    struct Fault {
        size_t place; // of the statement in the source
        std::string reason;
    };

    // Variables keep their registers from section to section.
    std::optional<Fault> compileEffectSection(const std::vector<EffectStatement>& statements);
    const std::vector<Instruction>& instructions() const { return instructions_; }

    // For the functions of the language. A fault stays, and nothing is written any more.
    void emitEffectLine(std::string_view opcode, const EffectOperand& target,
                        std::vector<EffectOperand> sources);
    EffectOperand allocateScratchTemp();
    EffectOperand constant(std::string_view name, std::string_view components);
    void emitMatrixProduct(int rows, const EffectOperand& target, const EffectOperand& vector,
                           const EffectOperand& matrix);
    // The operand, or a copy when it has a sign or components.
    EffectOperand bare(const EffectOperand& operand);

private:
    struct NamedTemporary {
        std::string name;
        EffectOperand operand;
        bool written = false;
    };

    void fail(const std::string& reason);
    void failNumber(std::string_view number);

    void compileEffectStatement(const EffectStatement& statement);
    EffectOperand compileEffectExpression(std::string_view text, const EffectOperand& target);
    EffectOperand compileOperator(std::string_view text, const EffectOperand& target);
    EffectOperand compileSum(std::string_view text, size_t sign, const EffectOperand& target);
    EffectOperand compileProduct(std::string_view text, size_t sign, const EffectOperand& target);
    EffectOperand compileMatrixProduct(int rows, std::string_view vector, std::string_view matrix,
                                       const EffectOperand& target);
    EffectOperand compileCall(std::string_view text, size_t open, const EffectOperand& target);
    EffectOperand compileSample(const std::vector<std::string>& arguments);
    EffectOperand expandEffectMacro(const EffectMacro& macro,
                                    const std::vector<std::string>& arguments,
                                    const EffectOperand& target);

    size_t signLength(std::string_view text) const;
    size_t findSign(std::string_view text) const;
    bool isSimpleEffectOperand(std::string_view text) const;
    EffectOperand compileValue(std::string_view text);
    template <class Text>
    std::vector<EffectOperand> compileValues(const std::vector<Text>& texts);
    void copyRelative(std::vector<EffectOperand>& values, std::string_view text);
    EffectOperand scratchLike(const EffectOperand& target);
    int firstScratch() const { return macroDepth_ > 0 ? macroScratchBase_ : tempCount_; }
    bool isRead(const EffectStatement& statement) const;

    EffectOperand formatEffectOperand(std::string_view text);
    EffectOperand nameTarget(std::string_view text);
    EffectOperand addNamedTemporary(std::string_view name);
    NamedTemporary* findNamedTemporary(std::string_view name);
    std::optional<EffectOperand> findConstantByName(std::string_view name);
    std::optional<EffectOperand> findRegister(std::string_view name);
    EffectOperand indexConstant(std::string_view name, std::string_view index);

    const EffectSource& source_;
    const ProgramSide side_;
    const FunctionStyle style_;
    std::vector<Instruction> instructions_;
    size_t place_ = 0;
    std::optional<Fault> fault_;

    std::vector<NamedTemporary> namedTemporaries_;
    std::vector<NamedTemporary> macroTemporaries_; // of the macro that is being expanded
    int macroDepth_ = 0, expressionDepth_ = 0;
    int tempCount_ = 0;        // registers of variables
    int macroScratchBase_ = 0; // behind those of the macro
    int scratchTempIndex_ = 0;
    std::string targetRegister_;    // of the statement
    bool accumulateInTemp_ = false; // the target is still read, or is an output
    bool selecting_ = false;        // the statement comes from an if
    bool phaseEmitted_ = false;
};

} // namespace korvane
