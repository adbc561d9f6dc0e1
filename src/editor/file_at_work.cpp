#include "editor/file_at_work.h"

#include <cstring>

#include "platform/files.h"

namespace korvane {
namespace {

constexpr const char* startEnding = ".starts";
constexpr const char* runEnding = ".runs";

std::string noteFolder() { return programFolder() + "/bak/"; }

std::string notePath(const std::string& path, FileWork work) {
    return noteFolder() + fileNameOf(path) + (work == FileWork::starts ? startEnding : runEnding);
}

std::string editionOf(const std::string& path) {
    return std::to_string(fileTime(path).value_or(0));
}

} // namespace

FileAtWork::FileAtWork(const std::string& path, FileWork work)
    : notePath_(notePath(path, work)), note_(notePath_, editionOf(path)) {}

FileAtWork::~FileAtWork() {
    if (note_.isMade()) static_cast<void>(deleteFile(notePath_));
}

Result<void> checkEarlierStart(const std::string& path) {
    const std::string note = notePath(path, FileWork::starts);
    if (!isRegularFile(note) || isLocked(note)) return {};
    const Result<Bytes> edition = readFile(note);
    if (edition && std::string(edition->begin(), edition->end()) == editionOf(path))
        return refused("the program ended while this file was starting. It is left out until the "
                       "file changes.");
    static_cast<void>(deleteFile(note));
    return {};
}

std::vector<std::string> takeInterruptedFiles() {
    std::vector<std::string> names;
    for (const std::string& name : listFiles(noteFolder(), std::string("*") + runEnding)) {
        if (isLocked(noteFolder() + name)) continue;
        static_cast<void>(deleteFile(noteFolder() + name));
        names.push_back(name.substr(0, name.size() - std::strlen(runEnding)));
    }
    return names;
}

} // namespace korvane
