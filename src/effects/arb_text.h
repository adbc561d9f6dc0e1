// The vertex programs of the effect language as OpenGL has them of its own, "!!ARBvp1.0".
//
// Matrices are state.matrix.program, in the order of their defines, vectors and arrays follow one
// another in program.env; positions are vertex.attrib[0], weights 1, normals 2, colours 3 and 4,
// bone numbers 6 and texture coordinates 8 to 10. The second pose of MORPH has its positions in 1
// and its normals in 3.
// Offered to programs built on the engine; the modeller does not need them.
#pragma once

#include "effects/translator.h"

namespace korvane {

Result<std::string> getEffectArbText(std::string_view source, EffectCaps caps, size_t pass = 0);

} // namespace korvane
