#include "lighting/lit_parts.h"

#include <algorithm>

#include "core/face_splits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/tessellation.h"

namespace korvane {
namespace {

constexpr int tessellationPasses = 3;

std::shared_ptr<const Object> finished(Object part) {
    for (Vertex& vertex : part.vertices) vertex.colour = {1, 1, 1, 1};
    computeObjectNormals(part);
    computeObjectWorldGeometry(part);
    part.reflectionFlag = std::any_of(part.faces.begin(), part.faces.end(),
                                      [&](const Face& face) { return isFaceMirrored(part, face); });
    return std::make_shared<const Object>(std::move(part));
}

Object objectLike(const Object& model, VertexFacePool pool) {
    Object object;
    copyObjectState(model, object);
    object.vertices = std::move(pool.vertices);
    object.faces = std::move(pool.faces);
    return object;
}

Result<Object> tessellated(const Object& part, float radius) {
    Object fine = duplicateObject(part);
    for (Face& face : fine.faces) face.savedTag = uint16_t(face.tag);
    for (int pass = 0; pass < tessellationPasses; ++pass) {
        auto finer = tesselateObjectByRadius(fine, radius);
        if (!finer) return finer;
        fine = *std::move(finer);
    }
    for (Face& face : fine.faces) face.tag = face.savedTag;
    VertexFacePool pool;
    if (auto split = splitFacesWithRebasedUvs(pool, fine); !split) return split.refusal();
    return objectLike(part, std::move(pool));
}

} // namespace

bool isFaceMirrored(const Object& part, const Face& face) {
    const Vec4 plane = part.planes[0];
    return part.planeCount > 0 &&
           std::any_of(face.indices.begin(), face.indices.end(), [&](uint32_t index) {
               const Vec3 p = part.vertices[index].localPosition;
               return dotVec3(p, {plane.x, plane.y, plane.z}) + plane.w > 0;
           });
}

LitPart buildSingleLayerPart(Object mapped) {
    for (Face& face : mapped.faces) {
        face.texture2 = 0;
        face.tag = 0;
        face.lightmapCell = face.lightmap + directionEntry;
        if (face.lightmap != 0) face.lightmap += entryOfLayer(allLayers);
    }
    return {finished(std::move(mapped)), nullptr};
}

Result<LitPart> mergeLitWorldObject(Object lit, float tessellationRadius,
                                    const std::map<uint32_t, uint32_t>& restEntries) {
    for (Face& face : lit.faces) {
        face.lightmapCell = face.lightmap + directionEntry;
        if (face.lightmap == 0) face.tag = 0;
        if (face.tag != 0)
            face.lightmap += entryOfLayer(face.tag);
        else if (const auto rest = restEntries.find(face.lightmapCell); rest != restEntries.end())
            face.lightmap = rest->second;
        else
            face.lightmap = 0;
    }
    computeObjectNormals(lit);
    VertexFacePool pool;
    if (auto grouped = splitObjectIntoPlanarGroups(lit, pool); !grouped) return grouped.refusal();
    return deriveLitPart(objectLike(lit, std::move(pool)), tessellationRadius);
}

LitPart deriveLitPart(Object plainPart, float tessellationRadius) {
    LitPart lit{finished(std::move(plainPart)), nullptr};
    if (tessellationRadius <= 0) return lit;
    if (auto fine = tessellated(*lit.part, tessellationRadius))
        lit.groupedPart = std::exchange(lit.part, finished(*std::move(fine)));
    return lit;
}

} // namespace korvane
