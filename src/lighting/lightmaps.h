// The light that falls on the texels of a cell: one picture for each choice of the first three
// lights, and one of the direction from which the light comes.
#pragma once

#include "core/ray_tree.h"
#include "lighting/light_volumes.h"
#include "lighting/lightmap_cells.h"
#include "lighting/vegetal_mask.h"

namespace korvane {

inline float brightnessOf(Vec3 colour) { return (colour.x + colour.y + colour.z) / 3; }

// What a face takes that looks straight at a light, and the way to it.
struct Incidence {
    Vec3 colour, way;
};

// Of a lamp or the day light, with nothing between.
Incidence incidenceOf(const Scene& scene, int light, Point3 point);

// Scene and shadows must outlive it. Any number of threads may use one.
class LightmapPainter {
public:
    // The world geometry of the scene must be up to date, and the noise table there if plants throw
    // shadows.
    LightmapPainter(const Scene& scene, const SceneShadows& shadows);

    // Fills `texels` and `litSlots` of one cell of the object, by the lights in its slots.
    void computeWorldObjectLightmap(const Object& object, LightmapCell& cell) const;

private:
    class CellPainter;

    struct Pane {
        const Object* object;
        const Face* face;
    };

    Vec3 filterDaylightThroughBumpFaces(Vec3 point) const;

    // A room in a solid house is air, and a block in that room a body again.
    enum class Surroundings { air, body, bodyOrRoom };
    Surroundings surroundingsOf(Vec3 point, Vec3 way) const; // as that way tells
    bool isWallBetween(Vec3 a, Vec3 b) const;
    bool isOnRoom(Vec3 point, Vec3 height) const; // where a room shows before a body

    const Scene& scene_;
    const SceneShadows& shadows_;
    std::vector<Pane> panes_; // the faces with an emittance texture
    RayTree paneTree_;
    RayTree bodyTree_, roomTree_; // bodies: plain and exterior objects
    VegetalMask vegetalMask_;
};

} // namespace korvane
