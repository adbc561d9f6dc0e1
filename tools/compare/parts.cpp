#include "parts.h"

#include "levels.h"
#include "random_scene.h"

namespace korvane {

void compareBodies(Findings&, int slice);
void compareCommands(Findings&, int slice);
void compareFiles(Findings&, int slice);
void compareFlatten(Findings&, int slice);
void compareGames(Findings&, int slice);
void compareJoins(Findings&, int slice);
void compareLighting(Findings&, int slice);
void compareModels(Findings&, int slice);
void compareMovies(Findings&, int slice);
void comparePages(Findings&, int slice);
void comparePanels(Findings&, int slice);
void comparePlays(Findings&, int slice);
void compareSequences(Findings&, int slice);
void compareSolids(Findings&, int slice);
void compareSounds(Findings&, int slice);
void compareSpeed(Findings&, int slice);
void compareWords(Findings&, int slice);

std::span<const Part> allParts() {
    constexpr int sceneKinds = int(SceneKind::count);
    static constexpr Part parts[] = {
        {"speed", speedSlices, compareSpeed, 3},
        {"commands", 8, compareCommands},
        {"words", 4, compareWords},
        {"sequences", 4, compareSequences},
        {"panels", 4, comparePanels},
        {"flatten", 1, compareFlatten},
        {"joins", 4, compareJoins},
        {"solids", 8, compareSolids},
        {"lighting", levelSlices, compareLighting},
        {"games", levelSlices, compareGames},
        {"plays", levelSlices, comparePlays},
        {"movies", movieSlices, compareMovies},
        {"bodies", 6, compareBodies},
        {"files", sceneKinds + 1, compareFiles},   // the last: pictures
        {"models", sceneKinds + 1, compareModels}, // the last: files of other programs
        {"sounds", 1, compareSounds},
        {"pages", 1, comparePages},
    };
    return parts;
}

} // namespace korvane
