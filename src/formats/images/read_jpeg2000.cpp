#include "formats/images/jpeg2000.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "formats/images/alpha_rule.h"
#include "formats/images/image_file.h"
#include "formats/images/openjpeg_handles.h"

namespace korvane {
namespace {

// The library reads through callbacks, which here stand before plain memory.
OpenjpegStream openSource(BlockStreamReader& source) {
    OpenjpegStream stream(opj_stream_create(openjpegBuffer, OPJ_TRUE));
    opj_stream_set_user_data(stream.get(), &source, nullptr);
    opj_stream_set_user_data_length(stream.get(), source.data.size());
    opj_stream_set_read_function(stream.get(), [](void* to, OPJ_SIZE_T size, void* user) {
        auto& from = *static_cast<BlockStreamReader*>(user);
        const ByteView bytes = readBlockStreamBytes(from, std::min(size, from.left()));
        if (bytes.empty()) return OPJ_SIZE_T(-1);
        std::memcpy(to, bytes.data(), bytes.size());
        return OPJ_SIZE_T(bytes.size());
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T size, void* user) {
        auto& from = *static_cast<BlockStreamReader*>(user);
        if (size < 0 || from.left() == 0) return OPJ_OFF_T(-1);
        return OPJ_OFF_T(readBlockStreamBytes(from, std::min(size_t(size), from.left())).size());
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T position, void* user) {
        auto& from = *static_cast<BlockStreamReader*>(user);
        if (position < 0 || size_t(position) > from.data.size()) return OPJ_FALSE;
        from.position = size_t(position);
        return OPJ_TRUE;
    });
    return stream;
}

// Where the picture's own sizes stand in a codestream, big-endian behind the marker.
constexpr std::array<uint8_t, 4> codestreamStart = {0xFF, 0x4F, 0xFF, 0x51};

ByteView findCodestream(ByteView data) {
    const auto start =
        std::search(data.begin(), data.end(), codestreamStart.begin(), codestreamStart.end());
    return data.subspan(size_t(start - data.begin()));
}

uint16_t readBigEndianU16(BlockStreamReader& in) {
    return __builtin_bswap16(readBlockStreamU16(in));
}

// The library takes memory for what the header claims, so the claims are checked before.
Result<uint64_t> countPixels(ByteView codestream) {
    BlockStreamReader in{codestream};
    readBlockStreamBytes(in, codestreamStart.size() + 4); // length, capabilities
    const uint64_t right = readBlockStreamU32BigEndian(in);
    const uint64_t bottom = readBlockStreamU32BigEndian(in);
    const uint64_t left = readBlockStreamU32BigEndian(in);
    const uint64_t top = readBlockStreamU32BigEndian(in);
    const uint64_t tileWidth = readBlockStreamU32BigEndian(in);
    const uint64_t tileHeight = readBlockStreamU32BigEndian(in);
    const uint64_t firstTileLeft = readBlockStreamU32BigEndian(in);
    const uint64_t firstTileTop = readBlockStreamU32BigEndian(in);
    const uint16_t components = readBigEndianU16(in);
    if (in.failed || left >= right || top >= bottom || firstTileLeft > left || firstTileTop > top ||
        tileWidth == 0 || tileHeight == 0)
        return refused("the header of the JPEG 2000 picture is damaged");
    if (components != 1 && components != 3 && components != 4)
        return refused("JPEG 2000 pictures need 1, 3 or 4 components, not " +
                       std::to_string(components));

    // One colour over a whole picture takes next to nothing, yet not nothing.
    constexpr uint64_t pixelsAtNoCost = 2048 * 2048, pixelsPerByte = 1 << 17;
    const uint64_t width = right - left, height = bottom - top, pixels = width * height;
    constexpr uint64_t largestSide = 1 << 16; // each thread takes many times its length
    if (width > largestSide || height > largestSide || pixels > maxImagePixels ||
        pixels > pixelsAtNoCost + codestream.size() * pixelsPerByte)
        return refused("the JPEG 2000 picture is too large");
    constexpr uint64_t smallestTile = 14;
    const uint64_t tiles =
        ((right - firstTileLeft) / tileWidth) * ((bottom - firstTileTop) / tileHeight);
    if (tiles > codestream.size() / smallestTile)
        return refused("the JPEG 2000 picture is cut short");
    return pixels;
}

// Blocks of samples in one component, all resolutions together; each takes half the sides of
// the next. Sizes are powers of two.
uint64_t countBlocks(BlockStreamReader coding, bool hasPrecincts, uint64_t pixels) {
    const uint32_t halvings = std::min<uint32_t>(readBlockStreamU8(coding), 16);
    const uint32_t width = readBlockStreamU8(coding) + 2u, height = readBlockStreamU8(coding) + 2u;
    readBlockStreamU16(coding); // kind of blocks and wavelet
    uint64_t blocks = 0;
    for (uint32_t i = 0; i <= halvings; ++i) {
        const uint32_t precinct = hasPrecincts ? readBlockStreamU8(coding) : 255;
        const uint32_t size = std::min(width, precinct & 15) + std::min(height, precinct >> 4);
        blocks += pixels >> (2 * (halvings - i)) >> size;
    }
    return blocks;
}

// The library takes memory for each block, however little the codestream says about them.
uint64_t countBlocks(ByteView codestream, uint64_t pixels) {
    constexpr uint16_t codingStyle = 0xFF52, codingStyleOfComponent = 0xFF53, firstTile = 0xFF90;
    BlockStreamReader in{codestream, 2};
    uint64_t most = 0;
    while (!in.failed) {
        const uint16_t marker = readBigEndianU16(in);
        const uint16_t length = readBigEndianU16(in);
        if (marker == firstTile || length < 2) break;
        BlockStreamReader fields{readBlockStreamBytes(in, length - 2u)};
        if (marker != codingStyle && marker != codingStyleOfComponent) continue;
        if (marker == codingStyleOfComponent) readBlockStreamU8(fields); // its number
        const bool hasPrecincts = readBlockStreamU8(fields) & 1;
        if (marker == codingStyle) readBlockStreamU32(fields); // order, layers, colours
        most = std::max(most, countBlocks(fields, hasPrecincts, pixels));
    }
    return most;
}

// The library does not say whether it has failed for want of memory.
bool isMemoryShort(uint64_t pixels) {
    constexpr uint64_t bytesOfPixel = 64, bytesOfThreads = 64 << 20; // generous
    // Else a compiler leaves out the whole trial, as nobody uses the memory.
    void* volatile const trial = std::malloc(pixels * bytesOfPixel + bytesOfThreads);
    const std::unique_ptr<void, void (*)(void*)> owner(trial, std::free);
    return !owner;
}

Result<OpenjpegImage> decodeCodestream(ByteView codestream) {
    const Result<uint64_t> pixels = countPixels(codestream);
    if (!pixels) return pixels.refusal();
    constexpr uint64_t blocksAtNoCost = 30000;
    if (countBlocks(codestream, *pixels) > blocksAtNoCost + codestream.size())
        return refused("the JPEG 2000 picture is cut short");
    BlockStreamReader source{codestream};
    const OpenjpegStream stream = openSource(source);
    const OpenjpegCodec codec(opj_create_decompress(OPJ_CODEC_J2K));
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* image = nullptr;
    const bool decoded = opj_setup_decoder(codec.get(), &parameters) &&
                         setOpenjpegThreads(codec.get(), *pixels) &&
                         opj_read_header(stream.get(), codec.get(), &image) &&
                         opj_decode(codec.get(), stream.get(), image);
    OpenjpegImage owner(image);
    if (!decoded)
        return refused(isMemoryShort(*pixels) ? noMemoryForPicture
                                              : "the JPEG 2000 picture is damaged");
    return owner;
}

// Samples have any number of bits and may count from below zero.
class ToByte {
public:
    explicit ToByte(const opj_image_comp_t& component)
        : lift_(component.sgnd ? int64_t(1) << (component.prec - 1) : 0),
          largest_((int64_t(1) << component.prec) - 1),
          shift_(component.prec > 8 ? int(component.prec) - 8 : 0) {}

    uint8_t operator()(int32_t sample) const {
        const int64_t value = std::clamp<int64_t>(sample + lift_, 0, largest_);
        return uint8_t(largest_ < 255 ? value * 255 / largest_ : value >> shift_);
    }

private:
    int64_t lift_, largest_;
    int shift_;
};

// Puts one component into its channel. Components may have fewer samples than pixels.
void fillChannel(PixelImage& image, uint32_t channel, const opj_image_comp_t& component,
                 const opj_image_comp_t& first) {
    const ToByte toByte(component);
    const uint32_t step = image.bytesPerPixel();
    uint8_t* out = &image.pixels[channel];
    for (uint64_t y = 0; y < image.height; ++y) {
        const uint64_t row = std::min<uint64_t>(y * first.dy / component.dy, component.h - 1);
        const int32_t* const samples = component.data + row * component.w;
        if (component.dx == first.dx && component.w == image.width) {
            for (uint32_t x = 0; x < image.width; ++x, out += step) *out = toByte(samples[x]);
            continue;
        }
        for (uint64_t x = 0; x < image.width; ++x, out += step)
            *out =
                toByte(samples[std::min<uint64_t>(x * first.dx / component.dx, component.w - 1)]);
    }
}

// Only colour differences are ever stored at a lower resolution than the first component.
bool holdsColourDifferences(const opj_image_t& image) {
    return image.numcomps >= 3 && image.comps[1].dx > image.comps[0].dx &&
           image.comps[2].dx > image.comps[0].dx;
}

void colourDifferencesToRgb(PixelImage& image) {
    const auto toByte = [](double value) { return uint8_t(std::clamp(value + 0.5, 0.0, 255.0)); };
    for (size_t i = 0; i < image.pixels.size(); i += 4) {
        uint8_t* const p = &image.pixels[i];
        const double y = p[0], blue = p[1] - 128, red = p[2] - 128;
        p[0] = toByte(y + 1.402 * red);
        p[1] = toByte(y - 0.344 * blue - 0.714 * red);
        p[2] = toByte(y + 1.772 * blue);
    }
}

Result<PixelImage> toPixels(const opj_image_t& decoded, AlphaRule alphaRule) {
    const std::span components(decoded.comps, decoded.numcomps);
    for (const opj_image_comp_t& component : components)
        if (!component.data || component.w == 0 || component.h == 0 || component.prec > 32)
            return refused("the JPEG 2000 picture is damaged");

    PixelImage image;
    image.width = components[0].w;
    image.height = components[0].h;
    image.grey = components.size() == 1;
    image.hasAlpha = components.size() == 4;
    image.pixels.assign(size_t(image.width) * image.height * image.bytesPerPixel(),
                        plainAlpha(alphaRule, 255));
    for (uint32_t i = 0; i < components.size(); ++i)
        fillChannel(image, i, components[i], components[0]);
    if (holdsColourDifferences(decoded)) colourDifferencesToRgb(image);
    if (components.size() == 3)
        applyColourRule(image.pixels.data(), image.pixels.size() / 4, alphaRule, KeyColour::black);
    return image;
}

} // namespace

Result<PixelImage> decodeJpeg2000FromMemory(ByteView data, AlphaRule alphaRule) {
    const ByteView codestream = findCodestream(data);
    if (codestream.empty()) return PixelImage{};
    const Result<OpenjpegImage> decoded = decodeCodestream(codestream);
    if (!decoded) return decoded.refusal();
    return toPixels(**decoded, alphaRule);
}

Result<PixelImage> readJpeg2000Chunk(BlockStreamReader& reader) {
    const uint32_t length = readBlockStreamU32(reader);
    const ByteView codestream = readBlockStreamBytes(reader, length);
    if (reader.failed) return refused("the JPEG 2000 picture is cut short");
    return decodeJpeg2000FromMemory(codestream);
}

Result<PixelImage> readJpeg2000File(const std::string& path, AlphaRule alphaRule) {
    return readImageFile(path, [&](ByteView file) -> Result<PixelImage> {
        if (findCodestream(file).empty()) return refused("not a JPEG 2000 picture");
        return decodeJpeg2000FromMemory(file, alphaRule);
    });
}

} // namespace korvane
