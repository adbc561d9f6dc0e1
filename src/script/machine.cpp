// Runs compiled scripts.
#include <algorithm>
#include <chrono>
#include <cstring>
#include <utility>

#include "script/arithmetic.h"
#include "script/calls.h"
#include "script/script.h"
#include "script/text_blocks.h"
#include "script/vectors.h"

namespace korvane {

ScriptHost scriptHost;

namespace {

using Clock = std::chrono::steady_clock;

constexpr int maxOpenRuns = 100; // each also takes room on the stack of the processor
constexpr auto hostInterval = std::chrono::milliseconds(4);

// The clock is read after so many jumps. What may take longer than a jump counts for several.
constexpr int32_t jumpsPerLook = 4096;
constexpr int32_t jumpsPerNative = 256;
constexpr size_t bytesPerJump = 64;

constexpr uint32_t fromOutside = UINT32_MAX; // in place of the instruction that called

std::string faultAt(const ScriptProgram& program, size_t instruction, const std::string& fault) {
    return (program.file.empty() ? "" : program.file + ": ") + "In line " +
           std::to_string(program.lines[instruction]) + " -> " + fault;
}

void show(const ScriptProgram& program, const ScriptInstruction* at, bool& shown,
          const std::string& fault) {
    if (shown || !scriptHost.showMessage) return;
    shown = true;
    scriptHost.showMessage(faultAt(program, size_t(at - program.code.data()), fault));
}

[[gnu::cold, gnu::noinline]] void showWrongSubscript(ScriptProgram& program,
                                                     const ScriptInstruction* at, int32_t subscript,
                                                     size_t count) {
    show(program, at, program.runs.wrongSubscriptShown,
         "subscript " + std::to_string(subscript) + " of " + std::to_string(count) +
             " elements: it reads 0 and stores nothing");
}

// Asks the host now and then. False when it wants the script to end.
[[gnu::noinline]] bool mayContinue(ScriptRuns& runs) {
    const auto now = Clock::now();
    if (now - runs.hostAsked < hostInterval) return true;
    runs.hostAsked = now;
    if (scriptHost.showLate && !runs.late && now - runs.begun >= scriptHost.lateAfter) {
        runs.late = true;
        scriptHost.showLate(true);
    }
    if (scriptHost.mayContinue && !scriptHost.mayContinue())
        runs.stopped = runs.stoppedByHost = true;
    return !runs.stopped;
}

// In the innermost function.
void showStopped(ScriptProgram& program, const ScriptInstruction* at) {
    if (std::exchange(program.runs.stoppedByHost, false) && scriptHost.showStopped)
        scriptHost.showStopped(program, program.lines[at - program.code.data()]);
}

void showTooDeep(ScriptProgram& program, const ScriptInstruction* at) {
    show(program, at, program.runs.depthShown, "calls are nested too deeply");
    program.runs.stopped = true;
}

void showOutOfMemory(ScriptProgram& program, const ScriptInstruction* at) {
    show(program, at, program.runs.memoryShown, "the texts take too much memory");
}

double mathFunction(uint16_t function, double x) {
    switch (ScriptMath(function)) {
    case ScriptMath::Cos: return std::cos(x);
    case ScriptMath::Sin: return std::sin(x);
    case ScriptMath::Sqrt: return std::sqrt(x);
    case ScriptMath::Acos: return std::acos(x);
    case ScriptMath::Asin: return std::asin(x);
    }
    return 0;
}

// A live word is read and written through its own type.
ScriptWord readLive(const ScriptConstant& row, size_t element = 0) {
    ScriptWord word;
    std::memcpy(&word, static_cast<const ScriptWord*>(row.live) + element, sizeof word);
    return word;
}

void writeLive(const ScriptConstant& row, ScriptWord value) {
    if (row.access != ScriptConstant::Access::Range) return;
    if (row.isFloat)
        value.f = std::isnan(value.f) ? float(row.low)
                                      : float(std::clamp<double>(value.f, row.low, row.high));
    else
        value.i = int32_t(std::clamp<double>(value.i, row.low, row.high));
    std::memcpy(row.live, &value, sizeof value);
}

void passArguments(ScriptArg* args, const std::vector<ScriptParameter>& params,
                   const ScriptWord* words, ScriptProgram& program) {
    for (size_t k = 0; k < params.size(); words += params[k++].words()) {
        if (params[k].kind == ScriptKind::Int)
            args[k].intValue = words->i;
        else if (params[k].kind == ScriptKind::Float)
            args[k].floatValue = words->f;
        else if (params[k].kind == ScriptKind::Text)
            args[k].string = program.texts[words->u].c_str();
        else
            args[k] = {.data = &program.words[words->u], .structIndex = params[k].structIndex};
    }
}

// Runs a function from its call to its return. Every instruction ends with a jump of its own to
// the next one, which processors foresee better than one that all of them share.
ScriptWord run(ScriptProgram& program, uint32_t function, bool asFloat) {
#define X(name) &&name,
#define ARITHMETIC(name)                                                                           \
    &&name##III, &&name##IIF, &&name##IFI, &&name##IFF, &&name##FII, &&name##FIF, &&name##FFI,     \
        &&name##FFF,
    static const void* const labels[] = {KORVANE_SCRIPT_OPS(X, ARITHMETIC)};
#undef X
#undef ARITHMETIC

    ScriptRuns& runs = program.runs;
    ScriptTexts& texts = program.texts;
    ScriptWord* const W = program.words.data();
    const ScriptInstruction* const code = program.code.data();
    const ScriptFunction& first = program.functions[function];
    const ScriptInstruction* in = code + first.entry;
    int32_t jumpsLeft = runs.jumpsLeft;
    const uint32_t bottom = runs.stackTop;
    ScriptCalls calls(program, function);
    ScriptArg args[maxScriptParams];

// An operand's word, also as int, float and unsigned number, and what a ref leads to.
#define WORD(x) W[in->x]
#define I(x) W[in->x].i
#define F(x) W[in->x].f
#define U(x) W[in->x].u
#define AT(x) (W + W[in->x].u)

// An array at operand x: its first word, the number of its elements, the words of each.
#define FIRST(x) W[in->x].u
#define COUNT(x) W[in->x + 1].u
#define SIZE(x) W[in->x + 2].u

#define DISPATCH goto* labels[size_t(in->op)]
// clang-format off
#define NEXT do { in++; DISPATCH; } while (false)
#define JUMP do { in = code + in->a; if (--jumpsLeft < 0) goto look; DISPATCH; } while (false)
#define JUMP_IF(condition) do { if (condition) JUMP; NEXT; } while (false)
#define SPEND(bytes) jumpsLeft -= int32_t((bytes) / bytesPerJump)

    if (!calls.enter(function, fromOutside, asFloat, first.frameWords)) {
        showTooDeep(program, in);
        return {0};
    }
    copyFew(W + first.frame, W + first.noArguments, first.paramWords);
    if (--jumpsLeft < 0) goto look;
    DISPATCH;

look:
    jumpsLeft = jumpsPerLook;
    if (!mayContinue(runs)) goto stop;
    DISPATCH;

stop:
    showStopped(program, in);
    while (calls.top() > bottom) calls.leave();
    return {0};

    Copy:       WORD(a) = WORD(b); NEXT;
    Round:      I(a) = throughFloat(I(b)); NEXT;
    IntToFloat: F(a) = float(I(b)); NEXT;
    FloatToInt: I(a) = truncatedToInt(F(b)); NEXT;
    CopyWords:
        std::memmove(W + in->a, W + in->b, in->c * sizeof *W);
        SPEND(in->c * sizeof *W);
        NEXT;

#define ARITHMETIC(name, sign) \
    name##IIF: I(a) = truncatedToInt(float(I(b)) sign F(c)); NEXT; \
    name##IFI: I(a) = truncatedToInt(F(b) sign float(I(c))); NEXT; \
    name##IFF: I(a) = truncatedToInt(F(b) sign F(c)); NEXT; \
    name##FII: F(a) = float(I(b)) sign float(I(c)); NEXT; \
    name##FIF: F(a) = float(I(b)) sign F(c); NEXT; \
    name##FFI: F(a) = F(b) sign float(I(c)); NEXT; \
    name##FFF: F(a) = F(b) sign F(c); NEXT;
    ARITHMETIC(Add, +)
    ARITHMETIC(Subtract, -)
    ARITHMETIC(Multiply, *)
    ARITHMETIC(Divide, /)
#undef ARITHMETIC

    AddIII:      I(a) = sumAsFloats(I(b), I(c)); NEXT;
    SubtractIII: I(a) = differenceAsFloats(I(b), I(c)); NEXT;
    MultiplyIII: I(a) = productAsFloats(I(b), I(c)); NEXT;
    DivideIII:   I(a) = truncatedToInt(float(I(b)) / float(I(c))); NEXT;

#define ROUNDED(b, c) \
    int32_t b = I(b), c = I(c); \
    if (!exactAsFloats(b, c)) { \
        if (in->d & 1) b = throughFloat(b); \
        if (in->d & 2) c = throughFloat(c); \
    }
    IntAdd:       { ROUNDED(b, c) I(a) = wrappedSum(b, c); NEXT; }
    IntSubtract:  { ROUNDED(b, c) I(a) = wrappedDifference(b, c); NEXT; }
    IntMultiply:  { ROUNDED(b, c) I(a) = wrappedProduct(b, c); NEXT; }
    IntDivide:    { ROUNDED(b, c) I(a) = quotient(b, c, in->d & 4 ? 99999999 : 999999); NEXT; }
    IntRemainder: { ROUNDED(b, c) I(a) = remainder(b, c); NEXT; }
#undef ROUNDED
    IntStep:      I(a) = wrappedSum(I(a), int32_t(in->b)); NEXT;
    IntAbs:       I(a) = wrappedAbs(in->d & 1 ? throughFloat(I(b)) : I(b)); NEXT;
    FloatAbs:     F(a) = std::fabs(F(b)); NEXT;
    FloatMath:    F(a) = float(mathFunction(in->d, F(b))); NEXT;
    IntMath:      I(a) = truncatedToInt(mathFunction(in->d, F(b))); NEXT;

    Jump:                  JUMP;
    JumpIntLess:           JUMP_IF(isLess(I(b), I(c)));
    JumpIntLessEqual:      JUMP_IF(!isLess(I(c), I(b)));
    JumpIntEqual:          JUMP_IF(isSame(I(b), I(c)));
    JumpIntNotEqual:       JUMP_IF(!isSame(I(b), I(c)));
    JumpFloatLess:         JUMP_IF(F(b) < F(c));
    JumpFloatLessEqual:    JUMP_IF(F(b) <= F(c));
    JumpFloatEqual:        JUMP_IF(truncatedToInt(F(b)) == truncatedToInt(F(c)));
    JumpFloatNotEqual:     JUMP_IF(truncatedToInt(F(b)) != truncatedToInt(F(c)));
    JumpFloatNotLess:      JUMP_IF(!(F(b) < F(c)));
    JumpFloatNotLessEqual: JUMP_IF(!(F(b) <= F(c)));
    JumpSame:              JUMP_IF(I(b) == I(c));
    StepUpLess:            I(b) = wrappedSum(I(b), 1); JUMP_IF(isLess(I(b), I(c)));
    StepUpLessEqual:       I(b) = wrappedSum(I(b), 1); JUMP_IF(!isLess(I(c), I(b)));
    StepDownGreater:       I(b) = wrappedSum(I(b), -1); JUMP_IF(isLess(I(c), I(b)));
    StepDownGreaterEqual:  I(b) = wrappedSum(I(b), -1); JUMP_IF(!isLess(I(b), I(c)));
    AddLess:
        I(b) = sumAsFloats(I(b), I(c));
        if (isLess(I(b), W[in[1].a].i)) JUMP;
        in++;
        NEXT;

// What follows it is done for element I(index) of `count`. A wrong subscript does `otherwise`.
#define FOR_ELEMENT(index, count, otherwise) \
    if (const uint32_t k = U(index); k >= (count)) { \
        showWrongSubscript(program, in, I(index), count); \
        otherwise; \
    } else
    LoadElement:        FOR_ELEMENT(c, COUNT(b), I(a) = 0) WORD(a) = W[FIRST(b) + k]; NEXT;
    LoadRoundedElement: FOR_ELEMENT(c, COUNT(b), I(a) = 0) I(a) = throughFloat(W[FIRST(b) + k].i); NEXT;
    StoreElement:       FOR_ELEMENT(b, COUNT(a), ) W[FIRST(a) + k] = WORD(c); NEXT;
    StoreRoundedElement: FOR_ELEMENT(b, COUNT(a), ) W[FIRST(a) + k].i = throughFloat(I(c)); NEXT;
    LoadMember:
        FOR_ELEMENT(c, COUNT(b), I(a) = 0) WORD(a) = W[FIRST(b) + k * SIZE(b) + in->d];
        NEXT;
    StoreMember:
        FOR_ELEMENT(b, COUNT(a), ) W[FIRST(a) + k * SIZE(a) + in->d] = WORD(c);
        NEXT;
    Element:
        FOR_ELEMENT(c, COUNT(b), U(a) = in->d ? program.discardPlace : 0)
            U(a) = FIRST(b) + k * SIZE(b);
        NEXT;
    ElementWord:
        FOR_ELEMENT(c, in[1].b, U(a) = in->d ? program.discardPlace : 0) U(a) = U(b) + in[1].a + k;
        in++;
        NEXT;
    Extra: NEXT;
    ElementsFrom: {
        ScriptWord rest[3] = {{.u = program.discardPlace}, {.u = 1}, W[in->b + 2]};
        FOR_ELEMENT(c, COUNT(b), std::fill_n(W + program.discardPlace, SIZE(b), ScriptWord{0})) {
            rest[0].u = FIRST(b) + k * SIZE(b);
            rest[1].u = COUNT(b) - k;
        }
        std::copy_n(rest, 3, &WORD(a));
        NEXT;
    }
    LoadAt:  WORD(a) = W[U(b) + in->c]; NEXT;
    StoreAt: W[U(a) + in->b] = WORD(c); NEXT;
    CopyAt:  std::memmove(AT(a), AT(b), in->c * sizeof *W); NEXT;

    VectorAdd:         addVectors(AT(a), AT(b), AT(c)); NEXT;
    VectorSubtract:    subtractVectors(AT(a), AT(b), AT(c)); NEXT;
    VectorCross:       crossProduct(AT(a), AT(b), AT(c)); NEXT;
    VectorScale:       scaleVector(AT(a), AT(b), F(c)); NEXT;
    VectorDivide:      divideVector(AT(a), AT(b), F(c)); NEXT;
    VectorDot:         F(a) = dotProduct(AT(b), AT(c)); NEXT;
    VectorTimesMatrix: vectorTimesMatrix(AT(a), AT(b), AT(c)); NEXT;
    MatrixTimesVector: matrixTimesVector(AT(a), AT(b), AT(c)); NEXT;
    MatrixTimesMatrix: matrixTimesMatrix(AT(a), AT(b), AT(c)); NEXT;
    SetMatrix:         setMatrix(AT(a), ScriptMatrix(in->d), &WORD(b)); NEXT;

    LoadLive:  WORD(a) = readLive(program.bindingTable->constants[in->b]); NEXT;
    StoreLive: writeLive(program.bindingTable->constants[in->a], WORD(b)); NEXT;
    LoadLiveElement: {
        const ScriptConstant& row = program.bindingTable->constants[in->b];
        FOR_ELEMENT(c, row.count, I(a) = 0) WORD(a) = readLive(row, k);
        NEXT;
    }
    LoadArgument:
        WORD(a) = in->b < runs.argument.size() ? runs.argument[in->b] : ScriptWord{0};
        NEXT;
    StoreArgument:
        if (in->a < runs.argument.size()) runs.argument[in->a] = WORD(b);
        NEXT;

    LoadChar: // the byte behind a text is 0
        FOR_ELEMENT(c, texts[U(b)].size() + 1, I(a) = 0) I(a) = uint8_t(texts[U(b)].c_str()[k]);
        NEXT;
    StoreChar:
        if (U(b) == texts[U(a)].size() && I(c) == 0) NEXT; // it has its 0 already
        FOR_ELEMENT(b, texts[U(a)].size(), ) texts[U(a)][k] = char(I(c));
        NEXT;
    CopyText:
        if (!copyText(texts, U(a), U(b))) showOutOfMemory(program, in);
        SPEND(texts[U(a)].size());
        NEXT;
    AllocateText:
        if (!allocateText(texts, U(a), I(b))) showOutOfMemory(program, in);
        SPEND(texts[U(a)].size());
        NEXT;
    FreeText:
        texts[U(a)] = {};
        NEXT;
    FillText:
        fillText(texts[U(a)], I(b), I(c));
        SPEND(texts[U(a)].size());
        NEXT;
    CopyBytes:
        copyBytes(texts[U(a)], texts[U(b)], I(c));
        SPEND(texts[U(a)].size());
        NEXT;

    CallForInt:
    CallForFloat: {
        if (!calls.enter(in->b, uint32_t(in - code), in->op == ScriptOp::CallForFloat, in->d)) {
            showTooDeep(program, in);
            goto stop;
        }
        const ScriptFunction& callee = program.functions[in->b];
        copyFew(W + callee.frame, &WORD(c), callee.paramWords);
        in = code + callee.entry;
        if (--jumpsLeft < 0) goto look;
        DISPATCH;
    }
    CallNative: {
        const BuiltinEntry& native = program.bindingTable->functions[in->b];
        passArguments(args, native.params, &WORD(c), program);
        ScriptCall call{args, program, int(calls.function), native, size_t(in - code)};
        runs.stackTop = calls.top(); // it may run script functions
        if (native.intFunction)
            I(a) = native.intFunction(call);
        else
            F(a) = native.floatFunction(call);
        runs.stackTop = bottom;
        if (runs.stopped) goto stop;
        std::fill_n(args, native.params.size(), ScriptArg{});
        in++;
        if ((jumpsLeft -= jumpsPerNative) < 0) goto look;
        DISPATCH;
    }
    JumpForFloat: JUMP_IF(calls.wantsFloat);
    ReturnInt:
    ReturnFloat: {
        ScriptWord result = WORD(a);
        const bool isFloat = in->op == ScriptOp::ReturnFloat;
        if (calls.wantsFloat && !isFloat) result.f = float(result.i);
        if (!calls.wantsFloat && isFloat) result.i = truncatedToInt(result.f);
        const uint32_t from = calls.leave();
        if (from == fromOutside) {
            runs.jumpsLeft = jumpsLeft;
            return result;
        }
        in = code + from;
        WORD(a) = result;
        NEXT;
    }
    // clang-format on
}

ScriptWord runFromOutside(ScriptProgram& program, int function, bool asFloat,
                          std::span<ScriptWord> runArgument) {
    ScriptRuns& runs = program.runs;
    if (function < 0 || size_t(function) >= program.functions.size()) return {0};
    if (runs.open == 0) {
        runs.stopped = runs.stoppedByHost = false;
        runs.begun = Clock::now();
    }
    if (runs.open == maxOpenRuns)
        showTooDeep(program, &program.code[program.functions[function].entry]);
    if (runs.stopped) return {0};
    if (!runs.stack) runs.stack = std::make_unique_for_overwrite<ScriptWord[]>(scriptStackWords);

    runs.open++;
    const std::span<ScriptWord> outer = std::exchange(runs.argument, runArgument);
    const ScriptWord result = run(program, function, asFloat);
    runs.argument = outer;
    runs.open--;
    if (runs.open == 0 && std::exchange(runs.late, false)) scriptHost.showLate(false);
    return runs.stopped ? ScriptWord{0} : result;
}

} // namespace

size_t lineOfCall(const ScriptCall& call) { return call.program.lines[call.instruction]; }

std::string faultOfCall(const ScriptCall& call, const std::string& fault) {
    return faultAt(call.program, call.instruction, fault);
}

void forgetShownFaults(ScriptProgram& program) {
    ScriptRuns& runs = program.runs;
    runs.wrongSubscriptShown = runs.depthShown = runs.memoryShown = false;
}

bool isScriptStopped(const ScriptProgram& program) { return program.runs.stopped; }

bool mayScriptContinue(ScriptProgram& program) {
    return !program.runs.stopped && mayContinue(program.runs);
}

int32_t runScriptFunction(ScriptProgram& program, int function, std::span<ScriptWord> runArgument) {
    return runFromOutside(program, function, false, runArgument).i;
}

float runScriptFunctionFloat(ScriptProgram& program, int function,
                             std::span<ScriptWord> runArgument) {
    return runFromOutside(program, function, true, runArgument).f;
}

} // namespace korvane
