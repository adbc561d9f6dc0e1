#include "editing/mesh_commands.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/close_vertices.h"
#include "core/enclosure.h"
#include "core/flip.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/precision.h"
#include "core/selection.h"
#include "core/tessellation.h"
#include "core/weld.h"
#include "editing/edit_meshes.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editor/editor_state.h"
#include "modelling/bevel.h"
#include "modelling/degenerate_faces.h"
#include "modelling/draping.h"
#include "modelling/polygon_reduction.h"
#include "modelling/purify.h"
#include "modelling/rebuild.h"
#include "modelling/round_tessellation.h"
#include "modelling/separate_regions.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float nearDistance = 0.015f;
constexpr float largestRounding = 100; // far beyond any use, and far below an overflow

float mergeDistance = 1; // the last one, for a line that names none

Result<Object> untagged(Result<Object> mesh) {
    if (mesh) clearFaceTags(*mesh);
    return mesh;
}

// With tags on the faces to work on; without any when that is all of them.
Object taggedCopy(const Object& object, bool obeysSelection) {
    Object copy = duplicateObject(object);
    if (!obeysSelection) clearFaceTags(copy);
    selectTaggedFaces(copy);
    return copy;
}

bool hasTags(const Object& object) { return std::ranges::any_of(object.faces, &Face::tag); }

Result<void> triangulateAnew(Object (*triangulate)(const Object&)) {
    return replaceMeshes(currentObjectAlone(), [=](const Object& object) -> Result<Object> {
        if (const auto still = checkNotAnimated(object); !still) return still.refusal();
        return untagged(triangulate(weldObjectVerticesDefault(object)));
    });
}

// Vertices that only rounding keeps apart give the object no new shape.
Result<void> weld(float distance, float uvTolerance) {
    const auto welded = [=](const Object& object) {
        return untagged(weldObjectVertices(distance, uvTolerance, object));
    };
    return distance < nearDistance ? replaceMeshes(currentObjectAlone(), welded)
                                   : reshapeMeshes(currentObjectAlone(), welded);
}

// A bevel cuts into a mesh that looks outwards, and swells one that looks inwards. An open mesh
// is taken to look as those of its list are made: inwards in the world.
Result<Object> bevelled(Object mesh, bool ofWorld) {
    if (const auto still = checkNotAnimated(mesh); !still) return still.refusal();
    const bool looksInwards = enclosesSpace(mesh) ? facesLookInwards(mesh) : ofWorld;
    if (looksInwards) flipObjectFaces(mesh, true);
    const Result<Object> cut = bevelObject(mesh);
    if (!cut) return cut.refusal();
    Object result = optimizeObject(weldObjectVerticesDefault(*cut));
    if (looksInwards) flipObjectFaces(result, true);
    return untagged(std::move(result));
}

// It stays as smooth as it is. The next join turns it back when it no longer looks as those that it
// is joined with.
void invertAllNormals(Object& object) {
    flipObjectFaces(object, true);
    changeSolid(object, [](const Object&) {});
}

void invertTaggedFaceNormals(Object& object) {
    if (!isAnyFaceSelected(object)) return invertAllNormals(object);
    for (Face& face : object.faces)
        if (isSelected(face)) std::swap(face.indices[1], face.indices[2]);
    computeAllNormals(object);
}

Result<void> recorded(Result<void> done, std::string line) {
    if (done) recordMacroText(std::move(line));
    return done;
}

// Many edits change the normals of the mesh alone, and rounding goes by them. So the frame that has
// the shape of the mesh gets its normals; edits round each on its own.
void giveNormalsToShownFrame(Object& object) {
    const float mostRounding = computeBoundingRadius(object) / 1000;
    const auto isAlike = [&](const Vertex& vertex, const MorphVertex& kept) {
        return lengthVec3(vertex.localPosition - kept.position) <= mostRounding;
    };
    for (MorphFrame& frame : object.morphFrames)
        if (std::ranges::equal(object.vertices, frame.vertices, isAlike))
            for (uint32_t i = 0; i < object.vertexCount(); ++i)
                frame.vertices[i].normal = object.vertices[i].normal;
}

} // namespace

Result<void> optimizeMesh() {
    return triangulateAnew([](const Object& mesh) { return optimizeObject(mesh); });
}

Result<void> rebuildMesh() {
    return triangulateAnew(
        [](const Object& mesh) { return rebuildObjectMesh(separateCoplanarRegions(mesh)); });
}

Result<void> reduceMesh() {
    return reshapeMeshes(currentObjectAlone(), [](const Object& object) {
        return untagged(reduceObjectPolygons(weldObjectVerticesDefault(object)));
    });
}

Result<void> weldLinear() {
    if (editor.addedObjectMode) return weld(precision.distanceEpsilon, precision.planeEpsilon);
    return weld(precision.weldEpsilon, 0.001f);
}

Result<void> weldLinearApprox() { return weld(nearDistance, 0.25f); }
Result<void> weldLinearMesh() { return weld(nearDistance, 100); }

Result<void> mergeCloserVertices(float distance) {
    if (!(distance > 0)) return notDone();
    mergeDistance = distance;
    const auto merged = [=](const Object& object) -> Result<Object> {
        Object copy = duplicateObject(object);
        if (mergeCloseVertices(copy, distance) == 0) return notDone();
        return copy;
    };
    return recorded(reshapeMeshes(currentObjectAlone(), merged),
                    "MERGEVERTICES " + macroNumber(distance));
}

Result<void> tesselateMeshes() {
    recordTaggedFaces();
    const bool alone = !editor.multipleSelectionMode;
    return replaceMeshes(objectsToEdit(), [=](const Object& object) {
        const Object copy = taggedCopy(object, alone);
        return hasTags(copy) ? tesselateTaggedFaces(copy, 1) : tesselateObject(copy);
    });
}

Result<void> bevelMeshes() {
    recordTaggedFaces();
    const bool alone = !editor.multipleSelectionMode, ofWorld = !editor.addedObjectMode;
    const auto make = [=](const Object& object) {
        return bevelled(taggedCopy(object, alone), ofWorld);
    };
    return reshapeMeshes(objectsToEdit(), make, true);
}

Result<void> invertNormals() {
    recordTaggedFaces();
    if (!editor.multipleSelectionMode)
        return changeMeshes(objectsToEdit(), invertTaggedFaceNormals);
    return changeMeshes(objectsToEdit(), invertAllNormals);
}

Result<void> smoothNormals() { return changeMeshes(objectsToEdit(), smoothAllNormals); }

Result<void> purifyMeshes(int factor) {
    const auto purified = [=](const Object& object) { return purifyObject(object, float(factor)); };
    return recorded(replaceMeshes(objectsToEdit(), purified), "OEF " + std::to_string(factor));
}

bool canTesselateRound() { return !editor.multipleSelectionMode && currentObject(); }

Result<void> tesselateRound(float amount) {
    recordTaggedFaces();
    if (!canTesselateRound() || !(std::abs(amount) <= largestRounding)) return notDone();
    const auto rounded = [=](const Object& object) {
        Object copy = taggedCopy(object, true);
        giveNormalsToShownFrame(copy);
        return hasTags(copy) ? tesselateTaggedFacesRound(copy, -amount)
                             : tesselateObjectRound(copy, -amount);
    };
    return recorded(reshapeMeshes(objectsToEdit(), rounded),
                    "TESSELATEROUND " + macroNumber(amount));
}

bool canFlatten() { return !editor.multipleSelectionMode && worldPairToEdit(); }

Result<void> flattenOnSecondObject(float distance) {
    if (!canFlatten()) return notDone();
    const auto [object, ground] = *worldPairToEdit();
    bool hasGround = false;
    moveVertices(object, [&, &land = ground](Object& mesh) {
        hasGround = drapeObject(mesh, land, distance);
    });
    if (!hasGround)
        return nothingToDo("No part of the current one, " + describe(object) +
                           ", lies over or under the second one, " + describe(ground) + '.');
    remark("Laid on " + describe(ground) + ": " + describe(object) + '.');
    return {};
}

Result<void> eliminateDegenerateWorldFaces() {
    ObjectList& world = theScene.worldObjects;
    if (world.empty()) return notDone();
    std::vector<std::optional<Object>> cleaned(world.size());
    parallelFor(world.size(), [&](size_t i) {
        if (checkNotAnimated(*world[i])) cleaned[i] = eliminateDegenerateFaces(*world[i]);
    });
    for (size_t i = 0; i < world.size(); ++i) {
        if (!cleaned[i]) continue;
        if (auto done = replaceMesh(*world[i], *std::move(cleaned[i])); !done) return done;
    }
    removeFromScene(
        inOrderOfRemoval(world, [](const SceneObject& object) { return object.faces.empty(); }));
    return {};
}

MacroWords meshWords() {
    const auto mergeVertices = [](const MacroArguments& arguments) {
        return arguments.text(0).empty() ? mergeCloserVertices(mergeDistance)
                                         : withReal(mergeCloserVertices)(arguments);
    };
    return {
        {"OPTIMIZE", withoutArguments(optimizeMesh)},
        {"REMESH", withoutArguments(rebuildMesh)},
        {"REDUCE", withoutArguments(reduceMesh)},
        {"LINEAR", withoutArguments(weldLinear)},
        {"LINEARAPPROX", withoutArguments(weldLinearApprox)},
        {"LINEARMESH", withoutArguments(weldLinearMesh)},
        {"MERGEVERTICES", mergeVertices},
        {"TESSELATE", withoutArguments(tesselateMeshes)},
        {"FACES TESSELATE", withoutArguments(tesselateMeshes)},
        {"TESSELATEROUND", withReal(tesselateRound)},
        {"BEVEL", withoutArguments(bevelMeshes)},
        {"INVNORMALS", withoutArguments(invertNormals)},
        {"SMOOTHNORMALS", withoutArguments(smoothNormals)},
        {"OEF", withInteger(purifyMeshes)},
        {"DEGEN", withoutArguments(eliminateDegenerateWorldFaces)},
    };
}

} // namespace korvane
