#include "editing/brush_commands.h"
#include "editing/uv_commands.h"
#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

constexpr auto needsRelief = "Spray on a bump map first.";
constexpr auto needsPoints = "Select points in \"Mapping Edition\" first.";
constexpr auto needsFaces = "Select faces first.";
constexpr auto needsSharedPoints = "No selected face shares a vertex with another.";

PanelHandler steps(void (*change)(int), int direction) {
    return repeated(sets([=] { change(direction); }));
}

} // namespace

PanelRowList mapperRows() {
    using Id = CommandId;
    return {
        heading("Painting"),
        buttons(PANEL_SPRAY, {{"Size+", steps(changeBrushRadius, 1), "size+.png"},
                              {"Size-", steps(changeBrushRadius, -1), "size-.png"}}),
        buttons(PANEL_SPRAY, {{"Opacity+", steps(changeBrushStrength, 1), "size+.png"},
                              {"Opacity-", steps(changeBrushStrength, -1), "size-.png"}}),
        choice("Texture;BumpMap", editor.paintTargetBump, PANEL_SPRAY, {"tex.png", "bump.png"}),
        buttons(PANEL_SPRAYBUMP, {{"Smooth BumpMap", tries(smoothPaintedBumpMap, needsRelief)}}),
        heading("Mapper"),
        buttons(PANEL_MAPPEREDIT, {{"Zoom+", repeated(sets(widenMappingRange)), "zoom+.png"},
                                   {"Zoom-", repeated(sets(narrowMappingRange)), "zoom-.png"}}),
        buttons(PANEL_MAPPEREDIT,
                {{"Fit", sets(showSelectedPoints)},
                 {"Plain", sets(showWholeTexture)},
                 {"Merge", edits("merge mapping", mergeSelectedPoints, needsPoints)}}),
        buttons(PANEL_MAPPEREDIT,
                {{"Save Coo", tries(storeSelectedPoint, needsPoints)},
                 {"Read Coo", edits("read mapping", readStoredPoint, needsPoints)}}),
        buttons(PANEL_MAPPEREDIT,
                {{"Apply Planar Mapping",
                  edits("planar mapping", projectSelectedFacesFlat, needsFaces)}}),
        buttons(PANEL_MAPPEREDIT,
                {{"Duplicate Vertices",
                  edits("detach mapping", detachSelectedMapping, needsSharedPoints)}}),
        heading("Mapper Functions"),
        buttons(PANEL_OBJ, {{"Automatic World Mapper", Id::mapAllAutomatically}}),
        buttons(PANEL_OBJ, {{"Automatic Object Mapper", Id::mapAutomatically}}),
        buttons(PANEL_OBJ, {{"Spherical Mapper", Id::mapSpherical}}),
        buttons(PANEL_OBJ, {{"Cylindrical Mapper", Id::mapCylindrical}}),
        buttons(PANEL_OBJ, {{"Planar Mapper", Id::mapPlanar}}),
        buttons(PANEL_OBJ, {{"Planar Mapper (Bounding Volume Fit)", Id::mapPlanarBound}}),
        buttons(PANEL_OBJ, {{"Character Mapper", Id::mapCharacter}}),
        buttons(PANEL_OBJ, {{"Painter Mapper", Id::mapForPainting}}),
        buttons(PANEL_OBJ, {{"Object Projection Mapper", Id::projectMapping}}),
    };
}

} // namespace korvane
