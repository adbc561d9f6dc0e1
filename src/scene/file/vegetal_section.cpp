// A scene file keeps of a plant only the numbers that it grows from.
#include <algorithm>
#include <cmath>

#include "core/vector_stream.h"
#include "scene/file/sections.h"
#include "scene/vegetals.h"

namespace korvane {
namespace {

// Values of `vegetalsVersion`; the first has no level of leaves either.
constexpr uint32_t withLeafLevel = 2, withTwirl = 3;
constexpr size_t shortestRecord = 92;
constexpr float leastSize = 1e-3f; // a smaller plant has no shadow that could be drawn

constexpr float VegetalParams::*shapeValues[] = {
    &VegetalParams::height,  &VegetalParams::scale,    &VegetalParams::strength,
    &VegetalParams::leaf,    &VegetalParams::leafSize, &VegetalParams::lod,
    &VegetalParams::distort, &VegetalParams::noding,   &VegetalParams::size};

void writeVegetal(BlockStream& out, const Vegetal& vegetal) {
    const VegetalParams& params = vegetal.params;
    writeBlockStreamU32(out, params.depth);
    for (const auto value : shapeValues) writeBlockStreamFinite(out, params.*value);
    writeBlockStreamF32(out, static_cast<float>(params.leafLevel));
    writeBlockStreamFinite(out, params.twirl);
    for (const uint32_t word : params.reserved) writeBlockStreamU32(out, word);
    for (const auto& slots : {params.textures, params.bumps})
        for (const int32_t slot : slots) writeBlockStreamU32(out, slot);
    writeFiniteVec3(out, vegetal.position);
    writeBlockStreamU32(out, vegetal.leavesOnly);
}

Vegetal readVegetal(BlockStreamReader& in, uint32_t version) {
    Vegetal vegetal;
    VegetalParams& params = vegetal.params;
    params.depth = params.leafLevel = static_cast<int32_t>(readBlockStreamU32(in));
    for (const auto value : shapeValues) params.*value = readBlockStreamFinite(in);
    if (std::abs(params.size) < leastSize) {
        params.size = leastSize;
        in.repaired = true;
    }
    if (version == withLeafLevel) params.leafLevel = static_cast<int32_t>(readBlockStreamU32(in));
    if (version == withTwirl) {
        params.leafLevel = static_cast<int32_t>(std::clamp(readBlockStreamFinite(in), -1e9f, 1e9f));
        params.twirl = readBlockStreamFinite(in);
        for (uint32_t& word : params.reserved) word = readBlockStreamU32(in);
    }
    for (auto* slots : {&params.textures, &params.bumps})
        for (int32_t& slot : *slots) slot = static_cast<int32_t>(readBlockStreamU32(in));
    vegetal.position = readFiniteVec3(in);
    if (version >= withLeafLevel) vegetal.leavesOnly = readBlockStreamU32(in) != 0;
    return vegetal;
}

} // namespace

Result<void> writeVegetals(SceneWriting& writing) {
    const std::vector<Vegetal>& vegetals = writing.scene.vegetals;
    if (vegetals.size() > maxSceneVegetals) return refused("The scene has too many plants.");
    BlockStream block;
    writeBlockStreamU32(block, static_cast<uint32_t>(vegetals.size()));
    for (const Vegetal& vegetal : vegetals) writeVegetal(block, vegetal);
    writePackedBlock(writing.out, block.bytes);
    return {};
}

Result<void> readVegetals(SceneReading& reading) {
    std::vector<Vegetal>& vegetals = reading.file.vegetals;
    const auto read = reading.inPackedBlock([&](BlockStreamReader& in) {
        vegetals.resize(readBlockStreamCount(in, shortestRecord, maxSceneVegetals));
        for (Vegetal& vegetal : vegetals) vegetal = readVegetal(in, reading.header.vegetalsVersion);
        return Result<void>();
    });
    if (!read) return read;
    // One that cannot be grown keeps its numbers, so that the next save does not lose it.
    growVegetals(vegetals);
    if (std::ranges::any_of(vegetals, [](const Vegetal& vegetal) { return !vegetal.full; }))
        reading.file.loaded.warnings.push_back("Some plants are too large to be grown.");
    return {};
}

} // namespace korvane
