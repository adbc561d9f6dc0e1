#include "view/panels/builtin_panels.h"

#include "editor/editor_state.h"
#include "view/panels/user_panels.h"

namespace korvane {
namespace {

Panel& addBuiltinPanel(std::string_view title, const PanelRowList& rows) {
    Panel& panel = panelList.push();
    panel.name = title;
    panel.font = &panelFont;
    panel.device = &panelRenderDevice;
    for (const PanelItem& row : rows) panel.items.push(row);
    return panel;
}

} // namespace

Result<void> defineBuiltinPanels() {
    releasePanels();
    addBuiltinPanel("Informations", informationsRows());
    addBuiltinPanel("Options Viewer", optionsViewerRows()).press = [] {
        editor.cameraPanOffset = {};
    };
    addBuiltinPanel("Create Objects", createObjectsRows());
    addBuiltinPanel("Modes", modesRows());
    addBuiltinPanel("Object Functions", objectFunctionsRows());
    addBuiltinPanel("Mapper/Painting", mapperRows());
    addBuiltinPanel("Bones Edit", bonesRows());
    addBuiltinPanel("Events/Animations/Attribs", attribsRows());
    addBuiltinPanel("Metaballs Generation", metaballsRows());
    addBuiltinPanel("Render Parameters / Animations", animationRows());
    auto userPanels = loadUserPanels();
    addBuiltinPanel("Keyboard shortcuts", shortcutsRows());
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

} // namespace korvane
