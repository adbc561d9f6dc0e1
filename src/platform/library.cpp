#include "platform/library.h"

#include <dlfcn.h>

#include "platform/files.h"

namespace korvane {

Result<Library> Library::open(const std::string& path) {
    const std::string file = absolutePath(findPath(path).value_or(path));
    void* handle = dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL);
    if (!handle) return refused(std::string("cannot load ") + dlerror());
    return Library(handle);
}

Library::Library(void* handle) : handle_(handle, dlclose) {}

void* Library::address(const char* name) const { return dlsym(handle_.get(), name); }

} // namespace korvane
