// Any Ant messages from a few peers, in the middle of a run. Each task must be done once.
#include <algorithm>
#include <cstdlib>

#include "net/ants/ant_master.h"
#include "net/ants/ant_message.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    BlockStreamReader input{{data, size}};
    AntMaster master([](ConnectionKey, ByteView) {});
    const auto hearSome = [&] {
        for (int count = readBlockStreamU8(input) % 4; count > 0; --count) {
            const uint8_t step = readBlockStreamU8(input);
            const ByteView start = readBlockStreamBytes(input, readBlockStreamU8(input) % 32);
            NetDelivery delivery{.connection = step & 3u,
                                 .data = Bytes(start.begin(), start.end()),
                                 .hasLeft = step >= 240};
            if (step < 230) delivery.data.resize(maxNetPayload);
            master.handleAntMessage(delivery);
        }
    };

    const ThreadLimit limit(1);
    for (int run = 0; run < 2; ++run) {
        std::array<int, 10> done{};
        SplitTasks tasks;
        for (int object = 0; object < int(done.size()); ++object)
            tasks.objects.push_back({object, {object % 2}});
        tasks.createBspLightTask = tasks.createWorldObjectTask = [](int) { return Bytes(8); };
        tasks.runHere = [&](int object) { ++done[object], hearSome(); };
        tasks.applyAntTaskResult = [&](int object, ByteView response) {
            return !response.empty() && ++done[object];
        };
        hearSome();
        master.share(tasks);
        if (std::ranges::count(done, 1) != std::ssize(done)) std::abort();
    }
    return 0;
}
