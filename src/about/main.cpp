// about [TITLE]: shows the help pages in a window.
#include "about/page_viewer.h"
#include "platform/files.h"

int main(int count, char** arguments) {
    using namespace korvane;
    std::string title;
    for (int i = 1; i < count; ++i) {
        if (i > 1) title += ' ';
        title += arguments[i];
    }
    if (title.empty()) title = "About...";

    const WindowSystem windows;
    const std::string pages = "Tutoriaux/";
    PageViewer viewer(title, isFolder(pages) ? pages : programFolder() + "/" + pages);
    viewer.openStartPage();
    viewer.runViewerMessageLoop();
}
