// The character of the last key, for the scripts that ask for one.
#pragma once

#include <optional>

namespace korvane {

struct TypedKey {
    std::optional<int> pendingKey; // a signed byte; who reads it clears it
    bool capsLockOn = false;

    // Scripts expect the characters of a French keyboard. Other keys give their own code.
    void press(int virtualKey, bool shift);
};

inline TypedKey typedKey;

} // namespace korvane
