// The machine computes with integer instructions wherever they give the same as the floats that
// the language prescribes. Here is the plain way beside it, at the values where the two could part.
#include <gtest/gtest.h>

#include <random>

#include "script/arithmetic.h"
#include "script/script.h"

using namespace korvane;

namespace {

using Op = ScriptOp;

// One instruction between two ints at the places 20 and 21. The function gives the word at 22; a
// jump skips the step that makes it 1.
struct Single {
    explicit Single(Op op, uint16_t d = 0) {
        program.words.resize(32);
        program.discardPlace = 16;
        program.functions.emplace_back();
        const bool jumps = op >= Op::Jump && op <= Op::JumpSame;
        program.code = {
            {op, d, jumps ? 2u : 22u, 20, 21}, {Op::IntStep, 0, 22, jumps}, {Op::ReturnInt, 0, 22}};
        program.lines.assign(program.code.size(), 1);
    }

    int32_t operator()(int32_t b, int32_t c) {
        program.words[20].i = b;
        program.words[21].i = c;
        program.words[22].i = 0;
        return runScriptFunction(program, 0);
    }

    ScriptProgram program;
};

std::vector<int32_t> telling() {
    std::vector<int32_t> values{INT32_MIN, INT32_MIN + 1, INT32_MAX, INT32_MAX - 63};
    for (const int32_t middle : {0, 4096, -4096, 1 << 23, -(1 << 23), 1 << 24, -(1 << 24), 1 << 25})
        for (int32_t k = -3; k <= 3; k++) values.push_back(middle + k);
    std::mt19937 random(1);
    for (int k = 0; k < 40; k++) values.push_back(int32_t(random()) >> (random() % 32));
    return values;
}

// Floats are equal when their whole parts are.
bool sameWholePart(float b, float c) { return truncatedToInt(b) == truncatedToInt(c); }

} // namespace

TEST(ScriptArithmetic, IntsComputeLikeFloats) {
    struct Case {
        const char* what;
        Op op;
        float (*judge)(float, float);
    };
    for (const auto& [what, op, judge] : std::vector<Case>{
             {"+", Op::AddIII, [](float b, float c) { return b + c; }},
             {"-", Op::SubtractIII, [](float b, float c) { return b - c; }},
             {"*", Op::MultiplyIII, [](float b, float c) { return b * c; }},
             {"/", Op::DivideIII, [](float b, float c) { return b / c; }},
             {"<", Op::JumpIntLess, [](float b, float c) { return float(!(b < c)); }},
             {"<=", Op::JumpIntLessEqual, [](float b, float c) { return float(!(b <= c)); }},
             {"==", Op::JumpIntEqual, [](float b, float c) { return float(!sameWholePart(b, c)); }},
             {"!=", Op::JumpIntNotEqual,
              [](float b, float c) { return float(sameWholePart(b, c)); }}}) {
        Single ours(op);
        for (const int32_t b : telling())
            for (const int32_t c : telling())
                ASSERT_EQ(ours(b, c), truncatedToInt(judge(float(b), float(c))))
                    << b << ' ' << what << ' ' << c;
    }
}

// In subscripts, int parameters and the like ints meet as ints, but variables are read rounded.
TEST(ScriptArithmetic, IntPlacesWrapAndNeverStopTheProgram) {
    const auto rounded = [](int32_t value) {
        return std::min(int64_t(float(value)), int64_t(INT32_MAX));
    };
    struct Case {
        const char* what;
        Op op;
        int64_t (*judge)(int64_t, int64_t);
    };
    for (const auto& [what, op, judge] : std::vector<Case>{
             {"+", Op::IntAdd, [](int64_t b, int64_t c) { return b + c; }},
             {"-", Op::IntSubtract, [](int64_t b, int64_t c) { return b - c; }},
             {"*", Op::IntMultiply, [](int64_t b, int64_t c) { return b * c; }},
             {"/", Op::IntDivide, [](int64_t b, int64_t c) { return c ? b / c : 999999; }},
             {"%", Op::IntRemainder, [](int64_t b, int64_t c) { return c ? b % c : 0; }}}) {
        Single asTheyAre(op), bothRounded(op, 3);
        for (const int32_t b : telling()) {
            for (const int32_t c : telling()) {
                ASSERT_EQ(asTheyAre(b, c), int32_t(judge(b, c))) << b << ' ' << what << ' ' << c;
                ASSERT_EQ(bothRounded(b, c), int32_t(judge(rounded(b), rounded(c))))
                    << b << ' ' << what << ' ' << c << ", both rounded";
            }
        }
    }
}

TEST(ScriptArithmetic, FloatsBecomeIntsThroughTheLowWord) {
    for (const auto& [value, whole] :
         std::vector<std::pair<float, int32_t>>{{2.9f, 2},
                                                {-2.9f, -2},
                                                {float(INT32_MAX), INT32_MAX},
                                                {4294967296.0f, 0},
                                                {3e9f, int32_t(3000000000u)},
                                                {0x1p62f, 0},
                                                {0x1p63f, 0},
                                                {-0x1p70f, 0},
                                                {INFINITY, 0},
                                                {NAN, 0}})
        EXPECT_EQ(truncatedToInt(value), whole) << value;
}
