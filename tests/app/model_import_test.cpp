// Models come in by the two dialogs, by dropping and by the journal.
#include "../formats/models/sample_models.h"
#include "app/commands.h"
#include "app/open_file.h"
#include "app/scene_files.h"
#include "core/box.h"
#include "core/object_kinds.h"
#include "dialogs/file_browser.h"
#include "editing/bank_commands.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/scene_path.h"
#include "formats/models/export_model.h"
#include "modeller.h"
#include "modelling/primitives.h"
#include "platform/formatted.h"
#include "platform/windows1252.h"

namespace korvane {
namespace {

using namespace sample_models;

constexpr int fileList = 1021, groupList = 1026;

class ModelImport : public Modeller {
protected:
    void SetUp() override {
        Modeller::SetUp();
        browserFolder = folder;
        put("box.3ds", file3ds());
        put("hero.md2", fileMd2());
        put("puppet.pcb", pcbFile(chunksPcb()));
    }

    std::string put(const std::string& name, const Bytes& bytes) {
        EXPECT_TRUE(writeFile(folder + '/' + name, bytes));
        return folder + '/' + name;
    }

    void pickAndImport(const std::string& file, const std::vector<std::string>& buttons) {
        user.expect("Mesh Importer", [=](OpenDialog& dialog) {
            dialog.doubleClick(fileList, file);
            for (const std::string& button : buttons) dialog.press(button);
            dialog.press("Import");
        });
        runCommand(CommandId::importModel);
    }

    static std::vector<std::string> describeScene() {
        std::vector<std::string> lines;
        for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
            for (const auto& object : *list) {
                const Vec3 p = object->position + object->vertices[0].localPosition;
                lines.push_back(formatted("%s %u %ld,%ld,%ld", object->name.c_str(),
                                          object->faceCount(), std::lround(p.x), std::lround(p.y),
                                          std::lround(p.z)));
            }
        return lines;
    }
};

TEST_F(ModelImport, EveryWayInIsOneUndoStepAndIsReplayedByItsLines) {
    (*appendToScene(theScene.worldObjects, buildTexturedBoxMesh(1, 1, 1)))->position = {100, 0, 0};
    editor.currentObjectIndex = editor.secondObjectIndex = 0;
    const auto before = describeScene();
    const std::string added = "WOA n\xB0";
    const struct {
        const char* file;
        std::vector<std::string> buttons, made;
    } cases[] = {
        {"box.3ds", {"All"}, {"Object 0 : (3,2) 2 101,-3,2"}},
        {"box.3ds", {"All", "Added"}, {added + "0 2 101,-3,2"}},
        {"puppet.pcb", {"All"}, {"two 1 11,-3,2", "one 1 11,-3,2"}},
        {"puppet.pcb", {"All", "Merge All"}, {"puppet 2 11,-3,2"}},
        {"puppet.pcb", {"All", "Added"}, {added + "0 1 12,0,0", added + "1 1 11,-3,2"}},
    };
    for (const auto& [file, buttons, made] : cases) {
        auto expected = before;
        expected.insert(expected.end(), made.begin(), made.end());
        pickAndImport(file, buttons);
        EXPECT_EQ(describeScene(), expected);
        const auto lines = macroCommands();
        ASSERT_TRUE(undoLastCommand());
        EXPECT_EQ(describeScene(), before);
        EXPECT_EQ(theScene.animation.keyCount, 0);

        for (const std::string& line : lines)
            if (line.starts_with("IMPORT3D")) static_cast<void>(executeMacroLine(line));
        EXPECT_EQ(describeScene(), expected);
        ASSERT_TRUE(undoLastCommand());
    }
}

TEST_F(ModelImport, AReplayTellsGroupsOfOneNameApart) {
    for (const char* name : {"CUBE", "", "a  b", ":-)"}) {
        Object left = buildTexturedBoxMesh(2, 2, 2), right = buildTexturedBoxMesh(2, 2, 2);
        left.name = right.name = name;
        right.position.x = 50;
        ASSERT_TRUE(
            exportModelFile(folder + "/twins a) b.pcb", {{&left, &right}}, ModelFormat::pcb, {}));
        user.expect("Mesh Importer", [](OpenDialog& dialog) {
            dialog.doubleClick(fileList, "twins a) b.pcb");
            dialog.choose(groupList, 0);
            dialog.press("Import");
        });
        runCommand(CommandId::importModel);
        const auto imported = describeScene();
        const auto lines = macroCommands();
        ASSERT_TRUE(undoLastCommand());
        for (const std::string& line : lines) static_cast<void>(executeMacroLine(line));
        EXPECT_EQ(describeScene(), imported) << name;
        ASSERT_TRUE(undoLastCommand()) << name;
    }
}

TEST_F(ModelImport, AnEditedJournalFindsFilesAndGroupsInAnyAlphabet) {
    const std::string table = "\xD1\x81\xD1\x82\xD0\xBE\xD0\xBB"; // four letters each
    const std::string chair = "\xD1\x81\xD1\x82\xD1\x83\xD0\xBB";
    Object first = buildTexturedBoxMesh(2, 2, 2), second = buildTexturedBoxMesh(4, 4, 4);
    first.name = table;
    second.name = chair;
    browserFolder = folder + '/' + table + "\xC2\xA0" + '2'; // a blank that does not break
    ASSERT_TRUE(makeFolder(browserFolder));
    ASSERT_TRUE(
        exportModelFile(browserFolder + "/room.pcb", {{&first, &second}}, ModelFormat::pcb));
    user.expect("Mesh Importer", [](OpenDialog& dialog) {
        dialog.doubleClick(fileList, "room.pcb");
        dialog.choose(groupList, 0);
        dialog.press("Import");
    });
    runCommand(CommandId::importModel);
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    const Vec3 corner = theScene.worldObjects[0]->vertices[0].localPosition;
    user.expect("Script Edit", [](OpenDialog& dialog) {
        dialog.type(1000, dialog.text(1000) + "ATTR 1\n");
        dialog.press("Replay");
    });
    runCommand(CommandId::editJournal);
    settle();
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    EXPECT_EQ(theScene.worldObjects[0]->vertices[0].localPosition, corner) << "the chair";
    EXPECT_EQ(theScene.worldObjects[0]->attribute, kindPlain);
}

TEST_F(ModelImport, APanelFindsGroupsWhoseNamesHaveAccents) {
    Object door = buildTexturedBoxMesh(2, 2, 2);
    door.name = "T\xC3\xBCr"; // as newer programs write it
    ASSERT_TRUE(exportModelFile(folder + "/door.pcb", {{&door}}, ModelFormat::pcb, {}));
    pickAndImport("door.pcb", {"All"});
    ASSERT_EQ(theScene.worldObjectCount(), 1);
    const auto lines = macroCommands();
    ASSERT_TRUE(undoLastCommand());
    for (const std::string& line : lines) static_cast<void>(executeMacroLine(windows1252Of(line)));
    EXPECT_EQ(theScene.worldObjectCount(), 1);
}

TEST_F(ModelImport, FiguresBringTheirFramesOrTheirBones) {
    user.expect("Mesh Importer", [](OpenDialog& dialog) {
        dialog.doubleClick(fileList, "hero.md2");
        dialog.choose(groupList, 1); // both frames have one name
        dialog.press("Import");
    });
    runCommand(CommandId::importModel);
    EXPECT_EQ(theScene.worldObjects.at(0)->frameCount(), 2u);
    EXPECT_NEAR(theScene.worldObjects[0]->vertices[0].localPosition.x, .15f, 1e-6);

    pickAndImport("puppet.pcb", {"All"});
    const SceneObject& puppet = *theScene.worldObjects.at(1);
    EXPECT_EQ(puppet.boneNodes.size(), 2u);
    EXPECT_EQ(puppet.attribute, kindExterior);
    EXPECT_EQ(puppet.faces[0].indices[1], 1u) << "a body shows the other side of its faces";

    takeDroppedFiles({folder + "/hero.md2"});
    EXPECT_EQ(theScene.addedObjectCount(), 1);
}

TEST_F(ModelImport, WhatComesWhileAddedObjectsAreEditedStandsAtTheCurrentOne) {
    for (const float x : {0, 10, 20}) {
        ASSERT_TRUE(appendToScene(theScene.worldObjects, buildTexturedBoxMesh(1, 1, 1)));
        theScene.worldObjects.back()->position = {x, 0, 0};
        Object tag = buildTexturedBoxMesh(1, 1, 1);
        tag.position = {x, 0, 100};
        makeCurrent(**appendToScene(theScene.addedObjects, std::move(tag)));
    }
    editor.currentObjectIndex = 1;
    pickAndImport("box.3ds", {"All", "Added"});
    EXPECT_EQ(theScene.addedObjects.at(3)->position, (Vec3{10, 0, 100}));

    pickAndImport("box.3ds", {"All", "Select Objects"});
    EXPECT_GT(theScene.worldObjects.at(3)->position.z, 90) << "also when it is selected then";
    EXPECT_TRUE(theScene.worldObjects[3]->selected && !theScene.worldObjects[2]->selected);
}

TEST_F(ModelImport, AllFilesOfADropArrive) {
    const Bytes picture = *readFile(folder + "/textures/planks.png");
    const auto drop = [&](const std::vector<std::string>& names) {
        std::vector<std::string> files;
        for (const std::string& name : names) files.push_back(folder + '/' + name);
        takeDroppedFiles(files);
    };
    put("oak.png", picture);
    put("pine.png", picture);
    put("cut.x", fileX("7;"));
    user.expectMessage("cut.x");
    drop({"box.3ds", "oak.png", "cut.x", "hero.md2", "pine.png", "puppet.pcb", "hero.md2"});
    EXPECT_EQ(theScene.worldObjectCount(), 3);
    EXPECT_EQ(theScene.addedObjectCount(), 2);
    EXPECT_TRUE(theScene.textureSlots[1].used);
    EXPECT_EQ(undoCount(), 1);

    ASSERT_TRUE(saveOpenScene(folder + "/level.hov", {}));
    drop({"box.3ds", "level.hov"});
    EXPECT_EQ(theScene.worldObjectCount(), 4) << "the scene first";
    user.expectMessage("one scene");
    drop({"level.hov", "box.3ds", "level.hov"});
}

TEST_F(ModelImport, TheTitleNamesAModelAndTheSceneKeepsItsFile) {
    user.expectMessage("oak.PNG");
    takeDroppedFiles({folder + "/puppet.pcb"});
    EXPECT_EQ(titlePath, folder + "/puppet.pcb");
    EXPECT_EQ(currentScenePath, "");

    const Object crate = buildTexturedBoxMesh(2, 2, 2);
    const std::string path = folder + "/crate.3d";
    ASSERT_TRUE(exportModelFile(path, {{&crate}}, ModelFormat::vek3d, {}));
    endModeller();
    ASSERT_TRUE(startModeller(path));
    EXPECT_EQ(titlePath, path);
    for (const auto& [command, name] :
         {std::pair(CommandId::export3d, "crate.3d"), std::pair(CommandId::exportPcb, "crate")}) {
        user.expect("Export", [name = name](OpenDialog& dialog) {
            EXPECT_EQ(dialog.text(1004), name);
            dialog.press("Forget");
        });
        runCommand(command);
    }
}

TEST_F(ModelImport, PicturesAreFoundBesideTheModelOrNamed) {
    browserFolder = folder + "/Data";
    user.expectMessage("oak.PNG");
    takeDroppedFiles({folder + "/box.3ds"});
    EXPECT_TRUE(theScene.textureSlots[0].isWhite);

    Bytes file = file3ds();
    const std::string jpeg = "jpg", gif = "gif";
    std::ranges::copy(gif, std::search(file.begin(), file.end(), jpeg.begin(), jpeg.end()));
    put("box.3ds", file);
    put("Oak.png", *readFile(folder + "/textures/planks.png"));
    takeDroppedFiles({folder + "/box.3ds"});
    const SceneObject& box = *theScene.worldObjects.at(1);
    EXPECT_EQ(box.faces[0].texture, 0);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "oak.PNG",
                        theScene.textureSlots[box.faces[1].texture].fileName);
}

// Each new object is white, and so are parts of many models.
TEST_F(ModelImport, WhatIsWhiteStaysWhiteBesideThePicturesOfAModel) {
    put("oak.png", *readFile(folder + "/textures/planks.png"));
    pickAndImport("box.3ds", {"All", "Import Textures"});
    EXPECT_TRUE(theScene.textureSlots[0].isWhite);
    EXPECT_EQ(theScene.worldObjects.at(0)->faces[0].texture, 0);
    EXPECT_EQ(theScene.worldObjects[0]->faces[1].texture, 1);
}

TEST_F(ModelImport, WhatIsRefusedChangesNothing) {
    user.expectMessage("cut.x");
    openFile(put("cut.x", fileX("7;")));
    EXPECT_EQ(undoCount(), 0);

    put("oak.png", *readFile(folder + "/textures/planks.png"));
    while (theScene.worldObjectCount() < maxSceneObjects - 1)
        ASSERT_TRUE(appendObject(theScene.worldObjects, Object()));
    user.expectMessage("puppet.pcb");
    openFile(folder + "/puppet.pcb");
    EXPECT_EQ(theScene.worldObjectCount(), maxSceneObjects - 1);
    EXPECT_FALSE(theScene.textureSlots[1].used);
}

TEST_F(ModelImport, TheImporterStaysOpenUntilAnObjectIsPicked) {
    ASSERT_TRUE(makeFolder(folder + "/models"));
    browserFolder = folder + "/models";
    put("cut.x", fileX("7;"));
    user.expect("Mesh Importer", [](OpenDialog& dialog) {
        dialog.choose(fileList, "..");
        dialog.press("Import"); // goes there
        dialog.doubleClick(fileList, "cut.x");
        dialog.choose(fileList, "box.3ds");
        dialog.press("Import"); // reads it
        dialog.press("Import");
        dialog.press("All");
        dialog.press("Import");
    });
    user.expect("Error", [](OpenDialog& dialog) {
        EXPECT_PRED_FORMAT2(testing::IsSubstring, "cut.x", dialog.allText());
        dialog.press("Ok");
    });
    user.expectMessage(nothingToDo().reason);
    runCommand(CommandId::importModel);
    EXPECT_EQ(theScene.worldObjectCount(), 1);
}

TEST_F(ModelImport, TheBankTakesOnlyTheFileThatWasRead) {
    const auto load = [&](const std::string& selected) {
        user.expect("Bank Importer", [=](OpenDialog& dialog) {
            dialog.doubleClick(fileList, "box.3ds");
            dialog.choose(groupList, 0);
            dialog.choose(fileList, selected);
            dialog.press("Align on top");
            dialog.press("Add to bank");
        });
        if (selected != "box.3ds") user.expectMessage(nothingToDo().reason);
        runCommand(CommandId::loadBank2);
    };
    load("puppet.pcb");
    EXPECT_FALSE(findBankObject(1));

    load("box.3ds");
    ASSERT_TRUE(findBankObject(1));
    editor.primitiveParams[1].reset();
    for (const std::string& line : std::vector(macroCommands()))
        static_cast<void>(executeMacroLine(line));
    ASSERT_TRUE(findBankObject(1));
    EXPECT_EQ(boundingBox(*findBankObject(1)).low.y, 0);
}

} // namespace
} // namespace korvane
