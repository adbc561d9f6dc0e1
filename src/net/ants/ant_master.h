// Shares the tasks of a lighting run between this machine and the Ants, by their speeds. It waits
// for no Ant: a worker that has nothing else to do takes back what is out.
#pragma once

#include <list>
#include <map>
#include <mutex>

#include "lighting/split_tasks.h"
#include "net/session_protocol.h"

namespace korvane {

class AntMaster {
public:
    // Takes Ant messages, one behind the other, for the member on a connection.
    using Send = std::function<void(ConnectionKey, ByteView)>;
    explicit AntMaster(Send send) : send_(std::move(send)) {}

    // From any thread. False when the sender has broken a rule.
    bool handleAntMessage(const NetDelivery& delivery);

    // On all cores, one run at a time.
    void share(const SplitTasks& tasks);

    // How many tasks are being worked on: here, and by each Ant that has registered.
    std::vector<int> assignedCounts() const;

private:
    struct Run;

    // A task that an Ant has not answered yet, perhaps of a run that is over.
    struct OwedTask {
        uint64_t run = 0;
        size_t task = 0;
        Bytes response{};
        bool isTooLong = false;
    };

    struct AntSlot {
        ConnectionKey connection = 0;
        int32_t acceptedKind = 0;
        float speed = 0, credit = 0;
        uint64_t runOfShadowSets = 0; // whose sets it has
        bool isBeingFed = false;      // by one worker at a time, so that the sets arrive first
        std::map<std::string, OwedTask, std::less<>> assigned{};
    };

    using Lock = std::unique_lock<std::mutex>;

    // One more than there are machines, this one included.
    size_t antTasksPerAnt() const { return antSlots_.size() + 2; }

    AntSlot* findSlot(ConnectionKey connection);
    void takeResponse(AntSlot& ant, std::string_view name, ByteView chunk, bool isEnd);
    void putBack(const OwedTask& owed);
    void earnCredit(const Run& run);
    bool applyOneResult(Run& run, Lock& lock);
    bool feedOneAnt(Run& run, Lock& lock);
    bool runOneHere(Run& run, Lock& lock);

    const Send send_;
    mutable std::mutex mutex_; // never held while a task is made, run or applied
    std::list<AntSlot> antSlots_;
    Run* run_ = nullptr;
    uint64_t runCount_ = 0;
    int runningHere_ = 0;
};

} // namespace korvane
