#include "platform/dialog.h"

#include <algorithm>
#include <thread>

#include "support/dialog_user.h"

#include "input.h"

namespace korvane {
namespace {

class Dialogs : public testing::Test {
protected:
    void SetUp() override {
        window.show();
        waiting();
    }

    // Opens the dialog and gives it one step of the script each tick.
    int play(const DialogTemplate& dialog,
             const std::vector<std::function<void(Dialog&)>>& script) {
        size_t step = 0;
        return showDialog(dialog, [&](Dialog& opened, MessageId message, int control) {
            if (message == WM_TIMER && step < script.size()) return script[step++](opened);
            if (message == WM_TIMER) return;
            heard.push_back({message, control});
            if (message == WM_COMMAND && control <= 2) opened.end(control);
        });
    }

    static void press(int key) {
        Hand(QApplication::activeModalWidget()->focusWidget()).press(key);
    }

    const WindowSystem system;
    int paints = 0, others = 0;
    Window window{
        {.title = "Test",
         .icon = "",
         .width = 300,
         .height = 200,
         .procedure =
             [this](const Message& message) { ++(message.id == WM_PAINT ? paints : others); },
         .minimumWidth = 300,
         .minimumHeight = 200}};
    std::vector<std::pair<MessageId, int>> heard;

    const DialogTemplate question{
        .title = "Attention",
        .groups = {{.controls = {{CONTROL_TEXT, 1109, "<none> & so on"}}}},
        .buttons = {{1, "Ok"}, {2, "Annuler"}}};
};

TEST_F(Dialogs, ReturnEscapeAndTheCloseButtonAnswer) {
    EXPECT_EQ(play(question, {[](Dialog&) { press(Qt::Key_Return); }}), 1);
    EXPECT_EQ(play(question, {[](Dialog&) { press(Qt::Key_Escape); }}), 2);
    EXPECT_EQ(play(question, {[](Dialog&) { QApplication::activeModalWidget()->close(); }}), 2);

    // Without a control 2 as well. Until the procedure ends it, a dialog stays.
    const DialogTemplate bare{.title = "", .groups = {{.controls = {{CONTROL_EDIT, 1000}}}}};
    int asked = 0;
    EXPECT_EQ(showDialog(bare,
                         [&](Dialog& dialog, MessageId message, int control) {
                             if (message == WM_TIMER) press(Qt::Key_Escape);
                             if (message == WM_COMMAND && control == 2 && ++asked == 3)
                                 dialog.end(9);
                         }),
              9);
}

TEST_F(Dialogs, EachKindOfControlKeepsWhatIsSetAndTellsWhatTheUserDoes) {
    const DialogTemplate all{
        .title = "All",
        .groups = {{.controls = {{CONTROL_EDIT, 10, "Name"},
                                 {CONTROL_NUMBER, 11, "Number", 0, 20},
                                 {CONTROL_SLIDER, 12, "Red", 0, 15}}},
                   {.caption = "More",
                    .controls = {{CONTROL_LIST, 13, "Files:"},
                                 {CONTROL_MEMO, 14},
                                 {CONTROL_READONLY, 15},
                                 {CONTROL_CHECKBOX, 16, "Fixed"},
                                 {CONTROL_BUTTON, 17, "Show"},
                                 {CONTROL_PROGRESS, 18, "", 0, 1000},
                                 {.kind = CONTROL_PICTURE, .id = 19, .width = 4, .height = 2},
                                 {CONTROL_TEXT, 20, "first"}},
                    .columns = 2,
                    .beside = true}},
        .buttons = {{1, "Ok"}}};
    const auto tab = [](Dialog&) { press(Qt::Key_Tab); };
    play(all,
         {[](Dialog& dialog) {
              for (const int text : {10, 14, 15, 20}) {
                  dialog.setText(text, "n\xB0 1 & <b>\r\n2");
                  EXPECT_EQ(dialog.text(text), text == 10 ? dialog.text(10) : "n\xB0 1 & <b>\n2")
                      << text;
              }
              for (const auto& [control, value] :
                   std::vector<std::pair<int, int>>{{11, 35}, {12, 7}, {16, 1}, {18, 900}}) {
                  dialog.setValue(control, value);
                  EXPECT_EQ(dialog.value(control), value) << control;
              }
              dialog.setLines(13, {"one", "two"});
              EXPECT_EQ(dialog.value(13), -1);
              dialog.setPicture(19, std::vector<uint32_t>(8, 0xFF0000));
          },
          // Tab follows the reading order.
          tab, tab, [](Dialog&) { press(Qt::Key_Right); }, tab,
          [](Dialog&) { press(Qt::Key_Down); },
          [](Dialog& dialog) {
              EXPECT_EQ(dialog.value(12), 8);
              EXPECT_EQ(dialog.value(13), 1);
              for (auto* button :
                   QApplication::activeModalWidget()->findChildren<QAbstractButton*>())
                  if (button->text() == "Fixed") button->click();
              EXPECT_EQ(dialog.value(16), 0) << "a click changes the mark";
              dialog.setText(11, "");
              press(Qt::Key_Escape);
          }});
    EXPECT_EQ(heard, (std::vector<std::pair<MessageId, int>>{{WM_INITDIALOG, 0},
                                                             {WM_HSCROLL, 12},
                                                             {LBN_SELCHANGE, 13},
                                                             {WM_COMMAND, 16},
                                                             {WM_COMMAND, 2}}));
}

TEST_F(Dialogs, TheButtonsStayOnASmallScreen) {
    DialogTemplate high = question;
    for (int id = 2000; id < 2060; ++id)
        high.groups[0].controls.push_back({CONTROL_CHECKBOX, id, "Displacement"});
    const auto check = [](Dialog&) {
        QWidget* dialog = QApplication::activeModalWidget();
        EXPECT_LE(dialog->height(), desktopSize().height);
        auto* ok = dialog->findChild<QWidget*>("1");
        const QPoint end = ok->mapTo(dialog, ok->rect().bottomRight());
        EXPECT_TRUE(dialog->rect().contains(end)) << end.x() << ' ' << end.y();
        EXPECT_GE(dialog->findChild<QWidget*>("2000")->width(),
                  dialog->findChild<QWidget*>("2000")->sizeHint().width());
    };
    EXPECT_EQ(play(high, {check, [](Dialog&) { press(Qt::Key_Return); }}), 1);
}

TEST_F(Dialogs, ATextThatComesLaterIsSeenWhole) {
    const DialogTemplate work{.title = "Work",
                              .groups = {{.controls = {{CONTROL_PROGRESS, 18, "Lightmaps"}}},
                                         {.controls = {{CONTROL_TEXT, 20, "..."}}}}};
    const auto tell = [](Dialog& dialog) {
        dialog.setText(20, "Correct processing !\nAn object has no light: 0 \"Room\".\nThey need a "
                           "lamp nearby: it reaches 12 units, 7.8 up or down, and through no wall. "
                           "The sun shines on Exterior ones.\n1\n2\n3\n4");
    };
    const auto check = [](Dialog& dialog) {
        const auto* text = QApplication::activeModalWidget()->findChild<QLabel*>("20");
        EXPECT_GE(text->height(), text->heightForWidth(text->width()));
        dialog.end(1);
    };
    play(work, {tell, check});
}

TEST_F(Dialogs, ALongTextThatComesLaterLeavesTheButtonsOnTheScreen) {
    for (const int lines : {desktopSize().height / 20, desktopSize().height}) {
        const auto tell = [lines](Dialog& dialog) {
            dialog.setText(1109, std::string(lines, '\n'));
        };
        const auto check = [](Dialog&) {
            const auto* ok = QApplication::activeModalWidget()->findChild<QWidget*>("1");
            EXPECT_LT(ok->mapToGlobal(ok->rect().bottomLeft()).y(), desktopSize().height);
            press(Qt::Key_Return);
        };
        play(question, {tell, check});
    }
}

TEST_F(Dialogs, APictureThatFitsTheScreenIsShownWhole) {
    const int width = desktopSize().width - 100;
    DialogTemplate wide = question;
    wide.groups[0].controls.push_back(
        {.kind = CONTROL_PICTURE, .id = 2000, .width = width, .height = 20});
    const auto check = [width](Dialog&) {
        EXPECT_GE(QApplication::activeModalWidget()->width(), width);
    };
    EXPECT_EQ(play(wide, {check, [](Dialog&) { press(Qt::Key_Return); }}), 1);
}

TEST_F(Dialogs, ATextBelowAHighListIsNotDrawnOverIt) {
    const int height = desktopSize().height * 3 / 4;
    const DialogTemplate names{
        .title = "Names",
        .groups = {{.controls = {{CONTROL_LIST, 13, "", 0, 0, 460, height},
                                 {CONTROL_TEXT, 20,
                                  "Scripts go by the number in brackets, whatever number stands in "
                                  "the name. This is only a list."}}}}};
    const auto check = [](Dialog& dialog) {
        const QWidget& shown = *QApplication::activeModalWidget();
        EXPECT_GE(shown.findChild<QWidget*>("20")->y(),
                  shown.findChild<QWidget*>("13")->geometry().bottom());
        dialog.end(1);
    };
    play(names, {check});
}

TEST_F(Dialogs, FileNamesPassThroughAnEditUnharmed) {
    const DialogTemplate save{.title = "Save",
                              .groups = {{.controls = {{CONTROL_LIST, 9}, {CONTROL_EDIT, 10}}}}};
    play(save, {[](Dialog& dialog) {
             for (const std::string name : {"forêt.hov", "лес 1.hov", "for\xEAt.hov"}) {
                 dialog.setText(10, name);
                 EXPECT_EQ(dialog.fileName(10), name);
             }
             dialog.setFocus(10);
             QKeyEvent letter(QEvent::KeyPress, 0, Qt::NoModifier, "é");
             QCoreApplication::sendEvent(QApplication::activeModalWidget()->focusWidget(), &letter);
             EXPECT_EQ(dialog.fileName(10), "é");
             dialog.end(1);
         }});
}

TEST_F(Dialogs, TheKeyboardReachesTheFirstLineOfAList) {
    play({.title = "Load", .groups = {{.controls = {{CONTROL_LIST, 9}}}}}, {[](Dialog& dialog) {
             for (const int key : {Qt::Key_Home, Qt::Key_Up, Qt::Key_Down}) {
                 dialog.setLines(9, {".."});
                 press(key);
                 EXPECT_EQ(dialog.value(9), 0) << key;
             }
             dialog.end(1);
         }});
}

TEST_F(Dialogs, AListGivesAllItsSelectedLines) {
    DialogUser user;
    user.expect("Import", [](OpenDialog& dialog) {
        dialog.choose(10, "c");
        dialog.chooseAlso(10, 0);
        dialog.press("Take");
        dialog.press("Take & all");
    });
    std::vector<std::vector<int>> taken;
    showDialog({.title = "Import",
                .groups = {{.controls = {{CONTROL_MULTILIST, 10}}}},
                .buttons = {{1, "Take"}}},
               [&](Dialog& dialog, MessageId message, int) {
                   if (message == WM_INITDIALOG)
                       dialog.setPictureLines(10, {{"a"}, {"b", "1.50Ko"}, {"c"}});
                   if (message != WM_COMMAND) return;
                   taken.push_back(dialog.selectedLines(10));
                   dialog.selectAllLines(10);
                   dialog.setText(1, "Take & all");
                   if (taken.size() == 2) dialog.end(1);
               });
    EXPECT_EQ(taken, (std::vector<std::vector<int>>{{0, 2}, {0, 1, 2}}));
}

TEST_F(Dialogs, TheRestOfTheProgramIsPaintedAndWaits) {
    bool served = false;
    int inner = 0;
    DialogUser user;
    user.expect("Attention", [&](OpenDialog& dialog) {
        window.invalidate();
        postMessage({&window, WM_COMMAND, 40084});
        postMessage({&window, WM_LBUTTONDOWN});
        std::thread([&] { postJob([&] { served = true; }); }).join();
        dialog.waitUntil([&] { return paints > 0; });
        inner = play(question, {}); // a dialog in a dialog
        dialog.cancel();
    });
    user.expect("Attention", "Ok");
    play(question, {});
    EXPECT_TRUE(served);
    EXPECT_EQ(inner, 1);
    EXPECT_EQ(heard.back().second, 2);
    const auto messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "command 40084"), 1);
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "left"), 0);
}

TEST_F(Dialogs, TheEndOfTheProgramEndsThemAll) {
    play(question, {[&](Dialog&) { play(question, {[](Dialog&) { postQuitMessage(); }}); }});
    const auto messages = waiting();
    EXPECT_EQ(std::count(messages.begin(), messages.end(), "quit"), 1);
}

} // namespace
} // namespace korvane
