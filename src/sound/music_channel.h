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
        int step();
    };

    void rememberParameters(const PatternCell& cell, MusicKind kind);
    void startNote(const PatternCell& cell, int period);
    void startModRow(const PatternCell& cell, const MusicTick& tick);
    void startXmRow(const PatternCell& cell, const MusicModule& module);
    bool isDelayed(const CellEffect& effect, int songTick);
    double stepPeriod(const CellEffect& effect, const MusicTick& tick);
    int stepVolume(const CellEffect& effect, int songTick);
    float gain(int volume, const MusicTick& tick) const;
    float leftShare() const;

    const MusicInstrument* instrument_ = nullptr;
    const MusicSample* sample_ = nullptr;
    WavePosition position_ = 0;
    int note_ = PatternCell::noNote; // MOD: for an instrument that comes without one
    int period_ = 0;                 // 0 is silent
    int portaUpSpeed_ = 0, portaDownSpeed_ = 0, tonePortaSpeed_ = 0, tonePortaTarget_ = 0;
    int volume_ = 0, volumeSlide_ = 0, savedVolume_ = 0;
    Oscillator vibrato_, tremolo_;
    int fadeLevel_ = 0, fadeoutSpeed_ = 0;
    uint32_t envelopeTick_ = 0;
    float channelPan_ = 0.5f; // 0 is left, 1 right
};

} // namespace korvane
