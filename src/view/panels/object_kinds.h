// The rows of "Events/Animations/Attribs" that show and choose what the current object is: an
// empty or plain cell, glass, a box or a mesh for the physics.
#pragma once

namespace korvane {

void showObjectKind();

// `code` as handlePanelInput gives it. With several objects selected all get the attribute; the
// shape is that of the current one alone.
void chooseObjectKind(int code);

} // namespace korvane
