#include "script_api/builtin_checks.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>
#include <vector>

#include "editor/scene_path.h"
#include "platform/files.h"
#include "platform/windows1252.h"
#include "scene/picture_files.h"
#include "script/script.h"
#include "script_api/builtin_state.h"

namespace korvane {
namespace {

constexpr size_t deepestDataFolder = 8, longestFault = 1024, mostFileFaults = 1000;

struct ToldFaults {
    std::unordered_set<const BuiltinEntry*> rows;
    std::unordered_set<std::string> files;
};

void tell(const ScriptCall& call, const std::string& fault) {
    if (scriptHost.showMessage)
        scriptHost.showMessage(
            faultOfCall(call, call.row.name + ": " + fault.substr(0, longestFault)));
}

Refusal sceneHasNoFile(const std::string& name) {
    return refused("\"" + name + "\" is looked for beside the scene: save the scene first");
}

// The folders on the way to a file and, at the end, its own name. Refused is a name that leads out
// of the folder where it starts.
Result<std::vector<std::string>> splitFileName(const std::string& name) {
    if (name.size() > longestScriptFileName) return refused("the name is too long");
    std::vector<std::string> parts(1);
    for (const char c : name)
        if (c == '/' || c == '\\')
            parts.emplace_back();
        else
            parts.back() += c;
    const auto leadsOut = [](const std::string& part) { return part.empty() || part == ".."; };
    if (std::ranges::any_of(parts, leadsOut) || name.find(':') != std::string::npos ||
        parts.size() > deepestDataFolder + 1)
        return refused("\"" + name + "\" is not the name of a file in the scene's data folder");
    return parts;
}

Result<std::string> walkWithoutLinks(const std::vector<std::string>& parts, DataFileUse use) {
    std::string path = currentSceneFolder();
    for (const std::string& part : parts) {
        path += part;
        if (isLink(path)) return refused(path + " is a link");
        if (&part == &parts.back()) break;
        if (use == DataFileUse::write && !isFolder(path))
            if (const auto made = makeFolder(path); !made) return made.refusal();
        path += '/';
    }
    return path;
}

} // namespace

void tellScriptFault(const ScriptCall& call, const std::string& fault) {
    if (playState<ToldFaults>().rows.insert(&call.row).second) tell(call, fault);
}

void tellFileFault(const ScriptCall& call, const std::string& fault) {
    std::unordered_set<std::string>& told = playState<ToldFaults>().files;
    if (told.size() < mostFileFaults && told.insert(fault).second) tell(call, fault);
}

bool checkNumber(const ScriptCall& call, int k, size_t count, const char* what) {
    const int32_t number = call[k].intValue;
    if (number >= 0 && size_t(number) < count) return true;
    tellScriptFault(call, "there is no " + std::string(what) + " " + std::to_string(number));
    return false;
}

SceneObject* checkedWorldObject(const ScriptCall& call, int k) {
    const auto* entry = checkedEntry(call, k, theScene.worldObjects, "world object");
    return entry ? entry->get() : nullptr;
}

SceneObject* checkedAddedObject(const ScriptCall& call, int k) {
    const auto* entry = checkedEntry(call, k, theScene.addedObjects, "added object");
    return entry ? entry->get() : nullptr;
}

bool checkFinite(const ScriptCall& call) {
    for (size_t k = 0; k < call.row.params.size(); ++k)
        if (!std::isfinite(call.args[k].floatValue)) {
            tellScriptFault(call, "argument " + std::to_string(k + 1) + " is not a finite number");
            return false;
        }
    return true;
}

std::string fileNameArgument(const ScriptCall& call, int k) {
    return fileNameOfText(call[k].string);
}

Result<std::string> findSceneMediaFile(const std::string& name) {
    if (name.size() > longestScriptFileName) return refused("the name is too long");
    if (currentScenePath.empty()) return sceneHasNoFile(name);
    const std::string path = currentSceneFolder() + name;
    const auto size = fileSize(path);
    if (!size) return refused("there is no file " + path);
    if (*size > largestMediaFile) return refused(path + " is too large");
    return path;
}

Result<std::string> findScenePicture(const std::string& name) {
    for (const std::string& file : filesOfPicture(name))
        if (isRegularFile(currentSceneFolder() + file)) return findSceneMediaFile(file);
    return findSceneMediaFile(name);
}

std::string dataFolderOf(const std::string& scenePath) {
    const std::string scene = fileNameOf(scenePath);
    return folderOf(scenePath) + '/' + scene.substr(0, scene.rfind('.')) + ".data";
}

Result<std::string> findScriptDataFile(const std::string& name, DataFileUse use) {
    const auto parts = splitFileName(name);
    if (!parts) return parts.refusal();
    if (currentScenePath.empty()) return sceneHasNoFile(name);
    std::vector<std::string> inDataFolder = *parts;
    inDataFolder.insert(inDataFolder.begin(), fileNameOf(dataFolderOf(currentScenePath)));
    auto path = walkWithoutLinks(inDataFolder, use);
    if (!path || use == DataFileUse::write || isRegularFile(*path)) return path;
    return walkWithoutLinks(*parts, use);
}

} // namespace korvane
