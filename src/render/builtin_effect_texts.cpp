// The texts of the built-in effects, put together from the pieces that they share.
#include "render/builtin_effects.h"

#include <initializer_list>
#include <string_view>

namespace korvane {
namespace {

using Text = std::string;

// --- States ---------------------------------------------------------------------------------

Text indexed(std::string_view state, int stage, std::string_view value) {
    return Text(state) + "[" + std::to_string(stage) + "] = " + Text(value) + ";\n";
}

enum class Mip { asItWas, none, linear };

Text texture(int stage, std::string_view parameter, Mip mip = Mip::asItWas) {
    Text text = indexed("Texture", stage, "<" + Text(parameter) + ">") +
                indexed("MinFilter", stage, "Linear") + indexed("MagFilter", stage, "Linear") +
                indexed("AddressU", stage, "Wrap") + indexed("AddressV", stage, "Wrap");
    if (mip != Mip::asItWas)
        text += indexed("MipFilter", stage, mip == Mip::linear ? "Linear" : "None");
    return text;
}

Text colour(int stage, std::string_view operation, std::string_view a, std::string_view b) {
    return indexed("ColorOp", stage, operation) + indexed("ColorArg1", stage, a) +
           indexed("ColorArg2", stage, b);
}

Text alpha(int stage, std::string_view operation, std::string_view a, std::string_view b) {
    return indexed("AlphaOp", stage, operation) + indexed("AlphaArg1", stage, a) +
           indexed("AlphaArg2", stage, b);
}

Text both(int stage, std::string_view operation, std::string_view a, std::string_view b) {
    return colour(stage, operation, a, b) + alpha(stage, operation, a, b);
}

Text coordinates(int stage, std::string_view set) { return indexed("TexCoordIndex", stage, set); }

Text noStage(int stage) {
    return indexed("ColorOp", stage, "Disable") + indexed("AlphaOp", stage, "Disable");
}

Text blend(std::string_view source, std::string_view destination, std::string_view on = "True") {
    return "AlphaBlendEnable = " + Text(on) + ";\nSrcBlend = " + Text(source) +
           ";\nDestBlend = " + Text(destination) + ";\n";
}

constexpr std::string_view noBlend = "AlphaBlendEnable = False;\n";
constexpr std::string_view onSameSurface = "ZFunc = Equal;\n";

Text blendIfTransparent(std::string_view source, std::string_view destination) {
    return blend(source, destination, "<transparent>");
}

// --- Programs -------------------------------------------------------------------------------

Text constant(int place, std::string_view parameter, int registers = 1) {
    return "VertexShaderConstant" + std::to_string(registers) + "[" + std::to_string(place) +
           "] = <" + Text(parameter) + ">;\n";
}

Text vertexProgram(std::string_view lines) {
    return "VertexShader = decl { } asm {\nvs.1.1\n" + Text(lines) + "};\n";
}

Text pixelProgram(std::string_view lines) {
    return "PixelShader = asm {\nps.1.4\n" + Text(lines) + "};\n";
}

// c0 to c7 are the same in every vertex program, and so are the first two lines behind the
// declarations: r0 is the place in the world.
Text placeConstants() { return constant(0, "matWorld", 4) + constant(4, "matViewProj", 4); }
constexpr std::string_view place = "m4x4 r0, v0, c0\n"
                                   "m4x4 oPos, r0, c4\n";

// --- Structure ------------------------------------------------------------------------------

Text technique(std::string_view name, std::initializer_list<Text> passes) {
    Text text = "TECHNIQUE " + Text(name) + " {\n";
    int number = 0;
    for (const Text& pass : passes)
        text += "PASS P" + std::to_string(number++) + " {\n" + pass + "}\n";
    return text + "}\n";
}

Text declare(std::string_view type, std::initializer_list<std::string_view> names) {
    Text text;
    for (const std::string_view name : names) text += Text(type) + " " + Text(name) + ";\n";
    return text;
}

// --- Environment maps -----------------------------------------------------------------------

// The first stage in the light of the vertices.
Text litTexture(std::string_view parameter) {
    return texture(0, parameter) + colour(0, "Modulate", "Texture", "Diffuse") +
           alpha(0, "SelectArg1", "Diffuse", "Diffuse") + coordinates(0, "0");
}

// The second stage, laid over the first.
Text addedTexture(std::string_view parameter) {
    return texture(1, parameter) + colour(1, "Add", "Texture", "Current") +
           alpha(1, "SelectArg1", "Current", "Current") + coordinates(1, "1") + noStage(2);
}

Text textureAlone(std::string_view parameter) {
    return texture(0, parameter) + both(0, "SelectArg1", "Texture", "Diffuse") +
           coordinates(0, "0") + noStage(1);
}

Text environmentText() {
    // Both lights together, and the environment as the eye sees it reflected. The two sets of
    // coordinates change places when the second stage is a pass of its own.
    const auto program = [](int mapStage, int reflectionStage) {
        return placeConstants() + constant(8, "matLight", 4) + constant(12, "vecLight") +
               constant(13, "vecLight2") + constant(14, "ambient") + constant(15, "posCamera") +
               "VertexShaderConstant1[16] = {0.5f, 1.0f, -1.0f, 2.0f};\n" +
               vertexProgram("dcl_position v0\n"
                             "dcl_normal v1\n"
                             "dcl_texcoord0 v2\n" +
                             Text(place) +
                             "m3x3 r1.xyz, v1, c0\n"
                             "dp3 r2, -r1, c12\n"
                             "max r2, r2, c14\n"
                             "dp3 r3, -r1, c13\n"
                             "max r3, r3, c14\n"
                             "add r2, r2, r3\n"
                             "min oD0, r2, c16.y\n"
                             "add r4.xyz, r0, -c15\n"
                             "dp3 r4.w, r4, r4\n"
                             "rsq r4.w, r4.w\n"
                             "mul r4.xyz, r4, r4.w\n"
                             "mad r4.xyz, r1, -c16.w, r4\n"
                             "dp3 r4.w, r4, r4\n"
                             "rsq r4.w, r4.w\n"
                             "mul r4.xyz, r4, r4.w\n"
                             "m3x3 r5.xyz, -r4, c8\n"
                             "min r5.xy, r5, c16.y\n"
                             "max r5.xy, r5, c16.z\n"
                             "mad oT" +
                             std::to_string(reflectionStage) + ".xy, r5, c16.x, c16.x\nmov oT" +
                             std::to_string(mapStage) + ".xy, v2\n");
    };
    return declare("TEXTURE", {"texMap", "texEnvMap"}) +
           declare("MATRIX", {"matWorld", "matViewProj", "matLight"}) +
           declare("VECTOR", {"vecLight", "vecLight2", "posCamera", "ambient"}) +
           technique("T0", {program(0, 1) + litTexture("texMap") + addedTexture("texEnvMap")}) +
           technique("T1", {Text(noBlend) + textureAlone("texMap"),
                            program(1, 0) + blend("One", "One") + textureAlone("texEnvMap")});
}

// --- Two textures ---------------------------------------------------------------------------

Text twoTexturesText() {
    const Text first =
        texture(0, "tex1") + coordinates(0, "<coord0>") + both(0, "Modulate", "Texture", "Diffuse");
    return declare("TEXTURE", {"tex1", "tex2"}) + declare("DWORD", {"coord0", "coord1"}) +
           technique("T0", {first + texture(1, "tex2") + coordinates(1, "<coord1>") +
                            both(1, "Modulate", "Texture", "Current") + noStage(2)}) +
           technique("T1", {first + noStage(1), texture(0, "tex2") + coordinates(0, "<coord1>") +
                                                    colour(0, "SelectArg1", "Texture", "Diffuse") +
                                                    alpha(0, "SelectArg1", "Diffuse", "Diffuse") +
                                                    noStage(1) + blend("DestColor", "Zero")});
}

// --- Lightmaps and bumps --------------------------------------------------------------------

// "lightmap" is the colour texture and "tex" the page with the light that falls on it.
constexpr std::string_view bumpPixels = "texld r0, t0\n"
                                        "texld r1, t1\n"
                                        "texld r2, t2\n"
                                        "texld r3, t0\n"
                                        "dp3 r4, r3_bx2, r2_bx2\n"
                                        "mul_x2 r5.rgb, r0, r1\n"
                                        "mul r5.rgb, r5, r4\n"
                                        "mul r5.a, 1-r0, r4\n"
                                        "mov r0, r5\n";

Text bumpTextures() {
    return texture(0, "lightmap", Mip::linear) + texture(1, "tex", Mip::none) +
           texture(2, "vectors", Mip::none) + texture(3, "bump", Mip::linear);
}

// One light on the colour texture.
Text lightmapPass(std::string_view lit) {
    return blendIfTransparent("SrcAlpha", "InvSrcAlpha") + texture(0, "lightmap", Mip::linear) +
           coordinates(0, "0") + both(0, "SelectArg1", "Texture", "Diffuse") +
           texture(1, "tex", Mip::none) + coordinates(1, "1") +
           colour(1, lit, "Texture", "Current") + alpha(1, "Modulate", "Texture", "Current") +
           noStage(2);
}

// Doubles or halves what is there, by how the bumps face the light.
Text bumpPass() {
    return Text(onSameSurface) + blend("DestColor", "SrcColor") + texture(0, "vectors", Mip::none) +
           coordinates(0, "2") + both(0, "SelectArg1", "Texture", "Diffuse") +
           texture(1, "bump", Mip::linear) + coordinates(1, "0") +
           colour(1, "DotProduct3", "Texture", "Current") +
           alpha(1, "SelectArg1", "Current", "Current") + noStage(2);
}

Text colourPass() {
    return blendIfTransparent("SrcAlpha", "InvSrcAlpha") + texture(0, "lightmap", Mip::linear) +
           coordinates(0, "0") + both(0, "SelectArg1", "Texture", "Diffuse") + noStage(1);
}

Text lightPass() {
    return Text(onSameSurface) + blend("DestColor", "SrcColor") + texture(0, "tex", Mip::none) +
           coordinates(0, "1") + colour(0, "SelectArg1", "Texture", "Diffuse") +
           alpha(0, "SelectArg1", "Diffuse", "Diffuse") + noStage(1);
}

Text lightmapParameters() {
    return declare("TEXTURE", {"tex", "lightmap", "vectors", "bump"}) +
           declare("DWORD", {"transparent"}) + declare("MATRIX", {"matWorld", "matViewProj"});
}

// From the best to the plainest.
Text lightmapTechniques() {
    return technique("Bumps", {blendIfTransparent("InvSrcAlpha", "SrcAlpha") + bumpTextures() +
                               pixelProgram(bumpPixels)}) +
           technique("BumpsInTwoPasses", {lightmapPass("Modulate"), bumpPass()}) +
           technique("Flat", {lightmapPass("Modulate2x")}) +
           technique("FlatInTwoPasses", {colourPass(), lightPass()});
}

// --- Horizon --------------------------------------------------------------------------------

// The way to the eye as the texture runs, for looking up what bulges; r9 is it. The colour of a
// vertex holds the way in which u grows, and on which side of it and the normal v does.
constexpr std::string_view alongTexture = "add r2.xyz, c15, -r0\n"
                                          "dp3 r2.w, r2, r2\n"
                                          "rsq r2.w, r2.w\n"
                                          "mul r2.xyz, r2, r2.w\n"
                                          "add r3, v5, -c14.x\n"
                                          "mul r4.xyz, v1.yzxw, r3.zxyw\n"
                                          "mad r4.xyz, -v1.zxyw, r3.yzxw, r4\n"
                                          "mul r4.xyz, r4, r3.w\n"
                                          "m3x3 r5.xyz, r3, c0\n"
                                          "m3x3 r6.xyz, r4, c0\n"
                                          // halved by the colour, the second one twice
                                          "dp3 r9, r2, r5\n"
                                          "dp3 r9.y, r2, r6\n"
                                          "mul r9.xyz, r9, c14.yzww\n";

// Moves the coordinates by the height there: r5 are the new ones. `heights` is the stage with the
// heights, and `way` the set with the way to the eye.
Text parallax(int heights, int way) {
    const Text n = std::to_string(heights), m = std::to_string(way);
    return "texcrd r0.rgb, t0\n"
           "texcrd r1.rgb, t" +
           m + "\ntexld r" + n + ", t0\nmul r5, r" + n +
           "_bx2, c0.r\n"
           "mad r5.rgb, r5.a, r1, r0\n";
}

Text horizonText() {
    const Text declarations = "dcl_position v0\n"
                              "dcl_normal v1\n"
                              "dcl_texcoord0 v2\n"
                              "dcl_texcoord1 v3\n"
                              "dcl_texcoord2 v4\n"
                              "dcl_color0 v5\n";
    const Text constants = placeConstants() + constant(15, "Eye") +
                           "VertexShaderConstant1[14] = {0.5f, 2.0f, 4.0f, 0.0f};\n";
    const Text surfaceProgram =
        constants + vertexProgram(declarations + Text(place) + Text(alongTexture) +
                                  "mov oT0.xy, v2\n"
                                  "mov oT1.xy, v3\n"
                                  "mov oT2.xy, v4\n"
                                  "mov oT3.xyz, r9\n");
    const Text surface = surfaceProgram + blendIfTransparent("InvSrcAlpha", "SrcAlpha") +
                         texture(0, "lightmap", Mip::linear) + texture(1, "tex", Mip::none) +
                         texture(2, "vectors", Mip::none) + texture(3, "displace", Mip::linear) +
                         texture(4, "bump", Mip::linear) +
                         pixelProgram("def c0, 0.04, 0.0, 0.0, 0.0\n" + parallax(3, 3) +
                                      "phase\n"
                                      "texld r0, r5\n"
                                      "texld r1, t1\n"
                                      "texld r2, t2\n"
                                      "texld r4, r5\n"
                                      "dp3 r3, r4_bx2, r2_bx2\n"
                                      "mul_x2 r5.rgb, r0, r1\n"
                                      "mul r5.rgb, r5, r3\n"
                                      "mul r4.a, r0, r1\n"
                                      "mul r5.a, 1-r4, r3\n"
                                      "mov r0, r5\n");
    // A direction of the horizon map that stands higher than the light lies in the shadow.
    const Text shadow = constants +
                        vertexProgram(declarations + Text(place) + Text(alongTexture) +
                                      "mov oD0, c14.y\n"
                                      "mov oT0.xy, v2\n"
                                      "mov oT1.xy, v4\n"
                                      "mov oT2.xyz, r9\n") +
                        blend("SrcAlpha", "InvSrcAlpha") + texture(0, "horizon", Mip::linear) +
                        texture(1, "vectors", Mip::none) + texture(2, "displace", Mip::linear) +
                        pixelProgram("def c0, 0.04, 0.0, 0.0, 0.0\n"
                                     "def c1, -1.0, -1.0, 1.0, 1.0\n"
                                     "def c2, 0.0, 0.0, 0.08, 0.0\n"
                                     "def c3, 0.15, 0.15, 0.15, 0.15\n"
                                     "def c4, 10000.0, 1.0, 0.0, 0.0\n" +
                                     parallax(2, 2) +
                                     "phase\n"
                                     "texld r0, r5\n"
                                     "texld r1, t1\n"
                                     "mov r3, r1_bx2\n"
                                     "mul r3, r3.xyxy, c1\n"
                                     "sub r3, r3, r0\n"
                                     "mad_sat r3, r3, c4.x, c4.y\n"
                                     "lrp r3, r3, c4.y, c2\n"
                                     "mov r0.rgb, c2\n"
                                     "dp4 r0.a, r3, c3\n");
    return lightmapParameters() + declare("TEXTURE", {"displace", "horizon"}) +
           declare("VECTOR", {"Eye"}) + technique("Horizon", {surface, shadow}) +
           lightmapTechniques();
}

// --- Shadow volumes -------------------------------------------------------------------------

// What faces the light moves away from it, as far as u of the vertex allows, and ends at the near
// plane.
Text volumeProgram() {
    return placeConstants() + constant(8, "Light") + constant(9, "Len") +
           "VertexShaderConstant1[10] = {0.0f, 1.0f, 0.0f, 0.0f};\n" + constant(12, "matView", 4) +
           constant(16, "matProjNearPlane", 4) + constant(20, "ZNear") +
           vertexProgram("dcl_position v0\n"
                         "dcl_normal v1\n"
                         "dcl_texcoord0 v2\n"
                         "m4x4 r0, v0, c0\n"
                         "m3x3 r3.xyz, v1, c0\n"
                         "add r4.xyz, r0, -c8\n"
                         "dp3 r4.w, r4, r4\n"
                         "rsq r4.w, r4.w\n"
                         "mul r4.xyz, r4, r4.w\n"
                         "dp3 r5.x, r3, r4\n"
                         "slt r5.x, r5.x, c10.x\n"
                         "mul r5.x, r5.x, v2.x\n"
                         "mul r4.xyz, r4, r5.x\n"
                         "mad r0.xyz, r4, c9, r0\n"
                         "m4x4 r6, r0, c12\n"
                         "slt r6.x, r6.z, c20.z\n"
                         "m4x4 r7, r0, c16\n"
                         "m4x4 r8, r7, c4\n"
                         "m4x4 r9, r0, c4\n"
                         "add r8, r8, -r9\n"
                         "mad oPos, r8, r6.x, r9\n");
}

Text stencil(std::string_view state, std::string_view value) {
    return "Stencil" + Text(state) + " = " + Text(value) + ";\n";
}

Text volumePass(std::string_view cull, std::string_view operation) {
    return volumeProgram() + noStage(0) + blend("Zero", "One") +
           "ZWriteEnable = False;\n"
           "ZFunc = Less;\n"
           "ShadeMode = Flat;\n" +
           "CullMode = " + Text(cull) + ";\n" + stencil("Enable", "True") + stencil("Ref", "1") +
           stencil("Mask", "0xffffffff") + stencil("WriteMask", "0xffffffff") +
           stencil("Func", "Always") + stencil("Fail", "Keep") + stencil("Pass", operation) +
           stencil("ZFail", "Keep");
}

// Counts the walls that lie before the surfaces.
Text volumeText() {
    const Text otherSide = "TwoSidedStencilMode = True;\n"
                           "Ccw_StencilFunc = Always;\n"
                           "Ccw_StencilFail = Keep;\n"
                           "Ccw_StencilZFail = Keep;\n"
                           "Ccw_StencilPass = Decr;\n";
    return declare("MATRIX", {"matWorld", "matViewProj", "matView", "matProjNearPlane"}) +
           declare("VECTOR", {"Light", "Len", "ZNear"}) +
           technique("T0", {volumePass("None", "Incr") + otherSide}) +
           technique("T1", {volumePass("Ccw", "Decr"), volumePass("Cw", "Incr")});
}

} // namespace

std::string builtinEffectText(int number) {
    switch (number) {
    case environmentEffect: return environmentText();
    case twoTexturesEffect: return twoTexturesText();
    case lightmapEffect: return lightmapParameters() + lightmapTechniques();
    case horizonEffect: return horizonText();
    case shadowVolumeEffect: return volumeText();
    default: return {};
    }
}

} // namespace korvane
