// TCP and UDP over IPv4. No call but `connect` and `SocketWait::wait` ever waits.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The first byte of the dotted form is the highest.
using NetHost = uint32_t;
constexpr NetHost anyHost = 0, loopbackHost = 0x7F000001, broadcastHost = 0xFFFFFFFF;

struct NetAddress {
    NetHost host = anyHost;
    uint16_t port = 0; // for listening, 0 takes a free one
};

std::string dottedHost(NetHost host);

// Takes the dotted form or a name.
Result<NetHost> resolveNetAddress(const std::string& host);

// On the loopback, or in the subnet of one of this machine's interfaces.
bool isOnLocalNetwork(NetHost host);

class Socket {
public:
    static Result<Socket> listen(NetAddress address);
    static Result<Socket> connect(NetAddress to, NetHost from, std::chrono::milliseconds patience);
    static Result<Socket> datagrams(NetAddress address); // may broadcast

    Socket(Socket&& other) noexcept;
    Socket& operator=(Socket&& other) noexcept;
    ~Socket();

    uint16_t port() const;
    NetHost peer() const { return peer_; }

    // Nothing while nobody waits.
    std::optional<Socket> accept();

    // How many bytes went or came, 0 when none can now. Nothing when the connection has ended.
    std::optional<size_t> send(ByteView bytes);
    std::optional<size_t> receive(std::span<uint8_t> buffer);

    // A datagram that cannot leave is lost, like one that does not arrive.
    void sendDatagram(ByteView bytes, NetAddress to);

    struct Datagram {
        NetHost sender;
        Bytes bytes;
    };
    std::optional<Datagram> receiveDatagram();

private:
    friend class SocketWait;
    explicit Socket(int handle, NetHost peer = anyHost) : handle_(handle), peer_(peer) {}
    static Result<Socket> bound(int type, int option, NetAddress address);

    int handle_;
    NetHost peer_;
};

// Sleeps until a socket is ready, or until another thread wakes it.
class SocketWait {
public:
    struct Watch {
        const Socket* socket;
        bool receiving = true, sending = false;
    };

    SocketWait();
    ~SocketWait();
    SocketWait(const SocketWait&) = delete;
    SocketWait& operator=(const SocketWait&) = delete;

    void wait(std::span<const Watch> watches,
              std::optional<std::chrono::steady_clock::time_point> until = {});

    // Ends the present wait, or else the next one.
    void wake();

private:
    int alarm_;
};

} // namespace korvane
