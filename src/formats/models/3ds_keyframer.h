// What a 3DS file tells beside its meshes: how its objects are called, hang together and move.
//
//     LoadedModel model = *read3dsFile(file);
//     pose3dsObjects(model, *read3dsTables(file), 12);
#pragma once

#include "formats/models/loaded_model.h"
#include "platform/bytes.h"

namespace korvane {

struct Import3dsKey {
    uint32_t frame = 0;
    Vec3 value;      // of a rotation the axis
    float angle = 0; // in radians, on from the key before; clockwise, seen from the tip of the axis
};

// Of a mesh, or of a point that only carries others. Cameras and lamps are left out.
struct Import3dsNode {
    std::string name;
    int32_t father = -1;       // a place among the nodes
    bool hangsOnOther = false; // on a camera or a lamp
    Vec3 pivot;
    std::vector<Import3dsKey> positionKeys, rotationKeys, scaleKeys;
};

struct Import3dsObject {
    std::string name;
    std::array<Vec3, 4> localSystem{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}, {}}}; // axes and origin
    Vec3 axisLengths;
};

struct Import3dsMaterial {
    std::string name, fileName;
    float uScale = 0, vScale = 0; // 0 where the file tells none
};

struct Import3dsTables {
    std::vector<Import3dsObject> objects; // the group of a model has its object's place as id
    std::vector<Import3dsNode> nodes;
    std::vector<Import3dsMaterial> materials;
    int32_t firstFrame = -1, lastFrame = -1; // -1 without a keyframer
};

// The meshes of a file; 0 for another kind of file.
int count3dsObjects(ByteView file);

Result<Import3dsTables> read3dsTables(ByteView file);

// Moves the meshes of a model to where they stand at a frame. They must be as they were read, and
// stay so below frame 0, and where a camera or a lamp carries them.
void pose3dsObjects(LoadedModel& model, const Import3dsTables& tables, float frame);

} // namespace korvane
