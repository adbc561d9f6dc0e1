// Marks the faces around a face: the connected, the flat or the smooth region, or all of a plane.
#pragma once

#include "core/edge_map.h"
#include "core/object.h"

namespace korvane {

// The walks cross the edges of unmarked faces, those whose `tag` is 0, and compare each face with
// the seed, not with the face that led there. The seed itself is always marked; a marked seed, or
// the tag 0, marks nothing. They return the faces they marked, in index order.
using MarkedFaces = std::vector<uint32_t>;
MarkedFaces tagConnectedFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                              uint32_t tag);
MarkedFaces tagCoplanarFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                             uint32_t tag);

// The same plane, texture, lightmap and `savedTag`.
MarkedFaces tagSameMaterialFaces(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                 uint32_t tag);

// --- For programs on the engine. The modeller calls none of these. ---

// What turns away from the seed by less than some 37 degrees.
MarkedFaces tagFacesWithinAngle(Object& object, const FaceNeighbours& neighbours, uint32_t seed,
                                uint32_t tag);

// Marks `group` in place of `tag`, on the coplanar faces that have the given tag.
MarkedFaces regroupTaggedCoplanarFaces(Object& object, const FaceNeighbours& neighbours,
                                       uint32_t seed, uint16_t group, uint32_t tag);

// All unmarked faces in the plane of the seed, connected or not.
void tagFacesInSeedPlane(Object& object, uint32_t seed, uint32_t tag);

// The same with `group`, and as closely as splitObjectIntoPlanarGroups tells planes apart.
void groupFacesInSeedPlane(Object& object, uint32_t seed, uint16_t group);

} // namespace korvane
