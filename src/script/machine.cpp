// Runs compiled scripts.
#include <algorithm>
#include <chrono>
#include <cstring>

#include "script/arithmetic.h"
#include "script/script.h"
#include "script/vectors.h"

namespace korvane {

ScriptHost scriptHost;

namespace {

using Clock = std::chrono::steady_clock;

constexpr uint32_t stackWords = 1 << 20;
constexpr int maxOpenRuns = 100;           // each also takes room on the stack of the processor
constexpr size_t maxTextBytes = 64u << 20; // of all texts of a program
constexpr size_t smallText = 4096;         // not worth counting
constexpr auto hostInterval = std::chrono::milliseconds(4);

// The clock is read after so many jumps. What may take longer than a jump counts for several.
constexpr int32_t jumpsPerLook = 4096;
constexpr int32_t jumpsPerNative = 256;
constexpr uint32_t wordsPerJump = 16, bytesPerJump = 64;

constexpr uint32_t fromOutside = UINT32_MAX; // in place of the instruction that called

void show(const ScriptProgram& program, const ScriptInstruction* at, bool& shown,
          const std::string& fault) {
    if (shown || !scriptHost.showMessage) return;
    shown = true;
    const size_t line = program.lines[at - program.code.data()];
    scriptHost.showMessage("In line " + std::to_string(line) + " -> " + fault);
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
    if (scriptHost.mayContinue && !scriptHost.mayContinue()) runs.stopped = true;
    return !runs.stopped;
}

// Frames are a few words that were written a moment ago. Read together, as memcpy would, they keep
// the processor waiting.
void copyFew(ScriptWord* to, const ScriptWord* from, uint32_t count) {
    for (uint32_t k = 0; k < count; k++) to[k].u = static_cast<const volatile uint32_t&>(from[k].u);
}

void showTooDeep(ScriptProgram& program, const ScriptInstruction* at) {
    show(program, at, program.runs.depthShown, "calls are nested too deeply");
    program.runs.stopped = true;
}

// Whether a text may get this size, which need not be its own yet.
bool fits(ScriptProgram& program, const ScriptInstruction* at, uint32_t text, size_t size) {
    if (size <= smallText) return true;
    size_t total = size;
    for (const std::string& other : program.texts) total += other.size();
    total -= program.texts[text].size();
    if (total <= maxTextBytes) return true;
    show(program, at, program.runs.memoryShown, "the texts take too much memory");
    return false;
}

bool isLess(int32_t a, int32_t b) { return exactAsFloats(a, b) ? a < b : float(a) < float(b); }
bool isSame(int32_t a, int32_t b) {
    return exactAsFloats(a, b) ? a == b : throughFloat(a) == throughFloat(b);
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
ScriptWord readLive(const ScriptConstant& row) {
    ScriptWord word;
    std::memcpy(&word, row.live, sizeof word);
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

void passArguments(ScriptArg* args, const std::vector<ScriptKind>& params, const ScriptWord* words,
                   const std::vector<std::string>& texts) {
    for (size_t k = 0; k < params.size(); k++) {
        if (params[k] == ScriptKind::Int)
            args[k].intValue = words[k].i;
        else if (params[k] == ScriptKind::Float)
            args[k].floatValue = words[k].f;
        else
            args[k].string = texts[words[k].u].c_str();
    }
}

// The open calls of a run. The stack holds for each: the words of its frame that it displaced, if
// the function was running already, then their number, the place of the call and the caller.
class Calls {
public:
    Calls(ScriptProgram& program, uint32_t first)
        : function(first), functions_(program.functions.data()), words_(program.words.data()),
          stack_(program.runs.stack.get()), top_(stack_ + program.runs.stackTop) {}

    uint32_t function;       // that runs now
    bool wantsFloat = false; // its caller does

    uint32_t top() const { return uint32_t(top_ - stack_); }

    // A function that calls itself keeps `inUse` words. False when there is no room left.
    bool enter(uint32_t callee, uint32_t from, bool asFloat, uint32_t inUse) {
        ScriptFunction& f = functions_[callee];
        const uint32_t saved = !f.running ? 0 : callee == function ? inUse : f.frameWords;
        if (top() + saved + 3 > stackWords) return false;
        f.running++;
        copyFew(top_, words_ + f.frame, saved);
        top_ += saved + 3;
        top_[-3].u = saved;
        top_[-2].u = from;
        top_[-1].u = function * 2 + wantsFloat;
        function = callee;
        wantsFloat = asFloat;
        return true;
    }

    // Gives the place of the call.
    uint32_t leave() {
        ScriptFunction& f = functions_[function];
        const uint32_t saved = top_[-3].u, from = top_[-2].u;
        function = top_[-1].u / 2;
        wantsFloat = top_[-1].u % 2;
        top_ -= saved + 3;
        copyFew(words_ + f.frame, top_, saved);
        f.running--;
        return from;
    }

private:
    ScriptFunction* functions_;
    ScriptWord* words_;
    ScriptWord *stack_, *top_;
};

// Runs a function from its call to its return. Every instruction ends with a jump of its own to
// the next one, which processors foresee better than one that all of them share.
ScriptWord run(ScriptProgram& program, uint32_t function, bool wantsFloat) {
#define X(name) &&name,
#define ARITHMETIC(name)                                                                           \
    &&name##III, &&name##IIF, &&name##IFI, &&name##IFF, &&name##FII, &&name##FIF, &&name##FFI,     \
        &&name##FFF,
    static const void* const labels[] = {KORVANE_SCRIPT_OPS(X, ARITHMETIC)};
#undef X
#undef ARITHMETIC

    ScriptRuns& runs = program.runs;
    ScriptWord* const W = program.words.data();
    const ScriptInstruction* const code = program.code.data();
    const ScriptInstruction* in = code + program.functions[function].entry;
    int32_t jumpsLeft = runs.jumpsLeft;
    const uint32_t bottom = runs.stackTop;
    ScriptArg args[maxScriptParams];

    Calls calls(program, function);

// The operands of the instruction as int, float, unsigned number, and what a ref leads to.
#define I(operand) W[in->operand].i
#define F(operand) W[in->operand].f
#define U(operand) W[in->operand].u
#define AT(operand) (W + W[in->operand].u)

#define DISPATCH goto* labels[size_t(in->op)]
#define NEXT                                                                                       \
    do {                                                                                           \
        in++;                                                                                      \
        DISPATCH;                                                                                  \
    } while (false)
#define JUMP                                                                                       \
    do {                                                                                           \
        in = code + in->a;                                                                         \
        if (--jumpsLeft < 0) goto look;                                                            \
        DISPATCH;                                                                                  \
    } while (false)
#define JUMP_IF(condition)                                                                         \
    if (condition) JUMP;                                                                           \
    NEXT
#define WRONG_SUBSCRIPT(subscript, count) showWrongSubscript(program, in, subscript, count)

    if (!calls.enter(function, fromOutside, wantsFloat, program.functions[function].frameWords)) {
        showTooDeep(program, in);
        return {0};
    }
    std::fill_n(W + program.functions[function].frame, program.functions[function].paramWords,
                ScriptWord{0});
    DISPATCH;

look:
    jumpsLeft = jumpsPerLook;
    if (!mayContinue(runs)) goto stop;
    DISPATCH;

stop:
    while (calls.top() > bottom) calls.leave();
    return {0};

Copy:
    W[in->a] = W[in->b];
    NEXT;
Round:
    I(a) = throughFloat(I(b));
    NEXT;
IntToFloat:
    F(a) = float(I(b));
    NEXT;
FloatToInt:
    I(a) = truncatedToInt(F(b));
    NEXT;
CopyWords:
    std::memmove(W + in->a, W + in->b, in->c * sizeof *W);
    jumpsLeft -= int32_t(in->c / wordsPerJump);
    NEXT;

#define ARITHMETIC(name, sign)                                                                     \
    name##IIF : I(a) = truncatedToInt(float(I(b)) sign F(c));                                      \
    NEXT;                                                                                          \
    name##IFI : I(a) = truncatedToInt(F(b) sign float(I(c)));                                      \
    NEXT;                                                                                          \
    name##IFF : I(a) = truncatedToInt(F(b) sign F(c));                                             \
    NEXT;                                                                                          \
    name##FII : F(a) = float(I(b)) sign float(I(c));                                               \
    NEXT;                                                                                          \
    name##FIF : F(a) = float(I(b)) sign F(c);                                                      \
    NEXT;                                                                                          \
    name##FFI : F(a) = F(b) sign float(I(c));                                                      \
    NEXT;                                                                                          \
    name##FFF : F(a) = F(b) sign F(c);                                                             \
    NEXT;
    ARITHMETIC(Add, +)
    ARITHMETIC(Subtract, -)
    ARITHMETIC(Multiply, *)
    ARITHMETIC(Divide, /)
#undef ARITHMETIC

AddIII : {
    const int32_t b = I(b), c = I(c), sum = wrappedSum(b, c);
    I(a) = exactAsFloats(b, c, sum) ? sum : truncatedToInt(float(b) + float(c));
    NEXT;
}
SubtractIII : {
    const int32_t b = I(b), c = I(c), difference = wrappedDifference(b, c);
    I(a) = exactAsFloats(b, c, difference) ? difference : truncatedToInt(float(b) - float(c));
    NEXT;
}
MultiplyIII : {
    const int32_t b = I(b), c = I(c);
    const int64_t product = int64_t(b) * c;
    I(a) = std::abs(product) < 1 << 24 ? int32_t(product) : truncatedToInt(float(b) * float(c));
    NEXT;
}
DivideIII:
    I(a) = truncatedToInt(float(I(b)) / float(I(c)));
    NEXT;

#define READ_ROUNDED                                                                               \
    int32_t b = I(b), c = I(c);                                                                    \
    if (!exactAsFloats(b, c)) {                                                                    \
        if (in->d & 1) b = throughFloat(b);                                                        \
        if (in->d & 2) c = throughFloat(c);                                                        \
    }
IntAdd : {
    READ_ROUNDED
    I(a) = wrappedSum(b, c);
    NEXT;
}
IntSubtract : {
    READ_ROUNDED
    I(a) = wrappedDifference(b, c);
    NEXT;
}
IntMultiply : {
    READ_ROUNDED
    I(a) = wrappedProduct(b, c);
    NEXT;
}
IntDivide : {
    READ_ROUNDED
    I(a) = quotient(b, c, in->d & 4 ? 99999999 : 999999);
    NEXT;
}
IntRemainder : {
    READ_ROUNDED
    I(a) = remainder(b, c);
    NEXT;
}
IntStep:
    I(a) = wrappedSum(I(a), int32_t(in->b));
    NEXT;
IntAbs : {
    const int32_t b = in->d & 1 ? throughFloat(I(b)) : I(b);
    I(a) = b < 0 ? wrappedDifference(0, b) : b;
    NEXT;
}
FloatAbs:
    F(a) = std::fabs(F(b));
    NEXT;
FloatMath:
    F(a) = float(mathFunction(in->d, F(b)));
    NEXT;
IntMath:
    I(a) = truncatedToInt(mathFunction(in->d, F(b)));
    NEXT;

Jump:
    JUMP;
JumpIntLess:
    JUMP_IF(isLess(I(b), I(c)));
JumpIntLessEqual:
    JUMP_IF(!isLess(I(c), I(b)));
JumpIntEqual:
    JUMP_IF(isSame(I(b), I(c)));
JumpIntNotEqual:
    JUMP_IF(!isSame(I(b), I(c)));
JumpFloatLess:
    JUMP_IF(F(b) < F(c));
JumpFloatLessEqual:
    JUMP_IF(F(b) <= F(c));
JumpFloatEqual:
    JUMP_IF(truncatedToInt(F(b)) == truncatedToInt(F(c)));
JumpFloatNotEqual:
    JUMP_IF(truncatedToInt(F(b)) != truncatedToInt(F(c)));
JumpFloatNotLess:
    JUMP_IF(!(F(b) < F(c)));
JumpFloatNotLessEqual:
    JUMP_IF(!(F(b) <= F(c)));
JumpSame:
    JUMP_IF(I(b) == I(c));
StepUpLess:
    I(b) = wrappedSum(I(b), 1);
    JUMP_IF(isLess(I(b), I(c)));
StepUpLessEqual:
    I(b) = wrappedSum(I(b), 1);
    JUMP_IF(!isLess(I(c), I(b)));
StepDownGreater:
    I(b) = wrappedDifference(I(b), 1);
    JUMP_IF(isLess(I(c), I(b)));
StepDownGreaterEqual:
    I(b) = wrappedDifference(I(b), 1);
    JUMP_IF(!isLess(I(b), I(c)));

AddLess : {
    const int32_t b = I(b), c = I(c), sum = wrappedSum(b, c), limit = W[in[1].a].i;
    if (exactAsFloats(b, c, sum, limit)) {
        I(b) = sum;
        if (sum < limit) JUMP;
    } else {
        I(b) = truncatedToInt(float(b) + float(c));
        if (isLess(I(b), limit)) JUMP;
    }
    in++;
    NEXT;
}

// An array at operand x: its first word, the number of its elements, the words of each.
#define FIRST(x) W[in->x].u
#define COUNT(x) W[in->x + 1].u
#define SIZE(x) W[in->x + 2].u
LoadElement : {
    const uint32_t k = U(c);
    if (k < COUNT(b)) {
        W[in->a] = W[FIRST(b) + k];
    } else {
        WRONG_SUBSCRIPT(I(c), COUNT(b));
        I(a) = 0;
    }
    NEXT;
}
LoadRoundedElement : {
    const uint32_t k = U(c);
    if (k < COUNT(b)) {
        I(a) = throughFloat(W[FIRST(b) + k].i);
    } else {
        WRONG_SUBSCRIPT(I(c), COUNT(b));
        I(a) = 0;
    }
    NEXT;
}
StoreElement : {
    const uint32_t k = U(b);
    if (k < COUNT(a))
        W[FIRST(a) + k] = W[in->c];
    else
        WRONG_SUBSCRIPT(I(b), COUNT(a));
    NEXT;
}
StoreRoundedElement : {
    const uint32_t k = U(b);
    if (k < COUNT(a))
        W[FIRST(a) + k].i = throughFloat(I(c));
    else
        WRONG_SUBSCRIPT(I(b), COUNT(a));
    NEXT;
}
LoadMember : {
    const uint32_t k = U(c);
    if (k < COUNT(b)) {
        W[in->a] = W[FIRST(b) + k * SIZE(b) + in->d];
    } else {
        WRONG_SUBSCRIPT(I(c), COUNT(b));
        I(a) = 0;
    }
    NEXT;
}
StoreMember : {
    const uint32_t k = U(b);
    if (k < COUNT(a))
        W[FIRST(a) + k * SIZE(a) + in->d] = W[in->c];
    else
        WRONG_SUBSCRIPT(I(b), COUNT(a));
    NEXT;
}
Element : {
    const uint32_t k = U(c);
    if (k < COUNT(b)) {
        U(a) = FIRST(b) + k * SIZE(b);
    } else {
        WRONG_SUBSCRIPT(I(c), COUNT(b));
        U(a) = in->d ? program.discardPlace : 0;
    }
    NEXT;
}
ElementWord : {
    const uint32_t k = U(c);
    const ScriptInstruction& member = in[1];
    if (k < member.b) {
        U(a) = U(b) + member.a + k;
    } else {
        WRONG_SUBSCRIPT(I(c), member.b);
        U(a) = in->d ? program.discardPlace : 0;
    }
    in++;
    NEXT;
}
Extra:
    NEXT;
ElementsFrom : {
    const uint32_t k = U(c), first = FIRST(b), count = COUNT(b), size = SIZE(b);
    ScriptWord* const to = W + in->a;
    if (k < count) {
        to[0].u = first + k * size;
        to[1].u = count - k;
    } else {
        WRONG_SUBSCRIPT(I(c), count);
        to[0].u = program.discardPlace;
        to[1].u = 1;
    }
    to[2].u = size;
    NEXT;
}
LoadAt:
    W[in->a] = W[U(b) + in->c];
    NEXT;
StoreAt:
    W[U(a) + in->b] = W[in->c];
    NEXT;
CopyAt:
    std::memmove(AT(a), AT(b), in->c * sizeof *W);
    NEXT;

VectorAdd : {
    const ScriptWord *b = AT(b), *c = AT(c);
    setVector(AT(a), b[0].f + c[0].f, b[1].f + c[1].f, b[2].f + c[2].f);
    NEXT;
}
VectorSubtract : {
    const ScriptWord *b = AT(b), *c = AT(c);
    setVector(AT(a), b[0].f - c[0].f, b[1].f - c[1].f, b[2].f - c[2].f);
    NEXT;
}
VectorCross:
    crossProduct(AT(a), AT(b), AT(c));
    NEXT;
VectorScale : {
    const ScriptWord* b = AT(b);
    const float c = F(c);
    setVector(AT(a), b[0].f * c, b[1].f * c, b[2].f * c);
    NEXT;
}
VectorDivide : {
    const ScriptWord* b = AT(b);
    const float c = F(c);
    setVector(AT(a), b[0].f / c, b[1].f / c, b[2].f / c);
    NEXT;
}
VectorDot:
    F(a) = dotProduct(AT(b), AT(c));
    NEXT;
VectorTimesMatrix:
    vectorTimesMatrix(AT(a), AT(b), AT(c));
    NEXT;
MatrixTimesVector:
    matrixTimesVector(AT(a), AT(b), AT(c));
    NEXT;
MatrixTimesMatrix:
    matrixTimesMatrix(AT(a), AT(b), AT(c));
    NEXT;
SetMatrix : {
    const ScriptWord* b = W + in->b;
    setMatrix(AT(a), ScriptMatrix(in->d), b[0].f, b[1].f, b[2].f);
    NEXT;
}

LoadLive:
    W[in->a] = readLive(program.bindings->constants[in->b]);
    NEXT;
StoreLive:
    writeLive(program.bindings->constants[in->a], W[in->b]);
    NEXT;

LoadChar : {
    const std::string& text = program.texts[U(b)];
    const uint32_t k = U(c);
    if (k <= text.size()) {
        I(a) = uint8_t(text.c_str()[k]);
    } else {
        WRONG_SUBSCRIPT(I(c), text.size());
        I(a) = 0;
    }
    NEXT;
}
StoreChar : {
    std::string& text = program.texts[U(a)];
    const uint32_t k = U(b);
    const char c = char(I(c));
    if (k < text.size())
        text[k] = c;
    else if (k > text.size() || c != 0) // the end has its 0 already
        WRONG_SUBSCRIPT(I(b), text.size());
    NEXT;
}
CopyText : {
    const std::string& from = program.texts[U(b)];
    if (U(a) != U(b) && fits(program, in, U(a), from.size())) program.texts[U(a)] = from;
    jumpsLeft -= int32_t(from.size() / bytesPerJump);
    NEXT;
}
AllocateText : {
    const size_t size = std::max(I(b), 0);
    std::string& text = program.texts[U(a)];
    if (!fits(program, in, U(a), size))
        text = {};
    else if (size > text.capacity())
        text = std::string(size, '\0');
    else
        text.assign(size, '\0');
    jumpsLeft -= int32_t(size / bytesPerJump);
    NEXT;
}
FreeText:
    program.texts[U(a)] = {};
    NEXT;
FillText : {
    std::string& text = program.texts[U(a)];
    const size_t count = std::min<size_t>(std::max(I(c), 0), text.size());
    std::fill_n(text.begin(), count, char(I(b)));
    jumpsLeft -= int32_t(count / bytesPerJump);
    NEXT;
}
CopyBytes : {
    std::string& to = program.texts[U(a)];
    const std::string& from = program.texts[U(b)];
    const size_t count = std::min({size_t(std::max(I(c), 0)), to.size(), from.size()});
    std::memmove(to.data(), from.data(), count);
    jumpsLeft -= int32_t(count / bytesPerJump);
    NEXT;
}

CallForInt:
CallForFloat : {
    if (!calls.enter(in->b, uint32_t(in - code), in->op == ScriptOp::CallForFloat, in->d)) {
        showTooDeep(program, in);
        goto stop;
    }
    const ScriptFunction& f = program.functions[in->b];
    copyFew(W + f.frame, W + in->c, f.paramWords);
    in = code + f.entry;
    if (--jumpsLeft < 0) goto look;
    DISPATCH;
}
CallNative : {
    const ScriptBuiltin& native = program.bindings->functions[in->b];
    passArguments(args, native.params, W + in->c, program.texts);
    ScriptCall call{args, program, int(calls.function)};
    runs.stackTop = calls.top();
    if (native.intFunction)
        I(a) = native.intFunction(call);
    else
        F(a) = native.floatFunction(call);
    runs.stackTop = bottom;
    if (runs.stopped) goto stop;
    std::fill_n(args, native.params.size(), ScriptArg{});
    jumpsLeft -= jumpsPerNative;
    NEXT;
}

JumpForFloat:
    JUMP_IF(calls.wantsFloat);
ReturnInt:
ReturnFloat : {
    ScriptWord result = W[in->a];
    const bool isFloat = in->op == ScriptOp::ReturnFloat;
    if (calls.wantsFloat && !isFloat) result.f = float(result.i);
    if (!calls.wantsFloat && isFloat) result.i = truncatedToInt(result.f);
    const uint32_t from = calls.leave();
    if (from == fromOutside) {
        runs.jumpsLeft = jumpsLeft;
        return result;
    }
    in = code + from;
    W[in->a] = result;
    NEXT;
}
}

ScriptWord runFromOutside(ScriptProgram& program, int function, bool wantsFloat) {
    ScriptRuns& runs = program.runs;
    if (function < 0 || size_t(function) >= program.functions.size()) return {0};
    if (runs.open == 0) runs.stopped = false;
    if (runs.open == maxOpenRuns) {
        showTooDeep(program, &program.code[program.functions[function].entry]);
    }
    if (runs.stopped) return {0};
    if (!runs.stack) runs.stack = std::make_unique_for_overwrite<ScriptWord[]>(stackWords);

    runs.open++;
    const ScriptWord result = run(program, function, wantsFloat);
    runs.open--;
    return runs.stopped ? ScriptWord{0} : result;
}

} // namespace

int32_t runScriptFunction(ScriptProgram& program, int function) {
    return runFromOutside(program, function, false).i;
}

float runScriptFunctionFloat(ScriptProgram& program, int function) {
    return runFromOutside(program, function, true).f;
}

} // namespace korvane
