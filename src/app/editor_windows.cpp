#include "app/editor_windows.h"

#include <algorithm>
#include <utility>

#include "app/editor_toolbar.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "view/panels/panel_picture.h"

namespace korvane {
namespace {

constexpr int panelColumnWidth = 290;
constexpr int texturePanelHeight = 160;

void place(auto& window, const Area& area) { window.move(area.x, area.y, area.width, area.height); }

bool holdsCursor(const Window& window) {
    const auto [x, y] = cursorPosition(window);
    const auto [width, height] = window.size();
    return x > 0 && y > 0 && x < width && y < height;
}

} // namespace

EditorWindows::EditorWindows(const WindowProcedure& procedure)
    : mainWindow({.title = "Korvane",
                  .icon = programFolder() + "/Data/korvane.png",
                  .width = std::max(settings.windowSizeX, minWindowWidth),
                  .height = std::max(settings.windowSizeY, minWindowHeight),
                  .procedure = procedure,
                  .minimumWidth = minWindowWidth,
                  .minimumHeight = minWindowHeight,
                  .maximised = settings.windowStyleFlag}),
      toolbar(mainWindow, toolbarButtons(), programFolder() + "/Data/toolbar.png") {}

WindowLayout computeLayout(PixelSize inside) {
    const int strip = editor.texturePanelVisible ? texturePanelHeight : 0;
    const int panels = editor.panelsVisible ? panelColumnWidth : 0;
    const int work = inside.width - panels;
    const int script = editor.scriptWindowShown ? int(work * 2.25f / 5) : 0;
    const int view = work - script, height = inside.height - toolbarHeight - strip;
    return {.view = {0, toolbarHeight, view, height},
            .textures = {0, inside.height - strip, work, strip},
            .userOptions = {work, toolbarHeight, panels, inside.height - toolbarHeight},
            .animationScript = {view, toolbarHeight, script, height}};
}

void layoutChildWindows() {
    const WindowLayout layout = computeLayout(windows->mainWindow.size());
    place(windows->viewWindow, layout.view);
    place(windows->texturesWindow, layout.textures);
    place(windows->userOptionsWindow, layout.userOptions);
    place(windows->animationScriptWindow, layout.animationScript);
    if (editor.scriptWindowShown && windows->scriptEditControl)
        place(*windows->scriptEditControl, layout.animationScript);
    ++panelPictureEdition;
}

void invalidateOnRequest() {
    if (std::exchange(editor.paintRequested, false)) windows->mainWindow.invalidate();
}

CursorArea getCursorArea() {
    for (const CursorArea area : {areaView, areaPanels, areaTextures, areaScript})
        if (holdsCursor(*areaWindow(area))) return area;
    return areaNone;
}

Window* areaWindow(CursorArea area) {
    switch (area) {
    case areaView: return &windows->viewWindow;
    case areaPanels: return &windows->userOptionsWindow;
    case areaTextures: return &windows->texturesWindow;
    case areaScript: return &windows->animationScriptWindow;
    default: return nullptr;
    }
}

void setMainWindowTitle(const std::string& path) {
    currentScenePath = path;
    if (path.empty()) sceneUserBlock.clear();
    showInTitle(path);
}

void showInTitle(const std::string& path) {
    titlePath = path;
    windows->mainWindow.setTitle(path.empty() ? "Korvane" : "Korvane \"" + path + "\"");
}

} // namespace korvane
