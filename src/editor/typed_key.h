// The characters that were typed, for the scripts that ask for them.
#pragma once

#include <deque>
#include <optional>

namespace korvane {

// Who asks in every picture gets each key in turn. For all others the last one counts.
class TypedKey {
public:
    // Scripts expect the characters of a French keyboard. Other keys give their own code. A key
    // that is held counts again when the script has taken it.
    void press(int virtualKey, bool shift, bool repeated = false);

    std::optional<int> take(); // a signed byte
    void endPicture();
    void forget();

private:
    std::deque<int> waiting_;
    bool capsLockOn_ = false;
    bool isAsked_ = false, wasAsked_ = false; // in this picture, and in the one before
};

inline TypedKey typedKey;

} // namespace korvane
