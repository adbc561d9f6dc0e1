#include "support/dialog_user.h"

#include <QProgressBar>

#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/progress_dialog.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

TEST(Dialogs, TakeTheInputFromTheEditor) {
    const WindowSystem windows;
    editor.mouseButtonState = editor.keyStates[VK_SPACE] = true;
    DialogUser user;
    user.expect("Attention", [&](OpenDialog& first) {
        EXPECT_FALSE(editor.mouseButtonState) << "its release goes to the dialog";
        EXPECT_FALSE(editor.keyStates[VK_SPACE]);
        user.expectMessage("over a dialog");
        showMessageDialog("a dialog over a dialog");
        first.press("Ok");
    });
    showNothingToDoMessage();
}

TEST(Dialogs, HeavyWorkWaitsForAYes) {
    const WindowSystem windows;
    DialogUser user;
    user.expect("Attention", "Ok");
    EXPECT_TRUE(askHeavyProcessing());
    user.expect("Attention", "Annuler");
    EXPECT_FALSE(askHeavyProcessing());
    user.expect("Attention", &OpenDialog::cancel);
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
