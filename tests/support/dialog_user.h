// Plays the user of any dialog. Say first which dialogs will come, then run the command:
//
//     DialogUser user; // after the WindowSystem
//     user.expect("Save HOV", [](OpenDialog& dialog) {
//         dialog.doubleClick(1026, "levels");
//         dialog.type(1004, "cave");
//         dialog.press("Save"); // opens the next one, and returns when that is answered
//     });
//     user.expect("Overwrite ?", "Ok");
//     runCommand(…);
//
// Each act returns when the dialog's procedure has seen it. A dialog that was not expected, that
// does not come or that is left open fails the test; none of them hangs it. Texts are UTF-8. The
// test program needs Qt6::Widgets.
#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

#define QT_NO_KEYWORDS // "slots" is a name of ours
#include <QAbstractButton>
#include <QApplication>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QSlider>
#include <QSpinBox>
#include <gtest/gtest.h>

#include "platform/dialog.h"

namespace korvane {

// Controls are named by their ids; buttons and boxes also by their captions.
class OpenDialog {
public:
    explicit OpenDialog(QWidget& widget) : widget_(widget) {}

    void press(int id) {
        if (auto* button = usable<QAbstractButton>(id)) button->click();
        pass();
    }

    void press(const std::string& caption) {
        for (const auto* button : widget_.findChildren<QAbstractButton*>())
            if (captionOf(*button) == caption) return press(button->objectName().toInt());
        ADD_FAILURE() << title() << " has no button " << caption;
    }

    // Escape, or the title bar's button.
    void cancel() {
        widget_.close();
        pass();
    }

    // Replaces what an edit, a number or a memo holds.
    void type(int id, const std::string& text) {
        const QString typed = QString::fromStdString(text);
        if (auto* memo = find<QPlainTextEdit>(id))
            memo->setPlainText(typed);
        else if (auto* number = find<QSpinBox>(id))
            number->findChild<QLineEdit*>()->setText(typed);
        else if (auto* edit = usable<QLineEdit>(id))
            edit->setText(typed);
        pass();
    }

    void slide(int id, int position) {
        if (auto* slider = usable<QSlider>(id)) slider->setValue(position);
        pass();
    }

    // A line by its number or its text; chooseAlso is a click with Ctrl.
    void choose(int list, int line) { select(list, line, QItemSelectionModel::ClearAndSelect); }
    void choose(int list, const std::string& line) { choose(list, numberOf(list, line)); }
    void chooseAlso(int list, int line) { select(list, line, QItemSelectionModel::Select); }

    void doubleClick(int list, const std::string& line) {
        choose(list, line);
        if (auto* lines = usable<QListWidget>(list)) lines->itemDoubleClicked(lines->currentItem());
        pass();
    }

    // For dialogs that work by themselves.
    void waitUntil(const std::function<bool()>& condition) {
        while (open_ && !condition()) open_ = runDialogTurn(noLimit);
    }

    bool isOpen() const { return open_; }
    const QWidget& widget() const { return widget_; }
    std::string title() const { return widget_.windowTitle().toStdString(); }

    std::string text(int id) const {
        if (const auto* memo = find<QPlainTextEdit>(id)) return memo->toPlainText().toStdString();
        if (const auto* button = find<QAbstractButton>(id)) return captionOf(*button);
        return property(id, "text").toString().toStdString();
    }

    // All that it says in texts and memos.
    std::string allText() const {
        QString all;
        for (const auto* label : widget_.findChildren<QLabel*>()) all += label->text() + '\n';
        for (const auto* memo : widget_.findChildren<QPlainTextEdit*>())
            all += memo->toPlainText() + '\n';
        return all.toStdString();
    }

    int value(int id) const { return property(id, "value").toInt(); } // slider, number, bar
    bool checked(int id) const { return property(id, "checked").toBool(); }
    bool enabled(int id) const { return property(id, "enabled").toBool(); }
    QImage picture(int id) const { return property(id, "pixmap").value<QPixmap>().toImage(); }

    std::vector<std::string> lines(int list) const {
        std::vector<std::string> texts;
        if (const auto* shown = find<QListWidget>(list))
            for (int line = 0; line < shown->count(); ++line)
                texts.push_back(shown->item(line)->text().toStdString());
        return texts;
    }

private:
    template <class Widget>
    Widget* find(int id) const {
        return widget_.findChild<Widget*>(QString::number(id));
    }

    template <class Widget>
    Widget* usable(int id) const {
        Widget* control = find<Widget>(id);
        if (open_ && control && control->isEnabled()) return control;
        ADD_FAILURE() << title() << ": control " << id << " cannot be used so";
        return nullptr;
    }

    QVariant property(int id, const char* name) const {
        if (const auto* control = find<QWidget>(id)) return control->property(name);
        ADD_FAILURE() << title() << " has no control " << id;
        return {};
    }

    static std::string captionOf(const QAbstractButton& button) {
        return button.text().replace("&&", "&").toStdString();
    }

    int numberOf(int list, const std::string& line) const {
        const std::vector<std::string> all = lines(list);
        for (size_t number = 0; number < all.size(); ++number)
            if (all[number] == line) return int(number);
        ADD_FAILURE() << title() << " has no line " << line;
        return -1;
    }

    void select(int list, int line, QItemSelectionModel::SelectionFlag how) {
        if (auto* shown = usable<QListWidget>(list)) shown->setCurrentRow(line, how);
        pass();
    }

    void pass() { open_ = open_ && runDialogTurn(std::chrono::milliseconds(0)); }

    QWidget& widget_;
    bool open_ = true;
};

class DialogUser : private QObject {
public:
    using Script = std::function<void(OpenDialog&)>;

    DialogUser() { qApp->installEventFilter(this); }
    ~DialogUser() override {
        for (const Expected& left : expected_) ADD_FAILURE() << left.title << " never opened";
    }

    // Dialogs are expected in the order in which they open.
    void expect(std::string title, Script script) {
        expected_.push_back({std::move(title), std::move(script)});
    }

    void expect(std::string title, std::string button) {
        expect(std::move(title), [button](OpenDialog& dialog) { dialog.press(button); });
    }

    void expectMessage(std::string part) {
        expect("Attention", [part](OpenDialog& dialog) {
            EXPECT_PRED_FORMAT2(testing::IsSubstring, part, dialog.allText());
            dialog.press("Ok");
        });
    }

    // Whether and when it opens does not matter to the test.
    void allow(const std::string& title, std::string button) { allowed_[title] = button; }

    // For tests that do not care which dialogs come.
    Script otherwise = [](OpenDialog& dialog) {
        ADD_FAILURE() << dialog.title() << " was not expected:\n" << dialog.allText();
        dialog.cancel();
    };

private:
    struct Expected {
        std::string title;
        Script script;
    };

    bool eventFilter(QObject* object, QEvent* event) override {
        if (event->type() == QEvent::Show && !event->spontaneous() &&
            object->objectName() == "question")
            QMetaObject::invokeMethod(
                object, [this, object] { answer(*static_cast<QWidget*>(object)); },
                Qt::QueuedConnection);
        return false;
    }

    void answer(QWidget& widget) {
        OpenDialog dialog(widget);
        Script script = otherwise;
        if (!expected_.empty() && expected_.front().title == dialog.title()) {
            script = std::move(expected_.front().script);
            expected_.pop_front();
        } else if (const auto allowed = allowed_.find(dialog.title()); allowed != allowed_.end()) {
            script = [button = allowed->second](OpenDialog& open) { open.press(button); };
        }
        script(dialog);
        if (!dialog.isOpen()) return;
        ADD_FAILURE() << dialog.title() << " is still open";
        dialog.cancel();
        if (dialog.isOpen()) postQuitMessage();
    }

    std::deque<Expected> expected_;
    std::map<std::string, std::string> allowed_; // title and button
};

} // namespace korvane
