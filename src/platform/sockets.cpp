#include "platform/sockets.h"

#include <algorithm>
#include <cerrno>
#include <system_error>
#include <utility>
#include <vector>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

namespace korvane {
namespace {

constexpr int socketFlags = SOCK_NONBLOCK | SOCK_CLOEXEC;

// The system's form of an address, with the two arguments that its calls take.
struct SystemAddress {
    sockaddr_in address{};
    socklen_t size = sizeof address;

    explicit SystemAddress(NetAddress from = {}) {
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(from.host);
        address.sin_port = htons(from.port);
    }
    sockaddr* pointer() { return reinterpret_cast<sockaddr*>(&address); }
};

NetHost hostOf(const sockaddr* address) {
    return ntohl(reinterpret_cast<const sockaddr_in*>(address)->sin_addr.s_addr);
}

Refusal failure(NetAddress address, int error) {
    const std::string place = address.host == anyHost ? "" : dottedHost(address.host) + ", ";
    return refused(place + "port " + std::to_string(address.port) + ": " +
                   std::generic_category().message(error));
}

void switchOn(int handle, int level, int option) {
    const int on = 1;
    setsockopt(handle, level, option, &on, sizeof on);
}

std::optional<size_t> movedBytes(ssize_t result) {
    if (result >= 0) return size_t(result);
    if (errno == EAGAIN || errno == EINTR) return 0;
    return std::nullopt;
}

} // namespace

std::string dottedHost(NetHost host) {
    const auto part = [host](int shift) { return std::to_string(host >> shift & 255); };
    return part(24) + '.' + part(16) + '.' + part(8) + '.' + part(0);
}

Result<NetHost> resolveNetAddress(const std::string& host) {
    addrinfo wanted{}, *found = nullptr;
    wanted.ai_family = AF_INET;
    if (const int error = getaddrinfo(host.c_str(), nullptr, &wanted, &found))
        return refused(host + ": " + gai_strerror(error));
    const NetHost first = hostOf(found->ai_addr);
    freeaddrinfo(found);
    return first;
}

bool isOnLocalNetwork(NetHost host) {
    if (host >> 24 == loopbackHost >> 24) return true;
    ifaddrs* interfaces = nullptr;
    if (getifaddrs(&interfaces) != 0) return false;
    bool isLocal = false;
    for (const ifaddrs* one = interfaces; one && !isLocal; one = one->ifa_next) {
        if (!one->ifa_addr || !one->ifa_netmask || one->ifa_addr->sa_family != AF_INET) continue;
        const NetHost mask = hostOf(one->ifa_netmask);
        isLocal = mask != 0 && (hostOf(one->ifa_addr) & mask) == (host & mask);
    }
    freeifaddrs(interfaces);
    return isLocal;
}

Result<Socket> Socket::bound(int type, int option, NetAddress address) {
    Socket made(socket(AF_INET, type | socketFlags, 0));
    if (made.handle_ < 0) return failure(address, errno);
    switchOn(made.handle_, SOL_SOCKET, option);
    SystemAddress own(address);
    if (bind(made.handle_, own.pointer(), own.size) != 0) return failure(address, errno);
    return made;
}

Result<Socket> Socket::listen(NetAddress address) {
    Result<Socket> made = bound(SOCK_STREAM, SO_REUSEADDR, address);
    if (made && ::listen(made->handle_, SOMAXCONN) != 0) return failure(address, errno);
    return made;
}

Result<Socket> Socket::connect(NetAddress to, NetHost from, std::chrono::milliseconds patience) {
    Result<Socket> made = bound(SOCK_STREAM, SO_REUSEADDR, {from});
    if (!made) return made;
    made->peer_ = to.host;
    switchOn(made->handle_, IPPROTO_TCP, TCP_NODELAY);
    SystemAddress other(to);
    if (::connect(made->handle_, other.pointer(), other.size) == 0) return made;
    if (errno != EINPROGRESS) return failure(to, errno);

    pollfd watch{made->handle_, POLLOUT, 0};
    if (poll(&watch, 1, int(patience.count())) != 1) return failure(to, ETIMEDOUT);
    int error = 0;
    socklen_t size = sizeof error;
    getsockopt(made->handle_, SOL_SOCKET, SO_ERROR, &error, &size);
    if (error) return failure(to, error);
    return made;
}

Result<Socket> Socket::datagrams(NetAddress address) {
    return bound(SOCK_DGRAM, SO_BROADCAST, address);
}

Socket::Socket(Socket&& other) noexcept
    : handle_(std::exchange(other.handle_, -1)), peer_(other.peer_) {}

Socket& Socket::operator=(Socket&& other) noexcept {
    std::swap(handle_, other.handle_);
    peer_ = other.peer_;
    return *this;
}

Socket::~Socket() {
    if (handle_ >= 0) close(handle_);
}

uint16_t Socket::port() const {
    SystemAddress own;
    getsockname(handle_, own.pointer(), &own.size);
    return ntohs(own.address.sin_port);
}

std::optional<Socket> Socket::accept() {
    SystemAddress other;
    const int handle = accept4(handle_, other.pointer(), &other.size, socketFlags);
    if (handle < 0) return std::nullopt;
    switchOn(handle, IPPROTO_TCP, TCP_NODELAY);
    return Socket(handle, hostOf(other.pointer()));
}

std::optional<size_t> Socket::send(ByteView bytes) {
    return movedBytes(::send(handle_, bytes.data(), bytes.size(), MSG_NOSIGNAL));
}

std::optional<size_t> Socket::receive(std::span<uint8_t> buffer) {
    const ssize_t result = recv(handle_, buffer.data(), buffer.size(), 0);
    return result == 0 ? std::nullopt : movedBytes(result);
}

void Socket::sendDatagram(ByteView bytes, NetAddress to) {
    SystemAddress other(to);
    sendto(handle_, bytes.data(), bytes.size(), MSG_NOSIGNAL, other.pointer(), other.size);
}

std::optional<Socket::Datagram> Socket::receiveDatagram() {
    constexpr size_t longestDatagram = 65535;
    Bytes bytes(longestDatagram);
    SystemAddress other;
    const ssize_t size =
        recvfrom(handle_, bytes.data(), bytes.size(), 0, other.pointer(), &other.size);
    if (size < 0) return std::nullopt;
    bytes.resize(size_t(size));
    return Datagram{hostOf(other.pointer()), std::move(bytes)};
}

SocketWait::SocketWait() : alarm_(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {
    if (alarm_ < 0) throw std::system_error(errno, std::generic_category());
}

SocketWait::~SocketWait() { close(alarm_); }

void SocketWait::wait(std::span<const Watch> watches,
                      std::optional<std::chrono::steady_clock::time_point> until) {
    using namespace std::chrono;
    std::vector<pollfd> handles{{alarm_, POLLIN, 0}};
    for (const auto& [socket, receiving, sending] : watches)
        if (receiving || sending)
            handles.push_back(
                {socket->handle_, short((receiving ? POLLIN : 0) | (sending ? POLLOUT : 0)), 0});
    constexpr int forever = -1;
    const auto patience =
        until ? std::max(ceil<milliseconds>(*until - steady_clock::now()), 0ms).count() : forever;
    poll(handles.data(), handles.size(), int(patience));
    eventfd_t count = 0;
    if (handles.front().revents) eventfd_read(alarm_, &count);
}

void SocketWait::wake() { eventfd_write(alarm_, 1); }

} // namespace korvane
