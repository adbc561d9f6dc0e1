#include "platform/toolbar.h"

#include <QBoxLayout>
#include <QComboBox>
#include <QFile>
#include <QToolButton>

#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {
namespace {

// 41 of them and the box fit into the least width of the main window.
constexpr int buttonWidth = 21, groupGap = 7, boxWidth = 110;

class Button : public QToolButton {
protected:
    void nextCheckState() override {}
};

} // namespace

class ToolbarWidget : public QWidget {
public:
    explicit ToolbarWidget(WindowWidget& window) : QWidget(&window) {
        setAutoFillBackground(true);
        setCursor(Qt::ArrowCursor);
        row = new QHBoxLayout(this);
        row->setContentsMargins(3, 0, 4, 0);
        row->setSpacing(0);
        window.installEventFilter(this);
        place();
        show();
    }

    QHBoxLayout* row;
    std::map<int, Button*> buttons;
    QComboBox* box = nullptr;

protected:
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Resize) place();
        return false;
    }

private:
    void place() { setGeometry(0, 0, parentWidget()->width(), toolbarHeight); }
};

Toolbar::Toolbar(Window& window, const std::vector<ToolbarButton>& buttons,
                 const std::string& pictures)
    : widget_(std::make_unique<ToolbarWidget>(widgetOf(window))) {
    WindowWidget& owner = widgetOf(window);
    const QPixmap strip(QFile::decodeName(pictures.c_str()));
    int place = 0;
    for (const ToolbarButton& row : buttons) {
        auto* button = new Button;
        const int side = strip.height();
        if (strip.isNull())
            button->setText(QString::number(place + 1));
        else
            button->setIcon(strip.copy(place * side, 0, side, side));
        button->setFixedSize(buttonWidth, toolbarHeight - 4);
        button->setFocusPolicy(Qt::NoFocus);
        button->setAutoRaise(true);
        button->setCheckable(true);
        QObject::connect(button, &QToolButton::clicked,
                         [&owner, id = row.id] { owner.post(WM_COMMAND, id); });
        if (row.startsGroup) widget_->row->addSpacing(groupGap);
        widget_->row->addWidget(button);
        widget_->buttons[row.id] = button;
        setState(row.id, row.state);
        setTip(row.id, row.tip);
        ++place;
    }

    auto* box = widget_->box = new QComboBox;
    box->setMinimumWidth(boxWidth);
    box->setMaximumWidth(2 * boxWidth);
    box->setFocusPolicy(Qt::NoFocus);
    QObject::connect(box, &QComboBox::activated, [&owner](int entry) {
        owner.post(CBN_SELCHANGE, entry);
        owner.setFocus();
    });
    widget_->row->addSpacing(groupGap);
    widget_->row->addStretch();
    widget_->row->addWidget(box, 1);
    setBoxEntries({}, "");
}

Toolbar::~Toolbar() = default;

int Toolbar::state(int id) const {
    const auto button = widget_->buttons.find(id);
    if (button == widget_->buttons.end()) return 0;
    return (button->second->isEnabled() ? TBSTATE_ENABLED : 0) |
           (button->second->isChecked() ? TBSTATE_CHECKED : 0);
}

void Toolbar::setState(int id, int state) {
    const auto button = widget_->buttons.find(id);
    if (button == widget_->buttons.end()) return;
    button->second->setEnabled(state & TBSTATE_ENABLED);
    button->second->setChecked(state & TBSTATE_CHECKED);
}

void Toolbar::setTip(int id, const std::string& tip) {
    const auto button = widget_->buttons.find(id);
    if (button == widget_->buttons.end()) return;
    const QString text = screenText(tip).toHtmlEscaped().replace('\n', "<br>");
    if (button->second->toolTip() != text) button->second->setToolTip(text);
}

void Toolbar::setBoxEntries(const std::vector<std::string>& entries, const std::string& tip) {
    QComboBox& box = *widget_->box;
    box.clear();
    for (const std::string& entry : entries) box.addItem(screenText(entry));
    box.setPlaceholderText(screenText(tip));
    box.setToolTip(screenText(tip).toHtmlEscaped());
    box.setEnabled(!entries.empty());
}

} // namespace korvane
