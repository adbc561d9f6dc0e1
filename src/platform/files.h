// Files by name. '/' and '\' both separate folders, and names are found without regard to
// case, because scenes and pages were written where case does not matter.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The path as the disk has it, or nothing when there is no such file or folder.
std::optional<std::string> findPath(const std::string& path);

bool isRegularFile(const std::string& path);
bool isFolder(const std::string& path);

Result<Bytes> readFile(const std::string& path);

// Writes beside the old file, checks, then renames: a failure leaves the old file whole.
Result<void> writeFile(const std::string& path, ByteView bytes);

// Adds to the end of a file, creating it when it is missing.
Result<void> appendToFile(const std::string& path, ByteView bytes);

Result<void> deleteFile(const std::string& path);
Result<void> makeFolder(const std::string& path);

// Names in the folder that match a pattern such as "*.panel", sorted without regard to case.
std::vector<std::string> listFiles(const std::string& folder, const std::string& pattern);

std::string currentFolder();

// The folder that holds Data, Scripts, Tutoriaux and the rest of the program's files, and the
// user's settings: the one named by KORVANE_FOLDER, or else the one beside the program.
std::string programFolder();

} // namespace korvane
