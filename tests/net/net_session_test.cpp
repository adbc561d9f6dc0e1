#include "net/net_session.h"

#include <atomic>

#include <gtest/gtest.h>

#include "net/discovery.h"
#include "waiting.h"

namespace korvane {
namespace {

using namespace std::chrono_literals;

struct Member {
    std::atomic<size_t> receivedBytes = 0;
    std::atomic<bool> isBusy = false;
    std::unique_ptr<NetSession> session;

    // The server takes a free port.
    explicit Member(const Member* server) {
        const NetSessionOptions options{
            .address = {loopbackHost, server ? server->session->port() : uint16_t(0)},
            .messageHandler = [this](const NetDelivery& delivery) {
                if (isBusy.exchange(false)) return false;
                receivedBytes += delivery.data.size();
                return true;
            }};
        auto started = server ? NetSession::startNetSession(options, "127.0.0.1")
                              : NetSession::startNetSession(options);
        if (!started) throw std::runtime_error(started.reason());
        session = *std::move(started);
        EXPECT_TRUE(becomesTrue([&] { return session->sendOwnName("VEK"); }));
    }
};

TEST(NetSession, DataArrivesWholeAndTheOldestClientTakesOverFromTheServer) {
    Member server(nullptr), first(&server), second(&server);
    first.isBusy = true;
    for (int i = 0; i < 5000; ++i) ASSERT_TRUE(second.session->sendNetMessage(1, Bytes(476)));
    EXPECT_TRUE(becomesTrue([&] { return first.receivedBytes == 5000 * 476; }));

    server.session.reset();
    ASSERT_TRUE(becomesTrue([&] { return second.session->members().ownId == 1; }));
    EXPECT_TRUE(second.session->sendNetMessage(0, Bytes(1)));
    EXPECT_TRUE(becomesTrue([&] { return first.receivedBytes == 5000 * 476 + 1; }));
    EXPECT_TRUE(first.session->members().isServer);

    second.session.reset();
    EXPECT_TRUE(becomesTrue([&] { return first.session->members().peerCount == 1; }));
}

TEST(NetSession, PeersThatVanishOrNeverReadStopNobody) {
    Member server(nullptr);
    const NetAddress address{loopbackHost, server.session->port()};
    const Bytes login{0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0};
    Result<Socket> deaf = Socket::connect(address, loopbackHost, 10s);
    ASSERT_TRUE(deaf && deaf->send(login));
    ASSERT_TRUE(becomesTrue([&] { return server.session->members().peerCount == 2; }));
    for (int i = 0; i < 40000; ++i) ASSERT_TRUE(server.session->sendNetMessage(1, Bytes(480)));
    for (int i = 0; i < 50; ++i) ASSERT_TRUE(Socket::connect(address, loopbackHost, 10s));

    const Member client(&server);
    server.session->sendNetMessage(2, Bytes(3));
    EXPECT_TRUE(becomesTrue([&] { return client.receivedBytes == 3; }));
    server.session.reset(); // must end, although much is unsent
}

TEST(NetSession, TellsWhyItCannotStart) {
    const Member server(nullptr);
    const auto second = NetSession::startNetSession({{loopbackHost, server.session->port()}});
    ASSERT_FALSE(second);
    EXPECT_NE(second.reason().find(std::to_string(server.session->port())), std::string::npos);
}

TEST(NetDiscovery, AListenerLearnsTheAddressAndTheFarewellOfItsAnnouncer) {
    const auto listener = NetDiscovery::startNetDiscovery(DiscoveryMode::listener, {loopbackHost});
    ASSERT_TRUE(listener) << listener.reason();
    const NetAddress address{loopbackHost, (*listener)->port()};
    Socket::datagrams({loopbackHost})->sendDatagram(Bytes{2, 0, 0, 0}, address); // a stranger's
    {
        const auto announcer = NetDiscovery::startNetDiscovery(DiscoveryMode::announcer, address);
        EXPECT_TRUE(becomesTrue([&] { return (*listener)->foundAddress() == "127.0.0.1"; }));
        EXPECT_FALSE((*listener)->peerStopped());
    }
    EXPECT_TRUE(becomesTrue([&] { return (*listener)->peerStopped(); }));
}

} // namespace
} // namespace korvane
