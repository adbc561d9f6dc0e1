// What one sees of a level whose objects were not only moved before the next join: they have got
// another kind, lost walls, taken the place of others, or were deleted.
#include <algorithm>
#include <string>

#include "core/object_geometry.h"
#include "core/triangle.h"
#include "editing/boolean_commands.h"
#include "editing/create_primitives.h"
#include "editing/delete_commands.h"
#include "editing/derived_objects.h"
#include "editing/edit_objects.h"
#include "editing/face_commands.h"
#include "editing/fuse_commands.h"
#include "editing/macro_language.h"
#include "editing/object_kind_commands.h"
#include "editing/transform_commands.h"
#include "editing_test.h"
#include "editor/command_ids.h"
#include "measured_level.h"

namespace korvane {
namespace {

constexpr bool open = false, wall = true;

struct Look {
    Vec3 from, to;
    bool endsAtWall;
};

struct ViewsThroughJoins : EditingTest {
    static SceneObject& add(const char* name, Vec3 low, Vec3 high, WorldKind kind = kindInterior) {
        const Vec3 size = high - low;
        EXPECT_TRUE(createPrimitive(CommandId::createCube, {size.x, size.y, size.z}));
        SceneObject& box = *currentObject();
        setKindKeepingLook(box, kind);
        box.name = name;
        changePlacement(box).position = (low + high) * 0.5f;
        return box;
    }

    static SceneObject& named(const std::string& name) {
        const auto found = std::ranges::find(theScene.worldObjects, name,
                                             [](const auto& object) { return object->name; });
        if (found == theScene.worldObjects.end()) throw std::runtime_error(name + " is gone");
        return **found;
    }

    static void choose(const char* current, const char* second) {
        makeCurrent(named(second));
        makeCurrent(named(current));
    }
    static void join(const char* current, const char* second) {
        choose(current, second);
        const Result<void> done = runUndoable("add", addBoolean);
        EXPECT_TRUE(done) << current << second << done.reason();
    }
    static void cut(const char* room, const char* pillar) {
        choose(room, pillar);
        const Result<void> done = runUndoable("sub", subBoolean);
        EXPECT_TRUE(done) << room << pillar << done.reason();
    }
    static void merge(const char* current, const char* second) {
        choose(current, second);
        EXPECT_TRUE(mergeWithSecondObject());
    }
    static void move(const char* name, Vec3 by) { changePlacement(named(name)).position += by; }
    static void setKind(const char* name, WorldKind kind) {
        makeCurrent(named(name));
        EXPECT_TRUE(setWorldKind(kind));
    }
    static void remove(const char* name) {
        makeCurrent(named(name));
        EXPECT_TRUE(deleteSelection());
    }
    static void copy(const char* name, const char* copyName) {
        makeCurrent(named(name));
        EXPECT_TRUE(duplicateObjects());
        SceneObject& made = *theScene.worldObjects.back();
        made.name = copyName;
        changePlacement(made).position = named(name).position;
    }
    // The faces of which all corners are there, in the axes of the object.
    static void deleteWall(const char* name, bool (*isThere)(Vec3 corner)) {
        SceneObject& object = named(name);
        makeCurrent(object);
        for (Face& face : object.faces)
            face.group = std::ranges::all_of(face.indices, [&](uint32_t corner) {
                return isThere(object.vertices[corner].localPosition);
            });
        editor.faceSelectionMode = true;
        EXPECT_TRUE(deleteFaces());
        editor.faceSelectionMode = false;
    }

    // Only who sees the face from its visible side is stopped by it.
    static bool endsAtWall(const Look& look) {
        return std::ranges::any_of(theScene.worldObjects, [&](const auto& object) {
            Object placed = duplicateObject(*object);
            bakeObjectTransform(placed);
            return std::ranges::any_of(placed.faces, [&](const Face& face) {
                const auto hit = segmentCrossesTriangle(
                    cornersOfFace(placed, face, &Vertex::localPosition), look.from, look.to);
                return hit && hit->fromFront == isSeenFromFront(*object, false);
            });
        });
    }
};

TEST_F(ViewsThroughJoins, AreOpenOrEndAtAWallWhateverWasDone) {
    const auto isCeiling = [](Vec3 corner) { return corner.y < -1.9f; };
    const struct {
        const char* what;
        std::function<void()> happens;
        std::vector<Look> looks;
    } cases[] = {
        {"a door of an Exterior court is raised and joined with the walk",
         [] {
             add("COURT", {0, -8, 0}, {12, 0, 12});
             add("WALK", {0, -8, 13}, {12, 0, 25});
             add("DOOR", {5, -4, 11}, {7, 0, 14});
             join("COURT", "DOOR"), join("WALK", "DOOR");
             setKind("COURT", kindExterior);
             move("DOOR", {0, -3, 0});
             join("WALK", "DOOR");
         },
         {{{6.1f, -1.3f, 10}, {6.1f, -1.3f, 15}, wall},
          {{6.1f, -5.3f, 10}, {6.1f, -5.3f, 15}, open}}},
        {"a pillar is new in a court that is Exterior",
         [] {
             add("COURT", {0, -4, 0}, {12, 0, 12});
             add("WALK", {11, -4, 2}, {16, 0, 6});
             join("COURT", "WALK");
             setKind("COURT", kindExterior);
             add("PILLAR", {4, -4, 4}, {5, 0, 5}, kindPlain);
             join("PILLAR", "COURT");
         },
         {{{2, -2.1f, 4.6f}, {4.5f, -2.1f, 4.6f}, wall}}},
        {"a tower in the gap of a deleted ceiling moves on",
         [=] {
             add("YARD", {0, -4, 0}, {20, 0, 20});
             deleteWall("YARD", isCeiling);
             add("TOWER", {2, -12, 2}, {6, 0, 6});
             join("YARD", "TOWER");
             move("TOWER", {8, 0, 0});
             join("YARD", "TOWER");
         },
         {{{4.1f, -2, 4.2f}, {4.1f, -6, 4.2f}, open},
          {{12.1f, -2, 4.2f}, {12.1f, -6, 4.2f}, open}}},
        {"a pillar as high as its court loses the ceiling, and is joined again",
         [=] {
             add("COURT", {0, -4, 0}, {12, 0, 12});
             add("PILLAR", {4, -4, 4}, {5, 0, 5}, kindPlain);
             cut("COURT", "PILLAR");
             deleteWall("COURT", isCeiling);
             cut("COURT", "PILLAR");
             add("LATER", {7, -4, 4}, {8, 0, 5}, kindPlain);
             cut("COURT", "LATER");
         },
         {{{4.6f, -6, 4.7f}, {4.6f, -2, 4.7f}, wall}, {{7.6f, -6, 4.7f}, {7.6f, -2, 4.7f}, wall}}},
        {"a copy takes the place of a hall",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             add("CORRIDOR", {-5, -4, 0}, {1, 0, 2});
             join("HALL", "CORRIDOR");
             copy("HALL", "COPY");
             move("COPY", {0, 0, 40});
             add("WINDOW", {7, -3, 44}, {9, -2, 45});
             join("COPY", "WINDOW");
             move("HALL", {0, 0, 90});
             move("COPY", {0, 0, -40}), move("WINDOW", {0, 0, -40});
             join("COPY", "CORRIDOR");
         },
         {{{-2, -2.1f, 1.2f}, {3, -2.1f, 1.2f}, open},
          {{3, -2.1f, 1.2f}, {-2, -2.1f, 1.2f}, open}}},
        {"a room is dragged by all its corners, and its window deleted",
         [] {
             add("ROOM", {0, -4, 0}, {8, 0, 12});
             add("WINDOW", {7, -3, 3}, {9, -2, 4});
             join("ROOM", "WINDOW");
             for (Vertex& vertex : named("ROOM").vertices) vertex.selectMark = 1;
             makeCurrent(named("ROOM"));
             editor.vertexSelectionMode = true;
             EXPECT_TRUE(transformSelection(Transform::move, {0, 0, 8})); // goes a quarter
             editor.vertexSelectionMode = false;
             remove("WINDOW");
             add("LATER", {7, -3, 10}, {9, -2, 11});
             join("ROOM", "LATER");
         },
         {{{6, -2.6f, 5.6f}, {8.5f, -2.6f, 5.6f}, open}}},
        {"the larger one of two rooms is deleted",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             add("LARGER", {5, -4, 2}, {25, 0, 20});
             join("HALL", "LARGER");
             remove("LARGER");
         },
         {{{6.6f, -1, 4.2f}, {6.6f, 1, 4.2f}, wall}}},
        {"a doorway was cut out of the hall, and is added to the next room",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             add("NEXT", {9, -4, 0}, {16, 0, 8});
             add("DOOR", {7, -3, 3}, {10, 0, 5});
             cut("HALL", "DOOR");
             join("NEXT", "DOOR");
         },
         {{{6, -1.3f, 4.2f}, {11, -1.3f, 4.2f}, open}}},
        {"a beam is added to a pillar that was cut out as a room",
         [] {
             add("HALL", {0, -4, 0}, {12, 0, 8});
             add("PILLAR", {4, -4, 3}, {5, 0, 4});
             cut("HALL", "PILLAR");
             add("BEAM", {4.5f, -3.5f, 3.2f}, {9, -3, 3.8f});
             join("PILLAR", "BEAM");
         },
         {{{7.1f, -1, 3.6f}, {7.1f, -3.2f, 3.6f}, wall}}},
        {"a new body is added to one of two merged ones that are joined",
         [] {
             add("TOWER", {0, -4, 0}, {4, 4, 4}).attribute = kindExterior;
             add("TOP", {1, -6, 1}, {2, -4, 2}).attribute = kindExterior;
             merge("TOWER", "TOP");
             add("HALL", {3, 0, 0}, {12, 4, 4}).attribute = kindExterior;
             add("ROOF", {8, -2, 1}, {9, 0, 2}).attribute = kindExterior;
             merge("HALL", "ROOF");
             join("TOWER", "HALL");
             add("PORCH", {1, 1, 3}, {3, 4, 6}).attribute = kindExterior;
             join("TOWER", "PORCH");
         },
         {{{-2, 0.1f, 2.1f}, {2, 0.1f, 2.1f}, wall},
          {{2.1f, 2.1f, 8}, {2.1f, 2.1f, 5}, wall},
          {{2.1f, 2.1f, 5}, {2.1f, 2.1f, 3.5f}, open}}},
        {"a house with a niche is merged, and the niche becomes a bay",
         [] {
             add("TOWER", {0, -4, 0}, {4, 0, 4}).attribute = kindExterior;
             add("WING", {4, -4, 0}, {8, 0, 4}).attribute = kindExterior;
             add("BAY", {1, -3, -1}, {3, -1, 1}).attribute = kindExterior;
             cut("BAY", "TOWER");
             merge("TOWER", "WING");
             join("BAY", "TOWER");
         },
         {{{2.1f, -2, -3}, {2.1f, -2, -0.5f}, wall}}},
        {"a Plain capital is added to a pillar that was made as an Empty box",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             add("PILLAR", {3, -4, 3}, {4, 0, 4});
             cut("HALL", "PILLAR");
             add("CAPITAL", {2.5f, -3.5f, 2.5f}, {4.5f, -2.5f, 4.5f}).attribute = kindPlain;
             join("CAPITAL", "PILLAR");
         },
         {{{2.7f, -3.9f, 2.8f}, {2.7f, -3, 2.8f}, wall}}},
        {"a room was cut out of a hall that is gone, and is joined with the next one",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             add("ROOM", {6, -4, 2}, {12, 0, 5});
             cut("HALL", "ROOM");
             remove("HALL");
             add("NEXT", {0, -4, 0}, {8, 0, 8});
             join("NEXT", "ROOM");
         },
         {{{7, -2, 3.1f}, {11, -2, 3.1f}, open}, {{9, -2, 3.1f}, {13, -2, 3.1f}, wall}}},
        {"a room is copied and moved on, and then its deck",
         [] {
             add("ROOM", {0, -6, 0}, {8, 0, 8});
             add("DECK", {-5, -2, -1}, {35, -1, 9}).attribute = kindPlain;
             cut("ROOM", "DECK");
             copy("ROOM", "COPY");
             move("ROOM", {10, 0, 0}), move("DECK", {0, 0.5f, 0});
             cut("ROOM", "DECK");
         },
         {{{4.1f, -3, 4.2f}, {4.1f, -1.2f, 4.2f}, wall},
          {{14.1f, -3, 4.2f}, {14.1f, -1.2f, 4.2f}, wall}}},
        {"a court is copied aside, and the hall moves as far",
         [] {
             add("HALL", {0, -4, 0}, {6, 0, 7});
             add("COURT", {0, -3, -5}, {4, 0, 1});
             join("HALL", "COURT");
             setKind("COURT", kindPlain);
             copy("COURT", "COPY");
             move("COPY", {2, 0, 0}), move("HALL", {2, 0, 0});
             join("HALL", "COURT");
         },
         {{{3.1f, -2, 3}, {3.1f, -2, -3}, open}}},
        {"a hall with a pillar at its wall moves off, and is joined with a room",
         [] {
             add("HALL", {0, -4, 0}, {7, 0, 10});
             add("PILLAR", {6, -4, 3}, {7, 0, 4});
             cut("HALL", "PILLAR");
             move("HALL", {-1, 0, 0});
             add("ROOM", {-3, -3, 0}, {1, 0, 3});
             join("HALL", "ROOM");
         },
         {{{9, -2, 3.6f}, {6.5f, -2, 3.6f}, wall}}},
        {"a room of an older file is joined again, and then moved",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 12});
             add("ROOM", {7, -3, 2}, {13, 0, 5});
             join("HALL", "ROOM");
             for (const auto& object : theScene.worldObjects) object->solid = nullptr;
             join("HALL", "ROOM");
             move("ROOM", {0, 0, 5});
             join("HALL", "ROOM");
         },
         {{{6, -2, 3.5f}, {10, -2, 3.5f}, wall}, {{6, -2, 8.5f}, {10, -2, 8.5f}, open}}},
        {"a pillar of an older file is made thicker",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             SceneObject& pillar = add("PILLAR", {3, -4, 3}, {4, 0, 4}, kindPlain);
             cut("HALL", "PILLAR");
             for (const auto& object : theScene.worldObjects) object->solid = nullptr;
             makeCurrent(pillar);
             for (Vertex& vertex : pillar.vertices) vertex.selectMark = vertex.localPosition.x > 0;
             editor.vertexSelectionMode = true;
             EXPECT_TRUE(transformSelection(Transform::move, {4, 0, 0})); // goes a quarter
             editor.vertexSelectionMode = false;
             cut("HALL", "PILLAR");
         },
         {{{4.6f, 1, 3.6f}, {4.6f, -1, 3.6f}, open}}},
        {"a doorway of an older file is made wider",
         [] {
             add("HALL", {0, -4, 0}, {8, 0, 8});
             SceneObject& room = add("ROOM", {7, -3, 2}, {13, 1, 5});
             join("HALL", "ROOM");
             for (const auto& object : theScene.worldObjects) object->solid = nullptr;
             makeCurrent(room);
             for (Vertex& vertex : room.vertices) vertex.selectMark = vertex.localPosition.z > 1.4f;
             editor.vertexSelectionMode = true;
             EXPECT_TRUE(transformSelection(Transform::move, {0, 0, 4})); // goes a quarter
             editor.vertexSelectionMode = false;
             join("HALL", "ROOM");
         },
         {{{6, -2, 5.5f}, {10, -2, 5.5f}, open}}},
    };
    for (const auto& [what, happens, looks] : cases) {
        emptyOpenScene();
        happens();
        for (const Look& look : looks)
            EXPECT_EQ(endsAtWall(look), look.endsAtWall)
                << what << ", at " << look.from.x << ' ' << look.from.y << ' ' << look.from.z;
    }
}

// Without solids, nobody knows that the passage has the floor for both.
TEST_F(ViewsThroughJoins, OpenNoFloorBeforeADoorwayOfAnOlderFile) {
    add("HALL", {0, -4, 0}, {4, 0, 4});
    add("PASSAGE", {3, -3, 1}, {23, 0, 3});
    join("HALL", "PASSAGE");
    for (const auto& object : theScene.worldObjects) object->solid = nullptr;
    const Look atFloor{{3.6f, -1, 2.1f}, {3.6f, 1, 2.1f}, wall};
    EXPECT_TRUE(endsAtWall(atFloor));
    add("PILLAR", {0.5f, -4, 0.5f}, {1, 0, 1}, kindPlain);
    cut("HALL", "PILLAR");
    choose("HALL", "PASSAGE");
    EXPECT_TRUE(addBoolean()); // they stand joined, and know each other from now on
    EXPECT_TRUE(endsAtWall(atFloor));
    makeCurrent(named("HALL"));
    EXPECT_TRUE(transformSelection(Transform::size, {0.5f, 0, 0}));
    join("HALL", "PASSAGE");
    EXPECT_TRUE(endsAtWall(atFloor));
    move("PASSAGE", {0, 0, 40});
    join("HALL", "PASSAGE");
    EXPECT_TRUE(endsAtWall({{1, -1, 2.1f}, {8, -1, 2.2f}, wall}));
}

// No closed shape fits what is left of the room, so nobody knows where it ends.
TEST_F(ViewsThroughJoins, LoseNoWallWhenRoomsOfAnOlderFileAreJoinedOnceMore) {
    const std::pair<const char*, std::function<void()>> levels[] = {
        {"another room stands at the corner of the doorway",
         [] {
             add("ROOM", {3, -4, -6}, {7, 0, 1});
             join("HALL", "ROOM");
             add("NEXT", {5, -4, -5}, {11, 0, 0});
             join("ROOM", "NEXT");
         }},
        {"the room was in the hall, but for its floor and ceiling in a pillar",
         [] {
             add("PILLAR", {4, -4, 4}, {5, 0, 5}, kindPlain);
             cut("HALL", "PILLAR");
             std::erase_if(add("ROOM", {4, -3, 4}, {5, 0, 5}).faces,
                           [](const Face& face) { return std::abs(face.normal.y) < 0.5f; });
         }},
    };
    for (const auto& [what, build] : levels) {
        emptyOpenScene();
        add("HALL", {0, -4, 0}, {10, 0, 7});
        build();
        for (const auto& object : theScene.worldObjects) object->solid = nullptr;
        const double area = measureScene().area;
        choose("HALL", "ROOM");
        const std::string told = runUndoable("add", addBoolean).reason();
        EXPECT_EQ(told.find("do not meet"), told.npos) << what << ": they do";
        EXPECT_NEAR(measureScene().area, area, 0.01) << what;
    }
}

TEST_F(ViewsThroughJoins, StayWhenAPillarOfAnOlderFileIsCutOutTheOtherWayRound) {
    for (const bool isPillarFirst : {false, true}) {
        emptyOpenScene();
        add("HALL", {0, -4, 0}, {8, 0, 8});
        add("PILLAR", {3, -4, 3}, {4, 0, 4}, kindPlain);
        cut("HALL", "PILLAR");
        for (const auto& object : theScene.worldObjects) object->solid = nullptr;
        isPillarFirst ? choose("PILLAR", "HALL") : choose("HALL", "PILLAR");
        EXPECT_TRUE(subBoolean());
        ASSERT_EQ(theScene.worldObjects.size(), 2u) << isPillarFirst;
        EXPECT_TRUE(endsAtWall({{1, -2, 3.6f}, {3.5f, -2, 3.6f}, wall})) << isPillarFirst;
    }
}

} // namespace
} // namespace korvane
