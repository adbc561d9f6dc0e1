// A piece of tracker music: patterns of notes, the order in which they play, and instruments.
#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

constexpr int maxMusicChannels = 32;
constexpr int modSampleCount = 31;
constexpr int xmNoteCount = 96;
constexpr int usualPatternRows = 64;

enum class MusicKind { mod, xm };

struct PatternCell {
    static constexpr int noNote = -1, keyOff = xmNoteCount + 1;

    int16_t note = noNote;  // in semitones, see periods.h; an XM counts from 1
    uint8_t instrument = 0; // from 1; 0 is none
    uint8_t volume = 0;     // the volume column of an XM
    uint8_t effect = 0, parameter = 0;
};

struct MusicPattern {
    int rows = 0;
    std::vector<PatternCell> cells; // row by row
};

// Samples laid out for the mixer, which thus knows one kind of loop and needs no test for the
// end when it interpolates.
struct SampleWave {
    std::vector<int16_t> data; // `length` samples and the one that follows them; or empty
    uint32_t length = 0;
    uint32_t loopLength = 0; // so many samples at the end repeat
};

enum class SampleLoop { none, forward, pingPong };

// A loop is cut to its samples, and one of length 0 is none.
SampleWave makeSampleWave(std::vector<int16_t> samples, SampleLoop loopType, size_t loopStart,
                          size_t loopLength);

struct MusicSample {
    std::string name{};
    SampleWave wave{};
    int volume = 0;
    int finetune = 0; // in 1/128 of a semitone
    int relativeNote = 0;
    int panning = 0; // XM: 0 is left, 255 right
};

struct MusicEnvelope {
    struct Point {
        uint32_t tick = 0;
        float value = 0; // 0 to 1
    };
    static constexpr int noPoint = -1;

    std::vector<Point> points; // none when it is switched off
    int sustain = noPoint, loopStart = noPoint, loopEnd = noPoint;
};

// A vibrato that all notes of an XM's instrument have.
struct AutomaticVibrato {
    enum Type : uint8_t { sine, square, rampDown, rampUp };
    uint8_t vibratoType = sine;
    uint8_t vibratoSweep = 0; // ticks until it has its full depth
    uint8_t vibratoDepth = 0, vibratoRate = 0;
};

// Each sample of a MOD is an instrument of its own.
struct MusicInstrument {
    std::string name;
    std::vector<MusicSample> samples;
    std::array<uint8_t, xmNoteCount> noteSample{};
    MusicEnvelope volumeEnvelope, panningEnvelope;
    AutomaticVibrato vibrato;
    int fadeout = 0; // a tick after the key is off, in 1/32768
};

struct MusicModule {
    MusicKind kind = MusicKind::mod;
    std::string name;
    int channels = 0;
    int speed = 6; // ticks a row
    int bpm = 125;
    bool linearFrequency = false; // XM: slides go by semitones, not by periods
    int restart = 0;              // XM: where its maker wants it to go on after the end
    std::vector<int> order;       // never empty; every entry names one of `patterns`
    std::vector<MusicPattern> patterns;
    std::vector<MusicInstrument> instruments;
};

// A MOD or an XM, told apart by their content.
Result<MusicModule> readMusicModule(ByteView file);

} // namespace korvane
