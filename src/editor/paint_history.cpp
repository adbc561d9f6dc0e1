#include "editor/paint_history.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <set>
#include <utility>
#include <vector>

#include "editor/editor_state.h"
#include "render/textures.h"
#include "scene/bump_textures.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

constexpr size_t mostBytesKept = size_t(256) << 20;

constexpr int tileSide = 128;

// A tile of a picture. Each step keeps one before its first dab there, so a long stroke takes no
// more than the picture.
struct PaintRegion {
    int slot;
    TexelRect part;
    Bytes pixels; // as they were before the step
    uint64_t step;
};

struct PaintHistoryRecord {
    std::deque<PaintRegion> regions; // the oldest first
    int steps = 0;
};

struct ChangedTexture {
    bool colours = false; // else only its bump map
    bool stored = true;
};

std::array<PaintHistoryRecord, 2> paintHistory;
std::map<int, ChangedTexture> changedTextureList;
uint64_t openStep = 0;
std::set<std::array<int, 4>> tilesOfOpenStep; // target, slot, row and column
size_t bytesKept = 0;

PaintHistoryRecord& recordOf(PaintTarget target) { return paintHistory[size_t(target)]; }

// Calls visit(row, length) for the bytes of each row of a part.
template <class Visit>
void visitRows(PaintTarget target, int slot, TexelRect part, Visit visit) {
    TextureSlot& image = paintedImage(target, slot);
    const size_t bytesPerPixel = target == PaintTarget::texture ? 4 : 1;
    for (int y = part.top; y < part.bottom; ++y)
        visit(&image.pixels[(size_t(y) * image.width + part.left) * bytesPerPixel],
              size_t(part.right - part.left) * bytesPerPixel);
}

Bytes copyOfPart(PaintTarget target, int slot, TexelRect part) {
    Bytes pixels;
    visitRows(target, slot, part, [&](const uint8_t* row, size_t length) {
        pixels.reserve(length * size_t(part.bottom - part.top));
        pixels.insert(pixels.end(), row, row + length);
    });
    return pixels;
}

void markTextureForReupload(PaintTarget target, int slot, TexelRect part) {
    ChangedTexture& changed = changedTextureList[slot];
    editor.paintRequested = true;
    if (target == PaintTarget::bumpMap) return updateLightmapTextureRect(theScene, slot, part);

    changed = {.colours = true, .stored = false};
    TextureSlot& texture = theScene.textureSlots[slot];
    texture.isWhite = false;
    if (!replaceTextureRect(*theScene.renderDevice, textureSlots::sceneTextures + slot,
                            int(texture.width), int(texture.height), part,
                            copyOfPart(target, slot, part)))
        uploadTexture(theScene, slot);
}

void keepTiles(PaintTarget target, int slot, TexelRect part) {
    PaintHistoryRecord& record = recordOf(target);
    const TextureSlot& image = paintedImage(target, slot);
    for (int top = part.top / tileSide * tileSide; top < part.bottom; top += tileSide)
        for (int left = part.left / tileSide * tileSide; left < part.right; left += tileSide) {
            if (!tilesOfOpenStep.insert({int(target), slot, top, left}).second) continue;
            const TexelRect tile{left, top, std::min(left + tileSide, int(image.width)),
                                 std::min(top + tileSide, int(image.height))};
            record.steps += record.regions.empty() || record.regions.back().step != openStep;
            record.regions.push_back({slot, tile, copyOfPart(target, slot, tile), openStep});
            bytesKept += record.regions.back().pixels.size();
        }
}

void restorePixels(PaintTarget target, const PaintRegion& region) {
    const uint8_t* kept = region.pixels.data();
    visitRows(target, region.slot, region.part, [&](uint8_t* row, size_t length) {
        std::copy_n(kept, length, row);
        kept += length;
    });
}

TexelRect unionOf(TexelRect a, TexelRect b) {
    return {std::min(a.left, b.left), std::min(a.top, b.top), std::max(a.right, b.right),
            std::max(a.bottom, b.bottom)};
}

void dropOldestStep() {
    const auto age = [](const PaintHistoryRecord& record) {
        return record.regions.empty() ? UINT64_MAX : record.regions.front().step;
    };
    PaintHistoryRecord& record = *std::ranges::min_element(paintHistory, {}, age);
    for (const uint64_t step = age(record); age(record) == step; record.regions.pop_front())
        bytesKept -= record.regions.front().pixels.size();
    --record.steps;
}

void forgetSteps(int slot) {
    beginPaintStep();
    bytesKept = 0;
    for (PaintHistoryRecord& record : paintHistory) {
        std::erase_if(record.regions, [&](const auto& region) { return region.slot == slot; });
        record.steps = 0;
        uint64_t last = UINT64_MAX;
        for (const PaintRegion& region : record.regions) {
            record.steps += std::exchange(last, region.step) != region.step;
            bytesKept += region.pixels.size();
        }
    }
}

} // namespace

PaintTarget currentPaintTarget() {
    return editor.paintTargetBump ? PaintTarget::bumpMap : PaintTarget::texture;
}

TextureSlot& paintedImage(PaintTarget target, int slot) {
    return (target == PaintTarget::texture ? theScene.textureSlots : theScene.bumpMapSlots)[slot];
}

void beginPaintStep() {
    ++openStep;
    tilesOfOpenStep.clear();
}

void paintRegion(PaintTarget target, int slot, TexelRect part, const std::function<void()>& paint) {
    keepTiles(target, slot, part);
    while (bytesKept > mostBytesKept) dropOldestStep();
    paint();
    markTextureForReupload(target, slot, part);
}

int paintStepCount(PaintTarget target) { return recordOf(target).steps; }

void undoPaintSteps(PaintTarget target, int count) {
    PaintHistoryRecord& record = recordOf(target);
    auto& regions = record.regions;
    std::map<int, TexelRect> changed;
    for (; count > 0 && !regions.empty(); --count, --record.steps)
        for (const uint64_t step = regions.back().step;
             !regions.empty() && regions.back().step == step; regions.pop_back()) {
            const PaintRegion& region = regions.back();
            restorePixels(target, region);
            const auto [part, isFirst] = changed.try_emplace(region.slot, region.part);
            if (!isFirst) part->second = unionOf(part->second, region.part);
            bytesKept -= region.pixels.size();
        }
    for (const auto& [slot, part] : changed) markTextureForReupload(target, slot, part);
    if (!changed.empty()) noteLastAction();
    beginPaintStep(); // what is painted next goes back by itself
}

void forgetPaintSteps(PaintTarget target) {
    for (const PaintRegion& region : recordOf(target).regions) bytesKept -= region.pixels.size();
    recordOf(target) = {};
    beginPaintStep();
}

void flushPaintedTextures() {
    // Bump maps are saved from their pixels.
    for (auto& [slot, changed] : changedTextureList)
        if (!std::exchange(changed.stored, true)) storePaintedPicture(theScene.textureSlots[slot]);
}

void settlePaintedTexture(int slot) {
    const auto listed = changedTextureList.extract(slot);
    if (!listed) return;
    forgetSteps(slot);
    if (listed.mapped().colours)
        reuploadTextureSlot(theScene, slot);
    else
        shadeLightmapTexture(theScene, slot);
}

void settlePaintedTextures() {
    while (!changedTextureList.empty()) settlePaintedTexture(changedTextureList.begin()->first);
    editor.lastPaintedBumpSlot = -1;
}

void dropPaintHistory() {
    paintHistory = {};
    beginPaintStep();
    changedTextureList.clear();
    bytesKept = 0;
}

} // namespace korvane
