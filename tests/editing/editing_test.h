// An empty scene as after a start, with a render device that needs no window, and a user who
// answers dialogs.
#pragma once

#include <gtest/gtest.h>

#define QT_NO_KEYWORDS // our own names are not to be replaced
#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QSpinBox>

#include "dialogs/modal_dialog.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "platform/window.h"

namespace korvane {

struct EditingTest : testing::Test {
    void SetUp() override {
        startEditor();
        const auto made = initRenderDevice(theRenderDevice, 640, 480);
        ASSERT_TRUE(made.ok()) << made.reason();
        resetScene(theScene);
        generatedObjectParams = {};
        servePaintRequests = [this] {
            QWidget* dialog = QApplication::activeModalWidget();
            if (!dialog || dialog->property("answered").toBool()) return;
            dialog->setProperty("answered", true);
            ++dialogs;
            user(*dialog);
        };
    }

    void TearDown() override {
        servePaintRequests = [] {};
        freeUndoSlots();
        replaceJournal("");
        endEditor();
    }

    static void click(const QWidget& dialog, const char* caption) {
        for (auto* button : dialog.findChildren<QAbstractButton*>())
            if (button->text() == caption) return button->click();
        ADD_FAILURE() << "no button " << caption;
    }

    const WindowSystem system;
    int dialogs = 0;
    std::function<void(QWidget& dialog)> user = [](QWidget& dialog) { click(dialog, "Ok"); };
};

} // namespace korvane
