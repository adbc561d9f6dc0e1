#include "platform/menu.h"

#include <QMenuBar>

#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

void fill(QMenu& menu, const std::vector<MenuItem>& items) {
    for (const MenuItem& item : items) {
        if (item.caption.empty()) {
            menu.addSeparator();
            continue;
        }
        if (!item.items.empty()) {
            fill(*menu.addMenu(captionText(item.caption)), item.items);
            continue;
        }
        QString caption = captionText(item.caption);
        if (!item.shortcut.empty()) caption += '\t' + screenText(item.shortcut);
        QAction* action = menu.addAction(caption);
        action->setData(item.id);
        action->setEnabled(item.enabled);
        action->setCheckable(item.checked);
        action->setChecked(item.checked);
    }
}

// Qt turns the mark of a chosen item; whoever handles the command sets it.
void postChoice(WindowWidget& window, QAction& action) {
    if (action.isCheckable()) action.setChecked(!action.isChecked());
    window.postPointer();
    window.post(WM_COMMAND, action.data().toInt());
}

template <class Change>
void changeItems(Window& window, int id, const Change& change) {
    const QMenuBar* bar = widgetOf(window).menuBar();
    for (const QMenu* menu : bar->findChildren<QMenu*>())
        for (QAction* action : menu->actions())
            if (action->data().isValid() && action->data().toInt() == id) change(*action);
}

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
    changeItems(window, id, [&](QAction& action) {
        const QString shortcut = action.text().section('\t', 1);
        action.setText(captionText(caption) + (shortcut.isEmpty() ? "" : '\t' + shortcut));
    });
}

void setMenuItemState(Window& window, int id, bool enabled, bool checked) {
    changeItems(window, id, [&](QAction& action) {
        action.setEnabled(enabled);
        action.setCheckable(checked);
        action.setChecked(checked);
    });
}

void popUpMenu(Window& window, const std::vector<MenuItem>& items) {
    WindowWidget& widget = widgetOf(window).mainWidget();
    auto* menu = new QMenu(&widget);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setAttribute(Qt::WA_NoMouseReplay); // a click beside it only closes it
    fill(*menu, items);
    QObject::connect(menu, &QMenu::triggered,
                     [&widget](QAction* action) { postChoice(widget, *action); });
    menu->popup(QCursor::pos());
}

} // namespace korvane
