// The mouse tool of the painting mode: the left button sprays on the current object, the right one
// turns the camera, and Ctrl+Z takes dabs back for as long as it is held.
#pragma once

#include <map>
#include <optional>

#include "editing/tools/pick_object.h"
#include "editing/tools/pointer.h"
#include "editing/tools/surface_brush.h"
#include "editor/paint_history.h"

namespace korvane {

// From the press of the button until it is let go: one step of the paint history.
class SprayStroke {
public:
    explicit SprayStroke(const Object& object);

    // A dab where the ray hits the current object. False for a miss.
    bool runPaintTool(const PickRay& ray);

    // Dabs from one pixel to the other, the first one left out, so close that they are a line.
    void sprayAlong(PixelPoint from, PixelPoint to);

private:
    using Place = std::optional<Vec3>; // on the object, of a dab that has hit it

    BrushedPicture* pictureOf(PaintTarget target, int slot);
    Place dabAt(PixelPoint pixel);
    void fillGap(PixelPoint from, Place first, PixelPoint to, Place last);

    SurfaceBrush brush_;
    std::map<std::pair<PaintTarget, int>, BrushedPicture> pictures_;
    int dabsForGaps_ = 0; // of a move of the pointer
    Place lastDab_;
    float radius_ = 0;            // in units, of that dab
    float pixelsBetweenDabs_ = 4; // before the first hit
};

void runSprayTool(const PointerTurn& pointer);

} // namespace korvane
