#include "app/dialogs/mapper_painting_dialog.h"

#include "dialogs/modal_dialog.h"

namespace korvane {

std::optional<PaintingSetup> askPaintingSetup() {
    static constexpr int textureBox = 1006, bumpBox = 1007, note = 1029, mappingBox = 1040;
    const DialogTemplate question{
        "Mapper Painting",
        {{.controls = {{CONTROL_TEXT, note,
                        "The selected object don't have settings to be painted. Mapping "
                        "coordinates have to be calculated to enable painting. Also, it's better "
                        "if you use a dedicated blank texture to paint on. Problems occur when "
                        "parameters for painting are not set."},
                       {CONTROL_CHECKBOX, mappingBox, "Calculate Mapping Coordinate for Painting."},
                       {CONTROL_CHECKBOX, textureBox, "Create a new Texture for painting."},
                       {CONTROL_CHECKBOX, bumpBox, "Adding a new BumpMap when creating texture."},
                       {CONTROL_TEXT, 0,
                        "Without the first two boxes, the paint shows wherever the same texture "
                        "is."}}}},
        {{IDOK, "Paint"}, {IDCANCEL, "Forget"}}};
    std::optional<PaintingSetup> setup;
    showModalDialog(question, [&](Dialog& dialog, MessageId message, int control) {
        if (message != WM_COMMAND) return;
        if (control == IDOK)
            setup = {dialog.value(mappingBox) != 0, dialog.value(textureBox) != 0,
                     dialog.value(bumpBox) != 0};
        endByButton(dialog, message, control);
    });
    return setup;
}

} // namespace korvane
