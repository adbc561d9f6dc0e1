// Vertex and pixel programs: assembly text goes in, a function in GLSL comes out, and the 3D
// device builds its shaders around it.
//
// Vertex programs, "vs.1.1":
//     dcl_USAGE vN      position, position1, blendweight, blendindices, normal, normal1, color0,
//                       color1, texcoord0..3; without number: 0
//     mov add sub mul mad dp3 dp4 min max sge slt rcp rsq exp log expp lit m4x4 m3x3
//     v0..v15, r0..r31, c0..c127, c[n+a0.x], a0.x, oPos, oD0, oD1, oT0..oT4
// Pixel programs, "ps.1.4":
//     def cN,x,y,z,w    texld    texcrd    phase    mov add sub mul mad dp3 dp4 lrp
//     endings _x2 _x4 _sat; sources -r, 1-r, r_bx2; texld samples the stage that its target
//     names, r0..r5; r0..r31, c0..c7, v0, v1, t0..t4; the result is r0
// Write masks and swizzles are made of xyzw or rgba; the last component of a swizzle stands for
// those that it lacks. An instruction has a line of its own. Upper and lower case are alike.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/result.h"

namespace korvane {

constexpr int vertexConstantCount = 128;

// `void vertexShader()`, and before it whatever it needs. It may read the vec4 attributes
// position0, position1, blendweight, blendindices, normal0, normal1, color0, color1 and
// texcoord0..3, and the constants, `uniform vec4 c[constantCount]`. It sets oPos, oD0, oD1 and
// oT0..oT4, which start as (0,0,0,1), white, black and (0,0,0,1). dp3(a, b) and dp4(a, b) are
// there: only with them do its positions equal those of the fixed pipeline to the bit.
struct VertexShader {
    std::string glsl;
    int constantCount; // at least 1

    friend bool operator==(const VertexShader&, const VertexShader&) = default;
};

// `void pixelShader()` likewise. It may read v0, v1, t0..t4 and texture(stages[n], place), n a
// literal number, and sets r0.
struct PixelShader {
    std::string glsl;

    friend bool operator==(const PixelShader&, const PixelShader&) = default;
};

// The same text gives the same program each time. A refusal names the line, counted from
// `firstLine`. Constants from `constantLimit` on are refused, and read as 0 when a0.x leads there.
// `inputs` are dcl_ lines that stand outside the program.
Result<std::shared_ptr<const VertexShader>>
assembleVertexShader(std::string_view text, int firstLine = 1,
                     int constantLimit = vertexConstantCount, std::string_view inputs = {});
Result<std::shared_ptr<const PixelShader>> assemblePixelShader(std::string_view text,
                                                               int firstLine = 1);

} // namespace korvane
