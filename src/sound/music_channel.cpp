#include "sound/music_channel.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "sound/periods.h"

namespace korvane {
namespace {

using enum TrackerEffect;

constexpr int highestVolume = 63, volumeSteps = 64;
constexpr int fullFadeLevel = 32768;
constexpr float rightmostPanning = 255, coarsePanningSteps = 16;
constexpr float xmHeadroom = 0.5f; // for their many channels of full-range samples

// How a module counts pitch. A period is a time, or with `perSemitone` a number of such steps.
struct PeriodScale {
    double clock; // divided by the period, it gives samples a second
    int lowest, highest;
    int slideUnit;
    int vibratoDivisor;
    int perSemitone = 0;

    double rateOf(double period) const {
        return perSemitone ? clock * std::exp2(-period / (12 * perSemitone)) : clock / period;
    }
    double raised(double period, int semitones) const {
        return perSemitone ? period - semitones * perSemitone
                           : period * std::exp2(-semitones / 12.0);
    }
};
constexpr PeriodScale modScale{14'318'181.0 / 2, 233, 14'919, 2, 256};
constexpr PeriodScale xmScale{28'634'112.0, 239, 57'976, 8, 128};
constexpr PeriodScale linearScale{505'145.0, 1, 64'000, 8, 128, 128}; // of period 0

const PeriodScale& scaleOf(const MusicModule& module) {
    if (module.kind == MusicKind::mod) return modScale;
    return module.linearFrequency ? linearScale : xmScale;
}

constexpr std::array<int, 32> halfSine = {0,   24,  49,  74,  97,  120, 141, 161, 180, 197, 212,
                                          224, 235, 244, 250, 253, 255, 253, 250, 244, 235, 224,
                                          212, 197, 180, 161, 141, 120, 97,  74,  49,  24};

int slideValue(const CellEffect& effect, MusicKind kind) {
    if (effect.x != 0 && effect.y != 0) return kind == MusicKind::mod ? 0 : effect.x;
    return effect.x - effect.y;
}

bool slidesVolume(TrackerEffect effect) {
    return effect == volumeSlide || effect == tonePortaAndSlide || effect == vibratoAndSlide;
}

int fineSlide(const CellEffect& effect) {
    return effect.kind == fineVolumeUp ? effect.y : effect.kind == fineVolumeDown ? -effect.y : 0;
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

int periodOf(const MusicModule& module, int note, int finetune) {
    return (module.linearFrequency ? linearPeriod : xmPeriod)(note, finetune);
}

std::optional<int>& changedFinetune(const MusicTick& tick, const MusicInstrument* instrument) {
    return tick.finetunes[size_t(instrument - tick.module.instruments.data())];
}

WavePosition offsetOf(int parameter) {
    constexpr int samplesPerOffset = 256;
    return WavePosition(parameter * samplesPerOffset) << waveFractionBits;
}

// What a note becomes that is struck again and again.
int retriggeredVolume(int volume, int change) {
    constexpr int steps[]{0, -1, -2, -4, -8, -16, 0, 0, 0, 1, 2, 4, 8, 16, 0, 0};
    switch (change) {
    case 0x6: return volume * 2 / 3;
    case 0x7: return volume / 2;
    case 0xE: return volume * 3 / 2;
    case 0xF: return volume * 2;
    default: return volume + steps[change];
    }
}

} // namespace

void MusicChannel::Oscillator::set(const CellEffect& effect, bool restart) {
    if (effect.x != 0) speed = effect.x;
    if (effect.y != 0) depth = effect.y;
    if (restart) position = 0;
}

int MusicChannel::Oscillator::step(bool moves) {
    constexpr int half = halfSine.size();
    const int value = position < half ? halfSine[position] : -halfSine[position - half];
    if (moves) position = (position + speed) % (2 * half);
    return value * depth;
}

// The sustain point holds until the key is off.
void MusicChannel::EnvelopeRun::advance(const MusicEnvelope& envelope, bool isReleased) {
    const auto& points = envelope.points;
    const auto isAt = [&](int point) {
        return point != MusicEnvelope::noPoint && tick >= points[point].tick;
    };
    if (points.empty() || (!isReleased && isAt(envelope.sustain))) return;
    ++tick;
    const bool leavesLoop = isReleased && envelope.sustain == envelope.loopEnd;
    if (isAt(envelope.loopEnd) && !leavesLoop) tick = points[envelope.loopStart].tick;
}

float MusicChannel::EnvelopeRun::value(const MusicEnvelope& envelope, float whenOff) const {
    const auto& points = envelope.points;
    if (points.empty()) return whenOff;
    if (tick < points.front().tick) return points.front().value;
    for (size_t i = 1; i < points.size(); ++i) {
        const MusicEnvelope::Point from = points[i - 1], to = points[i];
        if (tick < to.tick)
            return std::lerp(from.value, to.value,
                             float(tick - from.tick) / float(to.tick - from.tick));
    }
    return points.back().value;
}

// In an XM, a slide without a parameter goes on as the last one did.
CellEffect MusicChannel::effectOf(const PatternCell& cell, MusicKind kind) {
    const CellEffect effect(cell);
    if (kind == MusicKind::mod || !slidesVolume(effect.kind)) return effect;
    if (effect.parameter != 0) slideMemory_ = effect.parameter;
    return {cell.effect, slideMemory_};
}

// A parameter of 0 mostly means the one given last.
void MusicChannel::rememberParameters(const CellEffect& effect, const PatternCell& cell,
                                      MusicKind kind) {
    const bool restarts = kind == MusicKind::mod && cell.note != PatternCell::noNote;
    const auto remember = [](int& speed, int given) {
        if (given != 0) speed = given;
    };
    if (slidesVolume(effect.kind)) volumeSlide_ += slideValue(effect, kind);
    switch (effect.kind) {
    case portaUp: remember(portaUpSpeed_, effect.parameter); break;
    case portaDown: remember(portaDownSpeed_, effect.parameter); break;
    case tonePorta: remember(tonePortaSpeed_, effect.parameter); break;
    case vibrato: vibrato_.set(effect, restarts); break;
    case tremolo: tremolo_.set(effect, restarts); break;
    case multiRetrigger:
        remember(retriggerVolume_, effect.x);
        remember(retriggerSpeed_, effect.y);
        break;
    case finePortaUp:
        if (kind == MusicKind::mod) portaUpSpeed_ = effect.y;
        break;
    case finePortaDown:
        if (kind == MusicKind::mod) portaDownSpeed_ = effect.y;
        break;
    default: break;
    }
}

void MusicChannel::startModRow(const PatternCell& cell, const MusicTick& tick) {
    if (cell.note == PatternCell::noNote && cell.instrument == 0) return;
    const CellEffect effect(cell);
    if (cell.instrument != 0) instrument_ = findInstrument(tick.module, cell.instrument);
    sample_ = instrument_ ? &instrument_->samples.front() : nullptr;
    if (sample_ && cell.note != PatternCell::noNote) note_ = cell.note;
    vibrato_ = {};
    int period = 0;
    if (sample_ && note_ != PatternCell::noNote)
        period = modPeriod(note_, changedFinetune(tick, instrument_).value_or(sample_->finetune));

    const bool keepsVolume = effect.kind == tonePortaAndSlide || effect.kind == vibratoAndSlide;
    if (sample_ && cell.instrument != 0 && !keepsVolume) volume_ = sample_->volume;
    if (effect.kind == vibratoAndSlide) volumeSlide_ = 0;
    if (glides(effect.kind)) {
        tonePortaTarget_ = period;
    } else {
        period_ = period;
        position_ = 0;
    }
}

// An instrument without a note strikes the present one's volume again; its own sample waits for the
// next note.
void MusicChannel::startXmRow(const PatternCell& cell, bool glides, const MusicModule& module) {
    if (cell.instrument != 0) chosen_ = findInstrument(module, cell.instrument);
    const CellEffect effect(cell);
    const auto target = [&] {
        if (!sample_) return 0;
        const bool isTuned = effect.kind == setFinetune;
        return periodOf(module, cell.note + sample_->relativeNote,
                        isTuned ? 16 * effect.y - 128 : sample_->finetune);
    };
    if (cell.note == PatternCell::keyOff) {
        releaseKey();
    } else if (cell.note != PatternCell::noNote && glides) {
        tonePortaTarget_ = target();
    } else if (cell.note != PatternCell::noNote) {
        instrument_ = chosen_;
        sample_ = findXmSample(instrument_, cell.note);
        period_ = target();
        setOffset(effect);
    }
    if (cell.instrument == 0 || !sample_) return;
    volume_ = sample_->volume;
    channelPan_ = float(sample_->panning) / rightmostPanning;
    if (cell.note == PatternCell::keyOff) return;
    isReleased_ = false;
    fadeLevel_ = fullFadeLevel;
    volumeRun_ = panningRun_ = {};
    vibratoTick_ = sweepTick_ = retriggerCount_ = 0;
    vibrato_.position = tremolo_.position = 0;
}

// Behind the sample's end there is nothing to hear, whether it loops or not.
void MusicChannel::setOffset(const CellEffect& effect) {
    position_ = 0;
    if (effect.kind != sampleOffset) return;
    if (effect.parameter != 0) offsetMemory_ = effect.parameter;
    position_ = offsetOf(offsetMemory_);
    if (sample_ && position_ >> waveFractionBits >= sample_->wave.length) period_ = 0;
}

// With an envelope the note fades out, without one it ends.
void MusicChannel::releaseKey() {
    isReleased_ = true;
    if (!instrument_ || instrument_->volumeEnvelope.points.empty()) volume_ = 0;
}

void MusicChannel::stepNote() {
    if (!instrument_) return;
    volumeRun_.advance(instrument_->volumeEnvelope, isReleased_);
    panningRun_.advance(instrument_->panningEnvelope, isReleased_);
    if (isReleased_) fadeLevel_ = std::max(fadeLevel_ - instrument_->fadeout, 0);
}

void MusicChannel::setVolumeAndSide(const CellEffect& effect) {
    if (effect.kind == setVolume) volume_ = effect.parameter;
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

void MusicChannel::strikeAgain(const CellEffect& effect, const PatternCell& cell, int songTick) {
    if (effect.kind == retrigger && effect.y != 0 && songTick != 0 && songTick % effect.y == 0)
        position_ = 0;
    if (effect.kind != multiRetrigger || (songTick == 0 && cell.volume != 0)) return;
    if (++retriggerCount_ < retriggerSpeed_) return;
    retriggerCount_ = 0;
    position_ = 0;
    volume_ = std::clamp(retriggeredVolume(volume_, retriggerVolume_), 0, highestVolume);
}

// The period that is heard: arpeggio and vibrato leave the channel's own as it is.
double MusicChannel::stepPeriod(const CellEffect& effect, const MusicTick& tick) {
    const PeriodScale& scale = scaleOf(tick.module);
    const int fineUnit = tick.songTick == 0 ? scale.slideUnit : 0;
    const int unit = tick.songTick == 0 ? 0 : scale.slideUnit;
    switch (effect.kind) {
    case arpeggio:
        return scale.raised(period_, std::array{0, effect.x, effect.y}[tick.songTick % 3]);
    case vibrato:
    case vibratoAndSlide:
        if (tick.module.kind == MusicKind::mod)
            return period_ + vibrato_.step() / scale.vibratoDivisor * scale.slideUnit;
        return period_ +
               double(vibrato_.step(tick.songTick > 0) * scale.slideUnit) / scale.vibratoDivisor;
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

// Gives what it adds to the period.
double MusicChannel::stepAutomaticVibrato() {
    const AutomaticVibrato& vibrato = instrument_->vibrato;
    if (vibrato.vibratoDepth == 0) return 0;
    if (!isReleased_ && sweepTick_ < vibrato.vibratoSweep) ++sweepTick_;
    const double share = vibrato.vibratoSweep ? double(sweepTick_) / vibrato.vibratoSweep : 1;
    const double phase = double(++vibratoTick_ * vibrato.vibratoRate % 256) / 256;
    double wave = 0; // -1 to 1
    switch (vibrato.vibratoType) {
    case AutomaticVibrato::square: wave = phase < 0.5 ? -1 : 1; break;
    case AutomaticVibrato::rampDown: wave = phase < 0.5 ? 2 * phase : 2 * phase - 2; break;
    case AutomaticVibrato::rampUp: wave = phase < 0.5 ? -2 * phase : 2 - 2 * phase; break;
    default: wave = -std::sin(2 * std::numbers::pi * phase);
    }
    constexpr int periodsPerDepth = 2;
    return wave * share * vibrato.vibratoDepth * periodsPerDepth;
}

// The volume that is heard: tremolo leaves the channel's own as it is.
int MusicChannel::stepVolume(const CellEffect& effect, const CellEffect& column, int songTick) {
    if (songTick == 0)
        volume_ += fineSlide(effect) + fineSlide(column);
    else
        volume_ += volumeSlide_;
    volume_ = std::clamp(volume_, 0, highestVolume);
    const int swing = effect.kind == tremolo ? tremolo_.step() / volumeSteps : 0;
    return std::clamp(volume_ + swing, 0, highestVolume);
}

float MusicChannel::gain(int volume, const MusicTick& tick) const {
    const float level = float(volume) * tick.musicVolume;
    if (tick.module.kind == MusicKind::mod) return std::floor(level) / volumeSteps;
    return level / volumeSteps * (float(fadeLevel_) / fullFadeLevel) * xmHeadroom *
           volumeRun_.value(instrument_->volumeEnvelope, 1);
}

// The envelope swings about the channel's place, as far as there is room to the nearer side.
float MusicChannel::leftShare() const {
    constexpr float middle = 0.5f;
    const float swing = panningRun_.value(instrument_->panningEnvelope, middle) - middle;
    return 1 - (channelPan_ + swing * (1 - std::abs(2 * channelPan_ - 1)));
}

void MusicChannel::play(const PatternCell& cell, const MusicTick& tick, std::span<SoundFrame> out) {
    const MusicKind kind = tick.module.kind;
    const bool isMod = kind == MusicKind::mod;
    const CellEffect effect = effectOf(cell, kind), column = volumeColumnEffect(cell.volume);
    stepNote();
    if (tick.songTick == 0) {
        volumeSlide_ = 0;
        for (const CellEffect& each : {column, effect}) rememberParameters(each, cell, kind);
    }
    // An XM begins a delayed note with all that its cell sets.
    if (tick.songTick == (!isMod && effect.kind == noteDelay ? effect.y : 0)) {
        if (isMod)
            startModRow(cell, tick);
        else
            startXmRow(cell, glides(effect.kind) || glides(column.kind), tick.module);
        for (const CellEffect& each : {column, effect})
            if (!isMod || each.kind == setVolume) setVolumeAndSide(each);
        if (isMod && effect.kind == sampleOffset) position_ = offsetOf(effect.parameter);
    }
    if (effect.kind == noteCut && tick.songTick == effect.y) volume_ = 0;
    if (isMod && isDelayed(effect, tick.songTick)) return;
    if (!isMod) strikeAgain(effect, cell, tick.songTick);
    if (period_ == 0 || !sample_ || sample_->wave.data.empty()) return;

    if (isMod && effect.kind == setFinetune)
        changedFinetune(tick, instrument_) = finetuneOfNibble(effect.y);
    const double swing = stepPeriod(column, tick) - period_ + stepAutomaticVibrato();
    const double period = stepPeriod(effect, tick) + swing;
    const int volume = stepVolume(effect, column, tick.songTick);
    if (period < 1) return; // a deep vibrato on the highest notes
    const double step = scaleOf(tick.module).rateOf(period) / tick.frameRate;
    const WaveVoice voice{WavePosition(std::ldexp(step, waveFractionBits)), gain(volume, tick),
                          leftShare()};
    if (!mixChannel(sample_->wave, position_, voice, out)) period_ = 0;
}

} // namespace korvane
