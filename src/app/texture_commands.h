// The commands that ask for a texture, or about painting, before they act.
#pragma once

#include "platform/result.h"

namespace korvane {

// The first takes the tagged faces of an object when it has some.
Result<void> chooseTexture();
Result<void> chooseWorldTexture();
Result<void> chooseFacesTexture();
Result<void> chooseGroundTexture();

void openTextureModifier();

// An object that has no mapping for painting yet is offered one.
Result<void> askAndTogglePainting();

} // namespace korvane
