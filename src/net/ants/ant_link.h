// The Ants: other machines of the local network that take a part of the lighting. This program is
// always their master. While a link lives it listens for them and announces itself.
#pragma once

#include "net/ants/ant_master.h"
#include "net/ants/ant_message.h"
#include "net/discovery.h"
#include "net/net_session.h"

namespace korvane {

struct AntLinkOptions {
    NetAddress address{anyHost, antPort};
    NetHost announceTo = broadcastHost;
    std::function<void()> antsChanged{}; // called on the link's own thread
};

class AntLink {
public:
    static Result<std::unique_ptr<AntLink>> startAntLink(const AntLinkOptions& options);
    ~AntLink();

    uint16_t port() const { return antSession_->port(); }
    int connectedAnts() const { return antSession_->members().peerCount - 1; }
    int registeredAnts() const { return int(master_.assignedCounts().size()) - 1; }

    void share(const SplitTasks& tasks) { master_.share(tasks); }

    // "2 / [4;2;0]": two Ants; four tasks are worked on here, two by the first Ant.
    std::string distributionText() const;

private:
    AntLink();

    AntMaster master_;
    std::unique_ptr<NetSession> antSession_;
    std::unique_ptr<NetDiscovery> netDiscovery_;
};

} // namespace korvane
