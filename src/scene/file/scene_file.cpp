#include "scene/file/scene_file.h"

#include <algorithm>
#include <new>

#include "core/mesh_limits.h"
#include "formats/compression/deflate.h"
#include "formats/images/png.h"
#include "platform/files.h"
#include "platform/heap.h"
#include "scene/file/sections.h"

namespace korvane {
namespace {

using Header = SceneFileHeader;

struct Section {
    const char* name;
    uint32_t Header::*gate; // it is there when this is not 0
    Result<void> (*write)(SceneWriting&);
    Result<void> (*read)(SceneReading&);
    const char* progressText = nullptr;
    float progress = 0;
};

// In the order of the file.
constexpr Section sections[] = {
    {"comment", &Header::sceneTextPresent, writeComment, readComment},
    {"thumbnail", &Header::userBlobPresent, writeThumbnail, readThumbnail},
    {"script", &Header::bigTextVersion, writeScript, readScript},
    {"animation", &Header::animationVersion, writeAnimation, readAnimation},
    {"editor state", &Header::editorStateVersion, writeEditorState, readEditorState},
    {"colours", &Header::coloursVersion, writeColours, readColours},
    {"plants", &Header::vegetalsVersion, writeVegetals, readVegetals, "objects", 0},
    {"lit parts", &Header::worldPartsVersion, writeParts, readParts, "objects", 0.02f},
    {"lightmaps", &Header::lightmapEncoding, writeLightmaps, readLightmaps, "lightmaps", 0.1f},
    {"world objects", &Header::worldObjectsVersion, writeWorldObjects, readWorldObjects, "objects",
     0.3f},
    {"added objects", &Header::addedObjectsVersion, writeAddedObjects, readAddedObjects,
     "objects added", 0.4f},
    {"physics shapes", &Header::addedObjectsFormat, writePropKinds, readPropKinds},
    {"lights", &Header::lightsVersion, writeLights, readLights, "lights", 0.5f},
    {"skeletons", &Header::skeletonsVersion, writeSkeletons, readSkeletons},
    {"pivot nodes", &Header::boneNodesVersion, writeBoneNodes, readBoneNodes},
    {"morph frames", &Header::worldMorphFramesPresent, writeMorphFrames, readMorphFrames},
    {"skin weights", &Header::skinVersion, writeSkin, readSkin},
    {"textures", &Header::texturesVersion, writeTextures, readTextures, "textures", 0.6f},
    {"bump maps", &Header::bumpMapsVersion, writeBumpMaps, readBumpMaps, "bump maps", 0.7f},
    {"journal", &Header::endBlockVersion, nullptr, readJournal},
    {"solids", &Header::solidsVersion, writeSolids, readSolids},
    {"surfaces", &Header::surfacesVersion, writeSurfaces, readSurfaces},
    {"openings", &Header::openingsVersion, writeOpenings, readOpenings},
    {"joins", &Header::joinsVersion, writeJoins, readJoins},
    {"further lights", &Header::restEntriesVersion, writeRestEntries, readRestEntries},
};
constexpr size_t previewSections = 2;
constexpr float sectionsEnd = 0.8f; // of the progress

void beginStage(FileWork& work, const Section& section) {
    if (!section.progressText) return;
    float end = sectionsEnd;
    for (const Section* next = &section + 1; next != std::end(sections); ++next)
        if (next->progressText) {
            end = next->progress;
            break;
        }
    work.begin(section.progressText, section.progress, end);
}

constexpr const char* tooLargeForMemory = "there is not enough memory for this scene.";

template <class Test>
bool anyObject(const ObjectList& objects, const Test& test) {
    return std::ranges::any_of(objects, [&](const auto& object) { return test(*object); });
}

template <class Test>
bool anyUsed(const TextureSlots& slots, const Test& test) {
    return std::ranges::any_of(slots,
                               [&](const TextureSlot& slot) { return slot.used && test(slot); });
}

// Of all meshes that the file will hold.
template <class Test>
bool anyMesh(const Scene& scene, const SaveOptions& options, const Test& test) {
    if (options.content == SceneContent::textureBank) return false;
    return anyObject(scene.addedObjects, test) ||
           anyObject(scene.worldObjects, [&](const SceneObject& object) {
               return test(object) || (options.saveLighting && test(storedPart(scene, object)));
           });
}

bool isUnreadable(const Object& mesh) {
    return !checkMeshSize(mesh.vertices.size(), mesh.faces.size()) ||
           mesh.frameCount() > maxMorphFrames ||
           std::ranges::any_of(mesh.morphFrames, [&](const MorphFrame& frame) {
               return frame.vertices.size() != mesh.vertices.size();
           });
}

bool needsLongIndices(const Object& mesh) {
    return std::max(mesh.vertexCount(), mesh.faceCount()) > UINT16_MAX;
}

bool hasKeyedNodes(const SceneObject& object) {
    return std::ranges::any_of(object.boneNodes, [](const BoneNode& node) {
        const BoneNode fresh;
        return node.eulerKeys != fresh.eulerKeys || node.rotationKeys != fresh.rotationKeys;
    });
}

bool hasEnvironment(const SceneObject& object) { return object.envMapping != 0; }

bool hasLongName(const SceneObject& object) { return object.name.size() > longestPackedName; }

// Work of the user for which the file has no room.
constexpr struct {
    ObjectList Scene::*objects;
    bool (*has)(const SceneObject&);
    const char* warning;
} losses[] = {
    {&Scene::worldObjects, hasKeyedNodes,
     "The keys of pivot nodes are not saved. Convert them to a tree to keep their keys."},
    {&Scene::worldObjects, hasEnvironment,
     "The environment mapping of world objects is not saved. Added objects keep theirs."},
};

// The options as far as this scene and this form allow them.
SaveOptions settleOptions(const Scene& scene, SaveOptions options,
                          std::vector<std::string>& warnings) {
    if (options.form == SceneForm::backup)
        options = {.form = SceneForm::backup,
                   .content = SceneContent::objectsOnly,
                   .thumbnail = std::move(options.thumbnail)};
    else if (options.content != SceneContent::everything)
        options.thumbnail.clear();
    if (options.content == SceneContent::textureBank) options.saveLighting = false;
    if (options.saveLighting && !scene.lightingComputed) {
        options.saveLighting = false;
        warnings.push_back("The scene has no lighting yet, so none was saved.");
    }
    if (options.form == SceneForm::pack && anyMesh(scene, options, needsLongIndices)) {
        options.form = SceneForm::pack32;
        warnings.push_back(
            "An object is too large for indices of 16 bits, so the file was saved as PACK32!.");
    }
    if (options.content == SceneContent::textureBank) return options;
    for (const auto& loss : losses)
        if (anyObject(scene.*loss.objects, loss.has)) warnings.push_back(loss.warning);
    const bool packs = options.form == SceneForm::pack || options.form == SceneForm::pack32;
    if (packs &&
        (anyObject(scene.worldObjects, hasLongName) || anyObject(scene.addedObjects, hasLongName)))
        warnings.push_back("\"Pack!\" keeps " + std::to_string(longestPackedName) +
                           " characters of a name. Longer names were cut off.");
    return options;
}

void announceForm(Header& header, SceneForm form) {
    header.packMode = form == SceneForm::backup ? unpacked : packedByTexels;
    header.geometryPacking = form == SceneForm::pack     ? packedIndex16
                             : form == SceneForm::pack32 ? packedIndex32
                                                         : unquantised;
    const std::string packing = form == SceneForm::pack     ? " PACK!"
                                : form == SceneForm::pack32 ? " PACK32!"
                                                            : "";
    header.headerText = "Korvane scene" + packing + "\r\n";
}

Header describeScene(const Scene& scene, const SaveOptions& options) {
    Header header = newestSceneHeader();
    announceForm(header, options.form);
    const auto keepIf = [](uint32_t& version, bool there) { version = there ? version : 0; };
    const bool objects = options.content != SceneContent::textureBank;
    const bool textures = options.content != SceneContent::objectsOnly;
    const auto anyWorldObject = [&](auto test) {
        return objects && anyObject(scene.worldObjects, test);
    };
    const auto any = [](const TextureSlot&) { return true; };

    header.sceneTextPresent = !scene.sceneComment.empty();
    header.userBlobPresent = !options.thumbnail.empty();
    keepIf(header.bigTextVersion, !scene.sceneScript.empty());
    keepIf(header.animationVersion, scene.animation.keyCount > 0);
    keepIf(header.vegetalsVersion, objects && !scene.vegetals.empty());

    keepIf(header.worldPartsVersion, options.saveLighting);
    header.lightmapEncoding = header.geometryPacking == unquantised && !options.packedPages
                                  ? rawRgbLightmaps
                                  : packedLightmaps;
    keepIf(header.lightmapEncoding, options.saveLighting && options.saveLightmaps);
    header.lightmapsAsJpeg2000 = 1;
    keepIf(header.restEntriesVersion, header.lightmapEncoding != noLightmaps &&
                                          !scene.renderDevice->lightmapAtlas.restEntries.empty());

    for (uint32_t* version :
         {&header.worldObjectsVersion, &header.addedObjectsVersion, &header.lightsVersion})
        keepIf(*version, objects);
    header.reservedVersion = objects;
    header.addedObjectsOption = 1;
    header.addedObjectTexts = anyObject(scene.addedObjects, [](const SceneObject& object) {
        return !object.text.empty() || object.hasStoredPositions();
    });
    keepIf(header.skeletonsVersion, anyWorldObject(hasSkeleton));
    header.boneNodesVersion = anyWorldObject(hasBoneNodes);
    header.worldMorphFramesPresent = anyWorldObject(hasMorphFrames);
    header.skinVersion = anyWorldObject(hasSkin);
    keepIf(header.solidsVersion, objects);
    keepIf(header.surfacesVersion, objects);
    const auto anyInScene = [&](auto test) {
        return objects &&
               (anyObject(scene.worldObjects, test) || anyObject(scene.addedObjects, test));
    };
    keepIf(header.openingsVersion, anyInScene(hasOpenings));
    keepIf(header.joinsVersion, anyInScene(hasSolid));

    keepIf(header.texturesVersion, textures && anyUsed(scene.textureSlots, any));
    keepIf(header.bumpMapsVersion, header.texturesVersion != 0);
    header.texturesAsJpeg2000 =
        options.jpeg2000 ||
        anyUsed(scene.textureSlots, [](const TextureSlot& slot) { return slot.pngBytes.empty(); });

    header.settings = scene;
    header.lightmapSize = uint32_t(scene.lightmapSize);
    header.lightSlotsVersion = uint32_t(scene.lightSlotsVersion);
    return header;
}

Refusal damaged(const std::string& section, const std::string& reason) {
    return refused("the file is damaged in its " + section + ": " + reason + ".");
}

Result<void> readSection(SceneReading& reading, const Section& section) {
    if (reading.header.*section.gate == 0) return {};
    const Result<void> read = section.read(reading);
    if (reading.in.failed) return damaged(section.name, "it is cut off, or a count is wrong");
    if (!read) return damaged(section.name, read.reason());
    if (std::exchange(reading.in.repaired, false))
        reading.file.loaded.warnings.push_back("Values that cannot be were repaired in the " +
                                               std::string(section.name) + ".");
    return {};
}

// A selection without object is none.
void settleSelection(SceneFile& file) {
    if (!file.loaded.editorState) return;
    StoredEditorState& state = *file.loaded.editorState;
    const ObjectList& list =
        state.addedObjectMode.value_or(false) ? file.addedObjects : file.worldObjects;
    for (int* number : {&state.currentObjectIndex, &state.secondObjectIndex})
        if (!findObject(list, *number)) *number = -1;
}

// What was saved in the middle of a play stands where that had taken it.
void returnToStart(SceneFile& file) {
    const auto place = [](ObjectList& objects, const std::vector<ObjectKeys>& keys) {
        for (size_t i = 0; keys.size() == objects.size() && i < keys.size(); ++i) {
            objects[i]->position = keys[i].startPosition;
            objects[i]->rotation = keys[i].startRotation;
            measureLoadedObject(*objects[i]);
        }
    };
    place(file.worldObjects, file.animation->worldKeys);
    place(file.addedObjects, file.animation->addedKeys);
}

Result<SceneFile> decode(ByteView bytes, LoadOptions options, FileWork& work) {
    BlockStreamReader in{bytes};
    const Result<Header> header = readSceneHeader(in);
    if (!header) return header.refusal();
    options.loadObjectsOnly |= options.addObjectsOnLoad;
    if (options.loadObjectsOnly && header->worldObjectsVersion == 0 &&
        header->addedObjectsVersion == 0)
        return refused("this is a bank of textures, which has no objects.");

    SceneReading reading{in, *header, work};
    SceneFile& file = reading.file;
    file.options = options;
    file.replacesTextures = header->texturesVersion != 0 && !options.loadObjectsOnly;
    file.settings = header->settings;
    file.settings.lightmapSize = int(header->lightmapSize);
    // Other programs may have left anything there.
    if (header->lightSlotsVersion <= newestLightSlots)
        file.lightSlotsVersion = int(header->lightSlotsVersion);
    for (const Section& section : sections) {
        // The rest stays the scene's; only solids and surfaces stand behind it.
        if (reading.adding() && section.read == readTextures && header->solidsVersion == 0 &&
            header->surfacesVersion == 0)
            break;
        beginStage(work, section);
        if (const auto read = readSection(reading, section); !read) return read.refusal();
    }
    work.begin("post", sectionsEnd, 1);
    if (header->savedWhilePlaying && file.animation && !reading.adding()) returnToStart(file);
    if (const auto attached = attachParts(reading); !attached)
        return damaged("lit parts", attached.reason());
    bindOldSkeletons(reading);
    giveSolids(reading);
    settleSelection(file);
    file.loaded.thumbnail.assign(reading.thumbnail.begin(), reading.thumbnail.end());
    return std::move(file);
}

} // namespace

void SceneWriting::writePacked(ByteView content, float begin) {
    const Bytes packed = deflateCompressWatched(content, [&](size_t done) {
        work.tell(begin + (1 - begin) * float(done) / float(content.size()));
    });
    writeBlockStreamU32(out, static_cast<uint32_t>(packed.size()));
    writeBlockStreamU32(out, static_cast<uint32_t>(content.size()));
    writeBlockStreamBytes(out, packed);
}

Result<EncodedScene> encodeSceneFile(const Scene& scene, const SaveOptions& wanted,
                                     const StoredEditorState& editorState,
                                     const FileProgress& progress) {
    EncodedScene encoded;
    const SaveOptions options = settleOptions(scene, wanted, encoded.warnings);
    if (anyMesh(scene, options, isUnreadable))
        return refused(
            "An object is larger than a mesh can be, or its frames do not fit its mesh.");
    try {
        FileWork work(progress);
        SceneWriting writing{scene, options, editorState, describeScene(scene, options), work};
        writeSceneHeader(writing.out, writing.header);
        for (const Section& section : sections) {
            if (writing.header.*section.gate == 0) continue;
            beginStage(work, section);
            if (const auto written = section.write(writing); !written) return written.refusal();
        }
        encoded.bytes = std::move(writing.out.bytes);
    } catch (const std::bad_alloc&) {
        return refused(noMemoryToSave);
    }
    return encoded;
}

Result<std::vector<std::string>> writeSceneFile(const Scene& scene, const std::string& path,
                                                const SaveOptions& options,
                                                const StoredEditorState& editorState,
                                                const FileProgress& progress) {
    Result<EncodedScene> encoded = encodeSceneFile(scene, options, editorState, progress);
    if (!encoded) return encoded.refusal();
    FileWork(progress).begin("writing", sectionsEnd, 1);
    if (const auto written = writeFile(path, encoded->bytes); !written) return written.refusal();
    return std::move(encoded->warnings);
}

Result<SceneFile> decodeSceneFile(ByteView bytes, const LoadOptions& options,
                                  const FileProgress& progress) {
    try {
        FileWork work(progress);
        return decode(bytes, options, work);
    } catch (const std::bad_alloc&) {
        returnFreedMemory();
        return refused(tooLargeForMemory);
    }
}

Result<SceneFile> readSceneFile(const std::string& path, const LoadOptions& options,
                                const FileProgress& progress) {
    // A few kilobytes of plants or packed faces can grow beyond any machine, which would be the end
    // of the open scene too. The last quarter is left to the others.
    const MemoryCeiling ceiling(freeMemory() / 4 * 3);
    try {
        const Result<Bytes> bytes = readBeginningOfFile(path, SIZE_MAX);
        if (!bytes) return bytes.refusal();
        Result<SceneFile> file = decodeSceneFile(*bytes, options, progress);
        if (!file) return refused(path + ": " + file.reason());
        return file;
    } catch (const std::bad_alloc&) {
        return refused(path + ": " + tooLargeForMemory);
    }
}

namespace {

// The modeller writes pictures 160 pixels wide. A few kilobytes can claim to be a thousand times
// that, and whoever only looks at a list of scenes would wait for them.
bool isSmallPng(ByteView png) {
    constexpr size_t placeOfSize = 16;
    constexpr uint32_t longestSide = 1024;
    if (png.size() < placeOfSize) return false;
    BlockStreamReader in{png.subspan(placeOfSize)};
    return std::max(readBlockStreamU32BigEndian(in), readBlockStreamU32BigEndian(in)) <=
           longestSide;
}

} // namespace

Result<ScenePreview> readScenePreview(const std::string& path) {
    constexpr size_t longestPreview = 1 << 20;
    const Result<Bytes> bytes = readBeginningOfFile(path, longestPreview);
    if (!bytes) return bytes.refusal();
    BlockStreamReader in{*bytes};
    const Result<Header> header = readSceneHeader(in);
    if (!header) return header.refusal();
    const FileProgress untold;
    FileWork work(untold);
    SceneReading reading{in, *header, work};
    for (const Section& section : std::span(sections).first(previewSections))
        if (const auto read = readSection(reading, section); !read) return read.refusal();

    ScenePreview preview{header->headerText, reading.file.comment, {}};
    if (!isSmallPng(reading.thumbnail)) return preview;
    Result<PixelImage> thumbnail = decodePngFromMemory(reading.thumbnail);
    if (!thumbnail) return damaged("thumbnail", thumbnail.reason());
    preview.thumbnail = *std::move(thumbnail);
    return preview;
}

} // namespace korvane
