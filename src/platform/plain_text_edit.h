// Lines of text that the user edits, in a window or in a dialog.
#pragma once

#include <QMimeData>
#include <QPlainTextEdit>

namespace korvane {

class PlainTextEdit : public QPlainTextEdit {
public:
    using QPlainTextEdit::QPlainTextEdit;

protected:
    // What is pasted or dropped here. Qt's own way looks at the first format of the clipboard, and
    // there is none once the program from which something was copied has ended.
    void insertFromMimeData(const QMimeData* source) override {
        if (!source || !source->hasText() || isReadOnly()) return;
        insertPlainText(source->text());
        ensureCursorVisible();
    }
};

} // namespace korvane
