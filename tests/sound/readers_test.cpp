#include <gtest/gtest.h>

#include "sound/music_module.h"
#include "sound/wave_file.h"
#include "sound_files.h"

namespace korvane::sound_files {
namespace {

Bytes with(Bytes file, size_t offset, std::initializer_list<uint8_t> bytes) {
    std::ranges::copy(bytes, file.begin() + ptrdiff_t(offset));
    return file;
}

struct Damaged {
    Bytes file;
    const char* reason;
};

TEST(WaveFile, BecomesMonoAtTheOutputsRate) {
    const struct {
        const char* what;
        Wave wave;
        int rate;
        std::vector<int16_t> expected;
    } cases[] = {
        {"16 bits", {{0, 400, -400, 0}}, 0, {0, 300, 0, -300}},
        {"8 bits", {.samples = {255, 127}, .bits = 8}, 0, {16384, 8192}},
        {"stereo", {.samples = {100, 300, -50, 50}, .channels = 2}, 0, {200, 100}},
        {"an odd chunk first", {.samples = {7, 7}, .comment = "odd"}, 0, {7, 7}},
        {"its own rate", {.samples = {0, 400}, .rate = 22050}, -1, {0, 100, 200, 300}},
        {"the caller's rate", {.samples = {0, 400}, .rate = 8000}, 22050, {0, 100, 200, 300}},
        {"no samples", {}, 0, {}},
    };
    for (const auto& [what, wave, rate, expected] : cases) {
        const auto samples = readWaveFile(waveFile(wave), rate);
        ASSERT_TRUE(samples) << what << ": " << samples.reason();
        EXPECT_EQ(*samples, expected) << what;
    }
}

TEST(WaveFile, ALongSoundKeepsItsShapeToTheEnd) {
    Wave ramp{.rate = 11025};
    for (int i = 0; i < 60000; ++i) ramp.samples.push_back(i / 2);
    const auto samples = readWaveFile(waveFile(ramp), 0);
    ASSERT_EQ(samples->size(), 240000u);
    EXPECT_TRUE(std::ranges::is_sorted(*samples));
    EXPECT_EQ(samples->back(), 29999);
}

TEST(WaveFile, RefusesWithTheReason) {
    const std::vector<int> samples(601);
    for (const auto& [file, reason] :
         std::vector<Damaged>{{with(waveFile({}), 0, {'O', 'g', 'g', 'S'}), "not a WAV"},
                              {waveFile({.samples = samples, .coding = 2}), "not PCM"},
                              {waveFile({.samples = samples, .bits = 24}), "not PCM"},
                              {waveFile({.samples = samples, .channels = 0}), "damaged"},
                              {waveFile({.samples = samples, .rate = 0}), "no sample rate"},
                              {waveFile({.samples = samples, .rate = 1}), "ten minutes"},
                              {with(waveFile({samples}), 43, {0x7F}), "cut short"}})
        EXPECT_NE(readWaveFile(file, 0).reason().find(reason), std::string::npos) << reason;
}

const Song song{.patterns = {{{{xmC, 1}}}}, .instruments = {{{sine()}}}};
constexpr size_t modSongLength = 950, modOrder = 952;

TEST(MusicModule, RefusesWithTheReason) {
    const Bytes mod = modFile(song), xm = xmFile(song);
    for (const auto& [file, reason] :
         std::vector<Damaged>{{Bytes(5000), "not a MOD or XM"},
                              {modFile(song, "16CH"), "16CH"},
                              {with(mod, modSongLength, {0}), "song length"},
                              {with(mod, modSongLength, {129}), "song length"},
                              {with(mod, modOrder, {1}), "cut short"},
                              {with(xm, 58, {2, 1}), "version"},
                              {with(xm, 63, {0x7F}), "cut short"},
                              {with(xm, 64, {0, 0}), "song length"},
                              {with(xm, 64, {1, 1}), "song length"},
                              {with(xm, 68, {0}), "channels"},
                              {with(xm, 68, {33}), "channels"},
                              {with(xm, 70, {1, 1}), "patterns"},
                              {with(xm, 72, {129}), "instruments"},
                              {with(xm, 86, {0, 0}), "rows"},
                              {with(xm, 86, {1, 1}), "rows"}})
        EXPECT_NE(readMusicModule(file).reason().find(reason), std::string::npos) << reason;
}

TEST(MusicModule, RefusesAFileCutAnywhere) {
    for (const Bytes& file : {modFile(song), xmFile(song)}) {
        EXPECT_TRUE(readMusicModule(file));
        for (size_t size = 0; size < file.size(); ++size)
            ASSERT_FALSE(readMusicModule(ByteView(file).first(size))) << size;
    }
}

TEST(MusicModule, FindsItsSamplesInEveryLayout) {
    const std::vector<Instrument> flat = {{{steady(100)}}};
    Sample wide = steady(50);
    wide.sixteenBits = true;
    const std::pair<const char*, Bytes> cases[] = {
        {"a pattern named only behind the song's end",
         with(modFile({.patterns = {{}, {}}, .instruments = flat}), modOrder + 5, {1})},
        {"rubbish behind the song's end",
         with(modFile({.patterns = {{}}, .instruments = flat}), modOrder + 5, {99})},
        {"128 positions", modFile({{{}}, flat, std::vector(128, 0)})},
        {"six channels", modFile({.patterns = {{}}, .instruments = flat, .channels = 6}, "6CHN")},
        {"eight channels", modFile({.patterns = {{}}, .instruments = flat, .channels = 8}, "8CHN")},
        {"16 bits behind an empty instrument", xmFile({.instruments = {{}, {{wide}}}})},
    };
    for (const auto& [what, file] : cases) {
        const auto module = readMusicModule(file);
        ASSERT_TRUE(module) << what << ": " << module.reason();
        const MusicInstrument& instrument = module->instruments.at(module->kind == MusicKind::xm);
        EXPECT_EQ(instrument.samples.at(0).wave.data, std::vector<int16_t>(17, 12800)) << what;
    }
}

TEST(MusicModule, TellsItsNames) {
    Song named{.patterns = {Pattern(1)},
               .instruments = {{.samples = {{.data = {1, 2}, .name = "a name of 22 letters !"}},
                                .name = "strings"}},
               .restart = 3,
               .name = "a title of twenty  !"};
    for (const bool isXm : {false, true}) {
        const auto module = readMusicModule(isXm ? xmFile(named) : modFile(named));
        ASSERT_TRUE(module) << module.reason();
        EXPECT_EQ(module->name, "a title of twenty  !");
        EXPECT_EQ(module->instruments[0].name, isXm ? "strings" : "");
        EXPECT_EQ(module->instruments[0].samples[0].name, "a name of 22 letters !");
        EXPECT_EQ(module->restart, isXm ? 3 : 0);
    }
}

} // namespace
} // namespace korvane::sound_files
