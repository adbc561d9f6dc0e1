// Side-by-side measurements. Each bench/*.cpp fills one group of rows:
//
//   static const Group images("images", [] {
//       compare("read a 2048 x 2048 texture", "libpng", [&] { ours(); }, [&] { theirs(); });
//   });
//
// Both sides run in turn in the same process, so that a slow moment of the machine hits both.
#pragma once

#include <functional>
#include <string>

namespace korvane::bench {

using Work = std::function<void()>;

struct Group {
    Group(std::string name, Work rows);
};

// Prints one row: both medians, and how many times as fast as the rival we are. `note` may
// add what makes the comparison fair, such as the sizes of both outputs.
void compare(const std::string& what, const std::string& rival, const Work& ours,
             const Work& theirs, const std::string& note = "");

// A row without a rival, for work that is measured against itself, such as twice the faces.
// Gives the median in seconds.
double measure(const std::string& what, const Work& ours, const std::string& note = "");

// Keeps the optimiser from dropping a result that nobody reads.
template <class T>
void keep(const T& value) {
    asm volatile("" : : "r,m"(value) : "memory");
}

} // namespace korvane::bench
