// What a part of the comparison finds. It runs with the code of both sides, in an empty folder that
// is its current one, and `differences.cpp` tells where their findings differ.
#pragma once

#include <cstdint>
#include <cstdio>
#include <span>
#include <string>
#include <string_view>
#include <vector>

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

    // Said before work that may end the program or go on for ever: then the last of these is told.
    void begin(std::string_view where);

    void text(std::string_view where, std::string_view value); // told by its first other line
    void numbers(std::string_view where, std::span<const double> values);
    void number(std::string_view where, double value) { numbers(where, {&value, 1}); }
    void mesh(std::string_view where, const Object& mesh); // its corners and faces
    void packedMesh(std::string_view where, std::string_view packed) { write('m', where, packed); }
    void bytes(std::string_view where, std::string_view file); // an exported file

    // Rows from the top, each pixel red, green, blue and alpha.
    void picture(std::string_view where, int width, int height, std::span<const uint8_t> pixels);

    // What the code of one side does not have yet. That is told, and is no difference.
    void missing(std::string_view what);

    // The program/ of today, with its samples, pictures and help pages: the same for both sides.
    const std::string& inputFolder() const { return inputFolder_; }

private:
    void write(char kind, std::string_view where, std::string_view value);

    std::FILE* file_;
    std::string inputFolder_;
};

} // namespace korvane
