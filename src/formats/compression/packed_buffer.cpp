#include "formats/compression/packed_buffer.h"

#include <algorithm>
#include <string_view>

#include "formats/compression/block_stream.h"
#include "formats/compression/deflate.h"

namespace korvane {
namespace {

Bytes packDifferences(ByteView data, size_t distance) {
    Bytes filtered(data.begin(), data.end());
    for (size_t i = distance; i < data.size(); ++i)
        filtered[i] = static_cast<uint8_t>(data[i] - data[i - distance]);
    return deflateCompress(filtered);
}

void addUpDifferences(Bytes& data, size_t distance) {
    for (size_t i = distance; i < data.size(); ++i)
        data[i] = static_cast<uint8_t>(data[i] + data[i - distance]);
}

// All low bytes stand before all high bytes.
Bytes joinPlanes(const Bytes& planes) {
    Bytes joined(planes.size());
    const size_t half = planes.size() / 2;
    for (size_t i = 0; i < half; ++i) {
        joined[2 * i] = planes[i];
        joined[2 * i + 1] = planes[half + i];
    }
    return joined;
}

} // namespace

Bytes packBufferDelta1(ByteView data) { return packDifferences(data, 1); }
Bytes packBufferDelta3(ByteView data) { return packDifferences(data, 3); }
Bytes packBufferDelta4(ByteView data) { return packDifferences(data, 4); }

Result<Bytes> unpackBuffer(ByteView packed, uint32_t unpackedSize, PackFilter mode) {
    Result<Bytes> data = inflateWhole(packed, unpackedSize);
    if (!data) return data;
    switch (mode) {
    case PackFilter::none: return data;
    case PackFilter::bytePlanes:
        if (unpackedSize % 2) return refused("packed 16-bit values of an odd size");
        *data = joinPlanes(*data);
        addUpDifferences(*data, 2);
        return data;
    case PackFilter::delta1: addUpDifferences(*data, 1); return data;
    case PackFilter::delta4: addUpDifferences(*data, 4); return data;
    case PackFilter::delta3: addUpDifferences(*data, 3); return data;
    }
    return refused("packed with an unknown filter");
}

Result<Bytes> unpackTextFile(Bytes file) {
    const std::string_view magic(reinterpret_cast<const char*>(file.data()),
                                 std::min<size_t>(file.size(), 4));
    const bool plainPacked = magic == std::string_view("zzz\0", 4);
    Result<Bytes> text = std::move(file);
    if (plainPacked || magic == std::string_view("zzw\0", 4)) {
        BlockStreamReader reader{*text, 4};
        const uint32_t unpackedSize = readBlockStreamU32(reader);
        const uint32_t packedSize = readBlockStreamU32(reader);
        const ByteView packed = readBlockStreamBytes(reader, packedSize);
        if (reader.failed) return refused("the packed text is cut off");
        text = unpackBuffer(packed, unpackedSize,
                            plainPacked ? PackFilter::none : PackFilter::bytePlanes);
    }
    if (text) text->push_back('\n');
    return text;
}

} // namespace korvane
