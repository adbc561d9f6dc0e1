#include "sound/periods.h"

#include <algorithm>
#include <array>
#include <cstdlib>

#include "sound/music_module.h"

namespace korvane {
namespace {

constexpr int highestNote = 119, modNoteCount = 108;
constexpr int entriesPerSemitone = 8, finetunesPerEntry = 16;

// An octave in eighths of a semitone, from one semitone below its first note.
constexpr std::array<int, 105> octavePeriods = {
    15356, 15245, 15136, 15027, 14919, 14811, 14705, 14599, 14494, 14390, 14286, 14183,
    14081, 13980, 13879, 13780, 13680, 13582, 13484, 13387, 13291, 13195, 13100, 13006,
    12913, 12820, 12727, 12636, 12545, 12455, 12365, 12276, 12188, 12100, 12013, 11927,
    11841, 11756, 11671, 11587, 11504, 11421, 11339, 11257, 11176, 11096, 11016, 10937,
    10858, 10780, 10702, 10625, 10549, 10473, 10398, 10323, 10249, 10175, 10102, 10029,
    9957,  9885,  9814,  9743,  9673,  9604,  9535,  9466,  9398,  9330,  9263,  9197,
    9130,  9065,  8999,  8935,  8870,  8807,  8743,  8680,  8618,  8556,  8494,  8433,
    8373,  8312,  8253,  8193,  8134,  8076,  8018,  7960,  7903,  7846,  7789,  7733,
    7678,  7622,  7568,  7513,  7459,  7405,  7352,  7299,  7247};

} // namespace

int xmPeriod(int note, int finetune) {
    note = std::clamp(note, 0, highestNote);
    const int octave = note / 12, fine = finetune + 128;
    const int entry = note % 12 * entriesPerSemitone + fine / finetunesPerEntry;
    const int lower = 4 * octavePeriods[entry] >> octave;
    const int higher = 4 * octavePeriods[entry + 1] >> octave;
    const int share = fine % finetunesPerEntry;
    return (lower * (finetunesPerEntry - share) + higher * share) / finetunesPerEntry;
}

int linearPeriod(int note, int finetune) {
    return (highestNote + 1 - std::clamp(note, 0, highestNote)) * 128 - finetune;
}

int modPeriod(int note, int finetune) { return xmPeriod(note, finetune) / 4; }

int16_t noteOfStoredPeriod(int period) {
    constexpr int tolerance = 2; // trackers round their tables differently
    if (period == 0) return PatternCell::noNote;
    for (int16_t note = 0; note < modNoteCount; ++note)
        if (std::abs(period - modPeriod(note, 0) / 2) <= tolerance) return note;
    return PatternCell::noNote;
}

int finetuneOfNibble(int nibble) { return int8_t(nibble << 4); }

} // namespace korvane
