#include "net/ants/ant_link.h"

#include <future>

namespace korvane {

AntLink::AntLink()
    : master_([this](ConnectionKey connection, ByteView messages) {
          antSession_->sendNetMessages(connection, messages, antLabel);
      }) {}

// The session's thread may still use `antSession_` while it leaves.
AntLink::~AntLink() {
    if (antSession_) antSession_->leaveNetSession();
}

Result<std::unique_ptr<AntLink>> AntLink::startAntLink(const AntLinkOptions& options) {
    std::unique_ptr<AntLink> link(new AntLink);

    // A peer can speak before the session has been stored in the link.
    std::promise<void> stored;
    const auto handler = [&ants = *link,
                          isStored = stored.get_future().share()](const NetDelivery& delivery) {
        if (ants.master_.handleAntMessage(delivery)) return true;
        isStored.wait();
        ants.antSession_->dropConnection(delivery.connection);
        return true;
    };
    auto session = NetSession::startNetSession(
        {options.address, {.passesOnData = false}, handler, options.antsChanged});
    if (!session) return session.refusal();
    link->antSession_ = *std::move(session);
    stored.set_value();
    link->antSession_->sendOwnName(antLabel);

    // Ants that know the address can join without the announcements.
    if (auto announcer = NetDiscovery::startNetDiscovery(DiscoveryMode::announcer,
                                                         {options.announceTo, link->port()}))
        link->netDiscovery_ = *std::move(announcer);
    return link;
}

std::string AntLink::distributionText() const {
    const int ants = connectedAnts();
    std::vector<int> counts = master_.assignedCounts();
    counts.resize(size_t(ants) + 1); // who has not registered has no task
    std::string text = std::to_string(ants) + " / [";
    for (const int count : counts) text += std::to_string(count) + ';';
    text.back() = ']';
    return text;
}

} // namespace korvane
