#include "editing/bank_commands.h"

#include <algorithm>
#include <cmath>
#include <memory>
#include <string>
#include <utility>

#include "core/box.h"
#include "core/enclosure.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/solid.h"
#include "core/text_scanners.h"
#include "editing/edit_meshes.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/mesh_commands.h"
#include "editor/editor_state.h"
#include "modelling/bank_details.h"
#include "modelling/lost_walls.h"
#include "modelling/purify.h"
#include "platform/formatted.h"
#include "platform/heap.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

constexpr int bankSize = int(std::tuple_size_v<decltype(editor.primitiveParams)>);

std::array<bool, bankSize> showedInside{}; // when they were stored

bool isPlace(int place) { return place >= 0 && place < bankSize; }

// This word counts from 1, "GETBANK" from 0.
std::string replaceWord(int place) { return "REPLACE" + std::to_string(place + 1); }

std::unique_ptr<Object> copyAtOrigin(const Object& object) {
    auto copy = std::make_unique<Object>(duplicateWithTraits(object));
    copy->position = copy->rotation = {};
    copy->solid = stayingOpen(*copy);
    return copy;
}

// As of a scene file, whose reader also leaves a quarter to the others.
bool fitsIntoMemory(uint64_t bytes) {
    const auto fits = [bytes] { return bytes <= freeMemory() / 4 * 3; };
    if (fits()) return true;
    returnFreedMemory();
    return fits();
}

Vec3 sizeOf(const Box& box) { return box.high - box.low; }

// `reach` is in whole numbers, which may be too large for an int.
Result<std::vector<SceneObject*>> appendGrid(const Object& tile, Vec3 reach, Vec3 cell,
                                             Vec3 middle) {
    const float count = (2 * reach.x + 1) * (2 * reach.y + 1) * (2 * reach.z + 1);
    const int room = maxSceneObjects - theScene.worldObjectCount();
    if (!(count <= float(room)))
        return transformRefused(formatted(
            "The grid would have %.0f objects, and the scene has room for %d more.", count, room));
    // The buffers that draw the meshes take as much again.
    if (!fitsIntoMemory(2 * uint64_t(count) * memoryOfMesh(tile)))
        return refused(
            formatted("There is not enough memory for a grid of %.0f such objects.", count));

    std::vector<SceneObject*> copies;
    for (float i = -reach.x; i <= reach.x; ++i)
        for (float j = -reach.y; j <= reach.y; ++j)
            for (float k = -reach.z; k <= reach.z; ++k) {
                Object copy = duplicateWithTraits(tile);
                copy.name = "GRID";
                copy.position = middle + Vec3{i * cell.x, j * cell.y, k * cell.z};
                copy.rotation = {};
                const auto made = appendToScene(theScene.worldObjects, std::move(copy));
                if (!made) return made.refusal();
                showNewObject(*copies.emplace_back(*made));
            }
    return copies;
}

} // namespace

const Object* findBankObject(int place) {
    return isPlace(place) ? editor.primitiveParams[place].get() : nullptr;
}

void putIntoBank(int place, std::unique_ptr<Object> object, bool added) {
    showedInside[place] = showsItsInside(*object, added);
    editor.bankPictures[place] = picturesOf(theScene, *object);
    editor.primitiveParams[place] = std::move(object);
}

void tellOfBankTextures(int place) {
    if (findBankObject(place) && !arePicturesStill(editor.bankPictures[place], theScene))
        remark("Its textures show other pictures here than when it was stored.");
}

Result<void> getBankObject(int place) {
    if (!isPlace(place)) return notDone();
    if (!currentObject()) return nothingToDo();
    putIntoBank(place, copyAtOrigin(*currentObject()), editor.addedObjectMode);
    recordMacroText("GETBANK (" + std::to_string(place) + ')');
    return {};
}

Result<void> getObjectToReplicate() {
    if (!currentObject()) return notDone();
    editor.poseAddedObject = copyAtOrigin(*currentObject());
    remark("\"Added click-mouse addition.\" sets copies of it.");
    return {};
}

Result<void> replaceByBankObject(int place) {
    const Object* bank = findBankObject(place);
    if (!bank) return notDone();
    bool isRenamed = false;
    Result<void> done = editEach(objectsToEdit(), [&](SceneObject& object) {
        isRenamed |= object.name != bank->name;
        Object copy = duplicateObject(*bank);
        giveSolidOfItsOwn(copy);
        copy.position = object.position;
        copy.rotation = object.rotation;
        clearSelectionAndMarks(copy);
        ObjectTraits traits = *bank;
        traits.attribute = object.attribute;
        traits.propKind = object.propKind;
        Result<void> replaced = replaceMesh(object, std::move(copy));
        object.traits() = std::move(traits);
        return replaced;
    });
    if (done) recordMacroText(replaceWord(place));
    if (done && isRenamed) remark("The name is now \"" + bank->name + "\", as in the bank.");
    if (done) tellOfBankTextures(place);
    return done;
}

Result<void> replaceByBankObjectAsSeen(int place) {
    Result<void> done = replaceByBankObject(place);
    const auto isInsideOut = [](const SceneObject* object) {
        const bool isBody = editor.addedObjectMode || object->attribute != kindInterior;
        return isBody && showsItsInside(*object, editor.addedObjectMode);
    };
    if (!done || showedInside[place] || !std::ranges::all_of(objectsToEdit(), isInsideOut))
        return done;
    recordMacroText("INVNORMALS");
    return invertNormals();
}

Result<void> addBankDetails(int place, int scalingPosition, bool keepMapping) {
    const Object* bank = findBankObject(place);
    if (!bank) return notDone();
    return reshapeMeshes(currentObjectAlone(), [=](const Object& object) {
        return addBankDetailsToObject(object, *bank, scalingPosition, keepMapping);
    });
}

Result<void> createBankGrid(int place, const BankGrid& grid, Vec3 middle) {
    const Object* bank = findBankObject(place);
    if (!bank) return notDone();
    const auto [x, y, z] = grid.reach;
    const Vec3 cell = sizeOf(boundingBox(*bank)) * ((float(grid.spacePercent) + 100) / 100);
    Object tile = duplicateWithTraits(*bank);
    clearSelectionAndMarks(tile);
    if (!isMetaball(tile)) tile.attribute = kindInterior;
    const auto copies = appendGrid(tile, {float(x), float(y), float(z)}, cell, middle);
    if (!copies) return copies.refusal();
    tellOfBankTextures(place);
    return {};
}

Result<std::vector<SceneObject*>> replaceByBankGrid(Vec3 middle) {
    SceneObject* object = currentObject();
    const Object* bank = findBankObject(0);
    if (!object || editor.addedObjectMode || !bank) return notDone();
    computeObjectWorldGeometry(*object);
    const Vec3 covered = sizeOf(boundingBox(*object, &Vertex::worldPosition));
    const Vec3 cell = sizeOf(boundingBox(*bank));
    const auto reach = [&](int axis) {
        constexpr float rounding = 1e-3f;
        return cell[axis] > 0 ? std::trunc(covered[axis] / cell[axis] / 2 + rounding) : 0;
    };
    Object tile = duplicateObject(*bank);
    resetObjectTagsAndTextures(tile);
    removeFromScene(*object);
    return appendGrid(tile, {reach(0), 0, reach(2)}, cell, middle);
}

MacroWords bankWords() {
    MacroWords words{{"GETBANK", [](const MacroArguments& arguments) {
                          const auto place = scanInt(arguments.parenthesized(0).value_or(""));
                          return place ? getBankObject(*place) : notDone();
                      }}};
    for (int place = 0; place < bankSize; ++place)
        words.push_back(
            {replaceWord(place), withoutArguments([place] { return replaceByBankObject(place); })});
    return words;
}

} // namespace korvane
