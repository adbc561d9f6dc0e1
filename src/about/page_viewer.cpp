#include "about/page_viewer.h"

#include <algorithm>

#include "about/html_parser.h"
#include "about/page_text.h"
#include "platform/files.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr int wantedWidth = 600, wantedHeight = 800;

// One notch or key press scrolls by 259 rows in 22 frames, ever more slowly.
constexpr int scrollPush = 25;
constexpr float scrollFriction = 0.95f;
constexpr int rowsBelowPage = 32;

} // namespace

PagePlace readPagePlace(const std::string& path) {
    const auto bytes = readFile(path);
    if (!bytes) return {};
    const std::string text(bytes->begin(), bytes->end());
    const size_t end = std::min(text.find('\n'), text.size());
    return {text.substr(0, end), parseSmallNumber(text.substr(std::min(end + 1, text.size())))};
}

Result<void> writePagePlace(const std::string& path, const PagePlace& place) {
    return writeFile(path, bytesOfText(place.page + '\n' + std::to_string(place.row)));
}

PageViewer::PageViewer(const std::string& title, const std::string& folder)
    : clientWidth_(std::min(wantedWidth, desktopSize().width)),
      clientHeight_(std::min(wantedHeight, desktopSize().height)), thePage_(clientWidth_),
      windowHandle_({.title = title,
                     .icon = programFolder() + "/Data/korvane.png",
                     .width = clientWidth_,
                     .height = clientHeight_,
                     .procedure = [this](const Message& message) { viewerWindowProc(message); }}) {
    thePage_.folder = folder;
}

void PageViewer::openStartPage(const PagePlace& place) {
    if (openPage(place.page)) {
        scrollOffset_ = place.row;
    } else if (const auto opened = openPage(PagePlace().page); !opened) {
        thePage_.clearPageItems();
        thePage_.createPageItem<TextItem>().text = "There is no page to show: " + opened.reason();
        thePage_.bindFontsAndStyles();
    }
    windowHandle_.show();
}

Result<void> PageViewer::openPage(const std::string& name) {
    if (auto loaded = loadPageFile(thePage_, name); !loaded) return loaded;
    thePage_.bindFontsAndStyles();
    thePage_.layoutAndDrawPage(); // scrolling goes by its height
    scrollOffset_ = 0;
    scrollVelocity_ = 0;
    windowHandle_.invalidate();
    return {};
}

PagePlace PageViewer::place() const {
    return {thePage_.pagePath.substr(std::min(thePage_.folder.size(), thePage_.pagePath.size())),
            scrollOffset_};
}

void PageViewer::runViewerMessageLoop() {
    while (!quitRequested_)
        if (const auto message = takeMessage()) dispatchMessage(*message);
}

void PageViewer::viewerWindowProc(const Message& message) {
    switch (message.id) {
    case WM_PAINT:
        scrollOneFrame();
        paintViewerFrame();
        if (scrollVelocity_) windowHandle_.invalidate();
        showCursor(); // another link may have come under the pointer
        break;
    case WM_MOUSEMOVE:
        mouseX_ = message.x;
        mouseY_ = message.y;
        showCursor();
        break;
    case WM_LBUTTONDOWN: pressLeftButton(message.x, message.y); break;
    case WM_MOUSEWHEEL: pushScroll(message.wParam > 0 ? -1 : 1); break;
    case WM_KEYDOWN:
        if (message.wParam == VK_PRIOR) pushScroll(-1);
        if (message.wParam == VK_NEXT) pushScroll(1);
        if (message.wParam == VK_ESCAPE) quitRequested_ = true;
        break;
    case WM_ACTIVATE: scrollVelocity_ = 0; break;
    case WM_RBUTTONDOWN:
    case WM_CLOSE:
    case WM_DESTROY: quitRequested_ = true; break;
    default: break;
    }
}

void PageViewer::pushScroll(int step) {
    scrollVelocity_ += step * scrollPush;
    windowHandle_.invalidate();
}

void PageViewer::scrollOneFrame() {
    const int wanted = scrollOffset_ + scrollVelocity_;
    const int shownHeight = std::min(clientHeight_, windowHandle_.size().height);
    const int lowest = std::max(0, thePage_.pageHeight() + rowsBelowPage - shownHeight);
    scrollOffset_ = std::clamp(wanted, 0, lowest);
    // At an end of the page nothing is left that the next push would have to work against.
    scrollVelocity_ = scrollOffset_ == wanted ? int(float(scrollVelocity_) * scrollFriction) : 0;
}

void PageViewer::paintViewerFrame() {
    thePage_.setRenderBand(scrollOffset_, scrollOffset_ + clientHeight_);
    thePage_.layoutAndDrawPage();
    // Some desktops give the window another size than it asks for.
    const PixelSize size = windowHandle_.size();
    const auto picture = windowHandle_.beginPaint();
    std::ranges::fill(picture, 0);
    for (int y = 0; y < std::min(size.height, clientHeight_); ++y)
        std::transform(thePage_.pageBuffer().begin() + size_t(y) * clientWidth_,
                       thePage_.pageBuffer().begin() + size_t(y) * clientWidth_ +
                           std::min(size.width, clientWidth_),
                       picture.begin() + size_t(y) * size.width, [](uint32_t pixel) {
                           return (pixel & 0xFF) << 16 | (pixel & 0xFF00) | (pixel >> 16 & 0xFF);
                       });
    windowHandle_.endPaint();
}

// A press beside the links closes the viewer.
void PageViewer::pressLeftButton(int x, int y) {
    const LinkItem* link = linkAt(x, y);
    if (!link) {
        quitRequested_ = true;
        return;
    }
    windowHandle_.setCursor(Cursor::wait);
    const std::string target = link->href; // the link itself goes with its page
    if (!openPage(target)) showCursor();
}

void PageViewer::showCursor() {
    windowHandle_.setCursor(linkAt(mouseX_, mouseY_) ? Cursor::hand : Cursor::arrow);
}

const LinkItem* PageViewer::linkAt(int x, int y) const {
    return thePage_.findLinkAt(x, y + scrollOffset_);
}

} // namespace korvane
