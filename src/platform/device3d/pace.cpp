#include "platform/device3d/pace.h"

#include <utility>

#include "platform/device3d/gl.h"

namespace korvane {

void awaitOlderDrawings() {
    constexpr GLuint64 longest = 10'000'000'000; // nanoseconds
    static GLsync asked = nullptr;               // done when the card has drawn all so far
    if (!openGl().empty()) return;
    const GLsync older = std::exchange(asked, glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0));
    if (!older) return;
    glClientWaitSync(older, GL_SYNC_FLUSH_COMMANDS_BIT, longest);
    glDeleteSync(older);
}

} // namespace korvane
