#include "modeller.h"

#include <chrono>
#include <cstdlib>
#include <filesystem>

#include <QAbstractButton>
#include <QApplication>
#include <QEvent>
#include <QPointer>

#include "../must.h"
#include "app/main_loop.h"
#include "editor/editor_state.h"
#include "platform/dialog.h"
#include "platform/files.h"

namespace korvane {

RunningModeller::RunningModeller() {
    namespace fs = std::filesystem;
    const std::string own = (fs::current_path() / "program").string();
    fs::copy(programFolder(), own, fs::copy_options::recursive);
    fs::remove(own + "/korvane.cfg");
    fs::remove_all(own + "/Ad"); // else the welcome waits for a click
    setenv("KORVANE_FOLDER", own.c_str(), 1);
    qApp->installEventFilter(this);
    must(startModeller(""));
    settle();
}

RunningModeller::~RunningModeller() { endModeller(); }

// Some modes paint without end, so a few turns in which nothing but a paint happened count as rest.
void RunningModeller::settle() {
    for (int calmTurns = 0; calmTurns < 3; ++calmTurns) {
        runLoopTurn(std::chrono::milliseconds(0));
        if (inputIsWaiting() || editor.pendingCommand != noCommand) calmTurns = -1;
    }
}

bool RunningModeller::eventFilter(QObject* object, QEvent* event) {
    if (event->type() == QEvent::Show && !event->spontaneous() &&
        object->objectName() == "question")
        QMetaObject::invokeMethod(
            object, [this, object] { answer(*static_cast<QWidget*>(object)); },
            Qt::QueuedConnection);
    return false;
}

void RunningModeller::answer(QWidget& dialog) {
    constexpr std::chrono::milliseconds atOnce(0);
    auto* const ok = dialog.findChild<QAbstractButton*>("1");
    if (pressesOk && ok && ok->isEnabled()) {
        ok->click();
        if (!runDialogTurn(atOnce)) return;
    }
    // The first may only stop what the dialog is working on.
    for (int tries = 0; tries < 2; ++tries) {
        dialog.close();
        if (!runDialogTurn(atOnce)) return;
    }
    postQuitMessage();
}

} // namespace korvane
