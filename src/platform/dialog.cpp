#include "platform/dialog.h"

#include <algorithm>
#include <climits>
#include <utility>

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QDialog>
#include <QElapsedTimer>
#include <QGroupBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListWidget>
#include <QMouseEvent>
#include <QPainter>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QSlider>
#include <QSpinBox>
#include <QStyle>

#include "platform/picture_lines.h"
#include "platform/plain_text_edit.h"
#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

constexpr auto tick = std::chrono::milliseconds(20);
constexpr int cancelControl = 2;
constexpr int frameMargin = 14, spacing = 8, groupSpacing = 12;
constexpr const char* givenText = "given"; // a property of edits
constexpr const char* lineEdit = "edit";   // a property of dialogs that have one
constexpr int titleButtonsWidth = 160;
constexpr int titleBarHeight = 30;
constexpr int lineWidth = 460; // longer texts wrap

void widen(QLabel& label) {
    const int width = label.fontMetrics().size(Qt::TextExpandTabs, label.text()).width() + 2;
    label.setMinimumWidth(std::max(label.minimumWidth(), std::min(width, lineWidth)));
}

// It takes the width that it gets, whatever its text.
class LineLabel : public QLabel {
public:
    LineLabel() { setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Fixed); }

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter(this).drawText(rect(), Qt::AlignLeft | Qt::AlignVCenter,
                                fontMetrics().elidedText(text(), Qt::ElideMiddle, width()));
    }
};

// At first the keyboard stands on the first line without selecting it, and no key would lead there.
class List : public QListWidget {
protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (passToEdit(*event)) return;
        QListWidget::keyPressEvent(event);
        const int key = event->key();
        const bool moves = key == Qt::Key_Home || key == Qt::Key_Up || key == Qt::Key_Down;
        if (moves && currentItem() && selectedItems().isEmpty()) currentItem()->setSelected(true);
    }

    // "dun" means the scene "dungeon", also when a folder of that name stands before it.
    void keyboardSearch(const QString& letters) override {
        if (!sinceLetter_.isValid() ||
            sinceLetter_.elapsed() > QApplication::keyboardInputInterval())
            typed_.clear();
        sinceLetter_.start();
        typed_ += letters;
        QListWidget::keyboardSearch(letters);
        const auto isFolder = [](const QListWidgetItem* line) {
            return line->data(folderRole).toBool();
        };
        if (!currentItem() || !isFolder(currentItem())) return;
        for (QListWidgetItem* line : findItems(typed_, Qt::MatchStartsWith))
            if (!isFolder(line)) return setCurrentItem(line);
    }

private:
    // Who types in front of a list of files means a name, and not the first file that begins so.
    bool passToEdit(QKeyEvent& event) const {
        const QString typed = event.text();
        auto* edit = window()->property(lineEdit).value<QLineEdit*>();
        if (!edit || typed.isEmpty() || !typed[0].isPrint() || typed[0].isSpace()) return false;
        edit->setFocus();
        edit->setText(typed);
        return true;
    }

    QString typed_;
    QElapsedTimer sinceLetter_;
};

class ValueSlider : public QSlider {
public:
    // The two side by side, for the layout.
    QWidget* joinWithValue() {
        auto* both = new QWidget;
        auto* row = new QHBoxLayout(both);
        row->setContentsMargins(0, 0, 0, 0);
        shown_ = new QLabel(QString::number(value()));
        shown_->setFixedWidth(fontMetrics().horizontalAdvance("000"));
        shown_->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        row->addWidget(this, 1);
        row->addWidget(shown_);
        return both;
    }

protected:
    // Comes also while the signals are blocked.
    void sliderChange(SliderChange change) override {
        QSlider::sliderChange(change);
        if (shown_) shown_->setNum(value());
    }

private:
    QLabel* shown_ = nullptr;
};

class Picture : public QLabel {
public:
    std::function<void()> clicked;
    int clickedPixel = 0;

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const QPoint at = event->position().toPoint();
        if (event->button() != Qt::LeftButton || !rect().contains(at)) return;
        clickedPixel = at.y() * width() + at.x();
        clicked();
    }
};

class ColourBar : public QWidget {
public:
    ColourBar() { setFixedHeight(28); }

    void setColour(QRgb colour) {
        colour_ = colour;
        update();
    }

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).fillRect(rect(), QColor(colour_)); }

private:
    QRgb colour_ = 0;
};

QString withoutPoint(const QString& number) {
    return number.endsWith('.') || number.endsWith(',') ? number.chopped(1) : number;
}

// The range is that of the arrows alone.
class Number : public QSpinBox {
public:
    Number() { QSpinBox::setRange(INT_MIN, INT_MAX); }

    int minimum = 0, maximum = 0;

    void stepBy(int steps) override { setValue(std::clamp(value() + steps, minimum, maximum)); }

    // A point is shown and nothing after it, or 4.5 would become 45.
    QValidator::State validate(QString& text, int& at) const override {
        QString number = withoutPoint(text);
        if (number.contains('.') || number.contains(',')) return QValidator::Invalid;
        if (number == text) return QSpinBox::validate(text, at);
        int end = int(number.size());
        return QSpinBox::validate(number, end) == QValidator::Acceptable ? QValidator::Acceptable
                                                                         : QValidator::Invalid;
    }
    int valueFromText(const QString& text) const override {
        return QSpinBox::valueFromText(withoutPoint(text));
    }
    QSize sizeHint() const override { return {90, QSpinBox::sizeHint().height()}; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    StepEnabled stepEnabled() const override {
        return (value() > minimum ? StepDownEnabled : StepNone) |
               (value() < maximum ? StepUpEnabled : StepNone);
    }
};

bool isLarge(ControlKind kind) {
    return kind == CONTROL_MEMO || kind == CONTROL_READONLY || kind == CONTROL_LIST ||
           kind == CONTROL_MULTILIST;
}

// The others have it beside or above them.
bool showsCaption(ControlKind kind) {
    return kind == CONTROL_TEXT || kind == CONTROL_LABEL || kind == CONTROL_BUTTON ||
           kind == CONTROL_CHECKBOX;
}

} // namespace

// Like windows, dialogs only note what happened. No procedure runs inside Qt's events.
class DialogWidget : public QDialog {
public:
    explicit DialogWidget(const DialogTemplate& dialog) : QDialog(ownerOf()) {
        setWindowTitle(screenText(dialog.title));
        setMinimumWidth(fontMetrics().horizontalAdvance(windowTitle()) + titleButtonsWidth);
        auto* column = new QVBoxLayout(this);
        column->setContentsMargins(frameMargin, frameMargin, frameMargin, frameMargin);
        column->setSpacing(groupSpacing);
        QHBoxLayout* row = nullptr;
        for (const DialogGroup& group : dialog.groups) {
            if (!row || !group.beside) {
                row = new QHBoxLayout;
                row->setSpacing(groupSpacing);
                column->addLayout(row, stretchOf(group));
            }
            row->addWidget(makeGroup(group), 1);
        }
        hasButtons_ = !dialog.buttons.empty();
        if (hasButtons_) column->addLayout(makeButtons(dialog.buttons));
    }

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

    void note(MessageId message, int control) {
        events.push_back({message, control});
        display->interrupted = true;
    }

    // A text may need more room than the one before it.
    void makeRoom() {
        layout()->activate();
        const QSize needed(width(), layout()->hasHeightForWidth()
                                        ? layout()->totalHeightForWidth(width())
                                        : layout()->totalSizeHint().height());
        resize(size().expandedTo(needed));
    }

    void open() override {
        setModal(true);
        fitScreen();
        show();
        if (firstFocus)
            firstFocus->setFocus();
        else
            focusNextChild();
        selectFocusedText();
    }

    void selectFocusedText() {
        // What is typed first replaces the value shown.
        if (auto* number = qobject_cast<QSpinBox*>(focusWidget())) number->selectAll();
        if (auto* edit = qobject_cast<QLineEdit*>(focusWidget())) edit->selectAll();
    }

    // Escape and the title bar's button.
    void reject() override { note(WM_COMMAND, cancelControl); }

private:
    // On a small screen the groups scroll, while the buttons below them stay in reach.
    void fitScreen() {
        const QSize room = screen()->availableSize() - QSize(0, titleBarHeight);
        const QSize wanted = sizeHint();
        if (wanted.boundedTo(room) == wanted) {
            // Qt opens no window wider than two thirds of the screen, unless this forbids it.
            setMinimumWidth(std::max(minimumWidth(), layout()->totalMinimumSize().width()));
            return;
        }
        QLayout* groups = layout();
        QLayout* buttons = hasButtons_ ? groups->takeAt(groups->count() - 1)->layout() : nullptr;
        // Made as children of the dialog, for what was elsewhere comes last in the order of Tab.
        auto* area = new QScrollArea(this);
        auto* scrolled = new QWidget(this);
        scrolled->setLayout(groups);
        area->setFocusPolicy(Qt::NoFocus);
        area->setFrameShape(QFrame::NoFrame);
        area->setWidgetResizable(true);
        area->setWidget(scrolled);
        auto* column = new QVBoxLayout(this);
        column->addWidget(area);
        if (buttons) column->addLayout(buttons);
        const int bar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
        resize((wanted + QSize(bar + 2 * frameMargin, 0)).boundedTo(room));
    }

    static QWidget* ownerOf() {
        if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
        return display->windows.empty() ? nullptr : display->windows.front()->window();
    }

    // Tools that operate a program, such as its tests, find a control by its name.
    void add(int id, QWidget* control) {
        control->setObjectName(QString::number(id));
        controls_[id] = control;
    }

    static int stretchOf(const DialogGroup& group) {
        return std::any_of(group.controls.begin(), group.controls.end(),
                           [](const DialogControl& control) { return isLarge(control.kind); });
    }

    QWidget* makeGroup(const DialogGroup& group) {
        QWidget* frame =
            group.caption.empty() ? new QWidget : new QGroupBox(captionText(group.caption));
        auto* grid = new QGridLayout(frame);
        if (group.caption.empty()) grid->setContentsMargins(0, 0, 0, 0);
        grid->setSpacing(spacing);
        int place = 0;
        for (const DialogControl& control : group.controls) {
            const int row = place / group.columns, column = place % group.columns * 2;
            ++place;
            QWidget* widget = makeControl(control);
            add(control.id, widget);
            if (auto* slider = dynamic_cast<ValueSlider*>(widget)) widget = slider->joinWithValue();
            if (control.caption.empty() || showsCaption(control.kind)) {
                grid->addWidget(widget, row, column, 1, 2);
            } else if (isLarge(control.kind)) {
                auto* pile = new QVBoxLayout;
                pile->setSpacing(spacing / 2);
                pile->addWidget(makeLabel(control.caption));
                pile->addWidget(widget, 1);
                grid->addLayout(pile, row, column, 1, 2);
            } else {
                grid->addWidget(makeLabel(control.caption), row, column);
                grid->addWidget(widget, row, column + 1);
            }
            grid->setColumnStretch(column + 1, 1);
            if (isLarge(control.kind)) grid->setRowStretch(row, 1);
        }
        // Beside a higher group the controls stay together.
        if (!stretchOf(group)) grid->setRowStretch(grid->rowCount(), 1);
        return frame;
    }

    static QLabel* makeLabel(const std::string& caption) {
        auto* label = new QLabel(screenText(caption));
        label->setTextFormat(Qt::PlainText);
        return label;
    }

    QHBoxLayout* makeButtons(const std::vector<DialogButton>& buttons) {
        auto* row = new QHBoxLayout;
        row->setSpacing(spacing);
        row->addStretch();
        for (const DialogButton& each : buttons) {
            QPushButton* button = makeButton(each.id, each.caption);
            button->setMinimumWidth(88);
            button->setDefault(&each == &buttons.front());
            add(each.id, button);
            row->addWidget(button);
        }
        return row;
    }

    QPushButton* makeButton(int id, const std::string& caption) {
        auto* button = new QPushButton(captionText(caption));
        connect(button, &QPushButton::clicked, [this, id] { note(WM_COMMAND, id); });
        return button;
    }

    QWidget* makeControl(const DialogControl& control) {
        const int id = control.id;
        switch (control.kind) {
        case CONTROL_TEXT: {
            QLabel* text = makeLabel(control.caption);
            text->setWordWrap(true);
            text->setAlignment(Qt::AlignCenter);
            text->setMinimumSize(control.width, control.height);
            widen(*text);
            return text;
        }
        case CONTROL_LABEL: {
            auto* label = new LineLabel;
            label->setTextFormat(Qt::PlainText);
            label->setText(screenText(control.caption));
            label->setMinimumWidth(
                std::max(control.width, label->fontMetrics().horizontalAdvance(label->text()) + 2));
            return label;
        }
        case CONTROL_BUTTON: {
            QPushButton* button = makeButton(id, control.caption);
            button->setMinimumWidth(control.width);
            return button;
        }
        case CONTROL_CHECKBOX: {
            auto* box = new QCheckBox;
            box->setText(captionText(control.caption));
            connect(box, &QCheckBox::clicked, [this, id] { note(WM_COMMAND, id); });
            return box;
        }
        case CONTROL_EDIT: {
            auto* edit = new QLineEdit;
            edit->setMinimumWidth(control.width);
            setProperty(lineEdit, QVariant::fromValue(edit));
            return edit;
        }
        case CONTROL_NUMBER: {
            auto* number = new Number;
            number->minimum = control.minimum;
            number->maximum = control.maximum;
            return number;
        }
        case CONTROL_MEMO:
        case CONTROL_READONLY: {
            auto* memo = new PlainTextEdit;
            memo->setReadOnly(control.kind == CONTROL_READONLY);
            memo->setTabChangesFocus(true);
            memo->setMinimumSize(control.width, control.height);
            return memo;
        }
        case CONTROL_LIST:
        case CONTROL_MULTILIST: {
            auto* list = new List;
            if (control.kind == CONTROL_MULTILIST)
                list->setSelectionMode(QAbstractItemView::ExtendedSelection);
            list->setMinimumSize(control.width, control.height);
            list->setUniformItemSizes(true);
            connect(list, &QListWidget::itemSelectionChanged,
                    [this, id] { note(LBN_SELCHANGE, id); });
            connect(list, &QListWidget::itemDoubleClicked, [this, id] { note(LBN_DBLCLK, id); });
            return list;
        }
        case CONTROL_SLIDER:
        case CONTROL_VALUESLIDER: {
            QSlider* slider = control.kind == CONTROL_SLIDER ? new QSlider : new ValueSlider;
            slider->setOrientation(Qt::Horizontal);
            slider->setRange(control.minimum, control.maximum);
            slider->setPageStep(std::max(1, (control.maximum - control.minimum) / 10));
            slider->setMinimumWidth(std::max(control.width, 160));
            connect(slider, &QSlider::valueChanged, [this, id] { note(WM_HSCROLL, id); });
            return slider;
        }
        case CONTROL_PROGRESS: {
            auto* bar = new QProgressBar;
            bar->setRange(control.minimum, control.maximum);
            bar->setValue(control.minimum);
            bar->setTextVisible(false);
            bar->setMinimumWidth(std::max(control.width, 420));
            return bar;
        }
        case CONTROL_PICTURE: {
            auto* picture = new Picture;
            picture->clicked = [this, id] { note(WM_LBUTTONDOWN, id); };
            picture->setFixedSize(control.width, control.height);
            return picture;
        }
        case CONTROL_COLOUR: return new ColourBar;
        }
        return nullptr;
    }

    std::map<int, QWidget*> controls_;
    bool hasButtons_ = false;
};

namespace {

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
    if (const auto* picture = dynamic_cast<Picture*>(widget_->find<QLabel>(control)))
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
    if (auto* number = dynamic_cast<Number*>(widget_->find<QSpinBox>(control))) {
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
