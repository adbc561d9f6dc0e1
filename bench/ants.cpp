#include <atomic>
#include <thread>

#include "../tests/lighting/levels.h"
#include "../tests/net/waiting.h"
#include "compare.h"
#include "lighting/lighting_run.h"
#include "net/ants/ant_link.h"
#include "scene/lifecycle.h"

namespace korvane::bench {
namespace {

constexpr size_t taskCount = 100, taskSize = 1'000'000;
constexpr std::chrono::seconds patience(5);

// The far end of both sides: it only counts what comes.
void receiveAll(Socket& socket, size_t size) {
    SocketWait wait;
    const SocketWait::Watch watches[]{{&socket}};
    Bytes buffer(256 << 10);
    for (size_t count = 0; count < size; count += socket.receive(buffer).value())
        wait.wait(watches);
}

void measureTransfer() {
    const Bytes task(taskSize, 7);

    std::atomic<ConnectionKey> ant = 0;
    const auto master = NetSession::startNetSession(
        {.address = {loopbackHost},
         .messageHandler = [&](const NetDelivery& delivery) { return ant = delivery.connection; }});
    Socket antEnd = *Socket::connect({loopbackHost, (*master)->port()}, loopbackHost, patience);
    BlockStream hello, messages;
    writeNetMessage(hello, {NetMessageType::LOGIN});
    writeNetMessage(hello, {NetMessageType::MSG, Bytes(1)});
    antEnd.send(hello.bytes);
    becomesTrue([&] { return ant != 0; });
    writeAntTask(messages, "WO1", worldObjectTask, task);
    const size_t wireSize = messages.size() / maxNetPayload * (netHeaderSize + maxNetPayload);

    Socket listener = *Socket::listen({loopbackHost});
    Socket nearEnd = *Socket::connect({loopbackHost, listener.port()}, loopbackHost, patience);
    Socket farEnd = listener.accept().value();

    compare(
        "100 MB of tasks to an Ant", "plain copy",
        [&] {
            const std::jthread reader([&] { receiveAll(antEnd, taskCount * wireSize); });
            for (size_t i = 0; i < taskCount; ++i) {
                BlockStream stream;
                writeAntTask(stream, "WO1", worldObjectTask, task);
                (*master)->sendNetMessages(ant, stream.bytes, antLabel);
            }
        },
        [&] {
            const std::jthread reader([&] { receiveAll(farEnd, taskCount * taskSize); });
            SocketWait wait;
            const SocketWait::Watch watches[]{{&nearEnd, false, true}};
            for (size_t sent = 0; sent < taskCount * taskSize; wait.wait(watches))
                sent += nearEnd.send(ByteView(task).subspan(sent % taskSize)).value();
        },
        "one socket on the loopback; framing adds 8 %");
}

void measureRunWithoutAnts() {
    startWorld();
    if (!initRenderDevice(theRenderDevice, 64, 48)) return;
    addRooms(theScene, 20, 20);
    const auto link = AntLink::startAntLink({{loopbackHost}, loopbackHost});
    const SplitSharing sharing = [&](const SplitTasks& tasks) { (*link)->share(tasks); };
    compare(
        "light 400 rooms, Ants on and none there", "Ants off",
        [&] { keep(lightScene(theScene, {.sharing = sharing}).ok()); },
        [&] { keep(lightScene(theScene).ok()); }, "all cores");
    endWorld();
}

const Group ants("ants", [] {
    measureRunWithoutAnts();
    measureTransfer();
});

} // namespace
} // namespace korvane::bench
