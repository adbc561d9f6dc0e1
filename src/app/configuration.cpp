#include "app/configuration.h"

#include <algorithm>
#include <climits>
#include <utility>
#include <variant>
#include <vector>

#include "core/text_scanners.h"
#include "dialogs/messages.h"
#include "editor/settings.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "scene/scene.h"

namespace korvane {
namespace {

struct Switch {
    bool Settings::*value;
};
struct Number {
    int Settings::*value;
    int least = INT_MIN, most = INT_MAX;
};
struct Path {
    std::string Settings::*value;
};
struct FrameSize {
    int axis;
};
struct RecentFile {
    int place;
};
struct Advice {};

// Belongs to the scene: the file shows it, and a start begins with that of a new scene.
struct SceneSwitch {
    bool (*isOn)(const Scene& scene);
};

struct Line {
    const char* key;
    std::variant<Switch, Number, Path, FrameSize, RecentFile, Advice, SceneSwitch> value;
};

// The order is the format: keys are written for people and never compared.
const Line lines[] = {
    {"fcc_active", Switch{&Settings::fccActive}},
    {"texture_directory", Path{&Settings::textureDirectory}},
    {"objects_directory", Path{&Settings::objectsDirectory}},
    {"high_precision", SceneSwitch{[](const Scene& scene) { return scene.highPrecision; }}},
    {"backups_frequency", Number{&Settings::backupsFrequency, 1}},
    {"economic_mode", Switch{&Settings::economicMode}},
    {"panels_color_r", Number{&Settings::panelColorR, 0, 255}},
    {"panels_color_g", Number{&Settings::panelColorG, 0, 255}},
    {"panels_color_b", Number{&Settings::panelColorB, 0, 255}},
    {"recent_file_1", RecentFile{0}},
    {"recent_file_2", RecentFile{1}},
    {"recent_file_3", RecentFile{2}},
    {"recent_file_4", RecentFile{3}},
    {"recent_file_5", RecentFile{4}},
    {"recent_file_6", RecentFile{5}},
    {"shadows_in_lightmap",
     SceneSwitch{[](const Scene& scene) { return scene.shadowsInLightmap; }}},
    {"tree_shadows", SceneSwitch{[](const Scene& scene) { return scene.treeShadows; }}},
    {"anim_tri_screen_x", FrameSize{0}},
    {"anim_tri_screen_y", FrameSize{1}},
    {"window_style", Switch{&Settings::windowStyleFlag}},
    {"load_style", Switch{&Settings::loadStyleFlag}},
    {"size_window_x", Number{&Settings::windowSizeX}},
    {"size_window_y", Number{&Settings::windowSizeY}},
    {"advises", Advice{}},
    {"icons", Number{&Settings::iconSet}},
    {"alternate_pixel_center", Number{&Settings::alternatePixelCenter}},
    {"wallpaper", Path{&Settings::wallpaperPath}},
};

// A path may hold a lone bracket, so it runs to the last one of its line.
std::string pathInBrackets(const std::string& line) {
    const size_t first = line.find('['), last = line.rfind(']');
    if (first == std::string::npos || last == std::string::npos || last < first) return {};
    return keptPath(line.substr(first + 1, last - first - 1));
}

struct Reader {
    const std::string& line;
    Settings& to;
    std::string text = extractBracketed(line).value_or("");

    void operator()(Switch on) const { to.*on.value = text == "on"; }
    void operator()(Number number) const {
        if (const auto read = scanInt(text))
            to.*number.value = std::clamp(*read, number.least, number.most);
    }
    void operator()(Path path) const { to.*path.value = pathInBrackets(line); }
    void operator()(FrameSize size) const {
        if (const auto read = scanInt(text)) to.animTriScreenSize[size.axis] = *read;
    }
    void operator()(RecentFile recent) const {
        to.recentFiles[recent.place] = pathInBrackets(line);
    }
    // Whatever advice was shown last, a start begins with the first one.
    void operator()(Advice) const { to.adviceIndex = text == "off" ? -1 : 0; }
    void operator()(SceneSwitch) const {}
};

struct Writer {
    const Settings& from;

    static std::string onOff(bool on) { return on ? "on" : "off"; }

    std::string operator()(Switch on) const { return onOff(from.*on.value); }
    std::string operator()(Number number) const { return std::to_string(from.*number.value); }
    std::string operator()(Path path) const { return pathToKeep(from.*path.value); }
    std::string operator()(FrameSize size) const {
        return std::to_string(from.animTriScreenSize[size.axis]);
    }
    std::string operator()(RecentFile recent) const {
        return pathToKeep(from.recentFiles[recent.place]);
    }
    std::string operator()(Advice) const {
        return from.adviceIndex < 0 ? "off" : std::to_string(from.adviceIndex);
    }
    std::string operator()(SceneSwitch shown) const { return onOff(shown.isOn(theScene)); }
};

std::string configPath() { return programFolder() + "/korvane.cfg"; }

Settings firstSettings() {
    Settings first;
    first.textureDirectory = programFolder() + "/textures";
    first.objectsDirectory = programFolder() + "/modelisation";
    first.wallpaperPath = programFolder() + "/background.jp2";
    return first;
}

// Lines that are missing leave the rest as it is.
Settings settingsIn(std::string_view text, Settings found) {
    size_t position = 0;
    for (const Line& line : lines) {
        const auto read = readTextLine(text, position);
        if (!read) break;
        std::visit(Reader{*read, found}, line.value);
    }
    return found;
}

using RecentFiles = decltype(Settings::recentFiles);

// As the file was read or written last. Another copy of the program may have changed it since.
Settings known;

// The scenes that were opened here since stand before those in the file.
RecentFiles recentFilesBesides(const RecentFiles& inFile) {
    const RecentFiles& ours = settings.recentFiles;
    auto openedBefore = ours.begin();
    while (!std::equal(openedBefore, ours.end(), known.recentFiles.begin())) ++openedBefore;
    std::vector<std::string> all(ours.begin(), openedBefore);
    for (const std::string& path : inFile)
        if (std::ranges::count(all, path) == 0) all.push_back(path);
    all.resize(ours.size());
    RecentFiles newest;
    std::ranges::move(all, newest.begin());
    return newest;
}

} // namespace

Result<void> readConfigFile() {
    settings = known = firstSettings();
    firstRunFlag = !isRegularFile(configPath());
    if (firstRunFlag) return writeConfigFile();

    const auto file = readFile(configPath());
    if (!file) return file.refusal();
    settings = known = settingsIn(textOfBytes(*file), known);
    return {};
}

Result<void> writeConfigFile() {
    const auto file = readFile(configPath());
    Settings inFile = file ? settingsIn(textOfBytes(*file), settings) : settings;
    inFile.recentFiles = recentFilesBesides(inFile.recentFiles);
    std::string text;
    for (const Line& line : lines) {
        const auto valueIn = [&](const Settings& from) {
            return std::visit(Writer{from}, line.value);
        };
        const bool isChangedHere =
            !std::holds_alternative<RecentFile>(line.value) && valueIn(settings) != valueIn(known);
        text += std::string(line.key) + " = [" + valueIn(isChangedHere ? settings : inFile) + "]\n";
    }
    const Result<void> written = writeFile(configPath(), bytesOfText(text));
    if (written) known = settings;
    return written;
}

void reportSettingsFailure(const Result<void>& result) {
    static bool told = false;
    if (result || std::exchange(told, true)) return;
    showMessageDialog("Your settings can not be kept: " + result.reason());
}

} // namespace korvane
