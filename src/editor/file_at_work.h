// Files of the user whose code runs in the program: modules and panels. One that ends the program
// takes every message with it, so the next start has to say which it was.
#pragma once

#include <string>
#include <vector>

#include "platform/result.h"
#include "platform/shared_files.h"

namespace korvane {

enum class FileWork { starts, runs };

// A note in the folder of the backups, as long as it lives.
class FileAtWork {
public:
    FileAtWork(const std::string& path, FileWork work);
    FileAtWork(const FileAtWork&) = delete;
    FileAtWork& operator=(const FileAtWork&) = delete;
    ~FileAtWork();

private:
    const std::string notePath_;
    const LockedFile note_;
};

// Refuses a file that was starting when a program ended, until that file is another one.
Result<void> checkEarlierStart(const std::string& path);

// The names of those that were running when a program ended. Each is given once.
std::vector<std::string> takeInterruptedFiles();

} // namespace korvane
