// Turns a module into frames, a tick at a time. It knows no threads and no device, and leaves the
// module as it is.
#pragma once

#include <array>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "sound/music_channel.h"

namespace korvane {

class Tracker {
public:
    explicit Tracker(std::shared_ptr<const MusicModule> module);

    // Appends the frames of the next tick. `musicVolume` is 0 to 1.
    void playTick(float musicVolume, std::vector<SoundFrame>& out);

    // The song has passed its last position. One that ends in a jump back never does.
    bool musicEnded() const { return musicEnded_; }

    const std::shared_ptr<const MusicModule>& module() const { return module_; }

private:
    struct PatternLoop {
        int loopRow = 0, loopCount = 0;
    };
    // What a row's effects ask for its end.
    struct RowEnd {
        int patternDelay = 0; // in rows
        std::optional<int> jumpPosition, breakRow, loopRow;
    };

    const MusicPattern& pattern() const;
    std::span<const PatternCell> row() const;
    void startRow();
    void enterPosition(int position, int row);
    void endRow();

    std::shared_ptr<const MusicModule> module_;
    int musicSpeed_, bpm_;
    float globalVolume_ = 1; // of an XM
    int songPosition_ = 0, songRow_ = 0, songTick_ = 0;
    bool musicEnded_ = false;
    RowEnd rowEnd_;
    std::array<PatternLoop, maxMusicChannels> loops_;
    std::array<MusicChannel, maxMusicChannels> musicChannels_;
    ChangedFinetunes finetunes_;
};

} // namespace korvane
