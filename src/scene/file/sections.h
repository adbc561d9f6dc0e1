// The sections of a scene file, for this room alone. Each has its writer beside its reader; their
// order, and when each is there, stands once in scene_file.cpp.
#pragma once

#include <memory>
#include <vector>

#include "core/solid.h"
#include "scene/file/file_header.h"
#include "scene/file/file_work.h"
#include "scene/file/scene_file.h"

namespace korvane {

// Ends the sections that are lists of numbered records.
constexpr uint32_t endOfRecords = 0xFFFFFFFF;

// Of an object, in the packed forms.
constexpr size_t longestPackedName = 64;

struct SceneWriting {
    const Scene& scene;
    const SaveOptions& options;
    const StoredEditorState& editorState;
    SceneFileHeader header;
    FileWork& work;
    BlockStream out{};

    // A packed block, as the share of the stage from `begin` to its end.
    void writePacked(ByteView content, float begin);
};

// It becomes that of its object when all is read, for three sections tell of it.
struct StoredSolid {
    SceneObject* object;
    Object mesh, openings{};
    SolidState state;
    bool staysOpen = false; // where no openings are told: nobody knows which ones are the user's
};

// A reader need not ask whether the file has ended, nor tell what it has repaired: both are noted
// in `in`, and looked at after each section.
struct SceneReading {
    BlockStreamReader in;
    SceneFileHeader header;
    FileWork& work;
    SceneFile file{};
    ByteView thumbnail{};
    ObjectList parts{}; // they come before their world objects
    std::vector<StoredSolid> solids{};

    bool adding() const { return file.options.addObjectsOnLoad; }

    // The value, or another one where it cannot be.
    template <class T>
    T repairedUnless(bool sound, T value, T other) {
        if (!sound) in.repaired = true;
        return sound ? value : other;
    }

    // Gives `read` a reader of what the next packed block holds.
    template <class Read>
    Result<void> inPackedBlock(const Read& read) {
        const Result<Bytes> content = unpackObjectBlock(in);
        if (!content) return content.refusal();
        BlockStreamReader block{*content};
        const Result<void> result = read(block);
        in.repaired |= block.repaired;
        if (block.failed) return refused("a block holds less than it says");
        return result;
    }
};

// small_sections.cpp
Result<void> writeComment(SceneWriting& writing);
Result<void> readComment(SceneReading& reading);
Result<void> writeThumbnail(SceneWriting& writing);
Result<void> readThumbnail(SceneReading& reading);
Result<void> writeScript(SceneWriting& writing);
Result<void> readScript(SceneReading& reading);
Result<void> writeAnimation(SceneWriting& writing);
Result<void> readAnimation(SceneReading& reading);
Result<void> writeEditorState(SceneWriting& writing);
Result<void> readEditorState(SceneReading& reading);
Result<void> writeColours(SceneWriting& writing);
Result<void> readColours(SceneReading& reading);
Result<void> writePropKinds(SceneWriting& writing);
Result<void> readPropKinds(SceneReading& reading);
Result<void> writeLights(SceneWriting& writing);
Result<void> readLights(SceneReading& reading);
Result<void> readJournal(SceneReading& reading); // never written

// vegetal_section.cpp
Result<void> writeVegetals(SceneWriting& writing);
Result<void> readVegetals(SceneReading& reading);

// object_sections.cpp
const Object& storedPart(const Scene& scene, const SceneObject& object);
Result<void> writeParts(SceneWriting& writing);
Result<void> readParts(SceneReading& reading);
Result<void> writeWorldObjects(SceneWriting& writing);
Result<void> readWorldObjects(SceneReading& reading);
Result<void> writeAddedObjects(SceneWriting& writing);
Result<void> readAddedObjects(SceneReading& reading);
Result<void> attachParts(SceneReading& reading); // when all is read
void measureLoadedObject(Object& object);

// lightmap_section.cpp
Result<void> writeLightmaps(SceneWriting& writing);
Result<void> readLightmaps(SceneReading& reading);
Result<void> writeRestEntries(SceneWriting& writing);
Result<void> readRestEntries(SceneReading& reading);

// deformation_sections.cpp
bool hasSkeleton(const SceneObject& object);
bool hasBoneNodes(const SceneObject& object);
bool hasMorphFrames(const SceneObject& object);
bool hasSkin(const SceneObject& object);
Result<void> writeSkeletons(SceneWriting& writing);
Result<void> readSkeletons(SceneReading& reading);
Result<void> writeBoneNodes(SceneWriting& writing);
Result<void> readBoneNodes(SceneReading& reading);
Result<void> writeMorphFrames(SceneWriting& writing);
Result<void> readMorphFrames(SceneReading& reading);
Result<void> writeSkin(SceneWriting& writing);
Result<void> readSkin(SceneReading& reading);
void bindOldSkeletons(SceneReading& reading); // when all is read

// solids_section.cpp
Result<void> writeSolids(SceneWriting& writing);
Result<void> readSolids(SceneReading& reading);
bool hasOpenings(const SceneObject& object);
Result<void> writeOpenings(SceneWriting& writing);
Result<void> readOpenings(SceneReading& reading);
bool hasSolid(const SceneObject& object);
Result<void> writeJoins(SceneWriting& writing);
Result<void> readJoins(SceneReading& reading);
void giveSolids(SceneReading& reading); // when all is read

// surfaces_section.cpp
Result<void> writeSurfaces(SceneWriting& writing);
Result<void> readSurfaces(SceneReading& reading);

// picture_sections.cpp
Result<void> writeTextures(SceneWriting& writing);
Result<void> readTextures(SceneReading& reading);
Result<void> writeBumpMaps(SceneWriting& writing);
Result<void> readBumpMaps(SceneReading& reading);

} // namespace korvane
