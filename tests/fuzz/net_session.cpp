// Any bytes from any of a few peers, to a server or a client.
#include <cstdlib>

#include "net/session_protocol.h"

using namespace korvane;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    BlockStreamReader input{{data, size}};
    const uint8_t role = readBlockStreamU8(input);
    const bool isServer = role & 1;
    const SessionRules rules{.relayMode = bool(role & 2), .passesOnData = bool(role & 4)};
    auto session = isServer ? SessionProtocol::server(rules) : SessionProtocol::client(rules, "a");

    NetTime now;
    while (!input.failed) {
        const uint8_t step = readBlockStreamU8(input);
        session.advanceTo(now += std::chrono::milliseconds(step));
        if (step & 8 && session.listens()) session.accept("b");
        if (step & 16) session.sendOwnName("VEK");
        if (step & 32) session.sendNetMessage(step & 7, Bytes(5), "");

        // Mostly whole messages, or the fuzzer would never get past the first length.
        const auto type = NetMessageType(readBlockStreamU8(input) % 21);
        const ByteView bytes = readBlockStreamBytes(input, readBlockStreamU8(input));
        BlockStream message;
        writeNetMessage(message, {type, bytes, "VEK"});
        session.receive(step & 7, step & 64 ? bytes : ByteView(message.bytes));

        const NetMembers& members = session.members;
        if (members.peerCount < 0 || members.peerCount > maxNetMembers) std::abort();
        for (const NetConnection& connection : session.connections)
            if (isServer && connection.isOutward) std::abort();
    }
    session.leave();
    return 0;
}
