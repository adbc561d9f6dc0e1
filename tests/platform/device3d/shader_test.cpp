#include <random>

#include "scene.h"
#include "vertex_interpreter.h"

namespace korvane {
namespace {

using Vector = VertexInterpreter::Vector;

class VertexShaderTest : public Device3dTest {
protected:
    const std::vector<Vector> constants = {
        {1.5f, -2.25f, 0.5f, 4}, {-0.75f, 2, 4, -1.5f}, {0, 1, -1, 0.25f}, {3, 0, 0, 2}};

    // What the program leaves in r0, to the bit. Four pixels hold the bits of its components.
    Vector onCard(const std::string& lines) {
        const auto program = assembleVertexShader("vs.1.1\ndcl_position v0\ndcl_texcoord1 v3\n" +
                                                  lines + "\nmov oPos,v0\nmov oT0,r0\n");
        if (!program) {
            ADD_FAILURE() << lines << ": " << program.reason();
            return {};
        }
        device->setVertexShader(*program);
        device->setPixelShader(std::make_shared<PixelShader>(PixelShader{R"(
void pixelShader() {
    uint bits = floatBitsToUint(t0[int(gl_FragCoord.x)]);
    r0 = vec4(uvec4(bits >> 16, bits >> 8, bits, bits >> 24) & 255u) / 255.0;
}
)"}));
        device->setVertexShaderConstant(0, constants);
        device->setRenderTarget(target);
        device->setFVF(FVF_XYZ | FVF_TEX2);
        const float corners[][7] = {
            {-1, -1, 0, 9, 9, 5, 6}, {-1, 3, 0, 9, 9, 5, 6}, {3, -1, 0, 9, 9, 5, 6}};
        device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
        const auto picture = device->readTarget(target);
        Vector result;
        for (int i = 0; i < 4; ++i) result[i] = std::bit_cast<float>(picture[i]);
        return result;
    }

    Vector interpreted(const std::string& lines) {
        VertexInterpreter interpreter;
        for (size_t i = 0; i < constants.size(); ++i)
            interpreter.registers[numbered("c", int(i))] = constants[i];
        interpreter.registers["v3"] = {5, 6, 0, 1};
        interpreter.run(lines);
        return interpreter.registers["r0"];
    }

    static void expectNear(const Vector& value, const Vector& wanted, const std::string& what) {
        for (int i = 0; i < 4; ++i)
            EXPECT_NEAR(value[i], wanted[i], 1e-5f * (1 + std::abs(wanted[i])))
                << what << ", component " << i;
    }

    const std::shared_ptr<DeviceTexture> target = DeviceTexture::createTarget(4, 1, FMT_A8R8G8B8);
};

TEST_F(VertexShaderTest, InstructionsCompute) {
    struct Case {
        const char* lines;
        Vector result;
    };
    const float large = 1e18f;
    for (const auto& [lines, result] : {
             Case{"mov r0,c0", {1.5f, -2.25f, 0.5f, 4}},
             {"add r0,c0,c1", {0.75f, -0.25f, 4.5f, 2.5f}},
             {"sub r0,c0,c1", {2.25f, -4.25f, -3.5f, 5.5f}},
             {"mul r0,c0,c1", {-1.125f, -4.5f, 2, -6}},
             {"mad r0,c0,c1,c2", {-1.125f, -3.5f, 1, -5.75f}},
             {"dp3 r0,c0,c1", {-3.625f, -3.625f, -3.625f, -3.625f}},
             {"dp4 r0,c0,c1", {-9.625f, -9.625f, -9.625f, -9.625f}},
             {"min r0,c0,c1", {-0.75f, -2.25f, 0.5f, -1.5f}},
             {"max r0,c0,c1", {1.5f, 2, 4, 4}},
             {"sge r0,c2,c2.x", {1, 1, 0, 1}},
             {"slt r0,c2,c2.x", {0, 0, 1, 0}},
             {"rcp r0,c0", {0.25f, 0.25f, 0.25f, 0.25f}},
             {"rcp r0,c1.y", {0.5f, 0.5f, 0.5f, 0.5f}},
             {"rcp r0,c2.x", {large, large, large, large}},
             {"rsq r0,-c0", {0.5f, 0.5f, 0.5f, 0.5f}},
             {"rsq r0,c2.x", {large, large, large, large}},
             {"exp r0,c1.x", {0.5946036f, 0.5946036f, 0.5946036f, 0.5946036f}},
             {"log r0,-c0.w", {2, 2, 2, 2}},
             {"log r1.x,c2.x\nexp r0,r1.x", {0, 0, 0, 0}},
             {"expp r0,c0.y", {0.125f, 0.75f, 0.2102241f, 1}},
             {"lit r0,c0.xzzx", {1, 1.5f, 0.35355339f, 1}},
             {"lit r0,c0.yzzx", {1, 0, 0, 1}},
             {"lit r0,c0.xyzx", {1, 1.5f, 0, 1}},
             {"m4x4 r0,c2,c0", {-1.75f, -2.375f, 2.0625f, 0.5f}},
             {"mov r0,c2\nm4x4 r0,r0,c0", {-1.75f, -2.375f, 2.0625f, 0.5f}},
             {"mov r0,c0\nm3x3 r0,c2,c0", {-2.75f, -2, 2, 4}},
             {"mov r0,c0\nm3x3 r0.xy,-c2,c0", {2.75f, 2, 0.5f, 4}},
             // Masks, swizzles and signs.
             {"mov r0,c2\nmov r0.yw,c0", {0, -2.25f, -1, 4}},
             {"mov r0,c0.w", {4, 4, 4, 4}},
             {"mov r0,c0.yz", {-2.25f, 0.5f, 0.5f, 0.5f}},
             {"mov r0,-c0.wzyx", {-4, -0.5f, 2.25f, -1.5f}},
             {"mov r0.zw,c0.xyzz", {0, 0, 0.5f, 0.5f}},
             // Constants by an address, which is rounded down; there is nothing beyond c127.
             {"mov a0.x,c0.x\nmov r0,c[1+a0.x]", {0, 1, -1, 0.25f}},
             {"mov a0.x,c1.x\nmov r0,-c[1+a0.x].wx", {-4, -1.5f, -1.5f, -1.5f}},
             {"mov a0.x,c0.w\nmov r0,c[124+a0.x]", {0, 0, 0, 0}},
             {"mov a0.x,c0.y\nmov r0,c[a0.x]", {0, 0, 0, 0}},
             // A vector without length has none when it is normalised.
             {"dp3 r1,c2.x,c2.x\nrsq r1,r1.w\nmul r0,c2.x,r1", {0, 0, 0, 0}},
             {"mov oD1,c1\nmov r0,oD1", {-0.75f, 2, 4, -1.5f}},
             {"mov r31,c1\nmov r0,r31", {-0.75f, 2, 4, -1.5f}},
             {"mov r0,v3", {5, 6, 0, 1}},
         }) {
        expectNear(onCard(lines), result, lines);
        if (std::string_view(lines).find("c[a0") == std::string_view::npos)
            expectNear(interpreted(lines), result, std::string("interpreted: ") + lines);
    }
}

TEST_F(VertexShaderTest, LongerProgramsAgreeWithTheInterpreter) {
    std::mt19937 random(7);
    const auto below = [&](int limit) { return int(random() % limit); };
    const auto source = [&] {
        std::string text = below(3) ? "" : "-";
        text += numbered(below(2) ? "r" : "c", below(4));
        if (below(2) == 0) return text;
        text += '.';
        for (int i = below(4); i >= 0; --i) text += "xyzw"[below(4)];
        return text;
    };
    const auto result = [&] {
        const char* masks[] = {"", ".x", ".yz", ".xyz", ".w", ".xw"};
        return numbered("r", below(4)) + masks[below(6)];
    };
    const std::pair<const char*, int> instructions[] = {
        {"mov", 1}, {"add", 2}, {"sub", 2}, {"mul", 2}, {"mad", 3}, {"min", 2},
        {"max", 2}, {"sge", 2}, {"slt", 2}, {"dp3", 2}, {"dp4", 2}, {"expp", 1}};
    for (int i = 0; i < 60; ++i) {
        std::string lines = "mov r0,c1\nmov r1,c2\nmov r2,c0\n";
        for (int line = 0; line < 6; ++line) {
            const auto& [name, sources] = instructions[below(std::size(instructions))];
            lines.append(name).append(" ").append(result());
            for (int k = 0; k < sources; ++k) lines.append(",").append(source());
            lines += "\n";
        }
        expectNear(onCard(lines), interpreted(lines), lines);
    }
}

class PixelShaderTest : public Device3dTest {
protected:
    // Colours are A, R, G, B.
    uint32_t draw(const std::string& lines) {
        const auto program = assemblePixelShader("ps.1.4\n" + lines);
        if (!program) {
            ADD_FAILURE() << lines << ": " << program.reason();
            return 0;
        }
        device->setPixelShader(*program);
        device->setRenderTarget(target);
        quad({0, 0, 8, 8}, 0x80ff4000, 0.5f, {0.25f, 0.75f, 0, 0});
        return device->readTarget(target)[9];
    }

    const std::shared_ptr<DeviceTexture> target = DeviceTexture::createTarget(8, 8, FMT_A8R8G8B8);
};

TEST_F(PixelShaderTest, InstructionsCompute) {
    device->setTexture(0, plain(0x66996633));
    device->setTexture(1, plain(0x33cc3399));
    // Red where the coordinates lie in the upper left.
    const auto halves = DeviceTexture::create(2, 2, 1, FMT_A8R8G8B8);
    const uint32_t colours[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff};
    std::copy_n(colours, 4, reinterpret_cast<uint32_t*>(halves->lockRect(0).bytes));
    halves->unlockRect(0);
    device->setTexture(2, halves);

    const std::string samples = "texld r0,t0\ntexld r1,t0\n";
    struct Case {
        std::string lines;
        uint32_t colour;
    };
    for (const auto& [lines, colour] : {
             Case{"mov r0,v0", 0x80ff4000},
             {"texld r1,t0\nmov r0,r1", 0x33cc3399},
             {samples + "add r0,r0,r1", 0x99ff99cc},
             {samples + "sub r0,r1,r0", 0x00330066},
             {samples + "mul r0,r0,r1", 0x147a141f},
             {samples + "mul_x2 r0,r0,r1", 0x29f5293e},
             {samples + "mul_x4 r0,r0,r1", 0x52ff527a},
             {samples + "mad r0,r0,r1,r0", 0x7aff7a52},
             {samples + "lrp r0,r0.a,r1,r0", 0x52ad525c},
             {samples + "dp4_sat r0,r0,r1", 0xc2c2c2c2},
             {samples + "dp3 r0.rgb,r0_bx2,r1_bx2", 0x661f1f1f},
             {samples + "mov r0.a,1-r1", 0xcc996633},
             {samples + "add r0.rgb,-r0,r1", 0x66330066},
             {samples + "mov r0,r1.bgra", 0x339933cc},
             {samples + "mov r0.g,r1.r", 0x6699cc33},
             // Without the ending, the sum would still be above 1 when it is halved.
             {"def c0,0.5,2.0,-1.0,1.0\nadd_sat r1,c0.y,c0.y\nmul r0,r1,c0.x", 0x80808080},
             {"def c0,0.5,2.0,-1.0,1.0\nadd_x2_sat r1,c0.x,c0.x\nmul r0,r1,c0.x", 0x80808080},
             {"def  c7, 0.2000,0.4000,0.6000,0.8000\n\n  MOV r0,C7", 0xcc336699},
             // Coordinates, and a texture that is read where they lead.
             {"texcrd r0.rgb,t0\nmov r0.a,v0", 0x8040bf00},
             {"texld r2,t0\nmov r0,r2", 0xff0000ff},
             {"texcrd r1,t0\nphase\ntexld r2,r1.yx\nmov r0,r2", 0xff00ff00},
             {"texld r5,t3\nmov r0,r5", 0xffffffff},
         })
        EXPECT_LE(distance(draw(lines), colour), 1)
            << lines << std::hex << " gives " << draw(lines) << ", not " << colour;
}

TEST(Assembler, EqualProgramsAreOne) {
    const auto first = assembleVertexShader("vs.1.1\nmov oD0, c2\n");
    const auto same = assembleVertexShader("  vs.1.1\n\n\tMOV  oD0,c2 \r\n");
    const auto other = assembleVertexShader("vs.1.1\nmov oD0,c3");
    EXPECT_EQ(*first, *same);
    EXPECT_NE(*first, *other);
    EXPECT_EQ((*first)->constantCount, 3);
    EXPECT_EQ(*assemblePixelShader("ps.1.4\nmov r0,v0"), *assemblePixelShader("ps.1.4\nmov r0,v0"));
}

TEST(Assembler, RefusesWhatItCannotReadAndNamesTheLine) {
    struct Case {
        const char *text, *reason;
    };
    for (const auto& [text, reason] : {
             Case{"", "line 5: "},
             {"\nps.1.4", "line 6: "},
             {"vs.1.1 mov r0,c0", "line 5: "},
             {"vs.1.1\nmov r0,c0\n\nnope r0,c0", "line 8: unknown instruction 'nope'"},
             {"vs.1.1\nadd r0,c0", "line 6: "},
             {"vs.1.1\nmov r0,c0,c1", "line 6: "},
             {"vs.1.1\nmov r0,", "line 6: "},
             {"vs.1.1\nmov ,r0", "line 6: "},
             {"vs.1.1\nmov r0,null", "line 6: 'null'"},
             {"vs.1.1\nmov r0,--c0", "line 6: '--c0'"},
             {"vs.1.1\nmov r0,1-c0", "line 6: '1-c0'"},
             {"vs.1.1\nmov r0,c1.x.w", "line 6: 'c1.x.w'"},
             {"vs.1.1\nmov r0,c1.xyzwx", "line 6: "},
             {"vs.1.1\nmov r0,c1.", "line 6: "},
             {"vs.1.1\nmov r0.yx,c1", "line 6: 'r0.yx'"},
             {"vs.1.1\nmov r0.xx,c1", "line 6: "},
             {"vs.1.1\nmov r32,c1", "line 6: 'r32'"},
             {"vs.1.1\nmov r99999999999,c1", "line 6: "},
             {"vs.1.1\nmov oT5,c1", "line 6: "},
             {"vs.1.1\nmov c1,c1", "line 6: "},
             {"vs.1.1\nadd a0.x,c1,c1", "line 6: "},
             {"vs.1.1\nmov r0,v1", "line 6: 'v1'"},
             {"vs.1.1\ndcl_tangent v1", "line 6: "},
             {"vs.1.1\ndcl_normal r1", "line 6: "},
             {"vs.1.1\nmov r0,c128", "line 6: 'c128'"},
             {"vs.1.1\nmov r0,c[2+a0.y]", "line 6: "},
             {"vs.1.1\nmov r0,c[128+a0.x]", "line 6: "},
             {"vs.1.1\nm4x4 r0,c0,c125", "line 6: "},
             {"vs.1.1\nm4x4 r0,c0,r1", "line 6: "},
         }) {
        const auto program = assembleVertexShader(text, 5);
        ASSERT_FALSE(program.ok()) << text;
        EXPECT_TRUE(program.reason().starts_with(reason)) << text << ": " << program.reason();
    }
    for (const auto& [text, reason] : {
             Case{"ps.1.3\nmov r0,v0", "line 1: "},
             {"ps.1.4\nmov r0,r0\nrsq r0,r0", "line 3: unknown instruction 'rsq'"},
             {"ps.1.4\nmul_x8 r0,r0,r0", "line 2: "},
             {"ps.1.4\nmov r0,c0", "line 2: 'c0'"},
             {"ps.1.4\nmov r0,t5", "line 2: "},
             {"ps.1.4\nmov r0,v2", "line 2: "},
             {"ps.1.4\nmov v0,r0", "line 2: "},
             {"ps.1.4\ntexld r6,t0", "line 2: 'r6'"},
             {"ps.1.4\ndef c8,0,0,0,0", "line 2: "},
             {"ps.1.4\ndef c0,0,0,0", "line 2: "},
             {"ps.1.4\ndef c0,0,0,0,nan", "line 2: 'nan'"},
             {"ps.1.4\ndef c0,0,0,0,1e99", "line 2: "},
             {"ps.1.4\nphase r0", "line 2: "},
         }) {
        const auto program = assemblePixelShader(text);
        ASSERT_FALSE(program.ok()) << text;
        EXPECT_TRUE(program.reason().starts_with(reason)) << text << ": " << program.reason();
    }
}

} // namespace
} // namespace korvane
