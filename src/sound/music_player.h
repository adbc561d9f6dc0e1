// Background music: a list of modules, of which a thread keeps one playing through the stream of
// the sound output. All calls come from one thread, in any order.
#pragma once

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

#include "platform/audio/sound_output.h"
#include "platform/result.h"
#include "sound/tracker.h"

namespace korvane {

// What becomes of the volume. A fade takes ten ticks, and the target volume limits all of them.
enum class MusicFade { none, out, in, mute, full };

class MusicPlayer {
public:
    static constexpr size_t maxModules = 32;

    explicit MusicPlayer(SoundOutput& output) : output_(output) {}
    ~MusicPlayer() { stopMusicPlayer(); }

    // Appends a MOD or XM file to the list and gives its index.
    Result<int> loadMusicModule(const std::string& path);
    // Empties the list. What is playing plays on.
    void resetMusicPlayer();

    // The first module is heard after 640 ms. Calls made in the first half of that time count from
    // its first frame; later ones are heard after about 320 ms. A running player just goes on.
    Result<void> startMusicPlayer();
    // Also empties the list.
    void stopMusicPlayer();

    // Plays a module of the list from its start.
    Result<void> requestMusicModule(int index);
    // Whether a module that ends starts again, or the next of the list follows.
    void setMusicLoop(bool loop);
    void setMusicFadeMode(MusicFade mode);
    // The highest volume, 0 to 1. Ends a fade, and does not raise the volume by itself.
    void setMusicTargetVolume(float volume);

private:
    void endThread();
    void runMusicStreamThread();
    void fade();
    void chooseModule();
    void mixMusicBlock(std::vector<SoundFrame>& block);

    SoundOutput& output_;
    std::thread thread_;

    std::mutex mutex_; // for all that follows
    std::vector<std::shared_ptr<const MusicModule>> musicModules_;
    size_t musicListIndex_ = 0;
    std::optional<size_t> musicRequest_;
    std::optional<Tracker> tracker_;
    bool musicLoop_ = false;
    MusicFade musicFadeMode_ = MusicFade::none;
    float musicVolume_ = 1, musicTargetVolume_ = 1;
};

} // namespace korvane
