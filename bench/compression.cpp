// Our DEFLATE beside zlib, on the kinds of data that scenes, pages and textures hold.
#include "formats/compression/deflate.h"

#include <array>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <string>
#include <utility>

#include "../tests/formats/compression/zlib_streams.h"
#include "compare.h"

namespace korvane::bench {
namespace {

constexpr size_t dataSize = 6'000'000;

struct Noise {
    uint32_t state = 1;
    uint32_t operator()() { return (state = state * 1664525 + 1013904223) >> 8; }
};

// A hilly ground as vertices: position, normal, texture coordinates.
Bytes meshFloats() {
    Bytes data(dataSize);
    constexpr int columns = 433;
    for (size_t i = 0; i < dataSize / 32; ++i) {
        const float x = static_cast<float>(i % columns) * 0.5f;
        const float y = static_cast<float>(i / columns) * 0.5f;
        const float slopeX = 0.4f * std::cos(x * 0.1f), slopeY = -0.3f * std::sin(y * 0.15f);
        const float scale = 1 / std::sqrt(slopeX * slopeX + slopeY * slopeY + 1);
        const float vertex[8] = {x,
                                 y,
                                 4 * std::sin(x * 0.1f) + 2 * std::cos(y * 0.15f),
                                 -slopeX * scale,
                                 -slopeY * scale,
                                 scale,
                                 x / 64,
                                 y / 64};
        std::memcpy(&data[i * 32], vertex, sizeof vertex);
    }
    return data;
}

// Sentences of made-up words, the short ones often and the long ones rarely.
Bytes text() {
    Noise noise;
    std::array<std::string, 4000> words;
    const std::string_view consonants = "tnshrdlcmwfgypbvk", vowels = "eaoiu";
    for (size_t i = 0; i < words.size(); ++i)
        for (size_t length = 1 + noise() % 2 + (i > 40) + (i > 700); length--;) {
            words[i] += consonants[noise() % consonants.size() * (noise() % 4) / 3];
            words[i] += vowels[noise() % vowels.size() * (noise() % 4) / 3];
            if (noise() % 2) words[i] += consonants[noise() % consonants.size()];
        }
    Bytes data;
    while (data.size() < dataSize) {
        const double rank = std::pow(static_cast<double>(words.size()), noise() % 65536 / 65536.0);
        const std::string& word = words[static_cast<size_t>(rank) - 1];
        data.insert(data.end(), word.begin(), word.end());
        if (noise() % 12 == 0) data.push_back(noise() % 3 ? ',' : '.');
        data.push_back(noise() % 14 ? ' ' : '\n');
    }
    data.resize(dataSize);
    return data;
}

// Soft shades with the grain of a camera.
Bytes photoPixels() {
    Noise noise;
    Bytes data(dataSize);
    constexpr int width = 1600;
    for (size_t i = 0; i < dataSize; ++i) {
        const auto x = static_cast<float>(i / 3 % width), y = static_cast<float>(i / 3 / width);
        const float shade = 120 + 60 * std::sin(x * 0.011f + static_cast<float>(i % 3)) +
                            50 * std::sin(y * 0.017f) * std::cos(x * 0.003f);
        data[i] = static_cast<uint8_t>(shade + static_cast<float>(noise() % 4 + noise() % 4));
    }
    return data;
}

void compareInflate(const std::string& what, const Bytes& data, const Bytes& packed) {
    if (*inflateRawStream(packed, data.size()) != data) std::abort();
    compare(
        "inflate " + what, "zlib", [&] { keep(inflateRawStream(packed, data.size())); },
        [&] { keep(zlibInflate(packed, data.size())); });
}

// The rival is the quickest level that packs at least as small.
void compareDeflate(const std::string& what, const Bytes& data, Bytes (*coder)(ByteView)) {
    const size_t ours = coder(data).size();
    int level = 1;
    while (level < 9 && zlibDeflate(data, level).size() > ours) ++level;
    const size_t theirs = zlibDeflate(data, level).size();
    compare(
        "deflate " + what, "zlib -" + std::to_string(level), [&] { keep(coder(data)); },
        [&] { keep(zlibDeflate(data, level)); },
        std::to_string(ours / 1000) + " kB, zlib " + std::to_string(theirs / 1000) + " kB");
}

const Group compression("compression", [] {
    const std::pair<std::string, Bytes> inputs[] = {
        {"mesh floats", meshFloats()}, {"text", text()}, {"photo pixels", photoPixels()}};
    for (const auto& [what, data] : inputs) compareInflate(what, data, zlibDeflate(data, 6));
    for (const auto& [what, data] : inputs)
        compareInflate(what + ", packed by us", data, deflateCompress(data));
    for (const auto& [what, data] : inputs) compareDeflate(what, data, deflateCompress);
    for (const auto& [what, data] : inputs)
        compareDeflate(what + ", fast", data, deflateCompressFast);

    // Each undo step packs the objects that it changes.
    const ByteView mesh = inputs[0].second;
    constexpr size_t objects = 2000, objectSize = 3000;
    const auto packEach = [&](auto&& pack) {
        for (size_t i = 0; i < objects; ++i) keep(pack(mesh.subspan(i * objectSize, objectSize)));
    };
    compare(
        "deflate 2000 small objects, fast", "zlib -1", [&] { packEach(deflateCompressFast); },
        [&] { packEach([](ByteView data) { return zlibDeflate(data, 1); }); });
});

} // namespace
} // namespace korvane::bench
