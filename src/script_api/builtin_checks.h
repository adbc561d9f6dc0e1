// Scripts come with scenes, and scenes from strangers: no argument of a built-in is used unchecked.
// Those of these checks that take the call tell the user when they fail.
#pragma once

#include <cstddef>
#include <iterator>
#include <optional>
#include <string>

#include "platform/bytes.h"
#include "platform/result.h"
#include "scene/scene.h"
#include "script/binding_table.h"

namespace korvane {

// "name of the row: fault", once for each row in a play.
void tellScriptFault(const ScriptCall& call, const std::string& fault);

// The same for the file that a call reads. Who mends a game wants to know of all that are missing.
void tellFileFault(const ScriptCall& call, const std::string& fault);

// Whether argument k is one of the numbers 0 to count - 1. `what` they stand for: "clone".
bool checkNumber(const ScriptCall& call, int k, size_t count, const char* what);

// The entry that argument k names, or null.
template <class Table>
auto* checkedEntry(const ScriptCall& call, int k, Table& table, const char* what) {
    return checkNumber(call, k, std::size(table), what) ? &table[call[k].intValue] : nullptr;
}

SceneObject* checkedWorldObject(const ScriptCall& call, int k);
SceneObject* checkedAddedObject(const ScriptCall& call, int k);

// Whether none of the call's floats is infinite or no number.
bool checkFinite(const ScriptCall& call);

// The arguments k, k + 1 and k + 2.
inline Vec3 vectorArgument(const ScriptCall& call, int k) {
    return {call[k].floatValue, call[k + 1].floatValue, call[k + 2].floatValue};
}

// Textures from this number on are the program's own.
constexpr int scriptTextureCount = 2048;

constexpr size_t longestScriptFileName = 1024;
constexpr uint64_t largestMediaFile = 512 << 20;

// Argument k as the disk spells it.
std::string fileNameArgument(const ScriptCall& call, int k);

// A movie, sound or picture, which is only decoded and so may lie anywhere: the path of an existing
// file that is small enough to be read whole. The name starts at the scene's folder.
Result<std::string> findSceneMediaFile(const std::string& name);

// The same for a picture, whatever extension the name has.
Result<std::string> findScenePicture(const std::string& name);

// "NAME.data" beside "NAME.hov".
std::string dataFolderOf(const std::string& scenePath);

// A file of a script's own data. It is written in that folder of its scene and nowhere else; it is
// read from there, else from the scene's folder. For writing, the folders on the way are made.
enum class DataFileUse { read, write };
Result<std::string> findScriptDataFile(const std::string& name, DataFileUse use);

} // namespace korvane
