#include "platform/look.h"

#include <QApplication>
#include <QProxyStyle>
#include <QStyleFactory>
#include <QToolTip>

namespace korvane {
namespace {

class Style : public QProxyStyle {
public:
    Style() : QProxyStyle(QStyleFactory::create("Fusion")) {}

    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* data) const override {
        switch (hint) {
        case SH_MenuBar_AltKeyNavigation: return 0; // Alt belongs to the program
        case SH_Slider_AbsoluteSetButtons:
            return Qt::LeftButton; // a click on the track jumps there
        case SH_DialogButtonBox_ButtonsHaveIcons: return 0;
        default: return QProxyStyle::styleHint(hint, option, widget, data);
        }
    }
};

constexpr QColor text(0x22, 0x27, 0x2E), faded(0x84, 0x8C, 0x98), face(0xED, 0xF0, 0xF4),
    paper(0xFF, 0xFF, 0xFF), accent(0x2C, 0x62, 0xC8);

} // namespace

void setLook(QApplication& application) {
    QPalette colors(face);
    for (const auto role :
         {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::ToolTipText}) {
        colors.setColor(role, text);
        colors.setColor(QPalette::Disabled, role, faded);
    }
    colors.setColor(QPalette::Window, face);
    colors.setColor(QPalette::Base, paper);
    colors.setColor(QPalette::Disabled, QPalette::Base, face);
    colors.setColor(QPalette::AlternateBase, QColor(0xF6, 0xF8, 0xFA));
    colors.setColor(QPalette::ToolTipBase, paper);
    colors.setColor(QPalette::PlaceholderText, faded);
    colors.setColor(QPalette::Highlight, accent);
    colors.setColor(QPalette::HighlightedText, paper);
    colors.setColor(QPalette::Disabled, QPalette::Highlight, faded);

    QFont font("DejaVu Sans");
    font.setPixelSize(12);

    application.setStyle(new Style);
    application.setPalette(colors);
    application.setFont(font);
    QToolTip::setPalette(colors);
    QToolTip::setFont(font);
}

} // namespace korvane
