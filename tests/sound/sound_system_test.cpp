#include "sound/sound_system.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

#include "platform/files.h"
#include "sound_files.h"

namespace korvane::sound_files {
namespace {

using Values = std::vector<int>;
constexpr size_t tickFrames = 882, silentTicks = 32;

std::string saved(const std::string& name, const Bytes& file) {
    const std::string path = testing::TempDir() + "/" + name;
    EXPECT_TRUE(writeFile(path, file));
    return path;
}

// Lasts `rows` times 6 ticks, in which both sides hold `level` at full volume.
std::string savedMusic(int level, size_t rows = 1) {
    Pattern pattern(rows);
    pattern[0] = {{xmC, 1, 0xC20}};
    return saved("music.xm", xmFile({{pattern}, {{{steady(level / 32)}}}}));
}

class Sounds : public testing::Test {
protected:
    void SetUp() override { initSoundDevice(system, SoundDriver::caller); }

    SoundObject load(const Values& samples) {
        return *loadWaveSound(system, saved("sound.wav", waveFile({samples})), 0);
    }

    Values hear(size_t frames) {
        std::vector<SoundFrame> out(frames);
        system.output.mix(out);
        Values values;
        for (const SoundFrame frame : out) values.push_back((frame.left + frame.right) / 2);
        return values;
    }

    // The level of each tick, which has to be free of gaps.
    Values hearMusic(size_t ticks) {
        Values levels;
        while (levels.size() < ticks) {
            while (system.output.queuedFrames() < tickFrames) std::this_thread::yield();
            const Values tick = hear(tickFrames);
            EXPECT_EQ(tick, Values(tickFrames, tick[0]));
            levels.push_back(tick[0]);
        }
        return levels;
    }

    // Every sixth tick after the silence of the start.
    Values hearRows(size_t rows) {
        EXPECT_EQ(hearMusic(silentTicks), Values(silentTicks, 0));
        Values levels;
        while (levels.size() < rows) levels.push_back(hearMusic(6)[0]);
        return levels;
    }

    void startMusic(const Values& levels, size_t rows = 1) {
        for (const int level : levels) ASSERT_TRUE(music.loadMusicModule(savedMusic(level, rows)));
        ASSERT_TRUE(music.startMusicPlayer());
    }

    SoundSystem system;
    MusicPlayer& music = system.music;
};

TEST_F(Sounds, PlayOnceLoopStopAndStartAgain) {
    const SoundObject sound = load({1, 2, 3});
    EXPECT_EQ(hear(1), Values{0});
    playSoundBuffer(system, sound, false);
    EXPECT_EQ(hear(2), (Values{1, 2}));
    playSoundBuffer(system, sound, false);
    EXPECT_EQ(hear(5), (Values{1, 2, 3, 0, 0}));
    playSoundBuffer(system, sound, true);
    playSoundBuffer(system, load({}), true);
    EXPECT_EQ(hear(7), (Values{1, 2, 3, 1, 2, 3, 1}));
    stopSoundBuffer(system, sound);
    EXPECT_EQ(hear(1), Values{0});
}

// A hum whose end leads into its beginning must not tick there, nor change its pitch.
TEST_F(Sounds, AreHeardAsTheirFileIsAndLoopWithoutASeam) {
    for (const int rate : {8000, 11025, 22050, 32000, 44100, 48000, 96000}) {
        constexpr int length = 100;
        Wave wave{.rate = rate};
        for (int i = 0; i < length; ++i)
            wave.samples.push_back(int(20000 * std::sin(2 * std::numbers::pi * i / length)));
        const SoundObject sound = *loadWaveSound(system, saved("hum.wav", waveFile(wave)), 0);
        for (const bool loop : {true, false}) {
            playSoundBuffer(system, sound, loop);
            const Values heard = hear(3000);
            for (int64_t i = 0; i < 3000; ++i) {
                const int64_t at = i * rate / soundFrameRate;
                const double share = double(i * rate % soundFrameRate) / soundFrameRate;
                const int a = wave.samples[at % length];
                const int b =
                    wave.samples[loop ? (at + 1) % length : std::min(at + 1, length - 1L)];
                const double expected = loop || at < length ? a + (b - a) * share : 0;
                ASSERT_NEAR(heard[i], expected, 1) << rate << ", frame " << i << ", loop " << loop;
            }
        }
    }
}

TEST_F(Sounds, VolumeIsInDecibelsAndSumsSaturate) {
    const SoundObject sound = load({30000});
    playSoundBuffer(system, sound, true);
    for (const auto& [volume, level] :
         {std::pair{0.8f, 3000}, {0.5f, 94}, {0.0f, 0}, {-1.0f, 0}, {NAN, 0}, {2.0f, 30000}}) {
        setSoundBufferVolume(system, sound, volume);
        EXPECT_NEAR(hear(1)[0], level, 1) << volume;
    }
    playSoundBuffer(system, load({30000}), false);
    EXPECT_EQ(hear(2), (Values{32767, 30000}));
}

TEST_F(Sounds, AFreedSoundGivesUpItsPlaceAndNeverNamesAnother) {
    const SoundObject first = load({5});
    const std::string path = saved("other.wav", waveFile({{9}}));
    for (size_t i = 1; i < maxSoundObjects; ++i) ASSERT_TRUE(loadWaveSound(system, path, 0));
    EXPECT_FALSE(loadWaveSound(system, path, 0));
    playSoundBuffer(system, first, true);
    freeSoundBuffer(system, first);
    const auto last = loadWaveSound(system, path, 0);
    ASSERT_TRUE(last);
    playSoundBuffer(system, first, true);
    EXPECT_EQ(hear(1), Values{0});

    shutdownSoundSystem(system);
    initSoundDevice(system, SoundDriver::caller);
    ASSERT_TRUE(loadWaveSound(system, path, 0));
    for (const SoundObject freed : {first, *last}) playSoundBuffer(system, freed, true);
    EXPECT_EQ(hear(1), Values{0});
}

TEST_F(Sounds, RefusalsNameTheFile) {
    for (const std::string& path : {saved("noise.ogg", Bytes(2000, 1)), std::string("missing")}) {
        EXPECT_NE(loadWaveSound(system, path, 0).reason().find(path), std::string::npos);
        EXPECT_NE(music.loadMusicModule(path).reason().find(path), std::string::npos);
    }
    EXPECT_FALSE(music.startMusicPlayer());
    const std::string path = savedMusic(320);
    for (size_t i = 0; i < MusicPlayer::maxModules; ++i) ASSERT_TRUE(music.loadMusicModule(path));
    EXPECT_FALSE(music.loadMusicModule(path));
    EXPECT_FALSE(music.requestMusicModule(-1));
    EXPECT_FALSE(music.requestMusicModule(MusicPlayer::maxModules));
}

TEST_F(Sounds, ModulesFollowEachOtherWithoutAGap) {
    startMusic({320, 640});
    EXPECT_EQ(*music.loadMusicModule(savedMusic(960)), 2);
    EXPECT_EQ(hearRows(5), (Values{320, 640, 960, 320, 640}));
}

TEST_F(Sounds, CallsRightAfterTheStartCountFromTheFirstFrame) {
    startMusic({320, 640});
    music.setMusicLoop(true);
    music.setMusicFadeMode(MusicFade::mute);
    ASSERT_TRUE(music.requestMusicModule(1));
    music.setMusicTargetVolume(0.5f);
    music.setMusicFadeMode(MusicFade::full);
    EXPECT_EQ(hearRows(3), (Values{320, 320, 320}));
}

TEST_F(Sounds, MusicFadesInTenTicks) {
    for (const MusicFade fade : {MusicFade::out, MusicFade::in}) {
        startMusic({3200}, 8);
        music.setMusicFadeMode(fade);
        hearRows(0);
        const Values levels = hearMusic(12);
        for (int tick = 0; tick < 12; ++tick) {
            const int faded = 320 * std::min(tick + 1, 10);
            EXPECT_NEAR(levels[tick], fade == MusicFade::in ? faded : 3200 - faded, 1) << tick;
        }
        music.stopMusicPlayer();
    }
}

TEST_F(Sounds, MusicOutlivesItsListAndStartsAgainAfterAShutdown) {
    startMusic({320, 640});
    music.resetMusicPlayer();
    EXPECT_EQ(hearRows(3), (Values{320, 320, 320}));
    shutdownSoundSystem(system);
    initSoundDevice(system, SoundDriver::caller);
    startMusic({960});
    EXPECT_EQ(hearRows(2), (Values{960, 960}));
    music.stopMusicPlayer();
    EXPECT_EQ(hear(1), Values{0});
    EXPECT_FALSE(music.startMusicPlayer());
}

// SDL's "dummy" driver stands for a sound card.
TEST(SoundDevice, RunsWithAndWithoutACardInAnyOrderOfCalls) {
    const std::string music = savedMusic(320), wave = saved("sound.wav", waveFile({{1, 2, 3}}));
    for (const auto& [driver, heard] : {std::pair{"dummy", true}, {"none such", false}}) {
        setenv("SDL_AUDIODRIVER", driver, 1);
        SoundSystem system;
        EXPECT_EQ(initSoundDevice(system), heard);
        ASSERT_TRUE(system.music.loadMusicModule(music));
        ASSERT_TRUE(system.music.startMusicPlayer());
        EXPECT_TRUE(system.output.waitUntilQueued(soundFrameRate / 2));

        SoundObject sound;
        uint32_t noise = 1;
        for (int call = 0; call < 300; ++call) {
            switch (((noise = noise * 1664525 + 1013904223) >> 16) % 11) {
            case 0: initSoundDevice(system); break;
            case 1: shutdownSoundSystem(system); break;
            case 2: (void)system.music.loadMusicModule(music); break;
            case 3: (void)system.music.startMusicPlayer(); break;
            case 4: system.music.stopMusicPlayer(); break;
            case 5: system.music.resetMusicPlayer(); break;
            case 6: (void)system.music.requestMusicModule(0); break;
            case 7: sound = *loadWaveSound(system, wave, 0); break;
            case 8: playSoundBuffer(system, sound, true); break;
            case 9: freeSoundBuffer(system, sound); break;
            default: { // time passes, so that the music's thread gets work
                std::vector<SoundFrame> out(soundFrameRate / 2);
                system.output.mix(out);
            }
            }
        }
    }
}

} // namespace
} // namespace korvane::sound_files
