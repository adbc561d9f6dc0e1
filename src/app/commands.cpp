#include "app/commands.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <stdexcept>
#include <string>
#include <vector>

#include "app/animation_commands.h"
#include "app/ants.h"
#include "app/asking_mesh_commands.h"
#include "app/dialogs/animation_dialogs.h"
#include "app/dialogs/attributes_dialog.h"
#include "app/dialogs/bank_dialogs.h"
#include "app/dialogs/colour_dialogs.h"
#include "app/dialogs/importer_dialogs.h"
#include "app/dialogs/journal_dialog.h"
#include "app/dialogs/lightmaps_dialog.h"
#include "app/dialogs/mesh_script_dialog.h"
#include "app/dialogs/morph_to_bones_dialog.h"
#include "app/dialogs/name_dialogs.h"
#include "app/dialogs/poke_dialog.h"
#include "app/dialogs/reflection_dialog.h"
#include "app/dialogs/scaling_dialogs.h"
#include "app/dialogs/script_dialogs.h"
#include "app/dialogs/texture_load_dialog.h"
#include "app/dialogs/vegetal_dialog.h"
#include "app/export_commands.h"
#include "app/file_commands.h"
#include "app/help_commands.h"
#include "app/lighting_commands.h"
#include "app/new_scene.h"
#include "app/recent_files.h"
#include "app/script_editor.h"
#include "app/texture_commands.h"
#include "app/view_commands.h"
#include "core/short_list.h"
#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "dialogs/shown_dialogs.h"
#include "editing/bank_commands.h"
#include "editing/boolean_commands.h"
#include "editing/conversion_commands.h"
#include "editing/create_primitives.h"
#include "editing/day_light_commands.h"
#include "editing/delete_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/fuse_commands.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/mapping_commands.h"
#include "editing/mesh_commands.h"
#include "editing/mode_commands.h"
#include "editing/object_kind_commands.h"
#include "editing/pack_preprocessing.h"
#include "editing/picture_commands.h"
#include "editing/pivot_commands.h"
#include "editing/property_text_commands.h"
#include "editing/replay.h"
#include "editing/selection_commands.h"
#include "editing/skeleton_commands.h"
#include "editing/stored_positions.h"
#include "editing/surface_commands.h"
#include "editing/tools/deformation.h"
#include "editing/tools/free_rotation.h"
#include "editing/tools/lasso.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editing/vegetal_commands.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/paint_history.h"
#include "editor/tool_state.h"
#include "modelling/texture_mapping.h"
#include "platform/window.h"
#include "player/bake.h"
#include "player/player.h"
#include "scene/scene.h"

namespace korvane {
namespace {

using Id = CommandId;

enum { axisX, axisY, axisZ };

constexpr auto objectTooSmall = "The object is too small for this step.";
constexpr auto noPosition = "No position is stored there.";
constexpr auto noSkeleton = "The object has no skeleton.";
constexpr auto selectFaces = "First select faces: press \"Select and edit faces.\" and click them.";
constexpr auto selectVertices =
    "First select vertices: in \"Select and edit vertices.\", hold Space and drag over them.";

// The physics holds the objects by their addresses.
bool refuseDuringPlay() {
    if (editor.animationPlayState) showAnimationBusyMessage();
    return editor.animationPlayState;
}

// One step of the toolbar.
Result<void> step(Transform transform, int axis, int direction) {
    return stepSelection(
        {transform, axis, direction, editor.keyStates[VK_SPACE], editor.keyStates[VK_SHIFT]});
}

Result<void> askBeforeBoolean(Result<void> (*combine)()) {
    if (isBooleanHeavy() && !askHeavyProcessing()) return notDone();
    return combine();
}

std::string editedThings() {
    return editor.vegetalEditMode   ? "plants"
           : editor.addedObjectMode ? "added objects"
                                    : "world objects";
}

// Some steps change nothing that is in view, and others lead back to where they were done.
Result<void> undoAndTell() {
    const std::vector<std::string> steps = actionLabels();
    const std::string thingsBefore = editedThings();
    const int keyBefore = theScene.animation.currentKey;
    if (const auto done = undoLastCommand(); !done) return done;

    std::string message = "UNDO: " + steps[0];
    if (editedThings() != thingsBefore) message += "\nThis edits " + editedThings() + " again.";
    if (const int key = theScene.animation.currentKey; key != keyBefore)
        message += "\nThis is key " + std::to_string(key) + " again.";
    if (steps.size() == 1) message += "\nThere is no older step.";
    showViewMessage(message);
    return {};
}

// The dabs of the spray come first, as the action list shows.
Result<void> undo() {
    if (editor.texturePaintingMode && paintStepCount(currentPaintTarget()) > 0) {
        undoPaintSteps(currentPaintTarget(), 1);
        return {};
    }
    const Result<void> done = undoAndTell();
    // The texture that was being painted may be gone.
    if (done && editor.texturePaintingMode) leavePaintingMode();
    return done;
}

// The last object takes the number of one that goes, and scripts name them by their numbers.
Result<void> deleteAndTell() {
    const ObjectList& list = editedObjects();
    std::vector<const SceneObject*> before;
    for (const auto& object : list) before.push_back(object.get());
    const bool hadFaces = editor.faceSelectionMode && currentObject() &&
                          std::ranges::any_of(currentObject()->faces, &Face::group);
    Result<void> done = deleteSelection();
    if (hadFaces) remark("This took the whole object. \"Delete Faces\" takes the selected faces.");
    if (const SceneObject* current = currentObject(); current && !editor.lightEditMode)
        remark("Now current: " + describe(*current) + '.');
    std::vector<std::string> numbers;
    for (size_t i = 0; i < list.size(); ++i) {
        if (list[i].get() == before[i]) continue;
        const auto former = std::ranges::find(before, list[i].get()) - before.begin();
        numbers.push_back((numbers.empty() ? "Object " : "") + std::to_string(former) +
                          (numbers.empty() ? " is now number " : " is ") + std::to_string(i));
    }
    if (numbers.empty()) return done;
    remark(shortList(numbers) + '.');
    if (&list == &theScene.addedObjects && std::ranges::any_of(list, [](const auto& object) {
            return containsSubstring(object->text, "DLINK");
        }))
        remark("The links in property texts keep the old numbers.");
    return done;
}

const Command commands[] = {
    // Files
    {.id = Id::newScene, .caption = "New...", .run = beginNewScene},
    {.id = Id::loadScene, .caption = "Load", .run = chooseAndLoadScene},
    {.id = Id::saveScene, .caption = "Save", .run = chooseAndSaveScene},
    {.id = Id::recentFile1, .caption = "File1", .run = {openRecentFile, 0}},
    {.id = Id::recentFile2, .caption = "File2", .run = {openRecentFile, 1}},
    {.id = Id::recentFile3, .caption = "File3", .run = {openRecentFile, 2}},
    {.id = Id::recentFile4, .caption = "File4", .run = {openRecentFile, 3}},
    {.id = Id::recentFile5, .caption = "File5", .run = {openRecentFile, 4}},
    {.id = Id::recentFile6, .caption = "File6", .run = {openRecentFile, 5}},
    {.id = Id::editComment, .caption = "Comment", .run = editSceneComment},
    {.id = Id::exit, .caption = "Exit", .run = askToQuit},

    // Import and export of models
    {.id = Id::importModel,
     .caption = "Importer",
     .action = "importer",
     .run = showMeshImporterDialog},
    {.id = Id::export3d, .caption = ".3D Export", .run = {runExportCommand, Id::export3d}},
    {.id = Id::export3ds, .caption = ".3DS Export", .run = {runExportCommand, Id::export3ds}},
    {.id = Id::exportAsc, .caption = ".ASC Export", .run = {runExportCommand, Id::exportAsc}},
    {.id = Id::exportPcb, .caption = ".PCB Export", .run = {runExportCommand, Id::exportPcb}},
    {.id = Id::exportX, .caption = ".X Export", .run = {runExportCommand, Id::exportX}},

    // Export of scenes
    {.id = Id::exportErl, .caption = ".ERL Export", .run = {runExportCommand, Id::exportErl}},
    {.id = Id::exportTri, .caption = ".TRI Export", .run = {runExportCommand, Id::exportTri}},
    {.id = Id::exportSwf, .caption = ".SWF Export", .run = {runExportCommand, Id::exportSwf}},
    {.id = Id::exportMap, .caption = ".MAP Export", .run = {runExportCommand, Id::exportMap}},
    {.id = Id::packPreprocessing,
     .caption = "PACK pre-processing",
     .needsRest = true,
     .run = snapSceneForPacking},

    // Pictures and movies
    {.id = Id::pictureRayCast,
     .caption = ".PNG RayCast",
     .run = {runExportCommand, Id::pictureRayCast}},
    {.id = Id::pictureDepth,
     .caption = ".PNG Zbuffer",
     .run = {runExportCommand, Id::pictureDepth}},
    {.id = Id::pictureNormals,
     .caption = ".PNG Normals",
     .run = {runExportCommand, Id::pictureNormals}},
    {.id = Id::pictureMapping,
     .caption = ".PNG Mapping",
     .run = {runExportCommand, Id::pictureMapping}},
    {.id = Id::pictureColours,
     .caption = ".PNG Colors",
     .run = {runExportCommand, Id::pictureColours}},
    {.id = Id::pictureStereoGreen,
     .caption = ".PNG 3D Bicolored (green)",
     .run = {runExportCommand, Id::pictureStereoGreen}},
    {.id = Id::pictureStereoBlue,
     .caption = ".PNG 3D Bicolored (blue)",
     .run = {runExportCommand, Id::pictureStereoBlue}},
    {.id = Id::movieRayCast,
     .caption = ".MOVIE RayCast",
     .run = {runExportCommand, Id::movieRayCast}},
    {.id = Id::movieRendering,
     .caption = ".MOVIE Rendering",
     .run = {runExportCommand, Id::movieRendering}},

    // Undo, delete and the journal
    {.id = Id::undo, .caption = "Undo", .key = {'Z', VK_CONTROL}, .action = "undo", .run = undo},
    {.id = Id::deleteSelection,
     .caption = "Delete",
     .key = {VK_DELETE},
     .doneText = "DELETE",
     .action = "delete",
     .run = deleteAndTell},
    {.id = Id::editJournal, .caption = "Edit", .run = showJournalDialog},
    {.id = Id::replayJournal, .caption = "Replay", .action = "replay", .run = replayJournal},

    // Creation
    {.id = Id::generatedParameters,
     .caption = "Generate",
     .run = [] { showGeneratedParametersDialog(); }},
    {.id = Id::createCube,
     .caption = "Cube",
     .action = "add cube",
     .run = {handlePrimitiveCreationCommand, Id::createCube}},
    {.id = Id::createCylinder,
     .caption = "Cylindre",
     .action = "add cylindre",
     .run = {handlePrimitiveCreationCommand, Id::createCylinder}},
    {.id = Id::createTunnel,
     .caption = "Tunnel",
     .action = "add tunnel",
     .run = {handlePrimitiveCreationCommand, Id::createTunnel}},
    {.id = Id::createStairs,
     .caption = "Stairs",
     .action = "add stairs",
     .run = {handlePrimitiveCreationCommand, Id::createStairs}},
    {.id = Id::createTurningStairs,
     .caption = "Turning stairs",
     .action = "add turning stairs",
     .run = {handlePrimitiveCreationCommand, Id::createTurningStairs}},
    {.id = Id::createSphere,
     .caption = "Sphere",
     .action = "add sphere",
     .run = {handlePrimitiveCreationCommand, Id::createSphere}},
    {.id = Id::createTriangleSphere,
     .caption = "Sphere Triangle",
     .action = "add sphere (triangle form)",
     .run = {handlePrimitiveCreationCommand, Id::createTriangleSphere}},
    {.id = Id::createCone,
     .caption = "Cone",
     .action = "cone",
     .run = {handlePrimitiveCreationCommand, Id::createCone}},
    {.id = Id::createTorus,
     .caption = "Tore",
     .action = "add tore",
     .run = {handlePrimitiveCreationCommand, Id::createTorus}},
    {.id = Id::createPrism,
     .caption = "Prism",
     .action = "add prism",
     .run = {handlePrimitiveCreationCommand, Id::createPrism}},
    {.id = Id::createGrid,
     .caption = "Grid",
     .action = "add grid",
     .run = {handlePrimitiveCreationCommand, Id::createGrid}},
    {.id = Id::createArc,
     .caption = "Arc",
     .action = "add arc",
     .run = {handlePrimitiveCreationCommand, Id::createArc}},
    {.id = Id::createHalfPipe,
     .caption = "Half-pipe",
     .action = "add half pipe",
     .run = {handlePrimitiveCreationCommand, Id::createHalfPipe}},
    {.id = Id::createFromBank1,
     .caption = "Object 1",
     .action = "add bank1 object",
     .run = {handlePrimitiveCreationCommand, Id::createFromBank1}},
    {.id = Id::createFromBank2,
     .caption = "Object 2",
     .action = "add bank2 object",
     .run = {handlePrimitiveCreationCommand, Id::createFromBank2}},
    {.id = Id::createFromBank3,
     .caption = "Object 3",
     .action = "add bank3 object",
     .run = {handlePrimitiveCreationCommand, Id::createFromBank3}},
    {.id = Id::createFromBank4,
     .caption = "Object 4",
     .action = "add bank4 object",
     .run = {handlePrimitiveCreationCommand, Id::createFromBank4}},
    {.id = Id::createTag,
     .caption = "Tag",
     .doneText = "CREATE TAG OBJECT",
     .action = "create added",
     .run = createTagObject},

    // Metaballs and drawn shapes
    {.id = Id::createMetaball,
     .caption = "Metaball",
     .action = "add positive metaball",
     .run = {handlePrimitiveCreationCommand, Id::createMetaball}},
    {.id = Id::createSubMetaball,
     .caption = "Sub Metaball",
     .action = "add negative metaball",
     .run = {handlePrimitiveCreationCommand, Id::createSubMetaball}},
    {.id = Id::compileMetaballs,
     .caption = "Transform to object",
     .action = "transform to object",
     .run = askAndCompileMetaballs},
    {.id = Id::artistMesh, .caption = "Artist Mesh", .run = armLasso},
    {.id = Id::artistMeshConfig, .caption = "Config", .run = showArtistMeshScriptsDialog},

    // The steps of the toolbar
    {.id = Id::movePositiveX,
     .caption = "Positive translation / X.",
     .doneText = "TRANSLATION /X",
     .action = "translation x positive",
     .run = {step, Transform::move, axisX, 1}},
    {.id = Id::moveNegativeX,
     .caption = "Negative translation / X.",
     .doneText = "TRANSLATION /X",
     .action = "translation x negative",
     .run = {step, Transform::move, axisX, -1}},
    {.id = Id::movePositiveY,
     .caption = "Positive translation / Y.",
     .doneText = "TRANSLATION /Y",
     .action = "translation y positive",
     .run = {step, Transform::move, axisY, 1}},
    {.id = Id::moveNegativeY,
     .caption = "Negative translation / Y.",
     .doneText = "TRANSLATION /Y",
     .action = "translation y negative",
     .run = {step, Transform::move, axisY, -1}},
    {.id = Id::movePositiveZ,
     .caption = "Positive translation / Z.",
     .doneText = "TRANSLATION /Z",
     .action = "translation z positive",
     .run = {step, Transform::move, axisZ, 1}},
    {.id = Id::moveNegativeZ,
     .caption = "Negative translation / Z.",
     .doneText = "TRANSLATION /Z",
     .action = "translation z negative",
     .run = {step, Transform::move, axisZ, -1}},
    {.id = Id::turnClockwiseX,
     .caption = "Rotation CW / X.",
     .doneText = "ROTATION /X",
     .action = "rotation x positive",
     .run = {step, Transform::turn, axisX, 1}},
    {.id = Id::turnCounterClockwiseX,
     .caption = "Rotation CCW / X.",
     .doneText = "ROTATION /X",
     .action = "rotation x negative",
     .run = {step, Transform::turn, axisX, -1}},
    {.id = Id::turnClockwiseY,
     .caption = "Rotation CW / Y.",
     .doneText = "ROTATION /Y",
     .action = "rotation y positive",
     .run = {step, Transform::turn, axisY, 1}},
    {.id = Id::turnCounterClockwiseY,
     .caption = "Rotation CCW / Y.",
     .doneText = "ROTATION /Y",
     .action = "rotation y negative",
     .run = {step, Transform::turn, axisY, -1}},
    {.id = Id::turnClockwiseZ,
     .caption = "Rotation CW / Z.",
     .doneText = "ROTATION /Z",
     .action = "rotation z positive",
     .run = {step, Transform::turn, axisZ, 1}},
    {.id = Id::turnCounterClockwiseZ,
     .caption = "Rotation CCW / Z.",
     .doneText = "ROTATION /Z",
     .action = "rotation z negative",
     .run = {step, Transform::turn, axisZ, -1}},
    {.id = Id::growX,
     .caption = "Scale object / X.",
     .doneText = "SCALE /X",
     .action = "scale x >1",
     .run = {step, Transform::size, axisX, 1}},
    {.id = Id::shrinkX,
     .caption = "Scale object / X.",
     .doneText = "SCALE /X",
     .notDoneText = objectTooSmall,
     .action = "scale x <1",
     .run = {step, Transform::size, axisX, -1}},
    {.id = Id::growY,
     .caption = "Scale object / Y.",
     .doneText = "SCALE /Y",
     .action = "scale y >1",
     .run = {step, Transform::size, axisY, 1}},
    {.id = Id::shrinkY,
     .caption = "Scale object / Y.",
     .doneText = "SCALE /Y",
     .notDoneText = objectTooSmall,
     .action = "scale y <1",
     .run = {step, Transform::size, axisY, -1}},
    {.id = Id::growZ,
     .caption = "Scale object / Z.",
     .doneText = "SCALE /Z",
     .action = "scale z >1",
     .run = {step, Transform::size, axisZ, 1}},
    {.id = Id::shrinkZ,
     .caption = "Scale object / Z.",
     .doneText = "SCALE /Z",
     .notDoneText = objectTooSmall,
     .action = "scale z <1",
     .run = {step, Transform::size, axisZ, -1}},

    // Transforms
    {.id = Id::rotate90X,
     .caption = "Rotation 90\xB0 /x",
     .action = "rotation 90\xB0 x",
     .run = {rotateSelection, axisX, 90}},
    {.id = Id::rotate90Y,
     .caption = "Rotation 90\xB0 /y",
     .action = "rotation 90\xB0 y",
     .run = {rotateSelection, axisY, 90}},
    {.id = Id::rotate90Z,
     .caption = "Rotation 90\xB0 /z",
     .action = "rotation 90\xB0 z",
     .run = {rotateSelection, axisZ, 90}},
    {.id = Id::rotate45X,
     .caption = "Rotation 45\xB0 /x",
     .action = "rotation 45\xB0 x",
     .run = {rotateSelection, axisX, 45}},
    {.id = Id::rotate45Y,
     .caption = "Rotation 45\xB0 /y",
     .action = "rotation 45\xB0 y",
     .run = {rotateSelection, axisY, 45}},
    {.id = Id::rotate45Z,
     .caption = "Rotation 45\xB0 /z",
     .action = "rotation 45\xB0 z",
     .run = {rotateSelection, axisZ, 45}},
    {.id = Id::rotateMinus90X,
     .caption = "Rotation -90\xB0 /x",
     .action = "rotation -90\xB0 /x",
     .run = {rotateSelection, axisX, -90}},
    {.id = Id::rotateMinus90Y,
     .caption = "Rotation -90\xB0 /y",
     .action = "rotation -90\xB0 /y",
     .run = {rotateSelection, axisY, -90}},
    {.id = Id::rotateMinus90Z,
     .caption = "Rotation -90\xB0 /z",
     .action = "rotation -90\xB0 /z",
     .run = {rotateSelection, axisZ, -90}},
    {.id = Id::rotateMinus45X,
     .caption = "Rotation -45\xB0 /x",
     .action = "rotation -45\xB0 /x",
     .run = {rotateSelection, axisX, -45}},
    {.id = Id::rotateMinus45Y,
     .caption = "Rotation -45\xB0 /y",
     .action = "rotation -45\xB0 /y",
     .run = {rotateSelection, axisY, -45}},
    {.id = Id::rotateMinus45Z,
     .caption = "Rotation -45\xB0 /z",
     .action = "rotation -45\xB0 /z",
     .run = {rotateSelection, axisZ, -45}},
    {.id = Id::freeRotation,
     .caption = "Free",
     .action = "free rotation",
     .run = startFreeRotation},
    {.id = Id::resetRotation,
     .caption = "Reset",
     .action = "reset rotation",
     .run = resetCurrentRotation},
    {.id = Id::scaleDouble,
     .caption = "Scale x2",
     .action = "scale-mul by 2",
     .macroWord = "SCALE MUL 2.0",
     .run = {scaleSelection, 2}},
    {.id = Id::scaleHalf,
     .caption = "Scale /2",
     .action = "scale-div by 2",
     .macroWord = "SCALE MUL 0.5",
     .run = {scaleSelection, 0.5f}},
    {.id = Id::scaleThreeQuarters,
     .caption = "Scale 3/4",
     .action = "scale-div by 3/4",
     .macroWord = "SCALE MUL 0.75",
     .run = {scaleSelection, 0.75f}},
    {.id = Id::scaleHundredfold,
     .caption = "Scale x100",
     .action = "scale-mul by 100",
     .macroWord = "SCALE MUL 100.0",
     .run = {scaleSelection, 100}},
    {.id = Id::scaleHundredth,
     .caption = "Scale /100",
     .action = "scale-div by 100",
     .macroWord = "SCALE MUL 0.01",
     .run = {scaleSelection, 0.01f}},
    {.id = Id::radialScale,
     .caption = "Radial Scale",
     .action = "radial scale",
     .run = applyRadialScale},
    {.id = Id::alignMinimumX,
     .caption = "Axe X",
     .doneText = "ALIGN /X",
     .action = "align x",
     .run = {alignSecondObject, axisX, AlignedEnd::minimum}},
    {.id = Id::alignMinimumY,
     .caption = "Axe Y",
     .doneText = "ALIGN /Y",
     .action = "align y",
     .run = {alignSecondObject, axisY, AlignedEnd::minimum}},
    {.id = Id::alignMinimumZ,
     .caption = "Axe Z",
     .doneText = "ALIGN /Z",
     .action = "align z",
     .run = {alignSecondObject, axisZ, AlignedEnd::minimum}},
    {.id = Id::alignMaximumX,
     .caption = "Axe - X",
     .doneText = "ALIGN /X",
     .action = "align x",
     .run = {alignSecondObject, axisX, AlignedEnd::maximum}},
    {.id = Id::alignMaximumY,
     .caption = "Axe - Y",
     .doneText = "ALIGN /Y",
     .action = "align y",
     .run = {alignSecondObject, axisY, AlignedEnd::maximum}},
    {.id = Id::alignMaximumZ,
     .caption = "Axe - Z",
     .doneText = "ALIGN /Z",
     .action = "align z",
     .run = {alignSecondObject, axisZ, AlignedEnd::maximum}},
    {.id = Id::flipX, .caption = "Flip /x", .action = "flip /x", .run = {flipCurrentObject, axisX}},
    {.id = Id::flipY, .caption = "Flip /y", .action = "flip /y", .run = {flipCurrentObject, axisY}},
    {.id = Id::flipZ, .caption = "Flip /z", .action = "flip /z", .run = {flipCurrentObject, axisZ}},

    // Stored positions
    {.id = Id::storePosition1,
     .caption = "Store position 1",
     .action = "store position 1",
     .macroWord = "SET POS1",
     .run = {storePosition, 0}},
    {.id = Id::storePosition2,
     .caption = "Store position 2",
     .action = "store position 2",
     .macroWord = "SET POS2",
     .run = {storePosition, 1}},
    {.id = Id::storePosition3,
     .caption = "Store position 3",
     .action = "store position 3",
     .macroWord = "SET POS3",
     .run = {storePosition, 2}},
    {.id = Id::storePosition4,
     .caption = "Store position 4",
     .action = "store position 4",
     .macroWord = "SET POS4",
     .run = {storePosition, 3}},
    {.id = Id::readPosition1,
     .caption = "Read position 1",
     .notDoneText = noPosition,
     .action = "read position 1",
     .macroWord = "GET POS1",
     .run = {readPosition, 0}},
    {.id = Id::readPosition2,
     .caption = "Read position 2",
     .notDoneText = noPosition,
     .action = "read position 2",
     .macroWord = "GET POS2",
     .run = {readPosition, 1}},
    {.id = Id::readPosition3,
     .caption = "Read position 3",
     .notDoneText = noPosition,
     .action = "read position 3",
     .macroWord = "GET POS3",
     .run = {readPosition, 2}},
    {.id = Id::readPosition4,
     .caption = "Read position 4",
     .notDoneText = noPosition,
     .action = "read position 4",
     .macroWord = "GET POS4",
     .run = {readPosition, 3}},

    // Pivots
    {.id = Id::center,
     .caption = "Center",
     .key = {'1', VK_CONTROL},
     .doneText = "CENTER",
     .action = "center",
     .macroWord = "CENTER",
     .run = centerPivot},
    {.id = Id::bound,
     .caption = "Bound",
     .key = {'2', VK_CONTROL},
     .doneText = "BOUND CENTER",
     .action = "bound center",
     .macroWord = "BOUNDING CENTER",
     .run = boundPivot},
    {.id = Id::apply,
     .caption = "Apply",
     .key = {'7', VK_CONTROL},
     .doneText = "APPLY",
     .action = "apply transformation",
     .macroWord = "APPLY",
     .run = applyTransformation},
    {.id = Id::close,
     .caption = "Close",
     .takes = selectVertices,
     .action = "close",
     .run = closeToSecondObject},

    // Meshes
    {.id = Id::optimize,
     .caption = "Optimize",
     .key = {'6', VK_CONTROL},
     .doneText = "OPTIMIZE",
     .takes = selectVertices,
     .action = "topology optimize",
     .macroWord = "OPTIMIZE",
     .run = optimizeMesh},
    {.id = Id::rebuild,
     .caption = "Rebuild",
     .doneText = "RE-BUILD",
     .action = "topology mesh with mapping",
     .macroWord = "REMESH",
     .run = rebuildMesh},
    {.id = Id::reduce,
     .caption = "Reduce (buggy stuff)",
     .doneText = "REDUCE",
     .action = "reduce faces of mesh",
     .macroWord = "REDUCE",
     .run = reduceMesh},
    {.id = Id::tesselate,
     .caption = "Tesselate",
     .doneText = "TESSELATE",
     .action = "tesselate",
     .macroWord = "TESSELATE",
     .run = tesselateMeshes},
    {.id = Id::tesselateRound,
     .caption = "Tesselate Round",
     .doneText = "TESSELATE ROUND",
     .action = "tesselate round",
     .run = askAndTesselateRound},
    {.id = Id::bevel,
     .caption = "Bevel",
     .doneText = "BEVEL",
     .action = "bevel",
     .macroWord = "BEVEL",
     .run = bevelMeshes},
    {.id = Id::flatten,
     .caption = "Flatten",
     .doneText = "FLATTEN",
     .action = "flatten",
     .macroWord = "FLATTEN",
     .run = askAndFlatten},
    {.id = Id::linear,
     .caption = "Linear",
     .doneText = "LINEAR",
     .action = "linearize",
     .macroWord = "LINEAR",
     .run = weldLinear},
    {.id = Id::linearMesh,
     .caption = "Linear Mesh",
     .doneText = "LINEAR MESH",
     .action = "linear mesh",
     .macroWord = "LINEARMESH",
     .run = weldLinearMesh},
    {.id = Id::linearApprox,
     .caption = "Linear Approx",
     .doneText = "LINEAR APPROX",
     .action = "linear approx",
     .macroWord = "LINEARAPPROX",
     .run = weldLinearApprox},
    {.id = Id::smoothNormals,
     .caption = "Smooth Normals",
     .doneText = "SMOOTH NORMALS",
     .action = "smooth normals",
     .macroWord = "SMOOTHNORMALS",
     .run = smoothNormals},
    {.id = Id::invertNormals,
     .caption = "Invert Normals",
     .key = {'5', VK_CONTROL},
     .doneText = "INVERT ORIENTATION",
     .action = "invert normals",
     .macroWord = "INVNORMALS",
     .run = invertNormals},
    {.id = Id::eliminateDegenerateFaces,
     .caption = "(DEF) Degenerated Face Elimination",
     .doneText = "D.E.F.",
     .action = "(def) degenerated face elimination",
     .macroWord = "DEGEN",
     .run = eliminateDegenerateWorldFaces},
    {.id = Id::purify,
     .caption = "(OEF) Object Epuration Function",
     .doneText = "O.E.F.",
     .action = "(oef) object epuration function",
     .run = {purifyMeshes, 7}},
    {.id = Id::purifyLarge,
     .caption = "(OEF) \"Large\"",
     .doneText = "O.E.F.",
     .action = "(oef) \"large\"",
     .run = {purifyMeshes, 15}},
    {.id = Id::purifyExtraLarge,
     .caption = "(OEF) \"Extra Large\"",
     .doneText = "O.E.F.",
     .action = "(oef) \"extra large\"",
     .run = {purifyMeshes, 50}},

    // Faces and vertices
    {.id = Id::detach,
     .caption = "Detach",
     .key = {'4', VK_CONTROL},
     .doneText = "DETACH",
     .takes = selectFaces,
     .action = "detach faces",
     .macroWord = "DETACH",
     .run = askAndDetachFaces},
    {.id = Id::extrudeFaces,
     .caption = "Extrude Faces",
     .key = {'E'},
     .takes = selectFaces,
     .action = "extrude faces",
     .macroWord = "EXTRUSION",
     .run = extrudeFaces},
    {.id = Id::deleteFaces,
     .caption = "Delete Faces",
     .doneText = "DELETE FACE(S)",
     .takes = selectFaces,
     .action = "delete faces",
     .macroWord = "FACES DEL",
     .run = deleteFaces},
    {.id = Id::splitEdges,
     .caption = "Split Edges",
     .takes = selectVertices,
     .action = "split edges",
     .macroWord = "VERTICES SPLIT",
     .run = splitEdges},
    {.id = Id::duplicateVertices,
     .caption = "Duplicate",
     .takes = selectVertices,
     .action = "duplicate vertices",
     .macroWord = "VERTICES DUPLICATE",
     .run = duplicateVertices},
    {.id = Id::mergeVerticesToSingle,
     .caption = "Merge Vertices to Single",
     .takes = selectVertices,
     .action = "merge single",
     .macroWord = "VERTICES MERGE SINGLE",
     .run = mergeVerticesToSingle},
    {.id = Id::mergeCloserVertices,
     .caption = "Merge Closer Vertices",
     .action = "merge closer vertices",
     .run = askAndMergeCloserVertices},
    {.id = Id::setTransparency,
     .caption = "Set Transparency",
     .doneText = "SET TRANSPARENCY",
     .takes = selectFaces,
     .action = "set transparency",
     .run = setTransparency},
    {.id = Id::resetColours,
     .caption = "Reset Colours",
     .action = "reset colours",
     .run = resetColours},
    {.id = Id::resetAllColours,
     .caption = "Reset All Colours",
     .action = "reset all colours",
     .run = resetAllColours},
    {.id = Id::resetTags,
     .caption = "Reset Tag",
     .action = "reset tag",
     .macroWord = "TAGS RESET",
     .run = resetTags},
    {.id = Id::resetAllTags,
     .caption = "Reset All Tags",
     .doneText = "CLEAR TAGS",
     .action = "reset all tags",
     .run = resetAllTags},

    // Booleans and fusing
    {.id = Id::booleanAdd,
     .caption = "Add Boolean",
     .key = {'8', VK_CONTROL},
     .doneText = "ADD BOOLEAN",
     .action = "do boolean add",
     .macroWord = "BOOLEAN ADD",
     .run = {askBeforeBoolean, addBoolean}},
    {.id = Id::booleanSub,
     .caption = "Sub Boolean",
     .key = {'9', VK_CONTROL},
     .doneText = "SUB BOOLEAN",
     .action = "do boolean sub",
     .macroWord = "BOOLEAN SUB",
     .run = {askBeforeBoolean, subBoolean}},
    {.id = Id::booleanSplit,
     .caption = "Split/Cut Boolean",
     .doneText = "SPLIT/CUT BOOLEAN",
     .action = "split/cut boolean",
     .run = splitBoolean},
    {.id = Id::intersection, .caption = "Intersection"},
    {.id = Id::toggleBooleanGhosts, .caption = "Boolean Ghosts", .run = toggleBooleanGhosts},
    {.id = Id::toggleExactBooleans, .caption = "Exact Boolean", .run = toggleExactBooleans},
    {.id = Id::merge,
     .caption = "Merge",
     .key = {'0', VK_CONTROL},
     .doneText = "MERGE",
     .action = "merge",
     .macroWord = "MERGE",
     .run = mergeWithSecondObject},
    {.id = Id::addToSelected,
     .caption = "Add to selected",
     .action = "add to selected",
     .macroWord = "ADDTOSELECTED",
     .run = addToSelected},
    {.id = Id::fuseSelected,
     .caption = "Fuse Selected Objects",
     .action = "fuse selected objects",
     .run = fuseSelectedObjects},

    // Whole objects
    {.id = Id::duplicate,
     .caption = "Duplicate",
     .key = {'3', VK_CONTROL},
     .doneText = "DUPLICATE",
     .action = "duplicate",
     .macroWord = "DUPLICATE",
     .run = duplicateObjects},
    {.id = Id::convertToAdded,
     .caption = "Convert to added",
     .doneText = "CONVERT TO ADDED",
     .action = "convert to added",
     .macroWord = "CONVERT_TO_ADDED",
     .run = convertToAddedWithoutBones},
    {.id = Id::convertToWorld,
     .caption = "Convert to world",
     .doneText = "CONVERT TO WORLD",
     .action = "convert to world",
     .macroWord = "CONVERT_TO_WORLD",
     .run = convertToWorld},
    {.id = Id::attributes,
     .caption = "Attributes",
     .action = "attributes",
     .run = showAttributesDialog},
    {.id = Id::setNames,
     .caption = "Set Names",
     .action = "set names",
     .run = showObjectNamesDialog},
    {.id = Id::numberNames,
     .caption = "Number the Names",
     .action = "number the names",
     .run = numberObjectNames},
    {.id = Id::scaleScene,
     .caption = "Full Scene Scaling",
     .action = "full scene scaling",
     .run = showSceneScalingDialogs},
    {.id = Id::scaleSceneMapping,
     .caption = "Full Scene Scaling",
     .action = "full scene scaling",
     .run = showMappingScalingDialog},

    // Kinds of objects
    {.id = Id::setEmpty,
     .caption = "Set Empty",
     .doneText = "SET EMPTY",
     .action = "set empty",
     .run = {setWorldKind, kindInterior}},
    {.id = Id::setPlain,
     .caption = "Set Plain",
     .doneText = "SET PLAIN",
     .action = "set plain",
     .run = {setWorldKind, kindPlain}},
    {.id = Id::setExterior,
     .caption = "Set Exterior",
     .doneText = "SET EXTERIOR",
     .action = "set exterior",
     .run = {setWorldKind, kindExterior}},
    {.id = Id::setAllExterior,
     .caption = "Set All Exterior",
     .action = "set all exterior",
     .macroWord = "ALLEXTERIOR",
     .run = setAllExterior},
    {.id = Id::setAllDynamic,
     .caption = "Set all Added to Dynamic",
     .action = "set all added to dynamic",
     .run = {setAddedKinds, kindDynamic}},
    {.id = Id::setAllFixed,
     .caption = "Set all Added to Fixed",
     .action = "set all added to fixed",
     .run = {setAddedKinds, kindFixed}},
    {.id = Id::setAllUnbreakable,
     .caption = "Set all Added to Not Breaking",
     .action = "set all added to not breaking",
     .run = {setAddedKinds, kindUnbreakable}},
    {.id = Id::setAllBox,
     .caption = "Set all Added to Box",
     .action = "set all added to box",
     .run = {setAddedShapes, propBox}},
    {.id = Id::setAllMesh,
     .caption = "Set all Added to Mesh",
     .action = "set all added to mesh",
     .run = {setAddedShapes, propMesh}},

    // Reflections
    {.id = Id::setReflection,
     .caption = "Set reflection",
     .doneText = "SET REFLECTION",
     .action = "set reflection",
     .run = showFaceReflectionDialog},
    {.id = Id::setPlanesToReflection,
     .caption = "Set Plane Objects to Reflection",
     .action = "set plane objects to reflection",
     .run = showPlaneReflectionDialog},
    {.id = Id::resetReflectionPlanes,
     .caption = "Reset Reflexion Planes",
     .action = "reset reflexion planes",
     .run = resetReflectionPlanes},
    {.id = Id::resetReflectionFaces,
     .caption = "Reset Ref Face Tag of Object",
     .action = "reset ref face tag of object",
     .macroWord = "REFLECTION RESET",
     .run = resetReflectionFaces},

    // Property texts
    {.id = Id::staticPhysicLink,
     .caption = "Vertices Static Physic Link",
     .action = "vertices static physic link",
     .run = addStaticPhysicLink},
    {.id = Id::physicLink,
     .caption = "Vertices Physic Link",
     .action = "vertices physic link",
     .run = addPhysicLink},
    {.id = Id::deformable,
     .caption = "Deformable",
     .action = "deformable",
     .run = {addDeformableLine, false}},
    {.id = Id::deformableWind,
     .caption = "Deformable Wind",
     .action = "deformable wind",
     .run = {addDeformableLine, true}},
    {.id = Id::selectionContext,
     .caption = "Selection Context",
     .action = "selection context",
     .run = addSelectionContext},
    {.id = Id::setBlocking,
     .caption = "Set Blocking",
     .action = "set blocking",
     .run = setAddedBlocking},
    {.id = Id::resetAddedScripts,
     .caption = "Reset all Added scripts",
     .action = "reset all added scripts",
     .run = resetAddedScripts},

    // Selection
    {.id = Id::selectAllWorld, .caption = "All World", .run = selectAllWorld},
    {.id = Id::selectAllAdded, .caption = "All Added", .run = selectAllAdded},
    {.id = Id::invertSelection, .caption = "Invert Selection", .run = invertSelection},
    {.id = Id::selectWorldByName, .caption = "World by Name", .run = showWorldByNameDialog},
    {.id = Id::selectAddedByName, .caption = "Added by Name", .run = showAddedByNameDialog},
    {.id = Id::selectAddedByScript, .caption = "Added by Script", .run = showAddedByScriptDialog},

    // Edit modes
    {.id = Id::faceSelectionMode, .caption = "Select and edit faces.", .run = toggleFaceSelection},
    {.id = Id::vertexSelectionMode,
     .caption = "Select and edit vertices.",
     .run = toggleVertexSelection},
    {.id = Id::faceCreationMode,
     .caption = "Create faces from vertices.",
     .run = toggleFaceCreation},
    {.id = Id::multipleSelectionMode,
     .caption = "Multiple object selection (buggy stuff actually).",
     .run = toggleMultipleSelection},
    {.id = Id::addedObjectMode,
     .caption = "Additionnal object edition mode.",
     .run = toggleAddedObjectMode},
    {.id = Id::lightSetMode, .caption = "Add a light at mouse cursor.", .run = toggleLightPosing},
    {.id = Id::lightEditMode,
     .caption = "Edit, select lights (SPACE open parameter window).",
     .run = {toggleMode, EditMode::lights}},
    {.id = Id::vegetalEditMode,
     .caption = "Trees and plants edition.",
     .run = toggleVegetalEditing},
    {.id = Id::poseVegetalMode,
     .caption = "Trees and plants click-mouse addition.",
     .run = toggleVegetalPosing},
    {.id = Id::poseAddedMode, .caption = "Added click-mouse addition.", .run = toggleAddedPosing},
    {.id = Id::paintingMode,
     .caption = "Painting and spray on objects.",
     .run = askAndTogglePainting},
    {.id = Id::mappingMode, .caption = "Mapping coordinates edition.", .run = toggleMappingView},
    {.id = Id::bonesEditMode, .caption = "Bones Edit", .run = toggleBonesEditing},
    {.id = Id::curveX,
     .caption = "Curve object / X.",
     .action = "curve x",
     .run = {toggleDeformation, Deformation::curve, axisX}},
    {.id = Id::curveY,
     .caption = "Curve object / Y.",
     .action = "curve y",
     .run = {toggleDeformation, Deformation::curve, axisY}},
    {.id = Id::curveZ,
     .caption = "Curve object / Z.",
     .action = "curve z",
     .run = {toggleDeformation, Deformation::curve, axisZ}},
    {.id = Id::stretchX,
     .caption = "Stretch object / X.",
     .action = "stretch x",
     .run = {toggleDeformation, Deformation::stretch, axisX}},
    {.id = Id::stretchY,
     .caption = "Stretch object / Y.",
     .action = "stretch y",
     .run = {toggleDeformation, Deformation::stretch, axisY}},
    {.id = Id::stretchZ,
     .caption = "Stretch object / Z.",
     .action = "stretch z",
     .run = {toggleDeformation, Deformation::stretch, axisZ}},

    // The bank
    {.id = Id::loadBank1,
     .caption = "Load Object 1",
     .doneText = "LOAD OBJECT 1",
     .run = {showBankImporterDialog, 0}},
    {.id = Id::loadBank2,
     .caption = "Load Object 2",
     .doneText = "LOAD OBJECT 2",
     .run = {showBankImporterDialog, 1}},
    {.id = Id::loadBank3,
     .caption = "Load Object 3",
     .doneText = "LOAD OBJECT 3",
     .run = {showBankImporterDialog, 2}},
    {.id = Id::loadBank4,
     .caption = "Load Object 4",
     .doneText = "LOAD OBJECT 4",
     .run = {showBankImporterDialog, 3}},
    {.id = Id::getBank1,
     .caption = "Get Object 1",
     .doneText = "GET OBJECT 1",
     .run = {getBankObject, 0}},
    {.id = Id::getBank2,
     .caption = "Get Object 2",
     .doneText = "GET OBJECT 2",
     .run = {getBankObject, 1}},
    {.id = Id::getBank3,
     .caption = "Get Object 3",
     .doneText = "GET OBJECT 3",
     .run = {getBankObject, 2}},
    {.id = Id::getBank4,
     .caption = "Get Object 4",
     .doneText = "GET OBJECT 4",
     .run = {getBankObject, 3}},
    {.id = Id::replaceByBank1,
     .caption = "Replace Bank 1",
     .doneText = "REPLACE WITH BANK 1",
     .action = "replace with bank1",
     .run = {replaceByBankObjectAsSeen, 0}},
    {.id = Id::replaceByBank2,
     .caption = "Replace Bank 2",
     .doneText = "REPLACE WITH BANK 2",
     .action = "replace with bank2",
     .run = {replaceByBankObjectAsSeen, 1}},
    {.id = Id::replaceByBank3,
     .caption = "Replace Bank 3",
     .doneText = "REPLACE WITH BANK 3",
     .action = "replace with bank3",
     .run = {replaceByBankObjectAsSeen, 2}},
    {.id = Id::replaceByBank4,
     .caption = "Replace Bank 4",
     .doneText = "REPLACE WITH BANK 4",
     .action = "replace with bank4",
     .run = {replaceByBankObjectAsSeen, 3}},
    {.id = Id::addBankDetails1,
     .caption = "Add Bank 1 details",
     .doneText = "PROCEDURAL MESH WITH BANK 1",
     .action = "procedural mesh with bank1",
     .run = {showBankDetailsDialog, 0}},
    {.id = Id::addBankDetails2,
     .caption = "Add Bank 2 details",
     .doneText = "PROCEDURAL MESH WITH BANK 2",
     .action = "procedural mesh with bank2",
     .run = {showBankDetailsDialog, 1}},
    {.id = Id::addBankDetails3,
     .caption = "Add Bank 3 details",
     .doneText = "PROCEDURAL MESH WITH BANK 3",
     .action = "procedural mesh with bank3",
     .run = {showBankDetailsDialog, 2}},
    {.id = Id::addBankDetails4,
     .caption = "Add Bank 4 details",
     .doneText = "PROCEDURAL MESH WITH BANK 4",
     .action = "procedural mesh with bank4",
     .run = {showBankDetailsDialog, 3}},
    {.id = Id::gridFromBank1,
     .caption = "Create Grid from Bank1",
     .action = "create grid from bank1",
     .run = {showBankGridDialog, 0}},
    {.id = Id::gridFromBank2,
     .caption = "Create Grid from Bank2",
     .action = "create grid from bank2",
     .run = {showBankGridDialog, 1}},
    {.id = Id::gridFromBank3,
     .caption = "Create Grid from Bank3",
     .action = "create grid from bank3",
     .run = {showBankGridDialog, 2}},
    {.id = Id::gridFromBank4,
     .caption = "Create Grid from Bank4",
     .action = "create grid from bank4",
     .run = {showBankGridDialog, 3}},
    {.id = Id::replaceByBankGrid,
     .caption = "Replace by Bounded Grid of Bank1",
     .action = "replace by bounded grid of bank1",
     .run = askAndReplaceByBankGrid},
    {.id = Id::getToReplicate,
     .caption = "Get this to Replicate",
     .doneText = "GET THIS TO REPLICATE",
     .run = getObjectToReplicate},

    // Plants
    {.id = Id::createVegetal,
     .caption = "Add",
     .action = "add vegetal",
     .macroWord = "ADD VEGETAL",
     .run = showVegetationGeneratorDialog},
    {.id = Id::getVegetalToPose,
     .caption = "Get Vegetal to Pose",
     .doneText = "GET VEGETAL TO POSE",
     .run = getVegetalToPose},
    {.id = Id::detachLeaves,
     .caption = "Detach leaves",
     .action = "detach leaves",
     .run = detachLeaves},

    // Mappers
    {.id = Id::mapAllAutomatically,
     .caption = "Automatic Mapper",
     .action = "automatic mapper",
     .macroWord = "MAPPER ALL",
     .run = autoMapAllWorldObjects},
    {.id = Id::mapAutomatically,
     .caption = "Automatic mapper",
     .action = "automatic mapper",
     .macroWord = "MAPPER THIS",
     .run = mapAutomatically},
    {.id = Id::mapPlanar,
     .caption = "Planar",
     .doneText = "APPLY MAPPING",
     .action = "planar",
     .run = {mapObjectsAsSeen, applyPicturesToWalls}},
    {.id = Id::mapPlanarBound,
     .caption = "Planar mapping bound",
     .doneText = "APPLY MAPPING",
     .action = "planar mapping bound",
     .run = {mapObjects, applyBoundedPlanarMapping}},
    {.id = Id::mapSpherical,
     .caption = "Spherical",
     .doneText = "APPLY MAPPING",
     .action = "spherical",
     .run = {mapObjectsAsSeen, applySphericalMapping}},
    {.id = Id::mapCylindrical,
     .caption = "Cylindrical",
     .doneText = "APPLY MAPPING",
     .action = "cylindrical",
     .run = {mapObjectsAsSeen, applyCylindricalMapping}},
    {.id = Id::mapCharacter,
     .caption = "Mapping personnage",
     .action = "mapping personnage",
     .run = {mapAndExportLayout, applyCharacterMapping}},
    {.id = Id::mapForPainting,
     .caption = "Mapping for painting",
     .action = "mapping for painting",
     .run = {mapAndExportLayout, applyPaintingMapping}},
    {.id = Id::projectMapping,
     .caption = "Projection",
     .doneText = "MAPPING PROJECTION",
     .takes = "It takes the mapping of the second object: click that one first, then this one.",
     .action = "projection",
     .run = projectMapping},

    // Textures
    {.id = Id::loadTexture, .caption = "Load texture", .run = showTextureLoadDialog},
    {.id = Id::loadBumpMap, .caption = "Load bumpmap", .run = showBumpLoadDialog},
    {.id = Id::textureModifier, .caption = "Texture modifier", .run = openTextureModifier},
    {.id = Id::setTexture, .caption = "Set Texture", .action = "set texture", .run = chooseTexture},
    {.id = Id::setWorldTexture,
     .caption = "Set Texture",
     .action = "set texture",
     .run = chooseWorldTexture},
    {.id = Id::setFacesTexture,
     .caption = "Set Texture to Faces",
     .action = "set texture to faces",
     .run = chooseFacesTexture},
    {.id = Id::setGroundTexture,
     .caption = "Set Texture Ground",
     .action = "set texture ground",
     .run = chooseGroundTexture},
    {.id = Id::pasteTexture,
     .caption = "Paste Texture",
     .doneText = "TEXTURE PROJECTION",
     .run = pasteTexture},
    {.id = Id::toggleDisplacementMapping,
     .caption = "Displacement Mapping",
     .run = toggleDisplacementMapping},

    // Colours and directions of light
    {.id = Id::lightParameters,
     .caption = "Parameters",
     .action = "light parameters",
     .run = showLightParametersDialog},
    {.id = Id::ambientColour, .caption = "Ambient", .run = showAmbientColourDialog},
    {.id = Id::dayLightColour, .caption = "Day Light", .run = showDayLightColourDialog},
    {.id = Id::lightColour, .caption = "Light Color", .run = showLightColourDialog},
    {.id = Id::setDayLightVector,
     .caption = "Set Day Light Vector",
     .doneText = "DAY LIGHT FROM HERE",
     .run = setDayLightFromCamera},
    {.id = Id::cameraFromDayLight, .caption = "Replace Camera Vector", .run = turnCameraToDayLight},
    {.id = Id::backupDayLightVector, .caption = "Backup Vector", .run = backupDayLightVector},
    {.id = Id::restoreDayLightVector, .caption = "Restore Vector", .run = restoreDayLightVector},

    // Lighting
    {.id = Id::toggleLighting,
     .caption = "Open lights and shadows window to enable rendering.",
     .run = toggleLighting},
    {.id = Id::relightObject,
     .caption = "When lighting and shadows are calculated, redo on single object.",
     .run = relightCurrentObject},
    {.id = Id::viewLightmaps, .caption = "View", .run = showLightmapsDialog},
    {.id = Id::antsSetup, .caption = "Setup", .run = setUpAnts},

    // Skeletons and morph frames
    {.id = Id::newBiped,
     .caption = "New Biped",
     .action = "new biped",
     .run = createSkeletonForSelectedObject},
    {.id = Id::newQuadruped,
     .caption = "New Quadriped",
     .action = "new quadriped",
     .run = createQuadrupedSkeletonForSelectedObject},
    {.id = Id::treeWeights,
     .caption = "Tree weights",
     .doneText = "TREE WEIGHTS: all vertices hang on the bones beside them",
     .notDoneText = noSkeleton,
     .action = "tree weights",
     .run = bindSkinToSkeleton},
    {.id = Id::pokeBone, .caption = "Poke", .action = "poke", .run = showPokeIndicesDialog},
    {.id = Id::deleteSkeleton,
     .caption = "Delete",
     .notDoneText = noSkeleton,
     .action = "delete",
     .run = deleteSkeleton},
    {.id = Id::compileMorphObject, .caption = "Compile to Morph Object", .run = compileMorphScene},
    {.id = Id::convertToBones,
     .caption = "Convert to bones",
     .action = "convert to bones",
     .run = showConvertMorphToBonesDialog},
    {.id = Id::getKeyMorph,
     .caption = "Get Key Morph",
     .notDoneText = "This object has no frames. An MD2 or MD3 figure keeps them when it is "
                    "imported without \"Added\".",
     .action = "get key morph",
     .run = askMorphFrame},

    // Files of bones and keys
    {.id = Id::pasteBoneKeys,
     .caption = "Paste Bone Keys",
     .action = "paste keys",
     .run = showKeyframePasteDialog},
    {.id = Id::exportBoneTree, .caption = "Save Bones", .needsRest = true, .run = exportBoneTree},
    {.id = Id::importBoneTree,
     .caption = "Load Bones",
     .action = "load tree",
     .run = importBoneTree},
    {.id = Id::importAnimation,
     .caption = "Load Anim",
     .action = "load anim",
     .endsPlay = true,
     .run = importAnimation},
    {.id = Id::exportAnimation, .caption = "Save Anim", .endsPlay = true, .run = exportAnimation},
    {.id = Id::calculateScriptAnimation,
     .caption = "Calculate Script Animation",
     .action = "script animation",
     .endsPlay = true,
     .run = bakeScriptAnimation},

    // Scripts
    {.id = Id::editScript, .caption = "Edit", .key = {VK_F1 + 5}, .run = toggleScriptWindow},
    {.id = Id::compileScript, .caption = "Compile", .run = compileSceneScript},
    {.id = Id::debugScript, .caption = "Debug", .run = showScriptDebugWindow},
    {.id = Id::scriptParameters, .caption = "Parameters", .run = showScriptParametersDialog},
    {.id = Id::scriptsOverview, .caption = "General view", .run = showPropsListDialog},

    // The view
    {.id = Id::toggleEmptyObjects,
     .caption = "Toggle on empty/plain objects visibility.",
     .run = toggleEmptyObjects},
    {.id = Id::toggleExteriorObjects,
     .caption = "Toggle on exterior objects visibility.",
     .run = toggleExteriorObjects},
    {.id = Id::toggleCullInSelection,
     .caption = "Toggle of face culling in selection.",
     .run = toggleCullInSelection},
    {.id = Id::dontDrawAbove, .caption = "Dont' Draw above", .run = dontDrawAbove},
    {.id = Id::dontDrawBehind, .caption = "Don't Draw behind", .run = dontDrawBehind},
    {.id = Id::drawAll, .caption = "Draw All", .run = drawAllObjects},
    {.id = Id::fitObject, .caption = "Fit object", .run = fitCurrentObject},
    {.id = Id::fitScene, .caption = "Fit scene", .run = fitScene},
    {.id = Id::drawSolid, .caption = "Solid", .run = drawSolid},
    {.id = Id::drawWireframe, .caption = "Wireframe", .run = drawWireframe},

    // Options and help
    {.id = Id::settings, .caption = "Settings", .run = editSettings},
    {.id = Id::help, .caption = "Help", .run = openDocumentation},
    {.id = Id::tutorials, .caption = "Tutorials", .run = openTutorials},
    {.id = Id::advices, .caption = "Advises", .run = showAdvicesAgain},
    {.id = Id::website, .caption = "Go to official website", .run = openWebsite},
    {.id = Id::about, .caption = "About", .run = startPageViewer},
    {.id = Id::nothingToDo, .caption = "Nothing to do", .run = showNothingToDoMessage},
};

std::string getActionLabel(const Command& command) {
    if (command.id == Id::deleteSelection && editor.lightEditMode) return "delete light";
    if (command.id == Id::deleteSelection && editor.vegetalEditMode) return "del vegetal";
    return command.action ? command.action : command.caption;
}

bool takesFromEmptyBank(Id id) {
    for (const Id first :
         {Id::createFromBank1, Id::replaceByBank1, Id::addBankDetails1, Id::gridFromBank1}) {
        const size_t place = size_t(id) - size_t(first);
        if (place < editor.primitiveParams.size()) return !editor.primitiveParams[place];
    }
    return id == Id::replaceByBankGrid && !editor.primitiveParams[0];
}

// For a command that had nothing to work on and does not say so itself.
std::string whyNothingWasDone(const Command* command) {
    if (command && command->id == Id::undo) return "There is nothing to undo.";
    if (command && takesFromEmptyBank(command->id)) return "That place of the bank is empty.";
    if (editor.animationPlayState) return "Not while the animation plays.";
    if (editor.vegetalEditMode) return "Not while plants are edited.";
    const bool isSelecting = editor.multipleSelectionMode;
    if (command && !command->action && (isSelecting || !canToggle(EditMode::multipleSelection)))
        return "First leave the mode that is on.";
    if (isSelecting && objectsToEdit().empty()) return "No object is selected.";
    const SceneObject* current = currentObject();
    if (!isSelecting && !current) return "There is no current object.";
    if (editor.lightEditMode && !currentLight()) return needsLamp().reason;
    if (editor.vertexSelectionMode && current &&
        std::ranges::none_of(current->vertices, &Vertex::selectMark))
        return nothingToDo(selectVertices).reason;
    if (command && command->notDoneText) return command->notDoneText;
    if (isSelecting) return "Not with this multiple selection.";
    return nothingToDo(command && command->takes ? command->takes : "").reason;
}

// What the user has been told before an edit.
struct ToldBefore {
    int dialogs = shownDialogs();
    std::chrono::steady_clock::time_point messageEnd = editor.messageEnd;
};

// The name of the command, and below it what there is to say of it.
void tellDone(const Command* command, const std::string& remarks, bool hasSpoken) {
    std::string text = command && command->doneText ? command->doneText : "";
    for (const std::string& more : {hasSpoken ? editor.viewMessageText : "", remarks})
        if (!more.empty()) text += (text.empty() ? "" : "\n") + more;
    if (!text.empty()) showViewMessage(text);
}

// What was not done without a dialog, which the user may have cancelled, needs no click either.
void showOutcome(const Result<void>& done, ToldBefore before, const Command* command = nullptr) {
    editor.paintRequested = true;
    const std::string partial = takePartialRefusal(), remarks = takeRemarks();
    const bool hasSpoken = editor.messageEnd != before.messageEnd;
    if (const std::string& reason = done ? partial : done.reason(); !reason.empty())
        showMessageDialog(reason);
    else if (!done && shownDialogs() == before.dialogs)
        showViewMessage(whyNothingWasDone(command));
    if (done) tellDone(command, remarks, hasSpoken); // a dialog would outlast it
}

} // namespace

std::string keyName(KeyPress press) {
    const std::string held = press.held == VK_CONTROL ? "Ctrl+" : "";
    if (press.key == VK_DELETE) return held + "Del";
    if (press.key >= VK_F1) return held + "F" + std::to_string(press.key - VK_F1 + 1);
    return press.key ? held + char(press.key) : "";
}

std::span<const Command> allCommands() { return commands; }

const Command* findCommand(CommandId id) {
    const auto row = std::ranges::find(commands, id, &Command::id);
    return row == std::end(commands) ? nullptr : row;
}

const Command& rowOfCommand(CommandId id) {
    if (const Command* command = findCommand(id)) return *command;
    throw std::logic_error("The command " + std::to_string(int(id)) +
                           " has no row in app/commands.cpp.");
}

void runCommand(CommandId id) {
    const Command* command = findCommand(id);
    if (!command || !command->run) return;
    if (command->endsPlay) stopAnimationPlayback();
    if ((command->action || command->needsRest) && refuseDuringPlay()) return;

    endDrags();
    const ToldBefore before;
    const Result<void> done = runUndoable(getActionLabel(*command), [command] {
        Result<void> ran = command->run();
        if (ran && command->macroWord && !journalEntryHasLine())
            recordMacroText(command->macroWord);
        return ran;
    });
    // It may have switched a mode. A replay that waits takes the journal as it is.
    if (done && !command->action && editor.pendingCommand == noCommand) recordSelection();
    showOutcome(done, before, command);
}

void runEdit(const std::string& label, const SceneEdit& edit) {
    if (refuseDuringPlay()) return;
    endDrags();
    const ToldBefore before;
    showOutcome(runUndoable(label, edit), before);
}

void postCommand(CommandId id) { editor.pendingCommand = id; }

} // namespace korvane
