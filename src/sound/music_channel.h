// One column of a module: what its notes and effects make of pitch, volume and side.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "sound/cell_effect.h"
#include "sound/mix_channel.h"
#include "sound/music_module.h"

namespace korvane {

// Finetunes that a MOD has given its samples while it plays.
using ChangedFinetunes = std::array<std::optional<int>, modSampleCount>;

// What all channels share during one tick.
struct MusicTick {
    const MusicModule& module;
    ChangedFinetunes& finetunes;
    int songTick;     // in the row, from 0
    double frameRate; // frames a second, with the tick rounded to whole frames
    float musicVolume;
};

class MusicChannel {
public:
    // Adds this channel's sound to the frames of the tick.
    void play(const PatternCell& cell, const MusicTick& tick, std::span<SoundFrame> out);

private:
    // Vibrato and tremolo.
    struct Oscillator {
        int depth = 0, speed = 0, position = 0;

        void set(const CellEffect& effect, bool restart);
        int step(bool moves = true);
    };

    // Where a note stands in one of its instrument's envelopes.
    struct EnvelopeRun {
        uint32_t tick = 0;

        void advance(const MusicEnvelope& envelope, bool isReleased);
        float value(const MusicEnvelope& envelope, float whenOff) const;
    };

    CellEffect effectOf(const PatternCell& cell, MusicKind kind);
    void rememberParameters(const CellEffect& effect, const PatternCell& cell, MusicKind kind);
    void setVolumeAndSide(const CellEffect& effect);
    void startModRow(const PatternCell& cell, const MusicTick& tick);
    void startXmRow(const PatternCell& cell, bool glides, const MusicModule& module);
    void setOffset(const CellEffect& effect);
    void releaseKey();
    void stepNote();
    bool isDelayed(const CellEffect& effect, int songTick);
    void strikeAgain(const CellEffect& effect, const PatternCell& cell, int songTick);
    double stepPeriod(const CellEffect& effect, const MusicTick& tick);
    double stepAutomaticVibrato();
    int stepVolume(const CellEffect& effect, const CellEffect& column, int songTick);
    float gain(int volume, const MusicTick& tick) const;
    float leftShare() const;

    const MusicInstrument* chosen_ = nullptr; // XM: for the next note
    const MusicInstrument* instrument_ = nullptr;
    const MusicSample* sample_ = nullptr;
    WavePosition position_ = 0;
    int note_ = PatternCell::noNote; // MOD: for an instrument that comes without one
    int period_ = 0;                 // 0 is silent
    int portaUpSpeed_ = 0, portaDownSpeed_ = 0, tonePortaSpeed_ = 0, tonePortaTarget_ = 0;
    int volume_ = 0, volumeSlide_ = 0, savedVolume_ = 0, slideMemory_ = 0, offsetMemory_ = 0;
    int retriggerSpeed_ = 0, retriggerVolume_ = 0, retriggerCount_ = 0;
    Oscillator vibrato_, tremolo_;

    // XM: since the note or its instrument was given.
    bool isReleased_ = false;
    int fadeLevel_ = 0;
    EnvelopeRun volumeRun_, panningRun_;
    int vibratoTick_ = 0, sweepTick_ = 0;
    float channelPan_ = 0.5f; // 0 is left, 1 right
};

} // namespace korvane
