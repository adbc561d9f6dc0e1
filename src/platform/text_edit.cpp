#include "platform/text_edit.h"

#include <algorithm>
#include <utility>

#include <QPainter>
#include <QTextBlock>

#include "platform/plain_text_edit.h"
#include "platform/screen_text.h"
#include "platform/virtual_keys.h"
#include "platform/window_widget.h"

namespace korvane {

// An event that is ignored goes on to the parent.
class TextEditWidget : public PlainTextEdit {
public:
    TextEditWidget(WindowWidget& parent, std::vector<int> parentKeys)
        : PlainTextEdit(&parent), parent_(parent), parentKeys_(std::move(parentKeys)) {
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
};

TextEdit::TextEdit(Window& parent, std::vector<int> parentKeys)
    : widget_(
          std::make_unique<TextEditWidget>(widgetOf(parent).mainWidget(), std::move(parentKeys))) {}

TextEdit::~TextEdit() { dropFocus(); }

void TextEdit::dropFocus() {
    if (widget_->window()->focusWidget() == widget_.get()) widget_->parentWidget()->setFocus();
}

void TextEdit::move(int x, int y, int width, int height) {
    widget_->setGeometry(x, y, width, height);
}

void TextEdit::setShown(bool shown) {
    if (!shown) dropFocus();
    widget_->setVisible(shown);
}

void TextEdit::setFocus() { widget_->setFocus(); }

std::string TextEdit::text() const { return innerText(widget_->toPlainText()); }

void TextEdit::setText(const std::string& text) {
    widget_->setPlainText(screenText(text).remove('\r'));
    markUnedited();
}

void TextEdit::markUnedited() { widget_->document()->setModified(false); }

int TextEdit::revision() const { return widget_->document()->revision(); }

bool TextEdit::edited() const { return widget_->document()->isModified(); }

} // namespace korvane
