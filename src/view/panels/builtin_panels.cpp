#include "view/panels/builtin_panels.h"

#include <utility>

#include "core/object_kinds.h"
#include "editing/brush_commands.h"
#include "editing/key_commands.h"
#include "editing/pivot_nodes.h"
#include "editing/pose_commands.h"
#include "editing/puppet_commands.h"
#include "editing/uv_commands.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "view/panels/animation_rows.h"
#include "view/panels/object_kinds.h"
#include "view/panels/user_panels.h"

namespace korvane {
namespace {

struct SliderStart {
    int var = 0, st1 = 0, st2 = 0;
};

using Id = CommandId;

// What a click does: a command, an action of the main loop, a handler, or `changesState`.
struct ButtonCode {
    int number = changesState;
    PanelHandler handler;

    ButtonCode(int value = changesState) : number(value) {}
    ButtonCode(CommandId id) : number(static_cast<int>(id)) {}
    ButtonCode(PendingAction action) : number(static_cast<int>(action)) {}
    ButtonCode(PanelHandler what) : handler(std::move(what)) {}
};

// What buttons wait for that the modes of their rows do not tell.
namespace needs {
constexpr auto sprayedRelief = "Spray on a bump map first.";
constexpr auto points = "Select points in \"Mapping Edition\" first.";
constexpr auto faces = "Select faces first.";
constexpr auto sharedPoints = "No selected face shares a vertex with another.";
constexpr auto pivot = "Click a pivot first.";
constexpr auto pivotAndSelection = "Click a pivot, and select its faces or vertices.";
constexpr auto joint = "Click a joint first.";
constexpr auto jointWithChild = "Click a joint that has just one child.";
constexpr auto copiedJoint = "Copy a joint, then click the one that is to take it.";
constexpr auto innerKey = "Choose a key between the first and the last.";
constexpr auto links = "Link some pivots first.";
constexpr auto linksAndBank = "This needs linked pivots, and an object in that bank.";
constexpr auto bank = "That bank is empty.";
constexpr auto keys = "There are no keys: set \"Nb\" first.";
constexpr auto keysAndObject = "This needs an object, and keys: see \"Nb\".";
constexpr auto keysBetween = "Set \"Prev\" at least two keys below \"Key\".";
} // namespace needs

PanelHandler edits(const char* action, std::function<Result<void>()> run,
                   const char* hint = nullptr) {
    return {std::move(run), action, hint};
}

// Of what is no part of the history.
PanelHandler tries(std::function<Result<void>()> run, const char* hint) {
    return {std::move(run), nullptr, hint};
}

// Of what cannot fail and is no part of the history.
PanelHandler sets(std::function<void()> run) {
    return {[run = std::move(run)] {
        run();
        return Result<void>();
    }};
}

PanelHandler repeated(PanelHandler handler) {
    handler.repeats = true;
    return handler;
}

PanelHandler steps(void (*change)(int), int direction) {
    return repeated(sets([=] { change(direction); }));
}

PanelHandler kind(uint32_t value) {
    return edits("set kind", [=] { return chooseObjectKind(value); });
}

PanelHandler shape(uint8_t value) {
    return edits("set shape", [=] { return chooseObjectShape(value); });
}

// Texts without a caption are lines that panel_texts.h writes.
struct Row {
    PanelItemType type;
    std::string_view name = "";
    int drawing = PANEL_VOID;
    std::array<std::string_view, 3> icons{};
    std::array<ButtonCode, 3> commands{};
    SliderStart start{};
};

const std::vector<Row> informations{
    {PROP_TEXT},        {PROP_TEXT},      {PROP_TEXT},
    {PROP_TEXT},        {PROP_TEXT},      {PROP_SEPARATOR},
    {PROP_TEXT},        {PROP_TEXT},      {PROP_TEXT},
    {PROP_TEXT},        {PROP_SEPARATOR}, {PROP_TEXT, "Total World Objects:"},
    {PROP_TEXT},        {PROP_TEXT},      {PROP_TEXT, "Total Added Objects:"},
    {PROP_TEXT},        {PROP_TEXT},      {PROP_SEPARATOR},
    {PROP_TEXT},        {PROP_SEPARATOR}, {PROP_TEXT},
    {PROP_SEPARATOR},   {PROP_TEXT},      {PROP_TEXT},
    {PROP_SEPARATOR},   {PROP_TEXT},      {PROP_TEXT, "..."},
    {PROP_TEXT, "..."},
};

const std::vector<Row> optionsViewer{
    {PROP_CTEXT, "General Options"},
    {PROP_CTEXT},
    {PROP_CTEXT, "Sub Options"},
    {PROP_CTEXT},
    {PROP_SEPARATOR},
    {PROP_CTEXT},
    {PROP_SEPARATOR},
    {PROP_CTEXT},
    {PROP_BUTTON, "Reset", PANEL_VOID, {"center.png"}, {changesState}},
    {PROP_SEPARATOR},
    {PROP_CTEXT},
};

const std::vector<Row> createObjects{
    {PROP_CSTEXT, "Primitives"},
    {PROP_3BUTTONS,
     "Cube;Cylindre;Tunnel",
     PANEL_OBJNULL | PANEL_WORLD,
     {"cube.png", "cylindre.png", "tunnel.png"},
     {Id::createCube, Id::createCylinder, Id::createTunnel}},
    {PROP_3BUTTONS,
     "Cone;Prism;Arc",
     PANEL_OBJNULL | PANEL_WORLD,
     {"cone.png", "prism.png", "arc.png"},
     {Id::createCone, Id::createPrism, Id::createArc}},
    {PROP_3BUTTONS,
     "Sphere;Triangle;Tore",
     PANEL_OBJNULL | PANEL_WORLD,
     {"sphere.png", "sphere.png", "tore.png"},
     {Id::createSphere, Id::createTriangleSphere, Id::createTorus}},
    {PROP_3BUTTONS,
     "Stairs;Turning;Halfpipe",
     PANEL_OBJNULL | PANEL_WORLD,
     {"stairs.png", "turningstairs.png", "half.png"},
     {Id::createStairs, Id::createTurningStairs, Id::createHalfPipe}},
    {PROP_BUTTON, "Exterior Grid", PANEL_OBJNULL | PANEL_WORLD, {"grid.png"}, {Id::createGrid}},
    {PROP_CSTEXT, "Create from Bank Objects"},
    {PROP_2BUTTONS,
     "Bank 1;Bank 2",
     PANEL_OBJNULL | PANEL_WORLD,
     {"one.png", "two.png"},
     {Id::createFromBank1, Id::createFromBank2}},
    {PROP_2BUTTONS,
     "Bank 3;Bank 4",
     PANEL_OBJNULL | PANEL_WORLD,
     {"three.png", "four.png"},
     {Id::createFromBank3, Id::createFromBank4}},
    {PROP_CSTEXT, "Store to Bank Objects"},
    {PROP_2BUTTONS,
     "Bank 1;Bank 2",
     PANEL_OBJ,
     {"one.png", "two.png"},
     {Id::getBank1, Id::getBank2}},
    {PROP_2BUTTONS,
     "Bank 3;Bank 4",
     PANEL_OBJ,
     {"three.png", "four.png"},
     {Id::getBank3, Id::getBank4}},
    {PROP_CSTEXT, "Import/Load Bank Objects"},
    {PROP_2BUTTONS,
     "Bank 1;Bank 2",
     PANEL_VOID,
     {"one.png", "two.png"},
     {Id::loadBank1, Id::loadBank2}},
    {PROP_2BUTTONS,
     "Bank 3;Bank 4",
     PANEL_VOID,
     {"three.png", "four.png"},
     {Id::loadBank3, Id::loadBank4}},
    {PROP_CSTEXT, "Basic Operations"},
    {PROP_BUTTON, "Delete", PANEL_OBJ, {}, {Id::deleteSelection}},
    {PROP_BUTTON, "Convert to Added", PANEL_WORLD, {}, {Id::convertToAdded}},
    {PROP_BUTTON, "Convert to World", PANEL_ADDED, {}, {Id::convertToWorld}},
};

const std::vector<Row> modes{
    {PROP_CSTEXT, "Visibility"},
    {PROP_3BUTTONS_CHECK,
     "Interior;Exterior;In Selection",
     PANEL_VOID,
     {"cube_i.png", "cube.png", "cube_s.png"},
     {Id::toggleEmptyObjects, Id::toggleExteriorObjects, Id::toggleCullInSelection},
     {0, -10, -10}},
    {PROP_CSTEXT, "Faces"},
    {PROP_BUTTON, "Delete", PANEL_SELECTFACES, {}, {Id::deleteFaces}},
    {PROP_CSTEXT, "Vertices"},
    {PROP_2BUTTONS,
     "Duplicate;Merge",
     PANEL_SELECTVERTEX,
     {},
     {Id::duplicateVertices, Id::mergeVerticesToSingle}},
    {PROP_CSTEXT, "Multiple Selection"},
    {PROP_BUTTON, "Select by Names", PANEL_VOID, {}, {PendingAction::selectWorldByName}},
};

const std::vector<Row> objectFunctions{
    {PROP_CSTEXT, "Single Object"},
    {PROP_3BUTTONS,
     "Smooth;Invert;Bevel",
     PANEL_OBJ,
     {"linearmesh.png", "invert.png", "round.png"},
     {Id::smoothNormals, Id::invertNormals, Id::bevel}},
    {PROP_3BUTTONS,
     "Tesselate;Rounded;Reduce",
     PANEL_OBJ,
     {"tesselate.png", "round.png", "round.png"},
     {Id::tesselate, Id::tesselateRound, Id::reduce}},
    {PROP_3BUTTONS,
     "Linear;Approx;Full",
     PANEL_OBJ,
     {"linear.png", "linear.png", "linearmesh.png"},
     {Id::linear, Id::linearApprox, Id::linearMesh}},
    {PROP_3BUTTONS,
     "Duplicate;Detach;Optimize",
     PANEL_OBJ,
     {"dup.png", "detach.png", "optim.png"},
     {Id::duplicate, Id::detach, Id::optimize}},
    {PROP_3BUTTONS,
     "Center;Bound;Apply",
     PANEL_OBJ,
     {"center.png", "center.png", "apply.png"},
     {Id::center, Id::bound, Id::apply}},
    {PROP_CSTEXT, "Object specific"},
    {PROP_BUTTON, "Set Texture", PANEL_OBJ, {"tex.png"}, {Id::setTexture}},
    {PROP_CSTEXT, "Between Two Objects"},
    {PROP_2BUTTONS,
     "Merge;Flatten",
     PANEL_SELPREV,
     {"merge.png", "flatten.png"},
     {Id::merge, Id::flatten}},
    {PROP_2BUTTONS,
     "Boolean Add;Boolean Sub",
     PANEL_SELPREV,
     {"add.png", "sub.png"},
     {Id::booleanAdd, Id::booleanSub}},
    {PROP_BUTTON, "Boolean Split", PANEL_SELPREV, {"split.png"}, {Id::booleanSplit}},
};

const std::vector<Row> mapper{
    {PROP_CSTEXT, "Painting"},
    {PROP_2BUTTONS,
     "Size+;Size-",
     PANEL_SPRAY,
     {"size+.png", "size-.png"},
     {steps(changeBrushRadius, 1), steps(changeBrushRadius, -1)}},
    {PROP_2BUTTONS,
     "Opacity+;Opacity-",
     PANEL_SPRAY,
     {"size+.png", "size-.png"},
     {steps(changeBrushStrength, 1), steps(changeBrushStrength, -1)}},
    {PROP_SWITCH, "Texture;BumpMap", PANEL_SPRAY, {"tex.png", "bump.png"}, {changesState}},
    {PROP_BUTTON,
     "Smooth BumpMap",
     PANEL_SPRAYBUMP,
     {},
     {tries(smoothPaintedBumpMap, needs::sprayedRelief)}},
    {PROP_CSTEXT, "Mapper"},
    {PROP_2BUTTONS,
     "Zoom+;Zoom-",
     PANEL_MAPPEREDIT,
     {"zoom+.png", "zoom-.png"},
     {repeated(sets(widenMappingRange)), repeated(sets(narrowMappingRange))}},
    {PROP_3BUTTONS,
     "Fit;Plain;Merge",
     PANEL_MAPPEREDIT,
     {},
     {sets(showSelectedPoints), sets(showWholeTexture),
      edits("merge mapping", mergeSelectedPoints, needs::points)}},
    {PROP_2BUTTONS,
     "Save Coo;Read Coo",
     PANEL_MAPPEREDIT,
     {},
     {tries(storeSelectedPoint, needs::points),
      edits("read mapping", readStoredPoint, needs::points)}},
    {PROP_BUTTON,
     "Apply Planar Mapping",
     PANEL_MAPPEREDIT,
     {},
     {edits("planar mapping", projectSelectedFacesFlat, needs::faces)}},
    {PROP_BUTTON,
     "Duplicate Vertices",
     PANEL_MAPPEREDIT,
     {},
     {edits("detach mapping", detachSelectedMapping, needs::sharedPoints)}},
    {PROP_CSTEXT, "Mapper Functions"},
    {PROP_BUTTON, "Automatic World Mapper", PANEL_OBJ, {}, {Id::mapAllAutomatically}},
    {PROP_BUTTON, "Automatic Object Mapper", PANEL_OBJ, {}, {Id::mapAutomatically}},
    {PROP_BUTTON, "Spherical Mapper", PANEL_OBJ, {}, {Id::mapSpherical}},
    {PROP_BUTTON, "Cylindrical Mapper", PANEL_OBJ, {}, {Id::mapCylindrical}},
    {PROP_BUTTON, "Planar Mapper", PANEL_OBJ, {}, {Id::mapPlanar}},
    {PROP_BUTTON, "Planar Mapper (Bounding Volume Fit)", PANEL_OBJ, {}, {Id::mapPlanarBound}},
    {PROP_BUTTON, "Character Mapper", PANEL_OBJ, {}, {Id::mapCharacter}},
    {PROP_BUTTON, "Painter Mapper", PANEL_OBJ, {}, {Id::mapForPainting}},
    {PROP_BUTTON, "Object Projection Mapper", PANEL_OBJ, {}, {Id::projectMapping}},
};

std::array<ButtonCode, 3> alongEachAxis(const char* action, Result<void> (*change)(Vec3), float by,
                                        const char* hint) {
    const auto along = [=](Vec3 amounts) {
        return edits(
            action, [=] { return change(amounts); }, hint);
    };
    return {along({by, 0, 0}), along({0, by, 0}), along({0, 0, by})};
}

auto movesPivot(float direction) {
    return alongEachAxis("move pivot", movePivotNode, 0.0125f * direction, needs::pivot);
}
auto turnsBone(float direction) {
    return alongEachAxis("pose bone", turnPickedBone, 2 * direction, needs::joint);
}

const std::vector<Row> bonesEdit{
    {PROP_CSTEXT, "Translation"},
    {PROP_3BUTTONS, "X+;Y+;Z+", PANEL_NODING, {"xyz.png", "xyz.png", "xyz.png"}, movesPivot(1)},
    {PROP_3BUTTONS, "X-;Y-;Z-", PANEL_NODING, {"xyz.png", "xyz.png", "xyz.png"}, movesPivot(-1)},
    {PROP_CSTEXT, "Rotation"},
    {PROP_3BUTTONS, "RX+;RY+;RZ+", PANEL_BONES, {"rxyz.png", "rxyz.png", "rxyz.png"}, turnsBone(1)},
    {PROP_3BUTTONS,
     "RX-;RY-;RZ-",
     PANEL_BONES,
     {"rxyz.png", "rxyz.png", "rxyz.png"},
     turnsBone(-1)},
    {PROP_CSTEXT, "Bone scale"},
    {PROP_2BUTTONS,
     "SCALE+;SCALE-",
     PANEL_BONES,
     {},
     {edits(
          "pose bone", [] { return lengthenPickedBone(0.05f); }, needs::jointWithChild),
      edits(
          "pose bone", [] { return lengthenPickedBone(-0.05f); }, needs::jointWithChild)}},
    {PROP_CSTEXT, "Editing"},
    {PROP_BUTTON, "New Pivot", PANEL_NOTBONES, {}, {edits("new pivot", createPivotNode)}},
    {PROP_BUTTON,
     "Delete Pivot",
     PANEL_NODING,
     {},
     {edits("delete pivot", deletePivotNode, needs::pivot)}},
    {PROP_BUTTON,
     "Create Link to Pivot",
     PANEL_NODING,
     {},
     {edits(
         "link pivots", [] { return requestPivotLink(BoneLinkRequest::create); }, needs::pivot)}},
    {PROP_BUTTON,
     "Delete Link to Pivot",
     PANEL_NODING,
     {},
     {edits(
         "link pivots", [] { return requestPivotLink(BoneLinkRequest::remove); }, needs::pivot)}},
    {PROP_CSTEXT, "General"},
    {PROP_BUTTON,
     "Delete temporary nodes",
     PANEL_NODING,
     {},
     {edits("delete pivot", deleteAllPivotNodes)}},
    {PROP_BUTTON,
     "Convert to Temporary Nodes",
     PANEL_BONES,
     {},
     {edits("convert tree", convertTreeToPivotNodes)}},
    {PROP_BUTTON,
     "Convert to Tree",
     PANEL_NODING,
     {},
     {edits("convert tree", convertPivotNodesToTree)}},
    {PROP_CSTEXT, "Attribution"},
    {PROP_BUTTON, "Reset Attribution", PANEL_NODING, {}, {edits("attribution", resetAttribution)}},
    {PROP_BUTTON,
     "Faces/Vertices Attribution",
     PANEL_NODING,
     {},
     {edits("attribution", attributeSelectionToPivot, needs::pivotAndSelection)}},
    {PROP_BUTTON,
     "Smooth Attribution",
     PANEL_NODING,
     {},
     {edits("attribution", smoothAttribution)}},
    {PROP_BUTTON, "Automatic Attribution", PANEL_BONES, {}, {Id::treeWeights}},
    {PROP_CSTEXT, "Generate"},
    {PROP_BUTTON, "Create Biped Character Bones", PANEL_VOID, {}, {Id::newBiped}},
    {PROP_BUTTON, "Create Quadripede Character Bones", PANEL_VOID, {}, {Id::newQuadruped}},
    {PROP_CSTEXT, "Plouk Stuffs"},
    {PROP_BUTTON,
     "Define Pivot as Base Pivot",
     PANEL_NODING,
     {},
     {edits("base pivot", defineBasePivot, needs::pivot)}},
    {PROP_BUTTON_CHECK, "Don't draw Bones and Joints", PANEL_BONES | PANEL_NODING, {}, {sets([] {
         editor.bonesDisplaySwitch = !editor.bonesDisplaySwitch;
     })}},
    {PROP_CSTEXT, "Keyframing"},
    {PROP_3BUTTONS,
     "Get;Set;All",
     PANEL_BONES,
     {},
     {edits("pose bone", loadCurrentBoneKey), edits("bone keys", storeCurrentBoneKey),
      edits("bone keys", storeAllBoneKeys)}},
    {PROP_3BUTTONS,
     "Reset Key;Reset Node;Reset All",
     PANEL_BONES,
     {},
     {edits("pose bone", resetPose), edits("pose bone", resetPickedBone, needs::joint),
      edits("bone keys", clearAllBoneKeys)}},
    {PROP_2BUTTONS,
     "Copy Recurs Node;Paste Recurs Node",
     PANEL_BONES,
     {},
     {tries(copyBoneChain, needs::joint), edits("pose bone", pasteBoneChain, needs::copiedJoint)}},
    {PROP_SLIDER, "Key", PANEL_VOID, {}, {changesState}, {0, 0, 128}},
    {PROP_CSTEXT, "Compilation"},
    {PROP_BUTTON,
     "Create List of Objects to do Morphing",
     PANEL_BONES,
     {},
     {edits("morph list", createMorphList)}},
    {PROP_BUTTON,
     "Replace Skin by Generated Stick Puppet",
     PANEL_NODING,
     {},
     {edits("puppet", replaceSkinByStickPuppet, needs::links)}},
    {PROP_BUTTON,
     "Replace Skin by Bank 1 Stick Puppet",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceSkinByBankPuppet(0); }, needs::linksAndBank)}},
    {PROP_BUTTON,
     "Replace Skin by Bank 2 Stick Puppet",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceSkinByBankPuppet(1); }, needs::linksAndBank)}},
    {PROP_BUTTON,
     "Replace Skin by Bank 3 Stick Puppet",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceSkinByBankPuppet(2); }, needs::linksAndBank)}},
    {PROP_BUTTON,
     "Replace Skin by Bank 4 Stick Puppet",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceSkinByBankPuppet(3); }, needs::linksAndBank)}},
    {PROP_CSTEXT, "Usefull stuffs"},
    {PROP_BUTTON,
     "Keyframe Interpolation prev/next",
     PANEL_BONES,
     {},
     {edits("pose bone", interpolateNeighbourKeys, needs::innerKey)}},
    {PROP_BUTTON,
     "Insert Keyframe Interpolation prev/next",
     PANEL_BONES,
     {},
     {edits("bone keys", insertBoneKey, needs::innerKey)}},
    {PROP_BUTTON,
     "Replace object with Bank 1",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceMeshByBankObject(0); }, needs::bank)}},
    {PROP_BUTTON,
     "Replace object with Bank 2",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceMeshByBankObject(1); }, needs::bank)}},
    {PROP_BUTTON,
     "Replace object with Bank 3",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceMeshByBankObject(2); }, needs::bank)}},
    {PROP_BUTTON,
     "Replace object with Bank 4",
     PANEL_NODING,
     {},
     {edits(
         "puppet", [] { return replaceMeshByBankObject(3); }, needs::bank)}},
    {PROP_BUTTON,
     "Clean Secondary Weights and Indices",
     PANEL_NODING,
     {},
     {edits("attribution", cleanSecondaryWeights)}},
    {PROP_BUTTON, "Dump", PANEL_BONES | PANEL_NODING, {}, {PanelHandler{dumpSkin}}},
    {PROP_BUTTON, "Poke Indices", PANEL_BONES | PANEL_NODING, {}, {Id::pokeBone}},
    {PROP_2BUTTONS,
     "Backup;Restore",
     PANEL_BONES,
     {},
     {PanelHandler{backUpSkeleton}, PendingAction::keyframeTransformation}},
    {PROP_BUTTON,
     "Delete Frame",
     PANEL_BONES | PANEL_NODING,
     {},
     {edits("bone keys", deleteBoneKey)}},
    {PROP_CSTEXT, "Files"},
    {PROP_2BUTTONS,
     "Save;Load",
     PANEL_BONES,
     {},
     {PendingAction::exportBoneTree, PendingAction::importBoneTree}},
    {PROP_CSTEXT, "Informations"},
    {PROP_CTEXT, "Act: <none>"},
    {PROP_CTEXT, ". . ."},
    {PROP_CTEXT, ". . ."},
    {PROP_CTEXT, "Mode : <none>"},
    {PROP_CTEXT, "Key number: 0"},
};

const std::vector<Row> eventsAttribs{
    {PROP_CSTEXT, "Store Position"},
    {PROP_2BUTTONS,
     "Position 1;Position 2",
     PANEL_ADDED,
     {"one.png", "two.png"},
     {Id::storePosition1, Id::storePosition2}},
    {PROP_2BUTTONS,
     "Position 3;Position 4",
     PANEL_ADDED,
     {"three.png", "four.png"},
     {Id::storePosition3, Id::storePosition4}},
    {PROP_CSTEXT, "Read Position"},
    {PROP_2BUTTONS,
     "Position 1;Position 2",
     PANEL_ADDED,
     {"one.png", "two.png"},
     {Id::readPosition1, Id::readPosition2}},
    {PROP_2BUTTONS,
     "Position 3;Position 4",
     PANEL_ADDED,
     {"three.png", "four.png"},
     {Id::readPosition3, Id::readPosition4}},
    {PROP_CSTEXT, "Physic Links"},
    {PROP_2BUTTONS, "Static;Dynamic", PANEL_ADDED, {}, {Id::staticPhysicLink, Id::physicLink}},
    {PROP_2BUTTONS,
     "Deformable;Deformable Wind",
     PANEL_ADDED,
     {},
     {Id::deformable, Id::deformableWind}},
    {PROP_CSTEXT, "World Objects Attribs"},
    {PROP_3BUTTONS_CHECK,
     "Empty;Plain;Exterior",
     PANEL_WORLD,
     {},
     {kind(kindInterior), kind(kindPlain), kind(kindExterior)}},
    {PROP_CSTEXT, "World Objects Additionnal Attribs"},
    {PROP_3BUTTONS_CHECK,
     "Dynamic;Unbreakable;Fixed",
     PANEL_ADDED,
     {},
     {kind(kindDynamic), kind(kindUnbreakable), kind(kindFixed)}},
    {PROP_2BUTTONS_CHECK, "Glass;Anim", PANEL_ADDED, {}, {kind(kindGlass), kind(kindAnimated)}},
    {PROP_3BUTTONS_CHECK,
     "Cube;Mesh;Full Mesh",
     PANEL_ADDED,
     {},
     {shape(propBox), shape(propMesh), shape(propFullMesh)}},
};

const std::vector<Row> metaballs{
    {PROP_CSTEXT, "Create metaballs"},
    {PROP_2BUTTONS,
     "Add;Sub",
     PANEL_VOID,
     {"addm.png", "subm.png"},
     {Id::createMetaball, Id::createSubMetaball}},
    {PROP_CSTEXT, "Compilation"},
    {PROP_BUTTON, "Compile the metaballs", PANEL_VOID, {}, {Id::compileMetaballs}},
    {PROP_CSTEXT, "Parameters"},
    {PROP_SLIDER, "Div", PANEL_VOID, {}, {changesState}, {25, 0, 100}},
};

// Sliders, switches and texts get their values from animation_rows.h.
Row setting(PanelItemType type, std::string_view name, SliderStart start = {}) {
    return {type, name, PANEL_VOID, {}, {changesState}, start};
}

PanelHandler stores(Result<void> (*store)(bool following)) {
    return edits(
        "store key", [=] { return store(storesFollowingKeys()); }, needs::keys);
}

const std::vector<Row> animation{
    setting(PROP_SWITCH, "3D Grid;No Grid"),
    setting(PROP_SLIDER, "Dist", {768, 100, 1000}),
    {PROP_SEPARATOR},
    setting(PROP_SLIDER, "Key"),
    setting(PROP_SLIDER, "Prev"),
    {PROP_TEXT},
    {PROP_2BUTTONS,
     "Interpolation;Interpolation Camera",
     PANEL_VOID,
     {},
     {edits("interpolate keys", interpolateObjectAnimationKeys, needs::keysBetween),
      edits("interpolate keys", interpolateCameraAnimationKeys, needs::keysBetween)}},
    {PROP_3BUTTONS,
     "Reset Object;Reset Camera;Start",
     PANEL_VOID,
     {},
     {edits("reset keys", resetSelectedObjectAnimationKeys, needs::keysAndObject),
      edits("reset keys", resetCameraAnimationKeys, needs::keys),
      edits("set start", setSelectedObjectAnimationStart, needs::keysAndObject)}},
    setting(PROP_SLIDER, "Spd",
            {slowestAnimationSpeed, slowestAnimationSpeed, fastestAnimationSpeed}),
    {PROP_TEXT},
    setting(PROP_SLIDER, "Nb"),
    {PROP_TEXT},
    {PROP_BUTTON,
     "Store this to animation Key",
     PANEL_VOID,
     {},
     {stores(storeObjectsAnimationKey)}},
    {PROP_BUTTON,
     "Store camera to animation Key",
     PANEL_VOID,
     {},
     {stores(storeCameraAnimationKey)}},
    {PROP_BUTTON,
     "Reset all keys",
     PANEL_VOID,
     {},
     {edits("reset keys", resetAllAnimationKeys, needs::keys)}},
    {PROP_SWITCH, "Play Animation;Stop", PANEL_VOID, {"cube.png", "anim.png"}, {changesState}},
    {PROP_SEPARATOR},
    setting(PROP_SWITCH, "Don't draw grid;Draw Grid"),
    setting(PROP_SWITCH, "Don't show Anim infos;Show Anim infos"),
    setting(PROP_SWITCH, "Don't execute script;Execute Script"),
    setting(PROP_SWITCH, "Loop Animation;Single Play"),
    setting(PROP_SWITCH, "Don't show Lights;Show Lights"),
    setting(PROP_SWITCH, "Don't show Object Info;Show Object Info"),
    setting(PROP_SWITCH, "Don't show Environment;Show Environment"),
    setting(PROP_SWITCH, "No Camera Animation;Camera Animation"),
    {PROP_BUTTON,
     "Calculate Script Animation",
     PANEL_VOID,
     {},
     {PendingAction::calculateScriptAnimation}},
    setting(PROP_SWITCH, "Single Key;Following Keys"),
    {PROP_2BUTTONS,
     "Load Anim;Save Anim",
     PANEL_VOID,
     {},
     {PendingAction::importAnimation, PendingAction::exportAnimation}},
};

const std::vector<Row> keyboardShortcuts(23, Row{PROP_TEXT});

void addBuiltinPanel(std::string_view title, const std::vector<Row>& rows) {
    Panel& panel = panelList.push();
    panel.name = title;
    panel.font = &panelFont;
    panel.device = &panelRenderDevice;
    for (const Row& row : rows) {
        PanelItem& item = panel.items.push();
        item.name = row.name;
        item.type = row.type;
        item.drawing = row.drawing;
        for (int k = 0; k < 3; ++k) item.icons[k] = row.icons[k];
        for (int k = 0; k < 3; ++k) item.commands[k] = row.commands[k].number;
        for (int k = 0; k < 3; ++k) item.handlers[k] = row.commands[k].handler;
        item.var = row.start.var;
        item.st1 = row.start.st1;
        item.st2 = row.start.st2;
    }
}

} // namespace

Result<void> defineBuiltinPanels() {
    releasePanels();
    addBuiltinPanel("Informations", informations);
    addBuiltinPanel("Options Viewer", optionsViewer);
    addBuiltinPanel("Create Objects", createObjects);
    addBuiltinPanel("Modes", modes);
    addBuiltinPanel("Object Functions", objectFunctions);
    addBuiltinPanel("Mapper/Painting", mapper);
    addBuiltinPanel("Bones Edit", bonesEdit);
    addBuiltinPanel("Events/Animations/Attribs", eventsAttribs);
    addBuiltinPanel("Metaballs Generation", metaballs);
    addBuiltinPanel("Render Parameters / Animations", animation);
    auto userPanels = loadUserPanels();
    addBuiltinPanel("Keyboard shortcuts", keyboardShortcuts);
    return userPanels;
}

void releasePanels() {
    releaseUserPanels();
    panelList.clear();
    panelScroll = panelScrollStart;
}

Panel* findPanelByName(std::string_view title) {
    Panel* found = nullptr;
    for (int i = 0; i < panelList.count(); ++i)
        if (Panel* panel = panelList.at(i); !panel->userPanel && panel->name == title)
            found = panel;
    return found;
}

int metaballDivisions() {
    constexpr int row = panelRows::metaballs::divisions;
    const Panel* panel = findPanelByName("Metaballs Generation");
    return panel ? panel->items.at(row)->var : metaballs[row].start.var;
}

} // namespace korvane
