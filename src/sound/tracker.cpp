#include "sound/tracker.h"

#include <algorithm>
#include <utility>

namespace korvane {
namespace {

constexpr int highestSpeed = 32; // above it, the effect that sets the speed sets the BPM
constexpr int fullVolume = 64;
constexpr float tickRatePerBpm = 0.4f;

} // namespace

Tracker::Tracker(std::shared_ptr<const MusicModule> module)
    : module_(std::move(module)), musicSpeed_(module_->speed), bpm_(module_->bpm) {}

const MusicPattern& Tracker::pattern() const {
    return module_->patterns[module_->order[songPosition_]];
}

std::span<const PatternCell> Tracker::row() const {
    return std::span(pattern().cells).subspan(songRow_ * module_->channels, module_->channels);
}

// The effects that concern the song rather than their channel.
void Tracker::startRow() {
    rowEnd_ = {};
    const auto cells = row();
    for (size_t channel = 0; channel < cells.size(); ++channel) {
        const CellEffect effect(cells[channel]);
        PatternLoop& loop = loops_[channel];
        switch (effect.kind) {
        case TrackerEffect::setSpeed:
            if (effect.parameter > highestSpeed)
                bpm_ = effect.parameter;
            else if (effect.parameter > 0)
                musicSpeed_ = effect.parameter;
            break;
        case TrackerEffect::positionJump: rowEnd_.jumpPosition = effect.parameter; break;
        case TrackerEffect::patternBreak: rowEnd_.breakRow = 10 * effect.x + effect.y; break;
        case TrackerEffect::patternDelay:
            if (rowEnd_.patternDelay == 0) rowEnd_.patternDelay = effect.y;
            break;
        case TrackerEffect::patternLoop:
            if (effect.y == 0) {
                loop.loopRow = songRow_;
            } else {
                loop.loopCount = loop.loopCount > 0 ? loop.loopCount - 1 : effect.y;
                if (loop.loopCount > 0) rowEnd_.loopRow = loop.loopRow;
            }
            break;
        case TrackerEffect::globalVolume:
            globalVolume_ = float(std::min(effect.parameter, fullVolume)) / fullVolume;
            break;
        default: break;
        }
    }
}

void Tracker::enterPosition(int position, int row) {
    const bool pastTheEnd = position >= int(module_->order.size());
    musicEnded_ = musicEnded_ || pastTheEnd;
    songPosition_ = pastTheEnd ? 0 : position;
    songRow_ = row < pattern().rows ? row : 0;
    for (PatternLoop& loop : loops_) loop.loopRow = 0;
}

void Tracker::endRow() {
    songTick_ = 0;
    if (rowEnd_.jumpPosition || rowEnd_.breakRow)
        enterPosition(rowEnd_.jumpPosition.value_or(songPosition_ + 1),
                      rowEnd_.breakRow.value_or(0));
    else if (rowEnd_.loopRow)
        songRow_ = *rowEnd_.loopRow;
    else if (++songRow_ == pattern().rows)
        enterPosition(songPosition_ + 1, 0);
}

void Tracker::playTick(float musicVolume, std::vector<SoundFrame>& out) {
    if (songTick_ == 0) startRow();
    const double tickRate = float(bpm_) * tickRatePerBpm;
    const auto samplesPerTick = size_t(soundFrameRate / tickRate);
    out.resize(out.size() + samplesPerTick);

    const MusicTick tick{*module_, finetunes_, songTick_, tickRate * double(samplesPerTick),
                         musicVolume * globalVolume_};
    const auto cells = row();
    for (size_t channel = 0; channel < cells.size(); ++channel)
        musicChannels_[channel].play(cells[channel], tick, std::span(out).last(samplesPerTick));

    if (++songTick_ >= musicSpeed_ * (1 + rowEnd_.patternDelay)) endRow();
}

} // namespace korvane
