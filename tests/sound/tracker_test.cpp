#include "sound/tracker.h"

#include <gtest/gtest.h>

#include "sound_files.h"

namespace korvane::sound_files {
namespace {

using Frames = std::vector<SoundFrame>;
constexpr int tickFrames = 882;

Tracker trackerOf(const Bytes& file) {
    auto module = readMusicModule(file);
    if (!module) throw std::runtime_error(module.reason());
    return Tracker(std::make_shared<const MusicModule>(*std::move(module)));
}

Frames playTick(Tracker& tracker) {
    Frames frames;
    tracker.playTick(1, frames);
    return frames;
}

// One channel's cells, and empty rows after them.
Song solo(const std::vector<Cell>& cells, const Instrument& instrument) {
    Pattern pattern(64);
    for (size_t row = 0; row < cells.size(); ++row) pattern[row] = {cells[row]};
    return {{pattern}, {instrument}};
}
Bytes mod(const std::vector<Cell>& cells, const Sample& sample = sine()) {
    return modFile(solo(cells, {{sample}}));
}
Bytes xm(const std::vector<Cell>& cells, const Instrument& instrument = {{sine()}}) {
    return xmFile(solo(cells, instrument));
}

// Its slides go by semitones.
Bytes linearXm(const std::vector<Cell>& cells, const Instrument& instrument = {{sine()}}) {
    Song song = solo(cells, instrument);
    song.isLinear = true;
    return xmFile(song);
}

template <class Value>
Sample with(Sample sample, Value Sample::*field, Value value) {
    sample.*field = value;
    return sample;
}

// In Hz, from the first and the last time that the wave rises through 0.
double pitchOf(const Frames& frames) {
    std::vector<double> rises;
    for (size_t i = 1; i < frames.size(); ++i)
        if (const double a = frames[i - 1].left, b = frames[i].left; a < 0 && b >= 0)
            rises.push_back(double(i) + a / (a - b));
    if (rises.size() < 2) return 0;
    return soundFrameRate * double(rises.size() - 1) / (rises.back() - rises.front());
}

struct Course {
    const char* what;
    Bytes file;
    int firstTick;
    std::vector<double> expected;
};

void expectCourses(const std::vector<Course>& cases, double (*measure)(const Frames&),
                   double tolerance) {
    for (const auto& [what, file, firstTick, expected] : cases) {
        Tracker tracker = trackerOf(file);
        for (int tick = 0; tick < firstTick; ++tick) playTick(tracker);
        for (size_t i = 0; i < expected.size(); ++i)
            EXPECT_NEAR(measure(playTick(tracker)), expected[i], tolerance) << what << ", " << i;
    }
}

TEST(Tracker, NotesAndEffectsHaveTheirPitch) {
    const auto up = [](double semitones) { return 523.3 * std::exp2(semitones / 12); };
    const auto slid = [](double units) { return 523.3 * 427.5 / (427.5 + units); };
    const double c = up(0);
    const Instrument split{{sine(), with(sine(), &Sample::relativeNote, -12)}, xmC + 1};
    expectCourses(
        {
            {"MOD", mod({{modC, 1}, {modC / 2}}), 5, {c, 2 * c + 1}},
            {"XM", xm({{xmC, 1}, {xmC + 7}}), 5, {c, up(7)}},
            {"far into a long sample", mod({{modC, 1}}, sine(64000)), 250, {c}},
            {"MOD finetune", mod({{modC, 1}}, with(sine(), &Sample::finetune, 7)), 0, {up(.875)}},
            {"XM finetune", xm({{xmC, 1}}, {{with(sine(), &Sample::finetune, -1)}}), 0, {c}},
            {"E5y", mod({{modC, 1, 0xE58}, {modC}}), 5, {c, up(-1)}},
            {"a volume is no finetune", mod({{modC, 1, 0xC38}, {modC}}), 5, {c, c}},
            {"the last note of a range", xm({{xmC, 1}, {xmC + 1, 1}}, split), 5, {c, up(-11)}},
            {"MOD chord", mod({{modC, 1, 0x047}}), 3, {c, up(4), up(7), c}},
            {"XM chord", xm({{xmC, 1, 0x037}}), 0, {c, up(3), up(7), c}},
            {"slide up",
             mod({{modC, 1, 0x104}, {0, 0, 0x100}}),
             5,
             {slid(-20), slid(-20), slid(-24)}},
            {"slide down", xm({{xmC, 1, 0x204}}), 0, {c, slid(4), slid(8)}},
            {"fine slides", xm({{xmC, 1, 0xE15}, {0, 0, 0xE28}}), 5, {slid(-5), slid(3), slid(3)}},
            {"glide", xm({{xmC, 1}, {xmC - 1, 0, 0x310}}), 6, {c, slid(16), up(-1), up(-1)}},
            {"glide without a target", mod({{modC, 1}, {0, 0, 0x3FF}}), 10, {c}},
            {"MOD vibrato",
             mod({{modC, 1}, {0, 0, 0x488}}),
             6,
             {c, slid(5), slid(7), slid(5), c, slid(-5)}},
            {"XM vibrato", xm({{xmC, 1, 0x488}, {0, 0, 0x600}}), 1, {c, slid(11.3), slid(15.9)}},
            {"linear notes", linearXm({{xmC, 1}, {xmC + 7}}), 5, {c, up(7)}},
            {"linear slide",
             linearXm({{xmC, 1, 0x108}, {0, 0, 0x210}}),
             4,
             {up(2), up(2.5), up(2.5), up(1.5)}},
            {"linear glide",
             linearXm({{xmC, 1}, {xmC + 1, 0, 0x308}}),
             6,
             {c, up(.5), up(1), up(1)}},
            {"glide of the volume column",
             linearXm({{xmC, 1}, {xmC + 3, 0, 0, 0xF1}}),
             6,
             {c, up(1), up(2), up(3)}},
            {"finetune of a note", linearXm({{xmC, 1, 0xE5C}}), 0, {up(.5)}},
            {"automatic vibrato",
             linearXm({{xmC, 1}}, {.samples = {sine()}, .vibrato = {1, 2, 15, 64}}),
             0,
             {up(7.5 / 64), up(-15. / 64), up(-15. / 64), up(15. / 64)}},
        },
        pitchOf, 1);
}

TEST(Tracker, NotesAndEffectsHaveTheirVolume) {
    // Both formats play this sample at 128 for each step of the volume.
    const Sample flat = steady(64);
    const auto volumeOf = [](const Frames& frames) {
        return (frames[9].left + frames[9].right) / 128.0;
    };
    const auto shaped = [&](const Envelope& envelope) {
        return xm({{xmC, 1, 0xC20}}, {.samples = {flat}, .volume = envelope});
    };
    const std::vector<std::pair<int, int>> points = {{0, 64}, {2, 32}, {4, 16}, {9, 0}};
    Sample step{std::vector(1024, 0)};
    std::fill_n(step.data.begin() + 256, 256, 64);
    expectCourses(
        {
            {"the sample's", mod({{modC, 1}}, with(flat, &Sample::volume, 20)), 0, {20}},
            {"a note alone keeps it", mod({{modC, 1, 0xC10}, {modC}, {0, 1}}, flat), 11, {16, 63}},
            {"slides", mod({{modC, 1, 0xA0F}, {0, 0, 0xA20}}, flat), 3, {18, 3, 0, 0, 2}},
            {"fine slides", mod({{modC, 1, 0xEB4}, {0, 0, 0xEA2}}, flat), 5, {60, 62, 62}},
            {"tremolo",
             mod({{modC, 1, 0xC20}, {0, 0, 0x784}}, flat),
             6,
             {32, 43, 47, 43, 32, 21, 32}},
            {"cut", mod({{modC, 1, 0xEC2}}, flat), 0, {63, 63, 0}},
            {"delay", mod({{modC, 1, 0xED2}}, flat), 0, {0, 0, 63}},
            {"offset", mod({{modC, 1, 0x901}}, step), 0, {63, 63, 0}},
            {"a note in a delayed row", mod({{modC, 1, 0xEE1}}, flat), 0, {63}},
            {"an instrument before any note", mod({{0, 1}}, flat), 0, {0}},
            {"no such MOD sample", mod({{modC, 1}, {modC, 255}}, flat), 5, {63, 0}},
            {"no such instrument", xm({{xmC, 1}, {xmC, 255}}, {{flat}}), 5, {63, 0}},
            {"no such note", xm({{xmC, 1}, {120, 1}}, {{flat}}), 5, {63, 0}},
            {"no such XM sample", xm({{xmC, 1}}, {{flat}, 1}), 0, {0}},
            {"volume column", xm({{xmC, 1, 0, 0x30}, {0, 0, 0, 0x65}}, {{flat}}), 5, {32, 32, 27}},
            {"a slide from the column's volume",
             xm({{xmC, 1, 0xA04, 0x30}}, {{flat}}),
             0,
             {32, 28, 24}},
            {"a slide that goes on",
             xm({{xmC, 1, 0xA02}, {0, 0, 0xA00}}, {{flat}}),
             5,
             {53, 53, 51}},
            {"an instrument alone", xm({{xmC, 1, 0xC10}, {0, 1}}, {{flat}}), 5, {16, 63}},
            {"an XM's delay",
             xm({{xmC, 1, 0xC10}, {xmC, 1, 0xED2}}, {{flat}}),
             5,
             {16, 16, 16, 63}},
            {"an offset behind the end", xm({{xmC, 1, 0x901}}, {{flat}}), 0, {0}},
            {"an offset without a note", xm({{xmC, 1}, {0, 0, 0x901}}, {{step}}), 5, {0, 0}},
            {"volume of the song", xm({{xmC, 1, 0x1020}}, {{flat}}), 0, {31.5}},
            {"struck again and again",
             xm({{xmC, 1, 0x1B72, 0x50}}, {{flat}}),
             0,
             {63, 63, 31, 31, 15}},
            {"key off", xm({{xmC, 1}, {97}}, {{flat}}), 5, {63, 0}},
            {"fade-out",
             xm({{xmC, 1, 0xC20}, {97}},
                {.samples = {flat}, .volume = {3, 2, {{0, 64}, {9, 64}}}, .fadeout = 8192}),
             5,
             {32, 32, 24, 16, 8, 0}},
            {"envelope", shaped({1, 3, points}), 0, {32, 24, 16, 12, 8, 8, 8}},
            {"sustain", shaped({3, 3, points, 1}), 0, {32, 24, 16, 16}},
            {"sustain left",
             xm({{xmC, 1, 0xC20}, {97}}, {.samples = {flat}, .volume = {3, 3, points, 1}}),
             6,
             {16, 12, 8}},
            {"envelope loop", shaped({5, 3, points, 0, 1, 2}), 2, {16, 12, 16, 12}},
            {"loop of one point", shaped({5, 3, points, 0, 1, 1}), 2, {16, 16}},
            {"sustain and loop at no point", shaped({7, 3, points, 99, 0, 99}), 4, {8, 8}},
            {"envelope switched off", shaped({6, 3, points}), 2, {32}},
        },
        volumeOf, 0.02);
}

TEST(Tracker, NotesAndEffectsHaveTheirSide) {
    const auto at = [](int panning) { return with(steady(64), &Sample::panning, panning); };
    const auto rightShare = [](const Frames& frames) {
        return double(frames[0].right) / (frames[0].left + frames[0].right);
    };
    const Envelope sweep{5, 3, {{0, 0}, {1, 64}, {2, 0}}, 0, 0, 2};
    expectCourses(
        {
            {"MOD", mod({{modC, 1, 0x800}}, at(0)), 0, {0.5}},
            {"middle", xm({{xmC, 1}}, {{at(128)}}), 0, {0.5}},
            {"left", xm({{xmC, 1}}, {{at(0)}}), 0, {0}},
            {"8xx over the sample's", xm({{xmC, 1, 0x8FF}, {xmC, 1}}, {{at(64)}}), 5, {1, 0.25}},
            {"E8y stays", xm({{xmC, 1, 0xE8C}, {xmC}}, {{at(0)}}), 5, {0.75, 0.75}},
            {"envelope",
             xm({{xmC, 1}}, {.samples = {at(64)}, .panning = sweep}),
             0,
             {0, .5, 0, .5}},
        },
        rightShare, 0.01);
}

TEST(Tracker, SongsLastAsLongAsTheirRows) {
    // Three patterns of 16 rows; the first gets these effects.
    const auto song = [](const std::vector<std::pair<int, std::vector<int>>>& effects) {
        Song made{.patterns = std::vector(3, Pattern(16)), .order = {0, 1, 2}};
        for (const auto& [row, columns] : effects)
            for (const int effect : columns) made.patterns[0][row].push_back({.effect = effect});
        return xmFile(made);
    };
    constexpr size_t row = 6 * tickFrames;
    const std::tuple<const char*, Bytes, size_t> cases[] = {
        {"plain", song({}), 48 * row},
        {"speed", song({{0, {0xF20}}}), 48 * 32 * tickFrames},
        {"tempo", song({{0, {0xF96}}}), 48 * 6 * 735},
        {"speed 0", song({{0, {0xF00}}}), 48 * row},
        {"a break in decimal digits", song({{0, {0xD12}}}), (1 + 4 + 16) * row},
        {"a break to no row", song({{0, {0xD16}}}), 33 * row},
        {"two breaks", song({{0, {0xD00, 0xD00}}}), 33 * row},
        {"a jump", song({{3, {0xB02}}}), 20 * row},
        {"a jump with a break", song({{3, {0xD10, 0xB02}}}), 10 * row},
        {"a jump past the end", song({{3, {0xB03}}}), 4 * row},
        {"a loop", song({{2, {0xE60}}, {5, {0xE62}}}), (48 + 2 * 4) * row},
        {"a loop in a loop", song({{1, {0xE60}}, {2, {0xE61}}, {3, {0, 0xE61}}}), (44 + 12) * row},
        {"a delay", song({{0, {0xEE3}}}), 51 * row},
        {"a pattern that is not stored", xmFile({.order = {7}}), 64 * row},
        {"no tempo", xmFile({.patterns = {Pattern(1)}, .bpm = 0}), 6 * 3445},
    };
    for (const auto& [what, file, expected] : cases) {
        Tracker tracker = trackerOf(file);
        size_t frames = 0;
        while (!tracker.musicEnded() && frames <= expected) frames += playTick(tracker).size();
        EXPECT_EQ(frames, expected) << what;
    }
}

} // namespace
} // namespace korvane::sound_files
