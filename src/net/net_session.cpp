#include "net/net_session.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace korvane {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto firstConnectPatience = 5s, leavePatience = 1s;
constexpr auto laterConnectPatience = 200ms, retryPause = 10ms;
constexpr size_t bytesPerTurn = 64 << 10; // read from one peer before the others have their turn
constexpr size_t mostUndelivered = 4096;

Result<Socket> connectToServer(const std::string& host, NetAddress own,
                               std::chrono::milliseconds patience) {
    const Result<NetHost> found = resolveNetAddress(host);
    if (!found) return found.refusal();
    return Socket::connect({*found, own.port}, own.host, patience);
}

} // namespace

NetSession::NetSession(NetSessionOptions options, SessionProtocol protocol)
    : options_(std::move(options)), protocol_(std::move(protocol)), buffer_(bytesPerTurn) {}

Result<std::unique_ptr<NetSession>>
NetSession::startNetSession(NetSessionOptions options, const std::optional<std::string>& host) {
    const SessionRules rules = options.rules;
    std::unique_ptr<NetSession> session(
        new NetSession(std::move(options), host ? SessionProtocol::client(rules, *host)
                                                : SessionProtocol::server(rules)));
    NetAddress& address = session->options_.address;
    if (host) {
        Result<Socket> socket = connectToServer(*host, address, firstConnectPatience);
        if (!socket) return socket.refusal();
        session->sockets_.emplace(session->protocol_.connections.front().key, *std::move(socket));
    }
    if (session->protocol_.listens()) {
        Result<Socket> socket = Socket::listen(address);
        if (!socket) return socket.refusal();
        address.port = socket->port();
        session->listener_ = *std::move(socket);
    }
    session->thread_ = std::thread(&NetSession::runNetSessionThread, session.get());
    return session;
}

void NetSession::leaveNetSession() {
    if (!thread_.joinable()) return;
    {
        const std::lock_guard lock(mutex_);
        protocol_.leave();
        leavingUntil_ = Clock::now() + leavePatience;
    }
    wait_.wake();
    thread_.join();
    sockets_.clear();
    const std::lock_guard lock(mutex_);
    protocol_.connections.clear();
    protocol_.members = {.serverLost = true};
}

NetMembers NetSession::members() const {
    const std::lock_guard lock(mutex_);
    return protocol_.members;
}

bool NetSession::sendOwnName(std::string_view name) {
    const std::lock_guard lock(mutex_);
    wait_.wake();
    return protocol_.sendOwnName(name);
}

bool NetSession::sendNetMessage(int destination, ByteView data, std::string_view label) {
    const std::lock_guard lock(mutex_);
    wait_.wake();
    return protocol_.sendNetMessage(destination, data, label);
}

void NetSession::sendNetMessages(ConnectionKey key, ByteView data, std::string_view label) {
    const std::lock_guard lock(mutex_);
    const NetConnection* to = protocol_.findConnection(key);
    for (size_t at = 0; to && at < data.size(); at += maxNetPayload)
        protocol_.sendNetMessage(
            to->remoteId, data.subspan(at, std::min(maxNetPayload, data.size() - at)), label);
    wait_.wake();
}

void NetSession::dropConnection(ConnectionKey key) {
    const std::lock_guard lock(mutex_);
    protocol_.removeConnection(key);
    wait_.wake();
}

// After a migration the new server may not listen yet, nor the old one have let go of the port.
// Tells whether all that should be open is.
bool NetSession::openSockets(NetTime now) {
    if (protocol_.listens() && !listener_)
        if (Result<Socket> socket = Socket::listen(options_.address))
            listener_ = *std::move(socket);

    bool isEachOpen = listener_ || !protocol_.listens();
    for (const NetConnection& connection : protocol_.connections) {
        if (!connection.isOutward || sockets_.contains(connection.key)) continue;
        // The server has told this address.
        const Result<NetHost> host = resolveNetAddress(connection.addressText);
        if (host && !isOnLocalNetwork(*host)) {
            protocol_.removeConnection(connection.key);
            return false;
        }
        Result<Socket> socket =
            connectToServer(connection.addressText, options_.address, laterConnectPatience);
        if (socket) {
            sockets_.emplace(connection.key, *std::move(socket));
            continue;
        }
        isEachOpen = false; // the others need not wait for one that has vanished
        if (now < connection.deadline) continue;
        protocol_.removeConnection(connection.key);
        return false;
    }
    return isEachOpen;
}

void NetSession::acceptConnections() {
    for (int count = 0; listener_ && count < maxNetMembers; ++count) {
        std::optional<Socket> socket = listener_->accept();
        if (!socket) return;
        if (!isOnLocalNetwork(socket->peer())) continue;
        if (const NetConnection* connection = protocol_.accept(dottedHost(socket->peer())))
            sockets_.emplace(connection->key, *std::move(socket));
    }
}

void NetSession::exchangeBytes(NetConnection& connection, Socket& socket) {
    const ConnectionKey key = connection.key;
    bool isBroken = false;
    while (!connection.unsent.empty()) {
        const std::optional<size_t> sent = socket.send(connection.nextBytes());
        isBroken = !sent;
        if (isBroken || *sent == 0) break;
        connection.noteSent(*sent);
    }
    if (!isBroken && (connection.isCongested() || undelivered_.size() >= mostUndelivered)) return;

    // The last words of a peer that has gone still count: they may name the new server.
    const std::optional<size_t> received = socket.receive(buffer_);
    if (!received || (isBroken && *received == 0))
        protocol_.removeConnection(key);
    else if ((*received > 0 || !connection.received.empty()) && !leavingUntil_)
        protocol_.receive(key, ByteView(buffer_).first(*received));
}

// Tells whether all were taken.
bool NetSession::offerDeliveries() {
    while (!undelivered_.empty()) {
        NetDelivery delivery = std::move(undelivered_.front());
        undelivered_.pop_front();
        if (options_.messageHandler && !options_.messageHandler(delivery)) {
            undelivered_.push_back(std::move(delivery));
            return false;
        }
    }
    return true;
}

void NetSession::runNetSessionThread() {
    std::unique_lock lock(mutex_);
    for (std::pair told{protocol_.members.peerCount, protocol_.members.isServer};;) {
        const NetTime now = Clock::now();
        protocol_.advanceTo(now);
        if (leavingUntil_) listener_.reset(); // the heir may need the port
        bool isSettled = leavingUntil_ || openSockets(now);
        for (auto& [key, socket] : sockets_)
            if (NetConnection* connection = protocol_.findConnection(key))
                exchangeBytes(*connection, socket);
        acceptConnections();

        std::ranges::move(protocol_.deliveries, std::back_inserter(undelivered_));
        protocol_.deliveries.clear();
        const std::pair present{protocol_.members.peerCount, protocol_.members.isServer};
        lock.unlock();
        isSettled &= offerDeliveries();
        if (std::exchange(told, present) != present && options_.membersChanged)
            options_.membersChanged();
        lock.lock();

        std::optional<NetTime> until = protocol_.advanceTo(Clock::now());
        std::erase_if(sockets_,
                      [&](const auto& one) { return !protocol_.findConnection(one.first); });
        isSettled &= protocol_.deliveries.empty() &&
                     sockets_.size() == protocol_.connections.size() &&
                     listener_.has_value() == (protocol_.listens() && !leavingUntil_);
        if (!isSettled) until = now + retryPause;

        std::vector<SocketWait::Watch> watches;
        if (listener_) watches.push_back({&*listener_});
        for (const auto& [key, socket] : sockets_) {
            const NetConnection& connection = *protocol_.findConnection(key);
            watches.push_back({&socket,
                               !connection.isCongested() && undelivered_.size() < mostUndelivered,
                               !connection.unsent.empty()});
        }
        if (leavingUntil_ && !listener_) {
            if (now >= *leavingUntil_ || std::ranges::none_of(watches, &SocketWait::Watch::sending))
                return;
            until = leavingUntil_;
        }
        lock.unlock();
        wait_.wait(watches, until);
        lock.lock();
    }
}

} // namespace korvane
