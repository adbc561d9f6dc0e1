#include "script_api/script_media.h"

#include <algorithm>
#include <set>

#include "platform/files.h"
#include "platform/windows1252.h"
#include "script/tokens.h"
#include "script_api/builtin_checks.h"

namespace korvane {
namespace {

std::set<std::string> textsOf(const std::string& script) {
    const ScriptSource source(script);
    std::set<std::string> texts;
    for (const ScriptToken& token : readScriptTokens(source))
        if (token.kind == ScriptToken::Kind::Text && token.text.size() <= longestScriptFileName)
            texts.insert(fileNameOfText(token.text));
    return texts;
}

bool isScene(std::string name) {
    std::ranges::transform(name, name.begin(),
                           [](char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; });
    return name.ends_with(".hov");
}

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
    for (const std::string& name : textsOf(script)) {
        const auto parts = splitFileName(name);
        if (!parts || isScene(name)) continue;
        const std::string from = fromFolder + '/' + name;
        if (!isRegularFile(from) || fileSize(from).value_or(0) > largestMediaFile ||
            findPath(toFolder + '/' + name))
            continue;
        if (const auto copied = copyFile(from, *parts, toFolder); !copied)
            failures.push_back("\"" + name + "\" of the script was not copied: " + copied.reason());
    }
    return failures;
}

} // namespace korvane
