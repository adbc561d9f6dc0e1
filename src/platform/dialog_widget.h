// The window of a dialog, made from its template.
#pragma once

#include <deque>
#include <map>
#include <optional>

#include <QDialog>

#include "platform/dialog.h"

class QHBoxLayout;
class QPushButton;

namespace korvane {

constexpr int cancelControl = 2;

// Like windows, dialogs only note what happened. No procedure runs inside Qt's events.
class DialogWidget : public QDialog {
public:
    explicit DialogWidget(const DialogTemplate& dialog);

    struct Event {
        MessageId message;
        int control;
    };

    std::deque<Event> events;
    std::optional<int> result;
    QWidget* firstFocus = nullptr;

    template <class Widget>
    Widget* find(int control) const {
        const auto found = controls_.find(control);
        return found == controls_.end() ? nullptr : qobject_cast<Widget*>(found->second);
    }

    void makeRoom(); // a text may need more than the one before it
    void open() override;
    void selectFocusedText(); // what is typed first replaces the value shown

protected:
    void reject() override; // Escape and the title bar's button

private:
    void note(MessageId message, int control);
    void fitScreen();
    void add(int id, QWidget* control);
    QWidget* makeGroup(const DialogGroup& group);
    QHBoxLayout* makeButtons(const std::vector<DialogButton>& buttons);
    QPushButton* makeButton(int id, const std::string& caption);
    QWidget* makeControl(const DialogControl& control);

    std::map<int, QWidget*> controls_;
    bool hasButtons_ = false;
};

} // namespace korvane
