#include "editing/tools/spray.h"

#include <algorithm>
#include <bitset>
#include <chrono>
#include <cmath>
#include <optional>

#include "core/mesh_arrays.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/triangle.h"
#include "editing/tools/overlay_windows.h"
#include "editor/current_object.h"
#include "editor/paint_history.h"
#include "editor/repeat_clock.h"
#include "editor/spray_colour.h"

namespace korvane {
namespace {

constexpr std::chrono::microseconds pictureTime(16667);

// The texels under the brush, and which of them belong to a face.
class Footprint {
public:
    Footprint(const TextureSlot& image, Vec2 uv, int radius)
        : tile_{std::floor(uv.x), std::floor(uv.y)}, size_{float(image.width), float(image.height)},
          radius_(radius) {
        centre_ = {int((uv.x - tile_.x) * size_.x), int((uv.y - tile_.y) * size_.y)};
        part_ = {std::max(centre_.x - radius, 0), std::max(centre_.y - radius, 0),
                 std::min(centre_.x + radius, int(image.width)),
                 std::min(centre_.y + radius, int(image.height))};
        covered_.resize(size_t(part_.right - part_.left) * (part_.bottom - part_.top));
    }

    TexelRect part() const { return part_; }

    void cover(const std::array<Vec2, 3>& uvs) {
        const Vec2 a = uvs[0] - tile_, b = uvs[1] - tile_, c = uvs[2] - tile_;
        const float left = std::min({a.x, b.x, c.x}) * size_.x;
        const float right = std::max({a.x, b.x, c.x}) * size_.x;
        if (!(left < float(part_.right) && right >= float(part_.left))) return;
        const float top = std::min({a.y, b.y, c.y}) * size_.y;
        const float bottom = std::max({a.y, b.y, c.y}) * size_.y;
        if (!(top < float(part_.bottom) && bottom >= float(part_.top))) return;

        const int firstX = int(std::max(left, float(part_.left)));
        const int lastX = int(std::min(right, float(part_.right - 1)));
        const int lastY = int(std::min(bottom, float(part_.bottom - 1)));
        for (int y = int(std::max(top, float(part_.top))); y <= lastY; ++y)
            for (int x = firstX; x <= lastX; ++x)
                covered_[placeOf(x, y)] |=
                    isTexelInFaceUV({float(x) / size_.x, float(y) / size_.y}, a, b, c);
    }

    // Calls paint(texel, weight); the weight falls from 1 at the centre to 0 at the rim.
    template <class Paint>
    void visit(Paint paint) const {
        for (int y = part_.top; y < part_.bottom; ++y)
            for (int x = part_.left; x < part_.right; ++x) {
                const int i = x - centre_.x, j = y - centre_.y;
                if (!covered_[placeOf(x, y)] || i * i + j * j >= radius_ * radius_) continue;
                paint(size_t(y) * size_t(size_.x) + x,
                      1 - std::sqrt(float(i * i + j * j)) / float(radius_));
            }
    }

private:
    // Of either winding, and with its edges.
    static bool isTexelInFaceUV(Vec2 p, Vec2 a, Vec2 b, Vec2 c) {
        const auto side = [p](Vec2 from, Vec2 to) {
            return (to.x - from.x) * (p.y - from.y) - (to.y - from.y) * (p.x - from.x);
        };
        const float ab = side(a, b), bc = side(b, c), ca = side(c, a);
        return std::min({ab, bc, ca}) > -precision.weldEpsilon ||
               std::max({ab, bc, ca}) < precision.weldEpsilon;
    }

    size_t placeOf(int x, int y) const {
        return size_t(y - part_.top) * (part_.right - part_.left) + (x - part_.left);
    }

    Vec2 tile_; // of the repeats of the picture, the one that holds the centre
    Vec2 size_;
    int radius_;
    PixelPoint centre_;
    TexelRect part_;
    std::vector<uint8_t> covered_;
};

void paintTextureAtCursor(TextureSlot& texture, const Footprint& footprint) {
    const std::array<float, 4> colour = paintColor();
    std::array<float, 3> levels;
    for (int k = 0; k < 3; ++k) levels[k] = std::trunc(std::clamp(colour[k], 0.0f, 1.0f) * 255);
    footprint.visit([levels, pixels = texture.pixels.data(),
                     strength = editor.brushStrength](size_t texel, float weight) {
        for (int k = 0; k < 3; ++k) {
            const float old = pixels[texel * 4 + k];
            pixels[texel * 4 + k] = uint8_t(old + (levels[k] - old) * (strength * weight));
        }
    });
}

// The strength only tells the direction.
void paintBumpMapAtCursor(TextureSlot& bump, const Footprint& footprint) {
    constexpr float highestStep = 24;
    const float amount =
        std::trunc(paintColor()[0] * highestStep) * (editor.brushStrength > 0.5f ? 1.0f : -1.0f);
    footprint.visit([amount, heights = bump.pixels.data()](size_t texel, float weight) {
        heights[texel] = uint8_t(std::clamp(heights[texel] + amount * weight, 0.0f, 255.0f));
    });
}

void undoWhileHeld() {
    // A short press takes back a single dab.
    static RepeatClock clock{std::chrono::milliseconds(250), pictureTime};
    if (!editor.keyStates[VK_CONTROL] || !editor.keyStates['Z']) return clock.restart();
    if (paintStepCount(currentPaintTarget()) == 0) return;
    if (clock.isDue()) undoPaintSteps(currentPaintTarget(), 1);
    editor.paintRequested = true; // which also keeps the main loop turning
}

} // namespace

SprayStroke::SprayStroke(const Object& object)
    : neighbours_(findFaceNeighbours(trianglesOf(object))) {
    walked_.faces = object.faces;
    faces_.reserve(object.faces.size());
    for (Face& face : walked_.faces) {
        face.tag = 0;
        faces_.push_back(
            {{object.corner(face, 0).uv, object.corner(face, 1).uv, object.corner(face, 2).uv},
             face.texture});
    }
}

void SprayStroke::markFacesAround(uint32_t face) {
    // All faces of a flat region lead to the same ones.
    const Face& hit = walked_.faces[face];
    if (hit.tag && hit.normal == markedNormal_) return;
    for (const uint32_t before : marked_) walked_.faces[before].tag = 0;
    marked_ = tagFacesWithinAngle(walked_, neighbours_, face, 1);
    markedNormal_ = hit.normal;
}

void SprayStroke::dab(int slot, Vec2 uv) const {
    const PaintTarget target = currentPaintTarget();
    TextureSlot& image = paintedImage(target, slot);
    if (!image.used) return;
    Footprint footprint(image, uv, editor.brushRadius);
    for (const uint32_t face : marked_)
        if (faces_[face].texture == slot) footprint.cover(faces_[face].uvs);

    const bool bump = target == PaintTarget::bumpMap;
    paintRegion(target, slot, footprint.part(),
                [&] { (bump ? paintBumpMapAtCursor : paintTextureAtCursor)(image, footprint); });
    if (bump) editor.lastPaintedBumpSlot = slot;
}

bool SprayStroke::runPaintTool(const PickRay& ray) {
    const auto picked = pickFaceOfCurrentObject(ray);
    if (!picked || picked->object().faces.size() != faces_.size()) return false;
    const Object& object = picked->object();
    const Matrix4 toWorld = composePlacement(object).positions;
    TriangleCorners corners =
        cornersOfFace(object, object.faces[picked->face], &Vertex::localPosition);
    for (Vec3& corner : corners) corner = transformPointMatrix4(corner, toWorld);
    const Vec2 uv = mixCorners(weightsInTriangle(corners, picked->point), faces_[picked->face].uvs);
    if (!std::isfinite(uv.x) || !std::isfinite(uv.y)) return false;

    markFacesAround(picked->face);
    std::bitset<sceneTextureCount> worn;
    for (const uint32_t face : marked_)
        if (const auto slot = size_t(faces_[face].texture); slot < worn.size()) worn[slot] = true;
    beginPaintStep();
    for (int slot = 0; slot < sceneTextureCount; ++slot)
        if (worn[slot]) dab(slot, uv);
    return true;
}

void runSprayTool(const PointerTurn& pointer) {
    static std::optional<SprayStroke> stroke;
    static RepeatClock clock{pictureTime, pictureTime};
    orbitByDrag(pointer, pointer.right);
    undoWhileHeld();

    if (pointer.left != Gesture::drag) stroke.reset();
    if (pointer.left == Gesture::press && currentObject()) {
        stroke.emplace(*currentObject());
        clock.restart();
        noteLastAction("bak");
    }
    const bool overScene =
        editor.cursorArea == areaView && !isInside(sprayWindowLayout().frame, pointer.at);
    if (stroke && overScene && clock.isDue()) stroke->runPaintTool(rayThroughPixel(pointer.at));
}

} // namespace korvane
