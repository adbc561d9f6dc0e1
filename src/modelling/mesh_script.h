// A small language that makes and combines meshes:
//
//     OBJ1 CUBE 4 4 4
//     OBJ2 SPHERE 2.5 16
//     SUB BOOLEEN OBJ1 OBJ2
//     OUT ADD OBJ1 OBJ2
//     OUT POS 0 -2 0
//     END
//
// Words end at a single blank or line end. A statement is a target, a command and its arguments.
// The objects are OBJ1 to OBJ4, and the result, which any other word means. A0 to A3 hold numbers,
// RGB0 to RGB3 colours.
//
// The modeller runs no such text: the language is offered to programs built on the engine.
#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "core/vertex_face_pool.h"

namespace korvane {

// Appends the result to the pool, placed in the world. The inputs, of which any may be null, are
// OBJ1 to OBJ4 at the start. Returns what was passed over, with the numbers of the lines. What
// cannot be made is refused in the same way, and the pool stays as it was.
Result<std::vector<std::string>> runMeshGenScript(VertexFacePool& pool, std::string_view script,
                                                  const std::array<const Object*, 4>& inputs);

} // namespace korvane
