#include "modelling/rebuild.h"

#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "modelling/region_filler.h"

namespace korvane {
namespace {

RebuiltObject rebuild(const Object& source, float tolerance, const RebuildOptions& options) {
    const RegionFiller filler(source, {source, tolerance}, options);
    Object result = filler.result().object;
    // Of an object smaller than the tolerances nothing would remain.
    if (result.faces.empty() && !source.faces.empty()) return {duplicateObject(source)};
    computeObjectNormals(result);
    return {std::move(result), filler.hasFailedRegions()};
}

// Only what lies at one place is joined.
float joinTolerance() { return 1e-3f * precision.weldEpsilon; }

} // namespace

// Corners that booleans have given the same place may differ by their last digits.
Object rebuildObjectMesh(const Object& source, const RebuildOptions& options) {
    constexpr float rounding = 5e-7f;
    const float tolerance = joinTolerance() + rounding * computeBoundingRadius(source);
    return rebuild(source, tolerance, options).object;
}

RebuiltObject rebuildObjectMeshPerTag(const Object& source, uint32_t tagCount,
                                      std::function<void()> onRegion) {
    Object known = duplicateObject(source);
    std::erase_if(known.faces, [&](const Face& face) { return face.tag >= tagCount; });
    RebuiltObject result =
        rebuild(known, joinTolerance(), {.byTag = true, .onRegion = std::move(onRegion)});
    for (Face& face : result.object.faces) face.texture2 = 0;
    return result;
}

Object optimizeObject(const Object& source, const RebuildOptions& options) {
    return rebuild(source, precision.weldEpsilon, options).object;
}

} // namespace korvane
