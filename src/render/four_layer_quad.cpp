#include "render/four_layer_quad.h"

#include "render/colour.h"
#include "render/render_log.h"

namespace korvane {
namespace {

constexpr std::string_view sumOfFour = "ps.1.4\n"
                                       "def c0,1.0,0.0,0.0,0.0\n"
                                       "texld r0,t0\n"
                                       "texld r1,t1\n"
                                       "texld r2,t2\n"
                                       "texld r3,t3\n"
                                       "mul r0.rgb,r0,v0\n"
                                       "mad r0.rgb,r1,v0,r0\n"
                                       "mad r0.rgb,r2,v0,r0\n"
                                       "mad r0.rgb,r3,v0,r0\n"
                                       "mov r0.a,c0.r\n";

struct TextureWindow {
    float ua, va, ub, vb;
};

struct FourLayerVertex {
    float x, y, z, rhw;
    uint32_t colour;
    std::array<Vec2, 4> uv;
};

bool findBlendShader(RenderDevice& device) {
    if (device.blendPixelShader) return true;
    if (deviceCaps().pixelShaderVersion < 0x0104) return false;
    auto assembled = assemblePixelShader(sumOfFour);
    if (!assembled) {
        writeRenderLog(assembled.reason());
        return false;
    }
    device.blendPixelShader = *assembled;
    return true;
}

} // namespace

void drawFourLayerQuadPs14(RenderDevice& device, float x, float y, float width, float height,
                           float shift, Colour colour) {
    const float rest = 1 - shift;
    const std::array<TextureWindow, 4> windows{
        {{shift, shift, 1, 1}, {0, shift, rest, 1}, {shift, 0, 1, rest}, {0, 0, rest, rest}}};
    if (!findBlendShader(device)) {
        for (const auto& [ua, va, ub, vb] : windows)
            drawScreenQuadColored(device, {x, y, width, height, ua, va, ub, vb}, colour);
        return;
    }
    flushQuadBatch(device);
    Device3d& d3d = *device.d3dDevice;
    for (int stage = 1; stage < 4; ++stage) {
        d3d.setTexture(stage, d3d.texture(0));
        for (const SamplerState state :
             {SAMP_ADDRESSU, SAMP_ADDRESSV, SAMP_MAGFILTER, SAMP_MINFILTER, SAMP_MIPFILTER})
            d3d.setSamplerState(stage, state, d3d.samplerState(0, state));
    }

    const uint32_t word = packColour(colour.red, colour.green, colour.blue, colour.alpha);
    std::array<FourLayerVertex, 4> corners;
    for (int k = 0; k < 4; ++k) {
        const bool right = k == 1 || k == 2, down = k >= 2;
        corners[k] = {x + (right ? width : 0), y + (down ? height : 0), 0.5f, 1, word, {}};
        for (int set = 0; set < 4; ++set)
            corners[k].uv[set] = {right ? windows[set].ub : windows[set].ua,
                                  down ? windows[set].vb : windows[set].va};
    }
    d3d.setPixelShader(device.blendPixelShader);
    d3d.setFVF(FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX4);
    d3d.drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners.data());
    d3d.setPixelShader(nullptr);
    for (int stage = 1; stage < 4; ++stage) {
        d3d.setTexture(stage, nullptr);
        d3d.setTextureStageState(stage, TSS_COLOROP, TOP_DISABLE);
        d3d.setTextureStageState(stage, TSS_ALPHAOP, TOP_DISABLE);
    }
}

} // namespace korvane
