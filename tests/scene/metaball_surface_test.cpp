#include "scene/metaball_surface.h"

#include "scene_test.h"

namespace korvane {

TEST_F(SceneTest, AProgramGetsMetaballsAsABuffer) {
    DrawnMetaballSet set;
    set.balls = {{{5, 0, 0}, 4}};
    for (const bool normals : {true, false}) {
        set.containerNormals = normals;
        ASSERT_TRUE(polygonizeMetaballs(theRenderDevice, set).ok());
        EXPECT_EQ(set.container.vertexCount, int(set.output.vertexCount()));
        EXPECT_EQ(set.container.indexCount, 3 * int(set.output.faceCount()));
        EXPECT_EQ(set.container.layout.normal > 0, normals);
        EXPECT_GT(set.container.layout.uv[0], 0);
    }
    const int before = set.container.vertexCount;
    set.makeContainer = false;
    set.balls[0].strength = 20;
    ASSERT_TRUE(polygonizeMetaballs(theRenderDevice, set).ok());
    EXPECT_EQ(set.container.vertexCount, before);
}

} // namespace korvane
