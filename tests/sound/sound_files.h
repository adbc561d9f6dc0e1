// Writes small WAV, MOD and XM files.
#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <string_view>
#include <vector>

#include "formats/compression/block_stream.h"

namespace korvane::sound_files {

inline void put8(BlockStream& out, std::initializer_list<int> values) {
    for (const int value : values) writeBlockStreamU8(out, uint8_t(value));
}
inline void put16(BlockStream& out, std::initializer_list<int> values) {
    for (const int value : values) writeBlockStreamU16(out, uint16_t(value));
}
inline void put32(BlockStream& out, std::initializer_list<int> values) {
    for (const int value : values) writeBlockStreamU32(out, uint32_t(value));
}
inline void putZeros(BlockStream& out, size_t count) { out.bytes.resize(out.size() + count); }
inline void putText(BlockStream& out, std::string_view text) {
    for (const char letter : text) put8(out, {letter});
}
inline void putName(BlockStream& out, std::string_view name, size_t size) {
    putText(out, name);
    putZeros(out, size - name.size());
}

struct Wave {
    std::vector<int> samples{};
    int bits = 16, channels = 1, rate = 44100, coding = 1;
    std::string_view comment{}; // a chunk before the samples
};

inline Bytes waveFile(const Wave& wave) {
    BlockStream out;
    const int frameSize = wave.channels * wave.bits / 8;
    putText(out, "RIFF....WAVEfmt ");
    put32(out, {16});
    put16(out, {wave.coding, wave.channels});
    put32(out, {wave.rate, wave.rate * frameSize});
    put16(out, {frameSize, wave.bits});
    if (!wave.comment.empty()) {
        putText(out, "LIST");
        put32(out, {int(wave.comment.size())});
        putText(out, wave.comment);
        putZeros(out, wave.comment.size() % 2);
    }
    putText(out, "data");
    put32(out, {int(wave.samples.size()) * (wave.bits == 8 ? 1 : 2)});
    for (const int sample : wave.samples) (wave.bits == 8 ? put8 : put16)(out, {sample});
    return out.bytes;
}

// The note that plays a sample at its own rate, as each format stores it.
constexpr int modC = 428, xmC = 49;

struct Cell {
    int note = 0, instrument = 0;
    int effect = 0; // as trackers show it: 0xC20
    int volume = 0;
};
using Row = std::vector<Cell>;
using Pattern = std::vector<Row>; // cells and, in a MOD, rows that are left out are empty

struct Sample {
    std::vector<int> data{}; // -128 to 127
    int loopStart = 0, loopLength = 0;
    int finetune = 0, volume = 64, panning = 128, relativeNote = 0;
    bool pingPong = false, sixteenBits = false;
    std::string_view name{};
};

struct Envelope {
    int type = 0, count = 0;
    std::vector<std::pair<int, int>> points{};
    int sustain = 0, loopStart = 0, loopEnd = 0;
};

struct Instrument {
    std::vector<Sample> samples{};
    int secondSampleFrom = 97; // a note
    Envelope volume{}, panning{};
    int fadeout = 0;
    std::array<int, 4> vibrato{}; // type, sweep, depth, rate
    std::string_view name{};
};

struct Song {
    std::vector<Pattern> patterns{};
    std::vector<Instrument> instruments{};
    std::vector<int> order{0};
    int channels = 4, bpm = 125;
    bool isLinear = false;
    int restart = 0;
    std::string_view name{};
};

// Loops, with 16 samples to a wave.
inline Sample sine(int length = 16) {
    Sample sample{.loopLength = length};
    for (int i = 0; i < length; ++i)
        sample.data.push_back(int(std::lround(100 * std::sin(i * std::numbers::pi / 8))));
    return sample;
}

inline Sample steady(int value) { return {.data = std::vector(16, value), .loopLength = 16}; }

inline Cell cellAt(const Pattern& pattern, size_t row, size_t channel) {
    return row < pattern.size() && channel < pattern[row].size() ? pattern[row][channel] : Cell{};
}

inline Bytes modFile(Song song, std::string_view tag = "M.K.") {
    BlockStream out;
    const auto putLength = [&](int samples) { put8(out, {samples >> 9, samples >> 1}); };
    putName(out, song.name, 20);
    song.instruments.resize(31, {{Sample{}}});
    for (const Instrument& instrument : song.instruments) {
        const Sample& sample = instrument.samples[0];
        putName(out, sample.name, 22);
        putLength(int(sample.data.size()));
        put8(out, {sample.finetune & 15, sample.volume});
        putLength(sample.loopStart);
        putLength(std::max(sample.loopLength, 2));
    }
    put8(out, {int(song.order.size()), 0});
    song.order.resize(128);
    for (const int pattern : song.order) put8(out, {pattern});
    putText(out, tag);
    for (const Pattern& pattern : song.patterns)
        for (int i = 0; i < 64 * song.channels; ++i) {
            const Cell cell = cellAt(pattern, i / song.channels, i % song.channels);
            put8(out, {(cell.instrument & 0xF0) | cell.note >> 8, cell.note,
                       cell.instrument << 4 | cell.effect >> 8, cell.effect});
        }
    for (const Instrument& instrument : song.instruments)
        for (const int value : instrument.samples[0].data) put8(out, {value});
    return out.bytes;
}

inline void putXmInstrument(BlockStream& out, Instrument instrument) {
    put32(out, {instrument.samples.empty() ? 29 : 243});
    putName(out, instrument.name, 23);
    put16(out, {int(instrument.samples.size())});
    if (instrument.samples.empty()) return;
    put32(out, {40});
    for (int note = 1; note <= 96; ++note) put8(out, {note >= instrument.secondSampleFrom});
    Envelope &volume = instrument.volume, &panning = instrument.panning;
    for (Envelope* envelope : {&volume, &panning}) {
        envelope->points.resize(12);
        for (const auto& [tick, value] : envelope->points) put16(out, {tick, value});
    }
    put8(out, {volume.count, panning.count, volume.sustain, volume.loopStart, volume.loopEnd,
               panning.sustain, panning.loopStart, panning.loopEnd, volume.type, panning.type});
    for (const int value : instrument.vibrato) put8(out, {value});
    put16(out, {instrument.fadeout, 0});
    for (const Sample& sample : instrument.samples) {
        const int width = sample.sixteenBits ? 2 : 1;
        const int loop = sample.pingPong ? 2 : sample.loopLength > 0;
        put32(out, {int(sample.data.size()) * width, sample.loopStart * width,
                    sample.loopLength * width});
        put8(out, {sample.volume, sample.finetune, loop | sample.sixteenBits << 4, sample.panning,
                   sample.relativeNote});
        put8(out, {0});
        putName(out, sample.name, 22);
    }
    for (const Sample& sample : instrument.samples) {
        int last = 0;
        for (const int value : sample.data) {
            sample.sixteenBits ? put16(out, {(value - last) * 256}) : put8(out, {value - last});
            last = value;
        }
    }
}

// With an order table no longer than the song.
inline Bytes xmFile(const Song& song) {
    BlockStream out;
    putText(out, "Extended Module: ");
    putName(out, song.name, 20);
    put8(out, {0x1A});
    putZeros(out, 20);
    put16(out, {0x0104});
    put32(out, {20 + int(song.order.size())});
    put16(out, {int(song.order.size()), song.restart, song.channels, int(song.patterns.size()),
                int(song.instruments.size()), song.isLinear, 6, song.bpm});
    for (const int pattern : song.order) put8(out, {pattern});
    for (const Pattern& pattern : song.patterns) {
        BlockStream cells;
        for (size_t i = 0; i < pattern.size() * song.channels; ++i) {
            const Cell cell = cellAt(pattern, i / song.channels, i % song.channels);
            if (cell.note > 0)
                put8(cells,
                     {cell.note, cell.instrument, cell.volume, cell.effect >> 8, cell.effect});
            else
                put8(cells, {0x9E, cell.instrument, cell.volume, cell.effect >> 8, cell.effect});
        }
        put32(out, {9});
        put8(out, {0});
        put16(out, {int(pattern.size()), int(cells.size())});
        writeBlockStreamBytes(out, cells.bytes);
    }
    for (const Instrument& instrument : song.instruments) putXmInstrument(out, instrument);
    return out.bytes;
}

} // namespace korvane::sound_files
