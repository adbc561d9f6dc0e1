#include "support/dialog_user.h"

#include <cmath>

#include "dialogs/list_lines.h"
#include "dialogs/questions.h"

namespace korvane {
namespace {

struct Questions : testing::Test {
    const WindowSystem windows;
    DialogUser user;
};

TEST_F(Questions, ASliderAnswersWithTheValueThatItShows) {
    struct Case {
        SliderQuestion question;
        std::string atFirst;
        int movedTo;
        std::string shown;
        float value;
    };
    for (const Case& row : std::vector<Case>{
             {{.title = "A", .maximum = 2000, .start = 1000, .zero = 1000, .stepsPerUnit = 20},
              "0.000",
              0,
              "-50.000",
              -50},
             {{.title = "A", .maximum = 2000, .start = 300, .stepsPerUnit = 500},
              "0.600",
              2000,
              "4.000",
              4},
             {{.title = "A", .maximum = 100, .start = 100, .box = "Keep"}, "100", 35, "35", 35}}) {
        const bool hasBox = !row.question.box.empty();
        user.expect("A", [&](OpenDialog& dialog) {
            EXPECT_EQ(dialog.text(questionValue), "Value: " + row.atFirst);
            dialog.slide(questionSlider, row.movedTo);
            EXPECT_EQ(dialog.text(questionValue), "Value: " + row.shown);
            if (hasBox) dialog.press("Keep");
            dialog.press("Ok");
        });
        const auto answer = askSlider(row.question);
        ASSERT_TRUE(answer);
        EXPECT_EQ(answer->value, row.value);
        EXPECT_EQ(answer->ticked, hasBox);

        user.expect("A", &OpenDialog::cancel);
        EXPECT_FALSE(askSlider(row.question));
    }
}

TEST_F(Questions, AColourDoesNotDriftAndStaysInItsRange) {
    user.expect("Ambient color", "Ok");
    auto colour = askColour("Ambient color", {0.5f, 7, NAN, 0.25f});
    user.expect("Light parameters", [](OpenDialog& dialog) {
        EXPECT_EQ(dialog.value(questionAttenuation), 256);
        dialog.slide(questionAttenuation, 1024);
        dialog.press("Ok");
    });
    ASSERT_TRUE(colour);
    const auto light = askLightParameters(3, {*colour, 1});
    ASSERT_TRUE(light);
    EXPECT_EQ(light->attenuation, 4);
    for (const Colour& each : {*colour, light->colour})
        EXPECT_EQ((std::array{each.red, each.green, each.blue, each.alpha}),
                  (std::array{127 / 255.0f, 1.0f, 0.0f, 0.25f}));
}

TEST_F(Questions, TextComesBackAsScenesStoreIt) {
    user.expect("Comment", [](OpenDialog& dialog) {
        EXPECT_EQ(dialog.text(questionEdit), "a\nb");
        dialog.type(questionEdit, "forêt\n\n2");
        dialog.press("Ok");
    });
    EXPECT_EQ(askText({.title = "Comment", .start = "a\r\nb", .manyLines = true}),
              "for\xEAt\r\n\r\n2");
    EXPECT_EQ(flattenLineBreaks("a\r\nb\nc\rd\n\re"), "a | b | c | d |  | e");
}

} // namespace
} // namespace korvane
