#include "platform/heap.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <optional>
#include <string>
#include <string_view>

#include <malloc.h>
#include <sys/resource.h>

namespace korvane {
namespace {

// From a list of the kernel with lines such as "MemAvailable:   512 kB".
std::optional<uint64_t> listedBytes(const char* path, std::string_view name) {
    constexpr uint64_t kilobyte = 1024;
    std::ifstream list(path);
    for (std::string line; std::getline(list, line);)
        if (line.starts_with(name))
            return std::strtoull(line.c_str() + name.size(), nullptr, 10) * kilobyte;
    return {};
}

rlimit dataLimit() {
    rlimit limit{RLIM_INFINITY, RLIM_INFINITY};
    getrlimit(RLIMIT_DATA, &limit);
    return limit;
}

void setDataLimit(uint64_t bytes) {
    const rlimit limit{bytes, dataLimit().rlim_max};
    setrlimit(RLIMIT_DATA, &limit);
}

// That counts for the limit.
uint64_t takenMemory() { return listedBytes("/proc/self/status", "VmData:").value_or(0); }

} // namespace

void keepFreedMemory() {
    constexpr int megabyte = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, 256 * megabyte);
    mallopt(M_TRIM_THRESHOLD, 512 * megabyte);
}

void returnFreedMemory() { malloc_trim(0); }

uint64_t freeMemory() {
    const auto available = listedBytes("/proc/meminfo", "MemAvailable:");
    if (!available) return INT64_MAX;
    const uint64_t ofMachine = *available + listedBytes("/proc/meminfo", "SwapFree:").value_or(0);
    const uint64_t limit = dataLimit().rlim_cur;
    return std::min(ofMachine, limit - std::min(limit, takenMemory()));
}

uint64_t wholeMemory() {
    static const uint64_t ofMachine = listedBytes("/proc/meminfo", "MemTotal:").value_or(INT64_MAX);
    return std::min<uint64_t>(ofMachine, dataLimit().rlim_cur);
}

MemoryCeiling::MemoryCeiling(uint64_t moreBytes) : before_(dataLimit().rlim_cur) {
    if (const uint64_t taken = takenMemory()) setDataLimit(std::min(before_, taken + moreBytes));
}

MemoryCeiling::~MemoryCeiling() { setDataLimit(before_); }

} // namespace korvane
