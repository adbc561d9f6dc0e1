#include "effects/functions.h"

#include <algorithm>

namespace korvane {
namespace {

using Compiler = ProgramCompiler;
using Values = const std::vector<Operand>&;

constexpr char opcodeMax[] = "max", opcodeMin[] = "min", opcodeSge[] = "sge", opcodeSlt[] = "slt",
               opcodeMul[] = "mul", opcodeMulX2[] = "mul_x2", opcodeMulX4[] = "mul_x4",
               opcodeMulSat[] = "mul_sat", opcodeDp3[] = "dp3", opcodeDp3Sat[] = "dp3_sat",
               opcodeLrp[] = "lrp", opcodeLrpSat[] = "lrp_sat", opcodeLit[] = "lit",
               opcodeLog[] = "log", opcodeExp[] = "exp";

// Functions that are one instruction.
template <const char* opcode>
Operand instruction(Compiler& to, const Operand& target, Values values) {
    if (values.size() == 1) to.emitEffectInstruction(opcode, target, {values[0]});
    if (values.size() == 2) to.emitEffectInstruction(opcode, target, {values[0], values[1]});
    if (values.size() == 3)
        to.emitEffectInstruction(opcode, target, {values[0], values[1], values[2]});
    return asSource(target);
}

Operand dotOfBiased(Compiler& to, const Operand& target, Values values) {
    Operand a = values[0], b = values[1];
    a.biased = b.biased = true;
    to.emitEffectInstruction("dp3", target, {a, b});
    return asSource(target);
}

Operand coordinates(Compiler& to, const Operand& target, Values values) {
    to.emitEffectInstruction(
        "texcrd", target.components.empty() ? withComponents(target, "rgb") : target, {values[0]});
    return asSource(target);
}

// --- Lengths ------------------------------------------------------------------------------------

Operand reciprocalRoot(Compiler& to, const Operand&, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("rsq", t, {scalar(values[0])});
    return t;
}

Operand reciprocal(Compiler& to, const Operand& target, Values values) {
    to.emitEffectInstruction("rcp", target, {scalar(values[0])});
    return asSource(target);
}

// A value that stands in all components has a length of sqrt(3) times itself.
Operand normalise(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("dp3", t, {values[0], values[0]});
    to.emitEffectInstruction("rsq", t, {scalar(t)});
    to.emitEffectInstruction("mul", target, {values[0], t});
    return asSource(target);
}

Operand length(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("dp3", t, {values[0], values[0]});
    to.emitEffectInstruction("rsq", t, {scalar(t)});
    to.emitEffectInstruction("rcp", target, {scalar(t)});
    return asSource(target);
}

Operand reciprocalLength(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("dp3", t, {values[0], values[0]});
    to.emitEffectInstruction("rsq", target, {scalar(t)});
    return asSource(target);
}

Operand absolute(Compiler& to, const Operand& target, Values values) {
    to.emitEffectInstruction("max", target, {values[0], negated(values[0])});
    return asSource(target);
}

// --- Planes and frames --------------------------------------------------------------------------

// a without its share along b.
Operand tangential(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("dp3", t, {values[0], values[1]});
    to.emitEffectInstruction("mad", target, {negated(t), values[1], values[0]});
    return asSource(target);
}

// The plane with this normal through this point.
Operand planeEquation(Compiler& to, const Operand& target, Values values) {
    const bool direct = target.components.empty() && target.name != values[0].name;
    const Operand plane = direct ? target : to.allocateScratchTemp();
    to.emitEffectInstruction("dp3", plane, {values[0], negated(values[1])});
    to.emitEffectInstruction("mov", withComponents(plane, "xyz"), {values[0]});
    return plane;
}

Operand planeDistance(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("mov", t, {values[0]});
    to.emitEffectInstruction("mov", withComponents(t, "w"), {to.constant("trigo_cst", "z")});
    to.emitEffectInstruction("dp4", target, {t, values[1]});
    return asSource(target);
}

// Two vectors by two weights, then by a matrix.
template <int rows>
Operand interpolation(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    const Operand sum = rows == 4 ? t : withComponents(t, "xyz");
    to.emitEffectInstruction("mul", sum, {values[0], values[2]});
    to.emitEffectInstruction("mad", sum, {values[1], values[3], t});
    const Operand result =
        rows == 4 || target.components.empty() ? target : to.allocateScratchTemp();
    to.emitMatrixProduct(rows, result, t, values[4]);
    return asSource(result);
}

// --- Angles -------------------------------------------------------------------------------------

Operand firstOf(const Operand& value) {
    return value.components.empty() ? withComponents(value, "x") : value;
}

// A number goes to x and then to the other components, or where the target says.
template <class Write>
Operand writeScalar(Compiler& to, const Operand& target, Write write) {
    if (!target.components.empty()) {
        write(target);
        return asSource(target);
    }
    const Operand x = withComponents(target, "x");
    write(x);
    to.emitEffectInstruction("mov", withComponents(target, "yzw"), {x});
    return target;
}

// z - z^3/6 + z^5/120 with the angle folded into 0 to pi/2. The cosine is the sine of the angle
// plus pi/2; "shift" adds another pi, which the reduction takes away.
Operand writeSine(Compiler& to, const Operand& target, const Operand& angle,
                  std::string_view shift) {
    const Operand t = to.allocateScratchTemp(), u = to.allocateScratchTemp();
    const Operand tx = withComponents(t, "x"), ty = withComponents(t, "y"),
                  tz = withComponents(t, "z"), tw = withComponents(t, "w"),
                  ux = withComponents(u, "x"), uy = withComponents(u, "y"),
                  uz = withComponents(u, "z"), uw = withComponents(u, "w");
    const Operand zero = to.constant("trigo_cst", "x"), halfPi = to.constant("trigo_cst", "y"),
                  one = to.constant("trigo_cst", "z"), pi = to.constant("trigo_cst", "w");

    to.emitEffectInstruction("add", ux, {firstOf(angle), to.constant("trigo_mod", shift)});
    to.emitEffectInstruction("mul", ux, {ux, to.constant("trigo_mod", "y")});
    to.emitEffectInstruction("expp", ty, {ux});
    to.emitEffectInstruction(
        "mad", uw, {ty, to.constant("trigo_mod", "z"), negated(to.constant("trigo_mod", "x"))});
    to.emitEffectInstruction("sge", ux, {uw, zero});
    to.emitEffectInstruction("add", ty, {one, negated(ux)});
    to.emitEffectInstruction("mul", tx, {uw, ux});
    to.emitEffectInstruction("mad", tx, {negated(uw), ty, tx});
    to.emitEffectInstruction("sge", ty, {tx, halfPi});
    to.emitEffectInstruction("add", tz, {pi, negated(tx)});
    to.emitEffectInstruction("add", tw, {one, negated(ty)});
    to.emitEffectInstruction("mul", uy, {tx, tw});
    to.emitEffectInstruction("mad", uy, {tz, ty, uy});
    to.emitEffectInstruction("slt", uz, {uw, zero});
    to.emitEffectInstruction("add", ux, {ux, negated(uz)});
    to.emitEffectInstruction("mul", tx, {uy, uy});
    to.emitEffectInstruction("mul", ty, {tx, uy});
    to.emitEffectInstruction("mul", tz, {tx, ty});
    to.emitEffectInstruction("mad", tx, {negated(ty), to.constant("trigo_cst2", "x"), uy});
    to.emitEffectInstruction("mad", tx, {tz, to.constant("trigo_cst2", "y"), tx});
    return writeScalar(to, target, [&](const Operand& x) {
        to.emitEffectInstruction("mul", x, {ux, tx});
    });
}

Operand sine(Compiler& to, const Operand& target, Values values) {
    return writeSine(to, target, values[0], "x");
}
Operand cosine(Compiler& to, const Operand& target, Values values) {
    return writeSine(to, target, values[0], "w");
}

Operand tangent(Compiler& to, const Operand& target, Values values) {
    const Operand quotient = withComponents(to.allocateScratchTemp(), "x");
    const Operand divisor = withComponents(to.allocateScratchTemp(), "x");
    writeSine(to, quotient, values[0], "x");
    writeSine(to, divisor, values[0], "w");
    to.emitEffectInstruction("rcp", divisor, {divisor});
    return writeScalar(to, target, [&](const Operand& x) {
        to.emitEffectInstruction("mul", x, {quotient, divisor});
    });
}

// Gives t.x = atan t.x, by atan x = 2 atan(x / (1 + sqrt(1 + x x))) twice, then by its series.
void reduceToAngle(Compiler& to, const Operand& t) {
    const Operand x = withComponents(t, "x"), y = withComponents(t, "y"),
                  z = withComponents(t, "z"), w = withComponents(t, "w"),
                  one = to.constant("trigo_cst", "z");
    for (int halving = 0; halving < 2; ++halving) {
        to.emitEffectInstruction("mad", y, {x, x, one});
        to.emitEffectInstruction("rsq", z, {y});
        to.emitEffectInstruction("mad", y, {y, z, one});
        to.emitEffectInstruction("rcp", y, {y});
        to.emitEffectInstruction("mul", x, {x, y});
    }
    to.emitEffectInstruction("mul", y, {x, x});
    to.emitEffectInstruction("mul", z, {y, x});
    to.emitEffectInstruction("mul", w, {z, y});
    to.emitEffectInstruction("mul", y, {w, y});
    to.emitEffectInstruction("mad", x, {to.constant("trigo_cst4", "x"), z, x});
    to.emitEffectInstruction("mad", x, {to.constant("trigo_cst4", "y"), w, x});
    to.emitEffectInstruction("mad", x, {to.constant("trigo_cst4", "z"), y, x});
    for (int doubling = 0; doubling < 2; ++doubling) to.emitEffectInstruction("add", x, {x, x});
}

Operand arcTangent(Compiler& to, const Operand& target, Values values) {
    const Operand t = to.allocateScratchTemp();
    to.emitEffectInstruction("mov", withComponents(t, "x"), {firstOf(values[0])});
    reduceToAngle(to, t);
    return writeScalar(to, target, [&](const Operand& x) {
        to.emitEffectInstruction("mov", x, {withComponents(t, "x")});
    });
}

// asin x = atan(x / sqrt(1 - x x))
Operand arcSineIn(Compiler& to, const Operand& value) {
    const Operand t = to.allocateScratchTemp();
    const Operand x = withComponents(t, "x"), y = withComponents(t, "y");
    to.emitEffectInstruction("mov", x, {firstOf(value)});
    to.emitEffectInstruction("mad", y, {negated(x), x, to.constant("trigo_cst", "z")});
    to.emitEffectInstruction("rsq", y, {y});
    to.emitEffectInstruction("mul", x, {x, y});
    reduceToAngle(to, t);
    return x;
}

Operand arcSine(Compiler& to, const Operand& target, Values values) {
    const Operand angle = arcSineIn(to, values[0]);
    return writeScalar(to, target,
                       [&](const Operand& x) { to.emitEffectInstruction("mov", x, {angle}); });
}

Operand arcCosine(Compiler& to, const Operand& target, Values values) {
    const Operand angle = arcSineIn(to, values[0]);
    return writeScalar(to, target, [&](const Operand& x) {
        to.emitEffectInstruction("add", x, {to.constant("trigo_cst", "y"), negated(angle)});
    });
}

// Component by component, as the fraction comes one at a time.
Operand roundedDown(Compiler& to, const Operand& target, Values values) {
    const Operand fraction = withComponents(to.allocateScratchTemp(), "y");
    if (!values[0].components.empty())
        return writeScalar(to, target, [&](const Operand& x) {
            to.emitEffectInstruction("expp", fraction, {values[0]});
            to.emitEffectInstruction("add", x, {negated(fraction), values[0]});
        });
    for (const char component : target.components.empty() ? "xyzw" : target.components) {
        const std::string_view place(&component, 1);
        to.emitEffectInstruction("expp", fraction, {withComponents(values[0], place)});
        to.emitEffectInstruction("add", withComponents(target, place),
                                 {negated(fraction), withComponents(values[0], place)});
    }
    return asSource(target);
}

using F = EffectFunction;

constexpr EffectFunction functions[] = {
    {"mul_x2", 2, F::pixelOnly, F::inScratch, instruction<opcodeMulX2>},
    {"mul_x4", 2, F::pixelOnly, F::inScratch, instruction<opcodeMulX4>},
    {"mul_sat", 2, F::pixelOnly, F::inScratch, instruction<opcodeMulSat>},
    {"mul", 2, F::both, F::inScratch, instruction<opcodeMul>},
    {"dot_sat", 2, F::pixelOnly, F::inScratch, instruction<opcodeDp3Sat>},
    {"dotofbx2", 2, F::pixelOnly, F::inScratch, dotOfBiased},
    {"dot", 2, F::both, F::inScratch, instruction<opcodeDp3>},
    {"lerp_sat", 3, F::pixelOnly, F::inScratch, instruction<opcodeLrpSat>},
    {"lerp", 3, F::pixelOnly, F::inScratch, instruction<opcodeLrp>},
    {"coord", 1, F::pixelOnly, F::named, coordinates},
    {"rsq", 1, F::vertexOnly, F::inTarget, reciprocalRoot},
    {"normalise", 1, F::vertexOnly, F::inScratch, normalise},
    {"norme", 1, F::vertexOnly, F::inScratch, length},
    {"inv", 1, F::vertexOnly, F::inScratch, reciprocalLength},
    {"rcp", 1, F::vertexOnly, F::inScratch, reciprocal},
    {"lit", 1, F::vertexOnly, F::inTarget, instruction<opcodeLit>},
    {"log2", 1, F::vertexOnly, F::inTarget, instruction<opcodeLog>},
    {"exp2", 1, F::vertexOnly, F::inTarget, instruction<opcodeExp>},
    {"abs", 1, F::vertexOnly, F::inTarget, absolute, "abs"},
    {"tgt", 2, F::both, F::inScratch, tangential, "tgt"},
    {"floor", 1, F::vertexOnly, F::inTarget, roundedDown, "floor"},
    {"atan", 1, F::vertexOnly, F::inTarget, arcTangent, "atan"},
    {"tan", 1, F::vertexOnly, F::inTarget, tangent, "tan"},
    {"asin", 1, F::vertexOnly, F::inTarget, arcSine, "asin"},
    {"sin", 1, F::vertexOnly, F::inTarget, sine, "sin"},
    {"acos", 1, F::vertexOnly, F::inTarget, arcCosine, "acos"},
    {"cos", 1, F::vertexOnly, F::inTarget, cosine, "cos"},
    {"interpolation", 5, F::vertexOnly, F::named, interpolation<4>},
    {"normal_interpolation", 5, F::vertexOnly, F::named, interpolation<3>},
    {"max", 2, F::vertexOnly, F::inScratch, instruction<opcodeMax>},
    {"equation", 2, F::vertexOnly, F::inScratch, planeEquation, "plane"},
    {"plane", 2, F::vertexOnly, F::inScratch, planeDistance, "dph"},
    {"min", 2, F::vertexOnly, F::inScratch, instruction<opcodeMin>},
    {"sge", 2, F::vertexOnly, F::inScratch, instruction<opcodeSge>},
    {"slt", 2, F::vertexOnly, F::inScratch, instruction<opcodeSlt>},
};

} // namespace

const EffectFunction* findEffectFunction(std::string_view name) {
    const auto find = [&](std::string_view wanted) {
        return std::find_if(std::begin(functions), std::end(functions),
                            [&](const EffectFunction& each) { return each.name == wanted; });
    };
    auto found = find(name);
    if (found == std::end(functions) && name.starts_with("dot")) found = find("dot");
    return found == std::end(functions) ? nullptr : found;
}

} // namespace korvane
