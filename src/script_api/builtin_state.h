// What the built-ins remember. Each family keeps a record of its own, and this file owns them all,
// so that none outlives its play or its scene. A record is made when it is first asked for; what
// has to be closed, stopped or put back is done by its destructor, the youngest first.
//
//     struct Sounds { ... };
//     playState<Sounds>().stop(n);
#pragma once

#include <optional>
#include <vector>

namespace korvane {

class BuiltinRecords {
public:
    void add(void (*drop)()) { drops_.push_back(drop); }

    void dropAll() {
        while (!drops_.empty()) {
            const auto drop = drops_.back();
            drops_.pop_back();
            drop();
        }
    }

private:
    std::vector<void (*)()> drops_;
};

inline BuiltinRecords playRecords, programRecords;

template <class Record, BuiltinRecords& owner>
Record& builtinRecord() {
    static std::optional<Record> record;
    if (!record) {
        record.emplace();
        owner.add([] { record.reset(); });
    }
    return *record;
}

// Until the play ends.
template <class Record>
Record& playState() {
    return builtinRecord<Record, playRecords>();
}

// From play to play, as the script's own globals, until it is compiled anew.
template <class Record>
Record& programState() {
    return builtinRecord<Record, programRecords>();
}

} // namespace korvane
