#include "lighting/inside_out.h"

#include <gtest/gtest.h>

#include "core/flip.h"
#include "levels.h"
#include "scene/lifecycle.h"

namespace korvane {
namespace {

// Who follows the advice to turn them must not spoil what is meant to be seen from within.
TEST(InsideOut, IsWhatIsClosedAndEmptyAndShowsItsBack) {
    startWorld();
    resetScene(theScene);
    const auto add = [](const char* name, float x, float side = 4) -> SceneObject& {
        SceneObject& box = addBox(theScene, kindExterior, {x, 0, 0}, {side, side, side});
        box.name = name;
        return box;
    };
    add("house", 0);
    for (SceneObject* turned :
         {&add("turned house", 10), &add("dome with a house", 20), &add("pit", 30)})
        flipObjectFaces(*turned, true);
    add("house in it", 20, 1);
    std::erase_if(theScene.worldObjects[3]->faces, [](const Face& face) {
        return std::ranges::all_of(face.indices, [](uint32_t corner) {
            return theScene.worldObjects[3]->vertices[corner].localPosition.y < 0;
        });
    });
    addBox(theScene, kindInterior, {50, 0, 0}, {4, 4, 4});
    for (const auto& object : theScene.worldObjects) {
        computeObjectWorldGeometry(*object);
        measureWorldBox(*object);
    }

    std::vector<std::string> names;
    for (const SceneObject* object : findInsideOut(theScene)) names.push_back(object->name);
    EXPECT_EQ(names, std::vector<std::string>{"turned house"});
    endWorld();
}

} // namespace
} // namespace korvane
