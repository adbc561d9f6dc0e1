#include <ctime>

#include <gtest/gtest.h>

#include "input.h"
#include "platform/fonts.h"

namespace korvane {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

class Windows : public testing::Test {
protected:
    void SetUp() override {
        window.show();
        waiting(); // its first activation and paint
    }

    const WindowSystem system;
    std::function<void(const Message&)> procedure;
    Window window{{.title = "Test",
                   .icon = "",
                   .width = 60,
                   .height = 40,
                   .procedure = [this](const Message& message) { procedure(message); }}};
};

TEST_F(Windows, InputArrivesInOrderAndThePaintLast) {
    struct Case {
        const char* what;
        std::function<void(Hand)> input;
        std::vector<std::string> messages;
    };
    const Case cases[] = {
        {"a double click is two presses, and the paint sees the first one",
         [](Hand hand) {
             hand.click(7, 8);
             hand.mouse(QEvent::MouseButtonDblClick, 7, 8, Qt::LeftButton);
             hand.mouse(QEvent::MouseButtonRelease, 7, 8, Qt::LeftButton);
         },
         {"move at 7,8", "left at 7,8", "paint", "left up at 7,8", "left again at 7,8",
          "left up at 7,8"}},
        {"a click is seen where it was, however fast the pointer leaves",
         [](Hand hand) {
             hand.mouse(QEvent::MouseButtonPress, 9, 9, Qt::LeftButton);
             hand.mouse(QEvent::MouseMove, 30, 20);
             hand.mouse(QEvent::MouseButtonRelease, 30, 20, Qt::LeftButton);
         },
         {"move at 9,9", "left again at 9,9", "paint", "move at 30,20", "left up at 30,20"}},
        {"moves merge, but not across a click",
         [](Hand hand) {
             hand.mouse(QEvent::MouseMove, 1, 1);
             hand.mouse(QEvent::MouseMove, 2, 2);
             hand.click(2, 2, Qt::RightButton);
             hand.mouse(QEvent::MouseMove, 3, 3);
         },
         {"move at 2,2", "right at 2,2", "paint", "right up at 2,2", "move at 3,3"}},
        {"a held key repeats without releases, and does not pile up",
         [](Hand hand) {
             hand.press(Qt::Key_PageDown);
             for (int i = 0; i < 9; ++i) {
                 hand.key(QEvent::KeyRelease, Qt::Key_PageDown, true);
                 hand.key(QEvent::KeyPress, Qt::Key_PageDown, true);
             }
             hand.mouse(QEvent::MouseMove, 1, 1);
             hand.key(QEvent::KeyPress, Qt::Key_PageDown, true);
             hand.release(Qt::Key_PageDown);
         },
         {"key 34", "move at 1,1", "key 34 again", "key up 34", "paint"}},
        {"losing the keyboard releases the keys once",
         [](Hand hand) {
             hand.press(Qt::Key_PageUp);
             hand.press(Qt::Key_Escape);
             hand.event(QEvent::WindowDeactivate);
             hand.release(Qt::Key_PageUp);
             hand.event(QEvent::WindowActivate);
         },
         {"key 33", "key 27", "activate 0", "key up 33", "key up 27", "activate 1", "paint"}},
        {"parts of a notch add up, and a turn back starts anew",
         [](Hand hand) {
             for (const int turned : {50, 50, 50, -100, -20, 240, 90}) hand.wheel(turned);
         },
         {"wheel 120 at 5,6", "wheel -120 at 5,6", "wheel 240 at 5,6", "paint"}},
        {"closing is only asked for", [](Hand hand) { hand.close(); }, {"close", "paint"}},
    };
    for (const Case& row : cases) {
        window.invalidate();
        waiting(); // the last click has been seen
        window.invalidate();
        window.invalidate();
        row.input(Hand(shownWidget()));
        EXPECT_EQ(waiting(), row.messages) << row.what;
    }
}

TEST_F(Windows, PaintingAnswersTheRequestAndStaysOnTheScreen) {
    window.invalidate();
    const auto pixels = window.beginPaint();
    ASSERT_EQ(pixels.size(), 60u * 40u);
    pixels[60 * 3 + 5] = 0x123456;
    window.endPaint();
    EXPECT_EQ(waiting(), std::vector<std::string>{});

    const QImage shown = shownWidget()->grab().toImage();
    EXPECT_EQ(shown.pixel(5, 3) & 0xFFFFFF, 0x123456u);
    EXPECT_EQ(shown.pixel(6, 3) & 0xFFFFFF, 0u);
    for (const WindowPicture& copy : {window.picture(), window.grab()}) {
        ASSERT_EQ(copy.pixels.size(), 60u * 40u);
        EXPECT_EQ(copy.pixels[copy.width * 3 + 5] & 0xFFFFFF, 0x123456u);
    }
}

TEST_F(Windows, LongWorkSeesEscapeAndLosesNoInput) {
    Hand hand(shownWidget());
    hand.press(Qt::Key_A);
    EXPECT_FALSE(escapeIsWaiting());
    hand.press(Qt::Key_Escape);
    hand.release(Qt::Key_Escape);
    EXPECT_TRUE(escapeIsWaiting());
    EXPECT_EQ(waiting(), (std::vector<std::string>{"key 65", "key 27", "key up 27"}));
    EXPECT_FALSE(escapeIsWaiting());
}

TEST_F(Windows, ShiftTellsItsSideAndStaysDownUntilBothAreUp) {
    const auto shift = [](QEvent::Type type, bool right) {
        QKeyEvent event(type, Qt::Key_Shift, Qt::NoModifier, right ? 62 : 50, 0xFFE1 + right, 0);
        QCoreApplication::sendEvent(shownWidget(), &event);
        return waiting();
    };
    using Heard = std::vector<std::string>;
    EXPECT_EQ(shift(QEvent::KeyPress, false), (Heard{"key 160", "key 16"}));
    EXPECT_EQ(shift(QEvent::KeyPress, true), (Heard{"key 161", "key 16"}));
    EXPECT_EQ(shift(QEvent::KeyRelease, false), Heard{"key up 160"});
    EXPECT_EQ(shift(QEvent::KeyRelease, true), (Heard{"key up 161", "key up 16"}));
}

// Scrolling asks for the next frame while it paints one.
TEST_F(Windows, FramesFollowTheDisplayAndLeaveRoomForIdleWork) {
    int frames = 0, idleTurns = 0;
    procedure = [&](const Message&) {
        window.beginPaint();
        ++frames;
        window.invalidate();
    };
    window.invalidate();
    const auto start = Clock::now();
    while (frames < 31) {
        if (const auto message = takeMessage(1ms))
            dispatchMessage(*message);
        else
            ++idleTurns;
    }
    EXPECT_GE(Clock::now() - start, 490ms); // a busy machine only makes it longer
    EXPECT_GT(idleTurns, 0);
}

TEST_F(Windows, WaitingTakesNoProcessor) {
    const auto start = Clock::now();
    const std::clock_t used = std::clock();
    EXPECT_FALSE(takeMessage(300ms));
    EXPECT_GE(Clock::now() - start, 300ms);
    EXPECT_LT(std::clock() - used, CLOCKS_PER_SEC / 10);
}

TEST_F(Windows, MessagesGoToTheirOwnWindowAndEndWithIt) {
    std::string heard;
    procedure = [&](const Message&) { heard += "first "; };
    auto second = std::make_unique<Window>(WindowSetup{
        "Second", "", 10, 10, [&](const Message& message) { heard += describe(message) + " "; }});
    second->show();
    while (messageIsWaiting())
        if (const auto message = takeMessage(); message && message->id == WM_PAINT)
            dispatchMessage(*message);
    EXPECT_EQ(heard, "paint ");

    second->invalidate();
    for (QWidget* widget : QApplication::topLevelWidgets()) widget->close();
    second.reset();
    EXPECT_EQ(waiting(), std::vector<std::string>{"close"});
}

TEST(Fonts, EveryNameHasAFaceOfItsOwnOrAnother) {
    const auto tahoma = fontPath("tahoma.ttf"), arial = fontPath("arial.ttf");
    ASSERT_TRUE(tahoma && arial);
    EXPECT_NE(*tahoma, *arial);
    EXPECT_TRUE(fontPath("unheard-of.ttf"));
}

} // namespace
} // namespace korvane
