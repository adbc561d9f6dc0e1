#include "core/script_source.h"

namespace korvane {

ScriptSource::ScriptSource(std::string_view written, int first) : firstLine(first) {
    text.reserve(written.size());
    for (size_t i = 0; i < written.size(); ++i) {
        const bool isBreak = written[i] == '\r';
        text += isBreak ? '\n' : written[i];
        if (isBreak && i + 1 < written.size() && written[i + 1] == '\n') ++i;
    }
}

} // namespace korvane
