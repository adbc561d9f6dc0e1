// An Ant, as another machine would be one: it logs in, registers, collects tasks and answers them.
#pragma once

#include <algorithm>
#include <atomic>
#include <stdexcept>

#include "../waiting.h"
#include "net/ants/ant_link.h"

namespace korvane {

// On the loopback and a free port.
inline std::unique_ptr<AntLink> startTestLink() {
    auto link = AntLink::startAntLink({{loopbackHost}, loopbackHost});
    if (!link) throw std::runtime_error(link.reason());
    return *std::move(link);
}

class TestAnt {
public:
    using Tasks = std::map<std::string, Bytes>;

    // Gets a task's name and all that has come so far. Without a result the Ant stays silent.
    using Work = std::function<std::optional<Bytes>(const std::string& name, const Tasks& tasks)>;

    TestAnt(const AntLink& link, float speed, Work work) : work_(std::move(work)) {
        const int others = link.registeredAnts();
        auto session = NetSession::startNetSession(
            {.address = {loopbackHost, link.port()},
             .messageHandler = [this](const NetDelivery& delivery) { return take(delivery); }},
            "127.0.0.1");
        if (!session) throw std::runtime_error(session.reason());
        session_ = *std::move(session);
        isStored_ = true;
        BlockStream hello;
        writeAntMessage(
            hello,
            {.id = AntMessageId::ID_ID_CLIENT, .taskValue = worldObjectTask, .speed = speed});
        send(hello.bytes);
        if (!becomesTrue([&] { return link.registeredAnts() > others; }))
            throw std::runtime_error("the Ant was not registered");
    }
    ~TestAnt() { session_->leaveNetSession(); }

    void send(ByteView messages) {
        for (size_t at = 0; at < messages.size(); at += maxNetPayload)
            session_->sendNetMessage(
                0, messages.subspan(at).first(std::min(maxNetPayload, messages.size() - at)),
                antLabel);
    }

    void answer(const std::string& name, ByteView result) {
        BlockStream messages;
        writeAntResponse(messages, name, result);
        send(messages.bytes);
    }

    std::atomic<int> objectTasks = 0;

private:
    bool take(const NetDelivery& delivery) {
        if (!isStored_) return false;
        const auto message = readAntMessage(delivery.data);
        if (!message) return true;
        const std::string name(message->taskName);
        Bytes& data = tasks_[name];
        if (message->id == AntMessageId::ID_COMMAND) {
            data.clear();
            kind_ = message->taskValue;
        }
        data.insert(data.end(), message->chunk.begin(), message->chunk.end());
        if (message->id == AntMessageId::ID_END_COMMAND && kind_ == worldObjectTask) {
            if (const auto result = work_(name, tasks_)) answer(name, *result);
            tasks_.erase(name);
            ++objectTasks;
        }
        return true;
    }

    const Work work_;
    Tasks tasks_;
    int32_t kind_ = 0;
    std::atomic<bool> isStored_ = false;
    std::unique_ptr<NetSession> session_;
};

} // namespace korvane
