#include "script_api/script_media.h"

#include <algorithm>
#include <map>
#include <set>

#include "core/file_names.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/windows1252.h"
#include "scene/picture_files.h"
#include "script/tokens.h"
#include "script_api/builtin_checks.h"

namespace korvane {
namespace {

// All that one scene can take along.
constexpr uint64_t mostMediaBytes = uint64_t(2) << 30;

std::set<std::string> textsOf(const std::string& script) {
    const ScriptSource source(script);
    std::set<std::string> texts;
    for (const ScriptToken& token : readScriptTokens(source))
        if (token.kind == ScriptToken::Kind::Text && token.text.size() <= longestScriptFileName)
            texts.insert(fileNameOfText(token.text));
    return texts;
}

// Whether it calls what takes the name of a picture with any extension.
bool findsPictures(const std::string& script) {
    return script.find("loadEnvironment") != std::string::npos ||
           script.find("petalsCreateClouds") != std::string::npos;
}

bool isMedia(const std::string& name) {
    const std::string extension = getFileExtensionUpper(name);
    return isPictureFile(name) || extension == "J2K" || extension == "TX" || extension == "WAV" ||
           extension == "MOD" || extension == "XM" || extension == "MOVIE";
}

// As the disk reads it: "./a//b" has two parts.
std::vector<std::string> partsOf(const std::string& name) {
    std::vector<std::string> parts;
    for (size_t begin = 0, end; begin < name.size(); begin = end + 1) {
        end = std::min(name.find_first_of("/\\", begin), name.size());
        const std::string part = name.substr(begin, end - begin);
        if (!part.empty() && part != ".") parts.push_back(part);
    }
    return parts;
}

// What the script finds from the folder of its scene.
class SceneFolder {
public:
    explicit SceneFolder(std::string path) : path_(std::move(path)) {}

    struct File {
        std::string path;
        // Scenes come from strangers: nothing hidden goes along, and nothing that lies elsewhere.
        bool isInside = true, isHidden = false;
    };

    std::optional<File> find(const std::string& name) {
        File file{path_};
        const std::vector<std::string> parts = partsOf(name);
        if (parts.empty()) return {};
        const bool isAsSpelled = isRegularFileAsSpelled(path_ + '/' + name); // needs no look
        for (const std::string& part : parts) {
            file.isInside &= part != "..";
            if (part == ".." || (!file.isInside && isAsSpelled)) {
                file.path += '/' + part;
                continue;
            }
            const std::vector<std::string>& names =
                namesIn(file.path, &part == &parts.back(), file.isInside);
            auto found = std::ranges::find(names, part);
            if (found == names.end())
                found = std::ranges::find_if(
                    names, [&](const std::string& other) { return sameIgnoringCase(part, other); });
            if (found == names.end()) return {};
            file.path += '/' + *found;
            file.isHidden |= part.starts_with('.');
            file.isInside &= !isLink(file.path);
        }
        if (!file.isInside && !isRegularFileAsSpelled(file.path)) return {};
        return file;
    }

    // The name of a picture with the extension that the disk has.
    std::optional<std::string> findPicture(const std::string& name) {
        for (const std::string& tried : filesOfPicture(name))
            if (const auto file = find(tried))
                return tried.substr(0, tried.rfind('.')) + file->path.substr(file->path.rfind('.'));
        return {};
    }

private:
    // A script can name thousands of files, so each folder is listed once. It can also lead
    // anywhere: of the folders elsewhere, only so many are listed.
    const std::vector<std::string>& namesIn(const std::string& folder, bool files, bool isInside) {
        const auto [entry, isNew] = listed_.try_emplace({folder, files});
        if (isNew && (isInside || looksElsewhere_-- > 0))
            entry->second = files ? listFiles(folder, "*") : listFolders(folder);
        return entry->second;
    }

    const std::string path_;
    int looksElsewhere_ = 100;
    std::map<std::pair<std::string, bool>, std::vector<std::string>> listed_;
};

Result<void> copyFile(const std::string& from, const std::string& name, std::string folder) {
    const auto bytes = readFile(from);
    if (!bytes) return bytes.refusal();
    const std::vector<std::string> parts = partsOf(name);
    for (const std::string& part : parts) {
        if (&part == &parts.back()) break;
        folder += '/' + part;
        if (isFolder(folder)) continue;
        if (auto made = makeFolder(folder); !made) return made;
    }
    return writeFile(folder + '/' + parts.back(), *bytes);
}

} // namespace

std::vector<std::string> copyScriptMedia(const std::string& script, const std::string& fromScene,
                                         const std::string& toScene) {
    std::vector<std::string> left;
    if (fromScene.empty()) return left;
    const std::string data = dataFolderOf(fromScene), newData = dataFolderOf(toScene);
    if (isFolder(data) && !isFolder(newData)) {
        left.push_back(fileNameOf(data));
        if (fileNameOf(newData) != left[0])
            left[0] += " (the script now looks in " + fileNameOf(newData) + ")";
    }
    const std::string toFolder = folderOf(toScene);
    if (folderOf(fromScene) == toFolder) return left;
    SceneFolder folder(folderOf(fromScene)), target(toFolder);
    std::set<std::string> names = textsOf(script);
    if (findsPictures(script))
        for (const std::string& text : textsOf(script)) {
            if (!hasKnownImageType(text) && folder.find(text)) continue; // a sound, or a scene
            if (const auto picture = folder.findPicture(text)) names.insert(*picture);
        }
    uint64_t bytesLeft = mostMediaBytes;
    for (const std::string& name : names) {
        const auto file = folder.find(name);
        if (!file) continue;
        if (file->isInside ? findPath(toFolder + '/' + name).has_value()
                           : target.find(name).has_value())
            continue;
        const uint64_t size = fileSize(file->path).value_or(0);
        if (!file->isInside || file->isHidden || !isMedia(name) ||
            size > std::min(largestMediaFile, bytesLeft))
            left.push_back(name);
        else if (const auto copied = copyFile(file->path, name, toFolder); copied)
            bytesLeft -= size;
        else
            left.push_back(name + " (" + copied.reason() + ")");
    }
    return left;
}

} // namespace korvane
