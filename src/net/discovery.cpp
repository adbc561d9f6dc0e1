#include "net/discovery.h"

#include <array>

namespace korvane {
namespace {

using Announcement = std::array<uint8_t, 4>;
constexpr Announcement here{12}, leaving{2};
constexpr std::chrono::seconds announcementPause(3);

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

void NetDiscovery::listen() {
    const SocketWait::Watch watches[]{{&socket_}};
    while (!stop_ && !peerStopped_) {
        const auto datagram = socket_.receiveDatagram();
        if (!datagram)
            wait_.wait(watches);
        else if (says(*datagram, here) && found_ == anyHost)
            found_ = datagram->sender; // until it leaves, others have no say
        else if (says(*datagram, leaving) && datagram->sender == found_)
            peerStopped_ = true;
    }
}

} // namespace korvane
