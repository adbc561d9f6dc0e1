// Shows how far a long step has come, until it goes out of scope.
//
//     ProgressDialog progress("Loading...");
//     progress.setProgress("Textures", 0.5f);
#pragma once

#include "platform/dialog.h"

namespace korvane {

class ProgressDialog {
public:
    explicit ProgressDialog(const std::string& title);

    // `fraction` is 0 to 1. What was painted meanwhile comes onto the screen too.
    void setProgress(const std::string& text, float fraction);

private:
    Dialog dialog_;
};

} // namespace korvane
