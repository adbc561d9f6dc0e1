#include "view/view_message.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <string_view>
#include <vector>

#include "editor/editor_state.h"
#include "platform/windows1252.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

constexpr size_t mostLines = 10;

// Up to the last blank that fits; a word wider than the line is cut.
std::string_view takeLine(std::string_view& text, int width) {
    size_t end = std::min<size_t>(1, text.size());
    while (end < text.size() && getBitmapTextWidth(trueTypeFont, text.substr(0, end + 1)) <= width)
        ++end;
    const size_t gap = end < text.size() ? text.find_last_of(' ', end) : text.npos;
    const std::string_view line = text.substr(0, std::min(gap, end));
    text.remove_prefix(gap == text.npos ? end : gap + 1);
    return line;
}

std::vector<std::string> wrap(std::string_view text, int width) {
    std::vector<std::string> lines;
    do lines.emplace_back(takeLine(text, width));
    while (!text.empty() && lines.size() <= mostLines);
    return lines;
}

// Of several messages, each on lines of its own, the last line counts those that find no room.
std::vector<std::string> linesToShow(std::string_view text, int width, const std::string& rest) {
    std::vector<std::string> lines;
    const auto add = [&](const std::vector<std::string>& more) {
        lines.insert(lines.end(), more.begin(), more.end());
    };
    const auto countLine = [&](ptrdiff_t count) {
        return wrap("... and " + std::to_string(count) + " more" + rest, width);
    };
    const size_t roomForCount =
        std::min(countLine(std::ranges::count(text, '\n')).size(), mostLines / 2);
    while (!text.empty()) {
        const std::string_view message = text.substr(0, text.find('\n'));
        const std::string_view others = text.substr(std::min(message.size() + 1, text.size()));
        const size_t room = mostLines - lines.size() - (others.empty() ? 0 : roomForCount);
        std::vector<std::string> own = wrap(message, width);
        if (own.size() > room) {
            if (!lines.empty()) break;
            own.resize(room);
        }
        add(own);
        text = others;
    }
    if (!text.empty()) add(countLine(std::ranges::count(text, '\n') + 1));
    return lines;
}

// The lowest place for lines of that size where a script has written nothing, or the very bottom.
int findFreeHeight(const RenderDevice& device, int width, int height) {
    const int left = (device.width - width) / 2, bottom = device.height - height;
    const auto covers = [&](const ScreenRect& text, int y) {
        return text.x < float(left + width) && text.x + text.width > float(left) &&
               text.y < float(y + height) && text.y + text.height > float(y);
    };
    for (int y = bottom; y >= 0;) {
        const auto text = std::ranges::find_if(
            ScriptPicture::texts, [&](const ScreenRect& each) { return covers(each, y); });
        if (text == ScriptPicture::texts.end()) return y;
        y = std::min(y - 1, int(std::floor(text->y)) - height);
    }
    return bottom;
}

} // namespace

void drawViewMessage(RenderDevice& device) {
    const bool passes = isViewMessageShown();
    const std::string& shown = passes ? editor.viewMessageText : editor.lastingMessage;
    if (shown.empty()) return;
    setRenderMode(device, depthOff);
    constexpr float scale = 0.45f, shareOfWidth = 0.92f;
    constexpr int lineHeight = 25;
    const std::vector<std::string> lines =
        linesToShow(windows1252Of(shown), // it may name a file
                    int(float(device.width) * shareOfWidth / scale), editor.messageRest);
    int width = 0;
    for (const std::string& line : lines)
        width = std::max(width, drawnTextWidth(trueTypeFont, line, scale));
    int y = findFreeHeight(device, width, lineHeight * int(lines.size()));
    for (const std::string& line : lines) {
        drawBitmapTextCentered(trueTypeFont, device.width / 2, y, line, scale, {});
        y += lineHeight;
    }
    setRenderMode(device, depthOn);
}

} // namespace korvane
