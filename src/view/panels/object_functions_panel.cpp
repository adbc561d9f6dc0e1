#include "editor/command_ids.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {

PanelRowList objectFunctionsRows() {
    using Id = CommandId;
    return {
        heading("Single Object"),
        buttons(PANEL_OBJ, {{"Smooth", Id::smoothNormals, "linearmesh.png"},
                            {"Invert", Id::invertNormals, "invert.png"},
                            {"Bevel", Id::bevel, "round.png"}}),
        buttons(PANEL_OBJ, {{"Tesselate", Id::tesselate, "tesselate.png"},
                            {"Rounded", Id::tesselateRound, "round.png"},
                            {"Reduce", Id::reduce, "round.png"}}),
        buttons(PANEL_OBJ, {{"Linear", Id::linear, "linear.png"},
                            {"Approx", Id::linearApprox, "linear.png"},
                            {"Full", Id::linearMesh, "linearmesh.png"}}),
        buttons(PANEL_OBJ, {{"Duplicate", Id::duplicate, "dup.png"},
                            {"Detach", Id::detach, "detach.png"},
                            {"Optimize", Id::optimize, "optim.png"}}),
        buttons(PANEL_OBJ, {{"Center", Id::center, "center.png"},
                            {"Bound", Id::bound, "center.png"},
                            {"Apply", Id::apply, "apply.png"}}),
        heading("Object specific"),
        buttons(PANEL_OBJ, {{"Set Texture", Id::setTexture, "tex.png"}}),
        heading("Between Two Objects"),
        buttons(PANEL_SELPREV, {{"Merge", Id::merge, "merge.png"}, //
                                {"Flatten", Id::flatten, "flatten.png"}}),
        buttons(PANEL_SELPREV, {{"Boolean Add", Id::booleanAdd, "add.png"},
                                {"Boolean Sub", Id::booleanSub, "sub.png"}}),
        buttons(PANEL_SELPREV, {{"Boolean Split", Id::booleanSplit, "split.png"}}),
    };
}

} // namespace korvane
