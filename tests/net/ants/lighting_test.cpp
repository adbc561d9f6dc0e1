// A real run with an Ant that knows nothing but the bytes that reach it.
#include "../../lighting/levels.h"
#include "../../scene/scene_test.h"
#include "core/flip.h"
#include "core/triangle.h"
#include "lighting/lighting_run.h"
#include "test_ant.h"

namespace korvane {
namespace {

constexpr uint32_t rawEnvelope = 0xFFFFFFFF, noLightRecord = 0xFFFFFFFF;
constexpr size_t vertexRecordSize = 28, faceRecordSize = 22;

Vec3 readPoint(BlockStreamReader& in) {
    return {readBlockStreamF32(in), readBlockStreamF32(in), readBlockStreamF32(in)};
}

struct Piece {
    std::vector<Vec3> corners;
    uint16_t tag = 0;

    Piece inFrontOf(Vec3 normal, float distance) const {
        Piece front{{}, tag};
        for (size_t i = 0; i < corners.size(); ++i) {
            const Vec3 a = corners[i], b = corners[(i + 1) % corners.size()];
            const float from = dotVec3(normal, a) + distance, to = dotVec3(normal, b) + distance;
            if (from > 0) front.corners.push_back(a);
            if ((from > 0) != (to > 0)) front.corners.push_back(a + (b - a) * (from / (from - to)));
        }
        return front;
    }
};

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

    // Each tree is a chain of planes, with the shadow in front of them all.
    std::vector<Piece> cut(Piece whole, uint16_t bit) const {
        std::vector<Piece> lit{std::move(whole)}, all;
        for (const auto& tree : trees_)
            for (const Piece& piece : std::exchange(lit, {})) {
                std::vector<Piece> slices;
                Piece rest = piece;
                for (const Node* node = &tree.at(0); node->kind == split;
                     node = &tree.at(node->front)) {
                    slices.push_back(rest.inFrontOf(-node->normal, -node->distance));
                    rest = rest.inFrontOf(node->normal, node->distance);
                }
                if (rest.corners.empty()) slices = {piece};
                std::erase_if(slices, [](const Piece& slice) { return slice.corners.empty(); });
                lit.insert(lit.end(), slices.begin(), slices.end());
                all.push_back(std::move(rest));
            }
        for (Piece& piece : lit)
            all.push_back({std::move(piece.corners), uint16_t(piece.tag | bit)});
        return all;
    }

private:
    static constexpr uint8_t split = 0xFF;
    struct Node {
        uint8_t kind;
        uint16_t front = 0, back = 0;
        Vec3 normal{};
        float distance = 0;
    };
    std::vector<std::vector<Node>> trees_;
};

enum class Lie { none, noShadows, aHole };

struct TravelledVertex {
    Vec3 place;
    std::array<float, 4> uvs{}; // of the texture, then of the lightmap
};

// Right for objects that are not turned and face the light, as floors do.
Bytes cutAlongShadows(const std::string& name, const TestAnt::Tasks& tasks, Lie lie) {
    BlockStreamReader in{tasks.at(name), 2 * sizeof(uint32_t)};
    const uint32_t index = readBlockStreamU32(in);
    std::map<uint16_t, TravelledShadows> shadowsByBit;
    for (const uint16_t bit : {1, 2, 4}) {
        if (readBlockStreamU32(in) == noLightRecord) continue;
        shadowsByBit.emplace(bit, tasks.at(lightTaskName(int32_t(readBlockStreamU32(in)))));
        readPoint(in);
    }
    std::vector<TravelledVertex> vertices(readBlockStreamU32(in));
    const uint32_t faceCount = readBlockStreamU32(in);
    const ByteView place = readBlockStreamBytes(in, 2 * sizeof(Vec3));
    BlockStreamReader placeIn{place};
    const Vec3 position = readPoint(placeIn);
    readBlockStreamBytes(in, 2 * sizeof(uint32_t));
    for (TravelledVertex& vertex : vertices) {
        BlockStreamReader record{readBlockStreamBytes(in, vertexRecordSize)};
        vertex.place = readPoint(record) + position;
        for (float& value : vertex.uvs) value = readBlockStreamF32(record);
    }

    BlockStream newVertices, newFaces;
    uint16_t corners = 0;
    for (uint32_t face = 0; face < faceCount; ++face) {
        BlockStreamReader record{readBlockStreamBytes(in, faceRecordSize)};
        std::array<TravelledVertex, 3> whole;
        for (TravelledVertex& corner : whole) corner = vertices.at(readBlockStreamU16(record));
        const TriangleCorners triangle{whole[0].place, whole[1].place, whole[2].place};
        std::vector<Piece> pieces{{{triangle.begin(), triangle.end()}}};
        const ByteView look = readBlockStreamBytes(record, record.left() - sizeof(Piece::tag));
        if (lie == Lie::aHole && face == 0) continue;
        for (const auto& [bit, shadows] : shadowsByBit)
            for (const Piece& piece : std::exchange(pieces, {}))
                for (Piece& part : shadows.cut(piece, bit)) {
                    if (lie == Lie::noShadows) part.tag |= bit;
                    pieces.push_back(std::move(part));
                }
        for (const auto& [p, tag] : pieces)
            for (size_t k = 2; k < p.size(); ++k) {
                for (const Vec3 corner : {p[0], p[k - 1], p[k]}) {
                    const auto [x, y, z] = corner - position;
                    for (const float value : {x, y, z}) writeBlockStreamF32(newVertices, value);
                    const auto weights = weightsInTriangle(triangle, corner);
                    for (int i = 0; i < 4; ++i)
                        writeBlockStreamF32(newVertices, whole[0].uvs[i] * weights[0] +
                                                             whole[1].uvs[i] * weights[1] +
                                                             whole[2].uvs[i] * weights[2]);
                    writeBlockStreamU16(newFaces, corners++);
                }
                writeBlockStreamBytes(newFaces, look);
                writeBlockStreamU16(newFaces, tag);
            }
    }

    BlockStream result, envelope;
    for (const uint32_t word : {index, uint32_t(corners), corners / 3u})
        writeBlockStreamU32(result, word);
    for (const ByteView bytes : {place, ByteView(newVertices.bytes), ByteView(newFaces.bytes)})
        writeBlockStreamBytes(result, bytes);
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

struct AntLighting : SceneTest, testing::WithParamInterface<Lie> {};
INSTANTIATE_TEST_SUITE_P(, AntLighting, testing::Values(Lie::none, Lie::noShadows, Lie::aHole));

TEST_P(AntLighting, TheShadowsAreThoseThatThisMachineFinds) {
    constexpr int tileCount = 8;
    Object tile = *buildGridMesh(10, 10, 4);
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
    const TestAnt ant(*link, 16, [](const std::string& name, const TestAnt::Tasks& tasks) {
        return cutAlongShadows(name, tasks, GetParam());
    });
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
    if (GetParam() == Lie::none)
        EXPECT_GE(taken, tileCount / 2);
    else
        EXPECT_EQ(taken, 0);
    for (int i = 0; i < tileCount; ++i) {
        EXPECT_GT(local[i], 3);
        EXPECT_LT(local[i], 15);
        EXPECT_NEAR(shadowedArea(*theScene.worldObjects[i]), local[i], 1e-3f * local[i]) << i;
    }
}

} // namespace
} // namespace korvane
