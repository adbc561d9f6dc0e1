// Pictures that the 3D device samples or draws into.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "platform/device3d/states.h"

namespace korvane {

struct LockedRect {
    uint8_t* bytes; // rows from the top
    int pitch;      // from one row to the next
};

// In texels; right and bottom are the first outside.
struct TexelRect {
    int left, top, right, bottom;
};

// The last reference decides: a texture that is still bound, or set in an effect, stays usable.
class DeviceTexture {
public:
    // Null when the size or the format is refused. The texels lie in memory, all zero at first,
    // and the graphics card gets a copy; so any thread can make and fill a texture. Each level
    // has half the sides of the one before, rounded down.
    static std::shared_ptr<DeviceTexture> create(int width, int height, int levels,
                                                 DeviceFormat format);

    // A picture to draw into, of a colour format, or a depth buffer. Null when refused. A lost
    // device forgets what was drawn there.
    static std::shared_ptr<DeviceTexture> createTarget(int width, int height, DeviceFormat format);

    ~DeviceTexture();
    DeviceTexture(const DeviceTexture&) = delete;
    DeviceTexture& operator=(const DeviceTexture&) = delete;

    int width() const { return width_; }
    int height() const { return height_; }
    DeviceFormat format() const { return format_; }

    // The texels of a level; a target has none. They stay in place as long as the texture lives.
    // Changes are drawn once they are told: by unlockRect the whole level, by addDirtyRect a part
    // of the first.
    LockedRect lockRect(int level);
    void unlockRect(int level);
    void addDirtyRect(TexelRect rect);

private:
    friend class Device3d;
    struct Level {
        int width, height;
        std::vector<uint8_t> texels;
        TexelRect changed; // since the graphics card got its copy
    };
    DeviceTexture(int width, int height, DeviceFormat format);
    uint32_t onCard();
    bool hasOneColour() const;

    int width_, height_;
    DeviceFormat format_;
    std::vector<Level> levels_; // none for a target
    bool changed_ = true;
    uint32_t name_ = 0;     // on the graphics card
    uint32_t oneTexel_ = 0; // there too, for a picture of one colour: it is read faster

    // Of a colour target, with the depth buffer that it was last used with.
    uint32_t framebuffer_ = 0;
    std::shared_ptr<DeviceTexture> depth_;
};

} // namespace korvane
