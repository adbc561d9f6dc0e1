// Files of raw values, for saved games and high scores. An open file lies in memory; one that is
// written reaches the disk whole, when it is closed or the play ends.
#include <map>
#include <set>
#include <string>
#include <utility>

#include "dialogs/messages.h"
#include "formats/compression/block_stream.h"
#include "platform/files.h"
#include "script/arithmetic.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/variables.h"

namespace korvane {
namespace {

enum ScriptFileMode { forWriting = 1, forReading = 2 };

constexpr size_t mostOpenFiles = 16, longestText = 511;

// A stranger's scene must not fill the disk.
constexpr size_t mostWrittenFiles = 256, mostBytes = 64 << 20;

struct ScriptFile {
    std::string name; // as the script gave it
    ScriptFileMode mode;
    BlockStream content{};
    size_t position = 0; // of reading
};

// The way is checked again: a link that led nowhere at the opening may lead somewhere by now,
// through a folder that the script has made.
Result<void> store(const ScriptFile& file) {
    if (file.mode != forWriting) return {};
    const auto path = findScriptDataFile(file.name, DataFileUse::write);
    if (!path) return path.refusal();
    return writeFile(*path, file.content.bytes);
}

struct ScriptFiles {
    ~ScriptFiles() {
        for (const auto& [number, file] : fileTable)
            if (const auto stored = store(file); !stored && scriptHost.showMessage)
                scriptHost.showMessage("fileWrite: " + stored.reason());
    }

    std::map<int32_t, ScriptFile> fileTable; // the open ones
    int32_t fileCount = 0;
    std::set<std::string> writtenNames;
    size_t writtenBytes = 0;
};

ScriptFiles& files() { return playState<ScriptFiles>(); }

Result<ScriptFile> openForWriting(const std::string& name) {
    std::set<std::string>& names = files().writtenNames;
    if (names.size() == mostWrittenFiles && !names.contains(name))
        return refused("a play may write 256 files");
    names.insert(name.substr(0, longestScriptFileName));
    if (const auto path = findScriptDataFile(name, DataFileUse::write); !path)
        return path.refusal();
    return ScriptFile{name, forWriting};
}

// Before the first game nothing has written the high score.
Result<ScriptFile> openForReading(const std::string& name) {
    const auto path = findScriptDataFile(name, DataFileUse::read);
    if (!path) return path.refusal();
    if (!isRegularFile(*path)) return notDone();
    if (fileSize(*path) > mostBytes) return refused(*path + " is larger than 64 MB");
    auto bytes = readFile(*path);
    if (!bytes) return bytes.refusal();
    return ScriptFile{name, forReading, {*std::move(bytes)}};
}

Result<ScriptFile> open(const std::string& name, int32_t mode) {
    if (mode != forWriting && mode != forReading) return refused("the mode is READ or WRITE");
    if (files().fileTable.size() == mostOpenFiles) return refused("16 files are open already");
    return mode == forWriting ? openForWriting(name) : openForReading(name);
}

// A failure gets a number too, with which nothing happens.
int32_t fileOpen(ScriptCall& call) {
    const int32_t number = std::exchange(files().fileCount, wrappedSum(files().fileCount, 1));
    if (auto file = open(fileNameArgument(call, 0), call[1].intValue))
        files().fileTable.emplace(number, *std::move(file));
    else if (!file.reason().empty())
        tellScriptFault(call, file.reason());
    return number;
}

void fileClose(ScriptCall& call) {
    const auto entry = files().fileTable.extract(call[0].intValue);
    if (!entry) return;
    if (const auto stored = store(entry.mapped()); !stored) tellScriptFault(call, stored.reason());
}

ScriptFile* fileOf(const ScriptCall& call, ScriptFileMode mode) {
    const auto entry = files().fileTable.find(call[0].intValue);
    if (entry == files().fileTable.end()) return nullptr;
    if (entry->second.mode == mode) return &entry->second;
    tellScriptFault(call, entry->second.name + " was opened the other way");
    return nullptr;
}

// A single number takes no notice of the count.
std::span<ScriptWord> wordsOf(const ScriptCall& call, const ScriptData& variable) {
    const bool single = variable.kind == ScriptKind::Int || variable.kind == ScriptKind::Float;
    return wordsInRange(variable, call[2].intValue, single ? 1 : call[3].intValue);
}

void fileRead(ScriptCall& call) {
    ScriptFile* file = fileOf(call, forReading);
    if (!file) return;
    const ScriptData variable = variableOfHandle(call, 1);
    BlockStreamReader reader{file->content.bytes, file->position};
    for (ScriptWord& word : wordsOf(call, variable))
        if (reader.left() >= sizeof word) word.u = readBlockStreamU32(reader);
    if (variable.text)
        if (const std::string text = readBlockStreamString(reader); !reader.failed)
            *variable.text = text.substr(0, longestText);
    file->position = reader.failed ? reader.data.size() : reader.position;
}

void fileWrite(ScriptCall& call) {
    ScriptFile* file = fileOf(call, forWriting);
    if (!file) return;
    const ScriptData variable = variableOfHandle(call, 1);
    const size_t before = file->content.size();
    for (const ScriptWord word : wordsOf(call, variable))
        writeBlockStreamU32(file->content, word.u);
    if (variable.text) writeBlockStreamString(file->content, variable.text->c_str());
    files().writtenBytes += file->content.size() - before;
    if (files().writtenBytes <= mostBytes) return;
    // Half a file must not take the place of a whole one.
    tellScriptFault(call, "a play may write 64 MB; " + file->name + " stays as it was");
    files().fileTable.erase(call[0].intValue);
}

} // namespace

BuiltinFamily fileBuiltins() {
    return {{
                {"int fileOpen(char *fname,int rw)", slow<fileOpen>},
                {"int fileClose(int file)", slow<acts<fileClose>>},
                {"int fileRead(int file,int nvar,int offset,int nb)", acts<fileRead>},
                {"int fileWrite(int file,int nvar,int offset,int nb)", acts<fileWrite>},
            },
            {{"READ", forReading}, {"WRITE", forWriting}}};
}

} // namespace korvane
