// The main window and what it is divided into.
//
//     windows = std::make_unique<EditorWindows>(mainWindowProc);
//     windows->viewWindow.invalidate();
#pragma once

#include <memory>
#include <string>

#include "editor/editor_state.h"
#include "editor/scene_path.h"
#include "platform/text_edit.h"
#include "platform/toolbar.h"
#include "platform/window.h"

namespace korvane {

constexpr int minWindowWidth = 1055, minWindowHeight = 750;

struct EditorWindows {
    explicit EditorWindows(const WindowProcedure& procedure);

    Window mainWindow;
    Toolbar toolbar;
    Window viewWindow{&mainWindow};              // the 3D view
    Window texturesWindow{&mainWindow};          // the strip of texture thumbnails
    Window userOptionsWindow{&mainWindow};       // the side panels
    Window animationScriptWindow{&mainWindow};   // beside the view
    std::unique_ptr<TextEdit> scriptEditControl; // covers it while it is shown, and is made then
};
inline std::unique_ptr<EditorWindows> windows;

struct Area {
    int x = 0, y = 0, width = 0, height = 0;

    friend bool operator==(const Area&, const Area&) = default;
};

struct WindowLayout {
    Area view, textures, userOptions, animationScript;
};

// How an inside of that size is divided among the areas that the editor shows.
WindowLayout computeLayout(PixelSize inside);

void layoutChildWindows();

// Asks for a paint when somebody in the editor wants one.
void invalidateOnRequest();

CursorArea getCursorArea();
Window* areaWindow(CursorArea area); // null for areaNone

// With the name of the scene file, or without. The scene is looked for and saved there from now on.
void setMainWindowTitle(const std::string& path = {});

// For a file that came into the scene, which keeps its own.
void showInTitle(const std::string& path);

} // namespace korvane
