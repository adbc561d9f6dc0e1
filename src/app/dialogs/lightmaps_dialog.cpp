#include "app/dialogs/lightmaps_dialog.h"

#include "dialogs/list_lines.h"
#include "dialogs/modal_dialog.h"
#include "render/colour.h"
#include "render/textures.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int pageList = 1026, preview = 1027, note = 1028;
constexpr int previewSide = 338;

const DialogTemplate lightmapsTemplate{
    .title = "Lightmaps",
    .groups = {{.controls = {{.kind = CONTROL_LIST, .id = pageList, .width = 150}}},
               {.controls = {{.kind = CONTROL_PICTURE,
                              .id = preview,
                              .width = previewSide,
                              .height = previewSide}},
                .beside = true},
               {.controls = {{CONTROL_TEXT, note,
                              "Lightmap are generated automatically when user choose to calculate "
                              "shadows. et bla bla bla et bla bla bla..."}}}},
    .buttons = {{IDOK, "Exit"}}};

std::vector<uint32_t> enlarged(DeviceTexture& page) {
    const std::vector<uint8_t> texels = readTextureToImage(page);
    std::vector<uint32_t> pixels;
    for (int y = 0; y < previewSide; ++y) {
        for (int x = 0; x < previewSide; ++x) {
            const int row = page.height() * y / previewSide,
                      column = page.width() * x / previewSide;
            const uint8_t* texel = &texels[4 * size_t(row * page.width() + column)];
            pixels.push_back(packRgbBytes(texel));
        }
    }
    return pixels;
}

} // namespace

void showLightmapsDialog() {
    std::vector<int> pages;
    showModalDialog(lightmapsTemplate, [&](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            pages = fillLightmapListBox(dialog, pageList, theScene);
            dialog.setPicture(preview, std::vector<uint32_t>(previewSide * previewSide));
            if (!pages.empty()) dialog.setValue(pageList, 0);
        }
        const bool isNew = message == WM_INITDIALOG || message == LBN_SELCHANGE;
        if (const int line = dialog.value(pageList); isNew && line >= 0)
            if (const auto page = findLightmapPage(*theScene.renderDevice, pages[line]))
                dialog.setPicture(preview, enlarged(*page));
        endByButton(dialog, message, control);
    });
}

} // namespace korvane
