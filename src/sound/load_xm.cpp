// XM files. Every header tells its own size, and samples are stored as differences.
#include <algorithm>
#include <utility>

#include "sound/file_text.h"
#include "sound/module_readers.h"

namespace korvane {
namespace {

constexpr size_t identificationSize = 17, titleSize = 20, trackerNameSize = 21;
constexpr size_t nameSize = 22, sampleHeaderSize = 40;
constexpr int maxSongLength = 256, maxPatterns = 256, maxRows = 256, maxInstruments = 128;
constexpr int lowestBpm = 32, highestBpm = 255;
constexpr size_t envelopePointCount = 12;
constexpr int fullEnvelopeValue = 64;
constexpr size_t maxSampleBytes = 1 << 28; // keeps the mixer's positions within their bits

enum PackedCellBit {
    hasNote = 1,
    hasInstrument = 2,
    hasVolume = 4,
    hasEffect = 8,
    hasParameter = 16,
    isPacked = 128
};
enum EnvelopeBit { envelopeOn = 1, envelopeSustains = 2, envelopeLoops = 4 };
enum SampleTypeBit { loopBits = 3, sixteenBits = 16 };
constexpr SampleLoop loopOfBits[] = {SampleLoop::none, SampleLoop::forward, SampleLoop::pingPong,
                                     SampleLoop::forward};

Refusal cutShort() { return refused("the module is cut short"); }

// A header begins with its size, that number included. Fields beyond it read as 0.
BlockStreamReader readHeader(BlockStreamReader& in) {
    const uint32_t size = std::max<uint32_t>(readBlockStreamU32(in), sizeof size);
    return {readBlockStreamBytes(in, size - sizeof size)};
}

PatternCell readCell(BlockStreamReader& in) {
    const uint8_t first = readBlockStreamU8(in);
    const bool packed = first & isPacked;
    const auto field = [&](PackedCellBit bit) -> uint8_t {
        return !packed || (first & bit) ? readBlockStreamU8(in) : 0;
    };
    PatternCell cell;
    if (const uint8_t note = packed ? field(hasNote) : first) cell.note = note;
    cell.instrument = field(hasInstrument);
    cell.volume = field(hasVolume);
    cell.effect = field(hasEffect);
    cell.parameter = field(hasParameter);
    return cell;
}

MusicPattern emptyPattern(int rows, int channels) {
    return {rows, std::vector<PatternCell>(size_t(rows * channels))};
}

Result<MusicPattern> readPattern(BlockStreamReader& in, int channels) {
    BlockStreamReader header = readHeader(in);
    readBlockStreamU8(header); // kind of packing; there is only one
    const int rows = readBlockStreamU16(header);
    BlockStreamReader cells{readBlockStreamBytes(in, readBlockStreamU16(header))};
    if (in.failed) return cutShort();
    if (rows == 0 || rows > maxRows) return refused("a pattern does not have 1 to 256 rows");
    MusicPattern pattern = emptyPattern(rows, channels);
    for (PatternCell& cell : pattern.cells) cell = readCell(cells);
    return pattern;
}

void readEnvelopePoints(BlockStreamReader& in, MusicEnvelope& envelope) {
    envelope.points.resize(envelopePointCount);
    for (MusicEnvelope::Point& point : envelope.points) {
        point.tick = readBlockStreamU16(in);
        const int value = int16_t(readBlockStreamU16(in));
        point.value = float(std::clamp(value, 0, fullEnvelopeValue)) / fullEnvelopeValue;
    }
}

// Files keep the points, sustain and loop that are not in use.
void dropUnused(MusicEnvelope& envelope, int type) {
    if (!(type & envelopeOn)) envelope.points.clear();
    const int count = int(envelope.points.size());
    if (!(type & envelopeSustains) || envelope.sustain >= count)
        envelope.sustain = MusicEnvelope::noPoint;
    if (!(type & envelopeLoops) || std::max(envelope.loopStart, envelope.loopEnd) >= count)
        envelope.loopStart = envelope.loopEnd = MusicEnvelope::noPoint;
}

// Each field stands twice, for the volume and for the panning.
void readEnvelopes(BlockStreamReader& in, MusicInstrument& instrument) {
    const std::array both = {&instrument.volumeEnvelope, &instrument.panningEnvelope};
    for (MusicEnvelope* envelope : both) readEnvelopePoints(in, *envelope);
    for (MusicEnvelope* envelope : both)
        envelope->points.resize(std::min<size_t>(readBlockStreamU8(in), envelopePointCount));
    for (MusicEnvelope* envelope : both) {
        envelope->sustain = readBlockStreamU8(in);
        envelope->loopStart = readBlockStreamU8(in);
        envelope->loopEnd = readBlockStreamU8(in);
    }
    for (MusicEnvelope* envelope : both) dropUnused(*envelope, readBlockStreamU8(in));
}

std::vector<int16_t> sumDifferences(ByteView bytes, size_t width) {
    std::vector<int16_t> samples(bytes.size() / width);
    uint16_t sum = 0;
    for (size_t i = 0; i < samples.size(); ++i) {
        sum += width == 2 ? bytes[2 * i] | bytes[2 * i + 1] << 8 : bytes[i] << 8;
        samples[i] = int16_t(sum);
    }
    return samples;
}

Result<MusicSample> readSample(BlockStreamReader header, BlockStreamReader& in) {
    const size_t size = readBlockStreamU32(header); // these three count bytes
    const size_t loopStart = readBlockStreamU32(header);
    const size_t loopLength = readBlockStreamU32(header);
    MusicSample sample;
    sample.volume = readBlockStreamU8(header);
    sample.finetune = int8_t(readBlockStreamU8(header));
    const uint8_t type = readBlockStreamU8(header);
    sample.panning = readBlockStreamU8(header);
    sample.relativeNote = int8_t(readBlockStreamU8(header));
    readBlockStreamU8(header);
    sample.name = readFileName(header, nameSize);

    const ByteView bytes = readBlockStreamBytes(in, size);
    if (in.failed) return cutShort();
    if (size > maxSampleBytes) return refused("a sample is larger than 256 MB");
    const size_t width = type & sixteenBits ? 2 : 1;
    sample.wave = makeSampleWave(sumDifferences(bytes, width), loopOfBits[type & loopBits],
                                 loopStart / width, loopLength / width);
    return sample;
}

Result<MusicInstrument> readInstrument(BlockStreamReader& in) {
    BlockStreamReader header = readHeader(in);
    MusicInstrument instrument;
    instrument.name = readFileName(header, nameSize);
    readBlockStreamU8(header); // a type without meaning
    const size_t sampleCount = readBlockStreamU16(header);
    const size_t stride = std::max<size_t>(readBlockStreamU32(header), sampleHeaderSize);
    for (uint8_t& sample : instrument.noteSample) sample = readBlockStreamU8(header);
    readEnvelopes(header, instrument);
    for (uint8_t AutomaticVibrato::*field :
         {&AutomaticVibrato::vibratoType, &AutomaticVibrato::vibratoSweep,
          &AutomaticVibrato::vibratoDepth, &AutomaticVibrato::vibratoRate})
        instrument.vibrato.*field = readBlockStreamU8(header);
    instrument.fadeout = readBlockStreamU16(header);

    const ByteView sampleHeaders = readBlockStreamBytes(in, sampleCount * stride);
    if (in.failed) return cutShort();
    for (size_t i = 0; i < sampleCount; ++i) {
        auto sample = readSample({sampleHeaders.subspan(i * stride, stride)}, in);
        if (!sample) return sample.refusal();
        instrument.samples.push_back(*std::move(sample));
    }
    return instrument;
}

} // namespace

bool isXmModuleFile(ByteView file) { return hasTextAt(file, 0, "Extended M"); }

Result<MusicModule> readXmModule(ByteView file) {
    BlockStreamReader in{file};
    MusicModule module;
    module.kind = MusicKind::xm;
    readBlockStreamBytes(in, identificationSize);
    module.name = readFileName(in, titleSize);
    readBlockStreamBytes(in, trackerNameSize);
    const int version = readBlockStreamU16(in);
    BlockStreamReader header = readHeader(in);
    if (in.failed) return cutShort();
    // These two store their instruments first.
    if (version == 0x0102 || version == 0x0103)
        return refused("XM modules before version 1.04 cannot be played");

    const int songLength = readBlockStreamU16(header);
    module.restart = readBlockStreamU16(header);
    module.channels = readBlockStreamU16(header);
    const int patternCount = readBlockStreamU16(header);
    const int instrumentCount = readBlockStreamU16(header);
    module.linearFrequency = readBlockStreamU16(header) & 1;
    if (const int speed = readBlockStreamU16(header)) module.speed = speed;
    module.bpm = std::clamp<int>(readBlockStreamU16(header), lowestBpm, highestBpm);
    if (songLength == 0 || songLength > maxSongLength)
        return refused("the module's song length is not 1 to 256");
    if (module.channels == 0 || module.channels > maxMusicChannels)
        return refused("the module does not have 1 to 32 channels");
    if (patternCount > maxPatterns) return refused("the module has more than 256 patterns");
    if (instrumentCount > maxInstruments)
        return refused("the module has more than 128 instruments");

    for (int i = 0; i < patternCount; ++i) {
        auto pattern = readPattern(in, module.channels);
        if (!pattern) return pattern.refusal();
        module.patterns.push_back(*std::move(pattern));
    }
    // The order may name patterns that are not stored because they are empty.
    module.patterns.push_back(emptyPattern(usualPatternRows, module.channels));
    for (int i = 0; i < songLength; ++i)
        module.order.push_back(std::min<int>(readBlockStreamU8(header), patternCount));

    for (int i = 0; i < instrumentCount; ++i) {
        auto instrument = readInstrument(in);
        if (!instrument) return instrument.refusal();
        module.instruments.push_back(*std::move(instrument));
    }
    return module;
}

} // namespace korvane
