// MOD files with 31 samples. Numbers are big-endian, and lengths count pairs of samples.
#include <algorithm>
#include <string>
#include <utility>

#include "sound/file_text.h"
#include "sound/module_readers.h"
#include "sound/periods.h"

namespace korvane {
namespace {

constexpr size_t titleSize = 20, sampleNameSize = 22, orderTableSize = 128, cellSize = 4;
constexpr size_t tagOffset = 1080, tagSize = 4;
constexpr size_t noLoopLength = 2; // what trackers store for a sample that does not loop

constexpr std::pair<std::string_view, int> channelsOfTag[] = {
    {"M.K.", 4}, {"M!K!", 4}, {"FLT4", 4}, {"4CHN", 4}, {"6CHN", 6}, {"8CHN", 8}};

Result<int> readChannelCount(ByteView file) {
    BlockStreamReader in{file};
    readBlockStreamBytes(in, tagOffset);
    const std::string_view tag = readFileText(in, tagSize);
    for (const auto& [known, channels] : channelsOfTag)
        if (tag == known) return channels;
    const auto isTagLetter = [](char c) {
        return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z');
    };
    if (!in.failed && std::ranges::all_of(tag, isTagLetter))
        return refused("modules of the kind \"" + std::string(tag) + "\" cannot be played");
    return refused("not a MOD or XM module");
}

struct SampleHeader {
    std::string name;
    size_t length = 0, loopStart = 0, loopLength = 0;
    int finetune = 0, volume = 0;
};

SampleHeader readSampleHeader(BlockStreamReader& in) {
    const auto readLength = [&] {
        const size_t high = readBlockStreamU8(in);
        return (high << 8 | readBlockStreamU8(in)) * 2;
    };
    SampleHeader header;
    header.name = readFileName(in, sampleNameSize);
    header.length = readLength();
    header.finetune = finetuneOfNibble(readBlockStreamU8(in));
    header.volume = readBlockStreamU8(in);
    header.loopStart = readLength();
    header.loopLength = readLength();
    return header;
}

MusicPattern readPattern(BlockStreamReader& in, int channels) {
    MusicPattern pattern{usualPatternRows, std::vector<PatternCell>(usualPatternRows * channels)};
    for (PatternCell& cell : pattern.cells) {
        const uint32_t bits = readBlockStreamU32BigEndian(in);
        cell.note = noteOfStoredPeriod(bits >> 16 & 0xFFF);
        cell.instrument = (bits >> 24 & 0xF0) | (bits >> 12 & 0x0F);
        cell.effect = bits >> 8 & 0x0F;
        cell.parameter = bits & 0xFF;
    }
    return pattern;
}

MusicSample readSample(BlockStreamReader& in, const SampleHeader& header) {
    const ByteView bytes = readBlockStreamBytes(in, header.length);
    std::vector<int16_t> samples(bytes.size());
    std::ranges::transform(bytes, samples.begin(), [](uint8_t byte) { return int8_t(byte) * 128; });
    const auto loop = header.loopLength > noLoopLength ? SampleLoop::forward : SampleLoop::none;
    return {.name = header.name,
            .wave = makeSampleWave(std::move(samples), loop, header.loopStart, header.loopLength),
            .volume = header.volume,
            .finetune = header.finetune};
}

} // namespace

Result<MusicModule> readModModule(ByteView file) {
    const auto channels = readChannelCount(file);
    if (!channels) return channels.refusal();
    MusicModule module;
    module.channels = *channels;

    BlockStreamReader in{file};
    module.name = readFileName(in, titleSize);
    std::array<SampleHeader, modSampleCount> headers;
    size_t sampleBytes = 0;
    for (SampleHeader& header : headers) {
        header = readSampleHeader(in);
        sampleBytes += header.length;
    }
    const size_t songLength = readBlockStreamU8(in);
    readBlockStreamU8(in); // restart position
    const ByteView orderTable = readBlockStreamBytes(in, orderTableSize);
    readBlockStreamBytes(in, tagSize);
    if (songLength == 0 || songLength > orderTableSize)
        return refused("the module's song length is not 1 to 128");
    module.order.assign(orderTable.begin(), orderTable.begin() + ptrdiff_t(songLength));

    // Patterns named behind the song's end are stored too, unless those entries are rubbish.
    const auto fits = [&](int patterns) {
        return cellSize * usualPatternRows * module.channels * patterns + sampleBytes <= in.left();
    };
    int patternCount = std::ranges::max(orderTable) + 1;
    if (!fits(patternCount)) patternCount = std::ranges::max(module.order) + 1;
    if (!fits(patternCount)) return refused("the module is cut short");

    for (int i = 0; i < patternCount; ++i)
        module.patterns.push_back(readPattern(in, module.channels));
    for (const SampleHeader& header : headers)
        module.instruments.emplace_back().samples.push_back(readSample(in, header));
    return module;
}

} // namespace korvane
