// The lightmaps of a lit scene, in the order of the atlas. Where each lies is not stored: a reader
// that asks for the same sizes in the same order gets the same places.
#include <algorithm>

#include "formats/compression/packed_buffer.h"
#include "formats/images/jpeg2000.h"
#include "platform/parallel.h"
#include "scene/file/sections.h"
#include "scene/lifecycle.h"

namespace korvane {
namespace {

constexpr uint32_t wholeLightmap = 4; // quarters
constexpr size_t maxLightmapPages = 2048;
constexpr size_t rgb = 3, rgba = 4; // bytes of a texel

Bytes rgbOfEntry(const LightmapAtlas& atlas, int entry) {
    Bytes texels = lightmapEntryPixelsRGBA(atlas, entry);
    const size_t count = texels.size() / rgba;
    for (size_t i = 0; i < count * rgb; ++i) texels[i] = texels[i / rgb * rgba + i % rgb];
    texels.resize(count * rgb);
    return texels;
}

size_t texelSize(const SceneFileHeader& header) {
    const bool packedRgb = header.lightmapEncoding == packedLightmaps && header.lightmapsAsJpeg2000;
    return packedRgb || header.lightmapEncoding == rawRgbLightmaps ? rgb : rgba;
}

PackFilter filterOf(const SceneFileHeader& header) {
    if (header.packMode == unpacked) return PackFilter::none;
    if (header.packMode == packedByBytes) return PackFilter::delta1;
    return texelSize(header) == rgb ? PackFilter::delta3 : PackFilter::delta4;
}

Result<Bytes> readTexels(BlockStreamReader& in, const SceneFileHeader& header, uint32_t side) {
    const auto size = static_cast<uint32_t>(side * side * texelSize(header));
    const uint32_t encoding = header.lightmapEncoding;
    if (encoding == rawWholeRgba || encoding == rawRgbLightmaps) {
        const ByteView texels = readBlockStreamBytes(in, size);
        if (in.failed) return refused("a lightmap is cut off");
        return Bytes(texels.begin(), texels.end());
    }
    if (encoding == jpeg2000Lightmaps && header.lightmapsAsJpeg2000) {
        Result<PixelImage> image = readJpeg2000Chunk(in);
        if (!image) return image.refusal();
        if (image->grey || image->pixels.size() < size)
            return refused("a lightmap has too few texels");
        return std::move(image->pixels);
    }
    return unpackBuffer(readBlockStreamBytes(in, readBlockStreamU32(in)), size, filterOf(header));
}

} // namespace

Result<void> writeLightmaps(SceneWriting& writing) {
    const LightmapAtlas& atlas = writing.scene.renderDevice->lightmapAtlas;
    if (atlas.lightmapTable.size() > maxLightmapPages)
        return refused("A file holds " + std::to_string(maxLightmapPages) +
                       " pages of lightmaps, and these are " +
                       std::to_string(atlas.lightmapTable.size()) +
                       ". Tick \"Don't save lightmaps\", or light the scene again with a smaller "
                       "lightmap size.");
    const bool packed = writing.header.lightmapEncoding == packedLightmaps;
    std::vector<Bytes> lightmaps(atlas.lightmapEntries.size());
    writing.work.forEach(lightmaps.size(), [&](size_t i) {
        lightmaps[i] = rgbOfEntry(atlas, static_cast<int>(i));
        if (packed) lightmaps[i] = packBufferDelta3(lightmaps[i]);
    });

    BlockStream& out = writing.out;
    writeBlockStreamU32(out, atlas.lightmapSize);
    writeBlockStreamU32(out, static_cast<uint32_t>(lightmaps.size()));
    for (size_t i = 0; i < lightmaps.size(); ++i) {
        writeBlockStreamU32(out, atlas.lightmapEntries[i].size);
        if (packed) writeBlockStreamU32(out, static_cast<uint32_t>(lightmaps[i].size()));
        writeBlockStreamBytes(out, lightmaps[i]);
    }
    return {};
}

Result<void> readLightmaps(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    const SceneFileHeader& header = reading.header;
    const auto lightmapSize = static_cast<int>(readBlockStreamU32(in));
    const uint32_t count = readBlockStreamU32(in);
    if (count == 0) return {};

    LightmapAtlas& atlas = reading.file.lightmapAtlas;
    const AmbientColours colours{.ambient = reading.file.settings.ambientColor};
    if (const auto reset = resetSceneAtlas(atlas, lightmapSize, colours); !reset) return reset;

    const bool sized = header.lightmapEncoding >= packedLightmaps;
    const bool lacksBaseEntries =
        header.worldPartsVersion == oldLightmapNumbering &&
        (header.lightmapEncoding == packedLightmaps || header.lightmapEncoding == rawRgbLightmaps);
    const auto setTexels =
        texelSize(header) == rgb ? setLightmapEntryPixelsRGB : setLightmapEntryPixelsRGBA;
    for (uint32_t i = 0; i < count; ++i) {
        reading.work.tell(float(i) / float(count));
        const auto quarters = static_cast<int>(sized ? readBlockStreamU32(in) : wholeLightmap);
        if (i == 0 && quarters != wholeLightmap)
            return refused("the first lightmap is not a whole one");
        const Result<int> entry = i == 0 ? 0 : allocateLightmapCell(atlas, quarters);
        if (!entry) return entry.refusal();
        if (atlas.lightmapTable.size() > maxLightmapPages)
            return refused("the lightmaps are too many");
        const Result<Bytes> texels = readTexels(in, header, atlas.lightmapEntries[*entry].side);
        if (!texels) return texels.refusal();
        setTexels(atlas, *entry, *texels);
        if (lacksBaseEntries && i + 1 == oldBaseEntries)
            for (uint32_t k = 0; k < missingBaseEntries; ++k)
                setTexels(atlas, *allocateLightmapCell(atlas, quarters), *texels);
    }
    return {};
}

Result<void> writeRestEntries(SceneWriting& writing) {
    BlockStream block;
    for (const auto& [cell, entry] : writing.scene.renderDevice->lightmapAtlas.restEntries) {
        writeBlockStreamU32(block, cell);
        writeBlockStreamU32(block, entry);
    }
    writing.writePacked(block.bytes, 0);
    return {};
}

Result<void> readRestEntries(SceneReading& reading) {
    return reading.inPackedBlock([&](BlockStreamReader& in) -> Result<void> {
        LightmapAtlas& atlas = reading.file.lightmapAtlas;
        const auto& entries = atlas.lightmapEntries;
        while (in.left() > 0) {
            const uint32_t cell = readBlockStreamU32(in), entry = readBlockStreamU32(in);
            if (std::max(cell, entry) >= entries.size() ||
                entries[cell].side != entries[entry].side)
                return refused("one has no lightmap of its size");
            atlas.restEntries[cell] = entry;
        }
        return {};
    });
}

} // namespace korvane
