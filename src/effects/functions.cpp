#include "effects/functions.h"

#include <algorithm>

namespace korvane {
namespace {

using Compiler = ProgramCompiler;
using Values = const std::vector<EffectOperand>&;

constexpr char opcodeMax[] = "max", opcodeMin[] = "min", opcodeSge[] = "sge", opcodeSlt[] = "slt",
               opcodeMul[] = "mul", opcodeMulX2[] = "mul_x2", opcodeMulX4[] = "mul_x4",
               opcodeMulSat[] = "mul_sat", opcodeDp3[] = "dp3", opcodeDp3Sat[] = "dp3_sat",
               opcodeLrp[] = "lrp", opcodeLrpSat[] = "lrp_sat", opcodeLit[] = "lit",
               opcodeLog[] = "log", opcodeExp[] = "exp";

// Functions that are one instruction.
template <const char* opcode>
EffectOperand instruction(Compiler& to, const EffectOperand& target, Values values) {
    if (values.size() == 1) to.emitEffectLine(opcode, target, {values[0]});
    if (values.size() == 2) to.emitEffectLine(opcode, target, {values[0], values[1]});
    if (values.size() == 3) to.emitEffectLine(opcode, target, {values[0], values[1], values[2]});
    return asSource(target);
}

EffectOperand dotOfBiased(Compiler& to, const EffectOperand& target, Values values) {
    EffectOperand a = values[0], b = values[1];
    a.biased = b.biased = true;
    to.emitEffectLine("dp3", target, {a, b});
    return asSource(target);
}

EffectOperand coordinates(Compiler& to, const EffectOperand& target, Values values) {
    to.emitEffectLine("texcrd", target.components.empty() ? withComponents(target, "rgb") : target,
                      {values[0]});
    return asSource(target);
}

// --- Lengths ------------------------------------------------------------------------------------

EffectOperand reciprocalRoot(Compiler& to, const EffectOperand&, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("rsq", t, {scalar(values[0])});
    return t;
}

EffectOperand reciprocal(Compiler& to, const EffectOperand& target, Values values) {
    to.emitEffectLine("rcp", target, {scalar(values[0])});
    return asSource(target);
}

// A value that stands in all components has a length of sqrt(3) times itself.
EffectOperand normalise(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("dp3", t, {values[0], values[0]});
    to.emitEffectLine("rsq", t, {scalar(t)});
    to.emitEffectLine("mul", target, {values[0], t});
    return asSource(target);
}

EffectOperand length(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("dp3", t, {values[0], values[0]});
    to.emitEffectLine("rsq", t, {scalar(t)});
    to.emitEffectLine("rcp", target, {scalar(t)});
    return asSource(target);
}

EffectOperand reciprocalLength(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("dp3", t, {values[0], values[0]});
    to.emitEffectLine("rsq", target, {scalar(t)});
    return asSource(target);
}

EffectOperand absolute(Compiler& to, const EffectOperand& target, Values values) {
    to.emitEffectLine("max", target, {values[0], negated(values[0])});
    return asSource(target);
}

// --- Planes and frames --------------------------------------------------------------------------

// a without its share along b.
EffectOperand tangential(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("dp3", t, {values[0], values[1]});
    to.emitEffectLine("mad", target, {negated(t), values[1], values[0]});
    return asSource(target);
}

// The plane with this normal through this point.
EffectOperand planeEquation(Compiler& to, const EffectOperand& target, Values values) {
    const bool direct = target.components.empty() && target.name != values[0].name;
    const EffectOperand plane = direct ? target : to.allocateScratchTemp();
    to.emitEffectLine("dp3", plane, {values[0], negated(values[1])});
    to.emitEffectLine("mov", withComponents(plane, "xyz"), {values[0]});
    return plane;
}

EffectOperand planeDistance(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("mov", t, {values[0]});
    to.emitEffectLine("mov", withComponents(t, "w"), {to.constant("trigo_cst", "z")});
    to.emitEffectLine("dp4", target, {t, values[1]});
    return asSource(target);
}

// Two vectors by two weights, then by a matrix.
template <int rows>
EffectOperand interpolation(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    const EffectOperand sum = rows == 4 ? t : withComponents(t, "xyz");
    to.emitEffectLine("mul", sum, {values[0], values[2]});
    to.emitEffectLine("mad", sum, {values[1], values[3], t});
    const EffectOperand result =
        rows == 4 || target.components.empty() ? target : to.allocateScratchTemp();
    to.emitMatrixProduct(rows, result, t, values[4]);
    return asSource(result);
}

// --- Angles -------------------------------------------------------------------------------------

EffectOperand firstOf(const EffectOperand& value) {
    return value.components.empty() ? withComponents(value, "x") : value;
}

// A number goes to x and then to the other components, or where the target says.
template <class Write>
EffectOperand writeScalar(Compiler& to, const EffectOperand& target, Write write) {
    if (!target.components.empty()) {
        write(target);
        return asSource(target);
    }
    const EffectOperand x = withComponents(target, "x");
    write(x);
    to.emitEffectLine("mov", withComponents(target, "yzw"), {x});
    return target;
}

// z - z^3/6 + z^5/120 with the angle folded into 0 to pi/2. The cosine is the sine of the angle
// plus pi/2; "shift" adds another pi, which the reduction takes away.
EffectOperand writeSine(Compiler& to, const EffectOperand& target, const EffectOperand& angle,
                        std::string_view shift) {
    const EffectOperand t = to.allocateScratchTemp(), u = to.allocateScratchTemp();
    const EffectOperand tx = withComponents(t, "x"), ty = withComponents(t, "y"),
                        tz = withComponents(t, "z"), tw = withComponents(t, "w"),
                        ux = withComponents(u, "x"), uy = withComponents(u, "y"),
                        uz = withComponents(u, "z"), uw = withComponents(u, "w");
    const EffectOperand zero = to.constant("trigo_cst", "x"),
                        halfPi = to.constant("trigo_cst", "y"), one = to.constant("trigo_cst", "z"),
                        pi = to.constant("trigo_cst", "w");

    to.emitEffectLine("add", ux, {firstOf(angle), to.constant("trigo_mod", shift)});
    to.emitEffectLine("mul", ux, {ux, to.constant("trigo_mod", "y")});
    to.emitEffectLine("expp", ty, {ux});
    to.emitEffectLine("mad", uw,
                      {ty, to.constant("trigo_mod", "z"), negated(to.constant("trigo_mod", "x"))});
    to.emitEffectLine("sge", ux, {uw, zero});
    to.emitEffectLine("add", ty, {one, negated(ux)});
    to.emitEffectLine("mul", tx, {uw, ux});
    to.emitEffectLine("mad", tx, {negated(uw), ty, tx});
    to.emitEffectLine("sge", ty, {tx, halfPi});
    to.emitEffectLine("add", tz, {pi, negated(tx)});
    to.emitEffectLine("add", tw, {one, negated(ty)});
    to.emitEffectLine("mul", uy, {tx, tw});
    to.emitEffectLine("mad", uy, {tz, ty, uy});
    to.emitEffectLine("slt", uz, {uw, zero});
    to.emitEffectLine("add", ux, {ux, negated(uz)});
    to.emitEffectLine("mul", tx, {uy, uy});
    to.emitEffectLine("mul", ty, {tx, uy});
    to.emitEffectLine("mul", tz, {tx, ty});
    to.emitEffectLine("mad", tx, {negated(ty), to.constant("trigo_cst2", "x"), uy});
    to.emitEffectLine("mad", tx, {tz, to.constant("trigo_cst2", "y"), tx});
    return writeScalar(to, target, [&](const EffectOperand& x) {
        to.emitEffectLine("mul", x, {ux, tx});
    });
}

EffectOperand sine(Compiler& to, const EffectOperand& target, Values values) {
    return writeSine(to, target, values[0], "x");
}
EffectOperand cosine(Compiler& to, const EffectOperand& target, Values values) {
    return writeSine(to, target, values[0], "w");
}

EffectOperand tangent(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand quotient = withComponents(to.allocateScratchTemp(), "x");
    const EffectOperand divisor = withComponents(to.allocateScratchTemp(), "x");
    writeSine(to, quotient, values[0], "x");
    writeSine(to, divisor, values[0], "w");
    to.emitEffectLine("rcp", divisor, {divisor});
    return writeScalar(to, target, [&](const EffectOperand& x) {
        to.emitEffectLine("mul", x, {quotient, divisor});
    });
}

// Gives t.x = atan t.x, by atan x = 2 atan(x / (1 + sqrt(1 + x x))) twice, then by its series.
void reduceToAngle(Compiler& to, const EffectOperand& t) {
    const EffectOperand x = withComponents(t, "x"), y = withComponents(t, "y"),
                        z = withComponents(t, "z"), w = withComponents(t, "w"),
                        one = to.constant("trigo_cst", "z");
    for (int halving = 0; halving < 2; ++halving) {
        to.emitEffectLine("mad", y, {x, x, one});
        to.emitEffectLine("rsq", z, {y});
        to.emitEffectLine("mad", y, {y, z, one});
        to.emitEffectLine("rcp", y, {y});
        to.emitEffectLine("mul", x, {x, y});
    }
    to.emitEffectLine("mul", y, {x, x});
    to.emitEffectLine("mul", z, {y, x});
    to.emitEffectLine("mul", w, {z, y});
    to.emitEffectLine("mul", y, {w, y});
    to.emitEffectLine("mad", x, {to.constant("trigo_cst4", "x"), z, x});
    to.emitEffectLine("mad", x, {to.constant("trigo_cst4", "y"), w, x});
    to.emitEffectLine("mad", x, {to.constant("trigo_cst4", "z"), y, x});
    for (int doubling = 0; doubling < 2; ++doubling) to.emitEffectLine("add", x, {x, x});
}

EffectOperand arcTangent(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand t = to.allocateScratchTemp();
    to.emitEffectLine("mov", withComponents(t, "x"), {firstOf(values[0])});
    reduceToAngle(to, t);
    return writeScalar(to, target, [&](const EffectOperand& x) {
        to.emitEffectLine("mov", x, {withComponents(t, "x")});
    });
}

// asin x = atan(x / sqrt(1 - x x))
EffectOperand arcSineIn(Compiler& to, const EffectOperand& value) {
    const EffectOperand t = to.allocateScratchTemp();
    const EffectOperand x = withComponents(t, "x"), y = withComponents(t, "y");
    to.emitEffectLine("mov", x, {firstOf(value)});
    to.emitEffectLine("mad", y, {negated(x), x, to.constant("trigo_cst", "z")});
    to.emitEffectLine("rsq", y, {y});
    to.emitEffectLine("mul", x, {x, y});
    reduceToAngle(to, t);
    return x;
}

EffectOperand arcSine(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand angle = arcSineIn(to, values[0]);
    return writeScalar(to, target,
                       [&](const EffectOperand& x) { to.emitEffectLine("mov", x, {angle}); });
}

EffectOperand arcCosine(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand angle = arcSineIn(to, values[0]);
    return writeScalar(to, target, [&](const EffectOperand& x) {
        to.emitEffectLine("add", x, {to.constant("trigo_cst", "y"), negated(angle)});
    });
}

// Component by component, as the fraction comes one at a time.
EffectOperand roundedDown(Compiler& to, const EffectOperand& target, Values values) {
    const EffectOperand fraction = withComponents(to.allocateScratchTemp(), "y");
    if (!values[0].components.empty())
        return writeScalar(to, target, [&](const EffectOperand& x) {
            to.emitEffectLine("expp", fraction, {values[0]});
            to.emitEffectLine("add", x, {negated(fraction), values[0]});
        });
    for (const char component : target.components.empty() ? "xyzw" : target.components) {
        const std::string_view place(&component, 1);
        to.emitEffectLine("expp", fraction, {withComponents(values[0], place)});
        to.emitEffectLine("add", withComponents(target, place),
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
