// The mesh of an object's shadow. Effects move every second side of its edges away from the
// light: the edges of the outline open into walls, all others stay shut. The stencil then counts
// how many such walls lie before each pixel (shadow volumes, after Crow and Heidmann).
#pragma once

#include "core/object.h"
#include "render/vertex_buffer_container.h"

namespace korvane {

// Every edge becomes a quad between its two faces, whose normals it has, and every face is
// repeated. u is 0 only on the far side of an edge that has no second face; v is 1 on the faces.
void buildShadowVolumeContainer(VertexBufferContainer& container, const Object& object,
                                uint32_t flags);

// Places and normals anew, after vertices were moved. An object that has fewer vertices or faces
// than then is refused. Buffer 0 is the container itself, and the others are its morph buffers.
Result<void> refreshContainerFromObject(VertexBufferContainer& container, const Object& object,
                                        int buffer = 0);

} // namespace korvane
