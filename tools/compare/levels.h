// Scenes to be lit and drawn: the samples, and levels that follow from numbers.
#pragma once

#include <span>
#include <string>
#include <vector>

#include "core/matrix4.h"

namespace korvane {

struct Level {
    std::string name;
    std::string file; // empty for a random one
    int number = 0;
};
std::vector<Level> allLevels(const std::string& inputFolder);

constexpr int levelSlices = 8; // each takes every eighth level

// Where somebody looks at a level: `back` leads from what is seen to the eye, with a length of 1.
struct LevelView {
    std::string name;
    Vec3 eye, back;
};

// Takes the place of the open scene. Gives views of the whole, of its lamps and of its plants; none
// when the code of this side cannot read the file.
std::vector<LevelView> openLevel(const Level& level, const std::string& inputFolder);

// Steps that lead a level from where it was made to where coordinates are large.
struct LevelMove {
    const char* place; // where the level stands afterwards
    float degrees = 0; // about the origin
    Vec3 by{};
};
std::span<const LevelMove> levelMoves();
void moveLevel(const LevelMove& move, std::vector<LevelView>& views);

} // namespace korvane
