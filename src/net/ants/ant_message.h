// What the master and its Ants say to each other, each the whole payload of a session's message.
#pragma once

#include <string>

#include "net/net_message.h"

namespace korvane {

constexpr uint16_t antPort = 6666;
constexpr std::string_view antLabel = "VEK";

// Kinds of tasks.
constexpr int32_t taskForEveryAnt = -1;
constexpr int32_t worldObjectTask = 'H' << 16 | 'O' << 8 | 'V';

enum class AntMessageId : uint32_t {
    ID_BUSY,
    ID_COMMAND, // a task is coming
    ID_RESPONSE,
    ID_ID_CLIENT, // an Ant registers
    ID_DATA,
    ID_END_COMMAND, // both ends repeat the last chunk
    ID_END_RESPONSE,
    ID_DELETE_TASK, // an Ant gives a task back
};

// A view of bytes that somebody else owns.
struct AntMessage {
    AntMessageId id;
    std::string_view taskName = {}; // at most 7 characters
    int32_t taskValue = 0;          // the task's kind, or the kind that an Ant accepts
    ByteView chunk = {};
    float speed = 0; // of ID_ID_CLIENT, where the others have the length of their chunk
};

void writeAntMessage(BlockStream& stream, const AntMessage& message);
std::optional<AntMessage> readAntMessage(ByteView payload);

// The messages that carry a task to an Ant, and those that bring its result back.
void writeAntTask(BlockStream& stream, std::string_view name, int32_t value, ByteView data);
void writeAntResponse(BlockStream& stream, std::string_view name, ByteView response);

std::string lightTaskName(int light);
std::string objectTaskName(int object);

} // namespace korvane
