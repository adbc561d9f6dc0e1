// "Flatten" on flat and hilly ground: pieces with the same border as the ground, others that reach
// over it, turned, and far from the origin.
#include "modelling/draping.h"

#include "parts.h"
#include "random_scene.h"

namespace korvane {

void compareFlatten(Findings& findings, int slice) {
    constexpr int pairs = 50;
    for (int number = slice * pairs; number < (slice + 1) * pairs; ++number) {
        Dice dice = diceFor("flatten", number);
        const bool isTurned = dice.oneIn(2), isHilly = dice.oneIn(3), isFar = dice.oneIn(4);
        const std::string where = std::string("Flatten, ") + (isFar ? "far " : "") +
                                  (isTurned ? "turned " : "") + (isHilly ? "hilly " : "") +
                                  "grids " + std::to_string(number);
        if (!findings.begin(where)) continue;
        Object ground = gridOf(20, dice.between(2, 16));
        Object cloth = gridOf(dice.oneIn(3) ? 24.0f : 20.0f, dice.between(2, 16));
        if (isHilly)
            for (Vertex& vertex : ground.vertices)
                vertex.localPosition.y = 0.25f * float(dice.between(-4, 4));
        for (Object* object : {&ground, &cloth}) {
            if (isFar) object->position = {1500, 0, -2200};
            if (isTurned) object->rotation = {0, float(5 * (number % 18)), 0};
        }
        cloth.position.y = -4;
        drapeObject(cloth, ground, 0);
        findings.mesh(where, cloth);
    }
}

} // namespace korvane
