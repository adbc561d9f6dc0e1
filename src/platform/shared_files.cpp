#include "platform/shared_files.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/files.h"

namespace korvane {

std::optional<int64_t> fileTime(const std::string& path) {
    constexpr int64_t nanoseconds = 1'000'000'000; // of a second
    const auto found = findPath(path);
    struct stat status;
    if (!found || stat(found->c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return {};
    return status.st_mtim.tv_sec * nanoseconds + status.st_mtim.tv_nsec;
}

LockedFile::LockedFile(const std::string& path, const std::string& text)
    : file_(open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666)) {
    if (file_ < 0) return;
    flock(file_, LOCK_EX | LOCK_NB);
    // On a full disk the text is missing, but not the file.
    [[maybe_unused]] const ssize_t written = write(file_, text.data(), text.size());
}

LockedFile::~LockedFile() {
    if (file_ >= 0) close(file_);
}

bool isLocked(const std::string& path) {
    const int file = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    const bool locked = flock(file, LOCK_SH | LOCK_NB) != 0;
    close(file);
    return locked;
}

} // namespace korvane
