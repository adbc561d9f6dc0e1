// Builds `SceneObject::litBuffers`, from which the lit scene is drawn. The meshes of the objects
// stay as they are.
//
// A world object with a part has
//     render          the part, by textures, lightmap pages and layers
//     reflection      of a room whose part has `reflectionFlag`: its faces before the mirror
//     lightDirection  the object itself with the side that is seen in front, for carried lights
//     inMovingShadow  with more than three lights: the faces that of the first three only the light
//                     of its moving shadows reaches, with the light that is left there
// and an added object
//     main            with the effect of glass or of bumps, or mapped with its environment
//     lightDirection  unless it is glass
//     shadow          its shadow volume, unless it has too many faces
//
// A game gives a thing that is no glass and has no environment another look by
// replaceContainerEffect for its `main`. The lit scene fills what the source names of
//     MATRIX   WORLD  VIEWPROJ
//     VECTOR   Camera  Ambient  Specular  Light  Color  Attenuation  Light2  Color2  Attenuation2
//     TEXTURE  Tex  Bump
// and leaves other names empty. Light and Camera lie where WORLD leads; over its distance, a light
// has the strength Attenuation. Each lighting, and each new making of the buffers, brings the old
// look back.
#pragma once

#include "scene/scene.h"

namespace korvane {

// The texture of the first off-screen target, which shows glass what lies around it.
constexpr int16_t phongTextureIndex = -1;

// From the part that it has. Objects can be built side by side.
void buildWorldObjectRenderData(const Scene& scene, SceneObject& object);

// Once it is built: a bit for each of the first three slots whose light reaches a face. None where
// the lightmaps hold the shadows.
unsigned slotsOnFaces(const SceneObject& object);

// That of the light whose moving shadows fall on it. Within a house the sun comes before the lamps,
// and so may a lamp beyond the wall.
int slotOfMovingShadows(const SceneObject& object);

// Also finds its cell, measures it and reads its property text. On the thread of the 3D device.
void buildAddedObjectRenderData(Scene& scene, SceneObject& object);
void buildAllAddedObjectRenderData(Scene& scene);

// After vertices of an added object were moved. The buffers of one with morph frames only follow
// them; one that has no buffers gets none.
void refreshAddedObjectRenderData(Scene& scene, SceneObject& object);

// Parts, buffers and shadows go; the atlas stays.
void releaseAllLightingData(Scene& scene);

// When an object has become deformable: pins its top tenth, and moves its rotation into the mesh.
void prepareDeformableWorldObject(Object& object);

} // namespace korvane
