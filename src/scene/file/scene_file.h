// The file of a scene (.hov) or of a bank (.bank). Opening goes in two steps, so that a damaged
// file never touches the scene that is open:
//
//     auto file = readSceneFile(path, options);
//     if (!file) return file.refusal();
//     const auto loaded = installSceneFile(scene, *std::move(file));
//     finishLoadedScene(scene, *loaded); // else nothing of it is drawn lit
//
// open_scene_file.h has the last step, and all three in one call.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "animation/animation_block.h"
#include "core/light.h"
#include "formats/images/pixel_image.h"
#include "scene/scene.h"

namespace korvane {

// Longer texts refuse a save.
constexpr size_t maxSceneCommentLength = 4095, maxSceneScriptLength = 131071;

// What the file keeps for the editor. Old files may lack what is optional.
struct StoredEditorState {
    int currentObjectIndex = -1, secondObjectIndex = -1;
    bool lightSetMode = false, faceSelectionMode = false;
    std::optional<int> cameraYaw{}, cameraPitch{};
    std::optional<float> cameraDistance{};
    std::optional<bool> addedObjectMode{};
};

enum class SceneForm {
    plain,
    pack,   // "PACK!": positions in 16 bits, and counts and indices too
    pack32, // "PACK32!": positions in 16 bits
    backup, // objects only and nothing packed, which is quickest to write
};

enum class SceneContent { everything, objectsOnly, textureBank };

struct SaveOptions {
    SceneForm form = SceneForm::plain;
    SceneContent content = SceneContent::everything;
    bool saveLighting = false;
    bool saveLightmaps = true; // of that lighting; without them it is computed again at opening
    bool packedPages = false;  // lightmaps are packed in the plain form too; for programs
    bool jpeg2000 = false;
    bool highCompression = false; // of JPEG 2000
    Bytes thumbnail{};            // a PNG; only backups and files with everything keep it
};

struct EncodedScene {
    Bytes bytes;
    std::vector<std::string> warnings; // where the file is not quite what was asked for
};

// Is told what is being read or written, and how far that has come, from 0 to 1.
using FileProgress = std::function<void(const std::string& text, float fraction)>;

inline constexpr const char* noMemoryToSave = "There is not enough memory to save the scene.";

Result<EncodedScene> encodeSceneFile(const Scene& scene, const SaveOptions& options,
                                     const StoredEditorState& editorState = {},
                                     const FileProgress& progress = {});

// Gives the warnings. After a failure the old file is whole.
Result<std::vector<std::string>> writeSceneFile(const Scene& scene, const std::string& path,
                                                const SaveOptions& options,
                                                const StoredEditorState& editorState = {},
                                                const FileProgress& progress = {});

struct LoadOptions {
    bool loadObjectsOnly = false;  // the textures of the open scene stay
    bool addObjectsOnLoad = false; // all of it stays, and gets the objects, plants and lights
};

// What is left to the one who opens a file.
struct LoadedScene {
    std::optional<StoredEditorState> editorState;
    std::optional<std::string> journal;
    Bytes thumbnail;
    std::vector<std::string> warnings; // what was repaired or left out

    // The keys of its animation are older than those of the camera: it has still to get them.
    bool lacksCameraKeys = false;

    // The objects have their parts and the atlas has their lightmaps; buffers, links and cells are
    // still to be built. Without it a scene with `lightingShown` asks to be lit anew.
    bool lit = false;
};

using TextureSlots = std::array<TextureSlot, sceneTextureCount>;

// A file that was read and found sound. It has no part in any scene or device yet.
struct SceneFile {
    LoadOptions options;

    ObjectList worldObjects, addedObjects;
    std::vector<Vegetal> vegetals;
    std::vector<Light> lights;
    LightmapAtlas lightmapAtlas;
    bool replacesTextures = false;
    TextureSlots textureSlots, bumpMapSlots;

    std::optional<AnimationBlock> animation;
    std::string comment, script;
    std::array<int32_t, 16> scriptParameterWords{};
    SceneSettings settings; // `lightmapSize` is for lighting it anew
    bool hasColours = false, hasGlow = false, lightingShown = false;
    int lightSlotsVersion = 0;

    LoadedScene loaded;
};

// A refusal names the section; that of `readSceneFile` also the file.
Result<SceneFile> decodeSceneFile(ByteView bytes, const LoadOptions& options = {},
                                  const FileProgress& progress = {});
Result<SceneFile> readSceneFile(const std::string& path, const LoadOptions& options = {},
                                const FileProgress& progress = {});

// Only adding can be refused: when the scene has no room, and before anything has changed.
Result<LoadedScene> installSceneFile(Scene& scene, SceneFile file);

// What a user is shown of a file before it is opened.
struct ScenePreview {
    std::string headerText, comment;
    PixelImage thumbnail; // without pixels when the file has none
};

Result<ScenePreview> readScenePreview(const std::string& path);

} // namespace korvane
