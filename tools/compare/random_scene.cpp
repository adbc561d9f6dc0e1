#include "random_scene.h"

#include <cmath>
#include <numbers>

#include "../must.h"
#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "lamps.h"

namespace korvane {
namespace {

constexpr int pivotCount = 3;

// Corners run clockwise when seen from the front.
void addFace(Object& mesh, std::array<Vec3, 3> corners, std::array<Vec2, 3> uvs) {
    const Vec3 normal = normalizeVec3(crossVec3(corners[2] - corners[0], corners[1] - corners[0]));
    Face face;
    face.normal = normal;
    face.cornerUv = uvs;
    for (int k = 0; k < 3; ++k) {
        uint32_t number = 0;
        while (number < mesh.vertexCount() && (mesh.vertices[number].localPosition != corners[k] ||
                                               mesh.vertices[number].normal != normal))
            ++number;
        if (number == mesh.vertexCount()) {
            Vertex& vertex = mesh.vertices.emplace_back();
            vertex.localPosition = corners[k];
            vertex.normal = normal;
            vertex.uv = uvs[k];
        }
        face.indices[k] = number;
    }
    mesh.faces.push_back(face);
}

// `a` and the two edges that begin there; the front is the side to which v x u points.
void addSide(Object& mesh, Vec3 a, Vec3 u, Vec3 v, int cells) {
    const auto corner = [&](int i, int j) {
        return a + (float(i) / float(cells)) * u + (float(j) / float(cells)) * v;
    };
    const auto uv = [&](int i, int j) {
        return Vec2{float(i) / float(cells), float(j) / float(cells)};
    };
    for (int i = 0; i < cells; ++i)
        for (int j = 0; j < cells; ++j) {
            addFace(mesh, {corner(i, j), corner(i + 1, j), corner(i + 1, j + 1)},
                    {uv(i, j), uv(i + 1, j), uv(i + 1, j + 1)});
            addFace(mesh, {corner(i, j), corner(i + 1, j + 1), corner(i, j + 1)},
                    {uv(i, j), uv(i + 1, j + 1), uv(i, j + 1)});
        }
}

Object mirrored(Object mesh) {
    for (Vertex& vertex : mesh.vertices) vertex.normal = -vertex.normal;
    for (Face& face : mesh.faces) {
        face.normal = -face.normal;
        std::swap(face.indices[1], face.indices[2]);
        std::swap(face.cornerUv[1], face.cornerUv[2]);
    }
    return mesh;
}

void giveKeys(Dice& dice) {
    constexpr int lastKey = 3;
    theScene.animation.keyCount = lastKey;
    theScene.animation.cameraKeys.resize(lastKey + 1);
    for (ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            object->animationKeys = {object->position, object->rotation, {}};
            for (int key = 0; key <= lastKey; ++key)
                object->animationKeys.keys.push_back(
                    {object->position + Vec3{float(key * dice.below(3)), 0, 0},
                     object->rotation,
                     {}});
        }
}

// Two joints, one at each end, between which the skin is shared, and loose pivots beside them.
void giveBones(SceneObject& object) {
    Skeleton& skeleton = object.skeleton.emplace();
    skeleton.bones.resize(2);
    skeleton.bones[0].position = {0, 2, 0};
    skeleton.bones[0].children = {1};
    skeleton.bones[1].parent = 0;
    object.boneNodes.resize(pivotCount);
    for (int i = 0; i < pivotCount; ++i) object.boneNodes[size_t(i)].position = {float(i), -1, 0};
    for (Vertex& vertex : object.vertices) {
        vertex.boneIndices = {0, 4, 0, 0};
        vertex.boneWeights = vertex.localPosition.y > 0 ? std::array<float, 4>{0.75f, 0.25f, 0, 0}
                                                        : std::array<float, 4>{0.25f, 0.75f, 0, 0};
    }
}

void giveFrames(Object& object) {
    for (int number = 0; number < 3; ++number) {
        MorphFrame& frame = object.morphFrames.emplace_back();
        frame.name = "frame" + std::to_string(number);
        for (const Vertex& vertex : object.vertices)
            frame.vertices.push_back(
                {(1 + 0.25f * float(number)) * vertex.localPosition, vertex.normal});
    }
}

void furnish(SceneKind kind, Dice& dice) {
    const bool isTurned = kind == SceneKind::turned || kind == SceneKind::far;
    const Vec3 middle = kind == SceneKind::far ? Vec3{1800, 12, -2600} : Vec3{};
    const auto add = [&](ObjectList& list, Object mesh, uint32_t attribute) {
        mesh.attribute = attribute;
        mesh.name += std::to_string(list.size());
        mesh.position = middle + Vec3{float(dice.between(-4, 4)), 0.5f * float(dice.between(-2, 2)),
                                      float(dice.between(-4, 4))};
        if (isTurned)
            mesh.rotation = {float(dice.between(0, 3)) * 7.5f, float(dice.between(0, 359)), 0};
        for (Face& face : mesh.faces) face.texture = int16_t(dice.below(2));
        must(appendObject(list, std::move(mesh)));
    };
    ObjectList &world = theScene.worldObjects, &added = theScene.addedObjects;
    const auto length = [&] { return float(dice.between(4, 12)); };
    add(world, boxOf({length(), 4, length()}, 1), kindInterior);
    add(world, boxOf({length(), 4, length()}, dice.between(1, 4)), kindInterior);
    add(world, prismOf(dice.between(3, 12), 2, 6), kindPlain);
    add(world, gridOf(30, dice.between(2, 9)), kindExterior);
    add(world, boxOf({3, 3, 3}, 2), kindExterior);
    add(added, boxOf({1, 1, 1}, 1, true), kindDynamic);
    add(added, prismOf(8, 1, 2, true), kindFixed);
    add(added, boxOf({2, 1, 3}, 3, true), kindUnbreakable);
    if (kind == SceneKind::full) {
        giveKeys(dice);
        giveBones(*world[2]);
        giveFrames(*added[2]);
        for (const auto& object : added)
            for (auto& stored : object->storedPositions)
                stored = StoredPlacement{object->position + Vec3{0, -2, 0}, {0, 30, 0}};
        for (int i = 0; i < 3; ++i) {
            const Vec3 place{float(dice.between(-6, 6)), -1, float(dice.between(-6, 6))};
            Lamp lamp;
            lamp.position = place;
            lamp.colour = {1, 0.8f, 0.25f * float(i)};
            lamp.attenuation = 0.5f;
            lamp.range = 12;
            must(addLight(lamp));
            Vegetal plant;
            plant.position = place + Vec3{1, 1, 0};
            must(addVegetal(plant));
        }
    }
}

// The first stands on the second, and reaches into it.
void furnishWithShapes(Dice& dice) {
    const auto anyShape = [&]() -> Object {
        const float size = float(dice.between(2, 6));
        switch (dice.below(5)) {
        case 0: return boxOf({size, 4, 4}, dice.between(1, 6));
        case 1: return prismOf(dice.between(3, 24), size, 4);
        case 2: return ballOf(dice.between(2, 6), size);
        case 3: return gridOf(2 * size, dice.between(1, 8));
        default: return prismOf(6, 0.25f * size, 12);
        }
    };
    for (const uint32_t kind : {kindPlain, kindInterior}) {
        Object shape = anyShape();
        shape.attribute = kind;
        shape.position = {0.5f * float(dice.between(-3, 3)), kind == kindPlain ? -3.0f : 0.0f, 0};
        if (dice.oneIn(2)) shape.rotation = {0, float(dice.between(0, 359)), 0};
        must(appendObject(theScene.worldObjects, std::move(shape)));
    }
}

} // namespace

Object boxOf(Vec3 size, int cells, bool looksOutwards) {
    const Vec3 x{size.x, 0, 0}, y{0, size.y, 0}, z{0, 0, size.z}, low = -0.5f * size,
                                                                  high = 0.5f * size;
    Object box;
    box.name = "BOX";
    addSide(box, low, y, x, cells);
    addSide(box, low, z, y, cells);
    addSide(box, low, x, z, cells);
    addSide(box, high, -x, -y, cells);
    addSide(box, high, -y, -z, cells);
    addSide(box, high, -z, -x, cells);
    return looksOutwards ? mirrored(std::move(box)) : std::move(box);
}

Object ballOf(int cells, float radius, bool looksOutwards) {
    Object ball = boxOf({2, 2, 2}, cells, looksOutwards);
    ball.name = "BALL";
    for (Vertex& vertex : ball.vertices)
        vertex.localPosition = radius * normalizeVec3(vertex.localPosition);
    return ball;
}

Object prismOf(int sides, float radius, float height, bool looksOutwards) {
    const auto corner = [&](int side, float y) {
        const float turn = 2 * std::numbers::pi_v<float> * float(side % sides) / float(sides);
        return Vec3{radius * std::cos(turn), y, radius * std::sin(turn)};
    };
    const float top = -0.5f * height, floor = 0.5f * height;
    Object prism;
    prism.name = "PRISM";
    for (int side = 0; side < sides; ++side) {
        const Vec3 foot = corner(side, floor), next = corner(side + 1, floor);
        addSide(prism, foot, next - foot, {0, -height, 0}, 1);
        if (side == 0 || side + 1 == sides) continue;
        const std::array<Vec2, 3> uvs{Vec2{0, 0}, Vec2{1, 0}, Vec2{1, 1}};
        addFace(prism, {corner(0, floor), next, foot}, uvs);
        addFace(prism, {corner(0, top), corner(side, top), corner(side + 1, top)}, uvs);
    }
    return looksOutwards ? mirrored(std::move(prism)) : std::move(prism);
}

Object gridOf(float size, int cells) {
    Object grid;
    grid.name = "GRID";
    addSide(grid, {-size / 2, 0, -size / 2}, {size, 0, 0}, {0, 0, size}, cells);
    return grid;
}

const char* nameOf(SceneKind kind) {
    constexpr const char* names[] = {"plain", "turned", "far", "full", "shapes"};
    return names[int(kind)];
}

void openRandomScene(SceneKind kind, Dice& dice) {
    emptyOpenScene();
    resetEditModes();
    freeUndoSlots();
    replaceJournal("");
    for (size_t place = 0; place < editor.primitiveParams.size(); ++place)
        editor.primitiveParams[place] =
            std::make_unique<Object>(boxOf({1 + 0.5f * float(place), 2, 1}, 1));
    generatedObjectParams = {};
    kind == SceneKind::shapes ? furnishWithShapes(dice) : furnish(kind, dice);
    freeUndoSlots();
}

void selectAtRandom(Dice& dice) {
    editor.addedObjectMode = !theScene.addedObjects.empty() && dice.oneIn(4);
    const ObjectList& list = editor.addedObjectMode ? theScene.addedObjects : theScene.worldObjects;
    editor.currentObjectIndex = dice.below(list.size());
    editor.secondObjectIndex = dice.below(list.size());
    editor.currentLightIndex = 0;
    editor.boneLinkCursor = dice.below(pivotCount);
    bool* const modes[] = {&editor.multipleSelectionMode, &editor.faceSelectionMode,
                           &editor.vertexSelectionMode,   &editor.lightEditMode,
                           &editor.vegetalEditMode,       &editor.bonesEditMode};
    if (dice.oneIn(2)) *dice.pick(modes) = true;
    if (theScene.vegetals.empty()) editor.vegetalEditMode = false; // no user gets there
    for (const auto& object : list) {
        object->selected = editor.multipleSelectionMode && dice.oneIn(2);
        if (editor.faceSelectionMode)
            for (Face& face : object->faces) face.group = dice.oneIn(3);
        if (editor.vertexSelectionMode)
            for (Vertex& vertex : object->vertices) vertex.selectMark = dice.oneIn(3);
    }
    editor.keyStates[VK_SPACE] = dice.oneIn(2);
}

Dice diceFor(std::string_view name, int number) {
    uint32_t seed = 2166136261u + uint32_t(number);
    for (const char letter : name) seed = (seed ^ uint8_t(letter)) * 16777619u;
    return Dice(seed);
}

} // namespace korvane
