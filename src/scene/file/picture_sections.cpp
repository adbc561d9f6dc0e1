// The textures and bump maps of a scene file. Pictures are packed and unpacked on all cores.
#include <algorithm>
#include <new>

#include "formats/compression/packed_buffer.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/texture_script.h"
#include "platform/parallel.h"
#include "scene/bump_maps.h"
#include "scene/file/sections.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"

namespace korvane {
namespace {

constexpr uint32_t scriptRecord = 0xFFFFFFFE; // stands before the number of the slot
constexpr uint32_t texturesWithRoles = 2;     // a `texturesVersion`

// Rates of JPEG 2000, which ruins smaller pictures than this.
constexpr uint32_t everyBit = 0, usualRate = 25, highCompressionRate = 15;
constexpr uint32_t smallestLossySide = 32;

bool isSmall(uint32_t width, uint32_t height) {
    return std::min(width, height) < smallestLossySide;
}

// A file also has this form for the one texture that has no other; the rest then lose nothing.
uint32_t rateFor(const TextureSlot& slot, const SaveOptions& options) {
    if (isSmall(slot.width, slot.height)) return everyBit;
    if (options.highCompression) return highCompressionRate;
    return options.jpeg2000 ? usualRate : everyBit;
}

// What came as JPEG 2000 would lose more with every save. It is packed again only to get as small
// as the user wants it.
bool isSmallEnough(const TextureSlot& slot, const SaveOptions& options) {
    constexpr uint64_t beyondRate = 64; // the packer keeps to a rate but for some bytes
    const uint32_t rate = rateFor(slot, options);
    return rate == everyBit || slot.jpeg2000Bytes.size() <=
                                   uint64_t{slot.width} * slot.height * 3 * rate / 100 + beyondRate;
}

void writeCounted(BlockStream& out, ByteView bytes) {
    writeBlockStreamU32(out, static_cast<uint32_t>(bytes.size()));
    writeBlockStreamBytes(out, bytes);
}

ByteView readCounted(BlockStreamReader& in) {
    return readBlockStreamBytes(in, readBlockStreamU32(in));
}

// writeRecord(stream, slot number) gives a Result, and may write nothing.
template <class WriteRecord>
Result<void> writeSlots(SceneWriting& writing, const WriteRecord& writeRecord) {
    std::vector<BlockStream> records(sceneTextureCount);
    std::vector<Result<void>> results(sceneTextureCount);
    writing.work.forEach(sceneTextureCount, [&](size_t i) {
        results[i] = writeRecord(records[i], static_cast<int>(i));
    });
    for (int i = 0; i < sceneTextureCount; ++i) {
        if (!results[i])
            return refused("Texture " + std::to_string(i) + ": " + results[i].reason());
        writeBlockStreamBytes(writing.out, records[i].bytes);
    }
    writeBlockStreamU32(writing.out, endOfRecords);
    return {};
}

void writeNumberAndLook(BlockStream& out, int number, const TextureSlot& slot) {
    writeBlockStreamU32(out, number);
    writeBlockStreamU32(out, slot.role);
    writeBlockStreamU8(out, slot.opacity);
    writeBlockStreamU8(out, slot.overglowMode);
    writeBlockStreamU16(out, slot.overglowFactors);
}

void readLook(SceneReading& reading, TextureSlot& slot) {
    constexpr uint8_t opaque = 100;
    const uint32_t role =
        reading.header.texturesVersion == texturesWithRoles ? readBlockStreamU32(reading.in) : 0;
    slot.role = reading.repairedUnless(role <= emittanceRole, role, 0u);
    const uint8_t opacity = readBlockStreamU8(reading.in);
    slot.opacity = reading.repairedUnless(opacity <= opaque, opacity, opaque);
    slot.overglowMode = readBlockStreamU8(reading.in);
    slot.overglowFactors = readBlockStreamU16(reading.in);
}

// A want of memory is not damage: the scene is refused, and its file stays as it is.
void throwIfNoMemory(const Result<void>& result) {
    if (result.reason() == noMemoryForPicture) throw std::bad_alloc();
}

// In old files a script stands alone, and has lost the picture that it began with.
Result<void> makePixels(TextureSlot& slot) {
    if (slot.pngBytes.empty() && slot.jpeg2000Bytes.empty()) {
        const auto made = runTextureGenScript(slot.scriptText, {});
        if (!made) return made.refusal();
        storePicture(slot, made->image);
    }
    return decodePicture(slot);
}

void decodeTextures(SceneFile& file, FileWork& work) {
    std::array<bool, sceneTextureCount> failed{};
    work.forEach(sceneTextureCount, [&](size_t i) {
        TextureSlot& slot = file.textureSlots[i];
        failed[i] = slot.used && !makePixels(slot);
    });
    std::string numbers;
    for (int i = 0; i < sceneTextureCount; ++i) {
        if (!failed[i]) continue;
        // Alone it may have the memory that it wanted beside the others.
        const Result<void> made = makePixels(file.textureSlots[i]);
        if (made) continue;
        throwIfNoMemory(made);
        file.textureSlots[i] = whiteTextureSlot();
        numbers += (numbers.empty() ? "" : ", ") + std::to_string(i);
    }
    if (!numbers.empty())
        file.loaded.warnings.push_back(
            "These textures are damaged and have become white: " + numbers + ".");
}

// By repeating texels, to a size that JPEG 2000 is used for.
PixelImage stretched(const TextureSlot& bump) {
    PixelImage image;
    image.grey = true;
    image.width = std::max(bump.width, smallestLossySide);
    image.height = std::max(bump.height, smallestLossySide);
    for (size_t y = 0; y < image.height; ++y)
        for (size_t x = 0; x < image.width; ++x)
            image.pixels.push_back(bump.pixels[y * bump.height / image.height * bump.width +
                                               x * bump.width / image.width]);
    return image;
}

bool isAsRead(const TextureSlot& bump) {
    if (bump.jpeg2000Bytes.empty()) return false;
    const Result<PixelImage> image = decodeJpeg2000FromMemory(bump.jpeg2000Bytes);
    return image && image->width == bump.width && image->pixels == bump.pixels;
}

Result<void> writeBumpMap(BlockStream& out, const TextureSlot& bump, const SceneWriting& writing) {
    const auto writeSides = [&](uint32_t width, uint32_t height) {
        writeBlockStreamU32(out, width);
        writeBlockStreamU32(out, height);
    };
    if (!writing.header.texturesAsJpeg2000) {
        writeSides(bump.width, bump.height);
        writeCounted(out, packBufferDelta1(bump.pixels));
    } else if (isSmall(bump.width, bump.height) && isFlatBumpMap(bump)) {
        constexpr uint8_t noPicture[] = {1};
        writeSides(bump.width, bump.height);
        writeCounted(out, noPicture);
    } else if (isAsRead(bump) && isSmallEnough(bump, writing.options)) {
        writeSides(bump.width, bump.height);
        writeCounted(out, bump.jpeg2000Bytes);
    } else {
        const PixelImage image = stretched(bump);
        writeSides(image.width, image.height);
        return writeJpeg2000Chunk(out, image, rateFor(bump, writing.options));
    }
    return {};
}

Result<Bytes> decodeHeights(ByteView stored, const TextureSlot& bump,
                            const SceneFileHeader& header) {
    if (header.packMode == unpacked) return Bytes(stored.begin(), stored.end());
    if (!header.texturesAsJpeg2000)
        return unpackBuffer(stored, bump.width * bump.height, PackFilter::delta1);
    Result<PixelImage> image = decodeJpeg2000FromMemory(stored);
    if (!image) return image.refusal();
    if (!image->grey || image->width != bump.width || image->height != bump.height ||
        !image->hasPixels())
        return refused("a picture is not the bump map that it should be");
    return std::move(image->pixels);
}

} // namespace

Result<void> writeTextures(SceneWriting& writing) {
    return writeSlots(writing, [&](BlockStream& out, int number) -> Result<void> {
        const TextureSlot& slot = writing.scene.textureSlots[number];
        if (!slot.used) return {};
        // The script does not replace the picture: it began with one that is not in the file.
        if (!slot.scriptText.empty()) {
            writeBlockStreamU32(out, scriptRecord);
            writeNumberAndLook(out, number, slot);
            writeCounted(out, slot.scriptFile);
            writeBlockStreamString(out, slot.scriptText.c_str());
        }
        writeNumberAndLook(out, number, slot);
        if (writing.header.texturesAsJpeg2000 &&
            (!slot.pngBytes.empty() || !isSmallEnough(slot, writing.options)))
            return writeJpeg2000Chunk(out, imageOfSlot(slot), rateFor(slot, writing.options));
        writeCounted(out, slot.pngBytes.empty() ? slot.jpeg2000Bytes : slot.pngBytes);
        return {};
    });
}

Result<void> readTextures(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    for (uint32_t number; (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
        const bool isScript = number == scriptRecord;
        if (isScript) number = readBlockStreamU32(in);
        if (number >= sceneTextureCount) return refused("one has a number that no slot has");
        TextureSlot& slot = reading.file.textureSlots[number];
        slot.used = true;
        readLook(reading, slot);
        const ByteView bytes = readCounted(in);
        Bytes& picture = reading.header.texturesAsJpeg2000 ? slot.jpeg2000Bytes : slot.pngBytes;
        (isScript ? slot.scriptFile : picture).assign(bytes.begin(), bytes.end());
        if (isScript) slot.scriptText = readBlockStreamString(in);
    }
    if (reading.file.replacesTextures && !in.failed) decodeTextures(reading.file, reading.work);
    return {};
}

Result<void> writeBumpMaps(SceneWriting& writing) {
    // Opening gives one to each texture, so that the next save would differ without.
    const TextureSlot flat = flatBumpMap();
    return writeSlots(writing, [&](BlockStream& out, int number) -> Result<void> {
        const TextureSlot& bump = writing.scene.bumpMapSlots[number];
        const bool hasHeights = bump.used && !bump.pixels.empty();
        if (!hasHeights && !writing.scene.textureSlots[number].used) return {};
        writeBlockStreamU32(out, number);
        return writeBumpMap(out, hasHeights ? bump : flat, writing);
    });
}

Result<void> readBumpMaps(SceneReading& reading) {
    BlockStreamReader& in = reading.in;
    const SceneFileHeader& header = reading.header;
    TextureSlots& bumps = reading.file.bumpMapSlots;
    std::array<ByteView, sceneTextureCount> stored;
    for (uint32_t number; (number = readBlockStreamU32(in)) != endOfRecords && !in.failed;) {
        if (number >= sceneTextureCount) return refused("one has a number that no slot has");
        TextureSlot& bump = bumps[number];
        bump.width = readBlockStreamU32(in);
        bump.height = readBlockStreamU32(in);
        const uint64_t texels = uint64_t{bump.width} * bump.height;
        if (texels > maxImagePixels) return refused("one is larger than a picture can be");
        stored[number] =
            header.packMode == unpacked ? readBlockStreamBytes(in, texels) : readCounted(in);
        const bool leftOut = header.packMode != unpacked && header.texturesAsJpeg2000 &&
                             isSmall(bump.width, bump.height);
        bump.used = texels != 0 && !leftOut;
    }
    if (!reading.file.replacesTextures || in.failed) return {};

    const auto makeHeights = [&](size_t i) -> Result<void> {
        Result<Bytes> heights = decodeHeights(stored[i], bumps[i], header);
        if (!heights) return heights.refusal();
        bumps[i].pixels = *std::move(heights);
        return {};
    };
    std::array<bool, sceneTextureCount> failed{};
    reading.work.forEach(sceneTextureCount, [&](size_t i) {
        if (!bumps[i].used) return;
        if (header.texturesAsJpeg2000)
            bumps[i].jpeg2000Bytes.assign(stored[i].begin(), stored[i].end());
        failed[i] = !makeHeights(i);
    });
    for (size_t i = 0; i < sceneTextureCount; ++i) {
        if (!failed[i]) continue;
        const Result<void> made = makeHeights(i); // alone, as in decodeTextures
        throwIfNoMemory(made);
        if (!made) return made;
    }
    return {};
}

} // namespace korvane
