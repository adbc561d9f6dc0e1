#include "sound/music_module.h"

#include <algorithm>
#include <utility>

#include "sound/module_readers.h"

namespace korvane {

SampleWave makeSampleWave(std::vector<int16_t> samples, SampleLoop loopType, size_t loopStart,
                          size_t loopLength) {
    if (samples.empty()) return {};
    loopStart = std::min(loopStart, samples.size());
    loopLength =
        loopType == SampleLoop::none ? 0 : std::min(loopLength, samples.size() - loopStart);

    int16_t following = samples.back();
    if (loopLength > 0) {
        const size_t end = loopStart + loopLength;
        const int16_t turningPoint = samples[std::min(end, samples.size() - 1)];
        samples.resize(end);
        if (loopType == SampleLoop::pingPong) {
            samples.push_back(turningPoint);
            for (size_t i = end - 1; i > loopStart; --i) samples.push_back(samples[i]);
            loopLength *= 2;
        }
        following = samples[loopStart];
    }
    const auto length = uint32_t(samples.size());
    samples.push_back(following);
    return {std::move(samples), length, uint32_t(loopLength)};
}

Result<MusicModule> readMusicModule(ByteView file) {
    return isXmModuleFile(file) ? readXmModule(file) : readModModule(file);
}

} // namespace korvane
