#include "script_api/overlay.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "render/screen_projection.h"
#include "render/textures.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

// Letters are placed in ints.
constexpr float largestTextScale = 100, farthestText = 1e7f;

// What is drawn later lies on top.
template <class Draw>
void drawOverPicture(RenderPreset blending, const Draw& draw) {
    ScriptPicture::draw([=] {
        RenderDevice& device = *theScene.renderDevice;
        setRenderMode(device, depthOff);
        setRenderMode(device, stageUntextured);
        setRenderMode(device, blending);
        draw(device);
        setRenderMode(device, blendOff);
        setRenderMode(device, depthOn);
    });
}

ScreenRect rectangleOf(const ScriptCall& call) {
    return {float(call[1].intValue), float(call[2].intValue), float(call[3].intValue),
            float(call[4].intValue)};
}

// Else the opposite edge of the picture shines through along this one. Beyond 0 to 1 it repeats.
void endAtEdge(RenderDevice& device, SamplerState direction, float from, float to) {
    if (std::min(from, to) >= 0 && std::max(from, to) <= 1)
        device.d3dDevice->setSamplerState(0, direction, TADDRESS_CLAMP);
}

void drawQuad(const ScriptCall& call, RenderPreset blending, const ScreenRect& rect,
              Colour colour) {
    if (!checkFinite(call)) return;
    drawOverPicture(blending, [=, texture = call[0].intValue](RenderDevice& device) {
        setTextureStage0(device, texture);
        endAtEdge(device, SAMP_ADDRESSU, rect.ua, rect.ub);
        endAtEdge(device, SAMP_ADDRESSV, rect.va, rect.vb);
        drawScreenQuadColored(device, rect, colour);
        setTextureStage0(device, texture); // which repeats again
    });
}

template <RenderPreset blending>
void quad(ScriptCall& call) {
    ScreenRect rect = rectangleOf(call);
    rect.ua = call[5].floatValue;
    rect.va = call[6].floatValue;
    rect.ub = call[7].floatValue;
    rect.vb = call[8].floatValue;
    drawQuad(call, blending, rect, {});
}

void quadBlendColor(ScriptCall& call) {
    drawQuad(call, blendAlpha, rectangleOf(call),
             {call[5].floatValue, call[6].floatValue, call[7].floatValue, call[8].floatValue});
}

void line(ScriptCall& call) {
    if (!checkFinite(call)) return;
    const auto pixel = [&](int k) {
        return Vec2{float(call[k].intValue), float(call[k + 1].intValue)};
    };
    const auto [red, green, blue] = vectorArgument(call, 4);
    const Colour colour{red, green, blue};
    drawOverPicture(blendOff, [=, from = pixel(0), to = pixel(2)](RenderDevice& device) {
        drawScreenLine(device, from, to, colour);
    });
}

// `placeIn` is asked when the scene is drawn, and may give none.
template <class PlaceIn>
void drawText(std::string_view text, const PlaceIn& placeIn, TextAnchor anchor, float scale,
              Vec3 colour) {
    if (std::isnan(scale)) return;
    scale = std::clamp(scale, -largestTextScale, largestTextScale);
    const int width = drawnTextWidth(trueTypeFont, text, scale);
    const int indent = anchor == TextAnchor::left    ? 0
                       : anchor == TextAnchor::right ? width
                                                     : width / 2;
    drawOverPicture(blendAlpha, [=, text = std::string(text)](RenderDevice& device) {
        const std::optional<Vec2> place = placeIn(device);
        if (!place || !(std::abs(place->x) < farthestText && std::abs(place->y) < farthestText))
            return;
        drawBitmapText(trueTypeFont, int(place->x) - indent, int(place->y), text, scale,
                       {colour.x, colour.y, colour.z});
        ScriptPicture::texts.push_back({place->x - float(indent), place->y, float(width),
                                        scale * float(trueTypeFont.glyphHeight)});
    });
}

} // namespace

void drawScriptText(std::string_view text, Vec2 place, TextAnchor anchor, float scale,
                    Vec3 colour) {
    drawText(
        text, [=](const RenderDevice&) { return place; }, anchor, scale, colour);
}

void drawScriptTextAt(Vec3 point, std::string_view text, float scale, Vec3 colour) {
    const auto placeIn = [=](const RenderDevice& device) -> std::optional<Vec2> {
        const auto place = ScreenProjection(device)(point);
        if (!place) return {};
        return Vec2{place->x, place->y};
    };
    drawText(text, placeIn, TextAnchor::centre, scale, colour);
}

BuiltinFamily overlayBuiltins() {
    return {{
        {"int Quad(int nt,int x,int y,int w,int h,float ax,float ay,float bx,float by)",
         acts<quad<blendOff>>},
        {"int QuadBlend(int nt,int x,int y,int w,int h,float ax,float ay,float bx,float by)",
         acts<quad<blendAlpha>>},
        {"int QuadBlendColor(int nt,int x,int y,int w,int h,float r,float g,float b,float a)",
         acts<quadBlendColor>},
        {"int Line(int x1,int y1,int x2,int y2,float r,float g,float b)", acts<line>},
    }};
}

} // namespace korvane
