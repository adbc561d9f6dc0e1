// Files by name. '/' and '\' both separate folders, and names are found without regard to
// case, because scenes and pages were written where case does not matter.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The path as the disk has it, or nothing when there is no such file or folder.
std::optional<std::string> findPath(const std::string& path);

// The same; when only its last name is missing, where that file would go.
std::string pathForWriting(const std::string& path);

bool isRegularFile(const std::string& path);

// Only as it is spelled. That is one question to the disk, where a name that is missing in this
// spelling costs a look through its folder.
bool isRegularFileAsSpelled(const std::string& path);

bool isFolder(const std::string& path);

// Whether its last name is a symbolic link, also one that leads nowhere.
bool isLink(const std::string& path);

// Nothing for what is no file.
std::optional<uint64_t> fileSize(const std::string& path);

// Refused beyond `largestFile`: a sparse file of any size takes no room in an archive, and more
// than the memory holds would be the end of the program.
constexpr uint64_t largestFile = uint64_t(1) << 30;
Result<Bytes> readFile(const std::string& path);

// Of a file longer than `limit`, its beginning.
Result<Bytes> readBeginningOfFile(const std::string& path, size_t limit);

// Writes beside the old file, checks, then renames: a failure leaves the old file whole.
Result<void> writeFile(const std::string& path, ByteView bytes);

// The same for a file that is made in pieces. Until commit() has succeeded the old file stays, and
// a writer that is dropped leaves nothing behind. After one failure every further step fails.
class FileWriter {
public:
    static Result<FileWriter> create(const std::string& path);
    FileWriter(FileWriter&&) noexcept;
    FileWriter& operator=(FileWriter&&) noexcept;
    ~FileWriter();

    uint64_t size() const;
    Result<void> append(ByteView bytes);

    // Replaces bytes that were appended before, such as a count in a header.
    Result<void> patch(uint64_t offset, ByteView bytes);

    Result<void> commit();

private:
    struct Draft;
    explicit FileWriter(std::unique_ptr<Draft> draft);
    std::unique_ptr<Draft> draft_;
};

// Gives the disk what a loss of power would take: the bytes of a file, or the names in a folder.
// Not every file system can.
void writeThrough(const std::string& path);

// Adds to the end of a file, creating it when it is missing.
Result<void> appendToFile(const std::string& path, ByteView bytes);

Result<void> deleteFile(const std::string& path);
Result<void> makeFolder(const std::string& path);

// What a crash or a loss of power has left of files that were being written. The first save in a
// folder does it by itself.
void deleteInterruptedSaves(const std::string& folder);

// Names in the folder that match a pattern such as "*.panel", sorted without regard to case.
std::vector<std::string> listFiles(const std::string& folder, const std::string& pattern);

// The names of the folders in it, in the same order, without "." and "..".
std::vector<std::string> listFolders(const std::string& folder);

std::string currentFolder();

// From the root, with '/' alone and without "." and "..". It need not exist.
std::string absolutePath(const std::string& path);

// What stands before and after the last separator: "/a" and "b.hov" of "/a/b.hov". The folder of a
// bare name is ".", that of "/a" and of the root is "/".
std::string folderOf(const std::string& path);
std::string fileNameOf(const std::string& path);

// The folder that holds Data, Scripts, Tutoriaux and the rest of the program's files, and the
// user's settings: the one named by KORVANE_FOLDER, or else the one beside the program.
std::string programFolder();

// A path as files in that folder keep it, and as it is read from them again. What lies in the
// folder itself is kept as "/home/ada/korvane/./textures": whoever copies or renames the folder
// finds it where "/./" stands, and other readers see a plain path.
std::string pathToKeep(const std::string& path);
std::string keptPath(const std::string& text);

// That of the source tree. The build writes this function.
std::string sourceProgramFolder();

} // namespace korvane
