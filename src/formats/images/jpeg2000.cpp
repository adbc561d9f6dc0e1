#include "formats/images/jpeg2000.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <memory>

#include <openjpeg.h>

#include "formats/images/alpha_rule.h"
#include "formats/images/image_file.h"

namespace korvane {
namespace {

template <auto release>
struct Release {
    template <class T>
    void operator()(T* thing) const {
        release(thing);
    }
};
using Codec = std::unique_ptr<opj_codec_t, Release<opj_destroy_codec>>;
using Stream = std::unique_ptr<opj_stream_t, Release<opj_stream_destroy>>;
using Image = std::unique_ptr<opj_image_t, Release<opj_image_destroy>>;

// Coding takes long enough to be worth all processors, except for small pictures.
bool setThreads(opj_codec_t* codec, uint64_t pixels) {
    return pixels < 128 * 128 || opj_codec_set_threads(codec, opj_get_num_cpus());
}

constexpr size_t streamBuffer = 1 << 16;

// The library reads and writes through callbacks, which here stand before plain memory.
struct Source {
    ByteView data;
    size_t position = 0;

    size_t left() const { return data.size() - position; }
};

Stream openSource(Source& source) {
    Stream stream(opj_stream_create(streamBuffer, OPJ_TRUE));
    opj_stream_set_user_data(stream.get(), &source, nullptr);
    opj_stream_set_user_data_length(stream.get(), source.data.size());
    opj_stream_set_read_function(stream.get(), [](void* to, OPJ_SIZE_T size, void* user) {
        auto& from = *static_cast<Source*>(user);
        const size_t count = std::min(size, from.left());
        if (count == 0) return OPJ_SIZE_T(-1);
        std::memcpy(to, &from.data[from.position], count);
        from.position += count;
        return OPJ_SIZE_T(count);
    });
    opj_stream_set_skip_function(stream.get(), [](OPJ_OFF_T size, void* user) {
        auto& from = *static_cast<Source*>(user);
        if (size < 0 || from.left() == 0) return OPJ_OFF_T(-1);
        const size_t count = std::min(size_t(size), from.left());
        from.position += count;
        return OPJ_OFF_T(count);
    });
    opj_stream_set_seek_function(stream.get(), [](OPJ_OFF_T position, void* user) {
        auto& from = *static_cast<Source*>(user);
        if (position < 0 || size_t(position) > from.data.size()) return OPJ_FALSE;
        from.position = size_t(position);
        return OPJ_TRUE;
    });
    return stream;
}

Stream openSink(Bytes& sink) {
    Stream stream(opj_stream_create(streamBuffer, OPJ_FALSE));
    opj_stream_set_user_data(stream.get(), &sink, nullptr);
    opj_stream_set_write_function(stream.get(), [](void* from, OPJ_SIZE_T size, void* user) {
        auto& to = *static_cast<Bytes*>(user);
        const auto* bytes = static_cast<const uint8_t*>(from);
        to.insert(to.end(), bytes, bytes + size);
        return size;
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
    readBlockStreamBytes(in, 8); // the first tile's corner, at or before the picture's
    const ByteView count = readBlockStreamBytes(in, 2);
    if (in.failed || left >= right || top >= bottom || tileWidth == 0 || tileHeight == 0)
        return refused("the header of the JPEG 2000 picture is damaged");
    const int components = count[0] << 8 | count[1];
    if (components != 1 && components != 3 && components != 4)
        return refused("JPEG 2000 pictures need 1, 3 or 4 components, not " +
                       std::to_string(components));

    // One colour over a whole picture takes next to nothing, yet not nothing.
    constexpr uint64_t pixelsAtNoCost = 2048 * 2048, pixelsPerByte = 1 << 17;
    const uint64_t pixels = (right - left) * (bottom - top);
    if (pixels > maxImagePixels || pixels > pixelsAtNoCost + codestream.size() * pixelsPerByte)
        return refused("the JPEG 2000 picture is too large");
    constexpr uint64_t smallestTile = 14;
    const uint64_t tiles = (right / tileWidth) * (bottom / tileHeight);
    if (tiles > codestream.size() / smallestTile)
        return refused("the JPEG 2000 picture is cut short");
    return pixels;
}

Result<Image> decodeCodestream(ByteView codestream) {
    const Result<uint64_t> pixels = countPixels(codestream);
    if (!pixels) return pixels.refusal();
    Source source{codestream};
    const Stream stream = openSource(source);
    const Codec codec(opj_create_decompress(OPJ_CODEC_J2K));
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    opj_image_t* image = nullptr;
    const bool decoded = opj_setup_decoder(codec.get(), &parameters) &&
                         setThreads(codec.get(), *pixels) &&
                         opj_read_header(stream.get(), codec.get(), &image) &&
                         opj_decode(codec.get(), stream.get(), image);
    Image owner(image);
    if (!decoded) return refused("the JPEG 2000 picture is damaged");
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

Image toSamples(const PixelImage& image) {
    const uint32_t count = image.grey ? 1 : image.hasAlpha ? 4 : 3;
    opj_image_cmptparm_t component{};
    component.dx = component.dy = 1;
    component.w = image.width;
    component.h = image.height;
    component.prec = 8;
    std::array<opj_image_cmptparm_t, 4> components;
    components.fill(component);
    Image samples(
        opj_image_create(count, components.data(), image.grey ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
    if (!samples) return samples;
    samples->x1 = image.width;
    samples->y1 = image.height;
    const size_t step = image.bytesPerPixel(), pixels = size_t(image.width) * image.height;
    for (uint32_t c = 0; c < count; ++c)
        for (size_t i = 0; i < pixels; ++i) samples->comps[c].data[i] = image.pixels[i * step + c];
    return samples;
}

// Each level halves the picture, and the library refuses to halve a single row or column.
int resolutionLevels(const PixelImage& image) {
    return std::min(6, int(std::bit_width(std::min(image.width, image.height))));
}

opj_cparameters_t codingParameters(const PixelImage& image, uint32_t components, uint32_t rate) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.prog_order = OPJ_LRCP;
    parameters.numresolution = resolutionLevels(image);
    parameters.cblockw_init = parameters.cblockh_init = 64;
    parameters.irreversible = 0;
    parameters.tcp_mct = components >= 3;

    // The library wants to know how many times smaller than the samples the result may be.
    const uint64_t pixels = uint64_t(image.width) * image.height;
    const uint64_t budget = pixels * 3 * rate / 100;
    const bool everyBit = budget == 0 || budget >= pixels * components;
    parameters.tcp_numlayers = 1;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_rates[0] = everyBit ? 0 : float(double(pixels * components) / double(budget));
    return parameters;
}

} // namespace

Result<void> writeJpeg2000Chunk(BlockStream& out, const PixelImage& image, uint32_t rate) {
    if (!image.hasPixels()) return refused("there is no picture to pack as JPEG 2000");
    const Image samples = toSamples(image);
    if (!samples) return refused("not enough memory to pack the picture as JPEG 2000");
    opj_cparameters_t parameters = codingParameters(image, samples->numcomps, rate);
    Bytes codestream;
    {
        const Stream stream = openSink(codestream);
        const Codec codec(opj_create_compress(OPJ_CODEC_J2K));
        if (!opj_setup_encoder(codec.get(), &parameters, samples.get()) ||
            !setThreads(codec.get(), uint64_t(image.width) * image.height) ||
            !opj_start_compress(codec.get(), samples.get(), stream.get()) ||
            !opj_encode(codec.get(), stream.get()) || !opj_end_compress(codec.get(), stream.get()))
            return refused("the picture cannot be packed as JPEG 2000");
    }
    writeBlockStreamU32(out, uint32_t(codestream.size()));
    writeBlockStreamBytes(out, codestream);
    return {};
}

Result<PixelImage> decodeJpeg2000FromMemory(ByteView data, AlphaRule alphaRule) {
    const ByteView codestream = findCodestream(data);
    if (codestream.empty()) return PixelImage{};
    const Result<Image> decoded = decodeCodestream(codestream);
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
