#include "editing/tools/spray.h"

#include <algorithm>
#include <bit>
#include <bitset>
#include <chrono>
#include <cmath>
#include <cstring>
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

// Of the square around the brush, in rows: 1 at the centre, falling to 0 at the rim.
const std::vector<float>& brushWeights(int radius) {
    static std::vector<float> weights;
    if (weights.size() == size_t(4 * radius * radius)) return weights;
    weights.clear();
    for (int j = -radius; j < radius; ++j)
        for (int i = -radius; i < radius; ++i)
            weights.push_back(std::max(1 - std::sqrt(float(i * i + j * j)) / float(radius), 0.0f));
    return weights;
}

// Texels of one row; `end` is the first outside.
struct TexelRun {
    int begin, end;

    // To those that pass a test which changes its answer at most once along the row.
    template <class Test>
    void narrow(Test passes) {
        if (begin >= end) return;
        const bool atBegin = passes(begin);
        if (atBegin == passes(end - 1)) {
            if (!atBegin) end = begin;
            return;
        }
        int before = begin, after = end - 1;
        while (after - before > 1) {
            const int middle = (before + after) / 2;
            (passes(middle) == atBegin ? before : after) = middle;
        }
        (atBegin ? end : begin) = after;
    }
};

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

        const TexelRun whole{int(std::max(left, float(part_.left))),
                             int(std::min(right, float(part_.right - 1))) + 1};
        const int lastY = int(std::min(bottom, float(part_.bottom - 1)));
        for (int y = int(std::max(top, float(part_.top))); y <= lastY; ++y)
            for (const float winding : {1.0f, -1.0f}) {
                TexelRun run = whole;
                for (const auto& edge : {std::array{a, b}, std::array{b, c}, std::array{c, a}})
                    run.narrow([&](int x) { return isTexelInsideEdge(x, y, edge, winding); });
                if (run.begin < run.end)
                    std::fill_n(&covered_[placeOf(run.begin, y)], run.end - run.begin, 1);
            }
    }

    // Calls paint(first texel, weights, count) for each run of texels in a row.
    template <class Paint>
    void visit(Paint paint) const {
        const std::vector<float>& weights = brushWeights(radius_);
        for (int y = part_.top; y < part_.bottom; ++y) {
            const int j = y - centre_.y, reach = int(std::sqrt(float(radius_ * radius_ - j * j)));
            const int end = std::min(centre_.x + reach + 1, part_.right);
            for (int x = std::max(centre_.x - reach, part_.left); (x = find(1, x, end, y)) < end;) {
                const int count = find(0, x, end, y) - x;
                paint(size_t(y) * size_t(size_.x) + x,
                      &weights[(j + radius_) * 2 * radius_ + x - centre_.x + radius_], count);
                x += count;
            }
        }
    }

private:
    // The edge itself counts as inside.
    bool isTexelInsideEdge(int x, int y, const std::array<Vec2, 2>& edge, float winding) const {
        const Vec2 along = edge[1] - edge[0];
        const Vec2 to = Vec2{float(x) / size_.x, float(y) / size_.y} - edge[0];
        return winding * (along.x * to.y - along.y * to.x) > -precision.weldEpsilon;
    }

    // The next texel of the row that is covered or is not; else `end`.
    int find(uint8_t covered, int x, int end, int y) const {
        if (x >= end) return end;
        const uint8_t* from = &covered_[placeOf(x, y)];
        const auto* found = static_cast<const uint8_t*>(std::memchr(from, covered, end - x));
        return found ? x + int(found - from) : end;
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

// A texel is taken as one word, red in its lowest byte, so that the compiler can blend several.
void blendTexels(uint8_t* texels, const float* weights, int count, std::array<float, 3> levels,
                 float strength) {
    static_assert(std::endian::native == std::endian::little);
    for (int i = 0; i < count; ++i, texels += 4) {
        uint32_t word;
        std::memcpy(&word, texels, 4);
        const float share = strength * weights[i];
        const auto blend = [&](int k) {
            const float old = float(int(word >> 8 * k & 255));
            return uint32_t(int(old + (levels[k] - old) * share)) << 8 * k;
        };
        word = (word & 0xff000000) | blend(0) | blend(1) | blend(2);
        std::memcpy(texels, &word, 4);
    }
}

void paintTextureAtCursor(TextureSlot& texture, const Footprint& footprint) {
    const std::array<float, 4> colour = paintColor();
    std::array<float, 3> levels;
    for (int k = 0; k < 3; ++k) levels[k] = std::trunc(std::clamp(colour[k], 0.0f, 1.0f) * 255);
    const float strength = editor.brushStrength;
    footprint.visit([&texture, levels, strength](size_t first, const float* weights, int count) {
        blendTexels(&texture.pixels[first * 4], weights, count, levels, strength);
    });
}

// The strength only tells the direction.
void paintBumpMapAtCursor(TextureSlot& bump, const Footprint& footprint) {
    constexpr float highestStep = 24;
    const float amount =
        std::trunc(paintColor()[0] * highestStep) * (editor.brushStrength > 0.5f ? 1.0f : -1.0f);
    footprint.visit([&bump, amount](size_t first, const float* weights, int count) {
        uint8_t* heights = &bump.pixels[first];
        for (int i = 0; i < count; ++i)
            heights[i] = uint8_t(std::clamp(heights[i] + amount * weights[i], 0.0f, 255.0f));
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
        noteLastAction();
    }
    const bool overScene =
        editor.cursorArea == areaView && !isInside(sprayWindowLayout().frame, pointer.at);
    if (stroke && overScene && clock.isDue()) stroke->runPaintTool(rayThroughPixel(pointer.at));
}

} // namespace korvane
