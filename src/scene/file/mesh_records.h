// The vertices, frames and faces of one object in a scene file. All sections and all forms share
// this codec, and differ only in the layout that they give it.
#pragma once

#include <vector>

#include "core/object.h"
#include "formats/compression/block_stream.h"

namespace korvane {

enum class FaceValue {
    cornerA,
    cornerB,
    cornerC,
    texture,
    texture2,
    selectMark,
    edgeMark,
    tag,
    lightmap,
    lightmapCell,
    faceCode, // texture, tag and both marks in 20 bits
    unused,
};

struct StoredColumn {
    FaceValue value;
    int width; // 1 to 4 bytes
};

// One record for each face.
using FaceTable = std::vector<StoredColumn>;

enum class LightmapUvs { none, floats, fractions };

struct MeshLayout {
    bool quantised = false;
    LightmapUvs lightmapUvs = LightmapUvs::none;
    std::vector<FaceTable> faceTables{}; // one after the other
};

struct MeshCounts {
    uint32_t vertices = 0, faces = 0;
    uint32_t frames = 0; // where there are some, they hold the positions
};

size_t meshRecordsSize(const MeshLayout& layout, const MeshCounts& counts);

void writeMeshRecords(BlockStream& out, const Object& object, const MeshLayout& layout,
                      const MeshCounts& counts);

// Into an object without mesh. Refuses a corner without vertex.
Result<void> readMeshRecords(BlockStreamReader& in, Object& object, const MeshLayout& layout,
                             const MeshCounts& counts);

// The positions of all frames, which then are named by their numbers.
void writeFrameRecords(BlockStream& out, const Object& object, bool quantised);
void readFrameRecords(BlockStreamReader& in, Object& object, uint32_t frames, bool quantised);

} // namespace korvane
