#include "lighting/cells.h"

#include <numeric>

#include "../scene/scene_test.h"
#include "levels.h"
#include "lighting/light_slots.h"
#include "lighting/lighting_run.h"
#include "lighting/links.h"

namespace korvane {
namespace {

using Cells = SceneTest;
using Numbers = std::vector<int32_t>;

Numbers slotsOf(int object) {
    const auto& slots = theScene.worldObjects[object]->lightIndices;
    return {slots.begin(), slots.begin() + lightSlotCount};
}

void fillSlots() {
    buildWorldObjectLinks(theScene);
    updateObjectBoundsAndLightCells(theScene);
}

// Rooms of 5 × 5 that touch at their corners too.
void addGrid(int side) {
    for (int i = 0; i < side * side; ++i)
        addBox(theScene, kindInterior, {5.0f * float(i % side), 0, 5.0f * float(i / side)},
               {5, 3, 5});
}

TEST_F(Cells, FurnitureThatWasMadeBeforeItsRoomIsLinkedToIt) {
    addBox(theScene, kindPlain, {0, 0, 0}, {1, 1, 1});
    addBox(theScene, kindPlain, {1, 0, 0}, {1, 1, 1});
    addBox(theScene, kindInterior, {3, 0, 3}, {10, 4, 10});
    addBox(theScene, kindExterior, {3, 0, 3}, {50, 20, 50}); // holds them, but is outside
    addBox(theScene, kindInterior, {100, 0, 0}, {4, 4, 4});
    buildWorldObjectLinks(theScene);
    const std::vector<Numbers> expected{{1, 2}, {0, 2}, {0, 1, 3}, {2}, {}};
    for (int i = 0; i < 5; ++i) EXPECT_EQ(theScene.worldObjects[i]->links, expected[i]) << i;
}

// Else a monster would let the sun into its vault.
TEST_F(Cells, AFigureInARoomOpensItToNoSky) {
    addBox(theScene, kindInterior, {0, 0, 0}, {10, 4, 10});
    SceneObject& inside = addBox(theScene, kindExterior, {4, 1, 4}, {2, 2, 2}); // in a corner
    fillSlots();
    EXPECT_EQ(slotsOf(0)[0], dayLight);
    inside.skeleton.emplace().converted = true;
    fillSlots();
    EXPECT_EQ(slotsOf(0)[0], noLight);
}

// A hall with a window to the right, in a house on a ground.
void addHallWithWindow() {
    addBox(theScene, kindInterior, {0, -2, 0}, {10, 4, 10});
    addBox(theScene, kindInterior, {5.5f, -2, 0}, {1, 4, 10});
    addWorldObject(theScene, groundOf(60, {0, 0.5f, 0}));
    addBox(theScene, kindExterior, {-0.5f, -2, 0}, {13, 4, 10});
}

TEST_F(Cells, TheSunReachesTheRoomsOfAHouseThroughWindowsAfterTheirLamps) {
    addHallWithWindow();
    addLamp(theScene, {0, -3, 0});
    fillSlots();
    EXPECT_EQ(slotsOf(0), (Numbers{0, dayLight, -1, -1, -1, -1}));
    EXPECT_EQ(slotsOf(1)[0], dayLight);

    theScene.worldObjects[3]->position.x += 12.5f; // it only borders on the window: no roof is left
    fillSlots();
    EXPECT_EQ(slotsOf(0)[1], noLight);
}

TEST_F(Cells, ALampNextDoorLeavesItsPlaceToTheSun) {
    for (const float z : {-7, 7}) {
        resetScene(theScene);
        addHallWithWindow();
        addBox(theScene, kindInterior, {0, -2, z}, {10, 4, 4});
        addBox(theScene, kindExterior, {0, -2, z}, {12, 4, 4});
        for (const float x : {-4, -2, 0, 2, 4}) addLamp(theScene, {x, -3, 0});
        for (const float x : {-4, 4}) {
            addLamp(theScene, {x, -3, z});
            fillSlots();
            EXPECT_EQ(slotsOf(0), (Numbers{0, 1, 2, 3, 4, dayLight})) << x << ' ' << z;
        }
    }
}

TEST_F(Cells, WhatStandsInTheWayOfNoLightLeavesItAsItIs) {
    for (const bool isInHall : {false, true})
        for (const char* stranger : {"nobody", "figure", "shed"}) {
            resetScene(theScene);
            addHallWithWindow();
            addLamp(theScene, {isInHall ? 4.0f : 9, -3, 0});
            if (stranger != std::string("nobody")) {
                SceneObject& object = addBox(theScene, kindExterior, {9, -1, 1}, {1, 1, 1});
                if (stranger == std::string("figure")) object.skeleton.emplace().converted = true;
            }
            fillSlots();
            for (int i = 0; i < 4; ++i)
                EXPECT_EQ(std::ranges::count(slotsOf(i), 0), 1) << isInHall << stranger << i;
        }

    resetScene(theScene);
    addWorldObject(theScene, groundOf(60, {0, 0.5f, 0}));
    addBox(theScene, kindInterior, {0, -2, 0}, {10, 4, 10});
    addBox(theScene, kindExterior, {1, -1, 1}, {1, 1, 1}).skeleton.emplace().converted = true;
    addLamp(theScene, {0, -3, 0});
    fillSlots();
    EXPECT_EQ(std::ranges::count(slotsOf(0), 0), 0) << "through the wall, as a figure stands there";
}

// Else a floor stays black under its own lamp.
TEST_F(Cells, OfMoreLampsThanAnObjectTakesItKeepsTheStrongest) {
    addBox(theScene, kindInterior, {0, -2, 0}, {60, 4, 10});
    addBox(theScene, kindPlain, {10, -0.5f, 0}, {4, 0.5f, 4});
    for (int i = 0; i < 8; ++i) addLamp(theScene, {3.0f + 2 * float(i), -3, 0});
    fillSlots();
    EXPECT_EQ(slotsOf(1), (Numbers{1, 2, 3, 4, 5, 6}));
}

TEST_F(Cells, CandlesPutOutNoChandelier) {
    addBox(theScene, kindInterior, {0, -2.5f, 0}, {20, 5, 20});
    for (int i = 0; i < 6; ++i) // on a shelf, and a little whiter
        addLamp(theScene, {0.4f * float(i) - 9, -1, 9.5f}, {1, 1, 0.9f}, 4, 3);
    for (const float x : {-5, 5})
        for (const float z : {-5, 5}) addLamp(theScene, {x, -4, z}, {1, 0.95f, 0.8f}, 0.2f);
    fillSlots();
    for (int chandelier = 6; chandelier < 10; ++chandelier)
        EXPECT_EQ(std::ranges::count(slotsOf(0), chandelier), 1) << chandelier;
}

TEST_F(Cells, LampsShineOnTheWallsThatShowThemselvesOfThoseInOnePlane) {
    addWorldObject(theScene, groundOf(60, {0, 0.5f, 0}));
    addBox(theScene, kindInterior, {0, -2, 0}, {10, 4, 8});
    addBox(theScene, kindExterior, {0, -2, 0}, {10, 4, 8});
    for (int i = 0; i < 6; ++i) addLamp(theScene, {float(i) - 3, -3, 0});
    for (const float x : {-3, 3}) addLamp(theScene, {x, -3.2f, 8}, {1, 1, 1}, 0.3f);
    fillSlots();
    for (const int streetLamp : {6, 7})
        EXPECT_EQ(std::ranges::count(slotsOf(2), streetLamp), 1) << streetLamp;

    resetScene(theScene); // on a ceiling that rounding puts a little lower
    addBox(theScene, kindInterior, {0, -4.6f - 2.35f, 0}, {15, 4.7f, 15});
    for (int i = 0; i < 6; ++i) // candles
        addLamp(theScene, {0.4f * float(i) - 7, -5.5f, 7}, {1, 1, 1}, 3);
    for (const float x : {-4, 0, 4}) addLamp(theScene, {x, -9.3f, 0}, {1, 1, 1}, 0.25f);
    fillSlots();
    for (const int lamp : {6, 7, 8}) EXPECT_EQ(std::ranges::count(slotsOf(0), lamp), 1) << lamp;
}

TEST_F(Cells, LightFallsOutOfAnOpenHouseHoweverManyClosedOnesAreLit) {
    addBox(theScene, kindExterior, {0, 0.5f, 0}, {80, 1, 80});
    for (int house = 0; house < 6; ++house) {
        const Vec3 place{14.0f * float(house % 3), 0, 14.0f * float(house / 3)};
        SceneObject& room = addBox(theScene, kindInterior, place - Vec3{0, 1.5f, 0}, {8, 3, 8});
        SceneObject& walls =
            addBox(theScene, kindExterior, place - Vec3{0, 1.75f, 0}, {9, 3.5f, 9});
        addLamp(theScene, place - Vec3{0, 2.4f, 0});
        if (house < 5) continue;
        for (SceneObject* object : {&room, &walls}) // without their front
            std::erase_if(object->faces, [&](const Face& face) {
                return object->corner(face, 0).localPosition.z > 0 &&
                       object->corner(face, 1).localPosition.z > 0 &&
                       object->corner(face, 2).localPosition.z > 0;
            });
    }
    fillSlots();
    EXPECT_EQ(std::ranges::count(slotsOf(0), 5), 1);
}

TEST_F(Cells, GroundsAreJoinedOnlyWhereNoGapLiesBetweenTheirMiddles) {
    for (const bool hasGap : {false, true}) {
        resetScene(theScene);
        addBox(theScene, kindExterior, {0, 0, 0}, {10, 2, 10});
        // With a gap they meet in one corner only.
        addBox(theScene, kindExterior, {hasGap ? 25.0f : 10, 0, hasGap ? 6.0f : 0},
               {hasGap ? 40.0f : 10, 2, hasGap ? 2.0f : 10});
        buildWorldObjectLinks(theScene);
        EXPECT_EQ(theScene.worldObjects[0]->links.empty(), hasGap);
    }
}

TEST_F(Cells, FloodsReachEveryRoomWithinTheirDepth) {
    constexpr int side = 12, start = 5 * side + 6;
    addGrid(side);
    buildWorldObjectLinks(theScene);
    const std::vector<bool> isReached = markReachableCells(theScene, std::array{start}, 4);
    const std::vector<int> marks = floodVisibleCells(theScene, std::array{start, 0}, 2);
    for (int i = 0; i < side * side; ++i) {
        const int steps = std::max(std::abs(i % side - 6), std::abs(i / side - 5));
        EXPECT_EQ(isReached[i], steps <= 4) << i;
        const int fromBoth = std::min(steps, std::max(i % side, i / side));
        EXPECT_EQ(marks[i], fromBoth <= 2 ? fromBoth + 1 : 0) << i;
    }
}

// Every path of up to five steps is walked, and the last one found counts.
int plainLinkPath(int previous, int cell, int target, int depth) {
    if (depth >= 6) return -1;
    if (cell == target) return depth;
    int result = -1;
    for (const int next : theScene.worldObjects[cell]->links)
        if (next != previous)
            if (const int found = plainLinkPath(cell, next, target, depth + 1); found != -1)
                result = found;
    return result;
}

TEST_F(Cells, SlotsKeepTheOrderThatStoredLayersRelyOn) {
    theScene.lightSlotsVersion = 1;
    addGrid(3);
    theScene.lightRadius = 30;
    for (int room = 0; room < 9; ++room) addLamp(theScene, theScene.worldObjects[room]->position);
    fillSlots();
    for (int room = 0; room < 9; ++room) {
        Numbers lights(9), depths;
        std::iota(lights.begin(), lights.end(), 0);
        for (const int light : lights) depths.push_back(plainLinkPath(-1, room, light, 0));
        for (int a = 0; a < 9; ++a)
            for (int b = a + 1; b < 9; ++b)
                if (depths[b] < depths[a])
                    std::swap(depths[a], depths[b]), std::swap(lights[a], lights[b]);
        lights.resize(lightSlotCount);
        EXPECT_EQ(slotsOf(room), lights) << room;
    }
}

TEST_F(Cells, ALampLightsItsHallAndTheGroundButNotTheNextStorey) {
    addBox(theScene, kindInterior, {0, 0, 0}, {60, 20, 60});
    addBox(theScene, kindInterior, {0, -12, 0}, {60, 4, 60});
    addLamp(theScene, {0, 0, 0});
    addWorldObject(theScene, groundOf(100, {500, 0, 0}));
    addBox(theScene, kindExterior, {530, -2.5f, 30}, {0.2f, 3, 0.2f}); // a post without links
    addLamp(theScene, {531, -3, 30});
    fillSlots();
    EXPECT_EQ(slotsOf(0), (Numbers{0, -1, -1, -1, -1, -1}));
    EXPECT_EQ(slotsOf(1), Numbers(6, -1));
    EXPECT_EQ(slotsOf(2), (Numbers{dayLight, 1, -1, -1, -1, -1}));
}

TEST_F(Cells, LampsThatFindNoPlaceInTheirRoomAreNamed) {
    addBox(theScene, kindInterior, {0, 0, 0}, {5, 3, 5});
    addBox(theScene, kindInterior, {5, 0, 0}, {5, 3, 5});
    for (int i = 0; i < 7; ++i) addLamp(theScene, {0.1f * float(i), 0, 0});
    addLamp(theScene, {5, 0, 0});
    addLamp(theScene, {500, 0, 0});
    addLamp(theScene, {0, 0, 7}); // behind the wall
    LightingRun run(theScene);
    ASSERT_TRUE(run.install(theScene));
    EXPECT_EQ(run.lampsLeftOut(), (std::vector<int>{6, 8, 9}));
}

TEST_F(Cells, ProgramsFindTheSmallestRoomOfALightAndWhatIsNearAPoint) {
    addGrid(3);
    addBox(theScene, kindInterior, {5, 0, 5}, {2, 2, 2});
    buildWorldObjectLinks(theScene);
    EXPECT_EQ(findLightCellFirstFit(theScene, {5.5f, 0, 5}), 4);
    EXPECT_EQ(findLightCell(theScene, {5.5f, 0, 5}), 9);
    EXPECT_EQ(findLightCell(theScene, {-40, 0, 0}), 0);

    const auto isSeen = markCellsVisibleFromPoint(theScene, 0, {0, 0, 0}, 3, 1);
    EXPECT_EQ(isSeen, (std::vector<bool>{1, 1, 0, 1, 0, 0, 0, 0, 0, 0}));
}

TEST_F(Cells, AViewpointBelongsToItsOwnStorey) {
    for (const bool haveWallsTwoSides : {false, true}) {
        resetScene(theScene);
        for (const float height : {-2.0f, -6.0f}) {
            auto& faces = addBox(theScene, kindInterior, {0, height, 0}, {10, 4, 10}).faces;
            for (size_t i = 0, count = faces.size(); haveWallsTwoSides && i < count; ++i) {
                Face back = faces[i];
                std::swap(back.indices[1], back.indices[2]);
                faces.push_back(back);
            }
        }
        addWorldObject(theScene, groundOf(100, {0, 0, 0}));
        buildWorldObjectLinks(theScene);
        for (const auto& [point, cell] :
             std::vector<std::pair<Vec3, int>>{{{1, -3, 1}, 0},
                                               {{1, -4.5f, 1}, 1},
                                               {{1, -9, 1}, 1},
                                               {{20, -1, 0}, 2},
                                               {{20, -90, 0}, 2},
                                               {{5, -1, 0}, 0}, // a picture
                                               {{2, -5, -5}, 1},
                                               {{1, 0, 1}, 0}, // a rug
                                               {{200, -1, 0}, noCell}})
            EXPECT_EQ(findCameraCell(theScene, point), cell)
                << haveWallsTwoSides << ": " << point.x << ' ' << point.y;
    }
}

// Else crates on a road are black, and so are posters on a shed and what drives through a gate.
TEST_F(Cells, WhatTouchesABodyOutdoorsIsNotWithinIt) {
    addWorldObject(theScene, groundOf(100, {}));
    addBox(theScene, kindPlain, {0, -0.1f, 0}, {10, 0.2f, 10});
    addBox(theScene, kindPlain, {20, -1.5f, 0}, {4, 3, 4});
    SceneObject& gate = addBox(theScene, kindPlain, {-20, -1.5f, 0}, {4, 3, 4});
    std::erase_if(gate.faces, [&](const Face& face) { // no floor, and open to both ends
        const auto lies = [&](float Vec3::*axis, float at) {
            return std::ranges::all_of(std::array{0, 1, 2}, [&](int k) {
                return gate.corner(face, k).localPosition.*axis == at;
            });
        };
        return lies(&Vec3::y, 1.5f) || lies(&Vec3::z, 2) || lies(&Vec3::z, -2);
    });
    buildWorldObjectLinks(theScene);
    for (const Vec3 place : {Vec3{1, -0.7f, 1}, {22, -1, 0}, {20, -1, -2}, {-20, -0.5f, 0}})
        EXPECT_EQ(findCameraCell(theScene, place), 0) << place.x << ' ' << place.z;
    EXPECT_EQ(findCameraCell(theScene, {20, -1, 0}), 2);
}

// Else a crate beside the wall takes the lamps of the next room, and a glass mirrors that one.
TEST_F(Cells, AViewpointInATurnedRoomBelongsToThatRoom) {
    const Vec3 along = Vec3{1, 0, 1} / std::sqrt(2.0f);
    for (const float place : {-4.25f, 4.25f})
        addBox(theScene, kindInterior, along * place, {8, 4, 8}).rotation.y = 45;
    buildWorldObjectLinks(theScene);
    for (const float place : {-8.0f, -4.0f, -0.5f, 0.5f, 4.0f, 8.0f}) {
        EXPECT_EQ(findCameraCell(theScene, along * place), place > 0) << place;
        EXPECT_EQ(findCellAtPoint(theScene, along * place), place > 0) << place;
    }
}

// Else things beside a turned house are black, and figures turn black on their way past it.
TEST_F(Cells, ThingsBelongToTheRoomWhoseWallsSurroundThem) {
    const std::vector<std::pair<Vec3, std::string>> places{
        {{3.9f, 0, 2.9f}, "room"},                         // on the floor
        {{3.9f, -1, 2.9f}, "room"}, {{0, -2, 3}, "room"},  // half in the wall
        {{4, -2, 3}, "room"},       {{-4, -2, 3}, "room"}, // half in a corner
        {{4, -2, -3}, "room"},      {{-4, -2, -3}, "room"},
        {{0, -8, 3}, "storey"},     {{0, -8, -3}, "storey"}, // beams under the roof
        {{1, -4, 1}, "storey"},     {{5, 0, 0}, "outside"},
        {{0, -0.5f, 4}, "outside"}, {{-4.8f, -1, -3.8f}, "outside"}};
    for (const bool isInHouse : {false, true})
        for (const float turn : {0.0f, 45.0f, 70.0f}) {
            resetScene(theScene);
            addWorldObject(theScene, groundOf(100, {})).name = "outside";
            const auto add = [&](const char* name, WorldKind kind, float y, Vec3 size) {
                SceneObject& box = addBox(theScene, kind, {0, y, 0}, size);
                box.name = name;
                box.rotation.y = turn;
                return &box;
            };
            if (isInHouse) add("outside", kindExterior, -4.25f, {9, 8.5f, 7});
            SceneObject& room = *add("room", kindInterior, -2, {8, 4, 6});
            add("storey", kindInterior, -6, {8, 4, 6});
            room.faces.erase(room.faces.begin(), room.faces.begin() + 2); // a wall is open
            buildWorldObjectLinks(theScene);
            const Matrix4 placement = composePlacement(room).positions;
            for (const auto& [place, name] : places) {
                const int cell = findCameraCell(
                    theScene, transformPointMatrix4(place + Vec3{0, 2, 0}, placement));
                EXPECT_EQ(theScene.worldObjects.at(cell)->name, name)
                    << isInHouse << ' ' << turn << ": " << place.x << ' ' << place.y;
            }
        }
}

// Else every other room of a hotel is dark.
TEST_F(Cells, ARoomKeepsItsOwnLampHoweverManyAreNear) {
    constexpr int side = 8;
    for (int i = 0; i < side * side; ++i) {
        const Vec3 centre{4.0f * float(i % side), 0, 4.0f * float(i / side)};
        addBox(theScene, kindInterior, centre, {4, 3, 4});
        addLamp(theScene, centre);
    }
    fillSlots();
    for (int room = 0; room < side * side; ++room) EXPECT_EQ(slotsOf(room)[0], room);
    theScene.lightSlotsVersion = 0;
    fillSlots();
    const std::vector<bool> all(theScene.lights.size(), true);
    EXPECT_FALSE(findLampsLeftOut(theScene, all).empty()) << "older files rely on it";
}

TEST_F(Cells, TheGroundKeepsTheLampThatStandsBesideAShedHoweverManyHousesAreLit) {
    addBox(theScene, kindExterior, {2, -0.75f, 1}, {2, 1.5f, 1}); // the shed
    for (const float x : {-27, -9, 9, 27})
        for (const float z : {-18, 18}) {
            addBox(theScene, kindInterior, {x, -2, z}, {8, 4, 8});
            addBox(theScene, kindExterior, {x, -2.5f, z}, {10, 5, 10});
            addLamp(theScene, {x, -3, z});
        }
    SceneObject& ground = addBox(theScene, kindExterior, {0, 1, 0}, {80, 2, 80});
    addLamp(theScene, {0, -5, 0});
    fillSlots();
    EXPECT_EQ(ground.lightIndices[1], theScene.lightCount() - 1);
}

// Else moving shadows come from the lamp of the next room, and a street lamp leaves its yard dark.
TEST_F(Cells, ALampBelongsToTheRoomThatItsWallsEnclose) {
    const Vec3 along = Vec3{1, 0, 1} / std::sqrt(2.0f);
    for (const float place : {-4.0f, 4.0f})
        addBox(theScene, kindInterior, along * place, {8, 4, 8}).rotation.y = 45;
    SceneObject& yard = addWorldObject(theScene, groundOf(60, {0, 2.1f, 0}));
    SceneObject& court = *theScene.worldObjects[0]; // without floor and ceiling
    std::erase_if(court.faces, [&](const Face& face) {
        const auto height = [&](int k) { return court.corner(face, k).localPosition.y; };
        return height(0) == height(1) && height(1) == height(2);
    });
    addLamp(theScene, along * -1);
    addLamp(theScene, along * 1);
    addLamp(theScene, {7, 0, -2}); // in the box of the second room
    fillSlots();
    EXPECT_EQ(slotsOf(0)[0], 0);
    EXPECT_EQ(slotsOf(1)[0], 1);
    EXPECT_EQ(yard.lightIndices[1], 2);

    theScene.lightSlotsVersion = 0;
    fillSlots();
    EXPECT_EQ(slotsOf(1)[0], 2) << "older files rely on it";
}

} // namespace
} // namespace korvane
