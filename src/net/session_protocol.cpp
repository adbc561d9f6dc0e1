#include "net/session_protocol.h"

#include <algorithm>
#include <vector>

namespace korvane {
namespace {

using enum NetMessageType;
using namespace std::chrono_literals;

constexpr auto loginPatience = 10s, connectPatience = 2s;
constexpr auto nameRequestPause = 25ms, migrationPause = 100ms;
constexpr auto unsurePatience = 2 * connectPatience;
constexpr int nameRequestsPerOwnName = 3;

// Answers that wait for a peer: beyond the first it is not read, beyond the second it is dropped.
constexpr size_t congestedBytes = 64 << 10, hopelessBytes = 4 << 20;

constexpr size_t idSize = 4;

// GETSET_CONNECTIONS
constexpr int listedMembers = 8;
constexpr size_t addressFieldSize = 16;
constexpr size_t memberListSize = idSize + listedMembers * (addressFieldSize + idSize);

Bytes idsAsPayload(std::initializer_list<int> ids) {
    BlockStream stream;
    for (const int id : ids) writeBlockStreamU32(stream, uint32_t(id));
    return std::move(stream.bytes);
}

int idAt(ByteView payload, size_t index) {
    BlockStreamReader reader{payload, index * idSize};
    return int32_t(readBlockStreamU32(reader));
}

bool isMemberId(int id) { return id >= 0 && id < maxNetMembers; }

// Small messages share a piece, so that many leave in one call.
void queueNetMessage(NetConnection& to, const NetMessage& message) {
    constexpr size_t pieceSize = 128 << 10;
    if (to.unsent.empty()) {
        to.unsent.emplace_back();
    } else if (to.unsent.back().bytes.size() + netHeaderSize + maxNetPayload > pieceSize) {
        to.unsent.emplace_back().bytes.reserve(pieceSize);
    }
    writeNetMessage(to.unsent.back(), message);
}

void queueAnswer(NetConnection& to, const NetMessage& message) {
    to.answerBytes += netHeaderSize + message.payload.size();
    queueNetMessage(to, message);
}

Bytes memberList(const std::list<NetConnection>& connections, const NetConnection& newcomer) {
    std::vector<const NetConnection*> listed;
    for (const NetConnection& other : connections)
        if (&other != &newcomer && other.remoteId != noMember && listed.size() < listedMembers)
            listed.push_back(&other);
    std::ranges::sort(listed, {}, &NetConnection::remoteId);

    BlockStream stream;
    writeBlockStreamU32(stream, uint32_t(listed.size() + 1));
    listed.resize(listedMembers);
    for (const NetConnection* other : listed)
        writeTextField(stream, other ? other->addressText : "", addressFieldSize);
    for (const NetConnection* other : listed)
        writeBlockStreamU32(stream, other ? uint32_t(other->remoteId) : 0);
    return std::move(stream.bytes);
}

// Who sends, as the receiver sees it.
enum Sender : unsigned {
    stranger = 1, // has not logged in
    ownClient = 2,
    ownServer = 4,
    fellowClient = 8, // in relay mode
    anyMember = ownClient | ownServer | fellowClient,
};

} // namespace

ByteView NetConnection::nextBytes() const {
    return unsent.empty() ? ByteView() : ByteView(unsent.front().bytes).subspan(sentOfFirst);
}

void NetConnection::noteSent(size_t count) {
    sentOfFirst += count;
    if (sentOfFirst < unsent.front().bytes.size()) return;
    unsent.pop_front();
    sentOfFirst = 0;
    if (unsent.empty()) answerBytes = 0;
}

bool NetConnection::isCongested() const { return answerBytes > congestedBytes; }

SessionProtocol SessionProtocol::server(SessionRules rules) {
    SessionProtocol session(rules);
    session.members = {.peerCount = 1, .isServer = true, .allConnected = true};
    session.members.peers[0].status = true;
    return session;
}

SessionProtocol SessionProtocol::client(SessionRules rules, const std::string& host) {
    SessionProtocol session(rules);
    queueNetMessage(session.connectTo(host, 0), {LOGIN});
    return session;
}

NetConnection& SessionProtocol::connectTo(std::string_view host, int remoteId) {
    return connections.emplace_back(NetConnection{.key = ++lastKey_,
                                                  .addressText = std::string(host),
                                                  .isOutward = true,
                                                  .remoteId = remoteId,
                                                  .deadline = now_ + connectPatience});
}

NetConnection* SessionProtocol::accept(const std::string& addressText) {
    if (connections.size() + 1 >= maxNetMembers) return nullptr;
    return &connections.emplace_back(NetConnection{
        .key = ++lastKey_, .addressText = addressText, .deadline = now_ + loginPatience});
}

NetConnection* SessionProtocol::findConnection(ConnectionKey key) {
    const auto found = std::ranges::find(connections, key, &NetConnection::key);
    return found == connections.end() ? nullptr : &*found;
}

NetConnection* SessionProtocol::connectionOf(int member) {
    const auto found = std::ranges::find(connections, member, &NetConnection::remoteId);
    return found == connections.end() || member == noMember ? nullptr : &*found;
}

bool SessionProtocol::leadsToServer(const NetConnection& connection) const {
    return !members.isServer && !members.serverLost && &connection == &connections.front();
}

bool SessionProtocol::areAllNamesKnown() const {
    return std::ranges::all_of(members.peers.begin(), members.peers.begin() + members.peerCount,
                               &NetPeer::isNamed);
}

bool SessionProtocol::areAllPresent() const {
    return std::ranges::all_of(members.peers.begin(), members.peers.begin() + members.peerCount,
                               &NetPeer::status);
}

void SessionProtocol::tellAllConnected() {
    members.allConnected = areAllNamesKnown();
    queueForAll({ALL_CONNECTED});
}

void SessionProtocol::removeMember(int id) {
    if (id < 0 || id >= members.peerCount) return;
    std::shift_left(members.peers.begin() + id, members.peers.end(), 1);
    members.peers.back() = {};
    --members.peerCount;
    toldNames_ = {{noMember, {}}}; // the ids of those told before may be wrong now
    if (members.ownId > id) --members.ownId;
    for (NetConnection& connection : connections)
        if (connection.remoteId > id) --connection.remoteId;
}

// The server closes the gap in its ids, and by its word so do its clients.
void SessionProtocol::removeConnection(ConnectionKey key) {
    const NetConnection* connection = findConnection(key);
    if (!connection) return;
    const int id = connection->remoteId;
    if (leadsToServer(*connection)) members.serverLost = true;
    connections.remove_if([key](const NetConnection& one) { return one.key == key; });
    if (id == noMember) return;
    deliveries.push_back({.connection = key, .senderId = id, .hasLeft = true});
    dropMember(id);
    unsureUntil_ = now_ + unsurePatience;
}

void SessionProtocol::dropMember(int id) {
    removeMember(id);
    if (!members.isServer) return;
    if (!rules_.relayMode) queueForAll({DISABLE, idsAsPayload({id})});
    if (!members.allConnected) tellIfAllConnected(); // the others may have waited only for that one
}

// Also behind each name: who is told them one by one does not ask for them.
void SessionProtocol::tellIfAllConnected() {
    if (areAllNamesKnown() && areAllPresent()) tellAllConnected();
}

void SessionProtocol::queueForAll(const NetMessage& message, const NetConnection* except) {
    for (NetConnection& to : connections)
        if (&to != except && to.remoteId != noMember) queueAnswer(to, message);
}

void SessionProtocol::deliver(const NetConnection& from, std::string_view label, ByteView data) {
    if (!data.empty())
        deliveries.push_back(
            {from.key, from.remoteId, std::string(label), Bytes(data.begin(), data.end())});
}

bool SessionProtocol::sendOwnName(std::string_view name) {
    if (!members.isServer && (!members.identified || members.serverLost)) return false;
    ownName_ = name;
    NetPeer& own = members.peers[members.ownId];
    own.name = name;
    own.isNamed = true;
    const Bytes id = idsAsPayload({members.ownId});
    if (members.isServer) {
        queueForAll({GETSET_NAME, id, name});
        tellIfAllConnected();
    } else {
        queueNetMessage(connections.front(), {GETSET_NAME, id, name});
    }
    return true;
}

void SessionProtocol::tellOwnNameAgain() {
    if (ownName_) sendOwnName(std::string(*ownName_));
}

bool SessionProtocol::sendNetMessage(int destination, ByteView data, std::string_view label) {
    if (data.size() > maxNetPayload) return false;
    if (rules_.relayMode || members.isServer) {
        NetConnection* to = connectionOf(destination);
        if (to) queueNetMessage(*to, {rules_.relayMode ? DATAS : MSG, data, label});
        return to;
    }
    if (members.serverLost) return false;
    if (destination == 0) {
        queueNetMessage(connections.front(), {MSG, data, label});
        return true;
    }
    Bytes addressed = idsAsPayload({destination});
    addressed.insert(addressed.end(), data.begin(), data.end());
    if (addressed.size() > maxNetPayload) return false;
    queueNetMessage(connections.front(), {MSGTO, addressed, label});
    return true;
}

// The oldest client takes the place of a server that leaves.
void SessionProtocol::leave() {
    if (!members.isServer) return queueForAll({LOGOUT});
    NetConnection* heir = nullptr;
    for (int id = 0; id < maxNetMembers && !heir; ++id) heir = connectionOf(id);
    if (!heir) return;
    BlockStream address;
    writeBlockStreamString(address, heir->addressText);
    queueNetMessage(*heir, {SERVER_MIGRATED_HERE, address.bytes});
    queueForAll({NEWSERVER, address.bytes}, heir);
}

bool SessionProtocol::wantsNames() const {
    return !areAllNamesKnown() || (rules_.relayMode && now_ < unsureUntil_);
}

// In relay mode each member sees for itself who leaves, before or after the server does. What the
// server says in between has other ids than its own, and of a newcomer that vanishes on its way it
// never hears. So after each change it asks for the names, until these are as many as its
// connections: then both mean the same members, in the same order.
void SessionProtocol::takeIdsOfServer() {
    std::vector<NetConnection*> others;
    for (NetConnection& connection : connections)
        if (connection.remoteId != noMember) others.push_back(&connection);
    if (toldNames_.size() != others.size() || toldNames_.begin()->first != 0 ||
        toldNames_.rbegin()->first > int(others.size()))
        return;
    std::ranges::stable_sort(others.begin() + 1, others.end(), {}, &NetConnection::remoteId);

    members.peers.fill({});
    members.ownId = 0; // the one that it is not told
    for (auto other = others.begin(); const auto& [id, name] : toldNames_) {
        (*other++)->remoteId = id;
        members.peers[id] = {name, true, true};
        if (id == members.ownId) ++members.ownId;
    }
    members.peers[members.ownId] = {ownName_.value_or("UNKNOWN"), true, ownName_.has_value()};
    members.peerCount = int(others.size()) + 1;
    unsureUntil_ = {};
}

void SessionProtocol::keepUpClient() {
    NetConnection& server = connections.front();
    if (wantsNames() && now_ >= nextNameRequest_) {
        nextNameRequest_ = now_ + nameRequestPause;
        if (server.unsent.empty()) {
            queueNetMessage(server, {REQUEST_NAMES});
            if (++nameRequestRetries_ % nameRequestsPerOwnName == 0) tellOwnNameAgain();
        }
    }
    if (members.allConnected && std::ranges::none_of(members.peers, &NetPeer::status)) {
        members.peers[members.ownId].status = true;
        queueNetMessage(server, {GETSET_STATUS, idsAsPayload({members.ownId})});
    }
}

std::optional<NetTime> SessionProtocol::advanceTo(NetTime now) {
    now_ = now;
    std::optional<NetTime> next;
    const auto comeBackAt = [&next](NetTime time) { next = std::min(time, next.value_or(time)); };

    std::vector<ConnectionKey> lost;
    for (const NetConnection& connection : connections) {
        const bool isStranger = connection.remoteId == noMember;
        if ((isStranger && now >= connection.deadline) || connection.answerBytes > hopelessBytes)
            lost.push_back(connection.key);
        else if (isStranger)
            comeBackAt(connection.deadline);
    }
    for (const ConnectionKey key : lost) removeConnection(key);
    for (NetConnection& connection : connections) {
        tellNewName(connection);
        if (connection.hasUntoldName) comeBackAt(connection.nextNameTold);
    }
    if (members.serverLost) return next;

    if (returnUntil_ && now >= *returnUntil_) {
        returnUntil_.reset();
        for (int id = members.peerCount - 1; id >= 0; --id)
            if (id != members.ownId && !connectionOf(id)) dropMember(id);
        tellIfAllConnected(); // perhaps nobody was to return
    }
    if (returnUntil_) comeBackAt(*returnUntil_);

    if (settledAt_ && now >= *settledAt_) {
        settledAt_.reset();
        if (members.isServer)
            tellAllConnected();
        else
            queueNetMessage(connections.front(), {WAIT_MESSAGE});
    }
    if (settledAt_) comeBackAt(*settledAt_);
    if (!members.isServer) {
        keepUpClient();
        if (wantsNames()) comeBackAt(nextNameRequest_);
    }
    return next;
}

void SessionProtocol::receive(ConnectionKey key, ByteView bytes) {
    NetConnection* from = findConnection(key);
    if (!from) return;
    Bytes stream = std::move(from->received);
    stream.insert(stream.end(), bytes.begin(), bytes.end());
    BlockStreamReader reader{stream};
    while (!from->isCongested()) { // else the rest waits
        const auto message = readNetMessage(reader);
        if (!message) break;
        if (!handle(*from, *message)) return removeConnection(key);
        if (!findConnection(key)) return;
    }
    if (reader.failed) return removeConnection(key);
    from->received.assign(stream.end() - ptrdiff_t(reader.left()), stream.end());
}

struct SessionProtocol::Rule {
    NetMessageType type;
    unsigned senders;
    size_t shortestPayload;
    bool (SessionProtocol::*handler)(NetConnection&, const NetMessage&);
    bool SessionRules::*onlyWith = nullptr;
};

bool SessionProtocol::handle(NetConnection& from, const NetMessage& message) {
    using P = SessionProtocol;
    constexpr auto relayMode = &SessionRules::relayMode, passesOnData = &SessionRules::passesOnData;
    static constexpr Rule rules[] = {
        {LOGIN, stranger, 0, &P::onLogin},
        {MSG_DATAS_CSC, anyMember, 0, &P::onDataForAll, passesOnData},
        {SERVER_MIGRATED_HERE, ownServer, 0, &P::onMigratedHere},
        {LOGOUT, anyMember, 0, &P::onLogout},
        {NEWSERVER, ownServer, 1, &P::onNewServer},
        {RE_LOGIN, stranger, 2 * idSize, &P::onReLogin},
        {GETSET_CONNECTION_NUMBER, ownServer | fellowClient, 2 * idSize, &P::onConnectionNumber},
        {GETSET_NAME, anyMember, idSize, &P::onName},
        {GETSET_NUMBER_OF_CONNECTED, ownServer, idSize, &P::onMemberCount},
        {REQUEST_NAMES, ownClient, 0, &P::onRequestNames},
        {MSGTO, ownClient, idSize, &P::onDataForOne, passesOnData},
        {GETSET_CONNECTIONS, ownServer, memberListSize, &P::onConnections, relayMode},
        {DATAS, anyMember, 0, &P::onData, relayMode},
        {ALL_CONNECTED, ownServer, 0, &P::onAllConnected},
        {GETSET_STATUS, anyMember, idSize, &P::onStatus},
        {DISABLE, anyMember, idSize, &P::onDisable},
        {WAIT_MESSAGE, ownClient, 0, &P::onWait},
        {MSG_EXCEPT, anyMember, idSize, &P::onDataExceptOne, passesOnData},
        {MSG, anyMember, 0, &P::onData},
    };
    const Rule* rule = std::ranges::find(rules, message.type, &Rule::type);
    if (rule == std::end(rules)) return true; // unknown types are passed over

    const Sender sender = from.remoteId == noMember ? stranger
                          : members.isServer        ? ownClient
                          : leadsToServer(from)     ? ownServer
                                                    : fellowClient;
    if (!(rule->senders & sender) || message.payload.size() < rule->shortestPayload) return false;
    // Data for others is dropped where none is passed on; its sender has done nothing wrong.
    if (rule->onlyWith && !(rules_.*rule->onlyWith)) return rule->onlyWith == passesOnData;
    return (this->*rule->handler)(from, message);
}

bool SessionProtocol::onLogin(NetConnection& from, const NetMessage&) {
    if (!members.isServer || members.peerCount == maxNetMembers) return false;
    from.remoteId = members.peerCount++;
    members.peers[from.remoteId] = {.status = true};
    members.allConnected = false;
    queueAnswer(from, {GETSET_CONNECTION_NUMBER, idsAsPayload({from.remoteId, members.ownId})});
    queueForAll({GETSET_NUMBER_OF_CONNECTED, idsAsPayload({members.peerCount})});
    if (rules_.relayMode) queueAnswer(from, {GETSET_CONNECTIONS, memberList(connections, from)});
    return true;
}

bool SessionProtocol::onDataForAll(NetConnection& from, const NetMessage& message) {
    if (members.isServer) queueForAll({MSG, message.payload, message.label}, &from);
    return onData(from, message);
}

void SessionProtocol::dropOldServer() {
    const int id = connections.front().remoteId;
    connections.pop_front();
    removeMember(id);
    for (NetPeer& peer : members.peers) peer.status = false;
    hasMigrated_ = true;
    toldNames_.clear();
    unsureUntil_ = now_ + unsurePatience;
}

bool SessionProtocol::onMigratedHere(NetConnection&, const NetMessage&) {
    if (!members.identified || members.ownId >= members.peerCount) return false;
    dropOldServer();
    members.isServer = true;
    members.peers[members.ownId].status = true;
    if (!rules_.relayMode) {
        members.allConnected = false;
        returnUntil_ = now_ + 2 * connectPatience;
    }
    settledAt_.reset();
    return true;
}

bool SessionProtocol::onLogout(NetConnection& from, const NetMessage&) {
    removeConnection(from.key);
    return true;
}

// In relay mode the new server is the oldest member, to which the first connection now leads.
bool SessionProtocol::onNewServer(NetConnection&, const NetMessage& message) {
    const auto host = textOfField(message.payload);
    if (!host) return false;
    dropOldServer();
    if (!rules_.relayMode)
        queueNetMessage(connectTo(*host, 0), {RE_LOGIN, idsAsPayload({noMember, members.ownId})});
    members.serverLost = connections.empty() || connections.front().remoteId == noMember;
    members.allConnected = false;
    settledAt_ = nextNameRequest_ = now_ + migrationPause; // the new one may not know yet
    tellOwnNameAgain();                                    // the old one may have left with it
    return true;
}

bool SessionProtocol::onReLogin(NetConnection& from, const NetMessage& message) {
    const int toldOwnId = idAt(message.payload, 0), id = idAt(message.payload, 1);
    if (!isMemberId(id)) return false;
    if (members.isServer) {
        if (!hasMigrated_ || id >= members.peerCount || id == members.ownId || connectionOf(id))
            return false;
        from.remoteId = id;
    } else {
        // A fellow client can be quicker than the server's word that it has come. And it may still
        // count older members that this one has seen leave, or the reverse.
        if (!rules_.relayMode) return false;
        const bool isComparable = members.identified && isMemberId(toldOwnId);
        const int movedBy = isComparable ? members.ownId - toldOwnId : 0;
        from.remoteId = std::clamp(id + movedBy, 1, maxNetMembers - 1);
    }
    members.peers[from.remoteId].status = true;
    unsureUntil_ = now_ + unsurePatience;
    queueAnswer(from, {GETSET_CONNECTION_NUMBER, idsAsPayload({id, members.ownId})});
    return true;
}

bool SessionProtocol::onConnectionNumber(NetConnection& from, const NetMessage& message) {
    if (!leadsToServer(from)) return true; // a fellow client only repeats what the server has said
    const int ownId = idAt(message.payload, 0), serverId = idAt(message.payload, 1);
    if (!isMemberId(ownId) || !isMemberId(serverId)) return false;
    members.ownId = ownId;
    from.remoteId = serverId;
    members.identified = true;
    return true;
}

// Only the server speaks for others.
bool SessionProtocol::onName(NetConnection& from, const NetMessage& message) {
    const int id = leadsToServer(from) ? idAt(message.payload, 0) : from.remoteId;
    if (!isMemberId(id)) return false;
    if (leadsToServer(from)) toldNames_[id] = message.label;
    if (id == members.ownId) return true; // others have moved down, and soon this member does
    NetPeer& peer = members.peers[id];
    const bool isNew = !peer.isNamed || peer.name != message.label;
    peer = {std::string(message.label), true, true};
    from.hasUntoldName |= members.isServer && isNew;
    tellNewName(from);
    return true;
}

// To all others. Who changes its name without end would keep them busy.
void SessionProtocol::tellNewName(NetConnection& of) {
    if (!of.hasUntoldName || now_ < of.nextNameTold) return;
    of.hasUntoldName = false;
    of.nextNameTold = now_ + nameRequestPause / 2;
    queueForAll({GETSET_NAME, idsAsPayload({of.remoteId}), members.peers[of.remoteId].name}, &of);
    tellIfAllConnected();
}

bool SessionProtocol::onMemberCount(NetConnection&, const NetMessage& message) {
    const int count = idAt(message.payload, 0);
    if (count < 1 || count > maxNetMembers) return false;
    members.peerCount = count;
    members.allConnected = false;
    toldNames_.clear();
    unsureUntil_ = now_ + unsurePatience;
    return true;
}

bool SessionProtocol::onRequestNames(NetConnection& from, const NetMessage&) {
    // It asks again. Who asks more often than a client of ours would keep the server busy.
    if (!areAllNamesKnown() || now_ < from.nextNameAnswer) return true;
    from.nextNameAnswer = now_ + nameRequestPause / 2;
    const auto tellName = [&](int id) {
        queueAnswer(from, {GETSET_NAME, idsAsPayload({id}), members.peers[id].name});
    };
    for (const NetConnection& other : connections)
        if (&other != &from && other.remoteId != noMember) tellName(other.remoteId);
    tellName(members.ownId);
    tellAllConnected();
    return true;
}

bool SessionProtocol::onDataForOne(NetConnection&, const NetMessage& message) {
    if (NetConnection* to = connectionOf(idAt(message.payload, 0)))
        queueAnswer(*to, {MSG, message.payload.subspan(idSize), message.label});
    return true;
}

bool SessionProtocol::onConnections(NetConnection&, const NetMessage& message) {
    const int count = idAt(message.payload, 0);
    if (count < 1 || count > listedMembers + 1) return false;
    const ByteView addresses = message.payload.subspan(idSize);
    const ByteView ids = addresses.subspan(listedMembers * addressFieldSize);
    for (size_t k = 0; k + 1 < size_t(count); ++k) {
        const auto host = textOfField(addresses.subspan(k * addressFieldSize, addressFieldSize));
        const int id = idAt(ids, k);
        if (!host || !isMemberId(id) || connections.size() + 1 >= maxNetMembers) return false;
        queueNetMessage(connectTo(*host, id), {RE_LOGIN, idsAsPayload({id, members.ownId})});
    }
    members.peers[members.ownId].status = true;
    return true;
}

bool SessionProtocol::onData(NetConnection& from, const NetMessage& message) {
    deliver(from, message.label, message.payload);
    return true;
}

bool SessionProtocol::onAllConnected(NetConnection&, const NetMessage&) {
    if (toldNames_.contains(noMember)) unsureUntil_ = now_ + unsurePatience;
    if (rules_.relayMode) takeIdsOfServer();
    toldNames_.clear();
    members.allConnected = areAllNamesKnown(); // else it is told again with the missing ones
    settledAt_.reset();
    return true;
}

bool SessionProtocol::onStatus(NetConnection& from, const NetMessage& message) {
    const int id = leadsToServer(from) ? idAt(message.payload, 0) : from.remoteId;
    if (!isMemberId(id)) return false;
    members.peers[id].status = true;
    if (members.isServer) {
        queueForAll({GETSET_STATUS, idsAsPayload({id})}, &from);
        queueAnswer(from, {GETSET_STATUS, idsAsPayload({members.ownId})});
    }
    return true;
}

bool SessionProtocol::onDisable(NetConnection& from, const NetMessage& message) {
    const int id = idAt(message.payload, 0);
    if (leadsToServer(from))
        removeMember(id);
    else if (id != noMember)
        return false; // who disables itself leaves
    else if (members.isServer && !rules_.relayMode)
        queueForAll({DISABLE, message.payload});
    return true;
}

bool SessionProtocol::onWait(NetConnection&, const NetMessage&) {
    if (!hasMigrated_ && !rules_.relayMode) return false;
    if (++waitingClients_ >= connections.size()) {
        waitingClients_ = 0;
        settledAt_ = now_ + migrationPause;
    }
    return true;
}

bool SessionProtocol::onDataExceptOne(NetConnection& from, const NetMessage& message) {
    const int excluded = idAt(message.payload, 0);
    const ByteView data = message.payload.subspan(idSize);
    if (members.isServer) queueForAll({MSG, data, message.label}, connectionOf(excluded));
    if (excluded != 0) deliver(from, message.label, data);
    return true;
}

} // namespace korvane
