// Lines, triangles and rectangles, drawn with whatever states and textures are set.
//
// Screen primitives are in pixels of the target: the viewport cuts them but does not move them.
// The others go through world, view and projection.
#pragma once

#include <span>

#include "core/object.h"
#include "render/render_device.h"

namespace korvane {

struct Colour {
    float red = 1, green = 1, blue = 1, alpha = 1;
};

// A rectangle and the part of the texture that it shows: (ua, va) at its upper left corner.
struct ScreenRect {
    float x, y, width, height;
    float ua = 0, va = 0, ub = 1, vb = 1;
};

void drawColoredQuad3D(RenderDevice& device, const std::array<Vec3, 4>& corners, Colour colour);
void drawLine3D(RenderDevice& device, Vec3 from, Vec3 to, Colour colour);
void drawTriangles3D(RenderDevice& device, std::span<const Vec3> corners, Colour colour);
void drawFaceEdges(RenderDevice& device, const Object& object, const Face& face, Colour colour);
void drawPointCross(RenderDevice& device, Vec3 place, float halfSize, Colour colour);

void drawScreenLine(RenderDevice& device, Vec2 from, Vec2 to, Colour colour);
void drawScreenLines(RenderDevice& device, std::span<const Vec2> ends, Colour colour); // in pairs
void drawScreenTriangle(RenderDevice& device, const std::array<Vec2, 3>& corners,
                        const std::array<Colour, 3>& colours); // always opaque
// Behind everything, for backgrounds.
void drawScreenTexturedRect(RenderDevice& device, const ScreenRect& rect, Colour colour);

// In front: opaque, or in a colour with alpha.
void drawScreenQuad(RenderDevice& device, const ScreenRect& rect, Vec3 colour = {1, 1, 1});
void drawScreenQuadColored(RenderDevice& device, const ScreenRect& rect, Colour colour);
// At a depth of 0 to 1.
void drawScreenQuadUV(RenderDevice& device, float depth, const ScreenRect& rect, Colour colour);

// Lines in space wait for others that are drawn alike, and screen quads do while their batch is
// open. Whoever changes what they are drawn with, or draws otherwise, flushes first.
void flushQuadBatch(RenderDevice& device);

// --- For programs on the engine. The modeller calls none of these. ---

// In the colour of the face, on the texture that is bound.
void drawFaceTriangle(RenderDevice& device, const Object& object, const Face& face);

} // namespace korvane
