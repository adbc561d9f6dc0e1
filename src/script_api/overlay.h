// What a script draws over the picture. It lasts for that picture only.
#pragma once

#include <string_view>

#include "render/primitives.h"

namespace korvane {

enum class TextAnchor { left, centre, right };

// `place` is a pixel on the upper edge of the text. Outside a picture nothing is drawn.
void drawScriptText(std::string_view text, Vec2 place, TextAnchor anchor, float scale, Vec3 colour);

// Centred below a point of the scene, where the camera of the picture sees that.
void drawScriptTextAt(Vec3 point, std::string_view text, float scale, Vec3 colour);

} // namespace korvane
