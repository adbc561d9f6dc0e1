#include "platform/audio/sound_output.h"

#include <SDL.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <thread>
#include <utility>

namespace korvane {
namespace {

constexpr int framesPerCallback = 1024; // 23 ms
constexpr int fractionBits = 32;

int16_t saturated(int sum) { return int16_t(std::clamp(sum, INT16_MIN, INT16_MAX)); }

} // namespace

// Calls `mix` at the pace of the sound for as long as it lives.
class SoundOutput::Device {
public:
    Device(SoundOutput& output, SoundDriver driver) : output_(output) {
        if (driver == SoundDriver::card && !openCard())
            timer_ = std::jthread([this](const std::stop_token& stop) { runTimer(stop); });
    }

    ~Device() {
        if (card_ == 0) return;
        SDL_CloseAudioDevice(card_);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }

    bool isHeard() const { return !timer_.joinable(); }

private:
    bool openCard() {
        // SDL would turn Ctrl+C and SIGTERM into events of its own, which nobody reads.
        SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0) return false;
        SDL_AudioSpec format{};
        format.freq = soundFrameRate;
        format.format = AUDIO_S16SYS;
        format.channels = 2;
        format.samples = framesPerCallback;
        format.userdata = &output_;
        format.callback = [](void* output, Uint8* bytes, int size) {
            static_cast<SoundOutput*>(output)->mix(
                {reinterpret_cast<SoundFrame*>(bytes), size_t(size) / sizeof(SoundFrame)});
        };
        card_ = SDL_OpenAudioDevice(nullptr, 0, &format, nullptr, 0);
        if (card_ == 0) {
            SDL_QuitSubSystem(SDL_INIT_AUDIO);
            return false;
        }
        SDL_PauseAudioDevice(card_, 0);
        return true;
    }

    void runTimer(const std::stop_token& stop) {
        constexpr auto interval =
            std::chrono::nanoseconds(std::chrono::seconds(framesPerCallback)) / soundFrameRate;
        std::array<SoundFrame, framesPerCallback> unheard;
        for (auto due = std::chrono::steady_clock::now(); !stop.stop_requested(); due += interval) {
            std::this_thread::sleep_until(due);
            output_.mix(unheard);
        }
    }

    SoundOutput& output_;
    SDL_AudioDeviceID card_ = 0;
    std::jthread timer_;
};

SoundOutput::SoundOutput() = default;
SoundOutput::~SoundOutput() { close(); }

bool SoundOutput::open(SoundDriver driver) {
    if (!device_) device_ = std::make_unique<Device>(*this, driver);
    return device_->isHeard();
}

void SoundOutput::close() {
    device_.reset();
    closeStream();
    const std::lock_guard lock(mutex_);
    buffers_.clear();
}

SoundBufferId SoundOutput::createBuffer(std::vector<int16_t> samples, uint32_t rate) {
    const std::lock_guard lock(mutex_);
    const SoundBufferId id{++buffersMade_};
    Buffer& buffer = buffers_[id];
    buffer.samples = std::move(samples);
    buffer.step = (uint64_t(rate) << fractionBits) / soundFrameRate;
    return id;
}

void SoundOutput::freeBuffer(SoundBufferId id) {
    const std::lock_guard lock(mutex_);
    buffers_.erase(id);
}

size_t SoundOutput::bufferCount() const {
    const std::lock_guard lock(mutex_);
    return buffers_.size();
}

SoundOutput::Buffer* SoundOutput::find(SoundBufferId id) {
    const auto found = buffers_.find(id);
    return found == buffers_.end() ? nullptr : &found->second;
}

void SoundOutput::playFromStart(SoundBufferId id, bool looping) {
    const std::lock_guard lock(mutex_);
    Buffer* buffer = find(id);
    if (!buffer) return;
    buffer->cursor = 0;
    buffer->playing = !buffer->samples.empty();
    buffer->looping = looping;
}

void SoundOutput::stop(SoundBufferId id) {
    const std::lock_guard lock(mutex_);
    if (Buffer* buffer = find(id)) buffer->playing = false;
}

void SoundOutput::setGain(SoundBufferId id, float gain) {
    const std::lock_guard lock(mutex_);
    if (Buffer* buffer = find(id)) buffer->gain = gain;
}

void SoundOutput::openStream(size_t leadingSilence) {
    const std::lock_guard lock(mutex_);
    stream_.assign(leadingSilence, {});
    streamOpen_ = true;
}

void SoundOutput::closeStream() {
    const std::lock_guard lock(mutex_);
    stream_.clear();
    streamOpen_ = false;
    streamChanged_.notify_all();
}

bool SoundOutput::isStreamOpen() const {
    const std::lock_guard lock(mutex_);
    return streamOpen_;
}

void SoundOutput::queue(std::span<const SoundFrame> frames) {
    const std::lock_guard lock(mutex_);
    if (streamOpen_) stream_.insert(stream_.end(), frames.begin(), frames.end());
}

size_t SoundOutput::queuedFrames() const {
    const std::lock_guard lock(mutex_);
    return stream_.size();
}

bool SoundOutput::waitUntilQueued(size_t frames) {
    std::unique_lock lock(mutex_);
    streamChanged_.wait(lock, [&] { return stream_.size() <= frames; });
    return streamOpen_;
}

void SoundOutput::Buffer::addTo(std::span<int> sums) {
    if (!playing) return;
    constexpr double unit = 1.0 / (uint64_t(1) << fractionBits);
    const uint64_t end = uint64_t(samples.size()) << fractionBits;
    const size_t last = samples.size() - 1, afterLast = looping ? 0 : last;
    for (int& sum : sums) {
        if (cursor >= end) {
            playing = looping;
            if (!playing) return;
            cursor %= end;
        }
        const size_t k = cursor >> fractionBits;
        const int a = samples[k], b = samples[k < last ? k + 1 : afterLast];
        sum += int((a + (b - a) * (uint32_t(cursor) * unit)) * gain);
        cursor += step;
    }
}

void SoundOutput::mix(std::span<SoundFrame> out) {
    const std::lock_guard lock(mutex_);
    sums_.assign(out.size(), 0);
    for (auto& [id, buffer] : buffers_) buffer.addTo(sums_);

    const size_t streamed = std::min(out.size(), stream_.size());
    for (size_t i = 0; i < out.size(); ++i) {
        const SoundFrame frame = i < streamed ? stream_[i] : SoundFrame{};
        out[i] = {saturated(frame.left + sums_[i]), saturated(frame.right + sums_[i])};
    }
    stream_.erase(stream_.begin(), stream_.begin() + ptrdiff_t(streamed));
    streamChanged_.notify_all();
}

} // namespace korvane
