// The instructions that scripts are compiled to. All numbers of a program lie in one array of
// 32-bit words, W below; an operand is a place in it, so nothing is looked up while running.
//
// a, b and c are operands; d is a small one. I[x], F[x]: the word at x as int or float.
// The language computes with 32-bit floats wherever a value is assigned or compared, ints
// included, and truncates when an int takes the result:
//   rounded(i)  an int read through a float, the same up to 16777216 either side of 0
//   toInt(f)    truncated through 64 bits, low word kept; 0 for NaN and anything beyond
// Integer instructions may stand in wherever they give the same result.
//
// An array or struct is known by three words at x: the place of its first word, its element
// count, and the words of one element. A "ref" is a word that holds the place of an element, so
// the first of these three serves as a ref to element 0. A wrong subscript reads 0, stores
// nothing, and is shown the first time. All operands are read before the result is written.
#pragma once

#include <cstdint>

namespace korvane {

// X(name): an instruction. ARITHMETIC(name): eight of them, in the order III IIF IFI IFF FII FIF
// FFI FFF; the letters are the types of a, b and c.
// clang-format off
#define KORVANE_SCRIPT_OPS(X, ARITHMETIC) \
    X(Copy)        /* W[a] = W[b] */ \
    X(Round)       /* I[a] = rounded(I[b]) */ \
    X(IntToFloat)  /* F[a] = I[b] */ \
    X(FloatToInt)  /* I[a] = toInt(F[b]) */ \
    X(CopyWords)   /* c words from place b on to place a */ \
    /* a = b + c and so on as floats, toInt when a is an int */ \
    ARITHMETIC(Add) ARITHMETIC(Subtract) ARITHMETIC(Multiply) ARITHMETIC(Divide) \
    /* Integer arithmetic, wrapping. d bit 0: b is read rounded, bit 1: c is. */ \
    X(IntAdd) X(IntSubtract) X(IntMultiply) \
    X(IntDivide)     /* by 0: 999999, with d bit 2 99999999 */ \
    X(IntRemainder)  /* by 0: 0 */ \
    X(IntStep)       /* I[a] += (int)b, exact */ \
    X(IntAbs)        /* I[a] = |I[b]|, b read rounded with d bit 0 */ \
    X(FloatAbs)      /* F[a] = |F[b]| */ \
    X(FloatMath)     /* F[a] = ScriptMath d of F[b], computed in double */ \
    X(IntMath)       /* I[a] = the same, truncated from the double */ \
    /* Jumps go to instruction a. Ints are compared rounded; == and != compare whole parts. */ \
    X(Jump) \
    X(JumpIntLess)   /* when I[b] < I[c] */ \
    X(JumpIntLessEqual) X(JumpIntEqual) X(JumpIntNotEqual) \
    X(JumpFloatLess) /* when F[b] < F[c] */ \
    X(JumpFloatLessEqual) X(JumpFloatEqual) X(JumpFloatNotEqual) \
    X(JumpFloatNotLess) X(JumpFloatNotLessEqual)  /* also when one is NaN */ \
    X(JumpSame)              /* when I[b] == I[c], bit for bit: the cases of a switch */ \
    X(StepUpLess)            /* I[b]++, then as JumpIntLess: the end of most loops */ \
    X(StepUpLessEqual) \
    X(StepDownGreater)       /* I[b]--, then jump when I[b] > I[c] */ \
    X(StepDownGreaterEqual) \
    X(AddLess)               /* I[b] += I[c] as AddIII, then as JumpIntLess: I[b] < I[a of Extra] */ \
    /* Elements and members. */ \
    X(LoadElement)         /* W[a] = element I[c] of the array at b, of one word each */ \
    X(LoadRoundedElement)  /* I[a] = the same, rounded */ \
    X(StoreElement)        /* element I[b] of the array at a = W[c] */ \
    X(StoreRoundedElement) /* the same with rounded(I[c]) */ \
    X(LoadMember)          /* W[a] = word d of element I[c] of the array at b */ \
    X(StoreMember)         /* word d of element I[b] of the array at a = W[c] */ \
    X(Element)             /* W[a] = ref to element I[c] of the array at b; d = 1: to store in */ \
    X(ElementWord)         /* W[a] = ref to word I[c] of a member array of ref b; the Extra */ \
                           /* that follows tells its first word in a and its count in b */ \
    X(Extra)               /* operands of the instruction before it */ \
    X(ElementsFrom)        /* the three words at a describe the array at b from element I[c] on */ \
    X(LoadAt)              /* W[a] = the word c after ref b */ \
    X(StoreAt)             /* the word b after ref a = W[c] */ \
    X(CopyAt)              /* c words from ref b on to ref a */ \
    /* Vectors (3 floats) and matrices (16, row by row): a, b and c are refs unless told. */ \
    X(VectorAdd) X(VectorSubtract) X(VectorCross) \
    X(VectorScale) X(VectorDivide) /* a = b * F[c], a = b / F[c] */ \
    X(VectorDot)                   /* F[a] = b | c */ \
    X(VectorTimesMatrix)           /* translation in m12 to m14 */ \
    X(MatrixTimesVector)           /* translation in m3, m7 and m11 */ \
    X(MatrixTimesMatrix) \
    X(SetMatrix)                   /* a = ScriptMatrix d made of F[b], F[b+1], F[b+2] */ \
    /* Live constants, by their row in the binding table. */ \
    X(LoadLive)   /* W[a] = the word of row b */ \
    X(StoreLive)  /* the word of row a = W[b], kept within its range; none when read-only */ \
    X(LoadLiveElement) /* W[a] = element I[c] of the array of row b */ \
    X(LoadArgument)    /* W[a] = value b of the run argument, 0 when there is none */ \
    X(StoreArgument)   /* value a of the run argument = W[b] */ \
    /* Texts: a and b are words with a text's number in ScriptProgram::texts. */ \
    X(LoadChar)     /* I[a] = byte I[c] of text b, 0 to 255; right behind its end 0 */ \
    X(StoreChar)    /* byte I[b] of text a = I[c] */ \
    X(CopyText)     /* text a = text b */ \
    X(AllocateText) /* text a = I[b] bytes of 0 */ \
    X(FreeText)     /* text a = "" */ \
    X(FillText)     /* the first I[c] bytes of text a = I[b] */ \
    X(CopyBytes)    /* the first I[c] bytes of text b to text a */ \
    /* Calls. The arguments lie in the words from c on, just as the callee's parameters do. */ \
    /* A function that is running already has its frame saved; d words when it calls itself. */ \
    X(CallForInt)   /* I[a] = function b */ \
    X(CallForFloat) /* F[a] = function b */ \
    X(CallNative)   /* W[a] = row b of the binding table, int or float as the row is */ \
    X(JumpForFloat) /* to a when the caller wants a float */ \
    X(ReturnInt)    /* I[a], made a float when the caller wants one */ \
    X(ReturnFloat)  /* F[a], toInt when the caller wants an int */
// clang-format on

enum class ScriptOp : uint16_t {
#define X(name) name,
#define ARITHMETIC(name)                                                                           \
    name##III, name##IIF, name##IFI, name##IFF, name##FII, name##FIF, name##FFI, name##FFF,
    KORVANE_SCRIPT_OPS(X, ARITHMETIC)
#undef ARITHMETIC
#undef X
};

enum class ScriptMath : uint16_t { Cos, Sin, Sqrt, Acos, Asin };
enum class ScriptMatrix : uint16_t { Identity, Rotation, Translation, Scaling };

struct ScriptInstruction {
    ScriptOp op;
    uint16_t d = 0;
    uint32_t a = 0, b = 0, c = 0;
};

} // namespace korvane
