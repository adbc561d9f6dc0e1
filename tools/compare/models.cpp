// Model files: random scenes in each format and in again, and small files as other programs write
// them, with keys, frames and bones.
#include <array>
#include <cmath>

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
#include "platform/formatted.h"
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
    {" dropped", false, false}, {" imported", true, false}, {" imported as Added", true, true}};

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
        const auto done =
            runUndoable("import", [&, chosen = chosen, asAdded = asAdded]() -> Result<void> {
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

// --- Figures whose frames turn and scale ---------------------------------------------------------

struct Axes {
    const char* name;
    std::array<float, 9> rows;

    std::string matrix(float height = 0) const { // as text, with a place on the z axis
        std::string text;
        for (int row = 0; row < 3; ++row) {
            for (int k = 0; k < 3; ++k) text += formatted("%g,", rows[size_t(3 * row + k)]);
            text += "0, ";
        }
        return text + formatted("0,0,%g,1;;", height);
    }
};
constexpr Axes axesOfFrames[] = {{"plain", {1, 0, 0, 0, 1, 0, 0, 0, 1}},
                                 {"scaled", {0.1f, 0, 0, 0, 0.1f, 0, 0, 0, 0.1f}},
                                 {"turned", {0, 0, 1, 1, 0, 0, 0, 1, 0}},
                                 {"with y and z exchanged", {1, 0, 0, 0, 0, 1, 0, 1, 0}}};

// A mesh that is 18 high, with a bone at 1. Its offset leads from the mesh to the bone by way of
// the frames, or undoes the place of the bone alone.
std::string skinnedX(const Axes& outer, const Axes& ofMesh, bool offsetHasFrame) {
    return "xof 0303txt 0032\nFrame { FrameTransformMatrix { " + outer.matrix() +
           " }\nFrame Hip { FrameTransformMatrix { " + axesOfFrames[0].matrix(1) +
           " } }\nFrame { FrameTransformMatrix { " + ofMesh.matrix() +
           " }\nMesh { 3; 10;20;18;, 0;0;0;, 10;0;0;; 1; 3;0,1,2;;\n"
           "SkinWeights { \"Hip\"; 3; 0,1,2; 1,1,1; " +
           (offsetHasFrame ? ofMesh : axesOfFrames[0]).matrix(-1) + " } } } }";
}

// A skin of two bones and a plain mesh, all on nodes that are turned about y.
Bytes turnedVek3d(float turn) {
    using namespace sample_models;
    const auto node = [&](int id, int parent, float x) {
        return fields(id, "node"s, parent, x, 1.f, 2.f, 0.f, std::sin(turn), 0.f, std::cos(turn),
                      Zeros{52});
    };
    const auto corner = [](float x, float y) { return fields(x, y, 3.f, Zeros{8}); };
    const Bytes mesh = fields(3, 1, corner(0, 0), corner(1, 0), corner(0, 1), 0, 1, 2, 0, 0);
    const auto pull = [](int bone, float weight) {
        return fields(0x10001, 1.f, 0.f, 0.f, bone, 0, weight);
    };
    return vek3dFile(fields("MESH", 8, node(1, 0, 5), "MESH", 8, node(2, 1, 3), "MESH", 4,
                            node(3, 0, 9), mesh, 0, pull(1, 1), pull(1, 0.5f), 0, 0, "MESH", 1,
                            node(4, 1, 2), mesh));
}

Bytes turned3ds(const Axes& axes) {
    using namespace sample_models;
    return chunk(
        0x4D4D,
        chunk(
            0x3D3D,
            chunk(0x4000, "Figure"s,
                  chunk(0x4100, chunk(0x4110, u16(3), 10.f, 20.f, 30.f, Zeros{12}, 10.f, 0.f, 0.f),
                        chunk(0x4160, axes.rows, 5.f, 6.f, 7.f),
                        chunk(0x4120, u16(1), std::array<u16, 4>{0, 1, 2, 0})))));
}

void compareFigures(Findings& findings) {
    const auto compare = [&](const std::string& name, const char* file, const auto& content) {
        if (writeFile(file, Bytes(content.begin(), content.end())))
            compareImport(findings, name, file);
    };
    for (const Axes& outer : axesOfFrames) {
        const std::string name = std::string(" (axes ") + outer.name;
        for (const Axes& ofMesh : axesOfFrames)
            for (const bool hasFrame : {true, false})
                compare("skinned X" + name + "; mesh " + ofMesh.name +
                            (hasFrame ? "; offset with its frame)" : "; offset of the bone)"),
                        "figure.x", skinnedX(outer, ofMesh, hasFrame));
        compare("PCB" + name + ')', "figure.pcb", pcbFile(sample_models::chunksPcb(outer.rows)));
        compare("3DS" + name + ')', "figure.3ds", turned3ds(outer));
    }
    for (const float turn : {0.4f, 0.785f}) // half of the angle
        compare(formatted("3D (turned by %g)", 2 * turn), "figure.3d", turnedVek3d(turn));
}

void compareFilesOfOthers(Findings& findings) {
    using namespace sample_models;
    const std::pair<const char*, Bytes> files[] = {{"lifted.3d", liftedTriangle()},
                                                   {"chunks.3d", vek3dFile(chunksVek3d())},
                                                   {"nodes.pcb", pcbFile(chunksPcb())},
                                                   {"box.3ds", file3ds()},
                                                   {"gable.x", fileX()},
                                                   {"figure.x", figureX()},
                                                   {"figure.md2", fileMd2()},
                                                   {"figure.md3", fileMd3()}};
    for (const auto& [name, bytes] : files) {
        if (!writeFile(name, bytes)) return;
        compareImport(findings, name, name);
    }
    compareFigures(findings);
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
