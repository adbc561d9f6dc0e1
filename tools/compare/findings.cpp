#include "findings.h"

#include <algorithm>
#include <cmath>
#include <csignal>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

namespace korvane {
namespace {

// For one piece of work. Other programs may keep the processor busy, so its own time is what
// counts; only who waits for nothing is told by the clock.
constexpr int longestWork = 60, longestWait = 1800;

// Of all threads, in seconds. With a limit on it, clock_gettime goes on in steps of milliseconds.
double processorTime() {
    rusage used{};
    getrusage(RUSAGE_SELF, &used);
    const auto seconds = [](timeval time) {
        return double(time.tv_sec) + 1e-6 * double(time.tv_usec);
    };
    return seconds(used.ru_utime) + seconds(used.ru_stime);
}

void limitWork() {
    const auto end = rlim_t(processorTime()) + longestWork;
    const rlimit limit{end, RLIM_INFINITY};
    setrlimit(RLIMIT_CPU, &limit);
    alarm(longestWait);
}

struct EmptyFolder {
    std::string path = std::filesystem::temp_directory_path() / "korvane-compare-XXXXXX";

    EmptyFolder() {
        if (!mkdtemp(path.data())) std::perror(path.c_str()), std::exit(EXIT_FAILURE);
    }
    ~EmptyFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path, ignored);
    }
};

std::string howItEnded(int status) {
    if (WIFEXITED(status)) return "ended the program with " + std::to_string(WEXITSTATUS(status));
    const int number = WTERMSIG(status);
    if (number == SIGXCPU || number == SIGALRM) return "went on without an end";
    return "ended the program by signal " + std::to_string(number) + ", " + strsignal(number);
}

} // namespace

std::string packMesh(const Object& mesh) {
    std::string packed;
    const auto add = [&](const auto&... numbers) {
        (packed.append(reinterpret_cast<const char*>(&numbers), sizeof numbers), ...);
    };
    add(uint32_t(mesh.vertices.size()), uint32_t(mesh.faces.size()));
    for (const Vertex& vertex : mesh.vertices)
        add(vertex.localPosition.x, vertex.localPosition.y, vertex.localPosition.z, vertex.normal.x,
            vertex.normal.y, vertex.normal.z);
    for (const Face& face : mesh.faces) {
        add(face.indices[0], face.indices[1], face.indices[2], int32_t(face.texture));
        for (const Vec2& uv : face.cornerUv) add(uv.x, uv.y);
    }
    return packed;
}

Findings::Findings(const std::string& file, std::string inputFolder)
    : file_(std::fopen(file.c_str(), "ab")), inputFolder_(std::move(inputFolder)) {
    if (file_) return;
    std::perror(file.c_str());
    std::exit(EXIT_FAILURE);
}

Findings::~Findings() { std::fclose(file_); }

void Findings::runGuarded(void (*part)(Findings&, int slice), int slice) {
    void* const shared =
        mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0);
    if (shared == MAP_FAILED) return std::perror("mmap"), std::exit(EXIT_FAILURE);
    lastBegun_ = static_cast<int*>(shared);
    do {
        alreadyBegun_ = *lastBegun_;
        const EmptyFolder folder;
        folder_ = folder.path + '/';
        const pid_t process = fork();
        if (process == 0) {
            std::filesystem::current_path(folder.path);
            limitWork();
            part(*this, slice);
            std::exit(EXIT_SUCCESS);
        }
        int status = 0;
        waitpid(process, &status, 0);
        if (WIFEXITED(status) && WEXITSTATUS(status) == EXIT_SUCCESS) return;
        write('x', howItEnded(status), {});
    } while (*lastBegun_ > alreadyBegun_);
}

bool Findings::begin(std::string_view where) {
    if (++begun_ <= alreadyBegun_) return false;
    if (lastBegun_) *lastBegun_ = begun_;
    write('b', where, {});
    limitWork();
    return true;
}

void Findings::text(std::string_view where, std::string_view value) {
    std::string text(value);
    for (size_t at = 0; (at = text.find(folder_, at)) != text.npos;) text.erase(at, folder_.size());
    write('t', where, text);
}

void Findings::numbers(std::string_view where, std::span<const double> values) {
    write('n', where, {reinterpret_cast<const char*>(values.data()), values.size_bytes()});
}

void Findings::mesh(std::string_view where, const Object& mesh) {
    packedMesh(where, packMesh(mesh));
}

void Findings::bytes(std::string_view where, std::string_view file) { write('f', where, file); }

void Findings::picture(std::string_view where, int width, int height,
                       std::span<const uint8_t> pixels) {
    std::string value(reinterpret_cast<const char*>(&width), sizeof width);
    value.append(reinterpret_cast<const char*>(&height), sizeof height);
    value.append(reinterpret_cast<const char*>(pixels.data()), pixels.size());
    write('p', where, value);
}

void Findings::time(std::string_view where, const std::function<void()>& prepare,
                    const std::function<void()>& work) {
    constexpr int mostTimes = 5;
    constexpr double longEnough = 0.3; // seconds
    double shortest = INFINITY, sum = 0;
    for (int times = 0; times < mostTimes && sum < longEnough; ++times) {
        prepare();
        const double start = processorTime();
        work();
        const double taken = processorTime() - start;
        shortest = std::min(shortest, taken);
        sum += taken;
    }
    write('s', where, {reinterpret_cast<const char*>(&shortest), sizeof shortest});
}

void Findings::missing(std::string_view what) { write('-', what, {}); }

// At once, for the next step may end the program.
void Findings::write(char kind, std::string_view where, std::string_view value) {
    const bool wasWritten = kind != 'x' && alreadyBegun_ > 0 && begun_ <= alreadyBegun_;
    if (wasWritten) return;
    const uint32_t sizes[] = {uint32_t(where.size()), uint32_t(value.size())};
    std::fputc(kind, file_);
    std::fwrite(sizes, sizeof sizes, 1, file_);
    std::fwrite(where.data(), 1, where.size(), file_);
    std::fwrite(value.data(), 1, value.size(), file_);
    std::fflush(file_);
}

} // namespace korvane
