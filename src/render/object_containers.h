// Containers made from objects.
#pragma once

#include "core/object.h"
#include "render/render_device.h"

namespace korvane {

// What a scene draws of an object: one part for each set of textures, light pages, blend mode and
// layer that its faces ask for.
//
// Here the tag of a face is its layer, 0 to 7, `lightmap` and `lightmapCell` are its two entries of
// the lightmap atlas, and `selectMark` is its blend mode. Texture coordinates are those of the
// vertices. `withNormal` together with `withSecondTexture` puts the way of the texture into the
// colours of the container, where the bump effects of effects/builtin_scripts.h read it.
std::unique_ptr<VertexBufferContainer>
buildObjectRenderBuffers(RenderDevice& device, const Object& object, uint32_t flags);

// Places and normals anew, after vertices were moved. False, and nothing is written, unless it was
// built with `keepSourceMap` from vertices that the object still has.
bool followObjectVertices(VertexBufferContainer& container, const Object& object);

// The whole object as it is, without parts. Texture coordinates are those of the face corners, or
// with `uvFromVertices` of the vertices, where the shapes of modelling/primitives.h have theirs.
void buildContainerFromObject(VertexBufferContainer& container, uint32_t flags,
                              const Object& object);

} // namespace korvane
