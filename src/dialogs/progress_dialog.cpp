#include "dialogs/progress_dialog.h"

namespace korvane {
namespace {

constexpr int bar = 1029, label = 1108, barEnd = 1000;

DialogTemplate progressTemplate(const std::string& title) {
    return {.title = title,
            .groups = {{.controls = {{.kind = CONTROL_PROGRESS, .id = bar, .maximum = barEnd},
                                     {.kind = CONTROL_TEXT, .id = label}}}}};
}

} // namespace

ProgressDialog::ProgressDialog(const std::string& title) : dialog_(progressTemplate(title)) {
    dialog_.show();
    updateWindows();
}

void ProgressDialog::setProgress(const std::string& text, float fraction) {
    dialog_.setText(label, text);
    dialog_.setValue(bar, int(fraction * barEnd));
    updateWindows();
}

} // namespace korvane
