#include "editing/transform_commands.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "animation/key_blend.h"
#include "core/box.h"
#include "core/flip.h"
#include "core/light.h"
#include "core/mesh_arrays.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "core/selection.h"
#include "editing/edit_meshes.h"
#include "editing/joins.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/lit_meshes.h"
#include "editing/object_bones.h"
#include "editing/pair_refusal.h"
#include "editing/selection_commands.h"
#include "editing/stored_positions.h"
#include "editing/undo.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

Vec3 along(int axis, float amount) {
    Vec3 vector;
    vector[axis] = amount;
    return vector;
}

Matrix4 turnBy(Vec3 degrees) {
    Matrix4 turn;
    rotateMatrix4EulerDegrees(turn, degrees);
    return turn;
}

Vec3 inOwnAxes(const Object& object, Vec3 direction) {
    return transformDirectionMatrix4(direction, setMatrix4Transposed(turnBy(object.rotation)));
}

void widen(Vec3& reach, Vec3 point) {
    for (int axis = 0; axis < 3; ++axis) reach[axis] = std::max(reach[axis], std::abs(point[axis]));
}

struct Extent : Box {
    Extent() : Box{{INFINITY, INFINITY, INFINITY}, {-INFINITY, -INFINITY, -INFINITY}} {}

    void add(const Object& object) {
        const Matrix4 placement = composePlacement(object).positions;
        for (const Vertex& vertex : object.vertices)
            include(transformPointMatrix4(vertex.localPosition, placement));
    }

    bool isEmpty() const { return low.x > high.x; }
    bool operator==(const Extent& other) const { return low == other.low && high == other.high; }
};

// --- Meshes -------------------------------------------------------------------------------------

bool canGrow(const Object& object, float factor) {
    return computeBoundingRadius(object) * factor < largestCoordinate;
}

// Faces with edges below a thousandth have given their corners none.
void findMissingNormals(Object& object) {
    const auto isMissing = [](const Vertex& vertex) { return vertex.normal == Vec3(); };
    if (std::ranges::none_of(object.vertices, isMissing)) return;
    const std::vector<Vec3> found = vertexNormals(object.faces, positionsOf(object));
    for (size_t i = 0; i < found.size(); ++i)
        if (isMissing(object.vertices[i])) object.vertices[i].normal = found[i];
}

// Normals stay upright on their faces, and a mirrored mesh shows the side that it showed.
Result<void> scaleMesh(SceneObject& object, Vec3 factors) {
    const float largest = std::max({std::abs(factors.x), std::abs(factors.y), std::abs(factors.z)});
    const float least = std::min({std::abs(factors.x), std::abs(factors.y), std::abs(factors.z)});
    if (least == 0 || !canGrow(object, largest)) return notDone();

    Placement placement;
    scaleMatrix4(placement.positions, factors);
    scaleMatrix4(placement.normals, {least / factors.x, least / factors.y, least / factors.z});
    transformMeshAndBones(changeMeshAndBones(object), placement);
    if (least != largest) normalizeNormals(object);
    if ((factors.x < 0) ^ (factors.y < 0) ^ (factors.z < 0)) {
        flipObjectFaces(object, false);
        for (Face& face : object.faces) std::swap(face.cornerUv[1], face.cornerUv[2]);
    }
    findMissingNormals(object);
    return {};
}

// An axis that is flat could never be sized again, so none becomes so.
Vec3 factorsToReach(Vec3 reach, Vec3 increments) {
    Vec3 factors{1, 1, 1};
    for (int axis = 0; axis < 3; ++axis)
        if (std::min(reach[axis], reach[axis] + increments[axis]) > precision.distanceEpsilon)
            factors[axis] = (reach[axis] + increments[axis]) / reach[axis];
    return factors;
}

// The last one, when several are sized at once.
float factorOfSizedAxis(Vec3 factors) {
    return factors.z != 1 ? factors.z : factors.y != 1 ? factors.y : factors.x;
}

// A drag stops at one thickness however fast it is, and gives way again where it stopped.
Vec3 stopAtThinnest(const Object& object, Vec3 reach, Vec3 increments, TransformAnchors& anchors) {
    constexpr float thinnest = 0.05f;
    if (!anchors.isDrag) return increments;
    Vec3& overshoot = anchors.overshoot[&object];
    for (int axis = 0; axis < 3; ++axis) {
        const float wanted = increments[axis] + overshoot[axis];
        increments[axis] = std::max(wanted, std::min(thinnest - reach[axis], 0.0f));
        overshoot[axis] = wanted - increments[axis];
    }
    return increments;
}

Result<void> sizeObject(SceneObject& object, Vec3 increments, TransformAnchors& anchors) {
    Vec3 reach;
    for (const Vertex& vertex : object.vertices) widen(reach, vertex.localPosition);
    Vec3 factors = factorsToReach(reach, stopAtThinnest(object, reach, increments, anchors));
    if (isMetaball(object)) { // it stays a ball
        const float factor = factorOfSizedAxis(factors);
        factors = {factor, factor, factor};
    }
    if (factors == Vec3{1, 1, 1}) return notDone();
    return scaleMesh(object, factors);
}

Extent extentOf(const std::vector<SceneObject*>& objects) {
    Extent extent;
    for (const SceneObject* object : objects) extent.add(*object);
    return extent;
}

// A turned selection has another box. As long as that is the one which the last turn has left, the
// next one goes about the same middle, and so can lead back.
struct GroupTurn {
    Extent left;
    Vec3 middle;
} lastGroupTurn;

// The rotations that the objects had go into their meshes, but where other keys show these too.
Result<void> rotateSelectionGeometry(Vec3 degrees, TransformAnchors& anchors) {
    const std::vector<SceneObject*> objects = objectsToEdit();
    if (!anchors.middle) {
        const Extent extent = extentOf(objects);
        if (extent.isEmpty()) return notDone();
        anchors.goesOn &= extent == lastGroupTurn.left;
        anchors.middle = anchors.goesOn ? lastGroupTurn.middle : (extent.low + extent.high) * 0.5f;
    }
    const Vec3 middle = *anchors.middle;
    const Matrix4 turn = turnBy(degrees);
    const JoinsAmong joins(objects);
    for (SceneObject* object : objects) {
        const Matrix4 whole = turnBy(object->rotation) * turn;
        if (isMovedByKeys(*object)) {
            changePlacement(*object).rotation = anglesBeside(object->rotation, whole);
        } else {
            transformMeshAndBones(changeMeshAndBones(*object), {whole, whole});
            letKeysFollowPivot(*object, object->position, std::exchange(object->rotation, {}));
            letStoredPositionsFollowPivot(*object, object->position, whole);
            letLightingFollowPivot(*object, whole);
        }
        object->position = middle + transformDirectionMatrix4(object->position - middle, turn);
    }
    joins.renew(turn);
    if (!anchors.isDrag) {
        noteForUndo([before = lastGroupTurn] { lastGroupTurn = before; });
        lastGroupTurn = {extentOf(objects), middle};
    }
    return {};
}

// An amount counts against the radius that the object had at first, and what was added since.
void sizeVertices(Object& object, Vec3 amounts, TransformAnchors& anchors) {
    if (!anchors.axes) {
        const float radius = computeBoundingRadius(object);
        anchors.axes = computeSelectionPrincipalAxes(object);
        anchors.radii = {radius, radius, radius};
    }
    amounts = stopAtThinnest(object, anchors.radii, amounts, anchors);
    for (int axis = 0; axis < 3; ++axis) {
        float& radius = anchors.radii[axis];
        if (amounts[axis] == 0 || std::min(radius, radius + amounts[axis]) <= 0) continue;
        scaleSelectedVertices((*anchors.axes)[axis],
                              amounts[axis] * (computeBoundingRadius(object) / radius), object);
        radius += amounts[axis];
    }
}

// They move along the axes of the world, and turn about those of their object.
Result<void> transformVertices(Transform transform, Vec3 amounts, TransformAnchors& anchors) {
    SceneObject* object = currentObject();
    if (!object || std::ranges::none_of(object->vertices, &Vertex::selectMark)) return notDone();
    if (!anchors.isDrag) joinVertexRun(*object);
    moveVertices(*object, [&](Object& mesh) {
        switch (transform) {
        case Transform::move: moveSelectedVertices(mesh, inOwnAxes(mesh, amounts)); break;
        case Transform::turn: turnSelectedVertices(mesh, amounts); break;
        case Transform::size: sizeVertices(mesh, amounts, anchors);
        }
        computeAllNormals(mesh);
    });
    return {};
}

// --- Plants, lights and skeletons ---------------------------------------------------------------

Result<void> moveCurrentVegetal(Vec3 by) {
    if (size_t(editor.currentObjectIndex) >= theScene.vegetals.size()) return notDone();
    changeVegetal(editor.currentObjectIndex).position += by;
    return {};
}

// A larger light is brighter.
Result<void> transformCurrentLight(Transform transform, Vec3 amounts) {
    if (!currentLight()) return notDone();
    Light light = *currentLight();
    if (transform == Transform::move) {
        light.position += amounts;
    } else {
        light.attenuation *= std::exp2(-(amounts.x + amounts.y + amounts.z));
        if (!std::isnormal(light.attenuation)) return notDone();
    }
    changeLight(editor.currentLightIndex) = light;
    return {};
}

Result<void> transformCurrentSkeleton(Transform transform, Vec3 amounts) {
    SceneObject* object = currentObject();
    if (!object || !object->skeleton) return notDone();
    Skeleton& skeleton = *changeObject(*object).skeleton;
    switch (transform) {
    case Transform::move:
        for (BoneNode& bone : skeleton.bones) bone.position += amounts;
        break;
    case Transform::turn: skeleton.rotation += amounts; break;
    case Transform::size:
        Vec3 reach;
        for (const BoneNode& bone : skeleton.bones) widen(reach, bone.position);
        const Vec3 factors = factorsToReach(reach, amounts);
        for (BoneNode& bone : skeleton.bones)
            for (int axis = 0; axis < 3; ++axis) bone.position[axis] *= factors[axis];
    }
    return {};
}

// --- Choosing among them ------------------------------------------------------------------------

enum class TransformedItem { objects, vegetal, light, skeleton };

// Plants and lights do not turn, and only a skeleton that exists is sized.
TransformedItem itemFor(Transform transform) {
    if (editor.vegetalEditMode) return TransformedItem::vegetal;
    if (editor.lightEditMode && transform != Transform::turn) return TransformedItem::light;
    if (!editor.bonesEditMode || (transform == Transform::turn && editor.multipleSelectionMode) ||
        (transform == Transform::size && !(currentObject() && currentObject()->skeleton)))
        return TransformedItem::objects;
    return TransformedItem::skeleton;
}

Result<void> translateCurrentItem(Vec3 by) {
    const TransformedItem item = itemFor(Transform::move);
    if (item == TransformedItem::vegetal) return moveCurrentVegetal(by);
    if (item == TransformedItem::light) return transformCurrentLight(Transform::move, by);
    if (item == TransformedItem::skeleton) return transformCurrentSkeleton(Transform::move, by);
    return editEach(objectsToEdit(), [&](SceneObject& object) {
        changePlacement(object).position += by;
        return Result<void>();
    });
}

Result<void> addObjectRotationAngles(Vec3 degrees, TransformAnchors& anchors) {
    if (itemFor(Transform::turn) == TransformedItem::skeleton)
        return transformCurrentSkeleton(Transform::turn, degrees);
    if (editor.multipleSelectionMode) return rotateSelectionGeometry(degrees, anchors);
    if (!currentObject()) return notDone();
    changePlacement(*currentObject()).rotation += degrees;
    return {};
}

Result<void> scaleCurrentItemAxes(Vec3 increments, TransformAnchors& anchors) {
    const TransformedItem item = itemFor(Transform::size);
    if (item == TransformedItem::light) return transformCurrentLight(Transform::size, increments);
    if (item == TransformedItem::skeleton)
        return transformCurrentSkeleton(Transform::size, increments);
    return editEach(objectsToEdit(),
                    [&](SceneObject& object) { return sizeObject(object, increments, anchors); });
}

// No word switches the modes of the other items on, so a replay would take an object for them.
bool hasWords(Transform transform) { return itemFor(transform) == TransformedItem::objects; }

// By `Transform`. The "Positive" and "CW" buttons go towards smaller numbers.
struct StepFamily {
    char letter;
    float small, large;
};
constexpr StepFamily stepFamilies[] = {{'T', -0.05f, -1}, {'R', -1, -10}, {'S', 0.1f, 1}};

std::string wordOf(const TransformStep& step) {
    return stepFamilies[int(step.transform)].letter +
           std::string(step.direction > 0 ? "POS" : "NEG") + char('X' + step.axis);
}

std::string rotationWord(int axis) { return std::string("ROT ") + char('X' + axis); }

// Behind a turn of several objects that goes on about the middle of the last one. Lines without it
// take the middle as it is, as older journals count on.
constexpr auto goesOnWord = "ON";

std::string endOfLine(const TransformAnchors& anchors) {
    return anchors.middle && anchors.goesOn ? std::string(" ") + goesOnWord : "";
}

bool goesOn(const MacroArguments& arguments) {
    return !arguments.tokens.empty() && arguments.tokens.back() == goesOnWord;
}

Result<void> turnWhole(int axis, int degrees, bool goesOn) {
    TransformAnchors anchors{.goesOn = goesOn, .isDrag = false};
    Result<void> done = addObjectRotationAngles(along(axis, float(degrees)), anchors);
    if (done && hasWords(Transform::turn))
        recordMacroText(rotationWord(axis) + ' ' + std::to_string(degrees) + endOfLine(anchors));
    return done;
}

} // namespace

Result<void> transformSelection(Transform transform, Vec3 amounts) {
    TransformAnchors anchors{.isDrag = false};
    return transformSelection(transform, amounts, anchors);
}

Result<void> transformSelection(Transform transform, Vec3 amounts, TransformAnchors& anchors) {
    if (editor.keyStates[VK_SPACE]) editor.lightDialogOnSpace = false; // held for the large step
    if (amounts == Vec3{}) return notDone();
    if (editor.vertexSelectionMode) return transformVertices(transform, amounts, anchors);
    return transform == Transform::move   ? translateCurrentItem(amounts)
           : transform == Transform::turn ? addObjectRotationAngles(amounts, anchors)
                                          : scaleCurrentItemAxes(amounts, anchors);
}

Result<void> stepSelection(const TransformStep& step) {
    const StepFamily& family = stepFamilies[int(step.transform)];
    const bool halved =
        step.halved && step.transform == Transform::move && !editor.vertexSelectionMode;
    const float amount = float(step.direction) * (step.large ? family.large : family.small);
    TransformAnchors anchors{.goesOn = step.goesOn, .isDrag = false};
    Result<void> done =
        transformSelection(step.transform, along(step.axis, halved ? amount / 2 : amount), anchors);
    if (done && !halved && (editor.vertexSelectionMode || hasWords(step.transform)))
        recordMacroText(wordOf(step) + (step.large ? " SPACE" : "") + endOfLine(anchors));
    return done;
}

Result<void> rotateSelection(int axis, int degrees) { return turnWhole(axis, degrees, true); }

Result<void> resetCurrentRotation() {
    if (!currentObject()) return nothingToDo();
    changePlacement(*currentObject()).rotation = {};
    return {};
}

Result<void> scaleSelection(float factor) {
    const Vec3 factors{factor, factor, factor};
    if (factor == 2) return currentObject() ? scaleMesh(*currentObject(), factors) : notDone();
    return editEach(objectsToEdit(), [&](SceneObject& object) {
        Result<void> done = scaleMesh(object, factors);
        if (done) editor.currentObjectIndex = numberOf(object);
        return done;
    });
}

Result<void> flipCurrentObject(int axis) {
    SceneObject* object = currentObject();
    if (!object) return notDone();
    if (editor.vertexSelectionMode || editor.bonesEditMode || editor.lightEditMode)
        return refused("\"Flip\" mirrors a whole object. First leave the mode that is on.");
    Result<void> done = scaleMesh(*object, Vec3{1, 1, 1} - along(axis, 2));
    if (done && editor.multipleSelectionMode && objectsToEdit().size() > 1)
        remark("Only the current one is flipped: " + describe(*object) + '.');
    return done;
}

Result<void> applyRadialScale() {
    if (!currentObject() || !canGrow(*currentObject(), 2)) return notDone();
    const auto lower = [](Vec3& point) { point.y += std::hypot(point.x, point.z); };
    moveVertices(*currentObject(), [&](Object& object) {
        for (Vertex& vertex : object.vertices) lower(vertex.localPosition);
        for (MorphFrame& frame : object.morphFrames)
            for (MorphVertex& vertex : frame.vertices) lower(vertex.position);
        computeAllNormals(object);
    });
    return {};
}

Result<void> alignSecondObject(int axis, AlignedEnd end) {
    if (editor.multipleSelectionMode)
        return transformRefused("This works on the current object and the second one, and not in a "
                                "multiple selection.");
    const auto pair = worldPairToEdit();
    if (!pair) return needsObjectPair();
    Extent fixed, moved;
    fixed.add(pair->current);
    moved.add(pair->second);
    if (fixed.isEmpty() || moved.isEmpty()) return notDone();

    const Vec3 gaps = end == AlignedEnd::minimum ? fixed.low - moved.low : fixed.high - moved.high;
    Placement shift;
    translateMatrix4(shift.positions, inOwnAxes(pair->second, along(axis, gaps[axis])));
    transformMeshAndBones(changeMeshAndBones(pair->second), shift);
    return {};
}

MacroWords transformWords() {
    MacroWords words{{"SCALE MUL", withReal(scaleSelection)}};
    for (int axis = 0; axis < 3; ++axis) {
        words.push_back({rotationWord(axis), [axis](const MacroArguments& arguments) {
                             const auto angle = arguments.integer(0);
                             return angle ? turnWhole(axis, *angle, goesOn(arguments)) : notDone();
                         }});
        for (const Transform transform : {Transform::move, Transform::turn, Transform::size})
            for (const int direction : {1, -1})
                words.push_back(
                    {wordOf({transform, axis, direction}), [=](const MacroArguments& arguments) {
                         const bool large = arguments.text(0) == "SPACE";
                         return stepSelection(
                             {transform, axis, direction, large, false, goesOn(arguments)});
                     }});
    }
    for (int place = 0; place < 4; ++place) {
        const std::string name = "POS" + std::to_string(place + 1);
        words.push_back({"SET " + name, withoutArguments([=] { return storePosition(place); })});
        words.push_back({"GET " + name, withoutArguments([=] { return readPosition(place); })});
    }
    return words;
}

} // namespace korvane
