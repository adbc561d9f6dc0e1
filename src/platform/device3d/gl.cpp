#include "platform/device3d/gl.h"

#include <EGL/egl.h>
#include <EGL/eglext.h>

#include <cstring>
#include <mutex>
#include <utility>

namespace korvane {
namespace {

struct Discarded {
    std::mutex mutex;
    std::vector<GlName> names;
};

// Never destroyed: textures of global records may go later.
Discarded& discarded() {
    static Discarded& all = *new Discarded;
    return all;
}

template <class Function>
Function eglFunction(const char* name) {
    return reinterpret_cast<Function>(eglGetProcAddress(name));
}

bool makeCurrentOn(EGLDisplay display) {
    if (!eglInitialize(display, nullptr, nullptr) || !eglBindAPI(EGL_OPENGL_API)) return false;
    constexpr EGLint wanted[] = {EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT, EGL_SURFACE_TYPE,
                                 EGL_PBUFFER_BIT, EGL_NONE};
    constexpr EGLint version[] = {EGL_CONTEXT_MAJOR_VERSION,
                                  3,
                                  EGL_CONTEXT_MINOR_VERSION,
                                  3,
                                  EGL_CONTEXT_OPENGL_PROFILE_MASK,
                                  EGL_CONTEXT_OPENGL_CORE_PROFILE_BIT,
                                  EGL_NONE};
    EGLConfig config;
    EGLint count = 0;
    if (!eglChooseConfig(display, wanted, &config, 1, &count) || count == 0) return false;
    const EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, version);
    return context && eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context);
}

// Graphics cards come before the software renderer.
std::string makeContext() {
    const auto queryDevices = eglFunction<PFNEGLQUERYDEVICESEXTPROC>("eglQueryDevicesEXT");
    const auto deviceString =
        eglFunction<PFNEGLQUERYDEVICESTRINGEXTPROC>("eglQueryDeviceStringEXT");
    const auto displayOf = eglFunction<PFNEGLGETPLATFORMDISPLAYEXTPROC>("eglGetPlatformDisplayEXT");
    EGLDeviceEXT devices[16];
    EGLint count = 0;
    if (!queryDevices || !deviceString || !displayOf || !queryDevices(16, devices, &count))
        return "EGL cannot list the graphics cards";
    for (const bool software : {false, true})
        for (EGLint i = 0; i < count; ++i) {
            const char* extensions = deviceString(devices[i], EGL_EXTENSIONS);
            if ((extensions && std::strstr(extensions, "EGL_MESA_device_software")) != software)
                continue;
            if (makeCurrentOn(displayOf(EGL_PLATFORM_DEVICE_EXT, devices[i], nullptr))) return {};
        }
    return "no graphics card or software renderer offers OpenGL 3.3";
}

} // namespace

const std::string& openGl() {
    static const std::string missing = makeContext();
    return missing;
}

void discard(GlName name) {
    if (name.name == 0) return;
    const std::lock_guard lock(discarded().mutex);
    discarded().names.push_back(name);
}

std::vector<GlName> takeDiscarded() {
    const std::lock_guard lock(discarded().mutex);
    return std::exchange(discarded().names, {});
}

} // namespace korvane
