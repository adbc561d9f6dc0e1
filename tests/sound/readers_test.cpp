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

TEST(WaveFile, BecomesMonoAtItsOwnOrTheCallersRate) {
    const struct {
        const char* what;
        Wave wave;
        int rate;
        uint32_t expectedRate;
        std::vector<int16_t> expected;
    } cases[] = {
        {"16 bits", {{0, 400, -400, 0}}, 0, 44100, {0, 400, -400, 0}},
        {"8 bits", {.samples = {255, 127}, .bits = 8}, 0, 44100, {16384, 0}},
        {"stereo", {.samples = {100, 300, -50, 50}, .channels = 2}, 0, 44100, {200, 0}},
        {"an odd chunk first", {.samples = {7, 7}, .comment = "odd"}, 0, 44100, {7, 7}},
        {"its own rate", {.samples = {0, 400}, .rate = 22050}, -1, 22050, {0, 400}},
        {"the caller's rate", {.samples = {0, 400}, .rate = 8000}, 22050, 22050, {0, 400}},
        {"no samples", {}, 0, 44100, {}},
    };
    for (const auto& [what, wave, rate, expectedRate, expected] : cases) {
        const auto sound = readWaveFile(waveFile(wave), rate);
        ASSERT_TRUE(sound) << what << ": " << sound.reason();
        EXPECT_EQ(sound->rate, expectedRate) << what;
        EXPECT_EQ(sound->samples, expected) << what;
    }
}

// Recorders that lost power, and converters that write into a pipe, leave such files.
TEST(WaveFile, WithoutATrueLengthHasAllSamplesThatAreThere) {
    constexpr size_t fileLength = 4, dataLength = 40;
    const Bytes whole = waveFile({{1, 2, 3}});
    Bytes finished = with(waveFile({}), fileLength, {48, 0, 0, 0}); // with a comment behind it
    for (const char c : std::string_view("LIST\4\0\0\0abcd", 12)) finished.push_back(uint8_t(c));
    const std::vector<int16_t> all{1, 2, 3};
    const struct {
        const char* what;
        Bytes file;
        std::vector<int16_t> expected;
    } cases[] = {
        {"no length", with(whole, dataLength, {0, 0, 0, 0}), all},
        {"no length, and that of the header alone",
         with(with(whole, dataLength, {0, 0, 0, 0}), fileLength, {36, 0, 0, 0}), all},
        {"no length, and that of the whole file",
         with(with(whole, dataLength, {0, 0, 0, 0}), fileLength, {42, 0, 0, 0}), all},
        {"into a pipe", with(whole, dataLength, {0xFF, 0xFF, 0xFF, 0xFF}), all},
        {"truly empty", finished, {}},
    };
    for (const auto& [what, file, expected] : cases) {
        const auto sound = readWaveFile(file, 0);
        ASSERT_TRUE(sound) << what << ": " << sound.reason();
        EXPECT_EQ(sound->samples, expected) << what;
    }
}

TEST(WaveFile, RefusesWithTheReason) {
    const std::vector<int> samples(601);
    const Bytes whole = waveFile({samples});
    for (const auto& [file, reason] :
         std::vector<Damaged>{{with(waveFile({}), 0, {'O', 'g', 'g', 'S'}), "not a WAV"},
                              {waveFile({.samples = samples, .coding = 2}), "not PCM"},
                              {waveFile({.samples = samples, .bits = 24}), "not PCM"},
                              {waveFile({.samples = samples, .channels = 0}), "damaged"},
                              {waveFile({.samples = samples, .rate = 0}), "no sample rate"},
                              {waveFile({.samples = samples, .rate = 1}), "ten minutes"},
                              {Bytes(whole.begin(), whole.end() - 2), "cut short"},
                              {with(whole, 19, {0x7F}), "cut short"}})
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
