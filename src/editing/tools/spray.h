// The mouse tool of the painting mode: the left button sprays on the current object, the right one
// turns the camera, and Ctrl+Z takes dabs back for as long as it is held.
#pragma once

#include <array>
#include <vector>

#include "core/face_walks.h"
#include "editing/tools/pick_object.h"
#include "editing/tools/pointer.h"

namespace korvane {

// What is known of the current object while the button is held.
class SprayStroke {
public:
    explicit SprayStroke(const Object& object);

    // One step of the paint history: a dab where the ray hits, on the faces around that lie nearly
    // in one plane. False for a miss.
    bool runPaintTool(const PickRay& ray);

private:
    struct MappedFace {
        std::array<Vec2, 3> uvs;
        int texture;
    };

    void markFacesAround(uint32_t face);
    void dab(int slot, Vec2 uv) const;

    std::vector<MappedFace> faces_;
    Object walked_; // only its faces, so that the user's tags stay
    FaceNeighbours neighbours_;
    MarkedFaces marked_;
    Vec3 markedNormal_;
};

void runSprayTool(const PointerTurn& pointer);

} // namespace korvane
