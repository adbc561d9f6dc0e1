#include "app/commands.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "app/ants.h"
#include "app/dialogs/journal_dialog.h"
#include "app/file_commands.h"
#include "app/dialogs/lightmaps_dialog.h"
#include "app/help_commands.h"
#include "app/lighting_commands.h"
#include "app/new_scene.h"
#include "app/recent_files.h"
#include "app/view_commands.h"
#include "dialogs/messages.h"
#include "editing/create_primitives.h"
#include "editing/delete_commands.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/pack_preprocessing.h"
#include "editing/replay.h"
#include "editing/transform_commands.h"
#include "editing/undo.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "platform/window.h"
#include "scene/scene.h"

namespace korvane {
namespace {

using Id = CommandId;

enum { axisX, axisY, axisZ };

// For functions that take amounts.
template <auto function, auto... arguments>
Result<void> call() {
    return function(arguments...);
}

// For what cannot be refused.
template <void (*function)()>
Result<void> always() {
    function();
    return {};
}

template <Transform transform, int axis, int direction>
Result<void> step() {
    return stepSelection(
        {transform, axis, direction, editor.keyStates[VK_SPACE], editor.keyStates[VK_SHIFT]});
}

template <Id id>
Result<void> create() {
    return handlePrimitiveCreationCommand(id);
}

template <int place>
Result<void> openRecent() {
    openRecentFile(place);
    return {};
}

const Command commands[] = {
    // Files
    {.id = Id::newScene, .caption = "New...", .run = always<beginNewScene>},
    {.id = Id::loadScene, .caption = "Load", .run = always<chooseAndLoadScene>},
    {.id = Id::saveScene, .caption = "Save", .run = always<chooseAndSaveScene>},
    {.id = Id::recentFile1, .caption = "File1", .run = openRecent<0>},
    {.id = Id::recentFile2, .caption = "File2", .run = openRecent<1>},
    {.id = Id::recentFile3, .caption = "File3", .run = openRecent<2>},
    {.id = Id::recentFile4, .caption = "File4", .run = openRecent<3>},
    {.id = Id::recentFile5, .caption = "File5", .run = openRecent<4>},
    {.id = Id::recentFile6, .caption = "File6", .run = openRecent<5>},
    {.id = Id::editComment, .caption = "Comment", .run = always<editSceneComment>},
    {.id = Id::exit, .caption = "Exit", .run = always<postQuitMessage>},

    // Import and export of models
    {.id = Id::importModel, .caption = "Importer", .action = "importer", .macroWord = "IMPORT"},
    {.id = Id::export3d, .caption = ".3D Export"},
    {.id = Id::export3ds, .caption = ".3DS Export"},
    {.id = Id::exportAsc, .caption = ".ASC Export"},
    {.id = Id::exportPcb, .caption = ".PCB Export"},
    {.id = Id::exportX, .caption = ".X Export"},

    // Export of scenes
    {.id = Id::exportErl, .caption = ".ERL Export"},
    {.id = Id::exportTri, .caption = ".TRI Export"},
    {.id = Id::exportSwf, .caption = ".SWF Export"},
    {.id = Id::exportMap, .caption = ".MAP Export"},
    {.id = Id::packPreprocessing,
     .caption = "PACK pre-processing",
     .run = always<snapSceneForPacking>},

    // Pictures and movies
    {.id = Id::pictureRayCast, .caption = ".PNG RayCast"},
    {.id = Id::pictureDepth, .caption = ".PNG Zbuffer"},
    {.id = Id::pictureNormals, .caption = ".PNG Normals"},
    {.id = Id::pictureMapping, .caption = ".PNG Mapping"},
    {.id = Id::pictureColours, .caption = ".PNG Colors"},
    {.id = Id::pictureStereoGreen, .caption = ".PNG 3D Bicolored (green)"},
    {.id = Id::pictureStereoBlue, .caption = ".PNG 3D Bicolored (blue)"},
    {.id = Id::movieRayCast, .caption = ".MOVIE RayCast"},
    {.id = Id::movieRendering, .caption = ".MOVIE Rendering"},

    // Undo, delete and the journal
    {.id = Id::undo,
     .caption = "Undo",
     .shortcut = "Ctrl+Z",
     .action = "undo",
     .run = undoLastCommand},
    {.id = Id::deleteSelection,
     .caption = "Delete",
     .shortcut = "Del",
     .transformText = "DELETE",
     .action = "delete",
     .run = deleteSelection},
    {.id = Id::editJournal, .caption = "Edit", .run = always<showJournalDialog>},
    {.id = Id::replayJournal, .caption = "Replay", .action = "replay", .run = replayJournal},

    // Creation
    {.id = Id::generatedParameters,
     .caption = "Generate",
     .run = always<showGeneratedParametersDialog>},
    {.id = Id::createCube, .caption = "Cube", .action = "add cube", .run = create<Id::createCube>},
    {.id = Id::createCylinder,
     .caption = "Cylindre",
     .action = "add cylindre",
     .run = create<Id::createCylinder>},
    {.id = Id::createTunnel,
     .caption = "Tunnel",
     .action = "add tunnel",
     .run = create<Id::createTunnel>},
    {.id = Id::createStairs,
     .caption = "Stairs",
     .action = "add stairs",
     .run = create<Id::createStairs>},
    {.id = Id::createTurningStairs,
     .caption = "Turning stairs",
     .action = "add turning stairs",
     .run = create<Id::createTurningStairs>},
    {.id = Id::createSphere,
     .caption = "Sphere",
     .action = "add sphere",
     .run = create<Id::createSphere>},
    {.id = Id::createTriangleSphere,
     .caption = "Sphere Triangle",
     .action = "add sphere (triangle form)",
     .run = create<Id::createTriangleSphere>},
    {.id = Id::createCone, .caption = "Cone", .action = "cone", .run = create<Id::createCone>},
    {.id = Id::createTorus,
     .caption = "Tore",
     .action = "add tore",
     .run = create<Id::createTorus>},
    {.id = Id::createPrism,
     .caption = "Prism",
     .action = "add prism",
     .run = create<Id::createPrism>},
    {.id = Id::createGrid, .caption = "Grid", .action = "add grid", .run = create<Id::createGrid>},
    {.id = Id::createArc, .caption = "Arc", .action = "add arc", .run = create<Id::createArc>},
    {.id = Id::createHalfPipe,
     .caption = "Half-pipe",
     .action = "add half pipe",
     .run = create<Id::createHalfPipe>},
    {.id = Id::createFromBank1,
     .caption = "Object 1",
     .action = "add bank1 object",
     .run = create<Id::createFromBank1>},
    {.id = Id::createFromBank2,
     .caption = "Object 2",
     .action = "add bank2 object",
     .run = create<Id::createFromBank2>},
    {.id = Id::createFromBank3,
     .caption = "Object 3",
     .action = "add bank3 object",
     .run = create<Id::createFromBank3>},
    {.id = Id::createFromBank4,
     .caption = "Object 4",
     .action = "add bank4 object",
     .run = create<Id::createFromBank4>},
    {.id = Id::createTag, .caption = "Tag", .action = "create added"},

    // Metaballs and drawn shapes
    {.id = Id::createMetaball, .caption = "Metaball", .action = "add positive metaball"},
    {.id = Id::createSubMetaball, .caption = "Sub Metaball", .action = "add negative metaball"},
    {.id = Id::compileMetaballs, .caption = "Transform to object", .action = "transform to object"},
    {.id = Id::artistMesh, .caption = "Artist Mesh"},
    {.id = Id::artistMeshConfig, .caption = "Config"},

    // The steps of the toolbar
    {.id = Id::movePositiveX,
     .caption = "Positive translation / X.",
     .transformText = "TRANSLATION /X",
     .action = "translation x positive",
     .run = step<Transform::move, axisX, 1>},
    {.id = Id::moveNegativeX,
     .caption = "Negative translation / X.",
     .transformText = "TRANSLATION /X",
     .action = "translation x negative",
     .run = step<Transform::move, axisX, -1>},
    {.id = Id::movePositiveY,
     .caption = "Positive translation / Y.",
     .transformText = "TRANSLATION /Y",
     .action = "translation y positive",
     .run = step<Transform::move, axisY, 1>},
    {.id = Id::moveNegativeY,
     .caption = "Negative translation / Y.",
     .transformText = "TRANSLATION /Y",
     .action = "translation y negative",
     .run = step<Transform::move, axisY, -1>},
    {.id = Id::movePositiveZ,
     .caption = "Positive translation / Z.",
     .transformText = "TRANSLATION /Z",
     .action = "translation z positive",
     .run = step<Transform::move, axisZ, 1>},
    {.id = Id::moveNegativeZ,
     .caption = "Negative translation / Z.",
     .transformText = "TRANSLATION /Z",
     .action = "translation z negative",
     .run = step<Transform::move, axisZ, -1>},
    {.id = Id::turnClockwiseX,
     .caption = "Rotation CW / X.",
     .transformText = "ROTATION /X",
     .action = "rotation x positive",
     .run = step<Transform::turn, axisX, 1>},
    {.id = Id::turnCounterClockwiseX,
     .caption = "Rotation CCW / X.",
     .transformText = "ROTATION /X",
     .action = "rotation x negative",
     .run = step<Transform::turn, axisX, -1>},
    {.id = Id::turnClockwiseY,
     .caption = "Rotation CW / Y.",
     .transformText = "ROTATION /Y",
     .action = "rotation y positive",
     .run = step<Transform::turn, axisY, 1>},
    {.id = Id::turnCounterClockwiseY,
     .caption = "Rotation CCW / Y.",
     .transformText = "ROTATION /Y",
     .action = "rotation y negative",
     .run = step<Transform::turn, axisY, -1>},
    {.id = Id::turnClockwiseZ,
     .caption = "Rotation CW / Z.",
     .transformText = "ROTATION /Z",
     .action = "rotation z positive",
     .run = step<Transform::turn, axisZ, 1>},
    {.id = Id::turnCounterClockwiseZ,
     .caption = "Rotation CCW / Z.",
     .transformText = "ROTATION /Z",
     .action = "rotation z negative",
     .run = step<Transform::turn, axisZ, -1>},
    {.id = Id::growX,
     .caption = "Scale object / X.",
     .transformText = "SCALE /X",
     .action = "scale x >1",
     .run = step<Transform::size, axisX, 1>},
    {.id = Id::shrinkX,
     .caption = "Scale object / X.",
     .transformText = "SCALE /X",
     .action = "scale x <1",
     .run = step<Transform::size, axisX, -1>},
    {.id = Id::growY,
     .caption = "Scale object / Y.",
     .transformText = "SCALE /Y",
     .action = "scale y >1",
     .run = step<Transform::size, axisY, 1>},
    {.id = Id::shrinkY,
     .caption = "Scale object / Y.",
     .transformText = "SCALE /Y",
     .action = "scale y <1",
     .run = step<Transform::size, axisY, -1>},
    {.id = Id::growZ,
     .caption = "Scale object / Z.",
     .transformText = "SCALE /Z",
     .action = "scale z >1",
     .run = step<Transform::size, axisZ, 1>},
    {.id = Id::shrinkZ,
     .caption = "Scale object / Z.",
     .transformText = "SCALE /Z",
     .action = "scale z <1",
     .run = step<Transform::size, axisZ, -1>},

    // Transforms
    {.id = Id::rotate90X,
     .caption = "Rotation 90\xB0 /x",
     .action = "rotation 90\xB0 x",
     .run = call<rotateSelection, axisX, 90>},
    {.id = Id::rotate90Y,
     .caption = "Rotation 90\xB0 /y",
     .action = "rotation 90\xB0 y",
     .run = call<rotateSelection, axisY, 90>},
    {.id = Id::rotate90Z,
     .caption = "Rotation 90\xB0 /z",
     .action = "rotation 90\xB0 z",
     .run = call<rotateSelection, axisZ, 90>},
    {.id = Id::rotate45X,
     .caption = "Rotation 45\xB0 /x",
     .action = "rotation 45\xB0 x",
     .run = call<rotateSelection, axisX, 45>},
    {.id = Id::rotate45Y,
     .caption = "Rotation 45\xB0 /y",
     .action = "rotation 45\xB0 y",
     .run = call<rotateSelection, axisY, 45>},
    {.id = Id::rotate45Z,
     .caption = "Rotation 45\xB0 /z",
     .action = "rotation 45\xB0 z",
     .run = call<rotateSelection, axisZ, 45>},
    {.id = Id::rotateMinus90X,
     .caption = "Rotation -90\xB0 /x",
     .action = "rotation -90\xB0 /x",
     .run = call<rotateSelection, axisX, -90>},
    {.id = Id::rotateMinus90Y,
     .caption = "Rotation -90\xB0 /y",
     .action = "rotation -90\xB0 /y",
     .run = call<rotateSelection, axisY, -90>},
    {.id = Id::rotateMinus90Z,
     .caption = "Rotation -90\xB0 /z",
     .action = "rotation -90\xB0 /z",
     .run = call<rotateSelection, axisZ, -90>},
    {.id = Id::rotateMinus45X,
     .caption = "Rotation -45\xB0 /x",
     .action = "rotation -45\xB0 /x",
     .run = call<rotateSelection, axisX, -45>},
    {.id = Id::rotateMinus45Y,
     .caption = "Rotation -45\xB0 /y",
     .action = "rotation -45\xB0 /y",
     .run = call<rotateSelection, axisY, -45>},
    {.id = Id::rotateMinus45Z,
     .caption = "Rotation -45\xB0 /z",
     .action = "rotation -45\xB0 /z",
     .run = call<rotateSelection, axisZ, -45>},
    {.id = Id::freeRotation, .caption = "Free", .action = "free rotation"},
    {.id = Id::resetRotation,
     .caption = "Reset",
     .action = "reset rotation",
     .run = resetCurrentRotation},
    {.id = Id::scaleDouble,
     .caption = "Scale x2",
     .action = "scale-mul by 2",
     .macroWord = "SCALE MUL 2.0",
     .run = [] { return scaleSelection(2); }},
    {.id = Id::scaleHalf,
     .caption = "Scale /2",
     .action = "scale-div by 2",
     .macroWord = "SCALE MUL 0.5",
     .run = [] { return scaleSelection(0.5f); }},
    {.id = Id::scaleThreeQuarters,
     .caption = "Scale 3/4",
     .action = "scale-div by 3/4",
     .macroWord = "SCALE MUL 0.75",
     .run = [] { return scaleSelection(0.75f); }},
    {.id = Id::scaleHundredfold,
     .caption = "Scale x100",
     .action = "scale-mul by 100",
     .macroWord = "SCALE MUL 100.0",
     .run = [] { return scaleSelection(100); }},
    {.id = Id::scaleHundredth,
     .caption = "Scale /100",
     .action = "scale-div by 100",
     .macroWord = "SCALE MUL 0.01",
     .run = [] { return scaleSelection(0.01f); }},
    {.id = Id::radialScale,
     .caption = "Radial Scale",
     .action = "radial scale",
     .run = applyRadialScale},
    {.id = Id::alignMinimumX,
     .caption = "Axe X",
     .transformText = "ALIGN /X",
     .action = "align x",
     .run = call<alignSecondObject, axisX, AlignedEnd::minimum>},
    {.id = Id::alignMinimumY,
     .caption = "Axe Y",
     .transformText = "ALIGN /Y",
     .action = "align y",
     .run = call<alignSecondObject, axisY, AlignedEnd::minimum>},
    {.id = Id::alignMinimumZ,
     .caption = "Axe Z",
     .transformText = "ALIGN /Z",
     .action = "align z",
     .run = call<alignSecondObject, axisZ, AlignedEnd::minimum>},
    {.id = Id::alignMaximumX,
     .caption = "Axe - X",
     .transformText = "ALIGN /X",
     .action = "align x",
     .run = call<alignSecondObject, axisX, AlignedEnd::maximum>},
    {.id = Id::alignMaximumY,
     .caption = "Axe - Y",
     .transformText = "ALIGN /Y",
     .action = "align y",
     .run = call<alignSecondObject, axisY, AlignedEnd::maximum>},
    {.id = Id::alignMaximumZ,
     .caption = "Axe - Z",
     .transformText = "ALIGN /Z",
     .action = "align z",
     .run = call<alignSecondObject, axisZ, AlignedEnd::maximum>},
    {.id = Id::flipX,
     .caption = "Flip /x",
     .action = "flip /x",
     .run = call<flipCurrentObject, axisX>},
    {.id = Id::flipY,
     .caption = "Flip /y",
     .action = "flip /y",
     .run = call<flipCurrentObject, axisY>},
    {.id = Id::flipZ,
     .caption = "Flip /z",
     .action = "flip /z",
     .run = call<flipCurrentObject, axisZ>},

    // Stored positions
    {.id = Id::storePosition1,
     .caption = "Store position 1",
     .action = "store position 1",
     .macroWord = "SET POS1",
     .run = call<storePosition, 0>},
    {.id = Id::storePosition2,
     .caption = "Store position 2",
     .action = "store position 2",
     .macroWord = "SET POS2",
     .run = call<storePosition, 1>},
    {.id = Id::storePosition3,
     .caption = "Store position 3",
     .action = "store position 3",
     .macroWord = "SET POS3",
     .run = call<storePosition, 2>},
    {.id = Id::storePosition4,
     .caption = "Store position 4",
     .action = "store position 4",
     .macroWord = "SET POS4",
     .run = call<storePosition, 3>},
    {.id = Id::readPosition1,
     .caption = "Read position 1",
     .action = "read position 1",
     .macroWord = "GET POS1",
     .run = call<readPosition, 0>},
    {.id = Id::readPosition2,
     .caption = "Read position 2",
     .action = "read position 2",
     .macroWord = "GET POS2",
     .run = call<readPosition, 1>},
    {.id = Id::readPosition3,
     .caption = "Read position 3",
     .action = "read position 3",
     .macroWord = "GET POS3",
     .run = call<readPosition, 2>},
    {.id = Id::readPosition4,
     .caption = "Read position 4",
     .action = "read position 4",
     .macroWord = "GET POS4",
     .run = call<readPosition, 3>},

    // Pivots
    {.id = Id::center,
     .caption = "Center",
     .shortcut = "Ctrl+1",
     .action = "center",
     .macroWord = "CENTER"},
    {.id = Id::bound, .caption = "Bound", .shortcut = "Ctrl+2", .action = "bound center"},
    {.id = Id::apply,
     .caption = "Apply",
     .shortcut = "Ctrl+7",
     .action = "apply transformation",
     .macroWord = "APPLY"},
    {.id = Id::close, .caption = "Close", .action = "close"},

    // Meshes
    {.id = Id::optimize,
     .caption = "Optimize",
     .shortcut = "Ctrl+6",
     .action = "topology optimize",
     .macroWord = "OPTIMIZE"},
    {.id = Id::rebuild, .caption = "Rebuild", .action = "topology mesh with mapping"},
    {.id = Id::reduce, .caption = "Reduce (buggy stuff)", .action = "reduce faces of mesh"},
    {.id = Id::tesselate, .caption = "Tesselate", .action = "tesselate", .macroWord = "TESSELATE"},
    {.id = Id::tesselateRound, .caption = "Tesselate Round", .action = "tesselate round"},
    {.id = Id::bevel, .caption = "Bevel", .action = "bevel"},
    {.id = Id::flatten, .caption = "Flatten", .action = "flatten"},
    {.id = Id::linear, .caption = "Linear", .action = "linearize", .macroWord = "LINEAR"},
    {.id = Id::linearMesh, .caption = "Linear Mesh", .action = "linear mesh"},
    {.id = Id::linearApprox, .caption = "Linear Approx", .action = "linear approx"},
    {.id = Id::smoothNormals, .caption = "Smooth Normals", .action = "smooth normals"},
    {.id = Id::invertNormals,
     .caption = "Invert Normals",
     .shortcut = "Ctrl+5",
     .action = "invert normals",
     .macroWord = "INVNORMALS"},
    {.id = Id::eliminateDegenerateFaces,
     .caption = "(DEF) Degenerated Face Elimination",
     .action = "(def) degenerated face elimination"},
    {.id = Id::purify,
     .caption = "(OEF) Object Epuration Function",
     .action = "(oef) object epuration function"},
    {.id = Id::purifyLarge, .caption = "(OEF) \"Large\"", .action = "(oef) \"large\""},
    {.id = Id::purifyExtraLarge,
     .caption = "(OEF) \"Extra Large\"",
     .action = "(oef) \"extra large\""},

    // Faces and vertices
    {.id = Id::detach, .caption = "Detach", .shortcut = "Ctrl+4", .action = "detach faces"},
    {.id = Id::extrudeFaces,
     .caption = "Extrude Faces",
     .shortcut = "E",
     .action = "extrude faces"},
    {.id = Id::deleteFaces,
     .caption = "Delete Faces",
     .action = "delete faces",
     .macroWord = "FACES DEL"},
    {.id = Id::splitEdges, .caption = "Split Edges", .action = "split edges"},
    {.id = Id::duplicateVertices, .caption = "Duplicate", .action = "duplicate vertices"},
    {.id = Id::mergeVerticesToSingle,
     .caption = "Merge Vertices to Single",
     .action = "merge single",
     .macroWord = "VERTICES MERGE SINGLE"},
    {.id = Id::mergeCloserVertices,
     .caption = "Merge Closer Vertices",
     .action = "merge closer vertices"},
    {.id = Id::setTransparency, .caption = "Set Transparency", .action = "set transparency"},
    {.id = Id::resetColours, .caption = "Reset Colours", .action = "reset colours"},
    {.id = Id::resetAllColours, .caption = "Reset All Colours", .action = "reset all colours"},
    {.id = Id::resetTags, .caption = "Reset Tag", .action = "reset tag", .macroWord = "TAGS RESET"},
    {.id = Id::resetAllTags, .caption = "Reset All Tags", .action = "reset all tags"},

    // Booleans and fusing
    {.id = Id::booleanAdd,
     .caption = "Add Boolean",
     .shortcut = "Ctrl+8",
     .action = "do boolean add",
     .macroWord = "BOOLEAN ADD"},
    {.id = Id::booleanSub,
     .caption = "Sub Boolean",
     .shortcut = "Ctrl+9",
     .action = "do boolean sub",
     .macroWord = "BOOLEAN SUB"},
    {.id = Id::booleanSplit, .caption = "Split/Cut Boolean", .action = "split/cut boolean"},
    {.id = Id::intersection, .caption = "Intersection"},
    {.id = Id::toggleBooleanGhosts, .caption = "Boolean Ghosts"},
    {.id = Id::toggleExactBooleans, .caption = "Exact Boolean"},
    {.id = Id::merge,
     .caption = "Merge",
     .shortcut = "Ctrl+0",
     .action = "merge",
     .macroWord = "MERGE"},
    {.id = Id::addToSelected, .caption = "Add to selected", .action = "add to selected"},
    {.id = Id::fuseSelected, .caption = "Fuse Selected Objects", .action = "fuse selected objects"},

    // Whole objects
    {.id = Id::duplicate,
     .caption = "Duplicate",
     .shortcut = "Ctrl+3",
     .action = "duplicate",
     .macroWord = "DUPLICATE"},
    {.id = Id::convertToAdded, .caption = "Convert to added", .action = "convert to added"},
    {.id = Id::convertToWorld, .caption = "Convert to world", .action = "convert to world"},
    {.id = Id::attributes, .caption = "Attributes", .action = "attributes"},
    {.id = Id::setNames, .caption = "Set Names", .action = "set names"},
    {.id = Id::numberNames, .caption = "Number the Names", .action = "number the names"},
    {.id = Id::scaleScene, .caption = "Full Scene Scaling", .action = "full scene scaling"},
    {.id = Id::scaleSceneMapping, .caption = "Full Scene Scaling", .action = "full scene scaling"},

    // Kinds of objects
    {.id = Id::setEmpty, .caption = "Set Empty", .action = "set empty"},
    {.id = Id::setPlain, .caption = "Set Plain", .action = "set plain"},
    {.id = Id::setExterior, .caption = "Set Exterior", .action = "set exterior"},
    {.id = Id::setAllExterior, .caption = "Set All Exterior", .action = "set all exterior"},
    {.id = Id::setAllDynamic,
     .caption = "Set all Added to Dynamic",
     .action = "set all added to dynamic"},
    {.id = Id::setAllFixed,
     .caption = "Set all Added to Fixed",
     .action = "set all added to fixed"},
    {.id = Id::setAllUnbreakable,
     .caption = "Set all Added to Not Breaking",
     .action = "set all added to not breaking"},
    {.id = Id::setAllBox, .caption = "Set all Added to Box", .action = "set all added to box"},
    {.id = Id::setAllMesh, .caption = "Set all Added to Mesh", .action = "set all added to mesh"},

    // Reflections
    {.id = Id::setReflection, .caption = "Set reflection", .action = "set reflection"},
    {.id = Id::setPlanesToReflection,
     .caption = "Set Plane Objects to Reflection",
     .action = "set plane objects to reflection"},
    {.id = Id::resetReflectionPlanes,
     .caption = "Reset Reflexion Planes",
     .action = "reset reflexion planes"},
    {.id = Id::resetReflectionFaces,
     .caption = "Reset Ref Face Tag of Object",
     .action = "reset ref face tag of object",
     .macroWord = "REFLECTION RESET"},

    // Property texts
    {.id = Id::staticPhysicLink,
     .caption = "Vertices Static Physic Link",
     .action = "vertices static physic link"},
    {.id = Id::physicLink, .caption = "Vertices Physic Link", .action = "vertices physic link"},
    {.id = Id::deformable, .caption = "Deformable", .action = "deformable"},
    {.id = Id::deformableWind, .caption = "Deformable Wind", .action = "deformable wind"},
    {.id = Id::selectionContext, .caption = "Selection Context", .action = "selection context"},
    {.id = Id::setBlocking, .caption = "Set Blocking", .action = "set blocking"},
    {.id = Id::resetAddedScripts,
     .caption = "Reset all Added scripts",
     .action = "reset all added scripts"},

    // Selection
    {.id = Id::selectAllWorld, .caption = "All World"},
    {.id = Id::selectAllAdded, .caption = "All Added"},
    {.id = Id::invertSelection, .caption = "Invert Selection"},
    {.id = Id::selectWorldByName, .caption = "World by Name"},
    {.id = Id::selectAddedByName, .caption = "Added by Name"},
    {.id = Id::selectAddedByScript, .caption = "Added by Script"},

    // Edit modes
    {.id = Id::faceSelectionMode, .caption = "Select and edit faces."},
    {.id = Id::vertexSelectionMode, .caption = "Select and edit vertices."},
    {.id = Id::faceCreationMode, .caption = "Create faces from vertices.", .action = "create face"},
    {.id = Id::multipleSelectionMode,
     .caption = "Multiple object selection (buggy stuff actually)."},
    {.id = Id::addedObjectMode,
     .caption = "Additionnal object edition mode.",
     .macroWord = "ADDED EDIT"},
    {.id = Id::lightSetMode, .caption = "Add a light at mouse cursor.", .macroWord = "LIGHT SET"},
    {.id = Id::lightEditMode,
     .caption = "Edit, select lights (SPACE open parameter window).",
     .macroWord = "LIGHT EDIT"},
    {.id = Id::vegetalEditMode, .caption = "Trees and plants edition.", .macroWord = "GREEN EDIT"},
    {.id = Id::poseVegetalMode, .caption = "Trees and plants click-mouse addition."},
    {.id = Id::poseAddedMode, .caption = "Added click-mouse addition."},
    {.id = Id::paintingMode, .caption = "Painting and spray on objects."},
    {.id = Id::mappingMode, .caption = "Mapping coordinates edition."},
    {.id = Id::bonesEditMode, .caption = "Bones Edit"},
    {.id = Id::curveX, .caption = "Curve object / X.", .action = "curve x"},
    {.id = Id::curveY, .caption = "Curve object / Y.", .action = "curve y"},
    {.id = Id::curveZ, .caption = "Curve object / Z.", .action = "curve z"},
    {.id = Id::stretchX, .caption = "Stretch object / X.", .action = "stretch x"},
    {.id = Id::stretchY, .caption = "Stretch object / Y.", .action = "stretch y"},
    {.id = Id::stretchZ, .caption = "Stretch object / Z.", .action = "stretch z"},

    // The bank
    {.id = Id::loadBank1, .caption = "Load Object 1"},
    {.id = Id::loadBank2, .caption = "Load Object 2"},
    {.id = Id::loadBank3, .caption = "Load Object 3"},
    {.id = Id::loadBank4, .caption = "Load Object 4"},
    {.id = Id::getBank1, .caption = "Get Object 1"},
    {.id = Id::getBank2, .caption = "Get Object 2"},
    {.id = Id::getBank3, .caption = "Get Object 3"},
    {.id = Id::getBank4, .caption = "Get Object 4"},
    {.id = Id::replaceByBank1, .caption = "Replace Bank 1", .action = "replace with bank1"},
    {.id = Id::replaceByBank2, .caption = "Replace Bank 2", .action = "replace with bank2"},
    {.id = Id::replaceByBank3, .caption = "Replace Bank 3", .action = "replace with bank3"},
    {.id = Id::replaceByBank4, .caption = "Replace Bank 4", .action = "replace with bank4"},
    {.id = Id::addBankDetails1,
     .caption = "Add Bank 1 details",
     .action = "procedural mesh with bank1"},
    {.id = Id::addBankDetails2,
     .caption = "Add Bank 2 details",
     .action = "procedural mesh with bank2"},
    {.id = Id::addBankDetails3,
     .caption = "Add Bank 3 details",
     .action = "procedural mesh with bank3"},
    {.id = Id::addBankDetails4,
     .caption = "Add Bank 4 details",
     .action = "procedural mesh with bank4"},
    {.id = Id::gridFromBank1,
     .caption = "Create Grid from Bank1",
     .action = "create grid from bank1"},
    {.id = Id::gridFromBank2,
     .caption = "Create Grid from Bank2",
     .action = "create grid from bank2"},
    {.id = Id::gridFromBank3,
     .caption = "Create Grid from Bank3",
     .action = "create grid from bank3"},
    {.id = Id::gridFromBank4,
     .caption = "Create Grid from Bank4",
     .action = "create grid from bank4"},
    {.id = Id::replaceByBankGrid,
     .caption = "Replace by Bounded Grid of Bank1",
     .action = "replace by bounded grid of bank1"},
    {.id = Id::getToReplicate, .caption = "Get this to Replicate"},

    // Plants
    {.id = Id::createVegetal,
     .caption = "Add",
     .action = "add vegetal",
     .macroWord = "ADD VEGETAL"},
    {.id = Id::getVegetalToPose, .caption = "Get Vegetal to Pose"},
    {.id = Id::detachLeaves, .caption = "Detach leaves", .action = "detach leaves"},

    // Mappers
    {.id = Id::mapAllAutomatically,
     .caption = "Automatic Mapper",
     .action = "automatic mapper",
     .macroWord = "MAPPER ALL"},
    {.id = Id::mapAutomatically,
     .caption = "Automatic mapper",
     .action = "automatic mapper",
     .macroWord = "MAPPER THIS"},
    {.id = Id::mapPlanar, .caption = "Planar", .action = "planar"},
    {.id = Id::mapPlanarBound, .caption = "Planar mapping bound", .action = "planar mapping bound"},
    {.id = Id::mapSpherical, .caption = "Spherical", .action = "spherical"},
    {.id = Id::mapCylindrical, .caption = "Cylindrical", .action = "cylindrical"},
    {.id = Id::mapCharacter, .caption = "Mapping personnage", .action = "mapping personnage"},
    {.id = Id::mapForPainting, .caption = "Mapping for painting", .action = "mapping for painting"},
    {.id = Id::projectMapping, .caption = "Projection", .action = "projection"},

    // Textures
    {.id = Id::loadTexture, .caption = "Load texture"},
    {.id = Id::loadBumpMap, .caption = "Load bumpmap"},
    {.id = Id::textureModifier, .caption = "Texture modifier"},
    {.id = Id::setTexture, .caption = "Set Texture", .action = "set texture"},
    {.id = Id::setWorldTexture, .caption = "Set Texture", .action = "set texture"},
    {.id = Id::setFacesTexture,
     .caption = "Set Texture to Faces",
     .action = "set texture to faces"},
    {.id = Id::setGroundTexture, .caption = "Set Texture Ground", .action = "set texture ground"},
    {.id = Id::pasteTexture, .caption = "Paste Texture"},
    {.id = Id::toggleDisplacementMapping,
     .caption = "Displacement Mapping",
     .run = always<toggleDisplacementMapping>},

    // Colours and directions of light
    {.id = Id::lightParameters, .caption = "Parameters"},
    {.id = Id::ambientColour, .caption = "Ambient"},
    {.id = Id::dayLightColour, .caption = "Day Light"},
    {.id = Id::lightColour, .caption = "Light Color"},
    {.id = Id::setDayLightVector, .caption = "Set Day Light Vector"},
    {.id = Id::cameraFromDayLight, .caption = "Replace Camera Vector"},
    {.id = Id::backupDayLightVector, .caption = "Backup Vector"},
    {.id = Id::restoreDayLightVector, .caption = "Restore Vector"},

    // Lighting
    {.id = Id::toggleLighting,
     .caption = "Open lights and shadows window to enable rendering.",
     .run = toggleLighting},
    {.id = Id::relightObject,
     .caption = "When lighting and shadows are calculated, redo on single object.",
     .run = relightCurrentObject},
    {.id = Id::viewLightmaps, .caption = "View", .run = always<showLightmapsDialog>},
    {.id = Id::antsSetup, .caption = "Setup", .run = setUpAnts},

    // Skeletons and morph frames
    {.id = Id::newBiped, .caption = "New Biped", .action = "new biped"},
    {.id = Id::newQuadruped, .caption = "New Quadriped", .action = "new quadriped"},
    {.id = Id::treeWeights, .caption = "Tree weights", .action = "tree weights"},
    {.id = Id::pokeBone, .caption = "Poke", .action = "poke"},
    {.id = Id::deleteSkeleton, .caption = "Delete", .action = "delete"},
    {.id = Id::compileMorphObject,
     .caption = "Compile to Morph Object",
     .action = "compile to morph object"},
    {.id = Id::convertToBones, .caption = "Convert to bones", .action = "convert to bones"},
    {.id = Id::getKeyMorph, .caption = "Get Key Morph", .action = "get key morph"},

    // Scripts
    {.id = Id::editScript, .caption = "Edit", .shortcut = "F6"},
    {.id = Id::compileScript, .caption = "Compile"},
    {.id = Id::debugScript, .caption = "Debug"},
    {.id = Id::scriptParameters, .caption = "Parameters"},
    {.id = Id::scriptsOverview, .caption = "General view"},

    // The view
    {.id = Id::toggleEmptyObjects,
     .caption = "Toggle on empty objects visibility.",
     .run = always<toggleEmptyObjects>},
    {.id = Id::toggleExteriorObjects,
     .caption = "Toggle on exterior/plain objects visibility.",
     .run = always<toggleExteriorObjects>},
    {.id = Id::toggleCullInSelection,
     .caption = "Toggle of face culling in selection.",
     .run = always<toggleCullInSelection>},
    {.id = Id::dontDrawAbove, .caption = "Dont' Draw above", .run = always<dontDrawAbove>},
    {.id = Id::dontDrawBehind, .caption = "Don't Draw behind", .run = always<dontDrawBehind>},
    {.id = Id::drawAll, .caption = "Draw All", .run = always<drawAllObjects>},
    {.id = Id::fitObject, .caption = "Fit object", .run = always<fitCurrentObject>},
    {.id = Id::fitScene, .caption = "Fit scene", .run = always<fitScene>},
    {.id = Id::drawSolid, .caption = "Solid", .run = always<drawSolid>},
    {.id = Id::drawWireframe, .caption = "Wireframe", .run = always<drawWireframe>},

    // Options and help
    {.id = Id::settings, .caption = "Settings", .run = always<editSettings>},
    {.id = Id::help, .caption = "Help", .run = always<openDocumentation>},
    {.id = Id::tutorials, .caption = "Tutorials", .run = always<openTutorials>},
    {.id = Id::advices, .caption = "Advises", .run = always<showAdvicesAgain>},
    {.id = Id::website, .caption = "Go to official website", .run = always<openWebsite>},
    {.id = Id::about, .caption = "About", .run = always<startPageViewer>},
};

std::string getActionLabel(const Command& command) {
    if (command.id == Id::deleteSelection && editor.lightEditMode) return "delete light";
    if (command.id == Id::deleteSelection && editor.vegetalEditMode) return "del vegetal";
    return command.action ? command.action : command.caption;
}

} // namespace

std::span<const Command> allCommands() { return commands; }

const Command* findCommand(CommandId id) {
    const auto row = std::ranges::find(commands, id, &Command::id);
    return row == std::end(commands) ? nullptr : row;
}

bool canRunCommand(CommandId id) {
    const Command* command = findCommand(id);
    return command && command->run;
}

void runCommand(CommandId id) {
    const Command* command = findCommand(id);
    if (!command) return;
    if (!command->run)
        return showMessageDialog('"' + std::string(command->caption) + "\" is not available yet.");

    // The physics holds the objects by their addresses.
    if (command->action && editor.animationPlayState) return showAnimationBusyMessage();

    if (command->transformText) showViewMessage(command->transformText);
    const Result<void> done = runUndoable(getActionLabel(*command), [command] {
        Result<void> ran = command->run();
        if (ran && command->macroWord && !journalEntryHasLine())
            recordMacroText(command->macroWord);
        return ran;
    });
    if (done && !command->action) recordSelection(); // it may have switched a mode
    editor.paintRequested = true;

    const std::string partial = takePartialRefusal();
    if (const std::string& reason = done ? partial : done.reason(); !reason.empty())
        showMessageDialog(reason);
}

void postCommand(CommandId id) { editor.pendingCommand = pendingCode(id); }

} // namespace korvane
