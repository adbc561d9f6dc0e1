#include "editor/paint_history.h"

#include <algorithm>
#include <array>
#include <deque>
#include <map>
#include <utility>
#include <vector>

#include "editor/editor_state.h"
#include "render/textures.h"
#include "scene/bump_textures.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

constexpr size_t mostBytesKept = size_t(256) << 20;

struct PaintRegion {
    int slot;
    TexelRect part;
    Bytes pixels; // as they were before the dab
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

void restorePaintRegion(PaintTarget target, const PaintRegion& region) {
    const uint8_t* kept = region.pixels.data();
    visitRows(target, region.slot, region.part, [&](uint8_t* row, size_t length) {
        std::copy_n(kept, length, row);
        kept += length;
    });
    markTextureForReupload(target, region.slot, region.part);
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

void beginPaintStep() { ++openStep; }

void paintRegion(PaintTarget target, int slot, TexelRect part, const std::function<void()>& paint) {
    PaintHistoryRecord& record = recordOf(target);
    record.steps += record.regions.empty() || record.regions.back().step != openStep;
    record.regions.push_back({slot, part, copyOfPart(target, slot, part), openStep});
    bytesKept += record.regions.back().pixels.size();
    while (bytesKept > mostBytesKept) dropOldestStep();
    paint();
    markTextureForReupload(target, slot, part);
}

int paintStepCount(PaintTarget target) { return recordOf(target).steps; }

void undoPaintSteps(PaintTarget target, int count) {
    PaintHistoryRecord& record = recordOf(target);
    auto& regions = record.regions;
    for (; count > 0 && !regions.empty(); --count, --record.steps)
        for (const uint64_t step = regions.back().step;
             !regions.empty() && regions.back().step == step; regions.pop_back()) {
            restorePaintRegion(target, regions.back());
            bytesKept -= regions.back().pixels.size();
        }
}

void forgetPaintSteps(PaintTarget target) {
    for (const PaintRegion& region : recordOf(target).regions) bytesKept -= region.pixels.size();
    recordOf(target) = {};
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
    changedTextureList.clear();
    bytesKept = 0;
}

} // namespace korvane
