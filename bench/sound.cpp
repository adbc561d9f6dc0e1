// Our tracker beside libopenmpt, which is set to do no more than we do.
#include <libopenmpt/libopenmpt.hpp>

#include "../tests/sound/sound_files.h"
#include "compare.h"
#include "sound/tracker.h"

namespace korvane::bench {
namespace {

using namespace sound_files;

constexpr size_t minute = 60 * soundFrameRate;

// All channels sound all the time, from long samples and short loops, with envelopes and effects.
Bytes busyModule(int channels) {
    Song song{.channels = channels};
    const Envelope swell{5, 3, {{0, 64}, {10, 30}, {20, 64}}, 0, 0, 2};
    for (const int length : {32, 2000, 30000, 60000}) {
        Sample sample = sine(length);
        sample.pingPong = length == 2000;
        sample.sixteenBits = length >= 30000;
        sample.volume = 20;
        song.instruments.push_back({.samples = {sample}, .volume = swell, .panning = swell});
    }
    constexpr int effects[] = {0, 0x047, 0x446, 0x102, 0xA10};
    Pattern& pattern = song.patterns.emplace_back(64);
    for (int row = 0; row < 64; ++row)
        for (int channel = 0; channel < channels; ++channel) {
            Cell cell{.effect = effects[(row + channel) % std::size(effects)]};
            if (row == 0 || (row + channel) % 4 == 0) {
                cell.note = xmC - 12 + (row * 7 + channel * 5) % 36;
                cell.instrument = 1 + channel % 4;
            }
            pattern[row].push_back(cell);
        }
    song.order.assign(8, 0);
    return xmFile(song);
}

void playOurs(const Bytes& file) {
    Tracker tracker(std::make_shared<const MusicModule>(*readMusicModule(file)));
    std::vector<SoundFrame> frames;
    for (size_t played = 0; played < minute; played += frames.size()) {
        frames.clear();
        tracker.playTick(1, frames);
        keep(frames.back());
    }
}

void playTheirs(const Bytes& file) {
    constexpr int linearInterpolation = 2;
    constexpr size_t blockFrames = 3528;
    openmpt::module module(file);
    module.set_render_param(openmpt::module::RENDER_INTERPOLATIONFILTER_LENGTH,
                            linearInterpolation);
    module.set_render_param(openmpt::module::RENDER_VOLUMERAMPING_STRENGTH, 0);
    module.ctl_set_integer("dither", 0);
    std::vector<int16_t> values(2 * blockFrames);
    for (size_t played = 0; played < minute; played += blockFrames)
        keep(module.read_interleaved_stereo(soundFrameRate, blockFrames, values.data()));
}

const Group sound("sound", [] {
    for (const int channels : {8, 32}) {
        const Bytes file = busyModule(channels);
        compare(
            "a minute of a busy XM, " + std::to_string(channels) + " channels", "libopenmpt",
            [&] { playOurs(file); }, [&] { playTheirs(file); },
            "both with linear interpolation, without volume ramps and dither");
    }
});

} // namespace
} // namespace korvane::bench
