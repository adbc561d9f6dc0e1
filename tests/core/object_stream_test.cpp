#include "core/object_stream.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <random>

using namespace korvane;

namespace {

// Everything that the stream carries, at random.
Object randomObject(uint32_t seed) {
    std::mt19937 bits(seed);
    const auto below = [&](uint32_t limit) { return bits() % limit; };
    const auto real = [&] { return std::uniform_real_distribution<float>(-100, 100)(bits); };
    const auto point = [&] { return Vec3{real(), real(), real()}; };

    Object object;
    object.name = "object " + std::to_string(seed);
    object.position = point();
    object.rotation = point();
    object.envMapping = below(2);
    object.planeCount = below(7);
    for (Vec4& plane : object.planes) plane = {real(), real(), real(), real()};
    object.attribute = below(6);
    object.reflectionFlag = below(2);
    object.vertices.resize(3 + below(300));
    for (Vertex& vertex : object.vertices) {
        vertex.localPosition = point();
        vertex.uv = {real(), real()};
        vertex.lightmapUv = {real(), real()};
        vertex.mark = below(65536);
        vertex.selectMark = below(2);
    }
    object.faces.resize(below(600));
    for (Face& face : object.faces) {
        for (uint32_t& index : face.indices) index = below(object.vertexCount());
        face.tag = below(65536);
        face.group = below(65536);
        face.texture = static_cast<int16_t>(below(65536));
        face.texture2 = static_cast<int16_t>(below(65536));
        face.lightmap = bits();
        face.lightmapCell = bits();
        face.selectMark = below(3);
        face.edgeMark = below(256);
    }
    object.morphFrames.resize(below(4));
    for (MorphFrame& frame : object.morphFrames) {
        frame.name = std::string(below(5), 'f');
        for (uint32_t i = 0; i < object.vertexCount(); ++i)
            frame.vertices.push_back({point(), point()});
    }
    if (object.morphFrames.empty() && below(2)) object.text = "INIT:NO SHADOW\r\nLINK:1";
    if (below(2)) object.deformVectorsA.resize(object.vertexCount());
    return object;
}

Bytes streamOf(const Object& object) {
    BlockStream stream;
    EXPECT_TRUE(writeObjectStream(object, stream));
    return stream.bytes;
}

Result<Object> read(const Bytes& bytes) {
    BlockStreamReader reader{bytes};
    return readObjectStream(reader);
}

void setWord(Bytes& bytes, size_t offset, uint32_t value) {
    for (int i = 0; i < 4; ++i) bytes.at(offset + i) = static_cast<uint8_t>(value >> (8 * i));
}

} // namespace

TEST(ObjectStream, RoundTrips) {
    for (uint32_t seed = 0; seed < 60; ++seed) {
        const Object source = randomObject(seed);
        const Bytes bytes = streamOf(source);
        const auto copy = read(bytes);
        ASSERT_TRUE(copy) << copy.reason();
        EXPECT_EQ(copy->name, source.name);
        EXPECT_EQ(copy->text, source.text);
        EXPECT_EQ(copy->deformVectorsA.size(), source.deformVectorsA.size());
        for (uint32_t i = 0; i < source.frameCount(); ++i)
            EXPECT_EQ(copy->morphFrames[i].name, source.morphFrames[i].name) << seed;
        // The rest is told by writing the copy again, which gives the same bytes.
        EXPECT_EQ(streamOf(*copy), bytes) << seed;
    }
}

TEST(ObjectStream, HasAFixedLayout) {
    Object object;
    EXPECT_EQ(streamOf(object).size(), 360u);
    object.vertices.resize(3);
    object.faces.push_back({{0, 1, 2}});
    EXPECT_EQ(streamOf(object).size(), 360u + 3 * 32 + 26);
    object.morphFrames = {{"a", std::vector<MorphVertex>(3)}, {"bc", {3, MorphVertex{}}}};
    const Bytes bytes = streamOf(object);
    EXPECT_EQ(std::string(bytes.begin() + 356, bytes.begin() + 364),
              std::string("\4\0\0\0a\0bc", 8));
    EXPECT_EQ(bytes.size(), 364u + 3 * 32 + 26 + 2 * 3 * 24);

    object.vertices.resize(65537);
    BlockStream stream;
    EXPECT_FALSE(writeObjectStream(object, stream));
    EXPECT_EQ(stream.size(), 0u);
}

TEST(ObjectStream, ForgetsCellAndLightsOfTheOtherScene) {
    Object source = randomObject(1);
    source.cellIndex = 700;
    source.lightIndices.fill(900);
    const auto copy = read(streamOf(source));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->cellIndex, Object().cellIndex);
    EXPECT_EQ(copy->lightIndices, Object().lightIndices);
}

TEST(ObjectStream, RefusesDamage) {
    Object object;
    object.vertices.resize(3);
    object.faces.push_back({{0, 1, 2}});
    object.morphFrames = {{"a", std::vector<MorphVertex>(3)}};
    const Bytes good = streamOf(object);
    ASSERT_TRUE(read(good));
    const size_t vertices = 360 + 1, faces = vertices + 3 * 32;
    for (const auto& [what, damage] :
         std::vector<std::pair<std::string, std::function<void(Bytes&)>>>{
             {"another version", [](Bytes& b) { setWord(b, 0, 1000); }},
             {"more vertices than bytes", [](Bytes& b) { setWord(b, 4, 0xFFFFFFFF); }},
             {"more faces than bytes", [](Bytes& b) { setWord(b, 8, 0xFFFFFFFF); }},
             {"more frames than there can be", [](Bytes& b) { setWord(b, 12, 513); }},
             {"seven planes", [](Bytes& b) { setWord(b, 180, 7); }},
             {"a text past the end", [](Bytes& b) { setWord(b, 356, 0x7FFFFFFF); }},
             {"a vertex that is no number", [=](Bytes& b) { setWord(b, vertices, 0x7FC00000); }},
             {"a face past the last vertex", [=](Bytes& b) { b.at(faces + 2) = 3; }}}) {
        Bytes bytes = good;
        damage(bytes);
        const auto result = read(bytes);
        EXPECT_FALSE(result) << what;
        EXPECT_NE(result.reason(), "") << what;
    }
    for (size_t size = 0; size < good.size(); ++size)
        EXPECT_FALSE(read({good.begin(), good.begin() + size})) << "cut to " << size << " bytes";
}

TEST(ObjectStream, EndsNamesThatFillTheirField) {
    Bytes bytes = streamOf(Object());
    std::fill_n(bytes.begin() + 52, 128, 'x');
    const auto object = read(bytes);
    ASSERT_TRUE(object);
    EXPECT_EQ(object->name, std::string(127, 'x'));
}

TEST(ObjectStream, ComesPackedFromPlugIns) {
    const Object source = randomObject(4);
    BlockStream content, block;
    writeBlockStreamU32(content, 0);
    writeBlockStreamU32(content, 0);
    ASSERT_TRUE(writeObjectStream(source, content));
    writePackedBlockFast(block, content.bytes);
    block.bytes.resize(block.bytes.size() + 1000); // the rest of the plug-in's buffer

    BlockStreamReader reader{block.bytes};
    const auto object = readPackedObject(reader);
    ASSERT_TRUE(object) << object.reason();
    EXPECT_EQ(streamOf(*object), streamOf(source));

    BlockStreamReader untouched{ByteView(block.bytes).last(1000)};
    EXPECT_FALSE(readPackedObject(untouched)) << "a buffer that the plug-in left as it was";
}
