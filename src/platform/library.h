// A shared object that is loaded while the program runs. Its code stays until the Library ends.
#pragma once

#include <memory>
#include <string>

#include "platform/result.h"

namespace korvane {

class Library {
public:
    // Exactly that file; no search path is asked. Loading runs its code.
    static Result<Library> open(const std::string& path);

    // A function that it exports with C linkage, or null: library.find<int(void*)>("InitDLL").
    template <class Function>
    Function* find(const char* name) const {
        return reinterpret_cast<Function*>(address(name));
    }

private:
    explicit Library(void* handle);
    void* address(const char* name) const;

    std::unique_ptr<void, int (*)(void*)> handle_;
};

} // namespace korvane
