#include "render/primitives.h"

#include <utility>
#include <vector>

#include "render/colour.h"

namespace korvane {
namespace {

constexpr size_t quadBatchVertices = 512 * 3;
constexpr float frontDepth = 0.01f, lineDepth = 0.5f, backDepth = 0.99999f;

struct ColouredScreenVertex {
    float x, y, z, rhw;
    uint32_t colour;
};

uint32_t pack(Colour c) { return packColour(c.red, c.green, c.blue, c.alpha); }
uint32_t packOpaque(Colour c) { return packColour(c.red, c.green, c.blue); }

void draw(RenderDevice& device, uint32_t format, PrimitiveType type, int count,
          const void* vertices) {
    device.d3dDevice->setFVF(format);
    device.d3dDevice->drawPrimitiveUP(type, count, vertices);
}

constexpr uint32_t texturedScreenFormat = FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX1;
constexpr uint32_t colouredFormat = FVF_XYZ | FVF_DIFFUSE;

// Clockwise from the upper left. A side that runs backwards is turned round with its texture, or
// the rectangle would be culled.
std::array<ScreenVertex, 4> cornersOf(ScreenRect r, float depth, uint32_t colour) {
    if (r.width < 0) {
        r.x += r.width;
        r.width = -r.width;
        std::swap(r.ua, r.ub);
    }
    if (r.height < 0) {
        r.y += r.height;
        r.height = -r.height;
        std::swap(r.va, r.vb);
    }
    const float right = r.x + r.width, bottom = r.y + r.height;
    return {{{r.x, r.y, depth, 1, colour, r.ua, r.va},
             {right, r.y, depth, 1, colour, r.ub, r.va},
             {right, bottom, depth, 1, colour, r.ub, r.vb},
             {r.x, bottom, depth, 1, colour, r.ua, r.vb}}};
}

} // namespace

void drawColoredQuad3D(RenderDevice& device, const std::array<Vec3, 4>& places, Colour colour) {
    flushQuadBatch(device);
    std::array<LineVertex, 4> corners;
    for (int k = 0; k < 4; ++k) corners[k] = {places[k], packOpaque(colour)};
    draw(device, colouredFormat, PT_TRIANGLEFAN, 2, corners.data());
}

void drawLine3D(RenderDevice& device, Vec3 from, Vec3 to, Colour colour) {
    if (!device.quadBatch.empty()) flushQuadBatch(device);
    const uint32_t packed = packOpaque(colour);
    device.lineBatch.push_back({from, packed});
    device.lineBatch.push_back({to, packed});
}

void drawTriangles3D(RenderDevice& device, std::span<const Vec3> places, Colour colour) {
    if (places.empty()) return;
    flushQuadBatch(device);
    const uint32_t packed = packOpaque(colour);
    std::vector<LineVertex> corners;
    corners.reserve(places.size());
    for (const Vec3 place : places) corners.push_back({place, packed});
    draw(device, colouredFormat, PT_TRIANGLELIST, int(corners.size() / 3), corners.data());
}

void drawFaceTriangle(RenderDevice& device, const Object& object, const Face& face) {
    struct Corner {
        Vec3 position;
        uint32_t colour;
        Vec2 uv;
    };
    flushQuadBatch(device);
    const auto [red, green, blue, alpha] = face.colour;
    std::array<Corner, 3> corners;
    for (int k = 0; k < 3; ++k) {
        const Vertex& vertex = object.corner(face, k);
        corners[k] = {vertex.localPosition, packColour(red, green, blue, alpha), vertex.uv};
    }
    draw(device, colouredFormat | FVF_TEX1, PT_TRIANGLELIST, 1, corners.data());
}

void drawFaceEdges(RenderDevice& device, const Object& object, const Face& face, Colour colour) {
    if (!device.quadBatch.empty()) flushQuadBatch(device);
    const uint32_t packed = packOpaque(colour);
    for (const int k : {0, 1, 1, 2, 2, 0})
        device.lineBatch.push_back({object.corner(face, k).localPosition, packed});
}

void drawPointCross(RenderDevice& device, Vec3 place, float halfSize, Colour colour) {
    for (int axis = 0; axis < 3; ++axis) {
        Vec3 arm;
        arm[axis] = halfSize;
        drawLine3D(device, place - arm, place + arm, colour);
    }
}

void drawScreenLine(RenderDevice& device, Vec2 from, Vec2 to, Colour colour) {
    drawScreenLines(device, std::array{from, to}, colour);
}

void drawScreenLines(RenderDevice& device, std::span<const Vec2> places, Colour colour) {
    if (places.empty()) return;
    flushQuadBatch(device);
    const uint32_t packed = packOpaque(colour);
    std::vector<ColouredScreenVertex> ends;
    ends.reserve(places.size());
    for (const Vec2 place : places) ends.push_back({place.x, place.y, lineDepth, 1, packed});
    draw(device, FVF_XYZRHW | FVF_DIFFUSE, PT_LINELIST, int(ends.size() / 2), ends.data());
}

void drawScreenTriangle(RenderDevice& device, const std::array<Vec2, 3>& places,
                        const std::array<Colour, 3>& colours) {
    flushQuadBatch(device);
    std::array<ColouredScreenVertex, 3> corners;
    for (int k = 0; k < 3; ++k)
        corners[k] = {places[k].x, places[k].y, lineDepth, 1, packOpaque(colours[k])};
    draw(device, FVF_XYZRHW | FVF_DIFFUSE, PT_TRIANGLELIST, 1, corners.data());
}

void drawScreenTexturedRect(RenderDevice& device, const ScreenRect& rect, Colour colour) {
    flushQuadBatch(device);
    draw(device, texturedScreenFormat, PT_TRIANGLEFAN, 2,
         cornersOf(rect, backDepth, packOpaque(colour)).data());
}

void drawScreenQuad(RenderDevice& device, const ScreenRect& rect, Vec3 colour) {
    drawScreenQuadColored(device, rect, {colour.x, colour.y, colour.z});
}

void drawScreenQuadColored(RenderDevice& device, const ScreenRect& rect, Colour colour) {
    drawScreenQuadUV(device, frontDepth, rect, colour);
}

void drawScreenQuadUV(RenderDevice& device, float depth, const ScreenRect& rect, Colour colour) {
    const auto corners = cornersOf(rect, depth, pack(colour));
    auto& batch = device.quadBatch;
    if (!device.quadBatchOpen || !device.lineBatch.empty() || batch.size() == quadBatchVertices)
        flushQuadBatch(device);
    if (!device.quadBatchOpen) {
        draw(device, texturedScreenFormat, PT_TRIANGLEFAN, 2, corners.data());
        return;
    }
    for (const int corner : {0, 1, 2, 0, 2, 3}) batch.push_back(corners[corner]);
}

void flushQuadBatch(RenderDevice& device) {
    if (!device.quadBatch.empty()) {
        draw(device, texturedScreenFormat, PT_TRIANGLELIST,
             static_cast<int>(device.quadBatch.size() / 3), device.quadBatch.data());
        device.quadBatch.clear();
    }
    if (!device.lineBatch.empty()) {
        draw(device, colouredFormat, PT_LINELIST, static_cast<int>(device.lineBatch.size() / 2),
             device.lineBatch.data());
        device.lineBatch.clear();
    }
}

} // namespace korvane
