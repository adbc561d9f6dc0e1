#include "platform/dialog.h"

#include <algorithm>
#include <utility>

#include <QCheckBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QSlider>
#include <QSpinBox>

#include "platform/dialog_controls.h"
#include "platform/dialog_widget.h"
#include "platform/picture_lines.h"
#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

constexpr auto tick = std::chrono::milliseconds(20);
constexpr const char* givenText = "given"; // a property of edits

// Meanwhile the other windows only stay painted. Commands that were posted wait.
void serveOthers(const Message& message, std::vector<Message>& later) {
    switch (message.id) {
    case WM_PAINT:
    case WM_SIZE:
    case WM_ACTIVATE:
    case WM_DESTROY: return dispatchMessage(message);
    case WM_COMMAND:
    case WM_QUIT: later.push_back(message); return;
    default: return;
    }
}

// The loop of an open dialog.
struct DialogLoop {
    DialogLoop(Dialog& shown, DialogWidget& itsWidget, const DialogProcedure& itsProcedure)
        : dialog(shown), widget(itsWidget), procedure(itsProcedure),
          outer(std::exchange(foremost, this)) {}
    DialogLoop(const DialogLoop&) = delete;
    ~DialogLoop() { foremost = outer; }

    void tellEvents() {
        while (!widget.result && !widget.events.empty()) {
            const DialogWidget::Event event = widget.events.front();
            widget.events.pop_front();
            procedure(dialog, event.message, event.control);
        }
    }

    bool turn(std::chrono::milliseconds longestWait) {
        tellEvents();
        if (!widget.result && Clock::now() >= nextTick) {
            nextTick = Clock::now() + tick;
            procedure(dialog, WM_TIMER, 0);
        }
        if (widget.result) return false;
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(nextTick - Clock::now());
        if (const auto message = takeMessage(std::min(rest, longestWait)))
            serveOthers(*message, later);
        if (!later.empty() && later.back().id == WM_QUIT) leave();
        tellEvents();
        return !widget.result;
    }

    // As Escape does, by which some dialogs keep what was typed. Here they have no choice.
    void leave() {
        if (!widget.result) procedure(dialog, WM_COMMAND, cancelControl);
        if (!widget.result) widget.result = cancelControl;
    }

    static inline DialogLoop* foremost = nullptr;

    Dialog& dialog;
    DialogWidget& widget;
    const DialogProcedure& procedure;
    DialogLoop* const outer;
    std::vector<Message> later;
    Clock::time_point nextTick = Clock::now() + tick;
};

} // namespace

bool runDialogTurn(std::chrono::milliseconds longestWait) {
    return DialogLoop::foremost && DialogLoop::foremost->turn(longestWait);
}

int showDialog(const DialogTemplate& description, const DialogProcedure& procedure) {
    Dialog dialog(description);
    DialogWidget& widget = *dialog.widget_;
    widget.setObjectName("question"); // it waits for the user
    procedure(dialog, WM_INITDIALOG, 0);
    widget.events.clear(); // what the procedure set itself

    DialogLoop loop(dialog, widget, procedure);
    if (!widget.result) widget.open();
    while (loop.turn(noLimit)) {
    }
    display->interrupted = false;
    for (const Message& message : loop.later) postMessage(message);
    const int result = *widget.result;
    QWidget* owner = widget.parentWidget();
    dialog.widget_.reset();
    if (owner) owner->activateWindow();
    return result;
}

Dialog::Dialog(const DialogTemplate& dialog) : widget_(std::make_unique<DialogWidget>(dialog)) {}

Dialog::~Dialog() = default;

void Dialog::show() { widget_->open(); }

void Dialog::end(int result) { widget_->result = result; }

std::string Dialog::text(int control) const {
    if (const auto* edit = widget_->find<QLineEdit>(control)) return innerText(edit->text());
    if (const auto* memo = widget_->find<QPlainTextEdit>(control))
        return innerText(memo->toPlainText());
    if (const auto* number = widget_->find<QSpinBox>(control))
        return innerText(withoutPoint(number->text()));
    if (const auto* label = widget_->find<QLabel>(control)) return innerText(label->text());
    if (const auto* button = widget_->find<QAbstractButton>(control))
        return innerText(button->text().replace("&&", "&"));
    return {};
}

std::string Dialog::fileName(int control) const {
    const auto* edit = widget_->find<QLineEdit>(control);
    if (!edit) return {};
    // A name that is not UTF-8 on the disk has no spelling of its own on the screen.
    const std::string given = edit->property(givenText).toByteArray().toStdString();
    return screenText(given) == edit->text() ? given : edit->text().toStdString();
}

std::string Dialog::utf8Text(int control) const {
    const auto* memo = widget_->find<QPlainTextEdit>(control);
    return memo ? memo->toPlainText().toStdString() : std::string();
}

void Dialog::setText(int control, const std::string& text) {
    const QString shown = screenText(text).remove('\r');
    if (auto* edit = widget_->find<QLineEdit>(control)) {
        edit->setText(shown);
        edit->setProperty(givenText, QByteArray::fromStdString(text));
    }
    if (auto* number = widget_->find<QSpinBox>(control)) number->setValue(shown.toInt());
    if (auto* button = widget_->find<QAbstractButton>(control)) button->setText(captionText(text));
    if (auto* memo = widget_->find<QPlainTextEdit>(control)) memo->setPlainText(shown);
    if (auto* label = widget_->find<QLabel>(control)) {
        label->setText(shown);
        if (!label->wordWrap()) return;
        widen(*label);
        if (widget_->isVisible()) widget_->makeRoom();
    }
}

int Dialog::value(int control) const {
    if (const auto* box = widget_->find<QCheckBox>(control)) return box->isChecked();
    if (const auto* number = widget_->find<QSpinBox>(control))
        return withoutPoint(number->text()).toInt();
    if (const auto* slider = widget_->find<QSlider>(control)) return slider->value();
    if (const auto* bar = widget_->find<QProgressBar>(control)) return bar->value();
    if (const auto* picture = dynamic_cast<DialogPicture*>(widget_->find<QLabel>(control)))
        return picture->clickedPixel;
    // The keyboard stands on a line before one is selected.
    if (const auto* list = widget_->find<QListWidget>(control))
        return list->selectedItems().isEmpty() ? -1 : list->currentRow();
    return 0;
}

void Dialog::setValue(int control, int value) {
    QWidget* widget = widget_->find<QWidget>(control);
    const QSignalBlocker quiet(widget); // only the user's changes are told
    if (auto* box = qobject_cast<QCheckBox*>(widget)) box->setChecked(value);
    if (auto* number = qobject_cast<QSpinBox*>(widget)) number->setValue(value);
    if (auto* slider = qobject_cast<QSlider*>(widget)) slider->setValue(value);
    if (auto* bar = qobject_cast<QProgressBar*>(widget)) {
        bar->setValue(value);
        bar->update(); // by itself it waits for some pixels of change
    }
    if (auto* bar = dynamic_cast<ColourBar*>(widget)) bar->setColour(QRgb(value));
    if (auto* list = qobject_cast<QListWidget*>(widget))
        list->setCurrentRow(value, QItemSelectionModel::ClearAndSelect);
}

void Dialog::setRange(int control, int minimum, int maximum) {
    const QSignalBlocker quiet(widget_->find<QWidget>(control));
    if (auto* number = dynamic_cast<DialogNumber*>(widget_->find<QSpinBox>(control))) {
        number->minimum = minimum;
        number->maximum = maximum;
    }
    if (auto* slider = widget_->find<QSlider>(control)) slider->setRange(minimum, maximum);
    if (auto* bar = widget_->find<QProgressBar>(control)) bar->setRange(minimum, maximum);
}

void Dialog::setEnabled(int control, bool enabled) {
    if (auto* widget = widget_->find<QWidget>(control)) widget->setEnabled(enabled);
}

void Dialog::setLines(int control, const std::vector<std::string>& lines) {
    auto* list = widget_->find<QListWidget>(control);
    if (!list) return;
    const QSignalBlocker quiet(list);
    list->clear();
    for (const std::string& line : lines) list->addItem(screenText(line));
}

void Dialog::setPictureLines(int control, const std::vector<ListLine>& lines) {
    auto* list = widget_->find<QListWidget>(control);
    const QSignalBlocker quiet(list);
    if (list) fillWithPictureLines(*list, lines);
}

std::vector<int> Dialog::selectedLines(int control) const {
    std::vector<int> lines;
    if (const auto* list = widget_->find<QListWidget>(control))
        for (const QModelIndex& line : list->selectionModel()->selectedIndexes())
            lines.push_back(line.row());
    std::ranges::sort(lines);
    return lines;
}

void Dialog::selectAllLines(int control) {
    auto* list = widget_->find<QListWidget>(control);
    const QSignalBlocker quiet(list);
    if (list) list->selectAll();
}

void Dialog::setFocus(int control) {
    widget_->firstFocus = widget_->find<QWidget>(control);
    if (!widget_->firstFocus || !widget_->isVisible()) return;
    widget_->firstFocus->setFocus();
    widget_->selectFocusedText();
}

void Dialog::setPicture(int control, std::span<const uint32_t> pixels) {
    auto* label = widget_->find<QLabel>(control);
    if (!label || pixels.size() != size_t(label->width()) * label->height()) return;
    const QImage picture(reinterpret_cast<const uchar*>(pixels.data()), label->width(),
                         label->height(), QImage::Format_RGB32);
    label->setPixmap(QPixmap::fromImage(picture.copy())); // it would go on using the pixels
}

} // namespace korvane
