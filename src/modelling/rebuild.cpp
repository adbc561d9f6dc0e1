#include "modelling/rebuild.h"

#include "core/normals.h"
#include "core/precision.h"
#include "modelling/region_filler.h"

namespace korvane {
namespace {

Object rebuild(const Object& source, float tolerance, const RebuildOptions& options) {
    Object result = RegionFiller(source, {source, tolerance}, options).result();
    // Of an object smaller than the tolerances nothing would remain.
    if (result.faces.empty() && !source.faces.empty()) return duplicateObject(source);
    computeObjectNormals(result);
    return result;
}

} // namespace

Object rebuildObjectMesh(const Object& source, const RebuildOptions& options) {
    return rebuild(source, 1e-3f * precision.weldEpsilon, options);
}

Object rebuildObjectMeshPerTag(const Object& source, uint32_t tagCount) {
    Object known = duplicateObject(source);
    std::erase_if(known.faces, [&](const Face& face) { return face.tag >= tagCount; });
    Object result = rebuildObjectMesh(known, {.byShapeAlone = false, .byTag = true});
    for (Face& face : result.faces) face.texture2 = 0;
    return result;
}

Object optimizeObject(const Object& source, const RebuildOptions& options) {
    return rebuild(source, precision.weldEpsilon, options);
}

} // namespace korvane
