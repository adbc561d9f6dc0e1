#include "app/menus.h"

#include <optional>

#include "app/commands.h"
#include "editor/command_ids.h"
#include "editor/settings.h"

namespace korvane {
namespace {

using Id = CommandId;

MenuItem title(const char* caption) { return {.caption = caption, .id = -1, .enabled = false}; }

MenuItem menu(const char* caption, std::vector<MenuItem> items) {
    return {.caption = caption, .id = -1, .items = std::move(items)};
}

MenuItem item(Id id, const char* caption = nullptr) {
    const Command& command = rowOfCommand(id);
    return {.caption = caption ? caption : command.caption,
            .id = int(id),
            .enabled = bool(command.run),
            .shortcut = keyName(command.key)};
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
    std::optional<Id> command;     // none: a title, or a menu when deeper rows follow
    const char* caption = nullptr; // else the command's own
};

const PopupRow popupRows[] = {
    // A heading lies under the pointer, so that a second click takes nothing back.
    {0, CREATION | ADDEDS | VEGETALS, {}, "___New__________"},
    {0, CREATION | ADDEDS | VEGETALS, Id::undo},
    {0, CREATION | VEGETALS, {}, "Create"},
    {1, CREATION, {}, "__Primitives_____"},
    {1, CREATION, Id::createCube},
    {1, CREATION, Id::createSphere},
    {1, CREATION, Id::createTriangleSphere},
    {1, CREATION, Id::createCylinder},
    {1, CREATION, Id::createCone},
    {1, CREATION, Id::createTorus},
    {1, CREATION, Id::createPrism},
    {1, CREATION, Id::createGrid},
    {1, CREATION, Id::createArc},
    {1, CREATION, Id::createHalfPipe},
    {1, CREATION, Id::createTunnel},
    {1, CREATION, Id::createStairs},
    {1, CREATION, Id::createTurningStairs},
    {1, CREATION, Id::artistMesh},
    {1, CREATION, Id::createMetaball},
    {1, CREATION, Id::createSubMetaball},
    {1, CREATION, Id::compileMetaballs},
    {1, PAIR | MORPH_SINGLE, Id::intersection},
    {1, CREATION, {}, "__Owned_______"},
    {1, CREATION, Id::createFromBank1},
    {1, CREATION, Id::createFromBank2},
    {1, CREATION, Id::createFromBank3},
    {1, CREATION, Id::createFromBank4},
    {1, CREATION, {}, "__Added________"},
    {1, CREATION, Id::createTag},
    {1, CREATION | VEGETALS, {}, "__Vegetaux_____"},
    {1, CREATION | VEGETALS, Id::createVegetal},

    {0, OBJECT, {}, "___Edit___________"},
    {0, LIGHTS, {}, "__Lights______"},
    {0, OBJECT | VEGETALS | LIGHTS, Id::deleteSelection},
    {0, OBJECT, {}, "Edition"},
    {1, OBJECT, {}, "__Transformations__"},
    {1, OBJECT, {}, "Rotation"},
    {2, OBJECT, Id::rotate90X},
    {2, OBJECT, Id::rotate90Y},
    {2, OBJECT, Id::rotate90Z},
    {2, OBJECT, Id::rotateMinus90X},
    {2, OBJECT, Id::rotateMinus90Y},
    {2, OBJECT, Id::rotateMinus90Z},
    {2, OBJECT, Id::rotate45X},
    {2, OBJECT, Id::rotate45Y},
    {2, OBJECT, Id::rotate45Z},
    {2, OBJECT, Id::rotateMinus45X},
    {2, OBJECT, Id::rotateMinus45Y},
    {2, OBJECT, Id::rotateMinus45Z},
    {2, OBJECT, {}, "_Commands___"},
    {2, OBJECT, Id::freeRotation},
    {2, OBJECT, Id::resetRotation},
    {1, OBJECT, {}, "Scale"},
    {2, OBJECT, Id::scaleDouble},
    {2, OBJECT, Id::scaleHalf},
    {2, OBJECT, Id::scaleThreeQuarters},
    {2, OBJECT, Id::scaleHundredfold},
    {2, OBJECT, Id::scaleHundredth},
    {2, OBJECT, Id::radialScale},
    {1, OBJECT, {}, "Align"},
    {2, OBJECT, Id::alignMinimumX},
    {2, OBJECT, Id::alignMinimumY},
    {2, OBJECT, Id::alignMinimumZ},
    {2, OBJECT, Id::alignMaximumX},
    {2, OBJECT, Id::alignMaximumY},
    {2, OBJECT, Id::alignMaximumZ},
    {1, OBJECT, {}, "Flip"},
    {2, OBJECT, Id::flipX},
    {2, OBJECT, Id::flipY},
    {2, OBJECT, Id::flipZ},
    {1, OBJECT, {}, "___Misc__________"},
    {1, OBJECT, Id::resetReflectionPlanes, "Reset reflection"},
    {1, OBJECT, Id::scaleScene},
    {0, OBJECT, {}, "Vertex ops"},
    {1, OBJECT, Id::mergeVerticesToSingle},
    {1, OBJECT, Id::splitEdges},
    {1, OBJECT, Id::duplicateVertices},
    {0, OBJECT, {}, "Face ops"},
    {1, OBJECT, Id::extrudeFaces},
    {1, OBJECT, Id::deleteFaces},
    {1, OBJECT, Id::tesselate, "Tesselate Faces"},
    {1, OBJECT, Id::setFacesTexture},
    {1, OBJECT, Id::setGroundTexture},
    {1, OBJECT, Id::setReflection},
    {1, OBJECT, Id::setTransparency},

    {0, OBJECT, {}, "___Operations_____"},
    {0, OBJECT, {}, "Operations"},
    {1, PAIRS, {}, "__Volume,etc____"},
    {1, PAIRS, Id::booleanAdd},
    {1, PAIRS, Id::booleanSub},
    {1, PAIRS, Id::booleanSplit},
    {1, PAIRS, Id::merge},
    {1, PAIRS, Id::close},
    {1, PAIRS, Id::flatten},
    {1, PAIRS, {}, "__Machine_______"},
    {1, OBJECT, Id::optimize},
    {1, OBJECT, Id::rebuild},
    {1, OBJECT, Id::mergeCloserVertices},
    {1, OBJECT, Id::reduce},
    {1, OBJECT, Id::tesselate},
    {1, OBJECT, Id::tesselateRound},
    {1, OBJECT, Id::bevel},
    {1, OBJECT, Id::linear},
    {1, OBJECT, Id::linearMesh},
    {1, OBJECT, Id::linearApprox},
    {1, OBJECT, Id::smoothNormals},
    {1, OBJECT, Id::invertNormals},
    {1, OBJECT, {}, "__Misc___________"},
    {1, OBJECT, Id::duplicate},
    {1, WORLD, Id::detach},
    {1, WORLD, Id::addToSelected},
    {1, OBJECT, Id::center},
    {1, OBJECT, Id::bound},
    {1, OBJECT, Id::replaceByBank1},
    {1, OBJECT, Id::replaceByBank2},
    {1, OBJECT, Id::replaceByBank3},
    {1, OBJECT, Id::replaceByBank4},
    {0, WORLD, {}, "Procedural Mesh"},
    {1, WORLD, {}, "__Procedure_____"},
    {1, WORLD, Id::addBankDetails1},
    {1, WORLD, Id::addBankDetails2},
    {1, WORLD, Id::addBankDetails3},
    {1, WORLD, Id::addBankDetails4},

    {0, OBJECT, {}, "__Painting_and_Mapping__"},
    {0, OBJECT, Id::setTexture},
    {0, OBJECT, {}, "Mapper"},
    {1, OBJECT, Id::mapAutomatically},
    {1, OBJECT, Id::mapPlanar},
    {1, OBJECT, Id::mapPlanarBound},
    {1, OBJECT, Id::mapSpherical},
    {1, OBJECT, Id::mapCylindrical},
    {1, OBJECT, {}, "__Object specific__"},
    {1, OBJECT, Id::mapCharacter},
    {1, OBJECT, Id::mapForPainting},
    {1, OBJECT, {}, "__Op\xE9rations____"},
    {1, OBJECT, Id::projectMapping},
    {1, WORLD, Id::scaleSceneMapping},
    {0, PAIRS, {}, "Painter"},
    {1, PAIRS, Id::pasteTexture},

    {0, OBJECT, {}, "__Trees_Morph_____"},
    {0, WORLD, {}, "Biped / Quadriped"},
    {1, WORLD, {}, "__Bones_____"},
    {1, WORLD, Id::newBiped},
    {1, WORLD, Id::newQuadruped},
    {1, WORLD, Id::treeWeights},
    {1, WORLD, Id::pokeBone},
    {1, WORLD, Id::deleteSkeleton},
    {0, FRAMES_PAIR | FRAMES_SINGLE, Id::compileMorphObject},
    {0, MORPH_PAIR | MORPH_SINGLE, Id::convertToBones},
    {0, MORPH_PAIR | MORPH_SINGLE | ADDEDS, Id::getKeyMorph},

    {0, ADDEDS | LIT_ADDED, {}, "__Sets___________"},
    {0, ADDEDS | LIT_ADDED, {}, "Store"},
    {1, ADDEDS | LIT_ADDED, {}, "__ Sets___"},
    {1, ADDEDS | LIT_ADDED, Id::storePosition1},
    {1, ADDEDS | LIT_ADDED, Id::storePosition2},
    {1, ADDEDS | LIT_ADDED, Id::storePosition3},
    {1, ADDEDS | LIT_ADDED, Id::storePosition4},
    {0, ADDEDS | LIT_ADDED, {}, "Read"},
    {1, ADDEDS | LIT_ADDED, Id::readPosition1},
    {1, ADDEDS | LIT_ADDED, Id::readPosition2},
    {1, ADDEDS | LIT_ADDED, Id::readPosition3},
    {1, ADDEDS | LIT_ADDED, Id::readPosition4},
    {0, ADDEDS, {}, "Physic"},
    {1, ADDEDS, Id::physicLink},
    {1, ADDEDS, Id::staticPhysicLink},
    {1, ADDEDS, Id::deformable},
    {1, ADDEDS, Id::deformableWind},
    {0, ADDEDS, {}, "Script"},
    {1, ADDEDS, Id::selectionContext},

    {0, OBJECT, {}, "__Misc____________"},
    {0, OBJECT, Id::apply},
    {0, OBJECT, Id::resetTags},
    {0, OBJECT, Id::purify},
    {0, WORLD, Id::purifyLarge},
    {0, WORLD, Id::purifyExtraLarge},
    {0, WORLD, {}, "Set"},
    {1, WORLD, {}, "__ Sets___"},
    {1, WORLD, Id::setEmpty},
    {1, WORLD, Id::setPlain},
    {1, WORLD, Id::setExterior},

    {0, LIT, {}, "__Lightmaps_______"},
    {0, LIT, Id::viewLightmaps},

    {0, ALL & ~LIGHTS, {}, "__Additionnal______"},
    {0, WORLD, Id::convertToAdded},
    {0, ADDEDS, Id::convertToWorld},
    {0, CREATION | VEGETALS | LIT, Id::importModel},
    {0, ADDEDS, Id::getToReplicate},
    {0, VEGETALS, Id::getVegetalToPose},
    {0, VEGETALS, Id::detachLeaves},

    {0, OBJECT | LIT, {}, "__Infos___________"},
    {0, OBJECT | LIT, Id::attributes},

    {0, ALL, {}, "__Parameters_____"},
    {0, LIGHTS, Id::lightParameters},
    {0, ALL & ~LIGHTS, Id::generatedParameters},
};

// The lines of a menu keep their places whatever else is selected: those for another state are
// grey.
unsigned menusWithTheSameLines(PopupMenu popup) {
    return popup & WORLD ? WORLD : popup & ADDEDS ? ADDEDS : popup;
}

// Takes the rows of one depth, and what is below them as menus of their own.
std::vector<MenuItem> popupItems(const PopupRow*& row, int depth, PopupMenu popup) {
    std::vector<MenuItem> items;
    while (row != std::end(popupRows) && row->depth == depth) {
        const PopupRow& here = *row++;
        MenuItem made = here.command ? item(*here.command, here.caption) : title(here.caption);
        if (row != std::end(popupRows) && row->depth > depth)
            made = menu(here.caption, popupItems(row, depth + 1, popup));
        if (!(here.menus & popup)) made.enabled = false;
        if (here.menus & menusWithTheSameLines(popup)) items.push_back(std::move(made));
    }
    return items;
}

} // namespace

std::vector<MenuItem> mainMenuItems() {
    return {
        menu("Files",
             {title("__H.O.V.________"),
              item(Id::newScene),
              item(Id::loadScene),
              item(Id::saveScene),
              title("__Recents_______"),
              menu("Recent Files", recentFileItems()),
              title("__Importer______"),
              menu("Import",
                   {title("__File Format__"), item(Id::importModel, ".3D Import"),
                    item(Id::importModel, ".3DS Import"), item(Id::importModel, ".PCB Import"),
                    item(Id::importModel, ".X Import")}),
              title("__Exporter______"),
              menu("Export", {title("__File Format__"), item(Id::export3d), item(Id::export3ds),
                              item(Id::exportAsc), item(Id::exportPcb), item(Id::exportX)}),
              title("__Screenshots___"),
              menu("Images",
                   {title("__Screen______"), item(Id::pictureRayCast), item(Id::pictureDepth),
                    item(Id::pictureNormals), item(Id::pictureMapping), item(Id::pictureColours),
                    item(Id::pictureStereoGreen), item(Id::pictureStereoBlue)}),
              title("__Export VIDEO__"),
              item(Id::movieRayCast),
              item(Id::movieRendering),
              title("__Others________"),
              item(Id::exportErl),
              item(Id::exportTri),
              item(Id::exportSwf),
              item(Id::exportMap),
              title("__Quit__________"),
              item(Id::exit)}),
        menu("Edit",
             {title("__Select______"), item(Id::selectAllWorld), item(Id::selectAllAdded),
              item(Id::invertSelection), item(Id::selectWorldByName), item(Id::selectAddedByName),
              item(Id::selectAddedByScript), title("__Various_____"), item(Id::packPreprocessing)}),
        menu("World Objects",
             {title("__General_________________________"), item(Id::setNames),
              item(Id::eliminateDegenerateFaces), title("__Texture mapping_________________"),
              item(Id::setWorldTexture), item(Id::mapAllAutomatically),
              title("__Properties_______________________"), item(Id::setPlanesToReflection),
              title("__Misc___________________________"), item(Id::resetReflectionPlanes),
              item(Id::resetReflectionFaces), title("__Object stuffs_____________________"),
              item(Id::gridFromBank1), item(Id::gridFromBank2), item(Id::gridFromBank3),
              item(Id::gridFromBank4), title("__Special Processing________________"),
              item(Id::replaceByBankGrid)}),
        menu("Additionnals",
             {title("__Added spec.______________"), item(Id::setAllDynamic), item(Id::setAllFixed),
              item(Id::setAllUnbreakable), item(Id::setAllBox), item(Id::setAllMesh),
              title("__Added Misc._______________"), item(Id::resetAddedScripts)}),
        menu("Textures", {title("__Import_______"), item(Id::loadTexture), item(Id::loadBumpMap),
                          title("__Textures_____"), item(Id::textureModifier)}),
        menu("Bank",
             {title("__Bank load___"), item(Id::loadBank1), item(Id::loadBank2),
              item(Id::loadBank3), item(Id::loadBank4), title("__Get________"), item(Id::getBank1),
              item(Id::getBank2), item(Id::getBank3), item(Id::getBank4)}),
        menu("Lighting",
             {title("__Colors____________"), item(Id::ambientColour), item(Id::dayLightColour),
              item(Id::lightColour), title("__Daylight Vector_____"), item(Id::setDayLightVector),
              item(Id::cameraFromDayLight), item(Id::backupDayLightVector),
              item(Id::restoreDayLightVector)}),
        menu("Script",
             {title("__Scene Scripts______"), item(Id::editScript), item(Id::compileScript),
              item(Id::debugScript), item(Id::scriptParameters), title("__Generation Scripts__"),
              item(Id::editJournal), title("__Artish mesh scripts__"), item(Id::artistMeshConfig),
              title("__Misc_____________"), item(Id::scriptsOverview),
              title("__Scene info________"), item(Id::editComment)}),
        menu("View",
             {title("__Toggles________"), item(Id::dontDrawAbove), item(Id::dontDrawBehind),
              item(Id::drawAll), title("__Camera________"), item(Id::fitObject), item(Id::fitScene),
              title("__Rendering______"), item(Id::drawSolid), item(Id::drawWireframe)}),
        menu("Options", {item(Id::settings)}),
        menu("Ants", {item(Id::antsSetup)}),
        menu("?", {item(Id::help), item(Id::tutorials), item(Id::advices),
                   title("\x97\x97\x97\x97\x97\x97\x97\x97\x97\x97\x97"), item(Id::website),
                   item(Id::about)}),
    };
}

std::vector<MenuItem> recentFileItems() {
    std::vector<MenuItem> items{title("__six last recent files______________________________")};
    for (int i = 0; i < int(settings.recentFiles.size()); ++i) {
        const std::string& path = settings.recentFiles[i];
        items.push_back(item(Id(int(Id::recentFile1) + i), path.empty() ? "<none>" : path.c_str()));
    }
    return items;
}

std::vector<MenuItem> popupMenuItems(PopupMenu popup) {
    const PopupRow* row = popupRows;
    return popupItems(row, 0, popup);
}

} // namespace korvane
