// Somebody who tries the controls of any dialog, types what nobody should, and leaves it by any
// button. Only the way out of a given folder is never taken.
#pragma once

#include <regex>
#include <string>
#include <vector>

#include "support/dialog_user.h"
#include "support/dice.h"

#include <QClipboard>
#include <QMimeData>
#include <QPushButton>

#include "dialogs/file_browser.h"
#include "diary.h"
#include "editor/editor_state.h"

namespace korvane {

class RandomAnswers {
public:
    RandomAnswers(Dice& dice, Diary& diary, std::string folder)
        : dice_(dice), diary_(diary), folder_(std::move(folder)) {}

    void answer(OpenDialog& dialog) {
        const QWidget& widget = dialog.widget();
        const bool isMessage = controlsOf(widget).size() == 1;
        const std::string text = dialog.allText();
        const std::string name = isMessage ? text.substr(0, text.find('\n')) : dialog.title();
        diary_.note("  [" + name + ']');
        diary_.count(isMessage ? "message" : "dialog", name);

        ++depth_;
        if (!isMessage && depth_ <= deepest && staysInFolder(dialog)) fillIn(dialog);
        // The first may only stop what the dialog is working on.
        for (int tries = 0; tries < 2 && dialog.isOpen(); ++tries) dialog.cancel();
        --depth_;
    }

    // One of the numbers in the text, or else all of it, becomes something else.
    std::string spoil(const std::string& text) {
        static const std::regex number("-?[0-9]+(\\.[0-9]*)?");
        const std::vector<std::smatch> numbers(
            std::sregex_iterator(text.begin(), text.end(), number), {});
        if (numbers.empty() || dice_.oneIn(8)) return dice_.oneIn(4) ? anyNumber() : anyText();
        const std::smatch& found = dice_.pick(numbers);
        return std::string(text).replace(size_t(found.position()), size_t(found.length()),
                                         anyNumber());
    }

    // The clipboard may hold a text, a picture, or nothing since its program has ended.
    void paste(QWidget& field) {
        auto* data = new QMimeData;
        if (dice_.oneIn(2)) data->setText(QString::fromStdString(anyText()));
        if (dice_.oneIn(3)) data->setData("image/png", "no picture");
        note("paste " + data->formats().join(' ').toStdString());
        QApplication::clipboard()->setMimeData(data);
        QKeyEvent press(QEvent::KeyPress, Qt::Key_V, Qt::ControlModifier);
        QCoreApplication::sendEvent(&field, &press);
    }

private:
    static constexpr int deepest = 3;

    void fillIn(OpenDialog& dialog) {
        for (int touches = dice_.below(7); touches > 0 && dialog.isOpen(); --touches) {
            const std::vector<QWidget*> controls = controlsOf(dialog.widget());
            QWidget* control = dice_.pick(controls);
            // A button often ends the dialog, so the other controls have two chances.
            if (qobject_cast<QPushButton*>(control)) control = dice_.pick(controls);
            touch(dialog, *control);
        }
        if (dice_.oneIn(5)) return;

        // Without a file or a name the main button would only complain.
        for (QWidget* control : controlsOf(dialog.widget())) {
            const auto* list = qobject_cast<QListWidget*>(control);
            const auto* edit = qobject_cast<QLineEdit*>(control);
            if ((list && list->selectedItems().isEmpty()) || (edit && edit->text().isEmpty()))
                touch(dialog, *control);
        }
        for (QWidget* control : controlsOf(dialog.widget()))
            if (const auto* button = qobject_cast<QPushButton*>(control);
                button && button->property("default").toBool())
                return touch(dialog, *control);
    }

    void touch(OpenDialog& dialog, QWidget& control) {
        if (!dialog.isOpen() || !control.isEnabled() || !staysInFolder(dialog)) return;
        const int id = control.objectName().toInt();
        if (auto* button = qobject_cast<QAbstractButton*>(&control)) return press(dialog, *button);
        if (auto* list = qobject_cast<QListWidget*>(&control)) return choose(dialog, *list);
        if (const auto* slider = qobject_cast<QSlider*>(&control)) {
            const int low = slider->minimum(), high = slider->maximum();
            const int value = dice_.oneIn(3) ? dice_.pick({low, high}) : dice_.between(low, high);
            note("slide " + std::to_string(id) + " to " + std::to_string(value));
            return dialog.slide(id, value);
        }
        if (dice_.oneIn(5)) return paste(control);
        const std::string text = spoil(dialog.text(id));
        note("type into " + std::to_string(id) + ": " + text.substr(0, 200));
        dialog.type(id, text);
    }

    void press(OpenDialog& dialog, QAbstractButton& button) {
        note("press " + button.text().toStdString());
        if (dice_.oneIn(12)) { // before the program has seen the click
            note("and Escape");
            button.click();
            dialog.cancel();
        } else {
            dialog.press(button.objectName().toInt());
        }
        dialog.waitUntil([] { return editor.lightingDone != lightingRunning; });
    }

    void choose(OpenDialog& dialog, const QListWidget& list) {
        if (list.count() == 0) return;
        const int id = list.objectName().toInt(), line = dice_.below(size_t(list.count()));
        const std::string text = list.item(line)->text().toStdString();
        if (text == ".." && dialog.text(browserFolderLabel) == folder_) return;
        note("choose " + text);
        if (dice_.oneIn(3)) return dialog.doubleClick(id, text);
        const bool takesMany = list.selectionMode() != QListWidget::SingleSelection;
        takesMany ? dialog.chooseAlso(id, line) : dialog.choose(id, line);
    }

    std::string anyNumber() {
        if (dice_.oneIn(2)) return std::to_string(dice_.between(1, 12));
        return dice_.pick({"0",     "0",          "1",           "-1",          "2",
                           "-7",    "0.5",        "0.0001",      "64",          "1000",
                           "65536", "2147483647", "-2147483648", "99999999999", "1e30",
                           "-1e38", "1e-40",      "nan",         "inf",         ""});
    }

    // None is a path that leads upwards.
    std::string anyText() {
        if (dice_.oneIn(2)) return dice_.pick({"a", "b", "wall", "TAG", "OBJECT"});
        return dice_.pick<std::string>({"", " ", "*", ".", "%s%n%d", "a/b", "x.hov", "[\"{",
                                        "\xC3\xA9\xE2\x82\xAC\xE6\x9C\xA8", "A:B\nC:\n\n:",
                                        "LIGHT:1", std::string(130, 'w'), std::string(5000, 'w')});
    }

    bool staysInFolder(const OpenDialog& dialog) const {
        const auto* shown = dialog.widget().findChild<QLabel*>(QString::number(browserFolderLabel));
        return !shown || !shown->text().startsWith('/') ||
               shown->text().toStdString().starts_with(folder_);
    }

    static std::vector<QWidget*> controlsOf(const QWidget& dialog) {
        std::vector<QWidget*> controls;
        for (QWidget* control : dialog.findChildren<QWidget*>())
            if (control->objectName().toInt() && control->isEnabled() &&
                control->focusPolicy() != Qt::NoFocus && !control->property("readOnly").toBool())
                controls.push_back(control);
        return controls;
    }

    void note(const std::string& what) { diary_.note("    " + what); }

    Dice& dice_;
    Diary& diary_;
    const std::string folder_;
    int depth_ = 0;
};

} // namespace korvane
