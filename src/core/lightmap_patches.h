// Lays the flat patches of a mesh out for lightmaps and painting: each gets a rectangle in its
// plane, and its vertices their places in it.
#pragma once

#include "core/object.h"

namespace korvane {

struct LightmapPatchFrame {
    Vec3 origin, uEnd, vEnd; // three corners of the rectangle
    Vec3 normal;
    // How the texture runs from the middle one of three vertices of the outline to the other two;
    // z is 0. For programs on the engine.
    Vec3 uvToFirst, uvToLast;
};

// Tags the faces with the number of their patch, from 1 on, and returns the frame of each patch
// under that number; entry 0 is empty. Computes the normals anew and writes `lightmapUv`, 0 to 1
// within the patch. Patches that shared a vertex get one each, appended as copies.
std::vector<LightmapPatchFrame> mapLightmapPatches(Object& object);

} // namespace korvane
