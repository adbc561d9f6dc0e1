// Movies whose frames a script puts into a texture. A movie is "PACK", a NUL and a u32, then for
// each frame a u32 length and a JPEG 2000 codestream.
#include <algorithm>
#include <array>
#include <map>
#include <memory>
#include <optional>
#include <utility>
#include <vector>

#include "formats/compression/block_stream.h"
#include "formats/images/jpeg2000.h"
#include "platform/files.h"
#include "render/primitives.h"
#include "render/texture_pixels.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"

namespace korvane {
namespace {

constexpr uint64_t mostMovieBytes = 1 << 30; // of all that are loaded

struct LoadedMovie {
    Bytes videoData;
    std::vector<ByteView> frames; // in the data
};

// What stands in a slot during the play, and what it has displaced.
struct ShownFrame {
    std::shared_ptr<DeviceTexture> texture, displaced;
    std::optional<std::pair<int, int>> movieAndFrame;
};

GpuTexture* slotRecord(int slot) {
    return getGpuTexture(theScene.renderDevice->textureTable, slot);
}

struct Videos {
    ~Videos() {
        for (const auto& [slot, shown] : bySlot)
            if (GpuTexture* record = slotRecord(slot); record && record->texture == shown.texture)
                record->texture = shown.displaced;
    }

    std::array<LoadedMovie, 32> movies;
    std::map<int, ShownFrame> bySlot;
};

Videos& videos() { return playState<Videos>(); }

// The count in the header is not believed.
Result<LoadedMovie> readMovie(const std::string& name) {
    const auto path = findSceneMediaFile(name);
    if (!path) return path.refusal();
    uint64_t size = fileSize(*path).value_or(0);
    for (const LoadedMovie& loaded : videos().movies) size += loaded.videoData.size();
    if (size > mostMovieBytes)
        return refused("there is no room for " + *path + " beside the others");
    auto bytes = readFile(*path);
    if (!bytes) return bytes.refusal();

    LoadedMovie movie{*std::move(bytes), {}};
    BlockStreamReader reader{movie.videoData};
    if (readBlockStreamField(reader, 5) != "PACK") return refused(*path + " is not a PACK movie");
    readBlockStreamU32(reader);
    constexpr size_t mostFrames = 1 << 20;
    while (movie.frames.size() < mostFrames) {
        const ByteView frame = readBlockStreamBytes(reader, readBlockStreamU32(reader));
        if (reader.failed) break;
        movie.frames.push_back(frame);
    }
    return movie;
}

void freeVideo(ScriptCall& call) {
    if (LoadedMovie* movie = checkedEntry(call, 0, videos().movies, "video")) *movie = {};
    for (auto& [slot, shown] : videos().bySlot) shown.movieAndFrame.reset();
}

int32_t loadVideo(ScriptCall& call) {
    LoadedMovie* place = checkedEntry(call, 0, videos().movies, "video");
    if (!place) return 0;
    freeVideo(call);
    if (auto movie = readMovie(fileNameArgument(call, 1)))
        *place = *std::move(movie);
    else
        tellFileFault(call, movie.reason());
    return int32_t(place->frames.size());
}

// Where a texel takes its colour along one side of the frame: between two pixels, in 256ths.
struct Between {
    uint32_t first, second, fraction;
};

std::vector<Between> samplesAlong(uint32_t pixels, int texels) {
    std::vector<Between> samples;
    for (int i = 0; i < texels; ++i) {
        const uint64_t place = uint64_t(pixels - 1) * i * 256 / std::max(texels - 1, 1);
        const auto first = uint32_t(place >> 8);
        samples.push_back({first, std::min(first + 1, pixels - 1), uint32_t(place & 255)});
    }
    return samples;
}

uint32_t mix(uint32_t a, uint32_t b, uint32_t fraction) {
    return (a * (256 - fraction) + b * fraction) >> 8;
}

// Into opaque R, G, B, A.
void resample(const PixelImage& frame, int width, int height, uint8_t* to) {
    const size_t step = frame.bytesPerPixel(), channelStep = frame.grey ? 0 : 1;
    const std::vector<Between> columns = samplesAlong(frame.width, width);
    for (const Between& row : samplesAlong(frame.height, height)) {
        const uint8_t* upper = &frame.pixels[size_t(row.first) * frame.width * step];
        const uint8_t* lower = &frame.pixels[size_t(row.second) * frame.width * step];
        for (const Between& column : columns) {
            for (size_t c = 0; c < 3; ++c) {
                const size_t left = column.first * step + c * channelStep,
                             right = column.second * step + c * channelStep;
                to[c] = uint8_t(mix(mix(upper[left], upper[right], column.fraction),
                                    mix(lower[left], lower[right], column.fraction), row.fraction));
            }
            to += 4;
        }
    }
}

// White for a frame that is not there or damaged.
Bytes pixelsOfFrame(const LoadedMovie& movie, uint32_t frame, int width, int height) {
    Bytes pixels(size_t(width) * height * 4, 255);
    if (frame < movie.frames.size())
        if (const auto image = decodeJpeg2000FromMemory(movie.frames[frame]);
            image && image->hasPixels())
            resample(*image, width, height, pixels.data());
    return pixels;
}

void frameVideo(ScriptCall& call) {
    const LoadedMovie* movie = checkedEntry(call, 0, videos().movies, "video");
    const int slot = call[1].intValue, frame = call[2].intValue;
    GpuTexture* record = slot < scriptTextureCount ? slotRecord(slot) : nullptr;
    if (!movie || !record || !record->texture) return;

    ShownFrame& shown = videos().bySlot[slot];
    if (record->texture != shown.texture) shown = {record->texture, record->texture, {}};
    const std::pair wanted(call[0].intValue, frame);
    if (std::exchange(shown.movieAndFrame, wanted) == wanted) return;

    const int width = record->texture->width(), height = record->texture->height();
    const Bytes pixels = pixelsOfFrame(*movie, frame, width, height);
    if (auto texture = createTextureOfImage(
            {.width = width, .height = height, .mipChain = record->hasMipChain},
            {pixels, width, height}))
        record->texture = shown.texture = std::move(texture);
}

} // namespace

BuiltinFamily videoBuiltins() {
    return {{
        {"int loadVideo(int nv,char *fname)", slow<loadVideo>},
        {"int frameVideo(int nv,int ntex,int n)", slow<acts<frameVideo>>},
        {"int freeVideo(int nv)", acts<freeVideo>},
    }};
}

} // namespace korvane
