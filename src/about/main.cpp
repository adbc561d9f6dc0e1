// about [--continue] [TITLE]: shows the help pages in a window. With --continue they open where
// they were left the last time.
#include <string_view>

#include "about/page_viewer.h"
#include "platform/files.h"

int main(int count, char** arguments) {
    using namespace korvane;
    const bool continues = count > 1 && arguments[1] == std::string_view("--continue");
    const int titleStart = continues ? 2 : 1;
    std::string viewerTitle;
    for (int i = titleStart; i < count; ++i) {
        if (i > titleStart) viewerTitle += ' ';
        viewerTitle += arguments[i];
    }
    if (viewerTitle.empty()) viewerTitle = "About...";

    const WindowSystem windows;
    const std::string pages = "Tutoriaux/", placeFile = programFolder() + "/last_page.txt";
    PageViewer viewer(viewerTitle, isFolder(pages) ? pages : programFolder() + "/" + pages);
    viewer.openStartPage(continues ? readPagePlace(placeFile) : PagePlace());
    viewer.runViewerMessageLoop();
    // Where it cannot be kept, the next reader begins with the title page.
    if (continues) static_cast<void>(writePagePlace(placeFile, viewer.place()));
}
