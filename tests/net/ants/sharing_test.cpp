#include <algorithm>
#include <limits>

#include <gtest/gtest.h>

#include "test_ant.h"

namespace korvane {
namespace {

constexpr int objectCount = 40, dayLight = -666, hugeLight = 5;

// A run whose results are the tasks' bytes with the mark of the run's shadow set behind them.
struct FakeRun {
    explicit FakeRun(uint8_t runMark) : mark(runMark) {
        for (int object = 0; object < objectCount; ++object)
            tasks.objects.push_back({object, {object == 3 ? hugeLight : dayLight}});
        tasks.createBspLightTask = [this](int light) {
            return light == hugeLight ? std::nullopt : std::optional(Bytes(912, mark));
        };
        tasks.createWorldObjectTask = dataOf;
        tasks.runHere = [this](int object) {
            if (++begunHere == 10 || isSlow) {
                EXPECT_TRUE(becomesTrue(mayGoOn));
            }
            ++finished[object];
        };
        tasks.applyAntTaskResult = [this](int object, ByteView response) {
            Bytes expected = dataOf(object);
            expected.push_back(mark);
            if (!std::ranges::equal(response, expected)) return ++refused, false;
            return ++finished[object], ++applied, true;
        };
    }

    static Bytes dataOf(int object) { return Bytes(size_t(object) * 228, uint8_t(object)); }

    bool isWhole() const {
        return std::ranges::all_of(finished, [](int times) { return times == 1; });
    }

    const uint8_t mark;
    SplitTasks tasks;
    bool isSlow = false; // every task here lasts until `mayGoOn`, not only the tenth
    std::function<bool()> mayGoOn = [] { return true; };
    std::array<std::atomic<int>, objectCount> finished{};
    std::atomic<int> begunHere = 0, applied = 0, refused = 0;
};

std::optional<Bytes> honestWork(const std::string& name, const TestAnt::Tasks& tasks) {
    EXPECT_NE(name, "WO3") << "its shadow set cannot travel";
    EXPECT_EQ(tasks.at("BSPDL").size(), 912u);
    Bytes result = tasks.at(name);
    result.push_back(tasks.at("BSPDL").back());
    return result;
}

TEST(AntMessages, ATaskTravelsInWholeChunksAndItsEndRepeatsTheLast) {
    BlockStream stream;
    writeAntTask(stream, lightTaskName(1023), taskForEveryAnt, Bytes(1000, 9));
    ASSERT_EQ(stream.bytes.size(), 5 * 480u);
    const auto start = [&](size_t message) {
        return Bytes(&stream.bytes[message * 480], &stream.bytes[message * 480 + 25]);
    };
    EXPECT_EQ(start(0), (Bytes{1, 0, 0, 0,   'B', 'S', 'P', '1', '0', '2', '3', 0,  0,
                               0, 0, 0, 255, 255, 255, 255, 0,   0,   0,   0,   'j'}));
    EXPECT_EQ(start(4), (Bytes{5, 0, 0, 0, 'B', 'S', 'P', '1', '0', '2', '3', 0, 88,
                               0, 0, 0, 0, 0,   0,   0,   0,   0,   0,   0,   9}));
}

TEST(Ants, AnAntDoesItsShareOfOneRunAfterTheOther) {
    const ThreadLimit limit(1);
    const auto link = startTestLink();
    const TestAnt ant(*link, 1, honestWork);
    for (const uint8_t mark : {1, 2}) {
        FakeRun run(mark);
        run.isSlow = true;
        run.mayGoOn = [&] { return link->distributionText() == "1 / [1;0]"; };
        link->share(run.tasks);
        EXPECT_TRUE(run.isWhole());
        EXPECT_GT(run.applied, objectCount / 4);
        EXPECT_EQ(run.refused, 0);
    }
}

TEST(Ants, AnAntThatGivesTasksBackGetsOthers) {
    const ThreadLimit limit(1);
    const auto link = startTestLink();
    TestAnt* self = nullptr;
    int received = 0;
    TestAnt ant(*link, 1, [&](const std::string& name, const TestAnt::Tasks& tasks) {
        if (++received > 3) return honestWork(name, tasks);
        BlockStream message;
        writeAntMessage(message, {.id = AntMessageId::ID_DELETE_TASK, .taskName = name});
        self->send(message.bytes);
        return std::optional<Bytes>();
    });
    self = &ant;
    FakeRun run(1);
    run.isSlow = true;
    run.mayGoOn = [&] { return link->distributionText() == "1 / [1;0]"; };
    link->share(run.tasks);
    EXPECT_TRUE(run.isWhole());
    EXPECT_GT(run.applied, 0);
}

TEST(Ants, ARunEndsWholeWhateverTheyDo) {
    const auto link = startTestLink();
    FakeRun alone(1);
    link->share(alone.tasks);
    EXPECT_TRUE(alone.isWhole());
    EXPECT_EQ(link->distributionText(), "0 / [0]");

    const auto always = [](std::optional<Bytes> result) {
        return [result](const std::string&, const TestAnt::Tasks&) { return result; };
    };
    TestAnt silent(*link, 1e30f, always(std::nullopt));
    TestAnt liar(*link, std::numeric_limits<float>::quiet_NaN(), always(Bytes{1, 2, 3}));
    TestAnt boaster(*link, 100, always(Bytes(maxTaskBytes + 1)));
    auto dying = std::make_unique<TestAnt>(*link, 100, always(std::nullopt));
    const ThreadLimit limit(3);
    FakeRun run(2);
    run.mayGoOn = [&] {
        dying.reset();
        for (int object = 0; object < objectCount; ++object) // tasks that it may never have had
            liar.answer(objectTaskName(object), Bytes{4});
        return true;
    };
    link->share(run.tasks);
    EXPECT_TRUE(run.isWhole());
    EXPECT_EQ(run.applied, 0);
    EXPECT_TRUE(becomesTrue([&] { return silent.objectTasks > 0; }));

    liar.send(Bytes(479));
    EXPECT_TRUE(becomesTrue([&] { return link->connectedAnts() == 2; }));
}

TEST(Ants, ALateAnswerFromAnAbortedRunIsNotTakenForTheNext) {
    const ThreadLimit limit(1);
    const auto link = startTestLink();
    std::vector<std::string> owed;
    TestAnt ant(*link, 16, [&](const std::string& name, const TestAnt::Tasks&) {
        owed.push_back(name);
        return std::optional<Bytes>();
    });
    StopFlag stop = false;
    FakeRun aborted(1), next(1);
    aborted.tasks.stop = &stop;
    aborted.mayGoOn = [&] { return stop = ant.objectTasks == 3; };
    link->share(aborted.tasks);
    EXPECT_EQ(aborted.begunHere, 10);

    next.mayGoOn = [&] {
        for (const std::string& name : owed) ant.answer(name, Bytes{1});
        ant.send(Bytes(1)); // ends the connection, once the answers have been read
        return becomesTrue([&] { return link->connectedAnts() == 0; });
    };
    link->share(next.tasks);
    EXPECT_TRUE(next.isWhole());
    EXPECT_EQ(next.applied + next.refused, 0);
}

} // namespace
} // namespace korvane
