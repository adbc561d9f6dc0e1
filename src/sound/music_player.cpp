#include "sound/music_player.h"

#include <algorithm>
#include <utility>

#include "platform/files.h"

namespace korvane {
namespace {

constexpr size_t blockFrames = soundFrameRate * 80 / 1000;
constexpr size_t leadingSilence = 8 * blockFrames;
constexpr size_t framesAhead = 4 * blockFrames; // the thread may be so late without a gap
constexpr float fadeStep = 0.1f;

} // namespace

Result<int> MusicPlayer::loadMusicModule(const std::string& path) {
    const auto cannotLoad = [&](const std::string& reason) {
        return refused("cannot load " + path + ": " + reason);
    };
    const auto file = readFile(path);
    if (!file) return file.refusal();
    auto module = readMusicModule(*file);
    if (!module) return cannotLoad(module.reason());

    const std::lock_guard lock(mutex_);
    if (musicModules_.size() == maxModules) return cannotLoad("32 modules are loaded already");
    musicModules_.push_back(std::make_shared<const MusicModule>(*std::move(module)));
    return int(musicModules_.size()) - 1;
}

void MusicPlayer::resetMusicPlayer() {
    const std::lock_guard lock(mutex_);
    musicModules_.clear();
    musicListIndex_ = 0;
    musicRequest_.reset();
}

Result<void> MusicPlayer::startMusicPlayer() {
    if (output_.isStreamOpen()) return {};
    endThread(); // one is left when the output was closed under it
    if (musicModules_.empty()) return refused("no music is loaded");
    musicListIndex_ = 0;
    musicRequest_.reset();
    tracker_.emplace(musicModules_.front());
    output_.openStream(leadingSilence);
    thread_ = std::thread(&MusicPlayer::runMusicStreamThread, this);
    return {};
}

void MusicPlayer::stopMusicPlayer() {
    endThread();
    tracker_.reset();
    resetMusicPlayer();
}

Result<void> MusicPlayer::requestMusicModule(int index) {
    const std::lock_guard lock(mutex_);
    if (index < 0 || size_t(index) >= musicModules_.size())
        return refused("no such music is loaded");
    musicRequest_ = index;
    return {};
}

void MusicPlayer::setMusicLoop(bool loop) {
    const std::lock_guard lock(mutex_);
    musicLoop_ = loop;
}

void MusicPlayer::setMusicFadeMode(MusicFade mode) {
    const std::lock_guard lock(mutex_);
    musicFadeMode_ = mode;
}

void MusicPlayer::setMusicTargetVolume(float volume) {
    const std::lock_guard lock(mutex_);
    musicFadeMode_ = MusicFade::none;
    musicTargetVolume_ = volume > 0 ? volume : 0; // also for what is not a number
}

void MusicPlayer::endThread() {
    output_.closeStream();
    if (thread_.joinable()) thread_.join();
}

void MusicPlayer::runMusicStreamThread() {
    std::vector<SoundFrame> block;
    while (output_.waitUntilQueued(framesAhead)) {
        mixMusicBlock(block);
        output_.queue(block);
    }
}

void MusicPlayer::fade() {
    switch (musicFadeMode_) {
    case MusicFade::none: break;
    case MusicFade::out: musicVolume_ -= fadeStep; break;
    case MusicFade::in: musicVolume_ += fadeStep; break;
    case MusicFade::mute: musicVolume_ = 0; break;
    case MusicFade::full: musicVolume_ = 1; break;
    }
    if (musicVolume_ <= 0 || musicVolume_ >= 1) musicFadeMode_ = MusicFade::none;
    musicVolume_ = std::clamp(musicVolume_, 0.0f, std::min(musicTargetVolume_, 1.0f));
}

void MusicPlayer::chooseModule() {
    if (musicRequest_) {
        musicListIndex_ = *std::exchange(musicRequest_, std::nullopt);
    } else if (!tracker_->musicEnded()) {
        return;
    } else if (musicModules_.empty()) {
        tracker_ = Tracker(tracker_->module());
        return;
    } else if (!musicLoop_) {
        musicListIndex_ = (musicListIndex_ + 1) % musicModules_.size();
    }
    tracker_.emplace(musicModules_[musicListIndex_]);
}

// Whole ticks, so a block may be a little longer than `blockFrames`.
void MusicPlayer::mixMusicBlock(std::vector<SoundFrame>& block) {
    const std::lock_guard lock(mutex_);
    block.clear();
    while (block.size() < blockFrames) {
        fade();
        chooseModule();
        tracker_->playTick(musicVolume_, block);
    }
}

} // namespace korvane
