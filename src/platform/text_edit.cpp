#include "platform/text_edit.h"

#include <algorithm>
#include <utility>

#include <QPainter>
#include <QTextBlock>
#include <QTextEdit>

#include "platform/plain_text_edit.h"
#include "platform/screen_text.h"
#include "platform/virtual_keys.h"
#include "platform/window_widget.h"

namespace korvane {

namespace {

// Only to be read and scrolled: the keyboard stays with the text above.
class Report : public QTextEdit {
public:
    explicit Report(WindowWidget& parent) : QTextEdit(&parent), parent_(parent) {
        setReadOnly(true);
        setFocusPolicy(Qt::NoFocus);
        setAcceptDrops(false);
        setAttribute(Qt::WA_NoMousePropagation);
        hide();
    }

protected:
    bool event(QEvent* event) override {
        if (event->type() == QEvent::Enter) parent_.postPointer();
        return QTextEdit::event(event);
    }

private:
    WindowWidget& parent_;
};

} // namespace

// An event that is ignored goes on to the parent.
class TextEditWidget : public PlainTextEdit {
public:
    TextEditWidget(WindowWidget& parent, std::vector<int> parentKeys)
        : PlainTextEdit(&parent), parent_(parent), parentKeys_(std::move(parentKeys)),
          report_(parent) {
        QFont letters("DejaVu Sans Mono");
        letters.setStyleHint(QFont::Monospace);
        letters.setPixelSize(13);
        setFont(letters);
        setTabStopDistance(QFontMetricsF(letters).horizontalAdvance("    "));
        setLineWrapMode(NoWrap);
        setAcceptDrops(false); // dropped files are the parent's
        setAttribute(Qt::WA_NoMousePropagation);
        setViewportMargins(fontMetrics().horizontalAdvance("0000") + 2 * numberGap, 0, 0, 0);
        connect(this, &QPlainTextEdit::updateRequest, [this] { update(margin()); });
        connect(this, &QPlainTextEdit::textChanged, [] { display->interrupted = true; });
        setGeometry(0, 0, 0, 0);
        show();
    }

    WindowWidget& parentWindow() { return parent_; }

    void place(const QRect& area) {
        area_ = area;
        divideArea();
    }

    void setReport(const QString& report) {
        if (std::exchange(told_, report) == report) return; // it may be scrolled
        report_.setPlainText(report);
        divideArea();
        ensureCursorVisible();
    }

    void setShown(bool shown) {
        setVisible(shown);
        divideArea();
    }

protected:
    bool event(QEvent* event) override {
        const bool handled = QPlainTextEdit::event(event);
        if (event->type() == QEvent::Paint) paintLineNumbers();
        if (event->type() == QEvent::Enter) parent_.postPointer(); // it gets no other word of that
        return handled;
    }

    void keyPressEvent(QKeyEvent* event) override {
        const bool own = !isForParent(*event);
        if (own) QPlainTextEdit::keyPressEvent(event);
        event->setAccepted(own);
    }

    void keyReleaseEvent(QKeyEvent* event) override { event->setAccepted(!isForParent(*event)); }

private:
    static constexpr int numberGap = 4;

    void divideArea() {
        const bool reports = !isHidden() && !report_.document()->isEmpty();
        const int ownHeight = reports ? area_.height() * 3 / 4 : area_.height();
        setGeometry(area_.x(), area_.y(), area_.width(), ownHeight);
        report_.setGeometry(area_.adjusted(0, ownHeight, 0, 0));
        report_.setVisible(reports);
    }

    QRect margin() const {
        return {frameWidth(), viewport()->y(), viewportMargins().left(), viewport()->height()};
    }

    // The compiler tells its errors by them.
    void paintLineNumbers() {
        QPainter painter(this);
        painter.setClipRect(margin());
        painter.fillRect(margin(), palette().window());
        painter.setPen(palette().placeholderText().color());
        for (QTextBlock line = firstVisibleBlock(); line.isValid(); line = line.next()) {
            const int top = int(blockBoundingGeometry(line).top() + contentOffset().y());
            if (top > viewport()->height()) break;
            painter.drawText(margin().adjusted(0, top, -numberGap, top), Qt::AlignRight,
                             QString::number(line.blockNumber() + 1));
        }
    }

    bool isForParent(const QKeyEvent& event) const {
        const auto key = virtualKey(event);
        return key && std::ranges::find(parentKeys_, *key) != parentKeys_.end();
    }

    WindowWidget& parent_;
    const std::vector<int> parentKeys_;
    Report report_;
    QString told_;
    QRect area_;
};

TextEdit::TextEdit(Window& parent, std::vector<int> parentKeys)
    : widget_(
          std::make_unique<TextEditWidget>(widgetOf(parent).mainWidget(), std::move(parentKeys))) {}

TextEdit::~TextEdit() { dropFocus(); }

bool TextEdit::dropFocus() {
    const bool waits = std::exchange(widget_->parentWindow().nextFocus, nullptr);
    const bool hasFocus = widget_->window()->focusWidget() == widget_.get();
    if (hasFocus) widget_->parentWidget()->setFocus();
    return waits || hasFocus;
}

void TextEdit::move(int x, int y, int width, int height) { widget_->place({x, y, width, height}); }

void TextEdit::setReport(const std::string& report) { widget_->setReport(screenText(report)); }

void TextEdit::setShown(bool shown) {
    if (!shown) dropFocus();
    widget_->setShown(shown);
}

void TextEdit::setFocus() {
    widget_->parentWindow().nextFocus = widget_.get();
    widget_->parentWindow().handOnKeyboard();
}

std::string TextEdit::text() const { return innerText(widget_->toPlainText()); }

void TextEdit::setText(const std::string& text) {
    widget_->setPlainText(screenText(text).remove('\r'));
    markUnedited();
}

void TextEdit::markUnedited() { widget_->document()->setModified(false); }

int TextEdit::revision() const { return widget_->document()->revision(); }

bool TextEdit::edited() const { return widget_->document()->isModified(); }

} // namespace korvane
