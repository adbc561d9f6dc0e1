// Words of the effect language that no source of the program uses, on the 3D device.
#include "../platform/device3d/scene.h"

#include "effects/translator.h"
#include "platform/device3d/effect.h"

namespace korvane {
namespace {

struct EffectLanguagePictures : Device3dTest {
    std::shared_ptr<DeviceEffect> make(const char* source, VertexInputs inputs) {
        const auto text = parseEffectSource(source, {true, true, true}, inputs);
        EXPECT_TRUE(text.ok()) << text.reason();
        const auto effect = DeviceEffect::create(device, *text);
        EXPECT_TRUE(effect.ok()) << effect.reason() << "\n" << *text;
        return *effect;
    }
};

// Columns of four colours, seen through a map that shifts them by half the texture or by none. The
// inputs of the program are told in both ways.
TEST_F(EffectLanguagePictures, BumpsShiftTheTextureBehindThem) {
    const auto columns = DeviceTexture::create(4, 1, 1, FMT_A8R8G8B8);
    const uint32_t colours[] = {0xffff0000, 0xff00ff00, 0xff0000ff, 0xffffffff};
    std::copy_n(colours, 4, reinterpret_cast<uint32_t*>(columns->lockRect(0).bytes));
    columns->unlockRect(0);
    for (const VertexInputs inputs : {VertexInputs::inProgram, VertexInputs::inStreams}) {
        const auto effect = make(R"([VERTEXFORMAT] XYZ NORMAL TEX0
            [DEFINES] TEXTURE Bumps; TEXTURE Seen;
            [TECHNIQUE] any [PASS0]
            [POSITION] oPos=iPos; [MAPPING0] oTexture0=iTexture0; [MAPPING1] oTexture1=iTexture0;
            [RENDER_STATE] Cull None  Blend False
                Texture[0] Bumps  ColorOp[0] BumpEnvMapping  ColorArg1[0] Texture
                Texture[1] Seen   ColorOp[1] SelectArg1      ColorArg1[1] Texture
                ColorOp[2] Disable)",
                                 inputs);
        effect->setTexture(effect->parameterByName("Seen"), columns);
        struct Case {
            uint32_t bump;
            float redToU, greenToU;
            int column; // that the first shows
        };
        for (const auto& [bump, redToU, greenToU, column] : {Case{0xff808080, 1, 0, 0},
                                                             {0xffc08080, 1, 0, 2},
                                                             {0xff80c080, 1, 0, 0},
                                                             {0xffc08080, 0.5f, 0, 1},
                                                             {0xff80c080, 0, 1, 2}}) {
            device->setTextureStageState(0, TSS_BUMPENVMAT00, std::bit_cast<uint32_t>(redToU));
            device->setTextureStageState(0, TSS_BUMPENVMAT10, std::bit_cast<uint32_t>(greenToU));
            effect->setTexture(effect->parameterByName("Bumps"), plain(bump));
            const SolidVertex corners[] = {{-1, 1, 0, 0, 0, -1, 0, 0},
                                           {1, 1, 0, 0, 0, -1, 1, 0},
                                           {1, -1, 0, 0, 0, -1, 1, 1},
                                           {-1, -1, 0, 0, 0, -1, 0, 1}};
            device->setFVF(solidFormat);
            effect->begin();
            effect->pass(0);
            device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners);
            effect->end();
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(pixel(width / 8 + i * width / 4, height / 2), colours[(column + i) % 4])
                    << std::hex << bump << ", column " << i;
        }
    }
}

// Half a wall, and where it is in its second pose.
TEST_F(EffectLanguagePictures, MeshesMorphBetweenTwoPoses) {
    const auto wall = [](float left) {
        return filled(std::vector<SolidVertex>{
            {left, 1, 0}, {left + 1, 1, 0}, {left + 1, -1, 0}, {left, -1, 0}});
    };
    device->setFVF(solidFormat);
    device->setIndices(filled(std::vector<uint32_t>{0, 1, 2, 0, 2, 3}));
    for (const VertexInputs inputs : {VertexInputs::inProgram, VertexInputs::inStreams}) {
        const auto effect = make(R"([VERTEXFORMAT] MORPH [DEFINES] VECTOR t;
            [TECHNIQUE] any [PASS0] [POSITION] oPos=iPos+t.x*(iPos2-iPos); [RENDER_STATE] Cull None)",
                                 inputs);
        for (const float t : {0.0f, 1.0f}) {
            device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
            effect->setVector(effect->parameterByName("t"), {t, t, t, t});
            device->setStreamSource(wall(-1), wall(0));
            effect->begin();
            effect->pass(0);
            device->drawIndexedPrimitive(0, 2);
            effect->end();
            EXPECT_EQ(pixel(width / 4, height / 2) & 0xffffff, t == 0 ? 0xffffff : 0) << t;
            EXPECT_EQ(pixel(width * 3 / 4, height / 2) & 0xffffff, t == 1 ? 0xffffff : 0) << t;
        }
    }
}

} // namespace
} // namespace korvane
