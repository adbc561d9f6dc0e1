// What a part of the comparison finds. It runs with the code of both sides, in an empty folder that
// is its current one, and `differences.cpp` tells where their findings differ.
#pragma once

#include <cstdint>
#include <cstdio>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "core/object.h"

namespace korvane {

// The corners and faces of a mesh, one after another.
std::string packMesh(const Object& mesh);

// `where` tells a person where to look, and is said once in a part: "Flatten, turned grids 12".
// What stands before the last comma names its group, and a long list of like differences is told by
// groups.
class Findings {
public:
    Findings(const std::string& file, std::string inputFolder);
    ~Findings();
    Findings(const Findings&) = delete;
    Findings& operator=(const Findings&) = delete;

    // Said before each piece of work, which may end the program or go on for ever. Then that is
    // told, and the part runs once more: what it did before and what has failed gives false, and is
    // to be left out. So a piece must not count on an earlier one.
    bool begin(std::string_view where);

    void text(std::string_view where, std::string_view value); // told by its first other line
    void numbers(std::string_view where, std::span<const double> values);
    void number(std::string_view where, double value) { numbers(where, {&value, 1}); }
    void mesh(std::string_view where, const Object& mesh); // its corners and faces
    void packedMesh(std::string_view where, std::string_view packed) { write('m', where, packed); }
    void bytes(std::string_view where, std::string_view file); // an exported file

    // Rows from the top, each pixel red, green, blue and alpha.
    void picture(std::string_view where, int width, int height, std::span<const uint8_t> pixels);

    // In seconds of the processor. A part of several turns tells the shortest of all.
    void time(std::string_view where, const std::function<void()>& prepare,
              const std::function<void()>& work);

    // What the code of one side does not have yet. That is told, and is no difference.
    void missing(std::string_view what);

    // The program/ of today, with its samples, pictures and help pages: the same for both sides.
    const std::string& inputFolder() const { return inputFolder_; }

    // Runs the part in a process of its own, and again after each end that it did not choose.
    void runGuarded(void (*part)(Findings&, int slice), int slice);

private:
    void write(char kind, std::string_view where, std::string_view value);

    std::FILE* file_;
    std::string inputFolder_;
    std::string folder_; // the current one; left out of texts, for each run has another
    int begun_ = 0;
    int alreadyBegun_ = 0;     // by earlier processes
    int* lastBegun_ = nullptr; // seen by the process that waits
};

} // namespace korvane
