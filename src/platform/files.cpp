#include "platform/files.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <memory>
#include <mutex>
#include <set>
#include <string_view>

#include <dirent.h>
#include <fcntl.h>
#include <limits.h>
#include <signal.h>
#include <stdlib.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include "platform/plain_text.h"
#include "platform/windows1252.h"

namespace korvane {
namespace {

// In UTF-8, the letters with accents come in two bytes, of which the second tells the case.
uint8_t lowerCaseAt(std::string_view name, size_t i) {
    const auto byte = uint8_t(name[i]);
    constexpr uint8_t firstCapital = 0x80, lastCapital = 0x9E, timesSign = 0x97, toSmall = 0x20;
    if (i > 0 && name[i - 1] == '\xC3' && byte >= firstCapital && byte <= lastCapital &&
        byte != timesSign)
        return byte + toSmall;
    return uint8_t(lowerCase(name[i]));
}

int compareNames(std::string_view a, std::string_view b) {
    const size_t shared = std::min(a.size(), b.size());
    for (size_t i = 0; i < shared; ++i) {
        const int difference = lowerCaseAt(a, i) - lowerCaseAt(b, i);
        if (difference) return difference;
    }
    return int(a.size() > b.size()) - int(a.size() < b.size());
}

bool matches(std::string_view name, std::string_view pattern) {
    size_t n = 0, p = 0, star = std::string_view::npos, retry = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            retry = n;
        } else if (p < pattern.size() &&
                   (pattern[p] == '?' || lowerCase(pattern[p]) == lowerCase(name[n]))) {
            ++p, ++n;
        } else if (star != std::string_view::npos) {
            p = star + 1;
            n = ++retry;
        } else {
            return false;
        }
    }
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

std::vector<std::string> namesIn(const std::string& folder) {
    std::vector<std::string> names;
    const std::unique_ptr<DIR, int (*)(DIR*)> entries(opendir(folder.c_str()), closedir);
    if (!entries) return names;
    while (const dirent* entry = readdir(entries.get())) names.emplace_back(entry->d_name);
    std::sort(names.begin(), names.end(), [](const std::string& a, const std::string& b) {
        const int order = compareNames(a, b);
        return order ? order < 0 : a < b;
    });
    return names;
}

bool exists(const std::string& path) {
    struct stat status;
    return stat(path.c_str(), &status) == 0;
}

std::string withSlashes(std::string path) {
    std::replace(path.begin(), path.end(), '\\', '/');
    return path;
}

Refusal systemRefusal(const char* what, const std::string& path, int error = errno) {
    return refused(std::string(what) + " " + path + ": " + strerror(error));
}

class Descriptor {
public:
    explicit Descriptor(int number) : number_(number) {}
    Descriptor(const Descriptor&) = delete;
    Descriptor& operator=(const Descriptor&) = delete;
    ~Descriptor() {
        if (number_ >= 0) ::close(number_);
    }

    bool isOpen() const { return number_ >= 0; }
    int number() const { return number_; }

    // Some file systems report a failed write only here.
    bool close() { return ::close(std::exchange(number_, -1)) == 0; }

private:
    int number_;
};

bool writeAll(int file, ByteView bytes) {
    while (!bytes.empty()) {
        const ssize_t written = write(file, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        bytes = bytes.subspan(size_t(written));
    }
    return true;
}

constexpr std::string_view draftName = ".saving-"; // then the process, "-" and a number

// The lock tells of processes that have other numbers: of a container, or another machine.
bool isForsaken(const std::string& draft, int process) {
    if (process <= 0 || kill(process, 0) == 0 || errno != ESRCH) return false;
    const Descriptor file(open(draft.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW | O_NONBLOCK));
    return file.isOpen() && flock(file.number(), LOCK_EX | LOCK_NB) == 0;
}

// Once for each folder: a movie may write thousands of pictures into one.
void tidyOnce(const std::string& folder) {
    static std::mutex mutex;
    static std::set<std::string> tidied;
    const std::lock_guard lock(mutex);
    if (tidied.insert(folder).second) deleteInterruptedSaves(folder);
}

// A new file in the folder of `path`, with the rights that a new file of the user gets.
Descriptor createBeside(const std::string& path, std::string& name) {
    static std::atomic<unsigned> counter = 0;
    tidyOnce(folderOf(path));
    const std::string folder = path.substr(0, path.rfind('/') + 1); // npos + 1 is 0
    for (;;) {
        name = folder + std::string(draftName) + std::to_string(getpid()) + "-" +
               std::to_string(counter++);
        const int file = open(name.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
        if (file < 0 && errno == EEXIST) continue;
        if (file >= 0) flock(file, LOCK_EX | LOCK_NB);
        return Descriptor(file);
    }
}

} // namespace

std::optional<std::string> findPath(const std::string& path) {
    if (path.empty() || path.find('\0') != std::string::npos) return {};
    const std::string wanted = withSlashes(path);
    if (exists(wanted)) return wanted;

    std::string found = wanted[0] == '/' ? "/" : "";
    for (size_t begin = 0; begin < wanted.size();) {
        const size_t end = std::min(wanted.find('/', begin), wanted.size());
        const std::string name = wanted.substr(begin, end - begin);
        begin = end + 1;
        if (name.empty()) continue;
        if (!found.empty() && found.back() != '/') found += '/';
        if (exists(found + name)) {
            found += name;
            continue;
        }
        // Files of Windows programs spell names in its 8-bit alphabet.
        const std::string spelledInUtf8 = fileNameOfText(name);
        const auto names = namesIn(found.empty() ? "." : found);
        const auto same = std::find_if(names.begin(), names.end(), [&](const std::string& other) {
            return (compareNames(name, other) == 0 || compareNames(spelledInUtf8, other) == 0) &&
                   exists(found + other);
        });
        if (same == names.end()) return {};
        found += *same;
    }
    return found;
}

std::string pathForWriting(const std::string& path) {
    if (const auto found = findPath(path)) return *found;
    const std::string wanted = withSlashes(path);
    const size_t slash = wanted.rfind('/');
    if (slash == std::string::npos || slash == 0) return wanted;
    const auto folder = findPath(wanted.substr(0, slash));
    return folder ? *folder + wanted.substr(slash) : wanted;
}

bool isRegularFile(const std::string& path) {
    const auto found = findPath(path);
    return found && isRegularFileAsSpelled(*found);
}

bool isRegularFileAsSpelled(const std::string& path) {
    struct stat status;
    return stat(withSlashes(path).c_str(), &status) == 0 && S_ISREG(status.st_mode);
}

bool isFolder(const std::string& path) {
    const auto found = findPath(path);
    struct stat status;
    return found && stat(found->c_str(), &status) == 0 && S_ISDIR(status.st_mode);
}

bool isLink(const std::string& path) {
    struct stat status;
    return lstat(pathForWriting(path).c_str(), &status) == 0 && S_ISLNK(status.st_mode);
}

std::optional<uint64_t> fileSize(const std::string& path) {
    const auto found = findPath(path);
    struct stat status;
    if (!found || stat(found->c_str(), &status) != 0 || !S_ISREG(status.st_mode)) return {};
    return uint64_t(status.st_size);
}

Result<Bytes> readFile(const std::string& path) {
    if (fileSize(path).value_or(0) > largestFile) return refused(path + " is too large");
    return readBeginningOfFile(path, largestFile);
}

Result<Bytes> readBeginningOfFile(const std::string& path, size_t limit) {
    const auto found = findPath(path);
    if (!found) return systemRefusal("cannot open", path, ENOENT);
    // Asked before opening: to open a pipe would wait for its writer.
    struct stat status;
    if (stat(found->c_str(), &status) != 0) return systemRefusal("cannot open", path);
    if (!S_ISREG(status.st_mode)) return refused("cannot open " + path + ": not a file");
    const Descriptor file(open(found->c_str(), O_RDONLY | O_CLOEXEC));
    if (!file.isOpen()) return systemRefusal("cannot open", path);

    Bytes bytes(std::min(size_t(status.st_size), limit));
    size_t filled = 0;
    while (filled < bytes.size()) {
        const ssize_t count = read(file.number(), bytes.data() + filled, bytes.size() - filled);
        if (count < 0 && errno == EINTR) continue;
        if (count < 0) return systemRefusal("cannot read", path);
        if (count == 0) break; // somebody cut it meanwhile
        filled += size_t(count);
    }
    bytes.resize(filled);
    return bytes;
}

struct FileWriter::Draft {
    Draft(std::string asked, std::string place)
        : path(std::move(asked)), target(std::move(place)), file(createBeside(target, fresh)),
          onDisk(file.isOpen()) {}
    ~Draft() {
        if (onDisk) unlink(fresh.c_str());
    }

    // Takes the reason of a step that failed from errno.
    Result<void> check(bool done) {
        if (!done && !failure) failure = systemRefusal("cannot write", path);
        if (failure) return *failure;
        return {};
    }

    const std::string path, target;
    std::string fresh;
    Descriptor file;
    bool onDisk;
    uint64_t size = 0;
    std::optional<Refusal> failure;
};

Result<FileWriter> FileWriter::create(const std::string& path) {
    std::string target = pathForWriting(path);
    struct stat old;
    const bool replaces = stat(target.c_str(), &old) == 0;
    if (replaces) {
        if (!S_ISREG(old.st_mode)) return refused("cannot write " + path + ": not a file");
        if (access(target.c_str(), W_OK) != 0) return systemRefusal("cannot write", path);
        // The file behind a link is replaced, not the link.
        const std::unique_ptr<char, void (*)(void*)> real(realpath(target.c_str(), nullptr), free);
        if (real) target = real.get();
    }

    auto draft = std::make_unique<Draft>(path, target);
    if (!draft->file.isOpen() ||
        (replaces && fchmod(draft->file.number(), old.st_mode & 07777) != 0))
        return systemRefusal("cannot write", path);
    return FileWriter(std::move(draft));
}

FileWriter::FileWriter(std::unique_ptr<Draft> draft) : draft_(std::move(draft)) {}
FileWriter::FileWriter(FileWriter&&) noexcept = default;
FileWriter& FileWriter::operator=(FileWriter&&) noexcept = default;
FileWriter::~FileWriter() = default;

uint64_t FileWriter::size() const { return draft_->size; }

Result<void> FileWriter::append(ByteView bytes) {
    draft_->size += bytes.size();
    return draft_->check(!draft_->failure && writeAll(draft_->file.number(), bytes));
}

Result<void> FileWriter::patch(uint64_t offset, ByteView bytes) {
    const int file = draft_->file.number();
    errno = EINVAL;
    return draft_->check(offset <= size() && bytes.size() <= size() - offset &&
                         lseek(file, off_t(offset), SEEK_SET) >= 0 && writeAll(file, bytes) &&
                         lseek(file, 0, SEEK_END) >= 0);
}

Result<void> FileWriter::commit() {
    Draft& draft = *draft_;
    const bool whole = !draft.failure && fsync(draft.file.number()) == 0 && draft.file.close() &&
                       rename(draft.fresh.c_str(), draft.target.c_str()) == 0;
    if (whole) {
        draft.onDisk = false;
        writeThrough(folderOf(draft.target)); // else the name may still lead to the old file
    }
    return draft.check(whole);
}

Result<void> writeFile(const std::string& path, ByteView bytes) {
    auto file = FileWriter::create(path);
    if (!file) return file.refusal();
    if (auto written = file->append(bytes); !written) return written;
    return file->commit();
}

void writeThrough(const std::string& path) {
    const Descriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (file.isOpen()) fsync(file.number());
}

Result<void> appendToFile(const std::string& path, ByteView bytes) {
    const std::string target = pathForWriting(path);
    Descriptor file(open(target.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666));
    if (!file.isOpen() || !writeAll(file.number(), bytes) || !file.close())
        return systemRefusal("cannot write", path);
    return {};
}

Result<void> deleteFile(const std::string& path) {
    const auto found = findPath(path);
    if (!found) return systemRefusal("cannot delete", path, ENOENT);
    if (unlink(found->c_str()) != 0) return systemRefusal("cannot delete", path);
    return {};
}

void deleteInterruptedSaves(const std::string& folder) {
    for (const std::string& name : namesIn(folder))
        if (name.starts_with(draftName) &&
            isForsaken(folder + "/" + name, atoi(name.c_str() + draftName.size())))
            unlink((folder + "/" + name).c_str());
}

Result<void> makeFolder(const std::string& path) {
    if (isFolder(path)) return {};
    if (mkdir(pathForWriting(path).c_str(), 0777) != 0) return systemRefusal("cannot make", path);
    return {};
}

std::vector<std::string> listFiles(const std::string& folder, const std::string& pattern) {
    std::vector<std::string> files;
    const auto found = findPath(folder);
    if (!found) return files;
    for (std::string& name : namesIn(*found)) {
        if (matches(name, pattern) && isRegularFile(*found + "/" + name))
            files.push_back(std::move(name));
    }
    return files;
}

std::vector<std::string> listFolders(const std::string& folder) {
    std::vector<std::string> folders;
    const auto found = findPath(folder);
    if (!found) return folders;
    for (std::string& name : namesIn(*found)) {
        if (name != "." && name != ".." && isFolder(*found + "/" + name))
            folders.push_back(std::move(name));
    }
    return folders;
}

std::string currentFolder() {
    const std::unique_ptr<char, void (*)(void*)> folder(getcwd(nullptr, 0), free);
    return folder ? folder.get() : ".";
}

std::string absolutePath(const std::string& path) {
    const std::filesystem::path whole = std::filesystem::path(currentFolder()) / withSlashes(path);
    std::string normal = whole.lexically_normal().string();
    if (normal.size() > 1 && normal.back() == '/') normal.pop_back();
    return normal;
}

std::string folderOf(const std::string& path) {
    const size_t slash = path.find_last_of("/\\");
    if (slash == std::string::npos) return ".";
    return slash == 0 ? "/" : path.substr(0, slash);
}

std::string fileNameOf(const std::string& path) {
    return path.substr(path.find_last_of("/\\") + 1); // npos + 1 is 0
}

std::string programFolder() {
    if (const char* given = getenv("KORVANE_FOLDER")) return given;

    // Users get the program beside its files; a build uses those of its source tree.
    char executable[PATH_MAX];
    const ssize_t length = readlink("/proc/self/exe", executable, sizeof executable);
    if (length > 0) {
        const std::string_view path(executable, size_t(length));
        const std::string folder(path.substr(0, path.rfind('/')));
        if (exists(folder + "/Tutoriaux")) return folder;
    }
    return sourceProgramFolder();
}

std::string pathToKeep(const std::string& path) {
    const std::string own = absolutePath(programFolder()) + '/', whole = absolutePath(path) + '/';
    if (path.empty() || !whole.starts_with(own)) return path;
    return own + "./" + whole.substr(own.size(), whole.size() - own.size() - 1);
}

std::string keptPath(const std::string& text) {
    const size_t mark = text.find("/./");
    return mark == std::string::npos ? text : absolutePath(programFolder() + text.substr(mark + 2));
}

} // namespace korvane
