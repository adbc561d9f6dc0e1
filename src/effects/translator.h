// The effect language, in which the looks of the 3D view are written: what a vertex and a pixel
// program compute, in sections that read like C, and the states of each pass.
//
//     [VERTEXFORMAT]  XYZ NORMAL TEX0
//     [DEFINES]       MATRIX WORLD; MATRIX VIEWPROJ; VECTOR Color; TEXTURE Tex;
//     [TECHNIQUE]     All Cards
//     [PASS0]
//         [POSITION]      tmp = iPos *4 WORLD; oPos = tmp *4 VIEWPROJ;
//         [DIFFUSE]       oDiffuse = Color;
//         [MAPPING0]      oTexture0 = iTexture0;
//         [RENDER_STATE]  Texture[0] Tex  Blend False
//
// Any new name is a variable, and ".x" to ".w" pick its components. Numbers need a name, too:
// "CONST grey=0.5,0.5,0.5,1.0;". A vertex program has
//
//     inputs      iPos  iNorm  iDiffuse  iSpecular  iTexture0 to iTexture2, by XYZ NORMAL DIFFUSE
//                 SPECULAR TEX0 to TEX2; iWeights iWIndices by BLEND; iPos2 iNorm2 by MORPH
//     outputs     oPos  oDiffuse  oSpecular  oTexture0 to oTexture4
//     constants   SCALAR_ZERO  SCALAR_HALF  SCALAR_ONE  SCALAR_PI
//     operators   + - * /   a|b dot product   a^b cross product
//                 point *4 MATRIX   direction *3 MATRIX
//     choices     if (a.x < b.x) { ... } else { ... }, not in one another
//     vectors     normalise(v)  norme(v) length  inv(v) 1/length  dot(a,b)
//                 tgt(a,b) a without its share along b
//                 equation(normal,point) plane  plane(point,plane) distance
//     components  min(a,b)  max(a,b)  abs(a)  floor(a)
//                 sge(a,b) 1 where a >= b, else 0  slt(a,b) 1 where a < b, else 0
//     numbers     rcp(a.x) 1/x  rsq(a.x) 1/root  log2  exp2  sin  cos  tan  asin  acos  atan
//
// and a pixel program, [SHADER] under a [TECHNIQUE] that needs SHADERS, has
//
//     inputs      Diffuse  Specular  Tex0 to Tex4
//     textures    Out = sample(0,Tex0), then others by stage: a = sample(1,Tex0) ...
//     output      Out
//     operators   + - *   a|b   1-a
//     functions   mul  mul_x2  mul_x4  mul_sat  dot  dot_sat  lerp(share,a,b)  lerp_sat
//                 dotofbx2(a,b) of directions that are stored as colours
//
// with numbers by PSCONST. render_states.cpp has the keys and words of [RENDER_STATE].
//
// Translation gives the text of an effect for the 3D device, with the parameters that [DEFINES]
// names and one technique, "T0".
#pragma once

#include <string>
#include <string_view>

#include "platform/result.h"

namespace korvane {

// What the graphics card can do. The first technique that needs no more is translated.
struct EffectCaps {
    bool capsMultiTexture = false;  // MULTITEXTURE
    bool capsDot3 = false;          // DOT3
    bool capsPixelShader14 = false; // SHADERS

    friend auto operator<=>(const EffectCaps&, const EffectCaps&) = default;
};

// Where the text tells what a vertex has: by dcl_ lines of the program, or by the fields of the
// vertex buffers in the "decl" block before it. The 3D device reads both.
enum class VertexInputs { inProgram, inStreams };

// A refusal names the line of the source. Both are kept: asking again costs nothing. Main thread
// only.
Result<std::string> parseEffectSource(std::string_view source, EffectCaps caps,
                                      VertexInputs inputs = VertexInputs::inProgram);

} // namespace korvane
