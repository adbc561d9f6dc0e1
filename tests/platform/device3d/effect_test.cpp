#include "platform/device3d/effect.h"
#include "scene.h"

namespace korvane {
namespace {

class DeviceEffectTest : public Device3dTest {
protected:
    std::shared_ptr<DeviceEffect> read(const std::string& text) {
        auto effect = DeviceEffect::create(device, text);
        EXPECT_TRUE(effect.ok()) << effect.reason() << "\n" << text;
        return effect.ok() ? *effect : nullptr;
    }

    static std::string onePass(const std::string& lines) {
        return "TECHNIQUE T0\n{\nPASS P0\n{\n" + lines + "\n}\n}\n";
    }

    template <class Draw>
    static void drawWith(DeviceEffect& effect, const Draw& draw) {
        const int passes = effect.begin();
        for (int i = 0; i < passes; ++i) {
            effect.pass(i);
            draw();
        }
        effect.end();
    }

    void triangle(float depth) {
        const SolidVertex corners[] = {
            {-1, -1, depth, 0, 0, 1, 0.2f, 0.4f}, {0, 1, depth + 1}, {1, -1, depth + 2}};
        device->setFVF(solidFormat);
        device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
    }
};

TEST_F(DeviceEffectTest, PassesSetStatesAndTheEndPutsThemBack) {
    const auto steps = [](float n) { return std::bit_cast<uint32_t>(n); };
    struct Case {
        const char* line;
        RenderState state;
        uint32_t value;
    };
    for (const auto& [line, state, value] :
         {Case{"ZFunc = Less;", RS_ZFUNC, CMP_LESS},
          {"destblend=invDestColor;", RS_DESTBLEND, BLEND_INVDESTCOLOR},
          {"CullMode = Cw;", RS_CULLMODE, CULL_CW},
          {"AlphaBlendEnable = True;", RS_ALPHABLENDENABLE, 1},
          {"AlphaRef = 0x80;", RS_ALPHAREF, 128},
          {"StencilMask = 0xfffffff0;", RS_STENCILMASK, 0xfffffff0},
          {"StencilPass = Incr;", RS_STENCILPASS, STENCILOP_INCR},
          {"Ccw_StencilPass = Decr;", RS_CCW_STENCILPASS, STENCILOP_DECR},
          {"ZEnable = False;", RS_ZENABLE, 0},
          {"ShadeMode = Flat;", RS_SHADEMODE, SHADE_FLAT},
          {"Zbias = 3;", RS_SLOPESCALEDEPTHBIAS, steps(-3)},
          {"StencilRef = <number>;", RS_STENCILREF, 77},
          {"ZFunc = Never; ZFUNC = 3;", RS_ZFUNC, CMP_EQUAL}}) {
        const auto effect = read("DWORD number;\n" + onePass(line));
        const uint32_t before = device->renderState(state);
        ASSERT_NE(before, value);
        effect->setInt(effect->parameterByName("number"), 77);
        effect->begin();
        effect->pass(0);
        EXPECT_EQ(device->renderState(state), value) << line;
        effect->end();
        EXPECT_EQ(device->renderState(state), before) << line;
    }

    const auto effect = read(onePass("ColorOp[1] = DotProduct3; AlphaArg2[7] = Specular;\n"
                                     "TexCoordIndex[1] = 0; AddressV[5] = Clamp;\n"
                                     "MipFilter[0] = Linear;"));
    drawWith(*effect, [&] {
        EXPECT_EQ(device->textureStageState(1, TSS_COLOROP), TOP_DOTPRODUCT3);
        EXPECT_EQ(device->textureStageState(7, TSS_ALPHAARG2), TA_SPECULAR);
        EXPECT_EQ(device->textureStageState(1, TSS_TEXCOORDINDEX), 0);
        EXPECT_EQ(device->samplerState(5, SAMP_ADDRESSV), TADDRESS_CLAMP);
        EXPECT_EQ(device->samplerState(0, SAMP_MIPFILTER), TEXF_LINEAR);
    });
    EXPECT_EQ(device->textureStageState(1, TSS_COLOROP), TOP_DISABLE);
    EXPECT_EQ(device->textureStageState(7, TSS_ALPHAARG2), TA_CURRENT);
    EXPECT_EQ(device->textureStageState(1, TSS_TEXCOORDINDEX), 1);
    EXPECT_EQ(device->samplerState(5, SAMP_ADDRESSV), TADDRESS_WRAP);
    EXPECT_EQ(device->samplerState(0, SAMP_MIPFILTER), TEXF_NONE);
}

TEST_F(DeviceEffectTest, OnlyWhatPassesSetIsPutBack) {
    const auto effect = read(onePass("ZFunc = Less;"));
    effect->begin();
    device->setRenderState(RS_STENCILPASS, STENCILOP_REPLACE);
    device->setRenderState(RS_ZFUNC, CMP_NEVER);
    effect->pass(0);
    EXPECT_EQ(device->renderState(RS_STENCILPASS), STENCILOP_REPLACE);
    EXPECT_EQ(device->renderState(RS_ZFUNC), CMP_LESS);
    effect->end();
    EXPECT_EQ(device->renderState(RS_STENCILPASS), STENCILOP_REPLACE);
    EXPECT_EQ(device->renderState(RS_ZFUNC), CMP_LESSEQUAL);
}

TEST_F(DeviceEffectTest, TexturesStayUsableWhileAnEffectHasThem) {
    const auto effect =
        read("TEXTURE Tex;\nTEXTURE tex;\n" + onePass("Texture[0] = <Tex>;\nTexture[1] = <tex>;\n"
                                                      "ColorOp[1] = Add;\nColorArg1[1] = Texture;\n"
                                                      "ColorArg2[1] = Current;"));
    effect->setTexture(effect->parameterByName("Tex"), plain(0xff400000));
    effect->setTexture(effect->parameterByName("tex"), plain(0xff000080));
    effect->setTexture(effect->parameterByName("TEX"), plain(0xffffffff));
    const auto before = plain(0xff00ff00);
    device->setTexture(0, before);
    drawWith(*effect, [&] { everywhere(0xffffffff); });
    EXPECT_EQ(pixel(5, 5), 0xff400080);
    EXPECT_EQ(device->texture(0), before);
    EXPECT_EQ(device->texture(1), nullptr);

    effect->onLostDevice();
    drawWith(*effect, [&] { everywhere(0xffffffff); });
    EXPECT_EQ(pixel(5, 5), 0xffffffff);
}

// A second drawing of one surface must have the same depth everywhere, whichever way it goes.
TEST_F(DeviceEffectTest, ProgramsPutPointsWhereTheFixedPipelinePutsThem) {
    const auto effect = read("MATRIX WORLD;\nMATRIX VIEWPROJ;\nVECTOR colour;\n" +
                             onePass("ZFunc = Equal;\n"
                                     "VertexShaderConstant4[0] = <WORLD>;\n"
                                     "VertexShaderConstant4[4] = <VIEWPROJ>;\n"
                                     "VertexShaderConstant1[8] = <colour>;\n"
                                     "VertexShader =\ndecl\n{\n}\nasm\n{\nvs.1.1\n"
                                     "dcl_position v0\ndcl_normal v3\n\n"
                                     "m4x4 r0,v0,c0\nm4x4 oPos,r0,c4\nmov oD0,c8\n};"));
    const Matrix view = turned(0.1f, 0.1f, 0.2f, 0.3f);
    const Matrix projection = perspective(1.1f, float(width) / height, 0.3f, 50);
    device->setTransform(TS_VIEW, view);
    device->setTransform(TS_PROJECTION, projection);
    device->setRenderState(RS_CULLMODE, CULL_NONE);
    effect->setMatrix(effect->parameterByName("VIEWPROJ"), product(view, projection));
    effect->setVector(effect->parameterByName("colour"), {0, 1, 0, 1});
    for (const float angle : {0.3f, 0.7f, 1.9f}) {
        const Matrix world = turned(angle, 0.1f, 0.05f, 2.3f);
        device->setTransform(TS_WORLD, world);
        effect->setMatrix(effect->parameterByName("WORLD"), world);
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        triangle(0.1f);
        auto fixed = device->readTarget();
        EXPECT_GT(std::count(fixed.begin(), fixed.end(), 0xffffffff), 50) << angle;
        std::replace(fixed.begin(), fixed.end(), 0xffffffff, 0xff00ff00);
        drawWith(*effect, [&] { triangle(0.1f); });
        EXPECT_EQ(device->readTarget(), fixed) << angle;
        EXPECT_EQ(device->vertexShader(), nullptr);
    }
}

TEST_F(DeviceEffectTest, BiasDrawsNearerToTheEye) {
    device->setTransform(TS_PROJECTION, perspective(1.1f, float(width) / height, 0.3f, 50));
    device->setRenderState(RS_CULLMODE, CULL_NONE);
    triangle(2);
    const auto whitePixels = [&] {
        const auto picture = device->readTarget();
        return std::count(picture.begin(), picture.end(), 0xffffffff);
    };
    const auto all = whitePixels();
    EXPECT_GT(all, 50);
    // White on white is black here.
    const std::string text = "ZFunc = Less; ColorOp[0] = Subtract; Zbias = ";
    drawWith(*read(onePass(text + "0;")), [&] { triangle(2); });
    EXPECT_EQ(whitePixels(), all);
    drawWith(*read(onePass(text + "1;")), [&] { triangle(2); });
    EXPECT_EQ(whitePixels(), 0);
}

TEST_F(DeviceEffectTest, BonesBeyondThePaletteAreNowhere) {
    const auto effect = read("VECTOR bone0;\nVECTOR bone1;\n" +
                             onePass("VertexShader = decl { } asm {\nvs.1.1\ndcl_position v0\n"
                                     "dcl_texcoord v1\nmov oPos,v0\nmov a0.x,v1.x\n"
                                     "mov oD0,c[1+a0.x]\n};\n"
                                     "VertexShaderConstant1[0] = { 1.0000f,1.0000f, 1, 1.0f };\n"
                                     "VertexShaderConstant1[1] = <bone0>;\n"
                                     "VertexShaderConstant1[2] = <bone1>;"));
    effect->setVector(effect->parameterByName("bone0"), {1, 0, 0, 1});
    effect->setVector(effect->parameterByName("bone1"), {0, 1, 0, 1});
    const std::array<float, 4> stale{0, 0, 1, 1};
    device->setVertexShaderConstant(3, {&stale, 1});
    for (const auto& [bone, colour] :
         {std::pair{-1.0f, 0xffffffff}, {0.0f, 0xffff0000}, {1.5f, 0xff00ff00}, {2, 0xff000000}}) {
        std::vector<SolidVertex> corners = {{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}};
        for (SolidVertex& corner : corners) corner.u = bone;
        device->setFVF(solidFormat);
        drawWith(*effect, [&] { device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners.data()); });
        EXPECT_EQ(pixel(5, 5), colour) << bone;
    }
}

// The states of a pass hold in the next, its programs do not.
TEST_F(DeviceEffectTest, PassesFollowOneAnother) {
    const auto effect = read("TECHNIQUE T0 { PASS P0 { AlphaBlendEnable = True; DestBlend = One;\n"
                             "PixelShader = asm {\nps.1.4\ndef c0,0,0,0.2,0\nmov r0,c0\n}; }\n"
                             "PASS P1 { } }");
    drawWith(*effect, [&] { everywhere(0xff004000); });
    EXPECT_EQ(pixel(5, 5), 0xff004033);
    EXPECT_EQ(device->pixelShader(), nullptr);
}

TEST_F(DeviceEffectTest, TechniquesNeedTheirCapabilities) {
    const auto effect = read(
        "TEXTURE t;\n"
        "TECHNIQUE Pixels { PASS P { PixelShader = asm {\nps.1.4\nmov r0,v0\n}; } }\n"
        "TECHNIQUE Vertices { PASS P { VertexShader = decl { } asm {\nvs.1.1\n}; } }\n"
        "TECHNIQUE Dots { PASS P { } PASS P1 { ColorOp[0] = DotProduct3; } }\n"
        "TECHNIQUE Sides { PASS P { TwoSidedStencilMode = True; } }\n"
        "TECHNIQUE Stages { PASS P { ColorOp[1] = Modulate; } }\n"
        "TECHNIQUE Many { PASS P { Texture[8] = <t>; } }\n"
        "TECHNIQUE Plain { PASS P { Texture[0] = <t>; ColorOp[1] = Disable; ColorOp[0] = Add; } }");
    const DeviceCaps all = deviceCaps();
    EXPECT_EQ(effect->findValidTechnique(), 0);
    EXPECT_EQ(effect->findValidTechnique(3), 3);
    EXPECT_EQ(effect->findValidTechnique(effect->techniqueByName("Many")),
              effect->techniqueByName("Plain"));
    const auto expectFirst = [&](const char* name) {
        EXPECT_EQ(effect->findValidTechnique(), effect->techniqueByName(name)) << name;
    };
    deviceCaps().pixelShaderVersion = 0x0103;
    expectFirst("Vertices");
    deviceCaps().vertexShaderVersion = 0;
    expectFirst("Dots");
    deviceCaps().dotProduct3 = false;
    expectFirst("Sides");
    deviceCaps().twoSidedStencil = false;
    expectFirst("Stages");
    deviceCaps().maxSimultaneousTextures = 1;
    expectFirst("Plain");
    deviceCaps() = all;
    EXPECT_EQ(effect->techniqueByName("plain"), -1);
    EXPECT_EQ(read("VECTOR v;")->findValidTechnique(), -1);
    EXPECT_EQ(read("")->begin(), 0);
}

TEST_F(DeviceEffectTest, RefusesFaultyTextsAndNamesTheLine) {
    const auto inPass = [](const char* line) {
        return "TEXTURE tex;\nDWORD number;\nMATRIX matrix;\nTECHNIQUE T { PASS P {\n" +
               std::string(line) + "\n} }";
    };
    for (const auto& [text, line] : std::vector<std::pair<std::string, int>>{
             {"\nnonsense", 2},
             {"TEXTURE a;\nVECTOR a;", 2},
             {"TEXTURE ;", 1},
             {"TECHNIQUE\n{", 2},
             {"TECHNIQUE T {\nPASS P {\n", 3},
             {"TECHNIQUE T {\nPASS P { }\nZFunc = Less; }", 3},
             {inPass("ZEnable = ;"), 5},
             {inPass("ZEnable = Less;"), 5},
             {inPass("ZEnable = 1.5;"), 5},
             {inPass("ZEnabled = True;"), 5},
             {inPass("ZEnable True;"), 5},
             {inPass("ZEnable[0] = True;"), 5},
             {inPass("ColorOp = Add;"), 5},
             {inPass("ColorOp[8] = Add;"), 5},
             {inPass("ColorOp[0] = BumpMap;"), 5},
             {inPass("VertexShader = decl { stream 2; } asm {\nvs.1.1\n};"), 5},
             {inPass("VertexShader = decl { float v0[5]; } asm {\nvs.1.1\n};"), 5},
             {inPass("VertexShader = decl { float v0[3]; float v1[3]; float v2[3]; } asm { };"), 5},
             {inPass("AlphaRef = 0xfffffffff;"), 5},
             {inPass("AlphaRef = <tex>;"), 5},
             {inPass("Zbias = 8;"), 5},
             {inPass("Texture[16] = <tex>;"), 5},
             {inPass("Texture[0] = <TEX>;"), 5},
             {inPass("Texture[0] = <matrix>;"), 5},
             {inPass("VertexShaderConstant4[0] = <number>;"), 5},
             {inPass("VertexShaderConstant4[125] = <matrix>;"), 5},
             {inPass("VertexShaderConstant1[0] = { 1, 2, 3 };"), 5},
             {inPass("VertexShaderConstant1[0] = { 1, 2, 3, four };"), 5},
             {inPass("VertexShader = asm {\nvs.1.1\n};"), 5},
             {inPass("PixelShader = asm {\nps.1.4\n\nmov r0,t9\n};"), 8},
             {inPass("PixelShader = asm {\nps.1.4\n};\nZFunc = ;"), 8},
             {inPass("VertexShader = decl { } asm {\nvs.1.1\nmov oD0,c1\n};\n"
                     "VertexShaderConstant1[0] = <number>;"),
              7}}) {
        const auto effect = DeviceEffect::create(device, text);
        ASSERT_FALSE(effect.ok()) << text;
        EXPECT_TRUE(effect.reason().starts_with("line " + std::to_string(line) + ": "))
            << text << "\n"
            << effect.reason();
    }
}

} // namespace
} // namespace korvane
