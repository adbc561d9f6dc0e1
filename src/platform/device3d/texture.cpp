#include "platform/device3d/texture.h"

#include <algorithm>
#include <utility>

#include "platform/device3d/device.h"
#include "platform/device3d/gl.h"

namespace korvane {
namespace {

struct FormatRow {
    int texelBytes;
    GLint internal; // a format without alpha reads as opaque
    GLenum format, type;
    bool alpha;
};

constexpr FormatRow formatTable[deviceFormatCount] = {
    {},
    {3, GL_RGB8, GL_BGR, GL_UNSIGNED_BYTE, false},
    {4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, true},
    {4, GL_RGBA8, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, false},
    {2, GL_RGB8, GL_RGB, GL_UNSIGNED_SHORT_5_6_5, false},
    {2, GL_RGBA8, GL_BGRA, GL_UNSIGNED_SHORT_1_5_5_5_REV, false},
    {2, GL_RGBA8, GL_BGRA, GL_UNSIGNED_SHORT_4_4_4_4_REV, true},
    {0, GL_DEPTH24_STENCIL8, GL_DEPTH_STENCIL, 0, false},
    {0, GL_DEPTH_COMPONENT32, GL_DEPTH_COMPONENT, 0, false},
    {0, GL_DEPTH_COMPONENT24, GL_DEPTH_COMPONENT, 0, false},
    {0, GL_DEPTH_COMPONENT16, GL_DEPTH_COMPONENT, 0, false},
};

// Without OpenGL, where textures lie in memory alone and there are no targets.
constexpr int widestInMemory = 16384;

bool allowed(int width, int height, DeviceFormat format, int limit) {
    return width >= 1 && height >= 1 && width <= limit && height <= limit && format > FMT_UNKNOWN &&
           format < deviceFormatCount && deviceCaps().formats[format];
}

bool isDepth(DeviceFormat format) { return format >= FMT_D24S8; }

bool empty(const TexelRect& rect) { return rect.left >= rect.right || rect.top >= rect.bottom; }

} // namespace

DeviceTexture::DeviceTexture(int width, int height, DeviceFormat format)
    : width_(width), height_(height), format_(format) {}

DeviceTexture::~DeviceTexture() {
    discard({isDepth(format_) ? GlKind::renderbuffer : GlKind::texture, name_});
    discard({GlKind::texture, oneTexel_});
    discard({GlKind::framebuffer, framebuffer_});
}

std::shared_ptr<DeviceTexture> DeviceTexture::create(int width, int height, int levels,
                                                     DeviceFormat format) {
    const int widest = deviceCaps().maxTextureWidth;
    if (!allowed(width, height, format, widest > 0 ? widest : widestInMemory) || isDepth(format) ||
        levels < 1)
        return nullptr;
    std::shared_ptr<DeviceTexture> texture(new DeviceTexture(width, height, format));
    for (int level = 0; level < levels && (width > 0 || height > 0); ++level) {
        const int w = std::max(width, 1), h = std::max(height, 1);
        texture->levels_.push_back(
            {w, h, std::vector<uint8_t>(size_t(w) * h * formatTable[format].texelBytes), {}});
        width /= 2, height /= 2;
    }
    return texture;
}

std::shared_ptr<DeviceTexture> DeviceTexture::createTarget(int width, int height,
                                                           DeviceFormat format) {
    if (!allowed(width, height, format, deviceCaps().maxTextureWidth)) return nullptr;
    return std::shared_ptr<DeviceTexture>(new DeviceTexture(width, height, format));
}

LockedRect DeviceTexture::lockRect(int level) {
    Level& locked = levels_.at(level);
    return {locked.texels.data(), locked.width * formatTable[format_].texelBytes};
}

void DeviceTexture::unlockRect(int level) {
    levels_.at(level).changed = {0, 0, levels_[level].width, levels_[level].height};
    changed_ = true;
}

void DeviceTexture::addDirtyRect(TexelRect rect) {
    TexelRect& changed = levels_.at(0).changed;
    rect = {std::max(rect.left, 0), std::max(rect.top, 0), std::min(rect.right, width_),
            std::min(rect.bottom, height_)};
    if (empty(rect)) return;
    changed =
        empty(changed)
            ? rect
            : TexelRect{std::min(changed.left, rect.left), std::min(changed.top, rect.top),
                        std::max(changed.right, rect.right), std::max(changed.bottom, rect.bottom)};
    changed_ = true;
}

bool DeviceTexture::hasOneColour() const {
    const size_t size = formatTable[format_].texelBytes;
    const auto texel = levels_[0].texels.begin();
    return std::ranges::all_of(levels_, [&](const Level& level) {
        return std::equal(texel, texel + size, level.texels.begin()) &&
               std::equal(level.texels.begin() + size, level.texels.end(), level.texels.begin());
    });
}

// Its name on the graphics card, where it is brought up to date.
uint32_t DeviceTexture::onCard() {
    if (!changed_) return oneTexel_ != 0 ? oneTexel_ : name_;
    changed_ = false;
    const FormatRow& row = formatTable[format_];
    if (isDepth(format_)) {
        glGenRenderbuffers(1, &name_);
        glBindRenderbuffer(GL_RENDERBUFFER, name_);
        glRenderbufferStorage(GL_RENDERBUFFER, row.internal, width_, height_);
        return name_;
    }

    glActiveTexture(GL_TEXTURE0 + textureStageCount); // no stage uses this one
    const bool isNew = name_ == 0;
    if (isNew) glGenTextures(1, &name_);
    glBindTexture(GL_TEXTURE_2D, name_);
    if (isNew && levels_.empty()) {
        // Without alpha in its memory, blending finds opaque pixels too.
        glTexImage2D(GL_TEXTURE_2D, 0, row.alpha ? GL_RGBA8 : GL_RGB8, width_, height_, 0, GL_BGRA,
                     GL_UNSIGNED_INT_8_8_8_8_REV, nullptr);
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
        return name_;
    }

    const auto describe = [&](size_t levels) {
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, GLint(levels) - 1);
        if (!row.alpha) glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_SWIZZLE_A, GL_ONE);
    };
    if (isNew) describe(levels_.size());
    for (int i = 0; i < int(levels_.size()); ++i) {
        Level& level = levels_[i];
        if (isNew) {
            glTexImage2D(GL_TEXTURE_2D, i, row.internal, level.width, level.height, 0, row.format,
                         row.type, level.texels.data());
        } else if (const TexelRect& part = level.changed; !empty(part)) {
            glPixelStorei(GL_UNPACK_ROW_LENGTH, level.width);
            glTexSubImage2D(GL_TEXTURE_2D, i, part.left, part.top, part.right - part.left,
                            part.bottom - part.top, row.format, row.type,
                            level.texels.data() +
                                (size_t(part.top) * level.width + part.left) * row.texelBytes);
            glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        }
        level.changed = {};
    }

    discard({GlKind::texture, std::exchange(oneTexel_, 0)});
    if (!isNew || !hasOneColour()) return name_;
    glGenTextures(1, &oneTexel_);
    glBindTexture(GL_TEXTURE_2D, oneTexel_);
    describe(1);
    glTexImage2D(GL_TEXTURE_2D, 0, row.internal, 1, 1, 0, row.format, row.type,
                 levels_[0].texels.data());
    return oneTexel_;
}

} // namespace korvane
