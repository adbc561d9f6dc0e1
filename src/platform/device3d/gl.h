// OpenGL as the 3D device uses it, and the one context that all devices share.
#pragma once

#define GL_GLEXT_PROTOTYPES
#include <GL/glcorearb.h>

#include <string>
#include <vector>

namespace korvane {

// Makes the context at the first call, on the thread that will own the devices. It needs no
// display and lasts until the process ends. The answer is empty, or tells what is missing.
const std::string& openGl();

enum class GlKind { texture, renderbuffer, framebuffer, buffer };

struct GlName {
    GlKind kind;
    GLuint name;
};

// The last reference to a texture or buffer can fall on any thread. What it held on the graphics
// card waits here until the thread of the devices deletes it.
void discard(GlName name);
std::vector<GlName> takeDiscarded();

} // namespace korvane
