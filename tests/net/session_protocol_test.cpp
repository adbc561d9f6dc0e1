#include "net/session_protocol.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

#include <gtest/gtest.h>

namespace korvane {
namespace {

using enum NetMessageType;
using namespace std::chrono_literals;

Bytes wire(NetMessageType type, const Bytes& payload = {}, std::string_view label = {}) {
    BlockStream stream;
    writeNetMessage(stream, {type, payload, label});
    return stream.bytes;
}

Bytes takeUnsent(NetConnection& connection) {
    Bytes all;
    while (!connection.unsent.empty()) {
        const ByteView next = connection.nextBytes();
        all.insert(all.end(), next.begin(), next.end());
        connection.noteSent(next.size());
    }
    return all;
}

ConnectionKey logIn(SessionProtocol& server) {
    const ConnectionKey key = server.accept("10.0.0.9")->key;
    server.receive(key, wire(LOGIN));
    return key;
}

// Members by their address, with wires that carry one byte at a time.
struct Wires {
    struct End {
        std::string member;
        ConnectionKey key;
        auto operator<=>(const End&) const = default;
    };
    std::map<std::string, SessionProtocol> members;
    std::map<End, End> otherEnd;
    NetTime now;

    SessionProtocol& operator[](const std::string& address) { return members.at(address); }

    void join(const std::string& address, SessionRules rules) {
        members.emplace(address, members.empty() ? SessionProtocol::server(rules)
                                                 : SessionProtocol::client(rules, "a"));
        settle();
        EXPECT_TRUE((*this)[address].sendOwnName("VEK" + address));
        settle();
    }

    void settle() {
        for (int i = 0; i < 20; ++i) turn();
    }

    void turn() {
        now += 30ms;
        for (auto& [address, member] : members) {
            member.advanceTo(now);
            std::vector<ConnectionKey> refused;
            for (NetConnection& connection : member.connections) {
                if (connection.isOutward && !members.contains(connection.addressText))
                    refused.push_back(connection.key);
                else
                    carry({address, connection.key}, connection);
            }
            for (const ConnectionKey key : refused) member.removeConnection(key);
        }
    }

    // The others notice it one after the other.
    void vanish(const std::string& address, bool serverFirst) {
        members.erase(address);
        std::vector<End> ends;
        for (const auto& [from, to] : otherEnd)
            if (from.member == address) ends.push_back(to);
        std::ranges::sort(ends);
        if (!serverFirst) std::ranges::reverse(ends);
        for (const End& end : ends) {
            (*this)[end.member].removeConnection(end.key);
            turn();
        }
    }

    void carry(const End& from, NetConnection& connection) {
        if (!otherEnd.contains(from)) {
            const End to{connection.addressText,
                         (*this)[connection.addressText].accept(from.member)->key};
            otherEnd[from] = to;
            otherEnd[to] = from;
        }
        const End to = otherEnd[from];
        for (const uint8_t byte : takeUnsent(connection))
            if (members.contains(to.member)) (*this)[to.member].receive(to.key, {&byte, 1});
    }

    std::vector<std::string> namesAt(const std::string& address) {
        std::vector<std::string> names;
        const NetMembers& known = (*this)[address].members;
        for (int id = 0; id < known.peerCount; ++id) names.push_back(known.peers[id].name);
        return names;
    }
};

TEST(SessionProtocol, ANewcomerGetsItsIdAndNamesTravelAsPeersExpectThem) {
    auto server = SessionProtocol::server({});
    const ConnectionKey keys[]{logIn(server), logIn(server), logIn(server)};
    EXPECT_EQ(takeUnsent(*server.findConnection(keys[2])),
              (Bytes{8, 0, 7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 3, 0, 0, 0, 0, 0,
                     0, 0, 4, 0, 9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 4, 0, 0, 0}));
    takeUnsent(*server.findConnection(keys[0]));
    server.receive(keys[2], wire(GETSET_NAME, {99, 99, 0, 0}, "VEK")); // it claims another id
    EXPECT_EQ(takeUnsent(*server.findConnection(keys[0])),
              (Bytes{4, 0, 8, 0, 'V', 'E', 'K', 0, 0, 0, 0, 0, 3, 0, 0, 0}));
}

TEST(SessionProtocol, MembersReachEachOtherBeforeAndAfterTheServerLeaves) {
    for (const bool relayMode : {false, true}) {
        SCOPED_TRACE(relayMode);
        Wires wires;
        for (const char* address : {"a", "b", "c", "d"}) wires.join(address, {relayMode});
        EXPECT_EQ(wires.namesAt("d"), (std::vector<std::string>{"VEKa", "VEKb", "VEKc", "VEKd"}));
        EXPECT_TRUE(wires["d"].members.allConnected);
        EXPECT_TRUE(wires["d"].sendNetMessage(1, Bytes{7}, "hello"));
        EXPECT_FALSE(wires["d"].sendNetMessage(1, Bytes(481), ""));

        wires.settle();
        ASSERT_EQ(wires["b"].deliveries.size(), 1u);
        EXPECT_EQ(wires["b"].deliveries[0].data, Bytes{7});
        EXPECT_EQ(wires["b"].deliveries[0].label, "hello");

        wires["a"].leave();
        wires.settle();
        wires.members.erase("a");
        EXPECT_TRUE(wires["b"].members.isServer);
        EXPECT_EQ(wires["d"].members.ownId, 2);
        EXPECT_TRUE(wires["d"].members.allConnected && wires["d"].members.peers[2].status);
        EXPECT_EQ(wires.namesAt("d"), (std::vector<std::string>{"VEKb", "VEKc", "VEKd"}));
        EXPECT_TRUE(wires["c"].sendNetMessage(2, Bytes{8}, ""));
        wires.settle();
        ASSERT_EQ(wires["d"].deliveries.size(), 1u);
        EXPECT_EQ(wires["d"].deliveries[0].data, Bytes{8});
    }
}

TEST(SessionProtocol, PlayersThatComeAndGoStillReachEachOther) {
    for (const bool relayMode : {false, true}) {
        SCOPED_TRACE(relayMode);
        Wires wires;
        for (const char* address : {"a", "b", "c", "d"}) wires.join(address, {relayMode});
        const auto leave = [&wires](const std::string& address) {
            wires[address].leave();
            wires.settle();
            wires.members.erase(address);
            wires.settle();
        };
        const auto expectAll = [&wires](const std::vector<std::string>& addresses) {
            std::vector<std::string> names;
            for (const std::string& address : addresses) names.push_back("VEK" + address);
            for (size_t id = 0; id < addresses.size(); ++id) {
                SCOPED_TRACE(names[id]);
                SessionProtocol& member = wires[addresses[id]];
                EXPECT_EQ(wires.namesAt(addresses[id]), names);
                EXPECT_EQ(member.members.ownId, int(id));
                EXPECT_TRUE(member.members.allConnected);
                for (size_t to = 0; to < addresses.size(); ++to) {
                    if (to == id) continue;
                    EXPECT_TRUE(member.sendNetMessage(int(to), Bytes{uint8_t(to)}, ""));
                    wires.settle();
                    auto& got = wires[addresses[to]].deliveries;
                    ASSERT_FALSE(got.empty());
                    EXPECT_EQ(got.back().data, Bytes{uint8_t(to)});
                    got.clear();
                }
            }
        };
        leave("b");
        expectAll({"a", "c", "d"});
        wires.join("e", {relayMode});
        expectAll({"a", "c", "d", "e"});
        leave("a");
        expectAll({"c", "d", "e"});
        leave("e");
        expectAll({"c", "d"});
    }
}

TEST(SessionProtocol, WhoLeavesTogetherWithTheServerIsForgotten) {
    Wires wires;
    for (const char* address : {"a", "b", "c", "d"}) wires.join(address, {});
    wires["a"].leave();
    wires.members.erase("c");
    wires.settle();
    wires.members.erase("a");
    for (int i = 0; i < 10; ++i) wires.settle();
    for (const char* address : {"b", "d"}) {
        EXPECT_EQ(wires.namesAt(address), (std::vector<std::string>{"VEKb", "VEKd"}));
        EXPECT_TRUE(wires[address].members.allConnected) << address;
    }
}

TEST(SessionProtocol, ANameThatIsOnItsWayWhenTheServerLeavesIsToldAgain) {
    for (const bool relayMode : {false, true}) {
        Wires wires;
        for (const char* address : {"a", "b", "c"}) wires.join(address, {relayMode});
        wires.members.emplace("d", SessionProtocol::client({relayMode}, "a"));
        wires.settle();
        EXPECT_TRUE(wires["d"].sendOwnName("VEKd"));
        wires["a"].leave();
        wires.settle();
        wires.members.erase("a");
        for (int i = 0; i < 10; ++i) wires.settle();
        for (const char* address : {"b", "c", "d"}) {
            EXPECT_EQ(wires.namesAt(address), (std::vector<std::string>{"VEKb", "VEKc", "VEKd"}));
            EXPECT_TRUE(wires[address].members.allConnected) << address << relayMode;
        }
    }
}

// "f" joins, and after some turns somebody vanishes, perhaps it.
void vanishDuringALogin(Wires& wires, const std::string& vanished, int turns, bool serverFirst) {
    for (const char* address : {"a", "b", "c", "d", "e"}) wires.join(address, {.relayMode = true});
    wires.members.emplace("f", SessionProtocol::client({.relayMode = true}, "a"));
    for (int i = 0; i < turns; ++i) wires.turn();
    wires.vanish(vanished, serverFirst);
    wires.settle();
    if (vanished != "f") {
        EXPECT_TRUE(wires["f"].sendOwnName("VEKf"));
    }
    wires.settle();
}

TEST(SessionProtocol, WhoVanishesWhileAnotherJoinsIsForgottenByAll) {
    for (const char* vanished : {"b", "c", "e", "f"})
        for (int variant = 0; variant < 10; ++variant) {
            SCOPED_TRACE(testing::Message() << vanished << variant);
            Wires wires;
            vanishDuringALogin(wires, vanished, 1 + variant / 2, variant % 2);
            std::vector<std::string> names;
            for (const auto& [address, member] : wires.members) names.push_back("VEK" + address);
            for (const auto& [address, member] : wires.members) {
                EXPECT_EQ(wires.namesAt(address), names) << address;
                EXPECT_EQ(names.at(size_t(member.members.ownId)), "VEK" + address);
                EXPECT_TRUE(member.members.allConnected) << address;
                for (const NetConnection& to : member.connections) {
                    const std::string& other = wires.otherEnd.at({address, to.key}).member;
                    EXPECT_EQ(names.at(size_t(to.remoteId)), "VEK" + other) << address;
                }
            }
        }
}

TEST(SessionProtocol, AllAreConnectedWhenEachHasANameWhateverItIs) {
    Wires wires;
    wires.join("a", {});
    wires.join("b", {});
    EXPECT_TRUE(wires["b"].sendOwnName("UNKNOWN"));
    wires.join("c", {});
    EXPECT_TRUE(wires["a"].members.allConnected && wires["c"].members.allConnected);

    const ConnectionKey nameless = logIn(wires["a"]);
    EXPECT_FALSE(wires["a"].members.allConnected);
    wires["a"].removeConnection(nameless);
    wires.settle();
    EXPECT_TRUE(wires["a"].members.allConnected && wires["c"].members.allConnected);
}

TEST(SessionProtocol, AllAreConnectedInWhateverOrderTheyAreNamed) {
    std::string order = "abc";
    do {
        SCOPED_TRACE(order);
        Wires wires;
        wires.members.emplace("a", SessionProtocol::server({}));
        for (const char* address : {"b", "c"}) {
            wires.members.emplace(address, SessionProtocol::client({}, "a"));
            wires.settle();
        }
        for (const char address : order) {
            EXPECT_TRUE(wires[{address}].sendOwnName("VEK"));
            wires.settle();
        }
        for (const auto& [address, member] : wires.members)
            EXPECT_TRUE(member.members.allConnected) << address;
    } while (std::ranges::next_permutation(order).found);
}

// Nor is a part of them taken for all.
TEST(SessionProtocol, NamesThatWereToldBeforeAnotherLeftAreNotTakenForThoseOfNow) {
    for (const auto& [before, leaves, after] :
         {std::tuple{"d", "c", "abe"}, {"bc", "b", "ade"}, {"cb", "b", "dea"}}) {
        Wires wires;
        for (const char* address : {"a", "b", "c", "d", "e"}) {
            const SessionRules rules{.relayMode = true};
            wires.members.emplace(address, wires.members.empty()
                                               ? SessionProtocol::server(rules)
                                               : SessionProtocol::client(rules, "a"));
            wires.settle();
        }
        const auto name = [&wires](const std::string& addresses) {
            for (const char one : addresses) {
                const std::string address(1, one);
                EXPECT_TRUE(wires[address].sendOwnName(address));
                wires.turn();
            }
        };
        name(before);
        wires.vanish(leaves, false);
        name(after);
        wires.settle();
        std::vector<std::string> left;
        for (const auto& [address, member] : wires.members) left.push_back(address);
        for (const std::string& address : left)
            EXPECT_EQ(wires.namesAt(address), left) << before << ", without " << leaves;
    }
}

TEST(SessionProtocol, WhoIsLeftAloneByTheServerWaitsForNobody) {
    Wires wires;
    for (const char* address : {"a", "b"}) wires.join(address, {});
    wires["a"].leave();
    wires.settle();
    wires.members.erase("a");
    for (int i = 0; i < 10; ++i) wires.settle();
    EXPECT_TRUE(wires["b"].members.isServer && wires["b"].members.allConnected);
}

TEST(SessionProtocol, WhoBreaksARuleLosesItsConnectionAndNothingElseHappens) {
    const struct {
        const char* what;
        Bytes bytes;
        bool isLoggedIn = true;
    } cases[] = {
        {"a length beyond 480", {225, 1}},
        {"data before the login", wire(MSG, {1}), false},
        {"a logout without a login", wire(LOGOUT), false},
        {"a second login", wire(LOGIN)},
        {"a return without a migration", wire(RE_LOGIN, {255, 255, 255, 255, 1, 0, 0, 0}), false},
        {"a new server", wire(NEWSERVER, {'x', 0})},
        {"the server's role", wire(SERVER_MIGRATED_HERE, {'x', 0})},
        {"an id", wire(GETSET_CONNECTION_NUMBER, Bytes(8, 9))},
        {"a member count", wire(GETSET_NUMBER_OF_CONNECTED, {200, 0, 0, 0})},
        {"a list to connect to", wire(GETSET_CONNECTIONS, Bytes(164))},
        {"a name without an id", wire(GETSET_NAME, {1})},
    };
    for (const auto& [what, bytes, isLoggedIn] : cases) {
        auto server = SessionProtocol::server({.passesOnData = false});
        const ConnectionKey key = server.accept("10.0.0.8")->key, other = logIn(server);
        if (isLoggedIn) server.receive(key, wire(LOGIN));
        takeUnsent(*server.findConnection(other));
        server.receive(key, bytes);

        ASSERT_EQ(server.connections.size(), 1u) << what;
        EXPECT_EQ(server.connections.front().remoteId, 1) << what;
        EXPECT_EQ(server.members.peerCount, 2) << what;
        EXPECT_EQ(takeUnsent(server.connections.front()),
                  isLoggedIn ? wire(DISABLE, {2, 0, 0, 0}) : Bytes())
            << what;
    }
}

TEST(SessionProtocol, AServerThatPassesNothingOnKeepsWhoSendsToOthers) {
    auto server = SessionProtocol::server({.passesOnData = false});
    const ConnectionKey other = logIn(server), talker = logIn(server);
    takeUnsent(*server.findConnection(other));
    for (const Bytes& bytes : {wire(MSGTO, {1, 0, 0, 0, 5}), wire(MSG_DATAS_CSC, {5}),
                               wire(MSG_EXCEPT, {2, 0, 0, 0, 5}), wire(MSG, {6})})
        server.receive(talker, bytes);
    EXPECT_EQ(server.connections.size(), 2u);
    EXPECT_EQ(takeUnsent(*server.findConnection(other)), Bytes());
    ASSERT_EQ(server.deliveries.size(), 1u);
    EXPECT_EQ(server.deliveries[0].data, Bytes{6});
}

TEST(SessionProtocol, WhoAsksForTheNamesWithoutEndIsAnsweredNowAndThen) {
    auto server = SessionProtocol::server({});
    server.sendOwnName("server");
    const ConnectionKey key = logIn(server);
    server.receive(key, wire(GETSET_NAME, {1, 0, 0, 0}, "client"));
    takeUnsent(*server.findConnection(key));
    Bytes requests;
    for (int i = 0; i < 1000; ++i) {
        const Bytes request = wire(REQUEST_NAMES);
        requests.insert(requests.end(), request.begin(), request.end());
    }
    size_t once = 0;
    for (const auto& [time, answers] : {std::pair(1s, 1), {1s, 0}, {2s, 1}}) {
        server.advanceTo(NetTime() + time);
        server.receive(key, requests);
        const size_t size = takeUnsent(*server.findConnection(key)).size();
        if (!once) once = size;
        EXPECT_GT(once, 0u);
        EXPECT_EQ(size, once * answers);
    }
}

TEST(SessionProtocol, SilentAndDeafPeersDoNotHoldPlacesOrMemoryForGood) {
    auto server = SessionProtocol::server({});
    const ConnectionKey deaf = logIn(server), talker = logIn(server);
    while (server.accept("10.0.0.8")) continue;
    EXPECT_EQ(server.connections.size(), 63u);
    EXPECT_EQ(server.advanceTo(NetTime() + 11s), std::nullopt);
    EXPECT_EQ(server.connections.size(), 2u);

    const Bytes message = wire(MSG_EXCEPT, Bytes(480, 2));
    for (int i = 0; i < 10000; ++i) {
        server.receive(talker, message);
        takeUnsent(*server.findConnection(talker));
    }
    EXPECT_TRUE(server.findConnection(deaf)->isCongested());
    server.advanceTo(NetTime() + 12s);
    EXPECT_FALSE(server.findConnection(deaf));
    EXPECT_EQ(server.findConnection(talker)->remoteId, 1);
}

} // namespace
} // namespace korvane
