// The whole program without a screen, in a folder of its own, and a hand that uses it.
#pragma once

#include <cstdlib>
#include <filesystem>

#include <unistd.h>

#include "support/dialog_user.h"

#include <QApplication>
#include <QImage>
#include <QMouseEvent>
#include <QPixmap>
#include <QWidget>
#include <gtest/gtest.h>

#include "app/backup.h"
#include "app/editor_windows.h"
#include "app/main_loop.h"
#include "app/startup.h"
#include "editor/editor_state.h"
#include "platform/files.h"
#include "platform/shared_files.h"
#include "view/panels/panel_column.h"

namespace korvane {

// As a start whose user answers "Not now".
inline std::optional<UnsavedWork> takeUnsavedWork() {
    const auto work = findUnsavedWork();
    if (work) declineUnsavedWork(*work);
    return work;
}

class Modeller : public testing::Test {
protected:
    void SetUp() override {
        namespace fs = std::filesystem;
        unsetenv("KORVANE_FOLDER");
        const std::string original = programFolder();
        fs::remove_all(folder);
        fs::copy(original, folder, fs::copy_options::recursive);
        fs::remove(folder + "/korvane.cfg"); // of the developer, like the backups
        fs::remove_all(folder + "/bak");
        fs::remove_all(folder + "/Ad"); // else the welcome waits for a click
        setenv("KORVANE_FOLDER", folder.c_str(), 1);
        fs::current_path(folder); // some commands write there
        start();
    }

    void TearDown() override {
        endModeller();
        std::filesystem::current_path(startFolder);
        std::filesystem::remove_all(folder);
    }

    // The user leaves alone what an earlier run has not saved.
    std::string answerToUnsavedWork = "Not now";

    void start() {
        user.allow("Unsaved work", answerToUnsavedWork);
        const auto started = startModeller("");
        ASSERT_TRUE(started) << started.reason();
        settle();
    }

    uint64_t clickTime = 0; // in milliseconds; clicks at one time are double clicks

    // Until all input is taken, what it asked for is done and the picture shows it. Some modes
    // paint without end, so a few turns in which nothing but a paint happened count as rest.
    void settle() {
        for (int calmTurns = 0; calmTurns < 3; ++calmTurns) {
            runLoopTurn(std::chrono::milliseconds(0));
            if (!inputIsWaiting() && messageIsWaiting())
                if (const auto paint = takeMessage()) handOn(*paint);
            if (inputIsWaiting() || editor.pendingCommand != noCommand || panelsAreMoving())
                calmTurns = -1;
        }
    }

    // Press and release without a pause, at a place of an area.
    void click(const Window& area, int x, int y) {
        send(QEvent::MouseButtonPress, area, x, y);
        send(QEvent::MouseButtonRelease, area, x, y);
        settle();
    }

    void move(const Window& area, int x, int y) {
        send(QEvent::MouseMove, area, x, y, Qt::NoButton);
        while (inputIsWaiting()) runLoopTurn(std::chrono::milliseconds(0));
    }

    void key(int code) {
        send(QEvent::KeyPress, code);
        send(QEvent::KeyRelease, code);
        settle();
    }

    void send(QEvent::Type type, const Window& area, int x, int y,
              Qt::MouseButton button = Qt::LeftButton) {
        const Area& place =
            &area == &windows->userOptionsWindow ? layout().userOptions : layout().view;
        const QPointF at(place.x + x, place.y + y);
        QMouseEvent event(type, at, at, button, button, Qt::NoModifier);
        event.setTimestamp(clickTime);
        QCoreApplication::sendEvent(&inside(), &event);
    }

    void send(QEvent::Type type, int key) {
        QKeyEvent event(type, key, Qt::NoModifier);
        QCoreApplication::sendEvent(&inside(), &event);
    }

    // Most of a test's time goes into pixels.
    static constexpr PixelSize smallSize{640, 360};

    // As a desktop does that does not mind the smallest size that a window asks for.
    void resize(PixelSize size) {
        inside().setMinimumSize(1, 1);
        inside().window()->setMinimumSize(1, 1);
        windows->mainWindow.resize(size.width, size.height);
    }

    QImage picture() { return inside().grab().toImage(); }

    static bool tipIsShown() {
        return std::ranges::any_of(QApplication::topLevelWidgets(), [](QWidget* widget) {
            return widget->isVisible() && widget->windowType() == Qt::ToolTip;
        });
    }

    // How many pixels of an area have a colour that fits.
    template <class Fits>
    int countPixels(const Area& area, Fits fits) {
        const QImage image = picture();
        int count = 0;
        for (int y = area.y; y < area.y + area.height; ++y)
            for (int x = area.x; x < area.x + area.width; ++x)
                count += fits(image.pixelColor(x, y));
        return count;
    }

    static WindowLayout layout() { return computeLayout(windows->mainWindow.size()); }

    const std::string folder =
        std::filesystem::temp_directory_path() / ("korvane-program-" + std::to_string(getpid()));
    const std::filesystem::path startFolder = std::filesystem::current_path();
    const WindowSystem windowSystem;
    DialogUser user;

private:
    // The part of the main window below its menu.
    static QWidget& inside() {
        for (QWidget* widget : QApplication::allWidgets())
            if (widget->isVisible() && widget->acceptDrops()) return *widget;
        throw std::runtime_error("no main window");
    }
};

} // namespace korvane
