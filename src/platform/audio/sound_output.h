// The way to the loudspeakers: any number of mono buffers and one stereo stream, mixed by one
// callback. `open` and `close` belong to one thread; all else may be called from any.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace korvane {

constexpr int soundFrameRate = 44100;

struct SoundFrame {
    int16_t left = 0, right = 0;

    bool operator==(const SoundFrame&) const = default;
};

// Never given twice, so the number of a freed buffer is harmless: calls with it do nothing.
enum class SoundBufferId : uint64_t { none };

// Who takes the mixed frames.
enum class SoundDriver {
    card,   // the default sound card; without one a timer, so that sounds still pass
    caller, // nobody but the caller of `mix`
};

class SoundOutput {
public:
    SoundOutput();
    ~SoundOutput();

    // False when nothing will be heard. An open output stays as it is.
    bool open(SoundDriver driver);
    // Also frees all buffers and closes the stream.
    void close();

    // So many samples a second, which stay as they are; between them the sound goes straight.
    SoundBufferId createBuffer(std::vector<int16_t> samples, uint32_t rate);
    void freeBuffer(SoundBufferId id);
    size_t bufferCount() const;
    void playFromStart(SoundBufferId id, bool looping);
    void stop(SoundBufferId id);
    void setGain(SoundBufferId id, float gain);

    // The stream plays what is queued, and silence when that runs out.
    void openStream(size_t leadingSilence);
    void closeStream();
    bool isStreamOpen() const;
    void queue(std::span<const SoundFrame> frames);
    size_t queuedFrames() const;
    // Waits until no more than `frames` are queued. False as soon as the stream is closed.
    bool waitUntilQueued(size_t frames);

    // The next frames of all that plays.
    void mix(std::span<SoundFrame> out);

private:
    struct Buffer {
        std::vector<int16_t> samples;
        uint64_t cursor = 0, step = 0; // with 32 bits of fraction
        float gain = 1;
        bool playing = false, looping = false;

        void addTo(std::span<int> sums);
    };
    class Device;

    Buffer* find(SoundBufferId id);

    mutable std::mutex mutex_;
    std::condition_variable streamChanged_;
    std::map<SoundBufferId, Buffer> buffers_;
    uint64_t buffersMade_ = 0;
    std::vector<SoundFrame> stream_;
    bool streamOpen_ = false;
    std::vector<int> sums_;
    std::unique_ptr<Device> device_;
};

} // namespace korvane
