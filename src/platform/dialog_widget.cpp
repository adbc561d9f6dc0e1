#include "platform/dialog_widget.h"

#include <algorithm>

#include <QApplication>
#include <QBoxLayout>
#include <QCheckBox>
#include <QGroupBox>
#include <QLineEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>

#include "platform/dialog_controls.h"
#include "platform/plain_text_edit.h"
#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

constexpr int frameMargin = 14, spacing = 8, groupSpacing = 12;
constexpr int titleButtonsWidth = 160;
constexpr int titleBarHeight = 30;

bool isLarge(ControlKind kind) {
    return kind == CONTROL_MEMO || kind == CONTROL_READONLY || kind == CONTROL_LIST ||
           kind == CONTROL_MULTILIST;
}

// The others have it beside or above them.
bool showsCaption(ControlKind kind) {
    return kind == CONTROL_TEXT || kind == CONTROL_LABEL || kind == CONTROL_BUTTON ||
           kind == CONTROL_CHECKBOX;
}

int stretchOf(const DialogGroup& group) {
    return std::any_of(group.controls.begin(), group.controls.end(),
                       [](const DialogControl& control) { return isLarge(control.kind); });
}

QLabel* makeLabel(const std::string& caption) {
    auto* label = new QLabel(screenText(caption));
    label->setTextFormat(Qt::PlainText);
    return label;
}

QWidget* ownerOf() {
    if (QWidget* dialog = QApplication::activeModalWidget()) return dialog;
    return display->windows.empty() ? nullptr : display->windows.front()->window();
}

} // namespace

DialogWidget::DialogWidget(const DialogTemplate& dialog) : QDialog(ownerOf()) {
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

void DialogWidget::note(MessageId message, int control) {
    events.push_back({message, control});
    display->interrupted = true;
}

void DialogWidget::makeRoom() {
    const int before = height();
    // Only by these events does the dialog hear what the layouts of its groups need now.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    layout()->activate();
    const QSize needed(width(), layout()->hasHeightForWidth()
                                    ? layout()->totalHeightForWidth(width())
                                    : layout()->totalSizeHint().height());
    const QRect room = screen()->availableGeometry();
    resize(size().expandedTo(needed.boundedTo(room.size() - QSize(0, titleBarHeight))));
    // It grows downwards, and its buttons are at the lower edge.
    const int below = frameGeometry().bottom() - room.bottom();
    if (below > 0 && height() > before) move(x(), y() - below);
}

void DialogWidget::open() {
    setModal(true);
    fitScreen();
    show();
    if (firstFocus)
        firstFocus->setFocus();
    else
        focusNextChild();
    selectFocusedText();
}

void DialogWidget::selectFocusedText() {
    if (auto* number = qobject_cast<QSpinBox*>(focusWidget())) number->selectAll();
    if (auto* edit = qobject_cast<QLineEdit*>(focusWidget())) edit->selectAll();
}

void DialogWidget::reject() { note(WM_COMMAND, cancelControl); }

// On a small screen the groups scroll, while the buttons below them stay in reach.
void DialogWidget::fitScreen() {
    const QSize room = screen()->availableSize() - QSize(0, titleBarHeight);
    const QSize wanted = sizeHint();
    if (wanted.boundedTo(room) == wanted) {
        // By itself Qt opens no window wider or higher than two thirds of the screen.
        setMinimumWidth(std::max(minimumWidth(), layout()->totalMinimumSize().width()));
        adjustSize();
        makeRoom();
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

// Tools that operate a program, such as its tests, find a control by its name.
void DialogWidget::add(int id, QWidget* control) {
    control->setObjectName(QString::number(id));
    controls_[id] = control;
}

QWidget* DialogWidget::makeGroup(const DialogGroup& group) {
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

QHBoxLayout* DialogWidget::makeButtons(const std::vector<DialogButton>& buttons) {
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

QPushButton* DialogWidget::makeButton(int id, const std::string& caption) {
    auto* button = new QPushButton(captionText(caption));
    connect(button, &QPushButton::clicked, [this, id] { note(WM_COMMAND, id); });
    return button;
}

QWidget* DialogWidget::makeControl(const DialogControl& control) {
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
        auto* number = new DialogNumber;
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
        auto* list = new DialogList;
        if (control.kind == CONTROL_MULTILIST)
            list->setSelectionMode(QAbstractItemView::ExtendedSelection);
        list->setMinimumSize(control.width, control.height);
        list->setUniformItemSizes(true);
        connect(list, &QListWidget::itemSelectionChanged, [this, id] { note(LBN_SELCHANGE, id); });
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
        auto* picture = new DialogPicture;
        picture->clicked = [this, id] { note(WM_LBUTTONDOWN, id); };
        picture->setFixedSize(control.width, control.height);
        return picture;
    }
    case CONTROL_COLOUR: return new ColourBar;
    }
    return nullptr;
}

} // namespace korvane
