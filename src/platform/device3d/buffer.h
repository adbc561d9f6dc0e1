// Vertices or indices for the 3D device. The bytes lie in memory and stay there, also when the
// device is lost; the graphics card gets its copy before the next draw that needs it. So any
// thread can make and fill a buffer.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace korvane {

// Indices have 32 bits.
class DeviceBuffer {
public:
    explicit DeviceBuffer(size_t byteCount) : bytes_(byteCount) {}
    ~DeviceBuffer();
    DeviceBuffer(const DeviceBuffer&) = delete;
    DeviceBuffer& operator=(const DeviceBuffer&) = delete;

    // The bytes as they were left. Changes count from unlock() on.
    std::span<uint8_t> lock() { return bytes_; }
    void unlock() { changed_ = true; }

private:
    friend class Device3d;
    uint32_t onCard();

    std::vector<uint8_t> bytes_;
    bool changed_ = true; // since the graphics card got its copy
    uint32_t name_ = 0;   // on the graphics card
};

} // namespace korvane
