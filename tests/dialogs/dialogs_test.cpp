#include <functional>

#define QT_NO_KEYWORDS // "slots" is a name of ours
#include <QApplication>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <gtest/gtest.h>

#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/progress_dialog.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

// Runs when the next dialog is open.
void inDialog(const std::function<void(QWidget&)>& act) {
    postJob([act] {
        if (QWidget* dialog = QApplication::activeModalWidget())
            act(*dialog);
        else
            inDialog(act);
    });
}

void press(QWidget& dialog, const char* caption) {
    for (QPushButton* button : dialog.findChildren<QPushButton*>())
        if (button->text() == caption) return button->click();
    ADD_FAILURE() << "no button " << caption;
}

TEST(Dialogs, TakeTheInputFromTheEditor) {
    const WindowSystem windows;
    editor.mouseButtonState = editor.keyStates[VK_SPACE] = true;
    inDialog([](QWidget& first) {
        EXPECT_EQ(editor.viewActive, -1);
        EXPECT_FALSE(editor.mouseButtonState) << "its release goes to the dialog";
        EXPECT_FALSE(editor.keyStates[VK_SPACE]);
        inDialog([](QWidget& second) { press(second, "Ok"); });
        showMessageDialog("a dialog over a dialog");
        EXPECT_EQ(editor.viewActive, -1) << "the first one is still open";
        press(first, "Ok");
    });
    showNothingToDoMessage();
    EXPECT_EQ(editor.viewActive, 1);
}

TEST(Dialogs, HeavyWorkWaitsForAYes) {
    const WindowSystem windows;
    inDialog([](QWidget& dialog) { press(dialog, "Ok"); });
    EXPECT_TRUE(askHeavyProcessing());
    inDialog([](QWidget& dialog) { press(dialog, "Annuler"); });
    EXPECT_FALSE(askHeavyProcessing());
    inDialog([](QWidget& dialog) { dialog.close(); });
    EXPECT_FALSE(askHeavyProcessing());
}

TEST(Dialogs, ProgressIsSeenWhileTheProgramIsBusy) {
    const WindowSystem windows;
    ProgressDialog progress("Loading...");
    progress.setProgress("Textures", 0.5f);
    for (const QWidget* dialog : QApplication::topLevelWidgets()) {
        if (dialog->windowTitle() != "Loading...") continue;
        EXPECT_TRUE(dialog->isVisible());
        const auto* bar = dialog->findChild<QProgressBar*>();
        EXPECT_EQ(bar->value() * 2, bar->maximum());
        EXPECT_EQ(dialog->findChild<QLabel*>()->text(), "Textures");
        return;
    }
    FAIL() << "nothing is shown";
}

} // namespace
} // namespace korvane
