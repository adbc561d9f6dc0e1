#include "dialogs/browser_pictures.h"

#include <array>

#include "platform/dialog.h"

namespace korvane {
namespace {

using Picture = std::array<uint32_t, listPictureSide * listPictureSide>;

// '#' is the outline, '.' paper, 'o' the colour and '+' a darker shade of it.
using Drawing = std::array<std::string_view, listPictureSide>;

// clang-format off
constexpr Drawing folderDrawing{
    "",
    "",
    " ++++++",
    "+oooooo+",
    "+ooooooo+++++++",
    "+oooooooooooooo+",
    "++++++++++++++++",
    "+oooooooooooooo+",
    "+oooooooooooooo+",
    "+oooooooooooooo+",
    "+oooooooooooooo+",
    "+oooooooooooooo+",
    "+oooooooooooooo+",
    " ++++++++++++++"};
constexpr Drawing upDrawing{
    "",
    "",
    "      ++",
    "     +oo+",
    "    +oooo+",
    "   +oooooo+",
    "  +oooooooo+",
    "  ++++oo++++",
    "     +oo+",
    "     +oo+",
    "     +oo++++++",
    "     +ooooooo+",
    "     +ooooooo+",
    "      ++++++++"};
constexpr Drawing sheetDrawing{
    "",
    "  ########",
    "  #......##",
    "  #......#.#",
    "  #......####",
    "  #.........#",
    "  #.ooooooo.#",
    "  #.........#",
    "  #.ooooooo.#",
    "  #.........#",
    "  #.ooooooo.#",
    "  #.........#",
    "  #.oooo....#",
    "  #.........#",
    "  ###########"};
constexpr Drawing cubeDrawing{
    "",
    "       ##",
    "     ##..##",
    "   ##......##",
    " ##..........##",
    " #o##......##+#",
    " #ooo##..##+++#",
    " #ooooo##+++++#",
    " #oooooo++++++#",
    " #oooooo++++++#",
    " #oooooo++++++#",
    " ##ooooo+++++##",
    "   ##ooo+++##",
    "     ##o+##",
    "       ##"};
constexpr Drawing filmDrawing{
    "",
    "",
    "################",
    "#.#.#.#..#.#.#.#",
    "################",
    "#oooooo##oooooo#",
    "#oooooo##oooooo#",
    "#oooooo##oooooo#",
    "#++++++##++++++#",
    "#++++++##++++++#",
    "#++++++##++++++#",
    "################",
    "#.#.#.#..#.#.#.#",
    "################"};
// clang-format on

constexpr Picture paint(const Drawing& drawing, uint32_t colour) {
    constexpr uint32_t opaque = 0xFF000000, outline = 0x4A5260, paper = 0xFFFFFF;
    const uint32_t shade = colour - (colour >> 2 & 0x3F3F3F);
    Picture picture{};
    for (size_t y = 0; y < drawing.size(); ++y)
        for (size_t x = 0; x < drawing[y].size(); ++x) {
            const char ink = drawing[y][x];
            if (ink == ' ') continue;
            picture[y * listPictureSide + x] = opaque | (ink == '#'   ? outline
                                                         : ink == '.' ? paper
                                                         : ink == 'o' ? colour
                                                                      : shade);
        }
    return picture;
}

constexpr Picture folder = paint(folderDrawing, 0xF4C860), parent = paint(upDrawing, 0xF4C860),
                  plainFile = paint(sheetDrawing, 0xFFFFFF), text = paint(sheetDrawing, 0x6C88B8),
                  scene = paint(cubeDrawing, 0x5C94F0), bank = paint(cubeDrawing, 0xF09848),
                  model = paint(cubeDrawing, 0x68C078), video = paint(filmDrawing, 0x88C0F0);

struct FileKind {
    std::string_view extension;
    const Picture* picture;
};
constexpr FileKind fileKinds[] = {{"HOV", &scene}, {"BANK", &bank}, {"3D", &model},
                                  {"MD2", &model}, {"TXT", &text},  {"VIDEO", &video}};

} // namespace

std::span<const uint32_t> folderPicture() { return folder; }

std::span<const uint32_t> parentFolderPicture() { return parent; }

std::span<const uint32_t> filePicture(std::string_view extension) {
    for (const FileKind& kind : fileKinds)
        if (kind.extension == extension) return *kind.picture;
    return plainFile;
}

} // namespace korvane
