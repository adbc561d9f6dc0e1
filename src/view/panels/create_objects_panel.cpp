#include "editor/command_ids.h"
#include "editor/editor_state.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {

namespace {

// New objects belong to the world, so there are none while added objects are edited.
PanelItem creates(const std::vector<PanelButton>& row) {
    constexpr int creation = PANEL_OBJNULL | PANEL_WORLD;
    PanelItem item = buttons(creation, row);
    item.show = [](PanelItem& shown) { shown.drawing = editor.addedObjectMode ? 0 : creation; };
    return item;
}

} // namespace

PanelRowList createObjectsRows() {
    using Id = CommandId;
    return {
        heading("Primitives"),
        creates({{"Cube", Id::createCube, "cube.png"},
                 {"Cylindre", Id::createCylinder, "cylindre.png"},
                 {"Tunnel", Id::createTunnel, "tunnel.png"}}),
        creates({{"Cone", Id::createCone, "cone.png"},
                 {"Prism", Id::createPrism, "prism.png"},
                 {"Arc", Id::createArc, "arc.png"}}),
        creates({{"Sphere", Id::createSphere, "sphere.png"},
                 {"Triangle", Id::createTriangleSphere, "sphere.png"},
                 {"Tore", Id::createTorus, "tore.png"}}),
        creates({{"Stairs", Id::createStairs, "stairs.png"},
                 {"Turning", Id::createTurningStairs, "turningstairs.png"},
                 {"Halfpipe", Id::createHalfPipe, "half.png"}}),
        creates({{"Exterior Grid", Id::createGrid, "grid.png"}}),
        heading("Create from Bank Objects"),
        creates({{"Bank 1", Id::createFromBank1, "one.png"},
                 {"Bank 2", Id::createFromBank2, "two.png"}}),
        creates({{"Bank 3", Id::createFromBank3, "three.png"},
                 {"Bank 4", Id::createFromBank4, "four.png"}}),
        heading("Store to Bank Objects"),
        buttons(PANEL_OBJ, {{"Bank 1", Id::getBank1, "one.png"}, //
                            {"Bank 2", Id::getBank2, "two.png"}}),
        buttons(PANEL_OBJ, {{"Bank 3", Id::getBank3, "three.png"}, //
                            {"Bank 4", Id::getBank4, "four.png"}}),
        heading("Import/Load Bank Objects"),
        buttons(PANEL_VOID, {{"Bank 1", Id::loadBank1, "one.png"}, //
                             {"Bank 2", Id::loadBank2, "two.png"}}),
        buttons(PANEL_VOID,
                {{"Bank 3", Id::loadBank3, "three.png"}, {"Bank 4", Id::loadBank4, "four.png"}}),
        heading("Basic Operations"),
        buttons(PANEL_OBJ, {{"Delete", Id::deleteSelection}}),
        buttons(PANEL_WORLD, {{"Convert to Added", Id::convertToAdded}}),
        buttons(PANEL_ADDED, {{"Convert to World", Id::convertToWorld}}),
    };
}

} // namespace korvane
