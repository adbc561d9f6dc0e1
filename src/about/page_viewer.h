// The viewer's one window: it shows a page, scrolls it and follows its links.
#pragma once

#include <string>

#include "about/page_renderer.h"
#include "platform/window.h"

namespace korvane {

// Where somebody reads.
struct PagePlace {
    std::string page = "about.html"; // of the folder
    int row = 0;                     // at the top of the window
};

// A place that was kept in a file; the title page when there is none.
PagePlace readPagePlace(const std::string& path);
Result<void> writePagePlace(const std::string& path, const PagePlace& place);

class PageViewer {
public:
    // `folder` holds the pages and ends with a slash.
    PageViewer(const std::string& title, const std::string& folder);

    void openStartPage(const PagePlace& place = {});

    // Shows another page of the folder. A name that leads nowhere changes nothing.
    Result<void> openPage(const std::string& name);

    // Returns when the user wants no more of it.
    void runViewerMessageLoop();

    void viewerWindowProc(const Message& message);

    const PageDocument& page() const { return thePage_; }
    PagePlace place() const;
    int scrollOffset() const { return scrollOffset_; }
    bool quitRequested() const { return quitRequested_; }

private:
    void pushScroll(int step);
    void scrollOneFrame();
    void paintViewerFrame();
    void pressLeftButton(int x, int y);
    void showCursor();
    const LinkItem* linkAt(int x, int y) const;

    int clientWidth_, clientHeight_;
    PageRenderer thePage_;
    Window windowHandle_;
    int scrollOffset_ = 0;   // the page row at the top of the window
    int scrollVelocity_ = 0; // rows a frame
    int mouseX_ = -1, mouseY_ = -1;
    bool quitRequested_ = false;
};

} // namespace korvane
