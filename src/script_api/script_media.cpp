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

bool isMedia(const std::string& name) {
    const std::string extension = getFileExtensionUpper(name);
    return isPictureFile(name) || extension == "J2K" || extension == "TX" || extension == "WAV" ||
           extension == "MOD" || extension == "XM" || extension == "MOVIE";
}

// Scenes come from strangers: nothing hidden goes along, and nothing that lies elsewhere.
class SceneFolder {
public:
    explicit SceneFolder(std::string path) : path_(std::move(path)) {}

    // The path of the file, if it is one.
    std::optional<std::string> find(const std::vector<std::string>& parts) {
        std::string path = path_;
        for (const std::string& part : parts) {
            if (part.starts_with('.')) return {};
            const bool isLast = &part == &parts.back();
            const std::vector<std::string>& names = namesIn(path, isLast);
            auto name = std::ranges::find(names, part);
            if (name == names.end())
                name = std::ranges::find_if(
                    names, [&](const std::string& other) { return sameIgnoringCase(part, other); });
            if (name == names.end()) return {};
            path += '/' + *name;
            if (isLink(path)) return {};
        }
        return path;
    }

private:
    // A script can name thousands of files, so each folder is listed once.
    const std::vector<std::string>& namesIn(const std::string& folder, bool files) {
        const auto [entry, isNew] = listed_.try_emplace({folder, files});
        if (isNew) entry->second = files ? listFiles(folder, "*") : listFolders(folder);
        return entry->second;
    }

    const std::string path_;
    std::map<std::pair<std::string, bool>, std::vector<std::string>> listed_;
};

Result<void> copyFile(const std::string& from, const std::vector<std::string>& parts,
                      std::string folder) {
    const auto bytes = readFile(from);
    if (!bytes) return bytes.refusal();
    for (const std::string& part : parts) {
        if (&part == &parts.back()) break;
        folder += '/' + part;
        if (isFolder(folder)) continue;
        if (auto made = makeFolder(folder); !made) return made;
    }
    return writeFile(folder + '/' + parts.back(), *bytes);
}

} // namespace

std::vector<std::string> copyScriptMedia(const std::string& script, const std::string& fromFolder,
                                         const std::string& toFolder) {
    std::vector<std::string> failures;
    if (fromFolder == toFolder) return failures;
    SceneFolder folder(fromFolder);
    uint64_t bytesLeft = mostMediaBytes;
    for (const std::string& name : textsOf(script)) {
        const auto parts = splitFileName(name);
        if (!parts || getFileExtensionUpper(name) == "HOV") continue;
        const auto from = folder.find(*parts);
        if (!from || findPath(toFolder + '/' + name)) continue;
        const uint64_t size = fileSize(*from).value_or(0);
        const Result<void> copied =
            !isMedia(name) ? refused("by its name it is no sound, music, movie or picture")
            : size > std::min(largestMediaFile, bytesLeft) ? refused("it is too large")
                                                           : copyFile(*from, *parts, toFolder);
        if (copied)
            bytesLeft -= size;
        else
            failures.push_back("\"" + name + "\" of the script was not copied: " + copied.reason());
    }
    return failures;
}

} // namespace korvane
