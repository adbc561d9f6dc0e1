#include <filesystem>

#include "formats/images/png.h"
#include "platform/files.h"
#include "render/textures.h"
#include "scene/bump_maps.h"
#include "scene/model_objects.h"
#include "scene/picture_files.h"
#include "scene/slot_pairs.h"
#include "scene/texture_loading.h"
#include "scene_test.h"

namespace korvane {

namespace {

PixelImage picture(uint32_t width, uint32_t height, std::array<uint8_t, 4> pixel) {
    PixelImage image;
    image.width = width;
    image.height = height;
    for (uint32_t i = 0; i < width * height; ++i)
        image.pixels.insert(image.pixels.end(), pixel.begin(), pixel.end());
    return image;
}

PixelImage translucent(PixelImage image) {
    image.hasAlpha = true;
    return image;
}

PixelImage grey(uint32_t width, uint32_t height, uint8_t value) {
    PixelImage image;
    image.width = width;
    image.height = height;
    image.grey = true;
    image.pixels.assign(size_t(width) * height, value);
    return image;
}

// Uncompressed, 24 bits, the lowest row first as most programs write it.
Bytes tgaFile(uint8_t width, const Bytes& bgr) {
    Bytes file{0, 0,  2, 0, 0, 0, 0, 0, 0, 0, 0, 0, width, 0, uint8_t(bgr.size() / 3 / width),
               0, 24, 0};
    file.insert(file.end(), bgr.begin(), bgr.end());
    return file;
}

std::array<uint8_t, 4> firstPixel(int slot) {
    const Bytes& pixels = theScene.textureSlots[slot].pixels;
    return {pixels[0], pixels[1], pixels[2], pixels[3]};
}

} // namespace

struct Textures : SceneTest {
    const std::string folder = testing::TempDir() + "korvane_textures/";

    void SetUp() override {
        SceneTest::SetUp();
        std::filesystem::create_directories(folder);
    }
    void TearDown() override {
        std::filesystem::remove_all(folder);
        SceneTest::TearDown();
    }
    std::string save(const PixelImage& image, const std::string& name = "picture.png") {
        EXPECT_TRUE(writePngFile(PngFilter::none, image, folder + name).ok());
        return folder + name;
    }
    bool deviceTextureHasAlpha(int slot) {
        const auto texture = findTexture(theRenderDevice, slot);
        return texture && texture->format() == FMT_A8R8G8B8;
    }
};

TEST_F(Textures, GetSidesThatArePowersOfTwo) {
    const struct {
        uint32_t width, height, textureWidth, textureHeight;
    } cases[]{{300, 200, 512, 256}, {1500, 100, 2048, 128}, {3000, 3000, 2048, 2048}, {1, 2, 1, 2}};
    for (const auto& c : cases) {
        ASSERT_TRUE(loadTextureIntoSlot(theScene, 3, save(grey(c.width, c.height, 9))).ok());
        const TextureSlot& slot = theScene.textureSlots[3];
        EXPECT_EQ(slot.width, c.textureWidth) << c.width;
        EXPECT_EQ(slot.height, c.textureHeight) << c.height;
        EXPECT_EQ(slot.pixels.size(), size_t(slot.width) * slot.height * 4);
    }
}

TEST_F(Textures, TakeTheirAlphaFromThePictureOrTheOpacity) {
    const struct {
        const char* what;
        PixelImage image;
        int opacity;
        std::array<uint8_t, 4> pixel;
        bool alphaTexture;
    } cases[]{
        {"opaque", picture(4, 4, {248, 0, 0, 3}), 100, {248, 0, 0, 255}, false},
        {"half", picture(4, 4, {248, 0, 0, 3}), 50, {248, 0, 0, 127}, true},
        {"own alpha", translucent(picture(4, 4, {201, 7, 9, 77})), 50, {201, 7, 9, 77}, true},
        {"clear nowhere", translucent(picture(4, 4, {201, 7, 9, 255})), 50, {201, 7, 9, 127}, true},
        {"grey", grey(4, 4, 136), 100, {136, 136, 136, 255}, false}};
    for (const auto& c : cases) {
        const auto slot = loadTextureFile(theScene, save(c.image), {.opacity = c.opacity});
        ASSERT_TRUE(slot.ok()) << slot.reason();
        EXPECT_EQ(firstPixel(*slot), c.pixel) << c.what;
        EXPECT_EQ(deviceTextureHasAlpha(*slot), c.alphaTexture) << c.what;

        reuploadTextureSlot(theScene, *slot); // as after painting
        EXPECT_EQ(firstPixel(*slot), c.pixel) << c.what;
        ASSERT_TRUE(buildTextureFromSlot(theScene, *slot, {.opacity = 20}));
        EXPECT_EQ(firstPixel(*slot)[3], c.pixel[3] == 77 ? 77 : 51) << c.what;
    }
}

TEST_F(Textures, AFailedLoadKeepsTheOldTextureAndTellsWhy) {
    const std::string good = save(picture(4, 4, {0, 248, 0, 255}));
    ASSERT_TRUE(loadTextureIntoSlot(theScene, 2, good).ok());
    ASSERT_TRUE(writeFile(folder + "text.png", Bytes(50, 'x')).ok());
    for (const char* name : {"text.png", "missing.png", "picture.doc"}) {
        const auto loaded = loadTextureIntoSlot(theScene, 2, folder + name);
        EXPECT_FALSE(loaded.ok());
        EXPECT_NE(loaded.reason().find(name), std::string::npos) << loaded.reason();
        EXPECT_EQ(theScene.textureSlots[2].fileName, good);
        EXPECT_FALSE(loadTextureFile(theScene, folder + name).ok());
        EXPECT_EQ(findFreeTextureSlot(theScene), 1);
    }
    for (TextureSlot& slot : theScene.textureSlots) slot.used = true;
    EXPECT_FALSE(loadTextureFile(theScene, good).ok());
}

TEST_F(Textures, ComeFromPicturesWithoutAFileToo) {
    const auto slot = addTextureFromImage(theScene, picture(4, 4, {0, 248, 0, 255}));
    ASSERT_TRUE(slot.ok()) << slot.reason();
    EXPECT_EQ(*slot, 1) << "the first free one";
    EXPECT_EQ(firstPixel(1), (std::array<uint8_t, 4>{0, 248, 0, 255}));

    // What would read or write elsewhere.
    const std::string file = save(picture(4, 4, {0, 248, 0, 255}));
    PixelImage tooShort = grey(64, 64, 9);
    tooShort.pixels.resize(64);
    for (const int none : {-1, 128, 500}) {
        EXPECT_FALSE(setTextureFromImage(theScene, none, grey(4, 4, 9)).ok()) << none;
        EXPECT_FALSE(loadTextureIntoSlot(theScene, none, file).ok()) << none;
        EXPECT_FALSE(setBumpMap(theScene, none, grey(4, 4, 9)).ok()) << none;
        EXPECT_FALSE(buildTextureFromSlot(theScene, none, {}).ok()) << none;
    }
    EXPECT_FALSE(setTextureFromImage(theScene, 1, tooShort).ok());
    EXPECT_FALSE(setBumpMap(theScene, 1, tooShort).ok());

    // In colour, each pixel is one height.
    ASSERT_TRUE(setBumpMap(theScene, 1, picture(2, 2, {100, 200, 50, 255})).ok());
    EXPECT_EQ(theScene.bumpMapSlots[1].pixels, Bytes(4, 155));

    for (TextureSlot& each : theScene.textureSlots) each.used = true;
    EXPECT_FALSE(addTextureFromImage(theScene, grey(4, 4, 9)).ok());
}

TEST_F(Textures, PaintingKeepsAlphaAndSettingsAndThePaintedPicture) {
    const TextureLook look{.opacity = 60, .overglowMode = 3, .overglowFactors = {1, 2, 3}};
    ASSERT_TRUE(
        loadTextureIntoSlot(theScene, 4, save(translucent(picture(4, 4, {1, 2, 3, 90}))), look)
            .ok());
    theScene.textureSlots[4].role = 2;
    createWhiteTexture(theScene, 8, 0);
    for (const int slot : {0, 4}) {
        Bytes& pixels = theScene.textureSlots[slot].pixels;
        pixels[0] = 16;
        const Bytes painted = pixels;
        reuploadTextureSlot(theScene, slot);
        EXPECT_EQ(theScene.textureSlots[slot].pixels, painted);
        EXPECT_FALSE(theScene.textureSlots[slot].isWhite) << "the next picture would replace it";
    }
    const TextureSlot& slot = theScene.textureSlots[4];
    EXPECT_TRUE(slot.hasAlpha);
    EXPECT_EQ(slot.opacity, 60);
    EXPECT_EQ(slot.overglowMode, 3);
    EXPECT_EQ(slot.overglowFactors, 0x321);
    EXPECT_EQ(slot.role, 2u);
}

TEST_F(Textures, GlowInColoursOfTheirOwn) {
    const struct {
        uint8_t mode;
        uint16_t factors;
        std::array<uint8_t, 3> colour, glow;
    } cases[]{{0, 0, {255, 128, 0}, {255, 16, 0}},    {1, 0, {255, 128, 0}, {255, 32, 0}},
              {2, 0, {255, 128, 0}, {255, 64, 0}},    {3, 0x021, {255, 128, 9}, {255, 255, 0}},
              {3, 0x111, {255, 77, 9}, {255, 77, 9}}, {7, 0, {255, 77, 9}, {255, 77, 9}}};
    for (const auto& c : cases) {
        TextureSlot slot;
        slot.overglowMode = c.mode;
        slot.overglowFactors = c.factors;
        EXPECT_EQ(overglowColour(c.colour, slot), c.glow) << int(c.mode);
    }
}

TEST_F(Textures, AreTheRightWayUp) {
    const Bytes blueBelowRed{255, 0, 0, 255, 0, 0, 0, 0, 255, 0, 0, 255};
    ASSERT_TRUE(writeFile(folder + "flag.tga", tgaFile(2, blueBelowRed)).ok());
    ASSERT_TRUE(loadTextureIntoSlot(theScene, 1, folder + "flag.tga").ok());
    EXPECT_EQ(firstPixel(1), (std::array<uint8_t, 4>{248, 0, 0, 255}));

    // The base name finds it, whatever extension is asked for.
    EXPECT_TRUE(loadImageWithAnyExtension(folder + "flag.bmp").ok());
    EXPECT_FALSE(loadImageWithAnyExtension(folder + "banner.png").ok());
    save(grey(1, 1, 1), "flag.png");
    EXPECT_TRUE(loadImageWithAnyExtension(folder + "flag.bmp")->grey);
}

TEST_F(Textures, GetABumpMapEach) {
    createWhiteTexture(theScene, 32, 2);
    EXPECT_EQ(countTextureSlots(theScene), 1) << "up to the gap";
    allocateLightmap(theScene, 2, 3, 5);
    ensureLightmapsForTextures(theScene);
    EXPECT_EQ(theScene.bumpMapSlots[2].pixels, Bytes(15, 0));
    EXPECT_EQ(theScene.bumpMapSlots[0].pixels, Bytes(256, 0));
    EXPECT_FALSE(theScene.bumpMapSlots[1].used);

    freeTextureSlot(theScene, 2);
    EXPECT_FALSE(theScene.textureSlots[2].used || theScene.bumpMapSlots[2].used);
    for (int slot = 2; slot < textureSlots::wallpaper; slot += 128)
        EXPECT_EQ(getGpuTexture(theRenderDevice.textureTable, slot), nullptr) << slot;
}

TEST_F(Textures, WithAClearColourKeepTheirBrightnessAsRelief) {
    PixelImage stones = translucent(picture(2, 1, {90, 90, 90, 255}));
    stones.pixels[3] = 0;
    stones.hasClearColours = true;
    ASSERT_TRUE(setBumpMap(theScene, 3, stones).ok());
    EXPECT_EQ(theScene.bumpMapSlots[3].pixels, (Bytes{90, 90}));
}

TEST_F(Textures, OfAModelServeADeviceWithoutAScene) {
    save(translucent(picture(4, 2, {201, 7, 9, 77})), "leaf.png");
    LoadedModel model;
    model.textures = {{1, "c:/maps\\leaf.png"}, {2, "lost.png"}};
    model.materials = {{0, 0, 1}, {1, 1}, {2, noModelEntry, noModelEntry, {{{0, 1, 0}}}}};
    ModelMesh& mesh = model.groups.emplace_back().mesh;
    mesh.positions.resize(3);
    mesh.uvs.resize(3);
    for (const int32_t material : {0, 1, 2, 3}) mesh.faces.push_back({{0, 1, 2}, material});

    loadModelGroupTextures(theRenderDevice, 7, model, folder);
    const Object object = createObjectFromGroup(model.groups[0]);
    const int leaf = object.faces[0].texture, lost = object.faces[1].texture;
    const int plain = object.faces[2].texture;
    const auto pixelOf = [](int slot) {
        const Bytes pixels = readTextureToImage(*findTexture(theRenderDevice, slot));
        return std::array{pixels[0], pixels[1], pixels[2]};
    };
    EXPECT_EQ(pixelOf(leaf), (std::array<uint8_t, 3>{201, 7, 9}));
    EXPECT_EQ(pixelOf(lost), (std::array<uint8_t, 3>{}));
    EXPECT_EQ(pixelOf(plain), (std::array<uint8_t, 3>{255, 255, 255}));
    EXPECT_EQ(getTextureMaterial(theRenderDevice, plain)->ambient,
              (std::array{0.f, 1.f, 0.f, 1.f}));
    EXPECT_EQ(object.faces[0].texture2, lost);
    EXPECT_EQ(object.faces[0].selectMark, 1);
    EXPECT_EQ(object.faces[1].selectMark, 0);
    EXPECT_EQ(object.faces[3].texture, 0); // its material does not exist
    EXPECT_EQ(object.envMapping, 1);

    releaseModelTextures(theRenderDevice, model);
    for (const int slot : {leaf, lost, plain, model.whiteTexture})
        EXPECT_EQ(findTexture(theRenderDevice, slot), nullptr) << slot;

    const struct {
        ModelTextureSteps steps;
        bool makesWhite, namesIt;
    } cases[]{{{.setMaterials = false}, true, true},
              {{.assignTextures = false, .setMaterials = false}, true, false},
              {{.loadTextures = false}, false, false}};
    for (const auto& [steps, makesWhite, namesIt] : cases) {
        for (ModelFace& face : mesh.faces) face.texture = 0;
        loadModelTextures(theRenderDevice, model, "tree", folder, steps);
        EXPECT_EQ(model.whiteTexture > 0, makesWhite);
        EXPECT_EQ(mesh.faces[2].texture, namesIt ? model.whiteTexture : 0);
        releaseModelTextures(theRenderDevice, model);
    }
}

// Windows programs write them in its 8-bit alphabet.
TEST_F(Textures, OfAModelAreFoundWithUmlautsToo) {
    const PixelImage door = picture(4, 4, {200, 8, 8, 255});
    ASSERT_TRUE(writePngFile(PngFilter::none, door, folder + "/T\xC3\xBCr.png"));
    LoadedModel model;
    for (const char* name : {"C:\\T\xFCr.png", "T\xC3\xBCr.png"})
        model.textures.push_back({.fileName = name});
    const auto [slots, report] = loadModelTextures(theScene, model, std::array{folder});
    EXPECT_EQ(report, "");
    EXPECT_GT(slots[0], 0);
    EXPECT_GT(slots[1], 0);
}

// First beside the model, then where its file says.
TEST_F(Textures, OfAModelAreFoundWhereItWasExportedFrom) {
    const std::string hero = folder + "/hero", foe = folder + "/foe";
    for (const std::string& away : {hero, foe}) {
        ASSERT_TRUE(makeFolder(away));
        ASSERT_TRUE(
            writePngFile(PngFilter::none, picture(4, 4, {255, 0, 0, 255}), away + "/skin.png"));
    }
    LoadedModel model;
    for (const std::string& name : {hero + "/skin.png", foe + "/skin.png", hero + "/gone.png"})
        model.textures.push_back({.fileName = name});
    const auto [slots, report] = loadModelTextures(theScene, model, std::array{folder});
    EXPECT_GT(slots[0], 0);
    EXPECT_GT(slots[1], slots[0]) << "another picture of the same name";
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "not found beside the model: gone.png", report);
}

TEST_F(Textures, OfAModelAreFoundInItsSubFoldersAndInOtherFormats) {
    ASSERT_TRUE(makeFolder(folder + "/maps"));
    for (const char* name : {"maps/wall.png", "maps/door.png", "roof.png"})
        save(picture(4, 4, {200, 8, 8, 255}), name);
    const std::string last = folder + "/last"; // where a dialog has looked
    ASSERT_TRUE(makeFolder(last));
    save(picture(4, 4, {8, 8, 8, 255}), "last/wall.png");
    Bytes compressed = tgaFile(1, {1, 2, 3});
    compressed[2] = 10;
    ASSERT_TRUE(writeFile(folder + "/roof.tga", compressed));
    LoadedModel model;
    for (const char* name : {"maps/wall.png", "maps\\door.png", "c:\\maps\\roof.tga", "floor.png"})
        model.textures.push_back({.fileName = name});
    const auto [slots, report] = loadModelTextures(theScene, model, std::array{folder, last});
    EXPECT_EQ(slots, (std::vector<int16_t>{1, 2, 3, 0}));
    EXPECT_EQ(firstPixel(1)[0], 200) << "not that of another model";
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "beside the model: floor.png", report);
}

TEST_F(Textures, OfAModelThatFindNoPlaceOrNoFileAreToldInTwoLines) {
    for (TextureSlot& slot : theScene.textureSlots) slot.used = true;
    LoadedModel model;
    for (int i = 0; i < 140; ++i)
        model.textures.push_back({.fileName = "wall" + std::to_string(i) + ".png"});
    for (int i = 0; i < 70; ++i)
        ASSERT_TRUE(writeFile(folder + model.textures[size_t(i)].fileName, {}));
    ASSERT_TRUE(loadTextureIntoSlot(theScene, 9, save(picture(4, 4, {200, 8, 8, 255}))));
    model.textures.push_back({.fileName = "picture.png"});
    const auto [slots, report] = loadModelTextures(theScene, model, std::array{folder});
    EXPECT_EQ(slots.back(), 9) << "the scene has this one already";
    EXPECT_EQ(slots[0], 0);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "in use", report);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "wall0.png, wall1.png, ", report);
    EXPECT_PRED_FORMAT2(testing::IsSubstring, "wall70.png, wall71.png, ", report);
    EXPECT_LT(report.size(), 600u);
}

} // namespace korvane
