#include "editing/model_import.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <optional>

#include "animation/key_blend.h"
#include "animation/morph.h"
#include "core/box.h"
#include "core/flip.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/text_scanners.h"
#include "core/vertex_face_pool.h"
#include "dialogs/file_browser.h"
#include "editing/bank_commands.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/key_commands.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "formats/models/model_files.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/windows1252.h"
#include "scene/model_objects.h"

namespace korvane {
namespace {

using Groups = std::vector<const ModelGroup*>;

// --- Meshes -------------------------------------------------------------------------------------

// Also beside what was last opened.
ModelTextureSlots texturesOf(const ModelChoice& choice) {
    if (!choice.importTextures)
        return {std::vector<int16_t>(choice.model.textures.size()), {}}; // all white
    const std::string folders[]{folderOf(choice.path), browserFolder};
    if (!choice.model.textures.empty()) noteLastAction(); // Undo leaves them in the scene
    return loadModelTextures(theScene, choice.model, folders);
}

// Makes objects of the groups of one model.
struct MeshMaker {
    const ModelChoice& choice;
    ModelTextureSlots textures;
    bool preserveTextureIndices = false;

    Object make(const ModelGroup& group) const {
        Object object = createTexturedObject(choice.model, group, textures,
                                             preserveTextureIndices && !choice.importTextures);
        resetObjectMarks(object);
        return object;
    }

    Result<Object> merge(const Groups& groups) const {
        VertexFacePool pool;
        uint8_t envMapping = 0;
        for (const ModelGroup* group : groups) {
            const Object part = make(*group);
            envMapping = part.envMapping;
            if (const auto added = appendObjectToPoolLocal(pool, part); !added)
                return added.refusal();
        }
        Object object = createObjectFromPool(pool);
        object.name = baseName();
        object.envMapping = envMapping;
        resetObjectMarks(object);
        return object;
    }

    std::string baseName() const {
        const std::string name = fileNameOf(choice.path);
        return name.substr(0, name.rfind('.'));
    }
};

// Everything that could refuse is asked here, before the first texture is loaded.
Result<Groups> chosenGroups(const ModelChoice& choice, bool merged, const ObjectList* destination) {
    Groups groups;
    if (choice.model.isFrameModel)
        groups = {&choice.model.groups[0]};
    else
        for (const int line : choice.lines) groups.push_back(&choice.model.groups[line]);
    if (groups.empty()) return nothingToDo();

    size_t vertices = 0, faces = 0;
    Result<void> fits =
        destination ? checkRoomForObject(*destination, merged ? 1 : groups.size()) : Result<void>();
    for (const ModelGroup* group : groups) {
        vertices = group->mesh.positions.size() + (merged ? vertices : 0);
        faces = group->mesh.faces.size() + (merged ? faces : 0);
        if (fits) fits = checkMeshSize(vertices, faces);
    }
    if (!fits) return refused(choice.path + ": " + fits.reason());
    return groups;
}

// --- Into the scene -----------------------------------------------------------------------------

// A file that is only handed over brings its bare meshes, at the places that it gives them.
enum class Arrival { chosen, wholeFile };

// Where the user is at work. In the added mode that is an added object, as in the journal.
Vec3 currentPosition() {
    const size_t number = size_t(editor.currentObjectIndex);
    if (editor.vegetalEditMode && number < theScene.vegetals.size())
        return theScene.vegetals[number].position;
    return currentObject() ? currentObject()->position : Vec3();
}

Result<SceneObject*> appendAdded(Object object) {
    object.name = "WOA n\xB0" + std::to_string(theScene.addedObjectCount());
    object.morphFrames.clear();
    object.position = currentPosition();
    return appendToScene(theScene.addedObjects, std::move(object));
}

// The scene's animation grows to hold them; behind them the object rests at the last one.
Result<void> takeKeys(SceneObject& object, std::vector<PlacementKey> keys) {
    const int lastKey = int(std::max<size_t>(keys.size() - 1, 1));
    if (lastKey > theScene.animation.keyCount)
        if (auto grown = allocateAnimationKeys(lastKey); !grown) return grown;
    keys.resize(theScene.animation.keyCount + 1, PlacementKey(keys.back()));
    placeByKey(object, keys[theScene.animation.currentKey]);
    object.animationKeys = {keys[0].position, {}, std::move(keys)};
    return {};
}

// What only stands beside something that moves stays beside it: where the file has both.
Result<void> appendAddedGroups(const MeshMaker& maker, const Groups& groups, Arrival arrival) {
    std::vector<GroupMotion> motions(groups.size());
    if (arrival == Arrival::chosen) motions = motionsOf(maker.choice.model, groups);
    const bool anyMoves =
        !std::ranges::all_of(motions, &std::vector<PlacementKey>::empty, &GroupMotion::keys);
    for (size_t i = 0; i < groups.size(); ++i) {
        ModelGroup group = *groups[i];
        const bool moves = !motions[i].keys.empty();
        if (moves) group.displayMatrix = motions[i].displayMatrix;
        const auto made = appendAdded(maker.make(group));
        if (!made) return made.refusal();
        if (anyMoves) (*made)->position = {};
        if (moves)
            if (auto keyed = takeKeys(**made, std::move(motions[i].keys)); !keyed) return keyed;
    }
    return {};
}

// The camera keeps circling the current object, from far enough to see all that came.
void stepBackToSee(int firstNew) {
    editor.cameraDistance = 10;
    for (int number = firstNew; number < theScene.worldObjectCount(); ++number) {
        const SceneObject& object = *theScene.worldObjects[number];
        const float reach =
            lengthVec3(object.position - currentPosition()) + computeBoundingRadius(object);
        editor.cameraDistance = std::max(editor.cameraDistance, 2 * reach);
    }
}

Result<void> appendWorldGroups(const MeshMaker& maker, const Groups& groups, Arrival arrival) {
    const Vec3 origin = arrival == Arrival::chosen ? currentPosition() : Vec3();
    const int first = theScene.worldObjectCount();
    for (const ModelGroup* group : groups) {
        Object object = maker.make(*group);
        const bool withBones = arrival == Arrival::chosen && group->skeleton;
        if (withBones) { // a figure is a body, and shows the other side of its faces
            object = duplicateObjectFlipped(object);
            object.attribute = kindExterior;
        } else {
            object.position = computeVertexCentroid(object) + origin;
            centreObjectOnCentroid(object);
        }
        resetObjectMarks(object);
        if (arrival == Arrival::chosen) object.envMapping = 0;
        const auto made = appendToScene(theScene.worldObjects, std::move(object));
        if (!made) return made.refusal();
        if (withBones) (*made)->boneNodes = group->skeleton->bones;
    }

    editor.currentObjectIndex = std::max(editor.currentObjectIndex, 0);
    editor.secondObjectIndex = std::max(editor.secondObjectIndex, 0);
    stepBackToSee(first);
    return {};
}

Result<void> appendAsOne(Result<Object> object, bool asAdded) {
    if (!object) return object.refusal();
    if (!asAdded) object->envMapping = 0;
    const auto made = asAdded ? appendAdded(*std::move(object))
                              : appendToScene(theScene.worldObjects, std::move(object));
    if (!made) return made.refusal();
    if (!asAdded) showNewObject(**made);
    return {};
}

Object makeFigure(const MeshMaker& maker) {
    Object figure = maker.make(maker.choice.model.groups[0]);
    figure.name = maker.baseName();
    if (!maker.choice.lines.empty()) applyObjectFrame(figure, maker.choice.lines[0]);
    figure.currentFrame = 0;
    resetObjectMarks(figure);
    return figure;
}

// The new world objects alone. A merged one becomes the current one instead.
void selectImported(int firstNew, bool merged) {
    resetEditModes();
    deselectAllObjects();
    editor.multipleSelectionMode = true;
    if (firstNew == theScene.worldObjectCount()) return;
    if (merged) {
        if (currentObject() != theScene.worldObjects.back().get())
            makeCurrent(*theScene.worldObjects.back());
        return;
    }
    for (int i = firstNew; i < theScene.worldObjectCount(); ++i)
        theScene.worldObjects[i]->selected = true;
    stepBackToSee(firstNew);
}

Result<std::string> takeIntoScene(const ModelChoice& choice, const ImportOptions& options,
                                  Arrival arrival) {
    const auto groups =
        chosenGroups(choice, options.mergeIntoOne,
                     options.asAdded ? &theScene.addedObjects : &theScene.worldObjects);
    if (!groups) return groups.refusal();
    labelOpenStep(options.asAdded ? "create added" : "add world");
    theScene.lightingShown = false;
    const MeshMaker maker{choice, texturesOf(choice), options.preserveTextureIndices};
    const Result<void> done =
        choice.model.isFrameModel ? appendAsOne(makeFigure(maker), options.asAdded)
        : options.mergeIntoOne    ? appendAsOne(maker.merge(*groups), options.asAdded)
        : options.asAdded         ? appendAddedGroups(maker, *groups, arrival)
                                  : appendWorldGroups(maker, *groups, arrival);
    if (!done) return done.refusal();
    return choice.model.remark + maker.textures.report;
}

// --- The journal --------------------------------------------------------------------------------

std::string openArguments(const ModelChoice& choice) {
    return " OPEN (" + stripTabsAndLineBreaks(choice.path) + ')';
}

void recordGroupsAndClose(const std::string& word, const ModelChoice& choice) {
    const std::vector<ModelGroup>& groups = choice.model.groups;
    std::map<std::string_view, int> uses;
    for (const ModelGroup& group : groups) ++uses[group.name];
    for (const int line : choice.lines) {
        const std::string& name = groups[line].name;
        recordMacroText(word + " GET (" + name + ')' +
                        (uses[name] > 1 ? ' ' + std::to_string(line) : ""));
    }
    recordMacroText(word + " CLOSE");
}

// What the lines since an OPEN have asked for. Their CLOSE does it, so other lines need none.
struct MacroSequence {
    ModelChoice choice;
    ImportOptions options;
    int bankPlace = -1;
    bool alignOnTop = false;
};
std::optional<MacroSequence> sequence;

// The name of a file or a group and what stands behind it. It may have parentheses without their
// partners, so its own are the first and the last of the line.
struct NameOnLine {
    std::string name, rest;
};
std::optional<NameOnLine> nameFrom(const MacroArguments& arguments, size_t first) {
    const std::string text =
        joinTexts(arguments.tokens.subspan(std::min(first, arguments.tokens.size())), " ");
    const size_t open = text.find('('), close = text.rfind(')');
    if (open == text.npos || close == text.npos || close < open) return std::nullopt;
    return NameOnLine{text.substr(open + 1, close - open - 1), text.substr(close + 1)};
}

Result<void> openSequence(const std::optional<NameOnLine>& path, int bankPlace) {
    sequence.reset();
    if (!path) return notDone();
    auto model = readModelByExtension(path->name);
    if (!model) return model.refusal();
    sequence = {{path->name, *std::move(model)}, {}, bankPlace};
    return {};
}

template <class Step>
MacroFunction inSequence(Step step) {
    return [step](const MacroArguments& arguments) -> Result<void> {
        if (!sequence) return notDone();
        step(*sequence, arguments);
        return {};
    };
}

// A number behind the name tells groups of one name apart. Without it the last that is not yet
// taken is meant, since groups are recorded from the last to the first. A text of a panel is in
// Windows-1252, whatever the file's names are in.
void pickGroup(MacroSequence& open, const MacroArguments& arguments) {
    const auto [written, number] = nameFrom(arguments, 0).value_or(NameOnLine());
    const std::string name = utf8Of(written);
    const std::vector<ModelGroup>& groups = open.choice.model.groups;
    std::vector<int>& lines = open.choice.lines;
    const auto isFree = [&](int line) {
        return size_t(line) < groups.size() && utf8Of(groups[line].name) == name &&
               std::ranges::count(lines, line) == 0;
    };
    if (const auto line = scanInt(number); line && isFree(*line)) return lines.push_back(*line);
    for (int line = int(groups.size()) - 1; line >= 0; --line)
        if (isFree(line)) return lines.push_back(line);
}

Result<void> closeSequence(bool intoBank) {
    const auto open = std::exchange(sequence, std::nullopt);
    if (!open) return notDone();
    const auto done = intoBank ? loadBankObject(open->bankPlace, open->choice, open->alignOnTop)
                               : importModelGroups(open->choice, open->options);
    return done ? Result<void>() : done.refusal();
}

} // namespace

Result<std::string> importModelGroups(const ModelChoice& choice, const ImportOptions& options) {
    const int firstNew = theScene.worldObjectCount();
    auto done = takeIntoScene(choice, options, Arrival::chosen);
    if (!done || choice.model.isFrameModel) return done;
    recordMacroText("IMPORT3D" + openArguments(choice));
    if (options.mergeIntoOne) recordMacroText("IMPORT3D SET MERGE ALL");
    if (options.asAdded) recordMacroText("IMPORT3D SET TO ADDED");
    recordGroupsAndClose("IMPORT3D", choice);
    if (options.selectObjects) {
        endRecordedLines();
        selectImported(firstNew, options.mergeIntoOne);
        recordSelection();
    }
    return done;
}

Result<std::string> importModelFile(const std::string& path, bool asAdded) {
    auto model = readModelByExtension(path);
    if (!model) return model.refusal();
    ModelChoice choice{.path = path, .model = *std::move(model), .importTextures = true};
    std::ranges::stable_sort(choice.model.groups, {}, &ModelGroup::id);
    choice.lines.resize(choice.model.groups.size());
    std::iota(choice.lines.begin(), choice.lines.end(), 0);
    return takeIntoScene(choice, {.asAdded = asAdded}, Arrival::wholeFile);
}

Result<std::string> loadBankObject(int place, const ModelChoice& choice, bool alignOnTop) {
    if (size_t(place) >= editor.primitiveParams.size()) return notDone();
    const auto groups = chosenGroups(choice, true, nullptr);
    if (!groups) return groups.refusal();
    const MeshMaker maker{choice, texturesOf(choice)};
    auto object = maker.merge(*groups);
    if (!object) return object.refusal();
    object->name = "OBJ";
    centreObjectOnCentroid(*object);
    const float top = alignOnTop ? boundingBox(*object).low.y : 0; // y counts downwards
    for (Vertex& vertex : object->vertices) vertex.localPosition.y -= top;
    putIntoBank(place, std::make_unique<Object>(*std::move(object)));

    recordMacroText("LOADBANK (" + std::to_string(place) + ')' + openArguments(choice));
    if (alignOnTop) recordMacroText("LOADBANK TOP");
    if (choice.importTextures) recordMacroText("LOADBANK TEX");
    recordGroupsAndClose("LOADBANK", choice);
    return maker.textures.report;
}

MacroWords importWords() {
    const auto openForImport = [](const MacroArguments& arguments) {
        return openSequence(nameFrom(arguments, 0), -1);
    };
    const auto openForBank = [](const MacroArguments& arguments) -> Result<void> {
        const auto place = scanInt(arguments.parenthesized(0).value_or(""));
        if (!place || arguments.text(1) != "OPEN") return notDone();
        return openSequence(nameFrom(arguments, 2), *place);
    };
    return {
        {"IMPORT3D OPEN", openForImport},
        {"IMPORT3D SET MERGE",
         inSequence([](auto& open, auto&) { open.options.mergeIntoOne = true; })},
        {"IMPORT3D SET TO", inSequence([](auto& open, auto&) { open.options.asAdded = true; })},
        {"IMPORT3D GET", inSequence(pickGroup)},
        {"IMPORT3D CLOSE", withoutArguments([] { return closeSequence(false); })},
        {"LOADBANK", openForBank},
        {"LOADBANK TOP", inSequence([](auto& open, auto&) { open.alignOnTop = true; })},
        {"LOADBANK TEX",
         withoutArguments([] { return refused("a replay loads no textures of models"); })},
        {"LOADBANK GET", inSequence(pickGroup)},
        {"LOADBANK CLOSE", withoutArguments([] { return closeSequence(true); })},
    };
}

} // namespace korvane
