#include "app/menus.h"

#include "app/commands.h"
#include "editor/settings.h"

namespace korvane {
namespace {

MenuItem title(const char* caption) { return {.caption = caption, .id = -1, .enabled = false}; }

MenuItem menu(const char* caption, std::vector<MenuItem> items) {
    return {.caption = caption, .id = -1, .items = std::move(items)};
}

MenuItem item(int id, const char* caption = nullptr) {
    const Command& command = *findCommand(id);
    return {.caption = caption ? caption : command.caption,
            .id = id,
            .enabled = canRunCommand(id),
            .shortcut = command.shortcut ? command.shortcut : ""};
}

constexpr unsigned PAIRS = FRAMES_PAIR | PAIR | MORPH_PAIR;
constexpr unsigned WORLD = PAIRS | FRAMES_SINGLE | SINGLE | MORPH_SINGLE;
constexpr unsigned ADDEDS = ADDED | ADDED_MORPH;
constexpr unsigned OBJECT = WORLD | ADDEDS;
constexpr unsigned CREATION = WORLD | NOTHING;
constexpr unsigned LIT = LIT_WORLD | LIT_ADDED;
constexpr unsigned ALL = CREATION | ADDEDS | VEGETALS | LIGHTS | LIT;

// One table serves all right-click menus: each row names those that it belongs to.
struct PopupRow {
    int depth;
    unsigned menus;
    int command;         // -1: a title, or a menu when deeper rows follow
    const char* caption; // null: the command's own
};

const PopupRow popupRows[] = {
    {0, CREATION | ADDEDS, -1, "___New__________"},
    {0, CREATION | VEGETALS, -1, "Create"},
    {1, CREATION, -1, "__Primitives_____"},
    {1, CREATION, 40069, nullptr},
    {1, CREATION, 40074, nullptr},
    {1, CREATION, 342, nullptr},
    {1, CREATION, 40070, nullptr},
    {1, CREATION, 626, nullptr},
    {1, CREATION, 592, nullptr},
    {1, CREATION, 40170, nullptr},
    {1, CREATION, 40203, nullptr},
    {1, CREATION, 40212, nullptr},
    {1, CREATION, 593, nullptr},
    {1, CREATION, 40071, nullptr},
    {1, CREATION, 40072, nullptr},
    {1, CREATION, 40073, nullptr},
    {1, CREATION, 490, nullptr},
    {1, CREATION, 345, nullptr},
    {1, CREATION, 459, nullptr},
    {1, CREATION, 346, nullptr},
    {1, PAIR | MORPH_SINGLE, 40081, nullptr},
    {1, CREATION, -1, "__Owned_______"},
    {1, CREATION, 40100, nullptr},
    {1, CREATION, 40101, nullptr},
    {1, CREATION, 40102, nullptr},
    {1, CREATION, 40103, nullptr},
    {1, CREATION, -1, "__Added________"},
    {1, CREATION, 40215, nullptr},
    {1, CREATION | VEGETALS, -1, "__Vegetaux_____"},
    {1, CREATION | VEGETALS, 40206, nullptr},

    {0, OBJECT, -1, "___Edit___________"},
    {0, CREATION | ADDEDS | VEGETALS, 40086, nullptr},
    {0, OBJECT | VEGETALS | LIGHTS, 40110, nullptr},
    {0, OBJECT, -1, "Edition"},
    {1, OBJECT, -1, "__Transformations__"},
    {1, OBJECT, -1, "Rotation"},
    {2, OBJECT, 40024, nullptr},
    {2, OBJECT, 40020, nullptr},
    {2, OBJECT, 40022, nullptr},
    {2, OBJECT, 40195, nullptr},
    {2, OBJECT, 40196, nullptr},
    {2, OBJECT, 40197, nullptr},
    {2, OBJECT, 40112, nullptr},
    {2, OBJECT, 40092, nullptr},
    {2, OBJECT, 40093, nullptr},
    {2, OBJECT, 40198, nullptr},
    {2, OBJECT, 40199, nullptr},
    {2, OBJECT, 40200, nullptr},
    {2, OBJECT, -1, "_Commands___"},
    {2, OBJECT, 292, nullptr},
    {2, OBJECT, 293, nullptr},
    {1, OBJECT, -1, "Scale"},
    {2, OBJECT, 40038, nullptr},
    {2, OBJECT, 40123, nullptr},
    {2, OBJECT, 40168, nullptr},
    {2, OBJECT, 40125, nullptr},
    {2, OBJECT, 40124, nullptr},
    {2, OBJECT, 448, nullptr},
    {1, OBJECT, -1, "Align"},
    {2, OBJECT, 40225, nullptr},
    {2, OBJECT, 40226, nullptr},
    {2, OBJECT, 40227, nullptr},
    {2, OBJECT, 347, nullptr},
    {2, OBJECT, 348, nullptr},
    {2, OBJECT, 349, nullptr},
    {1, OBJECT, -1, "Flip"},
    {2, OBJECT, 246, nullptr},
    {2, OBJECT, 247, nullptr},
    {2, OBJECT, 248, nullptr},
    {1, OBJECT, -1, "___Misc__________"},
    {1, OBJECT, 287, nullptr},
    {0, OBJECT, -1, "Vertex ops"},
    {1, OBJECT, 40208, nullptr},
    {1, OBJECT, 266, nullptr},
    {1, OBJECT, 268, nullptr},
    {0, OBJECT, -1, "Face ops"},
    {1, OBJECT, 608, nullptr},
    {1, OBJECT, 40152, nullptr},
    {1, OBJECT, 40117, nullptr},
    {1, OBJECT, 40183, nullptr},
    {1, OBJECT, 40155, nullptr},
    {1, OBJECT, 230, nullptr},

    {0, OBJECT, -1, "___Operations_____"},
    {0, OBJECT, -1, "Operations"},
    {1, PAIRS, -1, "__Volume,etc____"},
    {1, PAIRS, 40034, nullptr},
    {1, PAIRS, 40035, nullptr},
    {1, PAIRS, 324, nullptr},
    {1, PAIRS, 40119, nullptr},
    {1, PAIRS, 325, nullptr},
    {1, PAIRS, 629, nullptr},
    {1, PAIRS, -1, "__Machine_______"},
    {1, OBJECT, 40085, nullptr},
    {1, OBJECT, 305, nullptr},
    {1, OBJECT, 351, nullptr},
    {1, OBJECT, 297, nullptr},
    {1, OBJECT, 40151, nullptr},
    {1, OBJECT, 40210, nullptr},
    {1, OBJECT, 519, nullptr},
    {1, OBJECT, 40153, nullptr},
    {1, OBJECT, 265, nullptr},
    {1, OBJECT, 263, nullptr},
    {1, OBJECT, 250, nullptr},
    {1, OBJECT, 40126, nullptr},
    {1, OBJECT, -1, "__Misc___________"},
    {1, OBJECT, 40165, nullptr},
    {1, WORLD, 264, nullptr},
    {1, WORLD & ~FRAMES_PAIR, 285, nullptr},
    {1, OBJECT, 40089, nullptr},
    {1, OBJECT, 486, nullptr},
    {1, OBJECT, 307, nullptr},
    {1, OBJECT, 308, nullptr},
    {1, OBJECT, 309, nullptr},
    {1, OBJECT, 310, nullptr},
    {0, WORLD, -1, "Procedural Mesh"},
    {1, WORLD, -1, "__Procedure_____"},
    {1, WORLD, 504, nullptr},
    {1, WORLD, 505, nullptr},
    {1, WORLD, 506, nullptr},
    {1, WORLD, 507, nullptr},

    {0, OBJECT, -1, "__Painting_and_Mapping__"},
    {0, OBJECT, 40116, nullptr},
    {0, OBJECT, -1, "Mapper"},
    {1, OBJECT, 40157, nullptr},
    {1, OBJECT, 40217, nullptr},
    {1, OBJECT, 40221, nullptr},
    {1, OBJECT, 40216, nullptr},
    {1, OBJECT, 40220, nullptr},
    {1, OBJECT, -1, "__Object specific__"},
    {1, OBJECT, 249, nullptr},
    {1, OBJECT, 270, nullptr},
    {1, OBJECT, -1, "__Op\xE9rations____"},
    {1, OBJECT, 276, nullptr},
    {1, WORLD, 289, nullptr},
    {0, PAIRS, -1, "Painter"},
    {1, PAIRS, 271, nullptr},

    {0, WORLD | ADDED, -1, "__Trees_Morph_____"},
    {0, WORLD, -1, "Biped / Quadriped"},
    {1, WORLD, -1, "__Bones_____"},
    {1, WORLD, 40148, nullptr},
    {1, WORLD, 550, nullptr},
    {1, WORLD, 40137, nullptr},
    {1, WORLD, 284, nullptr},
    {1, WORLD, 338, nullptr},
    {0, FRAMES_PAIR | FRAMES_SINGLE, 269, nullptr},
    {0, MORPH_PAIR | MORPH_SINGLE, 241, nullptr},
    {0, MORPH_PAIR | MORPH_SINGLE | ADDED, 239, nullptr},

    {0, ADDEDS | LIT_ADDED, -1, "__Sets___________"},
    {0, ADDEDS | LIT_ADDED, -1, "Store"},
    {1, ADDEDS | LIT_ADDED, -1, "__ Sets___"},
    {1, ADDEDS | LIT_ADDED, 40184, nullptr},
    {1, ADDEDS | LIT_ADDED, 40185, nullptr},
    {1, ADDEDS | LIT_ADDED, 40186, nullptr},
    {1, ADDEDS | LIT_ADDED, 40187, nullptr},
    {0, ADDEDS | LIT_ADDED, -1, "Read"},
    {1, ADDEDS | LIT_ADDED, 40189, nullptr},
    {1, ADDEDS | LIT_ADDED, 40190, nullptr},
    {1, ADDEDS | LIT_ADDED, 40191, nullptr},
    {1, ADDEDS | LIT_ADDED, 40192, nullptr},
    {0, ADDEDS, -1, "Physic"},
    {1, ADDEDS, 244, nullptr},
    {1, ADDEDS, 243, nullptr},
    {1, ADDEDS, 281, nullptr},
    {1, ADDEDS, 282, nullptr},
    {0, ADDEDS, -1, "Script"},
    {1, ADDEDS, 354, nullptr},

    {0, OBJECT, -1, "__Misc____________"},
    {0, OBJECT, 40150, nullptr},
    {0, OBJECT, 40120, nullptr},
    {0, OBJECT, 40166, nullptr},
    {0, OBJECT, 304, nullptr},
    {0, WORLD, 315, nullptr},
    {0, WORLD, 316, nullptr},
    {0, WORLD, 261, nullptr},
    {0, ADDEDS, 277, nullptr},
    {0, WORLD, -1, "Set"},
    {1, WORLD, -1, "__ Sets___"},
    {1, WORLD, 557, nullptr},
    {1, WORLD, 558, nullptr},
    {1, WORLD, 559, nullptr},

    {0, LIT, -1, "__Lightmaps_______"},
    {0, LIT, 40181, nullptr},

    {0, ALL & ~LIGHTS, -1, "__Additionnal______"},
    {0, CREATION | VEGETALS | LIT, 40121, nullptr},
    {0, ADDEDS, 496, nullptr},
    {0, VEGETALS, 478, nullptr},
    {0, VEGETALS, 327, nullptr},

    {0, OBJECT | LIT, -1, "__Infos___________"},
    {0, OBJECT | LIT, 40055, nullptr},

    {0, ALL, -1, "__Parameters_____"},
    {0, LIGHTS, -1, "__Lights______"},
    {0, LIGHTS, 0, nullptr},
    {0, ALL & ~LIGHTS, 40098, nullptr},
};

// Takes the rows of one depth, and what is below them as menus of their own.
std::vector<MenuItem> popupItems(const PopupRow*& row, int depth, PopupMenu popup) {
    std::vector<MenuItem> items;
    while (row != std::end(popupRows) && row->depth == depth) {
        const PopupRow& here = *row++;
        MenuItem made = here.command < 0 ? title(here.caption) : item(here.command, here.caption);
        if (row != std::end(popupRows) && row->depth > depth)
            made = menu(here.caption, popupItems(row, depth + 1, popup));
        if (here.menus & popup) items.push_back(std::move(made));
    }
    return items;
}

} // namespace

std::vector<MenuItem> mainMenuItems() {
    return {
        menu("Files", {title("__H.O.V.________"),
                       item(40084),
                       item(40003),
                       item(40004),
                       title("__Recents_______"),
                       menu("Recent Files", recentFileItems()),
                       title("__Importer______"),
                       menu("Import", {title("__File Format__"), item(40121, ".3D Import"),
                                       item(40121, ".3DS Import"), item(40121, ".PCB Import"),
                                       item(40121, ".X Import")}),
                       title("__Exporter______"),
                       menu("Export", {title("__File Format__"), item(40161), item(238), item(236),
                                       item(494), item(588)}),
                       title("__Screenshots___"),
                       menu("Images", {title("__Screen______"), item(565), item(574), item(575),
                                       item(578), item(579), item(633), item(634)}),
                       title("__Export VIDEO__"),
                       item(581),
                       item(612),
                       title("__Others________"),
                       item(502),
                       item(508),
                       item(510),
                       item(532),
                       title("__Quit__________"),
                       item(40001)}),
        menu("Edit", {title("__Select______"), item(516), item(515), item(628), item(470),
                      item(602), item(509), title("__Various_____"), item(614)}),
        menu("World Objects",
             {title("__General_________________________"), item(301), item(302),
              title("__Texture mapping_________________"), item(441), item(40088),
              title("__Properties_______________________"), item(543),
              title("__Misc___________________________"), item(40166), item(40156),
              title("__Object stuffs_____________________"), item(534), item(535), item(536),
              item(537), title("__Special Processing________________"), item(549)}),
        menu("Additionnals",
             {title("__Added spec.______________"), item(476), item(473), item(474), item(501),
              item(500), title("__Added Misc._______________"), item(513)}),
        menu("Textures", {title("__Import_______"), item(40082), item(40118),
                          title("__Textures_____"), item(40083)}),
        menu("Bank", {title("__Bank load___"), item(40172), item(40173), item(40174), item(40175),
                      title("__Get________"), item(254), item(258), item(259), item(260)}),
        menu("Lighting",
             {title("__Colors____________"), item(40171), item(40207), item(40178),
              title("__Daylight Vector_____"), item(40228), item(322), item(319), item(320)}),
        menu("Script", {title("__Scene Scripts______"), item(453), item(616), item(601), item(541),
                        title("__Generation Scripts__"), item(40002),
                        title("__Artish mesh scripts__"), item(492), title("__Misc_____________"),
                        item(523), title("__Scene info________"), item(451)}),
        menu("View", {title("__Toggles________"), item(569), item(570), item(571),
                      title("__Camera________"), item(587), item(615), title("__Rendering______"),
                      item(603), item(604)}),
        menu("Options", {item(296)}),
        menu("Ants", {item(40223)}),
        menu("?", {item(340), item(635), item(555), title("\x97\x97\x97\x97\x97\x97\x97\x97"),
                   item(595), item(40229)}),
    };
}

std::vector<MenuItem> recentFileItems() {
    std::vector<MenuItem> items{title("__six last recent files______________________________")};
    for (int i = 0; i < int(settings.recentFiles.size()); ++i) {
        const std::string& path = settings.recentFiles[i];
        items.push_back(item(1464 + i, path.empty() ? "<none>" : path.c_str()));
    }
    return items;
}

std::vector<MenuItem> popupMenuItems(PopupMenu popup) {
    const PopupRow* row = popupRows;
    return popupItems(row, 0, popup);
}

} // namespace korvane
