#include "sound/wave_file.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "sound/file_text.h"

namespace korvane {
namespace {

using Samples = std::vector<int16_t>;

constexpr size_t riffHeaderSize = 12;
constexpr int pcmFormat = 1;
constexpr int extensibleFormat = 0xFFFE; // the true format follows further on
constexpr double longestSeconds = 10 * 60;

struct Chunks {
    std::optional<ByteView> format, data;
};

bool isChunkNext(BlockStreamReader in) {
    const std::string_view id = readFileText(in, 4);
    const uint32_t size = readBlockStreamU32(in);
    const auto isPrinted = [](char c) { return c >= ' ' && c <= '~'; };
    return !in.failed && size <= in.left() && std::ranges::all_of(id, isPrinted);
}

// The length of the samples is written last, and not at all when the power fails or the file is a
// pipe: there stands 0, or more than any sound has. A true 0 has nothing or another chunk behind
// it.
ByteView readSamples(BlockStreamReader& in, uint32_t size) {
    constexpr uint32_t unknownLength = 0x7FFF0000; // and all above it
    const bool hasLength = size < unknownLength && (size > 0 || isChunkNext(in));
    return readBlockStreamBytes(in, hasLength ? size : in.left());
}

Result<Chunks> findChunks(ByteView file) {
    if (!hasTextAt(file, 0, "RIFF") || !hasTextAt(file, 8, "WAVE"))
        return refused("not a WAV file");
    BlockStreamReader in{file, riffHeaderSize};
    Chunks chunks;
    while (!chunks.format || !chunks.data) {
        if (in.position % 2 != 0) readBlockStreamU8(in); // chunks begin at even places
        const std::string_view id = readFileText(in, 4);
        const uint32_t size = readBlockStreamU32(in);
        const ByteView content =
            id == "data" ? readSamples(in, size) : readBlockStreamBytes(in, size);
        if (in.failed) return refused("the WAV file is cut short");
        if (id == "fmt ") chunks.format = content;
        if (id == "data") chunks.data = content;
    }
    return chunks;
}

struct Format {
    int channels = 0;
    uint32_t rate = 0;
    int bits = 0;
};

Result<Format> readFormat(ByteView chunk) {
    BlockStreamReader in{chunk};
    Format format;
    int coding = readBlockStreamU16(in);
    format.channels = readBlockStreamU16(in);
    format.rate = readBlockStreamU32(in);
    readBlockStreamBytes(in, 6); // bytes a second and a frame
    format.bits = readBlockStreamU16(in);
    if (coding == extensibleFormat) {
        readBlockStreamBytes(in, 8); // size of the extension, valid bits, loudspeakers
        coding = readBlockStreamU16(in);
    }
    if (in.failed || format.channels == 0) return refused("the WAV file's header is damaged");
    if (coding != pcmFormat || (format.bits != 8 && format.bits != 16))
        return refused("the samples are not PCM of 8 or 16 bits");
    return format;
}

Samples readMono(ByteView data, const Format& format) {
    BlockStreamReader in{data};
    Samples samples(data.size() / size_t(format.channels * format.bits / 8));
    for (int16_t& sample : samples) {
        int sum = 0;
        // 8-bit sounds come out half as loud; scenes are balanced for that.
        for (int channel = 0; channel < format.channels; ++channel)
            sum += format.bits == 8 ? (readBlockStreamU8(in) - 127) * 128
                                    : int16_t(readBlockStreamU16(in));
        sample = int16_t(sum / format.channels);
    }
    return samples;
}

} // namespace

Result<WaveSound> readWaveFile(ByteView file, int rate) {
    const auto chunks = findChunks(file);
    if (!chunks) return chunks.refusal();
    const auto format = readFormat(*chunks->format);
    if (!format) return format.refusal();
    const uint32_t takenRate = rate > 0 ? uint32_t(rate) : format->rate;
    if (takenRate == 0) return refused("the WAV file has no sample rate");

    Samples samples = readMono(*chunks->data, *format);
    if (double(samples.size()) > longestSeconds * takenRate)
        return refused("the sound would last more than ten minutes");
    return WaveSound{std::move(samples), takenRate};
}

} // namespace korvane
