// The type of a command's number, for whoever hands on a command without naming one. The numbers
// are in command_ids.h.
#pragma once

namespace korvane {

enum class CommandId : int;

constexpr CommandId noCommand = CommandId(-1);

} // namespace korvane
