#include "about/page_viewer.h"

#include <chrono>

#include <gtest/gtest.h>

#include "platform/files.h"
#include "platform/plain_text.h"

using namespace korvane;

namespace {

class Viewer : public testing::Test {
protected:
    void SetUp() override {
        std::string page = "<html><body><p><a href=\"other.html\">other</a></p>"
                           "<p><a href=\"nowhere.html\">nowhere</a></p>";
        for (int i = 0; i < 100; ++i) page += "<p>A paragraph of a long page.</p>";
        write("about.html", page);
        write("other.html", "<html><body><p>Another page.</p></body></html>");
        viewer.openStartPage();
        while (messageIsWaiting()) // until the window stands
            if (const auto message = takeMessage()) {
                window = message->window;
                dispatchMessage(*message);
            }
    }

    void write(const std::string& name, const std::string& text) {
        ASSERT_TRUE(writeFile(folder + name, bytesOfText(text)));
    }

    void send(MessageId id, int wParam = 0, int x = 0, int y = 0) {
        viewer.viewerWindowProc({nullptr, id, wParam, x, y});
    }
    void frames(int count) {
        while (count--) send(WM_PAINT);
    }
    void press(const LinkItem& link) {
        send(WM_LBUTTONDOWN, 0, link.x + 2, link.y + 2 - viewer.scrollOffset());
    }

    const WindowSystem windows;
    const std::string folder = testing::TempDir();
    PageViewer viewer{"About...", folder};
    Window* window = nullptr;
};

} // namespace

TEST_F(Viewer, OneStepScrolls259RowsInPacedFrames) {
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    send(WM_KEYDOWN, VK_NEXT);
    int paints = 0;
    while (messageIsWaiting()) {
        const auto message = takeMessage();
        ASSERT_TRUE(message);
        paints += message->id == WM_PAINT;
        dispatchMessage(*message);
    }
    EXPECT_EQ(viewer.scrollOffset(), 259);
    EXPECT_EQ(paints, 22) << "an idle viewer does not paint";
    EXPECT_GT(Clock::now() - start, std::chrono::milliseconds(300)) << "the eye can follow";
}

TEST_F(Viewer, AFastTurnOfTheWheelIsOneStep) {
    send(WM_MOUSEWHEEL, -240);
    frames(30);
    EXPECT_EQ(viewer.scrollOffset(), 259);
}

TEST_F(Viewer, StaysWithinThePage) {
    send(WM_KEYDOWN, VK_PRIOR);
    frames(3);
    EXPECT_EQ(viewer.scrollOffset(), 0);

    for (int i = 0; i < 200; ++i) {
        send(WM_KEYDOWN, VK_NEXT);
        frames(1);
    }
    const int end = viewer.scrollOffset();
    EXPECT_GT(end, 1000);
    frames(3);
    EXPECT_EQ(viewer.scrollOffset(), end);
    send(WM_KEYDOWN, VK_PRIOR);
    frames(1);
    EXPECT_EQ(viewer.scrollOffset(), end - 25) << "the way back starts at once";
}

TEST_F(Viewer, FollowsALinkWhereverThePageStands) {
    send(WM_MOUSEWHEEL, -120);
    frames(2);
    press(*viewer.page().links.front());
    frames(1);
    EXPECT_EQ(viewer.page().pagePath, folder + "other.html");
    EXPECT_EQ(viewer.scrollOffset(), 0);
    EXPECT_FALSE(viewer.quitRequested());
}

TEST_F(Viewer, ADeadLinkChangesNothing) {
    send(WM_MOUSEWHEEL, -120);
    frames(2);
    press(*viewer.page().links.back());
    EXPECT_EQ(viewer.page().pagePath, folder + "about.html");
    EXPECT_EQ(viewer.scrollOffset(), 48);
    EXPECT_FALSE(viewer.quitRequested());
}

// Desktops that tile their windows do not ask.
TEST_F(Viewer, DrawsIntoAWindowOfAnySize) {
    frames(1);
    const WindowPicture whole = window->picture();
    const auto at = [](const WindowPicture& picture, int x, int y) {
        const bool inside = x < picture.width && y < picture.height;
        return inside ? picture.pixels[size_t(y) * picture.width + x] & 0xFFFFFF : 0;
    };
    for (const auto& [width, height] : {std::pair(400, 500), {600, 700}, {900, 900}, {1, 1}}) {
        window->resize(width, height);
        frames(1);
        const WindowPicture now = window->picture();
        ASSERT_EQ(std::pair(now.width, now.height), std::pair(width, height));
        int wrong = 0;
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) wrong += at(now, x, y) != at(whole, x, y);
        EXPECT_EQ(wrong, 0) << width << " x " << height;
    }
}

TEST_F(Viewer, ClosesWhenAsked) {
    const struct {
        MessageId id;
        int wParam;
    } wishes[] = {{WM_LBUTTONDOWN, 0},
                  {WM_RBUTTONDOWN, 0},
                  {WM_KEYDOWN, VK_ESCAPE},
                  {WM_CLOSE, 0},
                  {WM_DESTROY, 0}};
    for (const auto& wish : wishes) {
        PageViewer another("About...", folder);
        another.openStartPage();
        another.viewerWindowProc({nullptr, WM_PAINT});
        ASSERT_FALSE(another.quitRequested());
        another.viewerWindowProc({nullptr, wish.id, wish.wParam, 300, 5});
        EXPECT_TRUE(another.quitRequested()) << wish.id;
    }
}

// Without a browser, every click into the modeller closes the page that one works by.
TEST_F(Viewer, ReadersComeBackToTheirPlace) {
    const std::string file = folder + "place.txt";
    ASSERT_TRUE(writeFile(folder + "long.html", *readFile(folder + "about.html")));
    ASSERT_TRUE(viewer.openPage("long.html"));
    send(WM_KEYDOWN, VK_NEXT);
    frames(30);
    ASSERT_TRUE(writePagePlace(file, viewer.place()));

    PageViewer next("About...", folder);
    next.openStartPage(readPagePlace(file));
    next.viewerWindowProc({nullptr, WM_PAINT});
    EXPECT_EQ(next.page().pagePath, folder + "long.html");
    EXPECT_EQ(next.scrollOffset(), 259);

    for (const char* lost : {"", "gone.html\n100", "long.html", "\n\n"}) {
        write("place.txt", lost);
        next.openStartPage(readPagePlace(file));
        next.viewerWindowProc({nullptr, WM_PAINT});
        EXPECT_EQ(next.scrollOffset(), 0) << lost;
    }
}

TEST_F(Viewer, NamesAMissingStartPage) {
    PageViewer lost("About...", folder + "nowhere/");
    lost.openStartPage();
    const auto* text = dynamic_cast<const TextItem*>(lost.page().items.front().get());
    ASSERT_TRUE(text);
    EXPECT_NE(text->text.find(folder + "nowhere/about.html"), std::string::npos) << text->text;
}
