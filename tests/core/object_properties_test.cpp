#include <gtest/gtest.h>

#include "core/object.h"

using namespace korvane;

TEST(ObjectProperties, LightAndShadow) {
    Object object;
    object.vertices.resize(3);
    object.vertices[0].localPosition = {0, -3, 0}; // the highest point
    object.vertices[1].localPosition = {3, 2, 0};
    object.vertices[2].localPosition = {0, 4, 6};
    const Vec3 top{0, -3.2f, 0}, centre{1, 1, 2}, bottom{0, 4.2f, 0}, white{1, 1, 1};

    struct Case {
        std::string text;
        uint32_t castsShadow;
        bool light;
        Vec3 position{}, colour{};
    };
    for (const Case& is :
         std::vector<Case>{{"INIT:LIGHT CENTER 1 0.5 0", 1, true, centre, {1, 0.5f, 0}},
                           {"INIT:LIGHT TOP BOTTOM 1 1 1", 1, true, bottom, white},
                           {"INIT : LIGHT TOP -1 2 3\r\n", 1, true, top, {1, 2, 3}},
                           {"INIT:LIGHT TOP .5  .25 1", 1, true, top, {0.5f, 0.25f, 1}},
                           {"INIT:LIGHT", 1, true, {}, white},
                           {"INIT:LIGHT TOP 0 0 1\nINIT:NO SHADOW\n", 0, true, top, {0, 0, 1}},
                           {"INIT:NO SHADOW", 0, false},
                           {"no property\nLINK:LIGHT 1 1 1\nNO SHADOW", 1, false},
                           {"", 1, false}}) { // all that the cases before did is gone
        object.text = is.text;
        parseObjectPropertyString(object);
        EXPECT_EQ(object.castsShadow, is.castsShadow) << is.text;
        EXPECT_EQ(object.lightAttenuation, is.light ? 0.5f : -1.0f) << is.text;
        if (!is.light) continue;
        EXPECT_EQ(object.lightColour, is.colour) << is.text;
        EXPECT_LT(lengthVec3(object.lightPosition - is.position), 1e-6) << is.text;
    }
}
