#include <gtest/gtest.h>

#include "formats/models/3ds_keyframer.h"
#include "formats/models/model_formats.h"
#include "sample_models.h"

namespace korvane::sample_models {
namespace {

// The box of the sample hangs on a point that moves to x = 10, and turns and grows itself.
Bytes movingBox() {
    const auto track = [](u16 id, const auto&... keys) {
        return chunk(id, Zeros{10}, int(sizeof...(keys)), keys...);
    };
    const auto key = [](int frame, auto... values) { return fields(frame, u16(0), values...); };
    const Bytes carrier = chunk(0xB002, chunk(0xB030, u16(7)), // a camera may come before it
                                chunk(0xB010, "$$$DUMMY"s, Zeros{4}, u16(0xFFFF)),
                                track(0xB020, key(0, 0.f, 0.f, 0.f), key(10, 10.f, 0.f, 0.f)));
    const Bytes box =
        chunk(0xB002, chunk(0xB010, "Box"s, Zeros{4}, u16(7)), chunk(0xB013, .5f, .5f, .5f),
              track(0xB020, fields(0, u16(3), 7.f, 7.f, 1.f, 0.f, 0.f)), // with two spline values
              track(0xB021, key(0, 0.f, 0.f, 0.f, 1.f), key(10, 1.5707963f, 0.f, 0.f, 1.f)),
              track(0xB022, key(0, 2.f, 2.f, 2.f)));
    const Bytes still = file3ds();
    return chunk(0x4D4D, Bytes(still.begin() + 6, still.end()),
                 chunk(0xB000, chunk(0xB008, 0, 10), carrier, box));
}

TEST(Keyframer3ds, PosesTheObjectsAtAFrame) {
    const Bytes file = movingBox();
    const auto tables = read3dsTables(file);
    ASSERT_TRUE(tables) << tables.reason();
    // The first vertex is (10, 20, 30) in the file: (2, 7, 12) from the pivot, in its own system.
    const std::pair<float, Vec3> cases[]{
        {-1, {10, 20, 30}}, {0, {5, 14, 24}}, {10, {25, -4, 24}}, {99, {25, -4, 24}}};
    for (const auto& [frame, expected] : cases) {
        auto model = read3dsFile(file);
        ASSERT_TRUE(model) << model.reason();
        pose3dsObjects(*model, *tables, frame);
        const Vec3 place = modelToZUp(model->groups[0].mesh.positions[0]) * 10;
        EXPECT_LT(lengthVec3(place - expected), 1e-4f) << frame;
    }
}

TEST(Keyframer3ds, TellsTheTablesOfAFile) {
    const auto tables = read3dsTables(movingBox());
    ASSERT_TRUE(tables) << tables.reason();
    EXPECT_EQ(count3dsObjects(movingBox()), 1);
    EXPECT_EQ(count3dsObjects(fileMd2()), 0);
    EXPECT_EQ(tables->objects.at(0).name, "Box");
    EXPECT_EQ(tables->objects[0].axisLengths, (Vec3{2, 2, 2}));
    EXPECT_EQ(tables->nodes.at(0).father, -1);
    EXPECT_EQ(tables->nodes.at(1).father, 0);
    EXPECT_EQ(tables->materials.at(1).fileName, "oak.jpg");
    EXPECT_EQ(tables->lastFrame, 10);
    EXPECT_FALSE(read3dsTables(Bytes{0x4D, 0x4D, 9}));
}

} // namespace
} // namespace korvane::sample_models
