// One object as a block of bytes, the form in which plug-in modules hand over their meshes.
// It carries less than an object holds: no vertex colours, skin, corner coordinates or physics,
// and of tags only 16 bits.
#pragma once

#include "core/object.h"
#include "formats/compression/block_stream.h"

namespace korvane {

// The short one has positions, texture coordinates and corners, and nothing else of the mesh. A
// stream does not tell its form: who reads it must know.
enum class ObjectStreamForm { full, small };

// Offered to programs built on the engine, such as modules; the modeller only reads.
// Refuses a mesh whose vertices 16-bit indices cannot name.
Result<void> writeObjectStream(const Object& object, BlockStream& stream,
                               ObjectStreamForm form = ObjectStreamForm::full);

// Normals are computed anew. The cell and the lights, which belong to another scene, are not
// taken over.
Result<Object> readObjectStream(BlockStreamReader& reader,
                                ObjectStreamForm form = ObjectStreamForm::full);

// A serialized block that holds two words and then an object stream. The words announce linked
// objects behind it, which are not read.
Result<Object> readPackedObject(BlockStreamReader& reader);

} // namespace korvane
