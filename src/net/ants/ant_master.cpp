#include "net/ants/ant_master.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <set>
#include <utility>

#include "core/ant_log.h"
#include "net/ants/ant_message.h"

namespace korvane {
namespace {

constexpr size_t mostAnts = 15;

float measureAntSpeed() { return float(parallelThreadCount()); }

float credibleSpeed(float claimed) {
    constexpr float mostTimesOurs = 16;
    if (!std::isfinite(claimed) || claimed <= 0) return measureAntSpeed() / 2;
    return std::min(claimed, measureAntSpeed() * mostTimesOurs);
}

// The shadow sets of a run as messages, made when the first Ant needs them.
class ShadowSetMessages {
public:
    explicit ShadowSetMessages(const SplitTasks& tasks) : tasks_(tasks) {}

    ByteView bytes() {
        std::call_once(made_, [this] { make(); });
        return stream_.bytes;
    }

    bool holdAll(const std::vector<int>& lights) {
        bytes();
        return std::ranges::none_of(lights, [this](int light) { return missing_.contains(light); });
    }

private:
    void make() {
        std::set<int> lights;
        for (const auto& task : tasks_.objects)
            lights.insert(task.lights.begin(), task.lights.end());
        for (const int light : lights) {
            if (const auto data = tasks_.createBspLightTask(light))
                writeAntTask(stream_, lightTaskName(light), taskForEveryAnt, *data);
            else
                missing_.insert(light);
        }
    }

    const SplitTasks& tasks_;
    std::once_flag made_;
    BlockStream stream_;
    std::set<int> missing_;
};

} // namespace

// A task is in one of the four places, or a worker has it.
struct AntMaster::Run {
    const SplitTasks& tasks;
    ShadowSetMessages shadowSets{tasks};
    std::deque<size_t> ready{};
    std::deque<size_t> antLocalQueue{}; // cannot travel, or an Ant has failed at them
    std::set<size_t> out{};
    std::deque<std::pair<size_t, Bytes>> answered{};
};

AntMaster::AntSlot* AntMaster::findSlot(ConnectionKey connection) {
    const auto found = std::ranges::find(antSlots_, connection, &AntSlot::connection);
    return found == antSlots_.end() ? nullptr : &*found;
}

void AntMaster::putBack(const OwedTask& owed) {
    if (run_ && owed.run == runCount_ && run_->out.erase(owed.task))
        run_->antLocalQueue.push_back(owed.task);
}

void AntMaster::takeResponse(AntSlot& ant, std::string_view name, ByteView chunk, bool isEnd) {
    const auto found = ant.assigned.find(name);
    if (found == ant.assigned.end()) return;
    OwedTask& owed = found->second;
    owed.isTooLong |= owed.response.size() + chunk.size() > maxTaskBytes;
    if (owed.isTooLong)
        putBack(owed);
    else
        owed.response.insert(owed.response.end(), chunk.begin(), chunk.end());
    if (!isEnd) return;
    if (run_ && owed.run == runCount_ && run_->out.erase(owed.task))
        run_->answered.emplace_back(owed.task, std::move(owed.response));
    ant.assigned.erase(found);
}

bool AntMaster::handleAntMessage(const NetDelivery& delivery) {
    const Lock lock(mutex_);
    AntSlot* ant = findSlot(delivery.connection);
    if (delivery.hasLeft) {
        if (!ant) return true;
        for (const auto& [name, owed] : ant->assigned) putBack(owed);
        antSlots_.remove_if([ant](const AntSlot& slot) { return &slot == ant; });
        return true;
    }

    const auto message = readAntMessage(delivery.data);
    if (!message) return false;
    const bool isEnd = message->id == AntMessageId::ID_END_RESPONSE;
    if (message->id == AntMessageId::ID_ID_CLIENT && (ant || antSlots_.size() < mostAnts)) {
        if (!ant) ant = &antSlots_.emplace_back(AntSlot{.connection = delivery.connection});
        ant->acceptedKind = message->taskValue;
        ant->speed = credibleSpeed(message->speed);
    } else if (ant && (isEnd || message->id == AntMessageId::ID_RESPONSE)) {
        takeResponse(*ant, message->taskName, message->chunk, isEnd);
    } else if (ant && message->id == AntMessageId::ID_DELETE_TASK) {
        if (const auto found = ant->assigned.find(message->taskName);
            found != ant->assigned.end()) {
            putBack(found->second);
            ant->assigned.erase(found);
        }
    }
    return true;
}

// An Ant earns its share of the tasks that it has room for, each time that one is taken here.
void AntMaster::earnCredit(const Run& run) {
    float totalSpeed = measureAntSpeed();
    for (const AntSlot& ant : antSlots_)
        if (ant.acceptedKind == worldObjectTask) totalSpeed += ant.speed;
    for (AntSlot& ant : antSlots_) {
        if (ant.acceptedKind != worldObjectTask || ant.assigned.size() >= antTasksPerAnt())
            continue;
        const size_t share = std::min(run.ready.size(), antTasksPerAnt() - ant.assigned.size());
        ant.credit += float(share) * ant.speed / totalSpeed;
    }
}

bool AntMaster::applyOneResult(Run& run, Lock& lock) {
    if (run.answered.empty()) return false;
    const auto [task, response] = std::move(run.answered.front());
    run.answered.pop_front();
    lock.unlock();
    const bool isTaken = run.tasks.applyAntTaskResult(run.tasks.objects[task].object, response);
    lock.lock();
    if (!isTaken) run.antLocalQueue.push_back(task);
    return true;
}

bool AntMaster::feedOneAnt(Run& run, Lock& lock) {
    if (run.ready.empty() || antSlots_.empty()) return false;
    const size_t task = run.ready.front();
    const auto& [object, lights] = run.tasks.objects[task];
    const std::string name = objectTaskName(object);

    // A late answer from an earlier run would be taken for that of a new task with its name.
    AntSlot* ant = nullptr;
    for (AntSlot& slot : antSlots_)
        if (slot.credit > 1 && slot.acceptedKind == worldObjectTask && !slot.isBeingFed &&
            slot.assigned.size() < antTasksPerAnt() && !slot.assigned.contains(name) &&
            (!ant || slot.assigned.size() < ant->assigned.size()))
            ant = &slot;
    if (!ant) return false;
    run.ready.pop_front();
    ant->isBeingFed = true;
    const ConnectionKey connection = ant->connection;

    lock.unlock();
    BlockStream messages;
    if (run.shadowSets.holdAll(lights))
        if (const auto data = run.tasks.createWorldObjectTask(object))
            writeAntTask(messages, name, worldObjectTask, *data);
    lock.lock();

    ant = findSlot(connection); // it may have left meanwhile
    if (ant && !messages.bytes.empty()) {
        const bool lacksSets = std::exchange(ant->runOfShadowSets, runCount_) != runCount_;
        ant->credit -= 1;
        ant->assigned[name] = {runCount_, task};
        run.out.insert(task);
        lock.unlock();
        writeFccLogLine("Distant Ant task...");
        if (lacksSets) send_(connection, run.shadowSets.bytes());
        send_(connection, messages.bytes);
        lock.lock();
        ant = findSlot(connection);
    } else {
        run.antLocalQueue.push_back(task);
    }
    if (ant) ant->isBeingFed = false;
    return true;
}

bool AntMaster::runOneHere(Run& run, Lock& lock) {
    earnCredit(run);
    std::deque<size_t>& queue = run.antLocalQueue.empty() ? run.ready : run.antLocalQueue;
    size_t task = 0;
    if (!queue.empty()) {
        task = queue.front();
        queue.pop_front();
    } else if (!run.out.empty()) {
        task = run.out.extract(std::prev(run.out.end())).value(); // the one sent last
    } else {
        return false;
    }
    ++runningHere_;
    lock.unlock();
    writeFccLogLine("Korvane Ant tasks...");
    run.tasks.runHere(run.tasks.objects[task].object);
    lock.lock();
    --runningHere_;
    return true;
}

// A worker ends when it finds nothing. What another worker then puts back, that one finds itself.
void AntMaster::share(const SplitTasks& tasks) {
    Run run{tasks};
    for (size_t task = 0; task < tasks.objects.size(); ++task) run.ready.push_back(task);
    const auto setRun = [this](Run* present) {
        const Lock lock(mutex_);
        run_ = present;
        ++runCount_;
        runningHere_ = 0;
        for (AntSlot& ant : antSlots_) ant.credit = 0, ant.isBeingFed = false;
        writeFccLogLine(present ? "Ant On" : "Ant Off");
    };
    const auto work = [&](size_t) {
        Lock lock(mutex_);
        while (!(tasks.stop && *tasks.stop) &&
               (applyOneResult(run, lock) || feedOneAnt(run, lock) || runOneHere(run, lock)))
            continue;
    };

    setRun(&run);
    try {
        parallelFor(size_t(parallelThreadCount()), work);
    } catch (...) {
        setRun(nullptr);
        throw;
    }
    setRun(nullptr);
}

std::vector<int> AntMaster::assignedCounts() const {
    const Lock lock(mutex_);
    std::vector<int> counts{runningHere_};
    for (const AntSlot& ant : antSlots_)
        counts.push_back(int(std::ranges::count_if(
            ant.assigned, [this](const auto& owed) { return owed.second.run == runCount_; })));
    return counts;
}

} // namespace korvane
