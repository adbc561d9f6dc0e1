#include "platform/menu.h"

#include <QMenuBar>
#include <QMouseEvent>
#include <QScreen>

#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

// The end of a long path, which tells one file from the next, would lie beyond the screen.
QString lineText(const QMenu& menu, const std::string& caption) {
    return menu.fontMetrics().elidedText(captionText(caption), Qt::ElideMiddle,
                                         menu.screen()->availableSize().width() / 2,
                                         Qt::TextShowMnemonic);
}

void fill(QMenu& menu, const std::vector<MenuItem>& items) {
    for (const MenuItem& item : items) {
        if (item.caption.empty()) {
            menu.addSeparator();
            continue;
        }
        if (!item.items.empty()) {
            QMenu* inner = menu.addMenu(captionText(item.caption));
            inner->setEnabled(item.enabled);
            fill(*inner, item.items);
            continue;
        }
        QString caption = lineText(menu, item.caption);
        if (!item.shortcut.empty()) caption += '\t' + screenText(item.shortcut);
        QAction* action = menu.addAction(caption);
        action->setData(item.id);
        action->setEnabled(item.enabled);
    }
}

void postChoice(WindowWidget& window, const QAction& action) {
    window.postPointer();
    window.post(WM_COMMAND, action.data().toInt());
}

// A menu that is high lies under the pointer, where a second click of the button that opened it
// would choose whatever line is there.
class RightClickCloses : public QObject {
public:
    explicit RightClickCloses(QMenu& menu) : QObject(&menu), menu_(menu) {
        menu.installEventFilter(this);
        for (QMenu* inner : menu.findChildren<QMenu*>()) inner->installEventFilter(this);
    }

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        const bool pressed = event->type() == QEvent::MouseButtonPress ||
                             event->type() == QEvent::MouseButtonDblClick;
        if (!pressed && event->type() != QEvent::MouseButtonRelease) return false;
        if (static_cast<QMouseEvent*>(event)->button() != Qt::RightButton) return false;
        if (pressed) menu_.close();
        return true;
    }

private:
    QMenu& menu_;
};

} // namespace

void setMenu(Window& window, const std::vector<MenuItem>& menus) {
    WindowWidget& widget = widgetOf(window);
    auto* bar = new QMenuBar;
    for (const MenuItem& menu : menus) fill(*bar->addMenu(captionText(menu.caption)), menu.items);
    QObject::connect(bar, &QMenuBar::triggered,
                     [&widget](QAction* action) { postChoice(widget, *action); });
    widget.setMenuBar(bar);
}

void setMenuItemText(Window& window, int id, const std::string& caption) {
    for (const QMenu* menu : widgetOf(window).menuBar()->findChildren<QMenu*>())
        for (QAction* action : menu->actions()) {
            if (!action->data().isValid() || action->data().toInt() != id) continue;
            const QString shortcut = action->text().section('\t', 1);
            action->setText(lineText(*menu, caption) + (shortcut.isEmpty() ? "" : '\t' + shortcut));
        }
}

void popUpMenu(Window& window, const std::vector<MenuItem>& items) {
    WindowWidget& widget = widgetOf(window).mainWidget();
    auto* menu = new QMenu(&widget);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setAttribute(Qt::WA_NoMouseReplay); // a click beside it only closes it
    fill(*menu, items);
    new RightClickCloses(*menu);
    QObject::connect(menu, &QMenu::triggered,
                     [&widget](QAction* action) { postChoice(widget, *action); });
    menu->popup(QCursor::pos());
}

} // namespace korvane
