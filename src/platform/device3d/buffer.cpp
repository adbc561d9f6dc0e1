#include "platform/device3d/buffer.h"

#include "platform/device3d/gl.h"

namespace korvane {

DeviceBuffer::~DeviceBuffer() { discard({GlKind::buffer, name_}); }

// Its name on the graphics card, where it is brought up to date.
uint32_t DeviceBuffer::onCard() {
    if (!changed_) return name_;
    changed_ = false;
    if (name_ == 0) glGenBuffers(1, &name_);
    glBindBuffer(GL_COPY_WRITE_BUFFER, name_);
    glBufferData(GL_COPY_WRITE_BUFFER, GLsizeiptr(bytes_.size()), bytes_.data(), GL_DYNAMIC_DRAW);
    return name_;
}

} // namespace korvane
