// Files that several programs use at once: whether another one has written a file, and whether the
// one that made it still runs.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace korvane {

// When its bytes were last written, in nanoseconds. Nothing for what is no file.
std::optional<int64_t> fileTime(const std::string& path);

// A new file that isLocked() until the program that made it has ended, however it does.
class LockedFile {
public:
    // Makes nothing where there is a file already, or where none can be.
    LockedFile(const std::string& path, const std::string& text);
    LockedFile(const LockedFile&) = delete;
    LockedFile& operator=(const LockedFile&) = delete;
    ~LockedFile(); // unlocks it; the file stays

    bool isMade() const { return file_ >= 0; }

private:
    int file_;
};

bool isLocked(const std::string& path);

} // namespace korvane
