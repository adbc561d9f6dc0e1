// All that a scene can make heard: effects from WAV files, and the music. No call needs an open
// device, and one that names a freed sound does nothing.
#pragma once

#include <string>

#include "platform/audio/sound_output.h"
#include "platform/result.h"
#include "sound/music_player.h"

namespace korvane {

constexpr size_t maxSoundObjects = 512;

// Names a loaded sound; at first, none.
struct SoundObject {
    SoundBufferId buffer = SoundBufferId::none;
    size_t bytes = 0; // in memory
};

// Costs nothing until the device is opened.
struct SoundSystem {
    SoundOutput output;
    MusicPlayer music{output};
};

// False without a sound card: everything then runs and is silent. A second call changes nothing.
bool initSoundDevice(SoundSystem& system, SoundDriver driver = SoundDriver::card);
// Frees all sounds, silences the music and closes the device.
void shutdownSoundSystem(SoundSystem& system);

// `rate` as for `readWaveFile`.
Result<SoundObject> loadWaveSound(SoundSystem& system, const std::string& path, int rate);
void freeSoundBuffer(SoundSystem& system, SoundObject sound);

// From its start, also when it is playing.
void playSoundBuffer(SoundSystem& system, SoundObject sound, bool loop);
void stopSoundBuffer(SoundSystem& system, SoundObject sound);
// 1 is the sound as it is, and every 0.1 less takes 10 dB off.
void setSoundBufferVolume(SoundSystem& system, SoundObject sound, float volume);

} // namespace korvane
