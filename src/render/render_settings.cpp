#include "render/render_settings.h"

#include <algorithm>

namespace korvane {
namespace {

struct SettingRow {
    std::string_view name;
    int firstValue;
};

// In the order of RenderSetting.
constexpr std::array<SettingRow, static_cast<size_t>(RenderSetting::count)> rows{{
    {"PC", 1},
    {"B", 1},
    {"H", 1},
    {"I", 0},
    {"J", 20},
    {"K", 1},
    {"L", 1},
    {"Q", 1},
    {"M", 1},
    {"N", 0},
    {"O", 0},
    {"P", 0},
    {"R", 1},
    {"T", 0},
    {"S", 0},
    {"U", 0},
    {"W", 0},
    {"X", 0},
    {"Y", 0},
    {"Z", 0},
    {"D", 256},
    {"a", 0},
    {"c", 0},
    {"b", 0},
    {"E", 1},
    {"G", 0},
    {"F", 0},
    {"d", 1},
    {"e", 1},
    {"V", 1},
    {"A", 0},
    {"Pixel Shaders 2.0", 0},
    {"T32", missingSetting},
    {"Stencil : Replace at End", missingSetting},
}};

} // namespace

RenderSettings::RenderSettings() {
    std::transform(rows.begin(), rows.end(), values.begin(),
                   [](const SettingRow& row) { return row.firstValue; });
}

int getRenderSettingValue(const RenderSettings& settings, std::string_view name) {
    for (size_t i = 0; i < rows.size(); ++i)
        if (rows[i].name == name) return settings.values[i];
    return missingSetting;
}

} // namespace korvane
