#include <QAbstractButton>
#include <QClipboard>
#include <QComboBox>
#include <QDropEvent>
#include <QMenuBar>
#include <QMimeData>
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "input.h"
#include "platform/menu.h"
#include "platform/screen_text.h"
#include "platform/text_edit.h"
#include "platform/toolbar.h"

namespace korvane {
namespace {

class MainWindow : public testing::Test {
protected:
    void SetUp() override {
        view.move(0, toolbarHeight, 200, 172);
        panels.move(200, toolbarHeight, 100, 172);
        setMenu(window,
                {{.caption = "Files",
                  .items = {{.caption = "A heading", .id = 7, .enabled = false},
                            {.caption = "Shadows", .id = 12},
                            {.caption = "Recent",
                             .items = {{.caption = "<none>", .id = 0, .shortcut = "F7"}}}}}});
        window.show();
        waiting();
    }

    template <class Widget>
    Widget* inside(const QString& text = {}) {
        for (Widget* widget : shownWidget()->findChildren<Widget*>())
            if (text.isEmpty() || widget->property("text").toString() == text) return widget;
        return nullptr;
    }

    // What the user sees in one pixel of an area.
    uint32_t shownAt(const Window& area, int x, int y) {
        const PixelPoint corner = cursorPosition(area);
        const QPoint at(-corner.x + x, -corner.y + y);
        return shownWidget()->focusWidget()->grab().toImage().pixel(at) & 0xFFFFFF;
    }

    const WindowSystem system;
    Window window{{.title = "Test",
                   .icon = "",
                   .width = 300,
                   .height = 200,
                   .procedure = [](const Message&) {},
                   .minimumWidth = 300,
                   .minimumHeight = 200}};
    Window view{&window}, panels{&window};
};

TEST_F(MainWindow, AreasShowTheirPicturesAndShareOnePaint) {
    EXPECT_EQ(window.size().width, 300);
    EXPECT_EQ(window.size().height, 200);
    view.invalidate();
    panels.invalidate();
    EXPECT_EQ(waiting(), std::vector<std::string>{"paint"});

    const auto pixels = panels.beginPaint();
    ASSERT_EQ(pixels.size(), 100u * 172u);
    pixels[100 * 5 + 3] = 0x123456;
    panels.endPaint();
    dispatchMessage({&window, WM_MOUSEMOVE, 0, 0, 0});
    EXPECT_EQ(shownAt(panels, 3, 5), 0x123456u);
}

TEST(EnlargedWindow, ShowsAPictureInThePixelsOfTheScreenAsItIs) {
    for (const char* scale : {"1.25", "1.5", "2"}) {
        setenv("QT_SCALE_FACTOR", scale, 1);
        const WindowSystem system;
        unsetenv("QT_SCALE_FACTOR");
        Window window({.title = "Test",
                       .icon = "",
                       .width = 301,
                       .height = 200,
                       .procedure = [](const Message&) {},
                       .minimumWidth = 301,
                       .minimumHeight = 200});
        Window left(&window), right(&window);
        left.move(0, 7, 101, 150);
        right.move(101, 7, 200, 150);
        window.show();
        waiting();
        EXPECT_EQ(window.size(), (PixelSize{301, 200}));
        const PixelSize whole = window.sizeOnScreen();
        EXPECT_EQ(left.sizeOnScreen().width + right.sizeOnScreen().width, whole.width) << scale;

        for (Window* area : {&left, &right}) {
            const auto picture = area->beginPaint(area->sizeOnScreen());
            for (size_t i = 0; i < picture.size(); ++i) picture[i] = uint32_t(i);
            area->endPaint();
        }
        const WindowPicture shown = window.grab();
        ASSERT_EQ(shown.width, whole.width);
        const int top = int(std::lround(7 * std::stod(scale)));
        const PixelSize first = left.sizeOnScreen(), second = right.sizeOnScreen();
        int wrong = 0;
        for (int y = 0; y < first.height; ++y)
            for (int x = 0; x < whole.width; ++x) {
                const int wanted =
                    x < first.width ? y * first.width + x : y * second.width + x - first.width;
                const uint32_t pixel = shown.pixels[size_t(top + y) * whole.width + x];
                wrong += int(pixel & 0xFFFFFF) != wanted;
            }
        EXPECT_EQ(wrong, 0) << scale;
    }
}

TEST_F(MainWindow, ThePointerFollowsTheMessagesIntoEachArea) {
    Hand(shownWidget()->focusWidget()).click(210, 40);
    const auto move = takeMessage(), press = takeMessage();
    ASSERT_TRUE(press);
    ASSERT_EQ(describe(*press), "left at 210,40");
    dispatchMessage(*move);
    Hand(shownWidget()->focusWidget()).mouse(QEvent::MouseMove, 5, 5); // still to be taken
    EXPECT_EQ(cursorPosition(panels).x, 10);
    EXPECT_EQ(cursorPosition(panels).y, 40 - toolbarHeight);
    EXPECT_EQ(cursorPosition(view).x, 210);
}

TEST_F(MainWindow, ASizeMessageFollowsTheSizeAndTheLeastSizeHolds) {
    window.resize(400, 250);
    EXPECT_EQ(waiting(), (std::vector<std::string>{"size", "paint"}));
    window.resize(10, 10);
    waiting();
    EXPECT_EQ(window.size().width, 300);
    EXPECT_EQ(window.size().height, 200);
}

TEST_F(MainWindow, ChosenItemsAreCommandsWhateverTheirNumber) {
    const auto choose = [&](int id) {
        for (QAction* action : shownWidget()->findChildren<QAction*>())
            if (action->data().isValid() && action->data().toInt() == id) action->trigger();
    };
    choose(7);
    choose(12);
    choose(0);
    const auto messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command"), 1);
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command 12"), 1);
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command 7"), 0);

    setMenuItemText(window, 0, "/home/a&b.hov");
    const auto actions = shownWidget()->findChildren<QAction*>();
    const auto has = [&](const char* text) {
        return std::any_of(actions.begin(), actions.end(), [&](const QAction* action) {
            return action->text() == text && action->isEnabled();
        });
    };
    EXPECT_TRUE(has("/home/a&&b.hov\tF7"));
    EXPECT_TRUE(has("Shadows"));

    const QString end = "/level.hov\tF7"; // of a path that is wider than the screen
    setMenuItemText(window, 0, "/home/" + std::string(500, 'm') + "/level.hov");
    EXPECT_TRUE(std::any_of(actions.begin(), actions.end(), [&](const QAction* action) {
        return action->text().endsWith(end) && action->text().size() < 250;
    }));
}

TEST_F(MainWindow, AMenuTakesTheKeyboardAndTheClickThatClosesIt) {
    QWidget* inner = shownWidget()->focusWidget();
    Hand(inner).press(Qt::Key_Y);
    popUpMenu(window, {{.caption = "Parameters", .id = 0}});
    auto messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "key up 89"), 1);

    QWidget* menu = QApplication::activePopupWidget();
    ASSERT_TRUE(menu);
    Hand(menu).press(Qt::Key_Escape);
    Hand(inner).mouse(QEvent::MouseButtonRelease, 5, 5, Qt::LeftButton);
    messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "left up at 5,5"), 0);

    popUpMenu(window, {{.caption = "Parameters", .id = 0}});
    menu = QApplication::activePopupWidget();
    Hand(menu).press(Qt::Key_Down);
    Hand(menu).press(Qt::Key_Return);
    messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command"), 1);

    // The second of two quick right clicks falls on whatever line lies there.
    popUpMenu(window, {{.caption = "Parameters", .id = 0}});
    menu = QApplication::activePopupWidget();
    Hand(menu).click(20, 10, Qt::RightButton);
    EXPECT_FALSE(QApplication::activePopupWidget());
    messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command"), 0);
}

TEST_F(MainWindow, ToolbarButtonsShowWhatTheProgramSets) {
    Toolbar toolbar(window, {{40045, "Move"}, {40094, "Hide", TBSTATE_ENABLED | TBSTATE_CHECKED}},
                    "no such picture");
    QAbstractButton* button = inside<QAbstractButton>("2");
    ASSERT_TRUE(button);
    button->click();
    EXPECT_EQ(toolbar.state(40094), TBSTATE_ENABLED | TBSTATE_CHECKED);
    toolbar.setState(40094, TBSTATE_CHECKED);
    button->click();
    EXPECT_EQ(waiting(), (std::vector<std::string>{"command 40094"}));
    EXPECT_EQ(toolbar.state(40094), TBSTATE_CHECKED);
    toolbar.setState(40129, TBSTATE_ENABLED);
    EXPECT_EQ(toolbar.state(40129), 0);

    // A box with one module must be able to run it.
    toolbar.setBoxEntries({"Leaves"}, "Modules");
    auto* box = inside<QComboBox>();
    box->showPopup();
    Hand(QApplication::activePopupWidget()->focusWidget()).press(Qt::Key_Return);
    const auto messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "entry"), 1);
}

TEST_F(MainWindow, DroppedFilesKeepTheirNames) {
    QMimeData files;
    files.setUrls({QUrl::fromLocalFile("/tmp/\u00E9 1.hov"), QUrl("http://example.org/")});
    QDragEnterEvent enter({20, 30}, Qt::CopyAction, &files, Qt::LeftButton, Qt::NoModifier);
    QCoreApplication::sendEvent(shownWidget()->focusWidget(), &enter);
    EXPECT_TRUE(enter.isAccepted());
    QDropEvent drop({20, 30}, Qt::CopyAction | Qt::MoveAction, &files, Qt::LeftButton,
                    Qt::NoModifier);
    drop.setDropAction(Qt::MoveAction);
    QCoreApplication::sendEvent(shownWidget()->focusWidget(), &drop);
    EXPECT_EQ(drop.dropAction(), Qt::CopyAction) << "who offers it deletes what was moved";
    const auto message = takeMessage();
    ASSERT_TRUE(message);
    EXPECT_EQ(describe(*message), "drop at 20,30");
    EXPECT_EQ(message->files, std::vector<std::string>{"/tmp/\xC3\xA9 1.hov"});
}

TEST_F(MainWindow, KeysHaveTheirCodesAndKeepThemUntilReleased) {
    struct Case {
        int key;
        Qt::KeyboardModifier modifier;
        uint32_t place;
        int code;
    };
    for (const auto& [key, modifier, place, code] :
         std::vector<Case>{{Qt::Key_Y, Qt::NoModifier, 29, 'Y'},
                           {Qt::Key_Backtab, Qt::ShiftModifier, 23, VK_TAB},
                           {Qt::Key_Eacute, Qt::NoModifier, 11, '2'}, // a French keyboard
                           {Qt::Key_ParenRight, Qt::ShiftModifier, 19, '0'},
                           {Qt::Key_Comma, Qt::NoModifier, 58, VK_OEM_COMMA},
                           {0x42B, Qt::NoModifier, 39, 'S'}, // a Russian one
                           {Qt::Key_7, Qt::KeypadModifier, 79, VK_NUMPAD0 + 7},
                           {Qt::Key_Plus, Qt::KeypadModifier, 86, VK_ADD},
                           {Qt::Key_Delete, Qt::KeypadModifier, 91, VK_DELETE},
                           {Qt::Key_AltGr, Qt::NoModifier, 108, VK_MENU},
                           {Qt::Key_F2, Qt::NoModifier, 68, VK_F1 + 1}}) {
        QKeyEvent press(QEvent::KeyPress, key, modifier, place, 0, 0);
        // With Shift let go first the key has another name.
        QKeyEvent release(QEvent::KeyRelease, Qt::Key_ssharp, Qt::NoModifier, place, 0, 0);
        QCoreApplication::sendEvent(shownWidget()->focusWidget(), &press);
        QCoreApplication::sendEvent(shownWidget()->focusWidget(), &release);
        EXPECT_EQ(waiting(), (std::vector<std::string>{"key " + std::to_string(code),
                                                       "key up " + std::to_string(code)}));
    }
}

TEST_F(MainWindow, WhatIsTypedIntoATextEditIsNoShortcut) {
    QWidget* inner = shownWidget()->focusWidget();
    {
        TextEdit edit(window, {VK_F1 + 5});
        edit.move(0, toolbarHeight, 100, 100);
        edit.setText("n\xB0\r\n2");
        edit.setFocus();
        EXPECT_FALSE(edit.edited());
        Hand hand(shownWidget()->focusWidget());
        for (const int key : {Qt::Key_Delete, Qt::Key_F2, Qt::Key_Control, Qt::Key_F6}) {
            hand.press(key);
            hand.release(key);
        }
        EXPECT_EQ(waiting(), (std::vector<std::string>{"key 117", "key up 117"}));
        EXPECT_EQ(edit.text(), "\xB0\n2");
        EXPECT_TRUE(edit.edited());
    }
    EXPECT_EQ(shownWidget()->focusWidget(), inner) << "the keyboard comes back";
}

TEST_F(MainWindow, ItLearnsThatThePointerIsOverATextEdit) {
    TextEdit edit(window, {});
    edit.move(100, toolbarHeight, 100, 100);
    edit.setFocus();
    QWidget* widget = shownWidget()->focusWidget();
    waiting();
    const QPoint inside = widget->mapToGlobal(QPoint(20, 30));
    QCursor::setPos(inside);
    QEnterEvent entered(QPointF(20, 30), QPointF(20, 30), inside);
    QCoreApplication::sendEvent(widget, &entered);
    EXPECT_EQ(waiting(),
              (std::vector<std::string>{"move at 120," + std::to_string(toolbarHeight + 30)}));
}

TEST_F(MainWindow, PastingTakesTextAndNothingElse) {
    TextEdit edit(window, {});
    edit.setFocus();
    const auto paste = [] {
        QKeyEvent press(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QCoreApplication::sendEvent(shownWidget()->focusWidget(), &press);
    };
    // That of a program that has ended offers no format at all.
    QApplication::clipboard()->setMimeData(new QMimeData);
    paste();
    auto* picture = new QMimeData;
    picture->setData("image/png", "no text");
    QApplication::clipboard()->setMimeData(picture);
    paste();
    EXPECT_EQ(edit.text(), "");
    QApplication::clipboard()->setText("a\nb");
    paste();
    EXPECT_EQ(edit.text(), "a\nb");
    EXPECT_TRUE(edit.edited());
}

TEST(ScreenText, ShowsNamesOfFilesAndTextsOfTheSystem) {
    EXPECT_EQ(screenText("Texture n\xB0"
                         "5"),
              QStringLiteral("Texture n\u00B05"));
    EXPECT_EQ(screenText("/tmp/\xC3\xA9.hov"), QStringLiteral("/tmp/\u00E9.hov"));
    EXPECT_EQ(innerText(QStringLiteral("\u00E9\u20AC\u03C0")), "\xE9\x80?");
}

} // namespace
} // namespace korvane
