// The effect column of a pattern cell.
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
    finePortaUp = 0xE01,
    finePortaDown = 0xE02,
    setFinetune = 0xE05,
    patternLoop = 0xE06,
    coarsePanning = 0xE08,
    fineVolumeUp = 0xE0A,
    fineVolumeDown = 0xE0B,
    noteCut = 0xE0C,
    noteDelay = 0xE0D,
    patternDelay = 0xE0E,
};

struct CellEffect {
    explicit CellEffect(const PatternCell& cell)
        : kind(TrackerEffect(cell.effect)), parameter(cell.parameter), x(parameter >> 4),
          y(parameter & 15) {
        if (kind == TrackerEffect::extended) kind = TrackerEffect(cell.effect << 8 | x);
    }

    TrackerEffect kind;
    int parameter;
    int x, y; // its two digits
};

} // namespace korvane
