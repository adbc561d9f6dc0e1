#include "sound/sound_system.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "platform/files.h"
#include "sound/wave_file.h"

namespace korvane {

bool initSoundDevice(SoundSystem& system, SoundDriver driver) { return system.output.open(driver); }

void shutdownSoundSystem(SoundSystem& system) { system.output.close(); }

Result<SoundObject> loadWaveSound(SoundSystem& system, const std::string& path, int rate) {
    const auto cannotLoad = [&](const std::string& reason) {
        return refused("cannot load " + path + ": " + reason);
    };
    if (system.output.bufferCount() == maxSoundObjects)
        return cannotLoad("512 sounds are loaded already");
    const auto file = readFile(path);
    if (!file) return file.refusal();
    auto wave = readWaveFile(*file, rate);
    if (!wave) return cannotLoad(wave.reason());
    const size_t bytes = wave->samples.size() * sizeof(int16_t);
    return SoundObject{system.output.createBuffer(std::move(wave->samples), wave->rate), bytes};
}

void freeSoundBuffer(SoundSystem& system, SoundObject sound) {
    system.output.freeBuffer(sound.buffer);
}

void playSoundBuffer(SoundSystem& system, SoundObject sound, bool loop) {
    system.output.playFromStart(sound.buffer, loop);
}

void stopSoundBuffer(SoundSystem& system, SoundObject sound) { system.output.stop(sound.buffer); }

void setSoundBufferVolume(SoundSystem& system, SoundObject sound, float volume) {
    constexpr float rangeInDecibels = 100;
    const float decibels = (std::min(volume, 1.0f) - 1) * rangeInDecibels;
    system.output.setGain(sound.buffer, volume > 0 ? std::pow(10.0f, decibels / 20) : 0);
}

} // namespace korvane
