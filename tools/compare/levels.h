// Scenes to be lit and drawn: the samples, and levels that follow from numbers.
#pragma once

#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <vector>

#include "core/matrix4.h"
#include "findings.h"

namespace korvane {

struct Level {
    std::string name;
    std::string file{}; // of a sample
    int number = 0;     // of a random one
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
    float degrees = 0; // about the origin, after the move
    Vec3 by{};
    bool isFarAway = false; // it should look as at the last place that was not
};
std::span<const LevelMove> levelMoves();
void moveLevel(const LevelMove& move, std::vector<LevelView>& views);

// The pictures of one level, wherever it stands.
class LevelPictures {
public:
    explicit LevelPictures(Findings& findings, std::string level)
        : findings_(findings), level_(std::move(level)) {}

    // What the device has drawn. `how` says in which way.
    void note(const std::string& how, const LevelView& view, const LevelMove& move);

private:
    Findings& findings_;
    std::string level_;
    std::map<std::string, std::vector<uint32_t>> nearOrigin_;
};

} // namespace korvane
