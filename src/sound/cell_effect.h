// The effects of a pattern cell. What an XM has in its volume column is a second one.
#pragma once

#include "sound/music_module.h"

namespace korvane {

// By the digits that trackers show. Those without a name here are not played.
enum class TrackerEffect {
    arpeggio = 0x0,
    portaUp = 0x1,
    portaDown = 0x2,
    tonePorta = 0x3,
    vibrato = 0x4,
    tonePortaAndSlide = 0x5,
    vibratoAndSlide = 0x6,
    tremolo = 0x7,
    panning = 0x8,
    sampleOffset = 0x9,
    volumeSlide = 0xA,
    positionJump = 0xB,
    setVolume = 0xC,
    patternBreak = 0xD,
    extended = 0xE, // the first digit of the parameter chooses among those from 0xE00
    setSpeed = 0xF,
    globalVolume = 0x10, // of an XM, as are all others without a digit of their own
    multiRetrigger = 0x1B,
    finePortaUp = 0xE01,
    finePortaDown = 0xE02,
    setFinetune = 0xE05,
    patternLoop = 0xE06,
    coarsePanning = 0xE08,
    retrigger = 0xE09,
    fineVolumeUp = 0xE0A,
    fineVolumeDown = 0xE0B,
    noteCut = 0xE0C,
    noteDelay = 0xE0D,
    patternDelay = 0xE0E,
};

struct CellEffect {
    CellEffect() : CellEffect(0, 0) {}
    CellEffect(int effect, int given)
        : kind(TrackerEffect(effect)), parameter(given), x(parameter >> 4), y(parameter & 15) {
        if (kind == TrackerEffect::extended) kind = TrackerEffect(effect << 8 | x);
    }
    explicit CellEffect(const PatternCell& cell) : CellEffect(cell.effect, cell.parameter) {}

    TrackerEffect kind;
    int parameter;
    int x, y; // its two digits
};

inline CellEffect volumeColumnEffect(int volume) {
    constexpr int zero = 0x10, full = 0x50;
    const int amount = volume & 15;
    if (volume >= zero && volume <= full) return {0xC, volume - zero};
    switch (volume >> 4) {
    case 0x6: return {0xA, amount};
    case 0x7: return {0xA, amount << 4};
    case 0x8: return {0xE, 0xB0 | amount};
    case 0x9: return {0xE, 0xA0 | amount};
    case 0xB: return {0x4, amount};
    case 0xC: return {0x8, amount << 4};
    case 0xF: return {0x3, amount << 4};
    default: return {};
    }
}

} // namespace korvane
