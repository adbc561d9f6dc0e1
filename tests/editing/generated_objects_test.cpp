#include "editing/generated_objects.h"

#include "editing_test.h"

#include <QKeyEvent>

#include "editing/create_primitives.h"
#include "editor/command_ids.h"
#include "modelling/primitives.h"
#include "scene/scene.h"

namespace korvane {
namespace {

struct GeneratedObjects : EditingTest {
    // Clicks each caption in its turn.
    void answer(std::vector<const char*> captions, int number) {
        user = [captions, number](QWidget& dialog) {
            dialog.findChildren<QSpinBox*>().front()->setValue(number);
            for (const char* caption : captions) click(dialog, caption);
        };
        showGeneratedParametersDialog();
    }
};

TEST_F(GeneratedObjects, OnlyApplyKeepsWhatWasChosen) {
    answer({"Style 2", "Up", "Ask each times", "Forget"}, 35);
    EXPECT_EQ(generatedObjectParams.number, 8);
    EXPECT_EQ(generatedObjectParams.style, 0);
    EXPECT_EQ(generatedObjectParams.application, placeAtCenter);

    answer({"Style 2", "Up", "Ask each times", "Apply"}, 35);
    EXPECT_EQ(generatedObjectParams.number, 35);
    EXPECT_EQ(generatedObjectParams.style, 1);
    EXPECT_EQ(generatedObjectParams.application, placeUp);
    EXPECT_TRUE(generatedObjectParams.askEachTime);

    answer({"Apply"}, -5);
    EXPECT_EQ(generatedObjectParams.number, 0);
    EXPECT_EQ(generatedObjectParams.style, 1);

    answer({"Default", "Apply"}, 35);
    EXPECT_EQ(generatedObjectParams.number, 8);
    EXPECT_EQ(generatedObjectParams.style, 0);
    EXPECT_FALSE(generatedObjectParams.askEachTime);
}

TEST_F(GeneratedObjects, ATypedFractionIsCutAndNotTenTimesAsLarge) {
    for (const auto& [typed, number] : {std::pair("4.5", 4), {"12,25", 12}, {".5", 5}}) {
        user = [typed = typed](QWidget& dialog) {
            auto& field = *dialog.findChildren<QSpinBox*>().front();
            field.selectAll();
            for (const QChar letter : QString(typed)) {
                QKeyEvent press(QEvent::KeyPress, 0, Qt::NoModifier, letter);
                QCoreApplication::sendEvent(&field, &press);
            }
            click(dialog, "Apply");
        };
        showGeneratedParametersDialog();
        EXPECT_EQ(generatedObjectParams.number, number) << typed;
    }
}

TEST_F(GeneratedObjects, NumbersWithoutUseForTheShapeAreGrey) {
    // Number, x, y, z, parameter, demi-quarts
    for (const auto& [shape, placement, used] :
         std::vector<std::tuple<CommandId, int, std::string>>{
             {CommandId::createCube, placeAtCenter, "-xyz--"},
             {CommandId::createSphere, placeAtCenter, "nx----"},
             {CommandId::createSphere, placeOnGround, "nxy---"}, // its place goes by the height
             {CommandId::createCylinder, placeAtCenter, "nxy---"},
             {CommandId::createStairs, placeAtCenter, "nxyzp-"},
             {CommandId::createTurningStairs, placeAtCenter, "n-yzpd"}}) {
        generatedObjectParams = {.application = placement, .askEachTime = true};
        std::string found = "nxyzpd";
        user = [&](QWidget& dialog) {
            const auto fields = dialog.findChildren<QSpinBox*>();
            for (int i = 0; i < fields.size(); ++i)
                if (!fields[i]->isEnabled()) found[size_t(i)] = '-';
            click(dialog, "Forget");
        };
        EXPECT_FALSE(handlePrimitiveCreationCommand(shape));
        EXPECT_EQ(found, used) << int(shape) << ' ' << placement;
    }
    generatedObjectParams = {};
}

TEST_F(GeneratedObjects, LieWithinTheCurrentObject) {
    Object room = buildTexturedBoxMesh(2, 10, 2);
    for (Vertex& vertex : room.vertices) vertex.localPosition.y += 20000; // also far away
    room.position = {1, 2, 3};
    ASSERT_TRUE(appendObject(theScene.worldObjects, std::move(room)));
    editor.currentObjectIndex = 0;
    generatedObjectParams.dimensionY = 5;
    for (const auto& [application, y] :
         {std::pair(placeAtCenter, 2.0f), {placeOnGround, 20005.0f}, {placeUp, 19999.0f}}) {
        generatedObjectParams.application = application;
        EXPECT_EQ(askGeneratedObjectPlacement(), (Vec3{1, y, 3})) << application;
    }
    editor.addedObjectMode = true;
    EXPECT_EQ(askGeneratedObjectPlacement(), Vec3());
}

} // namespace
} // namespace korvane
