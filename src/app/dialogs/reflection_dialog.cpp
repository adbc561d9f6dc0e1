#include "app/dialogs/reflection_dialog.h"

#include "dialogs/messages.h"
#include "dialogs/questions.h"
#include "scene/scene.h"

namespace korvane {

Result<void> showPropertySetDialog(const Mirror& mirror) {
    const auto texture = findMirrorTexture(mirror);
    if (!texture)
        return nothingToDo(mirror.wholeObjects
                               ? "This takes a current world object with a texture."
                               : "First select the faces that are to mirror. They need a texture.");
    const auto opacity = askSlider(
        {.title = "Property set",
         .group = "Parameters",
         .label = "Opacity:",
         .maximum = 100,
         .start = theScene.textureSlots[*texture].opacity,
         .note = "This is to specify reflective faces, with unique opacity value per texture.\n"
                 "The texture hides that much of the mirror: at 100 all of it, at 40 it shines.",
         .okCaption = "Apply"});
    return opacity ? setReflection(mirror, opacity->position) : notDone();
}

} // namespace korvane
