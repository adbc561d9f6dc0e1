// Any bytes are refused or become a sound that plays.
#include <utility>

#include "platform/audio/sound_output.h"
#include "sound/wave_file.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    using namespace korvane;
    auto wave = readWaveFile({data, size}, 0);
    if (!wave) return 0;
    SoundOutput output;
    output.playFromStart(output.createBuffer(std::move(wave->samples), wave->rate), true);
    std::vector<SoundFrame> frames(1000);
    output.mix(frames);
    return 0;
}
