// A call of one of these built-ins, as a script would write it, with arguments drawn from lists.
#pragma once

#include <string>
#include <vector>

#include "platform/random.h"
#include "script/binding_table.h"

namespace korvane {

inline std::string randomCall(RandomNumbers& random, const std::vector<BuiltinEntry>& rows,
                              const std::vector<std::string>& wholes,
                              const std::vector<std::string>& fractions,
                              const std::vector<std::string>& texts = {"\"\""}) {
    const auto oneOf = [&](const auto& list) { return list[random.next() % list.size()]; };
    const BuiltinEntry row = oneOf(rows);
    std::string arguments;
    for (const auto& [kind, structIndex] : row.params) {
        if (!arguments.empty()) arguments += ',';
        arguments += oneOf(kind == ScriptKind::Text  ? texts
                           : kind == ScriptKind::Int ? wholes
                                                     : fractions);
    }
    return row.name + "(" + arguments + ");\n";
}

} // namespace korvane
