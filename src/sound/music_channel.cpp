#include "sound/music_channel.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "sound/periods.h"

namespace korvane {
namespace {

using enum TrackerEffect;

constexpr int highestVolume = 63, volumeSteps = 64;
constexpr int fullFadeLevel = 65536;
constexpr int volumeColumnZero = 0x10, volumeColumnFull = 0x50;
constexpr int samplesPerOffset = 256;
constexpr float rightmostPanning = 255, coarsePanningSteps = 16;
constexpr float xmHeadroom = 0.5f; // for their many channels of full-range samples

// In what the two formats' periods differ.
struct PeriodScale {
    double clock; // divided by the period, it gives samples a second
    int lowest, highest;
    int slideUnit;
    int vibratoDivisor;
};
constexpr PeriodScale modScale{14'318'181.0 / 2, 233, 14'919, 2, 256};
constexpr PeriodScale xmScale{28'634'112.0, 239, 57'976, 8, 128};

const PeriodScale& scaleOf(const MusicModule& module) {
    return module.kind == MusicKind::mod ? modScale : xmScale;
}

constexpr std::array<int, 32> halfSine = {0,   24,  49,  74,  97,  120, 141, 161, 180, 197, 212,
                                          224, 235, 244, 250, 253, 255, 253, 250, 244, 235, 224,
                                          212, 197, 180, 161, 141, 120, 97,  74,  49,  24};

int slideValue(const CellEffect& effect) {
    return effect.x != 0 && effect.y != 0 ? 0 : effect.x - effect.y;
}

bool glides(TrackerEffect effect) { return effect == tonePorta || effect == tonePortaAndSlide; }

const MusicInstrument* findInstrument(const MusicModule& module, size_t number) {
    return number <= module.instruments.size() ? &module.instruments[number - 1] : nullptr;
}

const MusicSample* findXmSample(const MusicInstrument* instrument, int note) {
    if (!instrument || note > xmNoteCount) return nullptr;
    const size_t index = instrument->noteSample[note - 1];
    return index < instrument->samples.size() ? &instrument->samples[index] : nullptr;
}

std::optional<int>& changedFinetune(const MusicTick& tick, const MusicInstrument* instrument) {
    return tick.finetunes[size_t(instrument - tick.module.instruments.data())];
}

// Key off cuts a note, so a sustain point is never left.
float envelopeAt(const MusicEnvelope& envelope, uint32_t tick, float whenOff) {
    std::span points = envelope.points;
    if (points.empty()) return whenOff;
    if (envelope.sustain != MusicEnvelope::noPoint) {
        points = points.first(size_t(envelope.sustain) + 1);
    } else if (envelope.loopStart != MusicEnvelope::noPoint) {
        const uint32_t start = points[envelope.loopStart].tick, end = points[envelope.loopEnd].tick;
        if (tick > start) tick = end > start ? start + (tick - start) % (end - start) : start;
    }
    if (tick < points.front().tick) return points.front().value;
    for (size_t i = 1; i < points.size(); ++i) {
        const MusicEnvelope::Point from = points[i - 1], to = points[i];
        if (tick < to.tick)
            return std::lerp(from.value, to.value,
                             float(tick - from.tick) / float(to.tick - from.tick));
    }
    return points.back().value;
}

} // namespace

void MusicChannel::Oscillator::set(const CellEffect& effect, bool restart) {
    if (effect.x != 0) speed = effect.x;
    if (effect.y != 0) depth = effect.y;
    if (restart) position = 0;
}

int MusicChannel::Oscillator::step() {
    constexpr int half = halfSine.size();
    const int value = position < half ? halfSine[position] : -halfSine[position - half];
    position = (position + speed) % (2 * half);
    return value * depth;
}

// A parameter of 0 mostly means the one given last.
void MusicChannel::rememberParameters(const PatternCell& cell, MusicKind kind) {
    const CellEffect effect(cell);
    const bool hasNote = cell.note != PatternCell::noNote;
    const auto remember = [&](int& speed) {
        if (effect.parameter != 0) speed = effect.parameter;
    };
    volumeSlide_ = 0;
    switch (effect.kind) {
    case portaUp: remember(portaUpSpeed_); break;
    case portaDown: remember(portaDownSpeed_); break;
    case tonePorta: remember(tonePortaSpeed_); break;
    case vibrato: vibrato_.set(effect, hasNote); break;
    case tremolo: tremolo_.set(effect, hasNote); break;
    case volumeSlide:
    case tonePortaAndSlide:
    case vibratoAndSlide: volumeSlide_ = slideValue(effect); break;
    case finePortaUp:
        if (kind == MusicKind::mod) portaUpSpeed_ = effect.y;
        break;
    case finePortaDown:
        if (kind == MusicKind::mod) portaDownSpeed_ = effect.y;
        break;
    default: break;
    }
}

// What both formats do once the sample is chosen.
void MusicChannel::startNote(const PatternCell& cell, int period) {
    const CellEffect effect(cell);
    const bool slidesVolume = effect.kind == tonePortaAndSlide || effect.kind == vibratoAndSlide;
    if (sample_ && cell.instrument != 0 && !slidesVolume) volume_ = sample_->volume;
    if (effect.kind == setVolume) volume_ = effect.parameter;
    if (effect.kind == vibratoAndSlide) volumeSlide_ = 0;
    if (glides(effect.kind)) {
        tonePortaTarget_ = period;
    } else {
        period_ = period;
        position_ = 0;
    }
}

void MusicChannel::startModRow(const PatternCell& cell, const MusicTick& tick) {
    if (cell.note == PatternCell::noNote && cell.instrument == 0) return;
    if (cell.instrument != 0) instrument_ = findInstrument(tick.module, cell.instrument);
    sample_ = instrument_ ? &instrument_->samples.front() : nullptr;
    if (sample_ && cell.note != PatternCell::noNote) note_ = cell.note;
    vibrato_ = {};
    int period = 0;
    if (sample_ && note_ != PatternCell::noNote)
        period = modPeriod(note_, changedFinetune(tick, instrument_).value_or(sample_->finetune));
    startNote(cell, period);
}

void MusicChannel::startXmRow(const PatternCell& cell, const MusicModule& module) {
    const CellEffect effect(cell);
    fadeLevel_ = std::max(fadeLevel_ - fadeoutSpeed_, 0);
    if (cell.note == PatternCell::keyOff) {
        instrument_ = nullptr;
        sample_ = nullptr;
        period_ = volume_ = 0;
    } else if (cell.note != PatternCell::noNote) {
        if (cell.instrument != 0) instrument_ = findInstrument(module, cell.instrument);
        sample_ = findXmSample(instrument_, cell.note);
        fadeLevel_ = fullFadeLevel;
        envelopeTick_ = 0;
        if (sample_ && !glides(effect.kind)) fadeoutSpeed_ = instrument_->fadeout;
        if (sample_ && cell.instrument != 0)
            channelPan_ = float(sample_->panning) / rightmostPanning;
        startNote(cell,
                  sample_ ? xmPeriod(cell.note + sample_->relativeNote, sample_->finetune) : 0);
    }
    if (effect.kind == panning) channelPan_ = float(effect.parameter) / rightmostPanning;
    if (effect.kind == coarsePanning) channelPan_ = float(effect.y) / coarsePanningSteps;
}

// A delay of 0, or one that outlasts its row, leaves the note without volume.
bool MusicChannel::isDelayed(const CellEffect& effect, int songTick) {
    if (effect.kind != noteDelay) return false;
    if (songTick == 0)
        savedVolume_ = std::exchange(volume_, 0);
    else if (songTick == effect.y)
        volume_ = savedVolume_;
    return songTick < effect.y;
}

// The period that is heard: arpeggio and vibrato leave the channel's own as it is.
double MusicChannel::stepPeriod(const CellEffect& effect, const MusicTick& tick) {
    const PeriodScale& scale = scaleOf(tick.module);
    const int fineUnit = tick.songTick == 0 ? scale.slideUnit : 0;
    const int unit = tick.songTick == 0 ? 0 : scale.slideUnit;
    switch (effect.kind) {
    case arpeggio: {
        const int semitones = std::array{0, effect.x, effect.y}[tick.songTick % 3];
        return period_ * std::exp2(-semitones / 12.0);
    }
    case vibrato:
    case vibratoAndSlide: return period_ + vibrato_.step() / scale.vibratoDivisor * scale.slideUnit;
    case portaUp: period_ = std::max(period_ - unit * portaUpSpeed_, scale.lowest); break;
    case portaDown: period_ = std::min(period_ + unit * portaDownSpeed_, scale.highest); break;
    case finePortaUp: period_ = std::max(period_ - fineUnit * effect.y, scale.lowest); break;
    case finePortaDown: period_ = std::min(period_ + fineUnit * effect.y, scale.highest); break;
    case tonePorta:
    case tonePortaAndSlide:
        if (const int most = unit * tonePortaSpeed_; tonePortaTarget_ != 0)
            period_ = std::clamp(tonePortaTarget_, period_ - most, period_ + most);
        break;
    default: break;
    }
    return period_;
}

// The volume that is heard: tremolo leaves the channel's own as it is.
int MusicChannel::stepVolume(const CellEffect& effect, int songTick) {
    if (effect.kind == setVolume) volume_ = effect.parameter;
    if (songTick > 0)
        volume_ += volumeSlide_;
    else if (effect.kind == fineVolumeUp)
        volume_ += effect.y;
    else if (effect.kind == fineVolumeDown)
        volume_ -= effect.y;
    volume_ = std::clamp(volume_, 0, highestVolume);
    const int swing = effect.kind == tremolo ? tremolo_.step() / volumeSteps : 0;
    return std::clamp(volume_ + swing, 0, highestVolume);
}

float MusicChannel::gain(int volume, const MusicTick& tick) const {
    const float level = float(volume) * tick.musicVolume;
    if (tick.module.kind == MusicKind::mod) return std::floor(level) / volumeSteps;
    return level / volumeSteps * (float(fadeLevel_) / fullFadeLevel) * xmHeadroom *
           envelopeAt(instrument_->volumeEnvelope, envelopeTick_, 1);
}

// The envelope swings about the channel's place, as far as there is room to the nearer side.
float MusicChannel::leftShare() const {
    constexpr float middle = 0.5f;
    const float swing = envelopeAt(instrument_->panningEnvelope, envelopeTick_, middle) - middle;
    return 1 - (channelPan_ + swing * (1 - std::abs(2 * channelPan_ - 1)));
}

void MusicChannel::play(const PatternCell& cell, const MusicTick& tick, std::span<SoundFrame> out) {
    const CellEffect effect(cell);
    const bool isMod = tick.module.kind == MusicKind::mod;
    ++envelopeTick_;
    if (tick.songTick == 0) {
        rememberParameters(cell, tick.module.kind);
        if (isMod)
            startModRow(cell, tick);
        else
            startXmRow(cell, tick.module);
        if (effect.kind == sampleOffset)
            position_ = WavePosition(effect.parameter * samplesPerOffset) << waveFractionBits;
    }
    if (effect.kind == noteCut && tick.songTick == effect.y) volume_ = 0;
    if (isMod && isDelayed(effect, tick.songTick)) return;
    if (cell.volume >= volumeColumnZero && cell.volume <= volumeColumnFull)
        volume_ = cell.volume - volumeColumnZero;
    if (period_ == 0 || !sample_ || sample_->wave.data.empty()) return;

    if (isMod && effect.kind == setFinetune)
        changedFinetune(tick, instrument_) = finetuneOfNibble(effect.y);
    const double period = stepPeriod(effect, tick);
    const int volume = stepVolume(effect, tick.songTick);
    if (period < 1) return; // a deep vibrato on the highest notes
    const double step = scaleOf(tick.module).clock / period / tick.frameRate;
    const WaveVoice voice{WavePosition(std::ldexp(step, waveFractionBits)), gain(volume, tick),
                          leftShare()};
    if (!mixChannel(sample_->wave, position_, voice, out)) period_ = 0;
}

} // namespace korvane
