#include "platform/dialog_controls.h"

#include <algorithm>
#include <climits>

#include <QApplication>
#include <QBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QMouseEvent>
#include <QPainter>

#include "platform/picture_lines.h"

namespace korvane {

void widen(QLabel& label) {
    constexpr int lineWidth = 460;
    const int width = label.fontMetrics().size(Qt::TextExpandTabs, label.text()).width() + 2;
    label.setMinimumWidth(std::max(label.minimumWidth(), std::min(width, lineWidth)));
}

QString withoutPoint(const QString& number) {
    return number.endsWith('.') || number.endsWith(',') ? number.chopped(1) : number;
}

void LineLabel::paintEvent(QPaintEvent*) {
    QPainter(this).drawText(rect(), Qt::AlignLeft | Qt::AlignVCenter,
                            fontMetrics().elidedText(text(), Qt::ElideMiddle, width()));
}

void DialogList::keyPressEvent(QKeyEvent* event) {
    if (passToEdit(*event)) return;
    QListWidget::keyPressEvent(event);
    const int key = event->key();
    const bool moves = key == Qt::Key_Home || key == Qt::Key_Up || key == Qt::Key_Down;
    if (moves && currentItem() && selectedItems().isEmpty()) currentItem()->setSelected(true);
}

void DialogList::keyboardSearch(const QString& letters) {
    if (!sinceLetter_.isValid() || sinceLetter_.elapsed() > QApplication::keyboardInputInterval())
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

// Who types in front of a list of files means a name, and not the first file that begins so.
bool DialogList::passToEdit(QKeyEvent& event) const {
    const QString typed = event.text();
    auto* edit = window()->property(lineEdit).value<QLineEdit*>();
    if (!edit || typed.isEmpty() || !typed[0].isPrint() || typed[0].isSpace()) return false;
    edit->setFocus();
    edit->setText(typed);
    return true;
}

QWidget* ValueSlider::joinWithValue() {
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

void ValueSlider::sliderChange(SliderChange change) {
    QSlider::sliderChange(change);
    if (shown_) shown_->setNum(value());
}

void DialogPicture::mousePressEvent(QMouseEvent* event) {
    const QPoint at = event->position().toPoint();
    if (event->button() != Qt::LeftButton || !rect().contains(at)) return;
    clickedPixel = at.y() * width() + at.x();
    clicked();
}

void ColourBar::setColour(QRgb colour) {
    colour_ = colour;
    update();
}

void ColourBar::paintEvent(QPaintEvent*) { QPainter(this).fillRect(rect(), QColor(colour_)); }

DialogNumber::DialogNumber() { setRange(INT_MIN, INT_MAX); }

void DialogNumber::stepBy(int steps) { setValue(std::clamp(value() + steps, minimum, maximum)); }

QValidator::State DialogNumber::validate(QString& text, int& at) const {
    QString number = withoutPoint(text);
    if (number.contains('.') || number.contains(',')) return QValidator::Invalid;
    if (number == text) return QSpinBox::validate(text, at);
    int end = int(number.size());
    return QSpinBox::validate(number, end) == QValidator::Acceptable ? QValidator::Acceptable
                                                                     : QValidator::Invalid;
}

int DialogNumber::valueFromText(const QString& text) const {
    return QSpinBox::valueFromText(withoutPoint(text));
}

QAbstractSpinBox::StepEnabled DialogNumber::stepEnabled() const {
    return (value() > minimum ? StepDownEnabled : StepNone) |
           (value() < maximum ? StepUpEnabled : StepNone);
}

} // namespace korvane
