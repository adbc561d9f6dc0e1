#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {

PanelRowList modesRows() {
    using Id = CommandId;
    return {
        heading("Visibility"),
        checkButtons(PANEL_VOID, {{"Interior", Id::toggleEmptyObjects,
                                   [] { return editor.emptyObjectsVisible; }, "cube_i.png"},
                                  {"Exterior", Id::toggleExteriorObjects,
                                   [] { return editor.exteriorObjectsVisible; }, "cube.png"},
                                  {"In Selection", Id::toggleCullInSelection,
                                   [] { return editor.cullInSelection; }, "cube_s.png"}}),
        heading("Faces"),
        buttons(PANEL_SELECTFACES, {{"Delete", Id::deleteFaces}}),
        heading("Vertices"),
        buttons(PANEL_SELECTVERTEX, {{"Duplicate", Id::duplicateVertices}, //
                                     {"Merge", Id::mergeVerticesToSingle}}),
        heading("Multiple Selection"),
        buttons(PANEL_VOID, {{"Select by Names", Id::selectWorldByName}}),
    };
}

} // namespace korvane
