// The messages of a session as they travel: u16 length, u16 type, eight bytes of label, payload.
// Ids and counts in payloads are i32.
#pragma once

#include <string_view>

#include "formats/compression/block_stream.h"

namespace korvane {

constexpr size_t netHeaderSize = 12, maxNetPayload = 480;

enum class NetMessageType : uint16_t {
    LOGIN = 1,
    MSG_DATAS_CSC, // data for all
    SERVER_MIGRATED_HERE,
    LOGOUT,
    NEWSERVER,                // its address
    RE_LOGIN,                 // the receiver's id or -1, the sender's id
    GETSET_CONNECTION_NUMBER, // the receiver's id, the sender's id
    GETSET_NAME,              // an id; the label is its name
    GETSET_NUMBER_OF_CONNECTED,
    REQUEST_NAMES,
    MSGTO,              // an id, data for that member
    GETSET_CONNECTIONS, // the member count, eight addresses, eight ids
    DATAS,              // data, directly between two members
    ALL_CONNECTED,
    GETSET_STATUS, // the id of a member that is there
    DISABLE,       // the id of one that has left
    WAIT_MESSAGE,
    MSG_EXCEPT, // an id, data for all others
    MSG,        // data
};

// A view of bytes that somebody else owns.
struct NetMessage {
    NetMessageType type;
    ByteView payload = {};
    std::string_view label = {}; // at most 7 characters travel
};

void writeNetMessage(BlockStream& stream, const NetMessage& message);

// Nothing while the rest of the message has not come; the reader then stays where it was. A length
// that no message has fails the reader.
std::optional<NetMessage> readNetMessage(BlockStreamReader& reader);

// A text in a field of fixed size, which always ends in a zero.
void writeTextField(BlockStream& stream, std::string_view text, size_t size);

// Nothing when the field holds no zero.
std::optional<std::string_view> textOfField(ByteView field);

} // namespace korvane
