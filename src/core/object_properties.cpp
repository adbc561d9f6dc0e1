// The lines of the property text that core/object.h tells.
#include <algorithm>

#include "core/object.h"
#include "core/object_geometry.h"
#include "core/text_scanners.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

constexpr float carriedLight = 0.5f, noLight = -1;
constexpr float lightGap = 0.2f; // between the object and a light above or below it

// The first three numbers; what is missing is white.
Vec3 readColour(std::string_view text) {
    Vec3 colour{1, 1, 1};
    size_t position = 0;
    while (position < text.size() && !isDigit(text[position])) ++position;
    if (position < text.size() && position > 0 && text[position - 1] == '.') --position;
    for (int i = 0; i < 3; ++i) {
        const auto word = readNextWord(text, position);
        const auto value = word ? scanFloat(*word) : std::nullopt;
        if (!value) break;
        colour[i] = *value;
    }
    return colour;
}

Vec3 placeLight(const Object& object, std::string_view where) {
    if (object.vertices.empty()) return {};
    const auto [lowest, highest] = std::minmax_element(
        object.vertices.begin(), object.vertices.end(),
        [](const Vertex& a, const Vertex& b) { return a.localPosition.y < b.localPosition.y; });
    // The y axis points down.
    if (containsSubstring(where, "BOTTOM")) return {0, highest->localPosition.y + lightGap, 0};
    if (containsSubstring(where, "CENTER")) return computeVertexCentroid(object);
    if (containsSubstring(where, "TOP")) return {0, lowest->localPosition.y - lightGap, 0};
    return {};
}

} // namespace

void parseObjectPropertyString(Object& object) {
    object.lightAttenuation = noLight;
    object.castsShadow = 1;
    size_t position = 0;
    while (const auto line = readTextLine(object.text, position)) {
        const size_t colon = line->find(':');
        if (colon == line->npos || !containsSubstring(line->substr(0, colon), "INIT")) continue;
        const std::string value = line->substr(colon + 1);
        if (containsSubstring(value, "NO SHADOW")) object.castsShadow = 0;
        if (containsSubstring(value, "LIGHT")) {
            object.lightPosition = placeLight(object, value);
            object.lightColour = readColour(value);
            object.lightAttenuation = carriedLight;
        }
    }
}

} // namespace korvane
