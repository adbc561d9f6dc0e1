// The mesh record of the whole system: world objects, added objects, undo copies, imported
// models and the working copies of lighting and physics are all an `Object`.
#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/matrix4.h"
#include "core/prop.h"
#include "core/vector.h"

namespace korvane {

struct Vertex {
    uint16_t mark = 0;       // work mark of mesh operations
    uint16_t selectMark = 0; // selected in the editor; pinned in a deformable object
    Vec3 localPosition{};
    Vec3 worldPosition{};
    Vec3 normal{};
    Vec3 worldNormal{};
    Vec2 uv{};
    Vec2 lightmapUv{};
    std::array<float, 4> colour{1, 1, 1, 1}; // RGBA
    std::array<float, 4> boneWeights{};
    std::array<uint8_t, 4> boneIndices{}; // bone number × 4
};

struct Face {
    std::array<uint32_t, 3> indices{};
    Vec3 normal{};
    Vec3 worldNormal{};
    std::array<Vec2, 3> cornerUv{};
    std::array<float, 4> colour{1, 1, 1, 1};       // RGBA in the editor view
    std::array<int32_t, 3> neighbours{-1, -1, -1}; // across a-b, b-c, c-a; -1 none, -2 not linked
    uint32_t tag = 0;
    int16_t texture = 0;
    int16_t texture2 = 0;
    uint32_t lightmap = 0;
    uint32_t lightmapCell = 0;
    uint16_t savedTag = 0;  // low half of `tag` while an operation uses that as a mark
    uint16_t group = 0;     // 0 none; the editor's face selection
    uint8_t selectMark = 0; // selected; in a GPU mesh 0 opaque, 1 alpha blend, 2 additive
    uint8_t edgeMark = 0;
};

struct MorphVertex {
    Vec3 position, normal;
};

struct MorphFrame {
    std::string name;
    std::vector<MorphVertex> vertices; // one for each vertex of the object
};

constexpr uint32_t maxMorphFrames = 512;

// Values of `matrixMode`; 0 is placed by `position` and `rotation`.
constexpr uint32_t placedByProp = 256;
constexpr uint32_t placedByWorldMatrix = 512;

// Objects come in layers, so that a new field is copied and moved without being named again.
// Code uses `Object`, the last of them.

struct Object;
class Solid; // see solid.h

// What the user gives an object, whatever becomes of its mesh. It is copied as one value, so that a
// field that is added here goes with the object everywhere; an exception is a line of its own.
struct ObjectTraits {
    std::string name;       // up to 127 characters are stored
    std::string text;       // property lines, KEY:VALUE; two of them are told below
    uint32_t attribute = 0; // its kind: a `WorldKind` or an `AddedKind`
    uint8_t propKind = 0;   // its shape for the physics: a `PropKind`
    uint8_t envMapping = 0;

    // As the property text says, which is read anew by each lighting and when render data is built:
    //     INIT:NO SHADOW
    //     INIT:LIGHT TOP 1 0.8 0.5     a lamp above the object; also CENTER and BOTTOM
    uint32_t castsShadow = 1;
    float lightAttenuation = -1; // above 0 the object carries a light
    Vec3 lightPosition;
    Vec3 lightColour;

    bool operator==(const ObjectTraits&) const = default;
};

struct ObjectValues : ObjectTraits {
    uint32_t matrixMode = 0;
    Vec3 position;
    // Euler angles in degrees, applied before `position`. Seen from above, y turns
    // counter-clockwise: what looked along z then looks along {-sin(y), 0, cos(y)}.
    Vec3 rotation;
    Matrix4 worldMatrix;
    Matrix4 rotationMatrix; // for normals, beside `worldMatrix`

    std::vector<Vertex> vertices;
    std::vector<Face> faces;
    std::vector<MorphFrame> morphFrames;
    int32_t currentFrame = 0;

    uint32_t reflectionFlag = 0;
    uint32_t paintedMapping = 0;
    std::array<Vec4, 6> planes; // reflection and clip planes
    uint32_t planeCount = 0;

    // Six lights (-1 none, -666 day light), three words whether they reach all of it, spare.
    std::array<int32_t, 16> lightIndices{-1, -1, -1, -1, -1, -1};

    // The closed shape of an object that has given a part of its surface away to those that it was
    // joined with; null while its mesh is still all of it. Whatever changes the shape of the mesh
    // changes this too (see `changeSolid`), and whatever copies the mesh shares it.
    std::shared_ptr<const Solid> solid;
    bool cutsAsSolid = false; // also in a split, which else goes by the mesh

    float boundingRadius = -1;       // -1 not computed
    std::array<float, 6> worldBox{}; // minX, maxX, minY, maxY, minZ, maxZ

    // What scene and lighting note on the object.
    int32_t cellIndex = -1; // added object: its world object; world object: a light's mark
    uint8_t changed = 1;    // the render data must be rebuilt

    // The last segment query.
    int32_t hitFace = -1;
    Vec3 hitPoint;

    // Of a deformable object; empty until its set-up.
    std::vector<Vec3> deformVectorsA, deformVectorsB; // one for each vertex
};

struct ObjectFields : ObjectValues {
    std::unique_ptr<Object> shadowMesh; // casts the shadow in place of this object
    Prop prop;
};

// Moves, and leaves an empty object behind. It does not copy by accident: the functions below say
// which copy is meant.
struct Object : ObjectFields {
    Object() = default;
    Object(Object&& other) noexcept
        : ObjectFields(std::exchange(static_cast<ObjectFields&>(other), {})) {}
    Object& operator=(Object&& other) noexcept {
        if (this != &other)
            ObjectFields::operator=(std::exchange(static_cast<ObjectFields&>(other), {}));
        return *this;
    }

    // The lists themselves are the counts: growing a list is all it takes to add to a mesh.
    uint32_t vertexCount() const { return static_cast<uint32_t>(vertices.size()); }
    uint32_t faceCount() const { return static_cast<uint32_t>(faces.size()); }
    uint32_t frameCount() const { return static_cast<uint32_t>(morphFrames.size()); }

    // Cuts in place of this object; null: its mesh does.
    const Object* booleanSource() const;

    ObjectTraits& traits() { return *this; }
    const ObjectTraits& traits() const { return *this; }

    // Corner 0, 1 or 2 of a face.
    Vertex& corner(const Face& face, int k) { return vertices[face.indices[k]]; }
    const Vertex& corner(const Face& face, int k) const { return vertices[face.indices[k]]; }
};

// Gives a mesh made from `source` what belongs to the object and not to its mesh: its traits,
// position, rotation and frame, planes, lights and solid.
void copyObjectState(const Object& source, Object& result);

// change(Object&) does to the mesh of the solid what is being done to that of the object. Copies go
// on sharing the old one.
void changeSolid(Object& object, const std::function<void(Object&)>& change,
                 bool keepsShape = false);

// The same object once more, for the user: with its state, mesh and morph frames. Everything else
// starts afresh, among it the placement by matrix and the physics body.
Object duplicateWithTraits(const Object& source);

// A plain copy to work on: without environment mapping, and with the shadow and the light of an
// object that has no property text.
Object duplicateObject(const Object& source);

// Every field, with copies of the linked objects, as undo needs it. Only the place in the physics
// is not taken: the copy has a fresh body and no links.
Object copyWholeObject(const Object& source);

void setAllFacesTexture(Object& object, int16_t texture);
void setAllFaceTags(Object& object, uint32_t tag);

// Reads the property text: whether the object casts a shadow, and which light it carries. A line
// that was deleted takes its effect with it.
void parseObjectPropertyString(Object& object);

} // namespace korvane
