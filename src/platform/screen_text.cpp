#include "platform/screen_text.h"

#include <QList>
#include <QStringDecoder>

#include "platform/windows1252.h"

namespace korvane {

QString screenText(const std::string& text) {
    QStringDecoder utf8(QStringDecoder::Utf8, QStringDecoder::Flag::Stateless);
    const QString decoded = utf8(QByteArrayView(text.data(), qsizetype(text.size())));
    if (!utf8.hasError()) return decoded;

    QString result;
    for (const char letter : text) result += QChar(char16_t(fromWindows1252(uint8_t(letter))));
    return result;
}

QString captionText(const std::string& text) { return screenText(text).replace('&', "&&"); }

std::string innerText(const QString& text) {
    std::string result;
    for (const char32_t character : text.toUcs4()) result += char(toWindows1252(character));
    return result;
}

} // namespace korvane
