// What a mouse tool has picked or begun, for the file of that tool. It is empty again when the
// drags were ended, or objects have gone on which it may lie.
//
//     ToolState<std::vector<int>> corners;
//     corners->push_back(vertex);
#pragma once

#include <utility>

namespace korvane {

// `endDrags` and `forgetPicks` count up.
inline unsigned toolInterruptions = 0;

template <class State>
class ToolState {
public:
    State& operator*() {
        if (std::exchange(seen_, toolInterruptions) != toolInterruptions) state_ = {};
        return state_;
    }
    State* operator->() { return &**this; }

private:
    State state_{};
    unsigned seen_ = toolInterruptions;
};

} // namespace korvane
