#include "platform/desktop.h"

#include <QDesktopServices>
#include <QFile>
#include <QProcess>
#include <QUrl>

#include "platform/screen_text.h"
#include "platform/window_widget.h"

namespace korvane {

std::optional<uint32_t> desktopColor() { return display->desktopColor; }

Result<void> openPage(const std::string& fileOrAddress) {
    const bool address = fileOrAddress.find("://") != std::string::npos;
    const QUrl url = address ? QUrl(screenText(fileOrAddress))
                             : QUrl::fromLocalFile(QFile::decodeName(fileOrAddress.c_str()));
    if (!address && !QFile::exists(url.toLocalFile()))
        return refused(fileOrAddress + " does not exist.");
    if (!QDesktopServices::openUrl(url))
        return refused("No program was found that opens " + fileOrAddress + ".");
    return {};
}

Result<void> startProgram(const std::string& program, const std::vector<std::string>& arguments,
                          const std::string& folder) {
    QProcess process;
    process.setProgram(QCoreApplication::applicationDirPath() + '/' +
                       QFile::decodeName(program.c_str()));
    QStringList texts;
    for (const std::string& argument : arguments) texts += screenText(argument);
    process.setArguments(texts);
    if (!folder.empty()) process.setWorkingDirectory(QFile::decodeName(folder.c_str()));
    if (!process.startDetached()) return refused(program + " cannot be started.");
    return {};
}

} // namespace korvane
