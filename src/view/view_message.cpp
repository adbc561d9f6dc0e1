#include "view/view_message.h"

#include <algorithm>
#include <cmath>
#include <string_view>
#include <vector>

#include "editor/editor_state.h"
#include "platform/windows1252.h"
#include "render/bitmap_font.h"
#include "render/render_modes.h"
#include "script_api/scene_builtins.h"

namespace korvane {
namespace {

// Up to a line feed, or to the last blank that fits; a word wider than the line is cut.
std::string_view takeLine(std::string_view& text, int width) {
    size_t end = 1;
    while (end < text.size() && text[end] != '\n' &&
           getBitmapTextWidth(trueTypeFont, text.substr(0, end + 1)) <= width)
        ++end;
    const size_t gap = end < text.size() ? text.find_last_of(" \n", end) : text.npos;
    const std::string_view line = text.substr(0, std::min(gap, end));
    text.remove_prefix(gap == text.npos ? end : gap + 1);
    return line;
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
    if (!isViewMessageShown()) return;
    setRenderMode(device, depthOff);
    constexpr float scale = 0.45f, shareOfWidth = 0.92f;
    constexpr int lineHeight = 25;
    constexpr size_t mostLines = 10;
    std::vector<std::string_view> lines;
    const std::string text = windows1252Of(editor.viewMessageText); // it may name a file
    for (std::string_view rest = text; !rest.empty() && lines.size() < mostLines;)
        lines.push_back(takeLine(rest, int(float(device.width) * shareOfWidth / scale)));
    int width = 0;
    for (const std::string_view line : lines)
        width = std::max(width, drawnTextWidth(trueTypeFont, line, scale));
    int y = findFreeHeight(device, width, lineHeight * int(lines.size()));
    for (const std::string_view line : lines) {
        drawBitmapTextCentered(trueTypeFont, device.width / 2, y, line, scale, {});
        y += lineHeight;
    }
    setRenderMode(device, depthOn);
}

} // namespace korvane
