// Model files: random scenes in each format and in again, and small files as other programs write
// them, with keys, frames and bones.
#include "core/object_geometry.h"
#include "editing/key_commands.h"
#include "editing/model_import.h"
#include "editing/undo.h"
#include "editor/open_scene.h"
#include "editor_without_windows.h"
#include "formats/models/export_model.h"
#include "formats/models/model_files.h"
#include "formats/models/sample_models.h"
#include "parts.h"
#include "platform/files.h"
#include "random_scene.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr struct {
    const char* ending;
    ModelFormat format;
} formats[] = {{"3d", ModelFormat::vek3d},
               {"3ds", ModelFormat::threeDs},
               {"pcb", ModelFormat::pcb},
               {"x", ModelFormat::x},
               {"asc", ModelFormat::asc}};

std::string textOf(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// At every key, since a model may bring some.
void noteBoxes(Findings& findings, const std::string& where, const ObjectList& list) {
    for (int key = 0; key <= theScene.animation.keyCount; ++key) {
        if (theScene.animation.keyCount > 0) applyAnimationKey(key);
        std::vector<double> boxes;
        for (const auto& object : list) {
            computeObjectWorldGeometry(*object);
            measureWorldBox(*object);
            boxes.insert(boxes.end(), object->worldBox.begin(), object->worldBox.end());
        }
        findings.numbers(where + ", boxes at key " + std::to_string(key), boxes);
    }
}

// Dropped on the window, or with all groups chosen in the dialog, which also takes their keys.
constexpr struct {
    const char* name;
    bool chosen, asAdded;
} waysIn[] = {
    {", dropped", false, false}, {", imported", true, false}, {", imported as Added", true, true}};

Result<std::string> takeIn(const std::string& path, bool chosen, bool asAdded) {
    if (!chosen) return importModelFile(path, asAdded);
    auto model = readModelByExtension(path);
    if (!model) return model.refusal();
    ModelChoice choice{.path = path, .model = *std::move(model)};
    for (size_t i = 0; i < choice.model.groups.size(); ++i) choice.lines.push_back(int(i));
    return importModelGroups(choice, {.asAdded = asAdded});
}

void compareImport(Findings& findings, const std::string& where, const std::string& path) {
    for (const auto& [name, chosen, asAdded] : waysIn) {
        const std::string how = where + name;
        if (!findings.begin(how)) continue;
        emptyOpenScene();
        discardAnimationKeys();
        std::string remark;
        const auto done = runUndoable("import", [&]() -> Result<void> {
            const auto taken = takeIn(path, chosen, asAdded);
            if (!taken) return taken.refusal();
            remark = *taken;
            return {};
        });
        findings.text(how + ", remark", done ? remark : done.reason());
        const ObjectList& list = asAdded ? theScene.addedObjects : theScene.worldObjects;
        noteBoxes(findings, how, list);
        for (size_t i = 0; i < list.size(); ++i)
            findings.mesh(how + ", object " + std::to_string(i), *list[i]);
    }
}

void compareExport(Findings& findings, const std::string& where, const std::string& path,
                   ModelFormat format) {
    ModelExportSource source{.textureSlots = theScene.textureSlots};
    for (const auto& object : theScene.worldObjects) source.worldObjects.push_back(object.get());
    for (const auto& object : theScene.addedObjects) source.addedObjects.push_back(object.get());
    if (const auto written = exportModelFile(path, source, format); !written)
        findings.text(where, written.reason());
    else
        findings.bytes(where, textOf(*readFile(path)));
}

void compareExports(Findings& findings, SceneKind kind) {
    for (const auto& [ending, format] : formats) {
        const std::string where = std::string(nameOf(kind)) + " scene as ." + ending,
                          path = std::string("scene.") + ending;
        if (findings.begin(where)) {
            Dice dice = diceFor("models", int(kind));
            openRandomScene(kind, dice);
            compareExport(findings, where, path, format);
        }
        compareImport(findings, where, path);
    }
}

// A triangle at a height of 5, which its second key lifts to 10.
Bytes liftedTriangle() {
    using namespace sample_models;
    const auto corner = [](float x, float y) { return fields(x, y, 0.f, Zeros{8}); };
    constexpr int id = 7, count = 2, moves = 2;
    return vek3dFile(fields("MESH", 1, id, "lift"s, -1, 0.f, 5.f, 0.f, 0.f, 0.f, 0.f, 1.f,
                            Zeros{52}, 3, 1, corner(0, 0), corner(1, 0), corner(0, 1), 0, 1, 2, 0,
                            0, "ANIM", id, count, 0, moves, 0, 0.f, 5.f, 0.f, 1, 0.f, 10.f, 0.f));
}

void compareFilesOfOthers(Findings& findings) {
    using namespace sample_models;
    const std::pair<const char*, Bytes> files[] = {{"lifted.3d", liftedTriangle()},
                                                   {"chunks.3d", vek3dFile(chunksVek3d())},
                                                   {"nodes.pcb", pcbFile(chunksPcb())},
                                                   {"box.3ds", file3ds()},
                                                   {"gable.x", fileX()},
                                                   {"figure.md2", fileMd2()},
                                                   {"figure.md3", fileMd3()}};
    for (const auto& [name, bytes] : files) {
        if (!writeFile(name, bytes)) return;
        compareImport(findings, name, name);
    }
    compareImport(findings, "furniture.3d", findings.inputFolder() + "/Data/Samples/furniture.3d");
}

} // namespace

void compareModels(Findings& findings, int slice) {
    const EditorWithoutWindows editorState;
    if (slice < int(SceneKind::count))
        compareExports(findings, SceneKind(slice));
    else
        compareFilesOfOthers(findings);
}

} // namespace korvane
