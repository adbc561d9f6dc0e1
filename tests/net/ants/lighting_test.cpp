// A real run with an Ant that knows nothing but the bytes that reach it.
#include "../../lighting/levels.h"
#include "../../scene/scene_test.h"
#include "core/flip.h"
#include "lighting/lighting_run.h"
#include "test_ant.h"

namespace korvane {
namespace {

constexpr uint32_t rawEnvelope = 0xFFFFFFFF, noLightRecord = 0xFFFFFFFF;

Vec3 readPoint(BlockStreamReader& in) {
    return {readBlockStreamF32(in), readBlockStreamF32(in), readBlockStreamF32(in)};
}

class TravelledShadows {
public:
    explicit TravelledShadows(const Bytes& task) {
        BlockStreamReader packed{task};
        const Bytes record = *unpackObjectBlock(packed);
        BlockStreamReader in{record, sizeof(uint32_t)}; // behind the light's number
        trees_.resize(readBlockStreamU16(in));
        for (auto& tree : trees_)
            for (int count = readBlockStreamU16(in); count > 0; --count) {
                Node& node = tree.emplace_back(Node{readBlockStreamU8(in)});
                readBlockStreamU8(in);
                node.front = readBlockStreamU16(in), node.back = readBlockStreamU16(in);
                if (node.kind == split)
                    node.normal = readPoint(in), node.distance = readBlockStreamF32(in);
            }
        EXPECT_TRUE(!in.failed && in.left() == 0);
    }

    bool isLit(Vec3 p) const {
        return std::ranges::all_of(trees_, [p](const std::vector<Node>& tree) {
            const Node* node = &tree.at(0);
            while (node->kind == split)
                node = &tree.at(dotVec3(node->normal, p) + node->distance > 0 ? node->front
                                                                              : node->back);
            return node->kind == litLeaf;
        });
    }

private:
    static constexpr uint8_t litLeaf = 1, split = 0xFF;
    struct Node {
        uint8_t kind;
        uint16_t front = 0, back = 0;
        Vec3 normal{};
        float distance = 0;
    };
    std::vector<std::vector<Node>> trees_;
};

// It cuts nothing: a face is lit when a point just above its middle is.
std::optional<Bytes> lightWholeFaces(const std::string& name, const TestAnt::Tasks& tasks) {
    BlockStreamReader in{tasks.at(name), 2 * sizeof(uint32_t)};
    BlockStream result, envelope;
    writeBlockStreamU32(result, readBlockStreamU32(in));
    std::map<int, TravelledShadows> shadowsByBit;
    for (const int bit : {1, 2, 4}) {
        if (readBlockStreamU32(in) == noLightRecord) continue;
        shadowsByBit.emplace(bit, tasks.at(lightTaskName(int32_t(readBlockStreamU32(in)))));
        readPoint(in);
    }
    const size_t copiedFrom = in.position;
    std::vector<Vec3> vertices(readBlockStreamU32(in));
    const uint32_t faceCount = readBlockStreamU32(in);
    const Vec3 position = readPoint(in);
    readPoint(in);
    writeBlockStreamBytes(result, in.data.subspan(copiedFrom, in.position - copiedFrom));
    readBlockStreamBytes(in, 2 * sizeof(uint32_t));

    for (Vec3& vertex : vertices) {
        BlockStreamReader record{readBlockStreamBytes(in, 28)};
        vertex = readPoint(record) + position;
        writeBlockStreamBytes(result, record.data);
    }
    for (uint32_t face = 0; face < faceCount; ++face) {
        BlockStreamReader record{readBlockStreamBytes(in, 22)};
        Vec3 middle{0, -0.01f, 0};
        for (int k = 0; k < 3; ++k) middle += vertices.at(readBlockStreamU16(record)) / 3;
        uint16_t tag = 0;
        for (const auto& [bit, shadows] : shadowsByBit) tag |= shadows.isLit(middle) ? bit : 0;
        writeBlockStreamBytes(result, record.data.first(20));
        writeBlockStreamU16(result, tag);
    }
    writeBlockStreamU32(envelope, rawEnvelope);
    writeBlockStreamU32(envelope, result.size());
    writeBlockStreamBytes(envelope, result.bytes);
    return envelope.bytes;
}

float shadowedArea(const SceneObject& object) {
    float area = 0;
    for (const Face& face : object.part->faces) {
        const auto [a, b, c] = seenCorners(*object.part, face);
        if (face.lightmap == 0) area += float(lengthPoint3(crossPoint3(b - a, c - a))) / 2;
    }
    return area;
}

using AntLighting = SceneTest;

TEST_F(AntLighting, AnAntFindsTheShadowsThatThisMachineFinds) {
    constexpr int tileCount = 8;
    Object tile = *buildGridMesh(10, 10, 40);
    if (dotVec3(tile.faces[0].normal, {0, 1, 0}) < 0) tile = duplicateObjectFlipped(tile);
    for (int i = 0; i < tileCount; ++i)
        addWorldObject(theScene, exteriorAt(duplicateObject(tile), {30.0f * float(i), 0, 0}));
    for (int i = 0; i < tileCount; ++i)
        addBox(theScene, kindExterior, {30.0f * float(i), -1.5f, 0}, {1 + 0.2f * float(i), 1, 2});
    ASSERT_TRUE(lightScene(theScene));
    std::vector<float> local;
    for (int i = 0; i < tileCount; ++i) local.push_back(shadowedArea(*theScene.worldObjects[i]));

    const ThreadLimit limit(1);
    const auto link = startTestLink();
    const TestAnt ant(*link, 16, lightWholeFaces);
    int taken = 0;
    ASSERT_TRUE(lightScene(
        theScene, {.sharing = [&](SplitTasks tasks) {
            tasks.runHere = [&, runHere = tasks.runHere](int object) {
                EXPECT_TRUE(becomesTrue([&] { return link->distributionText() == "1 / [1;0]"; }));
                runHere(object);
            };
            tasks.applyAntTaskResult = [&, apply = tasks.applyAntTaskResult](int object,
                                                                             ByteView bytes) {
                const bool isTaken = apply(object, bytes);
                taken += isTaken && object < tileCount;
                return isTaken;
            };
            link->share(tasks);
        }}));
    EXPECT_GE(taken, tileCount / 2);
    for (int i = 0; i < tileCount; ++i) {
        EXPECT_GT(local[i], 3);
        EXPECT_LT(local[i], 15);
        EXPECT_NEAR(shadowedArea(*theScene.worldObjects[i]), local[i], 0.1f * local[i]) << i;
    }
}

} // namespace
} // namespace korvane
