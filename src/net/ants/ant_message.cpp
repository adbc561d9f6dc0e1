#include "net/ants/ant_message.h"

#include <algorithm>
#include <bit>

namespace korvane {
namespace {

using enum AntMessageId;

constexpr size_t taskNameSize = 8, chunkSize = 456;
constexpr std::string_view commandFiller = "je suis le plus fort!";

void writeChunks(BlockStream& stream, AntMessage message, AntMessageId end, ByteView data) {
    stream.bytes.reserve(stream.bytes.size() + (data.size() / chunkSize + 2) * maxNetPayload);
    for (size_t at = 0; at < data.size(); at += chunkSize) {
        message.chunk = data.subspan(at, std::min(chunkSize, data.size() - at));
        writeAntMessage(stream, message);
    }
    message.id = end;
    writeAntMessage(stream, message);
}

} // namespace

void writeAntMessage(BlockStream& stream, const AntMessage& message) {
    constexpr uint32_t masterId = 0;
    const size_t end = stream.bytes.size() + maxNetPayload;
    writeBlockStreamU32(stream, uint32_t(message.id));
    writeTextField(stream, message.taskName, taskNameSize);
    writeBlockStreamU32(stream, message.id == ID_ID_CLIENT ? std::bit_cast<uint32_t>(message.speed)
                                                           : uint32_t(message.chunk.size()));
    writeBlockStreamU32(stream, uint32_t(message.taskValue));
    writeBlockStreamU32(stream, masterId);
    if (message.id == ID_COMMAND)
        writeBlockStreamString(stream, commandFiller);
    else
        writeBlockStreamBytes(stream, message.chunk);
    stream.bytes.resize(end);
}

// Only the fields that a message has are checked: peers leave anything in the others.
std::optional<AntMessage> readAntMessage(ByteView payload) {
    if (payload.size() != maxNetPayload) return std::nullopt;
    BlockStreamReader reader{payload};
    AntMessage message{AntMessageId(readBlockStreamU32(reader))};
    const auto name = textOfField(readBlockStreamBytes(reader, taskNameSize));
    const uint32_t chunkLength = readBlockStreamU32(reader);
    message.taskValue = int32_t(readBlockStreamU32(reader));
    readBlockStreamU32(reader); // who the sender claims to be

    if (message.id == ID_BUSY || message.id > ID_DELETE_TASK) return message;
    if (message.id == ID_ID_CLIENT) {
        message.speed = std::bit_cast<float>(chunkLength);
        return message;
    }
    if (message.id == ID_DATA || message.id == ID_RESPONSE)
        message.chunk = readBlockStreamBytes(reader, chunkLength);
    if (!name || reader.failed) return std::nullopt;
    message.taskName = *name;
    return message;
}

void writeAntTask(BlockStream& stream, std::string_view name, int32_t value, ByteView data) {
    writeAntMessage(stream, {ID_COMMAND, name, value});
    writeChunks(stream, {ID_DATA, name}, ID_END_COMMAND, data);
}

void writeAntResponse(BlockStream& stream, std::string_view name, ByteView response) {
    writeChunks(stream, {ID_RESPONSE, name}, ID_END_RESPONSE, response);
}

std::string lightTaskName(int light) {
    constexpr int firstOfFourDigits = 1000;
    if (light < 0) return "BSPDL";
    return (light < firstOfFourDigits ? "BSPL" : "BSP") + std::to_string(light);
}

std::string objectTaskName(int object) { return "WO" + std::to_string(object); }

} // namespace korvane
