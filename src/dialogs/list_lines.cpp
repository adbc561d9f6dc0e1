#include "dialogs/list_lines.h"

#include <functional>

#include "platform/dialog.h"
#include "platform/files.h"
#include "scene/scene.h"

namespace korvane {
namespace {

template <class Exists>
std::vector<int> fillNumberedList(
    Dialog& dialog, int list, const std::string& name, int first, int end, const Exists& exists,
    const std::function<std::string(int)>& nameOf = [](int) { return std::string(); }) {
    std::vector<int> numbers;
    std::vector<std::string> lines;
    for (int number = first; number < end; ++number) {
        if (!exists(size_t(number))) continue;
        numbers.push_back(number);
        const std::string own = nameOf(number);
        lines.push_back(name + " n\xB0" + std::to_string(number) + (own.empty() ? "" : ": " + own));
    }
    dialog.setLines(list, lines);
    return numbers;
}

} // namespace

std::string replaceLineBreaks(std::string_view text, std::string_view replacement) {
    std::string result;
    char before = 0;
    for (const char letter : text) {
        if (letter != '\r' && letter != '\n')
            result += letter;
        else if (letter == '\r' || before != '\r')
            result += replacement;
        before = letter;
    }
    return result;
}

std::vector<int> fillTextureListBox(Dialog& dialog, int list, const Scene& scene) {
    return fillNumberedList(
        dialog, list, "Texture", 0, sceneTextureCount,
        [&](size_t slot) { return scene.textureSlots[slot].used; },
        [&](int slot) { return fileNameOf(scene.textureSlots[slot].fileName); });
}

std::vector<int> fillLightmapListBox(Dialog& dialog, int list, const Scene& scene) {
    const auto& pages = scene.renderDevice->lightmapAtlas.lightmapTable;
    return fillNumberedList(dialog, list, "Lightmap", 1, int(pages.size()),
                            [&](size_t page) { return pages[page].texture != nullptr; });
}

} // namespace korvane
