// A tracker gives pitch as a period: twice the period is an octave lower. Notes count in
// semitones, and note 49 plays a sample at about 8,370 Hz. Finetunes are -128 to 127.
#pragma once

#include <cstdint>

namespace korvane {

// Notes outside the ten octaves play as the nearest one inside.
int xmPeriod(int note, int finetune);

// For XMs with linear frequency: 128 to a semitone, whatever the octave.
int linearPeriod(int note, int finetune);

// A quarter of `xmPeriod`, and twice what a MOD file stores.
int modPeriod(int note, int finetune);

// The note that a MOD file means by a period, or `PatternCell::noNote`.
int16_t noteOfStoredPeriod(int period);

// The finetune that a MOD means by the low four bits.
int finetuneOfNibble(int nibble);

} // namespace korvane
