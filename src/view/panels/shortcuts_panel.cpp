#include <array>

#include "editor/editor_state.h"
#include "view/panels/builtin_panels.h"
#include "view/panels/panel_rows.h"

namespace korvane {
namespace {

using ShortcutSet = std::array<const char*, 21>;

constexpr ShortcutSet generalShortcuts{
    "F1: Toggle Texture Window",
    "F2: Toggle Panels",
    "F3: Toggle Animation",
    "F4: Toggle Undo",
    "F5: Toggle Shadows",
    "F6: Edit/Compile Script",
    "SPACE: increase move",
    "PAGE UP/DOWN: Decals",
    "ARROWS: Decals",
    "Macros S:(save) D:(del) M:(play)",
    "CTRL + 0..9: Object Functions",
    "CTRL-Z: undo",
    "CTRL-A: select all",
    "CTRL-Q: unselect",
    "H+PAGE(UP/DOWN): Bones key +/-",
    "K+PAGE(UP/DOWN): Morph key +/-",
    "CTRL-UP: prev object",
    "CTRL-DOWN: next object",
    "TAB: cycle objects",
    "SPACE: higher step move / quad selection",
    "'X': Double Select",
};
constexpr ShortcutSet vertexSelectionShortcuts{};
constexpr ShortcutSet faceCreationShortcuts{"", "", "", "CTRL-Z: undo"};
constexpr ShortcutSet mappingShortcuts{
    "'Z'+PAGEDOWN: zoom",
    "'Z'+PAGEUP: unzoom",
    "",
    "SPACE: zoom on selected",
    "RETURN: unzoom",
    "",
    "MOUSE LEFT BUTTON: select",
    "MOUSE RIGHT BUTTON: move coo.",
    "",
    "'D': detach vertices",
    "'P': apply planar mapping",
    "'RETURN': fit screen",
    "'SPACE': zoom selection",
    "'Z' + PGUP/PGDOWN : zoom in/out",
};
constexpr ShortcutSet paintingShortcuts{"key 'b' + ...",         "",
                                        "PAGEUP: spray width--", "PAGEDOWN: spray width++",
                                        "LEFT: opacity--",       "RIGHT: opacity++"};
constexpr ShortcutSet faceSelectionShortcuts{
    "SHIFT: single select",
    "CTRL: select element",
    "CTRL-TAB: add element",
    "SPACE: quad selection",
    "SPACE-ALTGR: unselect",
    "CTRL-SHIFT: deselect face",
    "",
    "Face selection brings functions",
    "to develop meshes like:",
    "'E': Extrude",
    "or Context menu / Face Ops",
};

const ShortcutSet& currentShortcuts() {
    if (editor.texturePaintingMode) return paintingShortcuts;
    if (editor.mappingViewShown) return mappingShortcuts;
    if (editor.faceSelectionMode) return faceSelectionShortcuts;
    if (editor.faceCreationMode) return faceCreationShortcuts;
    if (editor.vertexSelectionMode) return vertexSelectionShortcuts;
    return generalShortcuts;
}

} // namespace

PanelRowList shortcutsRows() {
    PanelRowList rows{text("")};
    for (size_t i = 0; i < std::tuple_size_v<ShortcutSet>; ++i)
        rows.push_back(text([i]() -> std::string {
            const char* const shortcut = currentShortcuts()[i];
            return shortcut ? shortcut : "";
        }));
    rows.push_back(text(""));
    return rows;
}

} // namespace korvane
