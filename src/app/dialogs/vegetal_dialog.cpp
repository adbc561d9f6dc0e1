#include "app/dialogs/vegetal_dialog.h"

#include <algorithm>
#include <cmath>

#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "editing/vegetal_commands.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int largestNumber = 100'000;
constexpr int depthEdit = 1074, leafLevelEdit = 1010;
constexpr int textureEdits[] = {1076, 1015, 1016, 1017, 1018};
constexpr int bumpEdits[] = {1019, 1020, 1021, 1022, 1023};

// Typed as whole numbers of a unit. They are multiplied by it: a division by 100 would round
// otherwise, and give some plants one more child to each branch.
struct Measure {
    int id;
    const char* caption;
    float VegetalParams::*field;
    float unit;
};
constexpr Measure measures[] = {
    {1005, "Height:", &VegetalParams::height, 0.01f},
    {1006, "Scale:", &VegetalParams::scale, 0.01f},
    {1007, "Strength:", &VegetalParams::strength, 0.01f},
    {1008, "Leaf:", &VegetalParams::leaf, 0.01f},
    {1009, "Size Leaf:", &VegetalParams::leafSize, 0.01f},
    {1075, "Lod:", &VegetalParams::lod, 1},
    {1011, "Distort:", &VegetalParams::distort, 1},
    {1012, "Noding:", &VegetalParams::noding, 0.01f},
    {1013, "Size:", &VegetalParams::size, 0.1f},
    {1014, "Twirl:", &VegetalParams::twirl, 0.1f},
};

DialogTemplate generatorTemplate() {
    DialogGroup shape{.controls = {{CONTROL_NUMBER, depthEdit, "Depth:", 0, maxVegetalDepth},
                                   {CONTROL_NUMBER, leafLevelEdit, "Leaf Level:"}},
                      .columns = 3};
    for (const Measure& measure : measures)
        shape.controls.push_back({CONTROL_NUMBER, measure.id, measure.caption, 0, largestNumber});

    const auto slotRow = [](const char* caption, const auto& edits) {
        DialogGroup row{.caption = caption, .controls = {}, .columns = int(std::size(edits))};
        for (const int edit : edits)
            row.controls.push_back({CONTROL_NUMBER, edit, "", 0, sceneTextureCount - 1});
        return row;
    };
    return {"Something Green",
            {shape, slotRow("Tex:", textureEdits), slotRow("Bump:", bumpEdits)},
            {{IDOK, "Generate"}, {IDCANCEL, "Forget"}}};
}

void show(Dialog& dialog, const VegetalParams& params) {
    dialog.setValue(depthEdit, params.depth);
    dialog.setValue(leafLevelEdit, params.leafLevel);
    for (const Measure& measure : measures) {
        const float units =
            std::clamp<float>(params.*measure.field / measure.unit, 0, largestNumber);
        dialog.setValue(measure.id, int(std::lround(units)));
    }
    for (size_t level = 0; level < params.textures.size(); ++level) {
        dialog.setValue(textureEdits[level], params.textures[level]);
        dialog.setValue(bumpEdits[level], params.bumps[level]);
    }
}

VegetalParams read(const Dialog& dialog) {
    VegetalParams params;
    params.depth = unsignedValue(dialog, depthEdit);
    params.leafLevel = unsignedValue(dialog, leafLevelEdit);
    for (const Measure& measure : measures)
        params.*measure.field = float(unsignedValue(dialog, measure.id)) * measure.unit;
    for (size_t level = 0; level < params.textures.size(); ++level) {
        params.textures[level] = unsignedValue(dialog, textureEdits[level]);
        params.bumps[level] = unsignedValue(dialog, bumpEdits[level]);
    }
    return params;
}

} // namespace

Result<void> showVegetationGeneratorDialog() {
    const auto procedure = [](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) show(dialog, paramsOfLastPlant());
        if (message == WM_COMMAND && control == IDOK)
            if (const auto grown = createVegetal(read(dialog)); !grown)
                return showMessageDialog(grown.reason());
        endByButton(dialog, message, control);
    };
    return showModalDialog(generatorTemplate(), procedure) == IDOK ? Result<void>() : notDone();
}

} // namespace korvane
