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
