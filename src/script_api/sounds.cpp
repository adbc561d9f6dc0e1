// Sounds and music by the script's own numbers. They end with the play; a bake or an export is
// silent.
#include <array>
#include <bitset>
#include <optional>
#include <utility>

#include "editor/playback.h"
#include "platform/files.h"
#include "platform/heap.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "sound/sound_system.h"

namespace korvane {
namespace {

// One file can be loaded under every number: a stranger's scene must not fill the memory so.
constexpr uint64_t mostAudioBytes = 512 << 20;

// Sounds can take hundreds of megabytes, which the program does not need again. A play without any
// does not wait for this: it takes milliseconds.
struct MemoryReturn {
    bool isDue = false;
    ~MemoryReturn() {
        if (isDue) returnFreedMemory();
    }
};

struct ScriptAudio {
    MemoryReturn memoryReturn; // after all others
    SoundSystem system;
    bool scriptSoundReady = false, musicBegun = false;
    std::array<SoundObject, 64> scriptSounds{};
    std::array<std::optional<int>, 8> scriptMusicModules{};
    std::bitset<64> refusedSounds{}; // their file was told
    std::bitset<8> refusedMusic{};
    uint64_t musicBytes = 0; // of their files
};

ScriptAudio& audio() { return playState<ScriptAudio>(); }

bool isAudible() { return audio().scriptSoundReady; }

Result<std::string> findAudioFile(const std::string& name) {
    auto path = findSceneMediaFile(name);
    if (!path) return path;
    uint64_t loaded = audio().musicBytes;
    for (const SoundObject& sound : audio().scriptSounds) loaded += sound.bytes;
    if (loaded + fileSize(*path).value_or(0) > mostAudioBytes)
        return refused("there is no room for " + *path + " beside the others");
    return path;
}

// Without a sound card everything runs all the same. The result tells whether it is heard.
int32_t initSound(ScriptCall&) {
    if (playback.exporting) return 1;
    const bool heard = initSoundDevice(audio().system);
    audio().system.music.resetMusicPlayer();
    audio().musicBytes = 0;
    audio().scriptMusicModules = {};
    audio().scriptSoundReady = true;
    return heard;
}

void killMusicPlayer(ScriptCall&) {
    audio().system.music.stopMusicPlayer();
    audio().musicBegun = false;
    audio().musicBytes = 0;
    audio().scriptMusicModules = {};
}

void killSound(ScriptCall& call) {
    killMusicPlayer(call);
    shutdownSoundSystem(audio().system);
    audio().scriptSounds = {};
    audio().scriptSoundReady = false;
}

SoundObject* soundOf(const ScriptCall& call) {
    return isAudible() ? checkedEntry(call, 0, audio().scriptSounds, "sound") : nullptr;
}

// A mistyped number is silent, and nobody hears why.
void tellNothingLoaded(const ScriptCall& call, const char* what) {
    tellScriptFault(call, std::string("no ") + what + " is loaded as " +
                              std::to_string(call[0].intValue));
}

SoundObject* loadedSoundOf(const ScriptCall& call) {
    SoundObject* sound = soundOf(call);
    if (sound && sound->buffer == SoundBufferId::none && !audio().refusedSounds[call[0].intValue])
        tellNothingLoaded(call, "sound");
    return sound;
}

void loadSound(ScriptCall& call) {
    SoundObject* place = soundOf(call);
    if (!place) return;
    const auto path = findAudioFile(fileNameArgument(call, 1));
    audio().memoryReturn.isDue = true;
    const auto sound = path ? loadWaveSound(audio().system, *path, call[2].intValue)
                            : Result<SoundObject>(path.refusal());
    audio().refusedSounds[call[0].intValue] = !sound;
    if (!sound) return tellFileFault(call, sound.reason());
    freeSoundBuffer(audio().system, std::exchange(*place, *sound));
}

void freeSound(ScriptCall& call) {
    if (SoundObject* sound = soundOf(call))
        freeSoundBuffer(audio().system, std::exchange(*sound, {}));
}

void playSound(ScriptCall& call) {
    if (const SoundObject* sound = loadedSoundOf(call))
        playSoundBuffer(audio().system, *sound, call[1].intValue != 0);
}

void stopSound(ScriptCall& call) {
    if (const SoundObject* sound = soundOf(call)) stopSoundBuffer(audio().system, *sound);
}

void setVolumeSound(ScriptCall& call) {
    if (const SoundObject* sound = loadedSoundOf(call); sound && checkFinite(call))
        setSoundBufferVolume(audio().system, *sound, call[1].floatValue);
}

// It is muted before its first note, until the script sets a volume.
void initMusicPlayer(ScriptCall& call) {
    if (!isAudible()) return;
    audio().musicBegun = true;
    MusicPlayer& music = audio().system.music;
    music.setMusicLoop(true);
    music.setMusicFadeMode(MusicFade::mute);
    if (const auto started = music.startMusicPlayer(); !started)
        tellScriptFault(call, started.reason());
}

std::optional<int>* musicOf(const ScriptCall& call) {
    return isAudible() ? checkedEntry(call, 0, audio().scriptMusicModules, "music") : nullptr;
}

void loadMusic(ScriptCall& call) {
    std::optional<int>* place = musicOf(call);
    if (!place) return;
    const auto path = findAudioFile(fileNameArgument(call, 1));
    audio().memoryReturn.isDue = true;
    const auto index =
        path ? audio().system.music.loadMusicModule(*path) : Result<int>(path.refusal());
    audio().refusedMusic[call[0].intValue] = !index;
    if (!index) return tellFileFault(call, index.reason());
    *place = *index;
    audio().musicBytes += fileSize(*path).value_or(0);
}

void tellUnlessStarted(const ScriptCall& call) {
    if (isAudible() && !audio().musicBegun)
        tellScriptFault(call, "there is no music before initMusicPlayer()");
}

void playMusic(ScriptCall& call) {
    const std::optional<int>* index = musicOf(call);
    if (!index) return;
    if (!*index) {
        if (!audio().refusedMusic[call[0].intValue]) tellNothingLoaded(call, "music");
        return;
    }
    tellUnlessStarted(call);
    if (const auto asked = audio().system.music.requestMusicModule(**index); !asked)
        tellScriptFault(call, asked.reason());
}

void setMusicVolume(ScriptCall& call) {
    if (!checkFinite(call)) return;
    tellUnlessStarted(call);
    audio().system.music.setMusicTargetVolume(call[0].floatValue);
    audio().system.music.setMusicFadeMode(MusicFade::full);
}

} // namespace

BuiltinFamily soundBuiltins() {
    return {{
        {"int initSound()", slow<initSound>},
        {"int killSound()", acts<killSound>},
        {"int loadSound(int n,char *fname,int rate)", slow<acts<loadSound>>},
        {"int loadSoundOGG(int n,char *fname,int rate)", slow<acts<loadSound>>},
        {"int freeSound(int n)", acts<freeSound>},
        {"int playSound(int n,int loop)", acts<playSound>},
        {"int stopSound(int n,int loop)", acts<stopSound>},
        {"int setVolumeSound(int n,float vol)", acts<setVolumeSound>},
        {"int initMusicPlayer()", acts<initMusicPlayer>},
        {"int killMusicPlayer()", acts<killMusicPlayer>},
        {"int loadMusic(int n,char *fname)", slow<acts<loadMusic>>},
        {"int playMusic(int n)", acts<playMusic>},
        {"int setMusicVolume(float vol)", acts<setMusicVolume>},
    }};
}

} // namespace korvane
