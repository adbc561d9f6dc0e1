// about [TITLE]: shows the help pages in a window.
#include "about/page_viewer.h"
#include "platform/files.h"

int main(int count, char** arguments) {
    using namespace korvane;
    std::string viewerTitle;
    for (int i = 1; i < count; ++i) {
        if (i > 1) viewerTitle += ' ';
        viewerTitle += arguments[i];
    }
    if (viewerTitle.empty()) viewerTitle = "About...";

    const WindowSystem windows;
    const std::string pages = "Tutoriaux/";
    PageViewer viewer(viewerTitle, isFolder(pages) ? pages : programFolder() + "/" + pages);
    viewer.openStartPage();
    viewer.runViewerMessageLoop();
}
