// Copies of the program, joined over TCP: one is the server, the others are its clients. One thread
// serves all connections and sleeps while they are silent. Any thread may call.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "net/session_protocol.h"
#include "platform/sockets.h"

namespace korvane {

struct NetSessionOptions {
    // Where this member listens; all use one port. In relay mode clients listen, too: to try that
    // on one machine, give each a host of its own, from 127.0.0.1 on.
    NetAddress address{anyHost, 1111};
    SessionRules rules{};

    // Both are called on the session's thread, and may call the session. Data that the first does
    // not take is offered again, behind what has come since.
    std::function<bool(const NetDelivery&)> messageHandler{};
    std::function<void()> membersChanged{};
};

class NetSession {
public:
    // As the server, or as a client of that host. Only peers of the local network are let in.
    static Result<std::unique_ptr<NetSession>>
    startNetSession(NetSessionOptions options, const std::optional<std::string>& host = {});

    // Tells the others and gives that at most a second. A server's oldest client takes its place.
    // Afterwards no handler is called, and nothing is sent.
    void leaveNetSession();
    ~NetSession() { leaveNetSession(); }

    uint16_t port() const { return options_.address.port; }
    NetMembers members() const;

    // Others see the first 7 characters. False while a client does not know its id.
    bool sendOwnName(std::string_view name);

    // False when the data does not fit a message, or the member cannot be reached. What a slow
    // member has not taken yet waits in memory.
    bool sendNetMessage(int destination, ByteView data, std::string_view label = {});

    // To the member on a connection, as messages of `maxNetPayload` bytes each.
    void sendNetMessages(ConnectionKey key, ByteView data, std::string_view label);

    void dropConnection(ConnectionKey key);

private:
    NetSession(NetSessionOptions options, SessionProtocol protocol);

    void runNetSessionThread();
    bool openSockets(NetTime now);
    void acceptConnections();
    void exchangeBytes(NetConnection& connection, Socket& socket);
    bool offerDeliveries();

    NetSessionOptions options_;
    SocketWait wait_;

    mutable std::mutex mutex_; // of these two
    SessionProtocol protocol_;
    std::optional<NetTime> leavingUntil_;

    // The thread's own.
    std::optional<Socket> listener_;
    std::map<ConnectionKey, Socket> sockets_;
    std::deque<NetDelivery> undelivered_;
    Bytes buffer_;

    std::thread thread_;
};

} // namespace korvane
