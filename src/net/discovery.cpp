#include "net/discovery.h"

#include <array>

namespace korvane {
namespace {

using Announcement = std::array<uint8_t, 4>;
constexpr Announcement here{12}, leaving{2};
constexpr std::chrono::seconds announcementPause(3), announcerPatience = 3 * announcementPause;

bool says(const Socket::Datagram& datagram, const Announcement& what) {
    return datagram.bytes.size() == what.size() && datagram.bytes[0] == what[0];
}

} // namespace

Result<std::unique_ptr<NetDiscovery>> NetDiscovery::startNetDiscovery(DiscoveryMode mode,
                                                                      NetAddress address) {
    const bool announces = mode == DiscoveryMode::announcer;
    Result<Socket> socket = Socket::datagrams(announces ? NetAddress() : address);
    if (!socket) return socket.refusal();
    std::unique_ptr<NetDiscovery> discovery(new NetDiscovery(*std::move(socket)));
    discovery->thread_ = announces ? std::thread(&NetDiscovery::announce, discovery.get(), address)
                                   : std::thread(&NetDiscovery::listen, discovery.get());
    return discovery;
}

NetDiscovery::~NetDiscovery() {
    stop_ = true;
    wait_.wake();
    if (thread_.joinable()) thread_.join();
}

std::optional<std::string> NetDiscovery::foundAddress() const {
    const NetHost host = found_;
    if (host == anyHost) return std::nullopt;
    return dottedHost(host);
}

void NetDiscovery::announce(NetAddress destination) {
    do {
        socket_.sendDatagram(here, destination);
        wait_.wait({}, std::chrono::steady_clock::now() + announcementPause);
    } while (!stop_);
    socket_.sendDatagram(leaving, destination);
}

// Others have no say until the one that was found leaves, or is silent for long.
void NetDiscovery::listen() {
    using Clock = std::chrono::steady_clock;
    const SocketWait::Watch watches[]{{&socket_}};
    Clock::time_point lastHeard;
    while (!stop_ && !peerStopped_) {
        const auto datagram = socket_.receiveDatagram();
        if (!datagram) {
            wait_.wait(watches);
            continue;
        }
        const bool isFound = datagram->sender == found_;
        if (says(*datagram, here) &&
            (isFound || found_ == anyHost || Clock::now() > lastHeard + announcerPatience)) {
            found_ = datagram->sender;
            lastHeard = Clock::now();
        }
        peerStopped_ = isFound && says(*datagram, leaving);
    }
}

} // namespace korvane
