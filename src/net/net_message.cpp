#include "net/net_message.h"

#include <algorithm>

#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr size_t labelSize = 8;

} // namespace

void writeNetMessage(BlockStream& stream, const NetMessage& message) {
    writeBlockStreamU16(stream, uint16_t(message.payload.size()));
    writeBlockStreamU16(stream, uint16_t(message.type));
    writeTextField(stream, message.label, labelSize);
    writeBlockStreamBytes(stream, message.payload);
}

std::optional<NetMessage> readNetMessage(BlockStreamReader& reader) {
    BlockStreamReader ahead = reader;
    const uint16_t length = readBlockStreamU16(ahead);
    if (length > maxNetPayload) reader.failed = true;
    const auto type = NetMessageType(readBlockStreamU16(ahead));
    const ByteView label = readBlockStreamBytes(ahead, labelSize);
    const ByteView payload = readBlockStreamBytes(ahead, length);
    if (reader.failed || ahead.failed) return std::nullopt;
    reader = ahead;
    return NetMessage{type, payload,
                      textOfField(label).value_or(textOfBytes(label.first(labelSize - 1)))};
}

void writeTextField(BlockStream& stream, std::string_view text, size_t size) {
    const size_t start = stream.bytes.size();
    stream.bytes.resize(start + size);
    std::copy_n(text.begin(), std::min(text.size(), size - 1), &stream.bytes[start]);
}

std::optional<std::string_view> textOfField(ByteView field) {
    const size_t end = textOfBytes(field).find('\0');
    if (end == std::string_view::npos) return std::nullopt;
    return textOfBytes(field.first(end));
}

} // namespace korvane
