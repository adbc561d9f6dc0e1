// Any bytes are refused or become a MOD or XM that plays.
#include <utility>

#include "sound/tracker.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace korvane;
    auto module = readMusicModule({data, size});
    if (!module) return 0;
    Tracker tracker(std::make_shared<const MusicModule>(*std::move(module)));
    std::vector<SoundFrame> frames;
    while (frames.size() < soundFrameRate) tracker.playTick(1, frames);
    return 0;
}
