// Scene files in all their forms, and pictures: their bytes, and what comes back.
#include "platform/files.h"
#include "../must.h"
#include "core/object_geometry.h"
#include "editing/reflection_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor_without_windows.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"
#include "parts.h"
#include "random_scene.h"
#include "scene/file/scene_file.h"
#include "scene/picture_files.h"
#include "scene_state.h"
#if __has_include("core/object_planes.h")
#include "core/object_planes.h"
#endif

namespace korvane {
namespace {

std::string textOf(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// --- Scenes -------------------------------------------------------------------------------------

constexpr std::pair<const char*, SceneForm> forms[] = {{"plain", SceneForm::plain},
                                                       {"PACK!", SceneForm::pack},
                                                       {"PACK32!", SceneForm::pack32},
                                                       {"backup", SceneForm::backup}};

constexpr int mirrored = 1; // a room

void makeMirror() {
    Face& face = theScene.worldObjects[mirrored]->faces[0];
    face.group = 1;
    face.texture = 0;
    editor.currentObjectIndex = mirrored;
    must(runUndoable("mirror", [] { return setReflection({}, 70); }));
}

// How far the mirror lies off the face that it was made from.
double mirrorGap() {
    const Object& room = *theScene.worldObjects[mirrored];
#if __has_include("core/object_planes.h")
    const Vec4 plane = planeInWorld(room, room.planes[0]);
#else
    const Vec4 plane = room.planes[0];
#endif
    const Vec3 corner = transformPointMatrix4(room.corner(room.faces[0], 0).localPosition,
                                              composePlacement(room).positions);
    return std::abs(double(plane.x) * corner.x + double(plane.y) * corner.y +
                    double(plane.z) * corner.z + plane.w);
}

void compareScene(Findings& findings, SceneKind kind, int number) {
    for (const auto& [name, form] : forms) {
        const std::string where =
            std::string(nameOf(kind)) + " scene " + std::to_string(number) + ", " + name;
        if (!findings.begin(where)) continue;
        Dice dice = diceFor("scene files", number * int(SceneKind::count) + int(kind));
        openRandomScene(kind, dice);
        makeMirror();
        const SceneState before;
        const auto saved = encodeSceneFile(theScene, {.form = form});
        if (!saved) {
            findings.text(where, saved.reason());
            continue;
        }
        findings.bytes(where, textOf(saved->bytes));
        auto file = decodeSceneFile(saved->bytes);
        if (!file) {
            findings.text(where + ", opened", file.reason());
            continue;
        }
        static_cast<void>(installSceneFile(theScene, *std::move(file)));
        before.noteChanges(findings, where + ", opened");
        findings.number(where + ", mirror off its face", mirrorGap());
        if (const auto again = encodeSceneFile(theScene, {.form = form}))
            findings.number(where + ", saved again with other bytes", again->bytes != saved->bytes);
    }
}

// --- Pictures -----------------------------------------------------------------------------------

void notePicture(Findings& findings, const std::string& where, const Result<PixelImage>& image) {
    if (!image) return findings.text(where, image.reason());
    PixelImage shown = *image;
    if (shown.grey) expandGrey(shown);
    findings.picture(where, int(shown.width), int(shown.height), shown.pixels);
}

void compareWrittenPictures(Findings& findings) {
    PixelImage image;
    image.width = 60;
    image.height = 45;
    image.hasAlpha = true;
    Dice dice = diceFor("picture", 0);
    for (uint32_t i = 0; i < image.width * image.height; ++i)
        image.pixels.insert(image.pixels.end(), {uint8_t(i), uint8_t(i / 16),
                                                 uint8_t(dice.below(256)), uint8_t(i * 3)});
    const auto compare = [&](const std::string& where, const Bytes& bytes, auto decode) {
        if (!findings.begin(where)) return;
        findings.bytes(where, textOf(bytes));
        notePicture(findings, where + ", read back", decode(bytes));
    };
    const auto readPng = [](const Bytes& bytes) { return decodePngFromMemory(bytes); };
    compare("RGBA as PNG", encodePngRgbaToMemory(image), readPng);
    for (const PngFilter filter :
         {PngFilter::none, PngFilter::sub, PngFilter::up, PngFilter::average})
        compare("RGB as PNG, filter " + std::to_string(int(filter)),
                encodePngRgbToMemory(filter, image), readPng);
    for (const uint32_t rate : {0u, 20u}) {
        BlockStream out;
        if (!writeJpeg2000Chunk(out, image, rate)) continue;
        compare("JPEG 2000, rate " + std::to_string(rate), out.bytes,
                [](const Bytes& bytes) { return decodeJpeg2000FromMemory(bytes); });
    }
}

// One picture is not there, and one script never uses it.
void compareTextureScripts(Findings& findings) {
    const std::string start = "TEXTURE none.png\nFORMAT (64,64)\n",
                      end = "GRADIANT 1 DEGRADE (96,60,34) (190,134,84)\n"
                            "RESULT mask 0 image 1 gradiant 1\nEND\n";
    for (const auto& [what, layers] :
         {std::pair{"that does not use its lost picture", "IMAGE 1 RANDOM 256\nIMAGE 1 SMOOTH\n"},
          {"that begins with its lost picture", "IMAGE 1 SMOOTH\n"},
          {"with a mistake", "IMAGE 1 RANDOM 256\nWOOD\n"}}) {
        const std::string where = std::string("a texture script ") + what,
                          text = start + layers + end;
        if (findings.begin(where) && writeFile("script.tx", Bytes(text.begin(), text.end())))
            notePicture(findings, where, loadImageFileByType("script.tx"));
    }
}

void compareReadPictures(Findings& findings) {
    const std::string program = findings.inputFolder(), seeds = program + "/../tests/fuzz/seeds/";
    for (const std::string& folder : {program + "/textures/", program + "/textures/scripts/"})
        for (const std::string& name : listFiles(folder, "*"))
            if ((name.ends_with(".png") || isTextureScript(name)) && findings.begin(name))
                notePicture(findings, name, loadImageFileByType(folder + name));
    for (const char* ending : {"png", "tga"})
        for (const std::string& name : listFiles(seeds + ending, "*")) {
            const std::string copy = name + '.' + ending;
            if (writeFile(copy, *readFile(seeds + ending + '/' + name)) && findings.begin(copy))
                notePicture(findings, copy, loadImageFileByType(copy));
        }
}

} // namespace

void compareFiles(Findings& findings, int slice) {
    const EditorWithoutWindows editorState;
    if (slice < int(SceneKind::count)) {
        for (int number = 0; number < 3; ++number) compareScene(findings, SceneKind(slice), number);
    } else {
        compareWrittenPictures(findings);
        compareReadPictures(findings);
        compareTextureScripts(findings);
    }
}

} // namespace korvane
