#include "editing/tools/spray.h"

#include <algorithm>
#include <bit>
#include <chrono>
#include <cmath>
#include <cstring>
#include <optional>

#include "core/object_geometry.h"
#include "editing/edit_meshes.h"
#include "editing/picture_commands.h"
#include "editing/tools/overlay_windows.h"
#include "editor/current_object.h"
#include "editor/repeat_clock.h"
#include "editor/spray_colour.h"

namespace korvane {
namespace {

constexpr std::chrono::microseconds pictureTime(16667);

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

// Calls paint(first texel, its weight, count) for each row of a part.
template <class Paint>
void visitRows(const TextureSlot& image, const TexelRect& part, const std::vector<float>& weights,
               Paint paint) {
    for (int y = part.top; y < part.bottom; ++y) {
        const size_t first = size_t(y) * image.width + part.left;
        paint(first, &weights[first], part.right - part.left);
    }
}

void paintTextureAtCursor(TextureSlot& texture, const TexelRect& part,
                          const std::vector<float>& weights) {
    const std::array<float, 4> colour = paintColor();
    std::array<float, 3> levels;
    for (int k = 0; k < 3; ++k) levels[k] = std::trunc(std::clamp(colour[k], 0.0f, 1.0f) * 255);
    visitRows(texture, part, weights, [&](size_t first, const float* weight, int count) {
        blendTexels(&texture.pixels[first * 4], weight, count, levels, editor.brushStrength);
    });
}

// The strength only tells the direction.
void paintBumpMapAtCursor(TextureSlot& bump, const TexelRect& part,
                          const std::vector<float>& weights) {
    constexpr float highestStep = 24;
    const float amount =
        std::trunc(paintColor()[0] * highestStep) * (editor.brushStrength > 0.5f ? 1.0f : -1.0f);
    visitRows(bump, part, weights, [&](size_t first, const float* weight, int count) {
        uint8_t* heights = &bump.pixels[first];
        for (int i = 0; i < count; ++i)
            heights[i] = uint8_t(std::clamp(heights[i] + amount * weight[i], 0.0f, 255.0f));
    });
}

// At a distance of one unit.
float widthOfPixel() {
    const RenderDevice& device = *theScene.renderDevice;
    return 1 / (device.projectionMatrix * device.viewportMatrix)(0, 0);
}

std::vector<const Object*> objectsOfScene() {
    const std::vector<SceneObject*> objects = objectsOfBothLists();
    return {objects.begin(), objects.end()};
}

void undoWhileHeld() {
    // A short press takes back a single stroke.
    static RepeatClock clock{std::chrono::milliseconds(400), std::chrono::milliseconds(150)};
    if (!editor.keyStates[VK_CONTROL] || !editor.keyStates['Z']) return clock.restart();
    if (paintStepCount(currentPaintTarget()) == 0) return;
    if (clock.isDue()) undoPaintSteps(currentPaintTarget(), 1);
    editor.paintRequested = true; // which also keeps the main loop turning
}

} // namespace

SprayStroke::SprayStroke(const Object& object) : brush_(object) { beginPaintStep(); }

BrushedPicture* SprayStroke::pictureOf(PaintTarget target, int slot) {
    if (slot < 0 || slot >= sceneTextureCount) return nullptr;
    const TextureSlot& image = paintedImage(target, slot);
    if (!image.used) return nullptr;
    const int width = int(image.width), height = int(image.height);
    const auto known = pictures_.find({target, slot});
    if (known != pictures_.end()) {
        if (known->second.width() == width && known->second.height() == height)
            return &known->second;
        pictures_.erase(known);
    }
    return &pictures_
                .emplace(std::pair{target, slot},
                         BrushedPicture(width, height, slot, objectsOfScene))
                .first->second;
}

bool SprayStroke::runPaintTool(const PickRay& ray) {
    lastDab_.reset();
    const auto picked = pickFaceOfCurrentObject(ray);
    if (!picked || picked->object().faces.size() != brush_.faceCount()) return false;
    const Object& object = picked->object();
    const TriangleCorners corners =
        cornersOfFace(object, object.faces[picked->face], &Vertex::localPosition);
    const Matrix4 toWorld = composePlacement(object).positions;
    TriangleCorners inWorld = corners;
    for (Vec3& corner : inWorld) corner = transformPointMatrix4(corner, toWorld);
    const Vec3 point = mixCorners(weightsInTriangle(inWorld, picked->point), corners);

    const PaintTarget target = currentPaintTarget();
    const float radius = brush_.press(picked->face, point, editor.brushRadius,
                                      [&](int slot) { return pictureOf(target, slot); });
    for (auto& [key, picture] : pictures_) {
        if (key.first != target) continue;
        const int slot = key.second;
        TextureSlot& image = paintedImage(target, slot);
        picture.takeParts([&](const TexelRect& part, const std::vector<float>& weights) {
            paintRegion(target, slot, part, [&] {
                (target == PaintTarget::bumpMap ? paintBumpMapAtCursor
                                                : paintTextureAtCursor)(image, part, weights);
            });
            if (target == PaintTarget::bumpMap) editor.lastPaintedBumpSlot = slot;
        });
    }
    if (radius == 0) {
        const int texture = brush_.textureOf(picked->face);
        if (isTextureUsed(texture))
            showViewMessage(target == PaintTarget::bumpMap && !pictureOf(target, texture)
                                ? "Texture " + std::to_string(texture) +
                                      " has no bump map. \"Load bumpmap\" in the menu \"Textures\" "
                                      "gives it one."
                                : "No texture lies flat on this face. \"Mapper\" lays one there.");
    } else {
        lastDab_ = point;
        radius_ = radius;
        pixelsBetweenDabs_ = std::max(1.0f, radius / (picked->distance * widthOfPixel()) / 4);
    }
    return true;
}

SprayStroke::Place SprayStroke::dabAt(PixelPoint pixel) {
    runPaintTool(rayThroughPixel(pixel));
    return lastDab_;
}

// Where a side turns away from the view, neighbouring pixels lie far apart on it.
void SprayStroke::fillGap(PixelPoint from, Place first, PixelPoint to, Place last) {
    const bool isGap = first && last ? lengthVec3(*last - *first) > radius_ / 3 : first || last;
    const bool isWide = std::max(std::abs(to.x - from.x), std::abs(to.y - from.y)) > 1;
    if (!isGap || !isWide || dabsForGaps_-- <= 0) return;
    const PixelPoint middle{(from.x + to.x) / 2, (from.y + to.y) / 2};
    const Place between = dabAt(middle);
    fillGap(from, first, middle, between);
    fillGap(middle, between, to, last);
}

void SprayStroke::sprayAlong(PixelPoint from, PixelPoint to) {
    const float x = float(to.x - from.x), y = float(to.y - from.y);
    constexpr int mostDabs = 200; // or a fast hand would have to wait for its line
    const int count =
        int(std::ceil(std::clamp(std::hypot(x, y) / pixelsBetweenDabs_, 1.0f, float(mostDabs))));
    dabsForGaps_ = mostDabs;
    PixelPoint last = from;
    Place lastDab = lastDab_;
    for (int i = 1; i <= count; ++i) {
        const float part = float(i) / float(count);
        const PixelPoint pixel{from.x + int(std::lround(x * part)),
                               from.y + int(std::lround(y * part))};
        const Place dab = dabAt(pixel);
        fillGap(last, lastDab, pixel, dab);
        last = pixel;
        lastDab = dab;
    }
    lastDab_ = lastDab;
}

void runSprayTool(const PointerTurn& pointer) {
    static std::optional<SprayStroke> stroke;
    static PixelPoint last;
    static RepeatClock clock{pictureTime, pictureTime};
    orbitByDrag(pointer, pointer.right);
    undoWhileHeld();

    const auto isOverScene = [&] {
        return editor.cursorArea == areaView && !isInside(sprayWindowLayout().frame, pointer.at);
    };
    if (pointer.left != Gesture::drag) {
        if (stroke && pointer.left == Gesture::release && isOverScene())
            stroke->sprayAlong(last, pointer.at);
        stroke.reset();
    }
    if (pointer.left == Gesture::press && currentObject()) {
        stroke.emplace(*currentObject());
        last = pointer.at;
        clock.restart();
        noteLastAction();
    }
    if (!stroke || !clock.isDue()) return;
    if (isOverScene()) stroke->sprayAlong(last, pointer.at);
    last = pointer.at;
}

} // namespace korvane
