#include "dialogs/file_browser.h"

#include <cstdio>
#include <iterator>
#include <utility>

#include "core/file_names.h"
#include "dialogs/browser_pictures.h"
#include "editor/settings.h"
#include "platform/files.h"

namespace korvane {
namespace {

constexpr int listWidth = 340, listHeight = 300;
const std::string parentName = "..";

// Models show without their ".3d".
std::string shownName(const std::string& name) {
    return name.ends_with('d') || name.ends_with('D') ? name.substr(0, name.rfind('.')) : name;
}

} // namespace

void resetBrowserFolders() {
    browserFolder = settings.objectsDirectory;
    textureBrowserFolder = settings.textureDirectory;
}

std::string fileSizeText(uint64_t size) {
    constexpr const char* units[] = {"o", "Ko", "Mo", "Go"};
    double amount = double(size);
    size_t unit = 0;
    for (; amount >= 1000 && unit + 1 < std::size(units); ++unit) amount /= 1024; // 1006: "0.98Ko"
    if (size == 0 || amount >= 1000) return {};
    char text[16];
    std::snprintf(text, sizeof text, "%.*f", amount < 10 ? 2 : amount < 100 ? 1 : 0, amount);
    return text + std::string(units[unit]);
}

FileBrowser::FileBrowser(std::string& folder, std::vector<std::string> masks, int list)
    : folder_(folder), masks_(std::move(masks)), list_(list) {}

DialogGroup FileBrowser::group() const {
    return {.controls = {{CONTROL_LABEL, browserFolderLabel},
                         {CONTROL_LIST, list_, "Files:", 0, 0, listWidth, listHeight}}};
}

BrowserEvent FileBrowser::serve(Dialog& dialog, MessageId message, int control) {
    if (message == WM_INITDIALOG) {
        showFolder(dialog, folder_);
        return BrowserEvent::folderShown;
    }
    if (control != list_ || (message != LBN_DBLCLK && message != LBN_SELCHANGE))
        return BrowserEvent::none;
    if (selectedFile(dialog))
        return message == LBN_DBLCLK ? BrowserEvent::fileOpened : BrowserEvent::fileSelected;
    return message == LBN_DBLCLK && enterSelectedFolder(dialog) ? BrowserEvent::folderShown
                                                                : BrowserEvent::none;
}

void FileBrowser::showFolder(Dialog& dialog, const std::string& folder) {
    folder_ = absolutePath(folder);
    while (folder_ != "/" && !isFolder(folder_)) folder_ = folderOf(folder_);
    folder_ = pathForWriting(folder_);

    lines_.clear();
    std::vector<ListLine> shown;
    if (folder_ != "/") {
        lines_.push_back({parentName, true});
        shown.push_back({.text = parentName, .picture = parentFolderPicture(), .isFolder = true});
    }
    for (const std::string& name : listFolders(folder_)) {
        if (name.starts_with('.')) continue;
        lines_.push_back({name, true});
        shown.push_back({.text = name, .picture = folderPicture(), .isFolder = true});
    }
    for (const std::string& mask : masks_)
        for (const std::string& name : listFiles(folder_, mask)) {
            if (name.starts_with('.')) continue;
            lines_.push_back({name, false});
            const std::string size = fileSizeText(fileSize(pathOf(lines_.back())).value_or(0));
            // A blank keeps the names below each other.
            shown.push_back({shownName(name), size.empty() ? " " : size,
                             filePicture(getFileExtensionUpper(name))});
        }
    dialog.setPictureLines(list_, shown);
    dialog.setText(browserFolderLabel, folder_);
    dialog.setFocus(list_);
}

bool FileBrowser::enterSelectedFolder(Dialog& dialog) {
    const Line* line = selectedLine(dialog);
    if (!line || !line->isFolder) return false;
    showFolder(dialog, pathOf(*line));
    return true;
}

std::optional<std::string> FileBrowser::selectedFile(const Dialog& dialog) const {
    const Line* line = selectedLine(dialog);
    if (!line || line->isFolder) return {};
    return pathOf(*line);
}

std::vector<std::string> FileBrowser::files() const {
    std::vector<std::string> paths;
    for (const Line& line : lines_)
        if (!line.isFolder) paths.push_back(pathOf(line));
    return paths;
}

void FileBrowser::selectFile(Dialog& dialog, const std::string& path) const {
    for (size_t number = 0; number < lines_.size(); ++number)
        if (pathOf(lines_[number]) == path) dialog.setValue(list_, int(number));
    dialog.setFocus(list_);
}

const FileBrowser::Line* FileBrowser::selectedLine(const Dialog& dialog) const {
    const int number = dialog.value(list_);
    return number >= 0 && number < int(lines_.size()) ? &lines_[size_t(number)] : nullptr;
}

std::string FileBrowser::pathOf(const Line& line) const {
    return (folder_ == "/" ? "" : folder_) + '/' + line.name;
}

} // namespace korvane
