// How the program takes memory from the system, and gives it back.
#pragma once

#include <cstdint>

namespace korvane {

// Call it first in `main`. Every change of a mesh frees and asks for tens of megabytes; to return
// them to the system each time, and get fresh pages, can take longer than the change itself.
void keepFreedMemory();
void returnFreedMemory(); // now, after much more was taken than will be needed again

// The bytes that the system can still give, swap included, within the limit that the program was
// started with. Very many when it does not tell.
uint64_t freeMemory();

// What the machine has, or the limit that the program was started with when that is lower.
uint64_t wholeMemory();

// The system promises more memory than it has, and ends the program that takes it at its word.
// While this lives, all threads together get only so many bytes more, and then `std::bad_alloc`.
class MemoryCeiling {
public:
    explicit MemoryCeiling(uint64_t moreBytes);
    ~MemoryCeiling();
    MemoryCeiling(const MemoryCeiling&) = delete;
    MemoryCeiling& operator=(const MemoryCeiling&) = delete;

private:
    uint64_t before_;
};

} // namespace korvane
