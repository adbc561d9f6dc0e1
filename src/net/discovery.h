// How other machines learn the address of this one: a small datagram every three seconds.
#pragma once

#include <atomic>
#include <memory>
#include <thread>

#include "platform/sockets.h"

namespace korvane {

enum class DiscoveryMode { announcer, listener };

class NetDiscovery {
public:
    // An announcer sends to the address, a listener receives there.
    static Result<std::unique_ptr<NetDiscovery>> startNetDiscovery(DiscoveryMode mode,
                                                                   NetAddress address);

    // An announcer says that it leaves.
    ~NetDiscovery();

    // Of a listener: its port, the last announcer, and whether that one has left, which ends it.
    uint16_t port() const { return socket_.port(); }
    std::optional<std::string> foundAddress() const;
    bool peerStopped() const { return peerStopped_; }

private:
    explicit NetDiscovery(Socket socket) : socket_(std::move(socket)) {}
    void announce(NetAddress destination);
    void listen();

    Socket socket_;
    SocketWait wait_;
    std::atomic<bool> stop_ = false, peerStopped_ = false;
    std::atomic<NetHost> found_ = anyHost;
    std::thread thread_;
};

} // namespace korvane
