#include "vertex_run.h"

#include <cmath>

namespace korvane {
namespace {

// Constants a, b, c, half are c4 to c7, those of the functions follow c22.
TEST(EffectPrograms, AreWrittenInstructionByInstruction) {
    struct Case {
        const char *statements, *instructions;
    };
    for (const auto& [statements, expected] : {
             Case{"x=a+b;", "add r0,c4,c5"},
             {"x=a-b+c;", "mov r0,c4 / sub r0,r0,c5 / add r0,r0,c6"},
             {"x=a*b+c;", "mul r1,c4,c5 / add r0,r1,c6"},
             {"x=a*b|c;", "dp3 r1,c5,c6 / mul r0,c4,r1"},
             {"x=a; x=x+b*c;", "mov r0,c4 / mov r2,r0 / mul r1,c5,c6 / add r2,r2,r1 / mov r0,r2"},
             {"oPos=iPos *4 M;", "m4x4 oPos,v0,c0"},
             {"N=iNorm *3 M;", "m3x3 r0,v3,c0 / mov r0.w,c23.x"},
             {"oPos=a+b*c;", "mov r1,c4 / mul r0,c5,c6 / add r1,r1,r0 / mov oPos,r1"},
             {"v=a; v=v*4M;", "mov r0,c4 / m4x4 r1,r0,c0 / mov r0,r1"},
             {"tmp=iPos*4PALETTE[iWIndices.x];", "mov a0.x,v2.x / m4x4 r0,v0,c[8+a0.x]"},
             {"x=V[1]*PALETTE[2];", "mul r0,c21,c16"},
             {"x=(a+b);", "add r0,c4,c5"},
             {"x=(a+b)*(c+a);", "add r1,c4,c5 / add r2,c6,c4 / mul r0,r1,r2"},
             {"x=a/b;", "rcp r1,c5.w / mul r0,c4,r1"},
             {"x=a^b;", "mul r1,c4.yzxw,c5.zxyw / mad r0,-c4.zxyw,c5.yzxw,r1"},
             {"x=-a;", "mov r0,-c4"},
             {"x=1-a;", "sub r0,c23.z,c4"},
             {"x=-a.w*SCALAR_PI;", "mul r0,-c4.w,c23.w"},
             {"x=a; t=b; if(x.x>t.x){y=b;}",
              "mov r0,c4 / mov r1,c5 / sge r11.x,r0.x,r1.x / slt r11.y,r0.x,r1.x / "
              "mul r4,c5,r11.x / mul r3,r2,r11.y / add r4,r4,r3 / mov r2,r4"},
             {"x=abs(a);", "max r0,c4,-c4"},
             {"x=rcp(a);", "rcp r0,c4.w"},
             {"x=rsq(a);", "rsq r1,c4.w / mov r0,r1"},
             {"x=max(a+b,c+a);", "add r1,c4,c5 / add r2,c6,c4 / max r0,r1,r2"},
             {"x=normalise(a-b);", "sub r1,c4,c5 / dp3 r2,r1,r1 / rsq r2,r2.w / mul r0,r1,r2"},
             {"x=tgt(a,b);", "dp3 r1,c4,c5 / mad r0,-r1,c5,c4"},
             {"x=floor(a.y);", "expp r1.y,c4.y / add r0.x,-r1.y,c4.y / mov r0.yzw,r0.x"},
             {"w.x=sin(a);",
              "add r2.x,c4.x,c22.x / mul r2.x,r2.x,c22.y / expp r1.y,r2.x / "
              "mad r2.w,r1.y,c22.z,-c22.x / sge r2.x,r2.w,c23.x / add r1.y,c23.z,-r2.x / "
              "mul r1.x,r2.w,r2.x / mad r1.x,-r2.w,r1.y,r1.x / sge r1.y,r1.x,c23.y / "
              "add r1.z,c23.w,-r1.x / add r1.w,c23.z,-r1.y / mul r2.y,r1.x,r1.w / "
              "mad r2.y,r1.z,r1.y,r2.y / slt r2.z,r2.w,c23.x / add r2.x,r2.x,-r2.z / "
              "mul r1.x,r2.y,r2.y / mul r1.y,r1.x,r2.y / mul r1.z,r1.x,r1.y / "
              "mad r1.x,-r1.y,c24.x,r2.y / mad r1.x,r1.z,c24.y,r1.x / mul r0.x,r2.x,r1.x"},
         })
        EXPECT_EQ(vertexInstructions(statements), expected) << statements;

    for (const auto& [statements, expected] : {
             Case{"Out=sample(0,Tex0); bump=sample(1,Tex0); bump=dotbx2(bump,Specular);",
                  "texld r0,t0 / texld r1,t0 / dp3 r1,r1,v1"},
             {"Out=sample(0,Tex0); x=sample(1,Out); y=sample(2,x);",
              "texld r0,t0 / phase / texld r1,r0 / texld r2,r1"},
             {"x=coord(Tex1); x.xy=coord(Tex1);", "texcrd r1.rgb,t1 / texcrd r1.xy,t1"},
             {"Out=dotofbx2(Tex0,Tex1);", "dp3 r0,t0_bx2,t1_bx2"},
             {"Out=lerp_sat(p,Tex0,1-Tex1);", "lrp_sat r0,c0,t0,1-t1"},
             {"Out=mul_x2(p,-Diffuse.w);", "mul_x2 r0,c0,-v0.w"},
             {"phase; Out=1-p*Diffuse;", "phase / mul r0,c0,v0 / mov r0,1-r0"},
         })
        EXPECT_EQ(pixelInstructions(statements), expected) << statements;
}

// x is the result, a, b and c are given, and half is 0.5.
TEST(EffectPrograms, ComputeWhatTheyRead) {
    const Vector a = {0.3f, -1.5f, 2, 0.7f}, b = {1.1f, 0.4f, -0.6f, 2}, c = {-2, 0.9f, 1.3f, -1};
    const auto each = [](auto function) {
        return Vector{function(0), function(1), function(2), function(3)};
    };
    const float dot = b[0] * c[0] + b[1] * c[1] + b[2] * c[2];
    const std::string tangent = R"([MACROS]
double(v) {
    s = v + v
    s
}
away(v, w) {
    big = SCALAR_ZERO
    if (v.x > w.x)
    {
        big = v * w
    }
    else
    {
        big = v - w * half
    }
    big
}
)";

    struct Case {
        const char* statements;
        Vector expected;
    };
    for (const auto& [statements, expected] : {
             Case{"x=a+b*c-a*a;", each([&](int i) { return a[i] + b[i] * c[i] - a[i] * a[i]; })},
             {"x=((a+b))*c;", each([&](int i) { return (a[i] + b[i]) * c[i]; })},
             {"x=-(a+b)*c;", each([&](int i) { return -(a[i] + b[i]) * c[i]; })},
             {"x=1-a*b;", each([&](int i) { return 1 - a[i] * b[i]; })},
             {"x=c; x.xy=a.xy+b.xy*c.xy;", {a[0] + b[0] * c[0], a[1] + b[1] * c[1], c[2], c[3]}},
             {"x=c; x.yz=a+b*c;", {c[0], a[1] + b[1] * c[1], a[2] + b[2] * c[2], c[3]}},
             {"x=a; x.x=a.y+b.x*(x|c);",
              {a[1] + b[0] * (a[0] * c[0] + a[1] * c[1] + a[2] * c[2]), a[1], a[2], a[3]}},
             {"x=a/b.y;", each([&](int i) { return a[i] / b[1]; })},
             {"x=abs(-a);", each([&](int i) { return std::abs(a[i]); })},
             {"x=a^b.yzxw; x.w=SCALAR_ZERO;",
              {a[1] * b[0] - a[2] * b[2], a[2] * b[1] - a[0] * b[0], a[0] * b[2] - a[1] * b[1], 0}},
             {"x=V[a.w-a.w]*V[SCALAR_ONE];", each([&](int i) { return a[i] * b[i]; })},
             {"x=max((b|c),SCALAR_ZERO);", each([&](int) { return std::max(dot, 0.0f); })},
             {"x=rsq(b)+a*c;", each([&](int i) { return 1 / std::sqrt(b[3]) + a[i] * c[i]; })},
             {"x=c; x.x=exp2(a*b);", {std::exp2(a[3] * b[3]), c[1], c[2], c[3]}},
             {"x=c; x.x=rsq(b*b);", {1 / b[3], c[1], c[2], c[3]}},
             {"x=c; x.xy=exp2(a*b);", {std::exp2(a[3] * b[3]), std::exp2(a[3] * b[3]), c[2], c[3]}},
             // Branches read what was there before, in whatever order they write.
             {"x=a; y=b; if(a.x<=b.x){x=y;y=a;}else{y=c;x=y;}", b},
             {"x=a; y=b; if(a.x>=b.x){x=y;y=a;}else{y=c;x=y;}", c},
             {"x=a; if(a.x<b.x){x=x+c;x=x*b;}", each([&](int i) { return (a[i] + c[i]) * b[i]; })},
             // The variables of a macro stand in nobody's way.
             {"x=a*b+double(a*c)*b;",
              each([&](int i) { return a[i] * b[i] + 2 * a[i] * c[i] * b[i]; })},
             {"x=away(a,b);", each([&](int i) { return a[i] - b[i] * 0.5f; })},
             {"x=away(b,a)*c+away(a,b*half);",
              each([&](int i) { return b[i] * a[i] * c[i] + a[i] - b[i] * 0.25f; })},
             {"s=c; x=a; t=double(a); x=x+s;", each([&](int i) { return 3 * a[i]; })},
             {"x=equation(a,b); x=plane(c,x);", each([&](int) {
                  return a[0] * (c[0] - b[0]) + a[1] * (c[1] - b[1]) + a[2] * (c[2] - b[2]);
              })},
         }) {
        VertexRun program(withSection("[POSITION]", statements + std::string("oPos=x;"), tangent));
        program["a"] = program["V0"] = a;
        program["b"] = program["V1"] = b;
        program["c"] = c;
        expectNear(program.run()["oPos"], expected, 0.001f, statements);
    }
}

TEST(EffectPrograms, KnowAngles) {
    struct Case {
        const char* name;
        float (*function)(float);
        float from, to, tolerance;
    };
    for (const auto& [name, function, from, to, tolerance] :
         {Case{"sin", std::sin, -10, 10, 0.006f},
          {"cos", std::cos, -10, 10, 0.006f},
          {"tan", std::tan, -1, 1, 0.02f},
          {"asin", std::asin, -1, 1, 0.001f},
          {"acos", std::acos, -1, 1, 0.001f},
          {"atan", std::atan, -50, 50, 0.001f},
          {"floor", std::floor, -3, 3, 0}}) {
        VertexRun program(withSection("[POSITION]", "oPos=" + std::string(name) + "(a); y.y=" +
                                                        name + "(a.x); oDiffuse=y.y;"));
        for (int i = 0; i <= 40; ++i) {
            const float x = from + (to - from) * float(i) / 40;
            program["a"] = {x, x, x, x};
            program.run();
            expectNear(program["oPos"], Vector{function(x), function(x), function(x), function(x)},
                       tolerance, name + std::string(" of ") + std::to_string(x));
            EXPECT_NEAR(program["oD0"][0], function(x), tolerance) << name << " of " << x;
        }
    }
}

TEST(EffectPrograms, TellWhatIsWrong) {
    struct Case {
        const char *statements, *reason;
    };
    for (const auto& [statements, reason] : {
             Case{"x=a;\ny=misspelt*a;", "line 8: there is no 'misspelt'"},
             {"x=y;y=a;", "line 7: 'y' is read before it is written"},
             {"x=2*a;", "line 7: '2' is a number: define a CONST"},
             {"x=iSpecular;", "line 7: the vertices have no 'iSpecular', see [VERTEXFORMAT]"},
             {"a=b;", "line 7: 'a' cannot be written"},
             {"x=max(a);", "line 7: 'max' has 2 arguments"},
             {"x=maximum(a,b);", "line 7: there is no function 'maximum'"},
             {"x=sample(0,a);", "line 7: 'sample' exists only in a [SHADER]"},
             {"x=iPos*4M*4M;", "line 7: there is no 'M*4M'"},
             {"x=iPos*4a;", "line 7: a vector is multiplied by what is no MATRIX"},
             {"x=V[2];", "line 7: there is no 'V[2]'"},
             {"x=V[a.x]V[1];", "line 7: there is no 'V[a.x]V[1]'"},
             {"x=;", "line 7: a value is missing"},
             {"x=(a;", "line 7: a bracket has no partner"},
             {"if(a){x=b;}", "line 7: a condition compares with '>' or '<'"},
             {"if(a.x>b.x){if(a.x>c.x){x=b;}}", "line 7: an if cannot stand in another"},
             {"x=a\n[DIFFUSE] oDiffuse=x;", "line 8: ';' is missing before a section"},
         })
        EXPECT_EQ(vertexInstructions(statements), reason) << statements;
    for (const auto& [statements, reason] : {
             Case{"x=normalise(Tex0);", "line 7: 'normalise' does not exist in a [SHADER]"},
             {"x=SCALAR_ZERO;", "line 7: there is no 'SCALAR_ZERO'"},
             {"if(p.x>p.y){x=p;}", "line 7: a [SHADER] has no if"},
             {"x=p; y=sample(1,Tex0);",
              "line 7: sample 1 takes the place of 'x': the first variables are the samples, by "
              "stage"},
         })
        EXPECT_EQ(pixelInstructions(statements), reason) << statements;
}

} // namespace
} // namespace korvane
