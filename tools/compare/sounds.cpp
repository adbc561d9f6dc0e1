// Short songs, one for each effect of both kinds of modules, and WAV files: how loud and how high
// each tick sounds.
#include <cmath>

#include "parts.h"
#include "platform/files.h"
#include "random_scene.h"
#include "sound/sound_files.h"
#include "sound/sound_system.h"
#include "sound/tracker.h"

namespace korvane {
namespace {

using namespace sound_files;

class Listener {
public:
    void hear(std::span<const SoundFrame> tick) {
        double left = 0, right = 0, turns = 0;
        for (size_t i = 1; i < tick.size(); ++i) {
            left += std::abs(tick[i].left);
            right += std::abs(tick[i].right);
            turns += (tick[i].left < 0) != (tick[i - 1].left < 0);
        }
        const double frames = double(std::max<size_t>(tick.size(), 1));
        values_.insert(values_.end(), {std::round(left / frames), std::round(right / frames), turns,
                                       double(tick.size())});
    }
    const std::vector<double>& values() const { return values_; }

private:
    std::vector<double> values_;
};

void compareSong(Findings& findings, const std::string& where, const Bytes& file) {
    if (!findings.begin(where)) return;
    constexpr int ticks = 200;
    auto module = readMusicModule(file);
    if (!module) return findings.text(where, module.reason());
    Tracker tracker(std::make_shared<const MusicModule>(*std::move(module)));
    Listener listener;
    for (int i = 0; i < ticks && !tracker.musicEnded(); ++i) {
        std::vector<SoundFrame> frames;
        tracker.playTick(1, frames);
        listener.hear(frames);
    }
    findings.numbers(where, listener.values());
}

// Every fourth row has a note, and the one behind it the effect.
Song songWith(int effect, int firstNote, Dice& dice) {
    Song song{.patterns = {Pattern(32, Row(4))}};
    Instrument instrument{.samples = {sine()}};
    instrument.volume = {
        .type = 3, .count = 3, .points = {{0, 64}, {20, 30}, {60, 0}}, .sustain = 1};
    instrument.fadeout = 900;
    song.instruments = {instrument, {.samples = {sine(32)}}};
    for (size_t row = 0; row < song.patterns[0].size(); ++row)
        for (int channel = 0; channel < 2; ++channel) {
            Cell& cell = song.patterns[0][row][channel];
            if (row % 4 == 0)
                cell = {firstNote + 12 * dice.between(0, 2), 1 + channel};
            else if (row % 4 == 1)
                cell.effect = effect | (effect & 0xFF ? 0 : dice.between(0, 0x3F));
        }
    return song;
}

std::string nameOf(int effect) {
    char name[16];
    std::snprintf(name, sizeof name, "effect %03X", effect);
    return name;
}

} // namespace

void compareSounds(Findings& findings, int) {
    std::vector<int> effects;
    for (int kind = 0; kind <= 0x21; ++kind)
        if (kind != 0xE) effects.push_back(kind << 8);
    for (int kind = 0; kind <= 0xF; ++kind) effects.push_back(0xE02 | kind << 4);
    for (const int effect : effects) {
        Dice dice = diceFor("song", effect);
        compareSong(findings, "XM, " + nameOf(effect), xmFile(songWith(effect, xmC - 12, dice)));
        if (effect < 0x1000)
            compareSong(findings, "MOD, " + nameOf(effect), modFile(songWith(effect, modC, dice)));
    }

    const std::string folder = findings.inputFolder() + "/Data/Samples/sounds/";
    for (const std::string& name : listFiles(folder, "*.wav"))
        for (const int rate : {0, 22050, 30000}) {
            const std::string where = name + ", at " + std::to_string(rate);
            if (!findings.begin(where)) continue;
            SoundSystem system;
            initSoundDevice(system, SoundDriver::caller);
            const auto sound = loadWaveSound(system, folder + name, rate);
            if (!sound) {
                findings.text(where, sound.reason());
                continue;
            }
            playSoundBuffer(system, *sound, true);
            Listener listener;
            for (int tick = 0; tick < 200; ++tick) {
                std::vector<SoundFrame> frames(1000);
                system.output.mix(frames);
                listener.hear(frames);
            }
            findings.numbers(where, listener.values());
        }
}

} // namespace korvane
