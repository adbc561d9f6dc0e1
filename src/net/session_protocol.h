// What a member of a session does with the bytes that reach it, and which bytes it answers. There
// are no sockets here, no threads and no clock: `NetSession` brings those.
#pragma once

#include <array>
#include <chrono>
#include <deque>
#include <list>
#include <map>
#include <string>

#include "net/net_message.h"

namespace korvane {

constexpr int maxNetMembers = 64;
constexpr int noMember = -1;

using NetTime = std::chrono::steady_clock::time_point;

// Names a connection for as long as the session runs; member ids move down when somebody leaves.
using ConnectionKey = uint64_t;

struct NetPeer {
    std::string name = "UNKNOWN";
    bool status = false;  // known to be connected
    bool isNamed = false; // that is what it calls itself
};

struct NetMembers {
    std::array<NetPeer, maxNetMembers> peers{};
    int peerCount = 0; // a server counts itself
    int ownId = 0;
    bool isServer = false;
    bool identified = false;   // a client has got its id
    bool allConnected = false; // all names are known
    bool serverLost = false;
};

struct NetConnection {
    ConnectionKey key = 0;
    std::string addressText{};
    bool isOutward = false;  // this member opens it
    int remoteId = noMember; // until it has logged in
    NetTime deadline{};      // of the login, or of the tries to open it

    NetTime nextNameAnswer{}; // before that, requests for the names get none
    NetTime nextNameTold{};   // before that, the others are not told its new name
    bool hasUntoldName = false;

    Bytes received{};                 // what is not handled yet
    std::deque<BlockStream> unsent{}; // whole messages, less `sentOfFirst` bytes
    size_t sentOfFirst = 0;
    size_t answerBytes = 0; // queued because of what others sent, since all was last sent

    ByteView nextBytes() const;
    void noteSent(size_t count);

    // Who does not read its answers is not listened to.
    bool isCongested() const;
};

// Data of the application, or with `hasLeft` the end of a member's connection.
struct NetDelivery {
    ConnectionKey connection = 0;
    int senderId = noMember;
    std::string label{};
    Bytes data{};
    bool hasLeft = false;
};

struct SessionRules {
    // All members connect to each other; a member may take two for one another that have joined in
    // the moment in which a third left. Else all goes over the server, and what one client writes
    // to another in the moment in which a third leaves can reach the next one.
    bool relayMode = false;
    bool passesOnData = true; // a server hands one client's data to others
};

class SessionProtocol {
public:
    static SessionProtocol server(SessionRules rules);
    static SessionProtocol client(SessionRules rules, const std::string& host);

    NetMembers members;
    std::list<NetConnection> connections; // on a client the first leads to the server
    std::deque<NetDelivery> deliveries;

    bool listens() const { return members.isServer || rules_.relayMode; }

    // Call it before the others, and again at the time that it names.
    std::optional<NetTime> advanceTo(NetTime now);

    // Null when all places are taken.
    NetConnection* accept(const std::string& addressText);

    // A peer that breaks a rule loses its connection.
    void receive(ConnectionKey key, ByteView bytes);
    void removeConnection(ConnectionKey key);
    NetConnection* findConnection(ConnectionKey key);

    bool sendOwnName(std::string_view name);
    bool sendNetMessage(int destination, ByteView data, std::string_view label);
    void leave();

private:
    struct Rule;
    explicit SessionProtocol(SessionRules rules) : rules_(rules) {}

    NetConnection& connectTo(std::string_view host, int remoteId);
    NetConnection* connectionOf(int member);
    bool leadsToServer(const NetConnection& connection) const;
    bool areAllNamesKnown() const;
    bool areAllPresent() const;
    void tellAllConnected();
    void tellIfAllConnected();
    void tellOwnNameAgain();
    void removeMember(int id);
    void dropMember(int id); // and, as the server, tells the others
    void dropOldServer();
    void queueForAll(const NetMessage& message, const NetConnection* except = nullptr);
    void deliver(const NetConnection& from, std::string_view label, ByteView data);
    void keepUpClient();
    bool wantsNames() const;
    void takeIdsOfServer();
    void tellNewName(NetConnection& of);

    // Each tells whether the sender has kept the rules. Some remove its connection themselves.
    bool handle(NetConnection& from, const NetMessage& message);
    bool onLogin(NetConnection& from, const NetMessage& message);
    bool onDataForAll(NetConnection& from, const NetMessage& message);
    bool onMigratedHere(NetConnection& from, const NetMessage& message);
    bool onLogout(NetConnection& from, const NetMessage& message);
    bool onNewServer(NetConnection& from, const NetMessage& message);
    bool onReLogin(NetConnection& from, const NetMessage& message);
    bool onConnectionNumber(NetConnection& from, const NetMessage& message);
    bool onName(NetConnection& from, const NetMessage& message);
    bool onMemberCount(NetConnection& from, const NetMessage& message);
    bool onRequestNames(NetConnection& from, const NetMessage& message);
    bool onDataForOne(NetConnection& from, const NetMessage& message);
    bool onConnections(NetConnection& from, const NetMessage& message);
    bool onData(NetConnection& from, const NetMessage& message);
    bool onAllConnected(NetConnection& from, const NetMessage& message);
    bool onStatus(NetConnection& from, const NetMessage& message);
    bool onDisable(NetConnection& from, const NetMessage& message);
    bool onWait(NetConnection& from, const NetMessage& message);
    bool onDataExceptOne(NetConnection& from, const NetMessage& message);

    SessionRules rules_;
    NetTime now_{};
    ConnectionKey lastKey_ = 0;
    std::optional<std::string> ownName_;
    bool hasMigrated_ = false;
    size_t waitingClients_ = 0;
    int nameRequestRetries_ = 0;
    NetTime nextNameRequest_{};
    NetTime unsureUntil_{}; // in relay mode: whether its ids are still the server's
    // By the server, since it last said that all are there. With `noMember` among them they are
    // only a part, as somebody has left since.
    std::map<int, std::string> toldNames_;
    std::optional<NetTime> returnUntil_; // at a new server; who is missing then has left, too
    std::optional<NetTime> settledAt_;   // after a migration: a client says that it waits, a server
                                         // that all are there
};

} // namespace korvane
