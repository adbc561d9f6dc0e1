// The whole modeller without a screen, for parts that need more of it than a game does.
#pragma once

#define QT_NO_KEYWORDS // "slots" is a name of ours
#include <QObject>

#include "app/startup.h"
#include "platform/window.h"

namespace korvane {

// Its program folder is a copy in the current one. Every dialog is answered at once, with "Ok" or
// by its title bar.
class RunningModeller : private QObject {
public:
    RunningModeller();
    ~RunningModeller() override;

    // Until all input is taken, what it asked for is done and the picture shows it.
    void settle();

    bool pressesOk = true;

private:
    bool eventFilter(QObject* object, QEvent* event) override;
    void answer(QWidget& dialog);

    const WindowSystem windowSystem_;
};

} // namespace korvane
