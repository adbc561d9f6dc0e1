// Lines for the lists of dialogs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace korvane {

class Dialog;
struct Scene;

// CR LF, a lone CR and a lone LF each count as one break.
std::string replaceLineBreaks(std::string_view text, std::string_view replacement);

inline std::string flattenLineBreaks(std::string_view text) {
    return replaceLineBreaks(text, " | ");
}

// One line for each texture or page of lightmaps. Both have gaps, so these return the number that
// each line stands for.
std::vector<int> fillTextureListBox(Dialog& dialog, int list, const Scene& scene);
std::vector<int> fillLightmapListBox(Dialog& dialog, int list, const Scene& scene);

} // namespace korvane
