// The texts of the built-in effects, put together from the pieces that they share.
#include "render/builtin_effects.h"

#include <initializer_list>
#include <string_view>
#include <utility>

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
    const Text program = placeConstants() + constant(8, "matLight", 4) + constant(12, "vecLight") +
                         "VertexShaderConstant1[13] = {0.5f, 0.5f, 0.5f, 0.5f};\n" +
                         vertexProgram("dcl_position v0\n"
                                       "dcl_normal v1\n"
                                       "dcl_texcoord0 v2\n" +
                                       Text(place) +
                                       "m3x3 r1.xyz, v1, c0\n"
                                       "dp3 oD0, -r1, c12\n"
                                       "m3x3 r2.xyz, r1, c8\n"
                                       "mad oT0.xy, r2, c13, c13\n"
                                       "mov oT1.xy, v2\n");
    return declare("TEXTURE", {"texMap", "texEnvMap"}) +
           declare("MATRIX", {"matWorld", "matViewProj", "matLight"}) +
           declare("VECTOR", {"vecLight", "posCamera"}) +
           technique("T0", {program + litTexture("texEnvMap") + addedTexture("texMap")}) +
           technique("T1", {program + litTexture("texEnvMap") + noStage(1),
                            blend("One", "One") + textureAlone("texMap")});
}

Text environmentTwoLightsText() {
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

Text twoTexturesText(std::string_view first, std::string_view second, bool light) {
    const Text firstTexture = texture(0, "tex1") + coordinates(0, "<coord0>");
    return declare("TEXTURE", {"tex1", "tex2"}) + declare("DWORD", {"coord0", "coord1"}) +
           technique("T0",
                     {firstTexture + both(0, first, "Texture", "Diffuse") + texture(1, "tex2") +
                      coordinates(1, "<coord1>") + colour(1, second, "Texture", "Current") +
                      alpha(1, "Modulate", "Texture", "Current") + noStage(2)}) +
           technique("T1", {firstTexture +
                                both(0, first == "Add" && second == "Add" ? "Add" : "Modulate",
                                     "Texture", "Diffuse") +
                                noStage(1),
                            texture(0, "tex2") + coordinates(0, "<coord1>") +
                                colour(0, "SelectArg1", "Texture", "Diffuse") +
                                alpha(0, "SelectArg1", "Diffuse", "Diffuse") + noStage(1) +
                                (light ? blend("One", "One") : blend("DestColor", "Zero"))});
}

// --- Lightmaps and bumps --------------------------------------------------------------------

// "lightmap" is the colour texture and "tex" the page with the light that falls on it.
constexpr std::string_view bumpPixels = "texld r0, t0\n"
                                        "texld r1, t1\n"
                                        "texld r2, t2\n"
                                        "texld r3, t0\n"
                                        "dp3 r4, r3_bx2, r2_bx2\n"
                                        "mul_x2 r5.rgb, r0, r1\n";
constexpr std::string_view bumpPixelsEnd = "mul r5.rgb, r5, r4\n"
                                           "mul r5.a, 1-r0, r4\n"
                                           "mov r0, r5\n";

Text bumpTextures() {
    return texture(0, "lightmap", Mip::linear) + texture(1, "tex", Mip::none) +
           texture(2, "vectors", Mip::none) + texture(3, "bump", Mip::linear);
}

// One light on the colour texture. `shade` is how the texture meets the vertex colour.
Text lightmapPass(std::string_view shade, std::string_view lit) {
    return blendIfTransparent("SrcAlpha", "InvSrcAlpha") + texture(0, "lightmap", Mip::linear) +
           coordinates(0, "0") + both(0, shade, "Texture", "Diffuse") +
           texture(1, "tex", Mip::none) + coordinates(1, "1") +
           colour(1, lit, "Texture", "Current") + alpha(1, "Modulate", "Texture", "Current") +
           noStage(2);
}

// Doubles or halves what is there, by how the bumps face the light.
Text bumpPass(std::string_view vectorsSet, std::string_view bumpSet) {
    return Text(onSameSurface) + blend("DestColor", "SrcColor") + texture(0, "vectors", Mip::none) +
           coordinates(0, vectorsSet) + both(0, "SelectArg1", "Texture", "Diffuse") +
           texture(1, "bump", Mip::linear) + coordinates(1, bumpSet) +
           colour(1, "DotProduct3", "Texture", "Current") +
           alpha(1, "SelectArg1", "Current", "Current") + noStage(2);
}

Text colourPass(std::string_view shade) {
    return blendIfTransparent("SrcAlpha", "InvSrcAlpha") + texture(0, "lightmap", Mip::linear) +
           coordinates(0, "0") + both(0, shade, "Texture", "Diffuse") + noStage(1);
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

Text darkeningParameters() {
    return declare("VECTOR",
                   {"vecLight1", "vecLight2", "vecLight3", "vecVar1", "vecVar2", "vecVar3"});
}

Text lightmapText() {
    return lightmapParameters() +
           technique("T0", {blendIfTransparent("InvSrcAlpha", "SrcAlpha") + bumpTextures() +
                            pixelProgram(Text(bumpPixels) + Text(bumpPixelsEnd))}) +
           technique("T1", {lightmapPass("SelectArg1", "Modulate"), bumpPass("2", "0")}) +
           technique("T2", {lightmapPass("SelectArg1", "Modulate2x")}) +
           technique("T3", {colourPass("SelectArg1"), lightPass()}) +
           technique("T4", {colourPass("SelectArg1")}) +
           technique("T5", {blend("Zero", "One") + "ShadeMode = Flat;\n" +
                            colour(0, "SelectArg1", "Diffuse", "Diffuse") +
                            indexed("AlphaOp", 0, "Disable") + noStage(1)});
}

// Darker near three lights: r11.x is what is left.
Text darkeningConstants() {
    return constant(8, "vecLight1") + constant(9, "vecLight2") + constant(10, "vecLight3") +
           constant(11, "vecVar1") + constant(12, "vecVar2") + constant(13, "vecVar3") +
           "VertexShaderConstant1[14] = {0.0f, 1.0f, -1.0f, 0.975f};\n";
}

Text darkening() {
    Text lines = "mov r11, c14.y\n";
    for (const auto& [light, variable] :
         {std::pair("c8", "c11"), std::pair("c9", "c12"), std::pair("c10", "c13")})
        lines += Text("add r10.xyz, ") + light +
                 ", -r0\n"
                 "dp3 r10.w, r10, r10\n"
                 "rsq r10.w, r10.w\n"
                 "mad r11.xyz, -r10.w, " +
                 variable + ".x, r11\n";
    return lines;
}

Text darkenedProgram() {
    return placeConstants() + darkeningConstants() +
           vertexProgram("dcl_position v0\n"
                         "dcl_texcoord0 v1\n"
                         "dcl_texcoord1 v2\n"
                         "dcl_texcoord2 v3\n" +
                         Text(place) + darkening() +
                         "mov oD0, r11\n"
                         "mov oT0.xy, v1\n"
                         "mov oT1.xy, v2\n"
                         "mov oT2.xy, v3\n");
}

// Effect 7's, under the names that they have in effects 7 and 8.
Text darkenedTechniques(int firstNumber) {
    const auto name = [&](int n) { return Text{'T', static_cast<char>('0' + firstNumber + n)}; };
    const Text bumpProgram = placeConstants() +
                             "VertexShaderConstant1[8] = {1.0f, 1.0f, 1.0f, 1.0f};\n" +
                             vertexProgram("dcl_position v0\n"
                                           "dcl_texcoord0 v1\n"
                                           "dcl_texcoord2 v2\n" +
                                           Text(place) +
                                           "mov oD0, c8\n"
                                           "mov oT0.xy, v2\n"
                                           "mov oT1.xy, v1\n");
    return technique(
               name(0),
               {darkenedProgram() + blendIfTransparent("InvSrcAlpha", "SrcAlpha") + bumpTextures() +
                pixelProgram(Text(bumpPixels) + "mul r5.rgb, r5, v0\n" + Text(bumpPixelsEnd))}) +
           technique(name(1), {darkenedProgram() + lightmapPass("Modulate", "Modulate"),
                               bumpProgram + bumpPass("0", "1")}) +
           technique(name(2), {darkenedProgram() + lightmapPass("Modulate", "Modulate2x")}) +
           technique(name(3), {colourPass("Modulate"), lightPass()}) +
           technique(name(4), {colourPass("Modulate")});
}

// --- Horizon --------------------------------------------------------------------------------

// The way to the eye along the surface, for looking up what bulges; r9 is it.
constexpr std::string_view alongSurface = "m3x3 r1.xyz, v1, c0\n"
                                          "add r2.xyz, c15, -r0\n"
                                          "dp3 r2.w, r2, r2\n"
                                          "rsq r2.w, r2.w\n"
                                          "mul r2.xyz, r2, r2.w\n"
                                          // the tangent lies flat, unless the surface does
                                          "mul r3.xyz, r1.zxxw, c14.zxyw\n"
                                          "mul r4.xyz, r1.yxxw, c14.yzxw\n"
                                          "max r5.x, r1.y, -r1.y\n"
                                          "slt r5.x, c14.w, r5.x\n"
                                          "add r4.xyz, r4, -r3\n"
                                          "mad r3.xyz, r4, r5.x, r3\n"
                                          // the binormal stands across both
                                          "mul r4.xyz, r1.yzxw, r3.zxyw\n"
                                          "mad r4.xyz, -r1.zxyw, r3.yzxw, r4\n"
                                          "dp3 r9.x, r2, r3\n"
                                          "dp3 r9.z, r2, -r4\n"
                                          "mov r9.y, r9.z\n"
                                          "mul r9.xy, r9, v5\n";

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
                              "dcl_texcoord3 v5\n";
    const Text constants = placeConstants() + darkeningConstants() + constant(15, "Eye");
    const Text surfaceProgram =
        constants + vertexProgram(declarations + Text(place) + Text(alongSurface) + darkening() +
                                  "mov oD0, r11\n"
                                  "mov oT0.xy, v2\n"
                                  "mov oT1.xy, v3\n"
                                  "mov oT2.xy, v4\n"
                                  "mov oT3.xyz, r9\n");
    const auto surface = [&](Mip bumpMip) {
        return surfaceProgram + blendIfTransparent("InvSrcAlpha", "SrcAlpha") +
               texture(0, "lightmap", Mip::linear) + texture(1, "tex", Mip::none) +
               texture(2, "vectors", Mip::none) + texture(3, "displace", Mip::linear) +
               texture(4, "bump", bumpMip) +
               pixelProgram("def c0, 0.04, 0.0, 0.0, 0.0\n" + parallax(3, 3) +
                            "phase\n"
                            "texld r0, r5\n"
                            "texld r1, t1\n"
                            "texld r2, t2\n"
                            "texld r4, r5\n"
                            "dp3 r3, r4_bx2, r2_bx2\n"
                            "mul_x2 r5.rgb, r0, r1\n"
                            "mul r5.rgb, r5, v0\n"
                            "mul r5.rgb, r5, r3\n"
                            "mul r4.a, r0, r1\n"
                            "mul r4.a, r4, v0\n"
                            "mul r5.a, 1-r4, r3\n"
                            "mov r0, r5\n");
    };
    // A direction of the horizon map that stands higher than the light lies in the shadow.
    const Text shadow = constants +
                        vertexProgram(declarations + Text(place) + Text(alongSurface) +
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
           darkeningParameters() + declare("VECTOR", {"Eye"}) +
           technique("T0", {surface(Mip::none), shadow}) +
           technique("T1", {surface(Mip::linear), shadow}) +
           technique("T2", {surface(Mip::linear)}) + darkenedTechniques(3);
}

// --- Shadow volumes -------------------------------------------------------------------------

struct Volume {
    bool morphs = false;
    bool marked = false;    // u of the vertex tells whether it may move
    bool clamped = false;   // ends at the near plane
    bool depthFail = false; // counts behind the surfaces
    bool farSide = false;   // moves what looks away from the light
};

Text volumeProgram(const Volume& volume) {
    Text constants = placeConstants() + constant(8, "Light") + constant(9, "Len") +
                     "VertexShaderConstant1[10] = {0.0f, 1.0f, 0.0f, 0.0f};\n";
    Text lines = "dcl_position v0\n"
                 "dcl_normal v1\n"
                 "dcl_texcoord0 v2\n";
    Text where = "v0", normal = "v1";
    if (volume.morphs) {
        constants += constant(11, "Interpolant");
        lines += "dcl_position1 v3\n"
                 "dcl_normal1 v4\n"
                 "add r1, v3, -v0\n"
                 "mad r1, r1, c11.x, v0\n"
                 "add r2, v4, -v1\n"
                 "mad r2, r2, c11.x, v1\n";
        where = "r1";
        normal = "r2";
    }
    lines += "m4x4 r0, " + where + ", c0\nm3x3 r3.xyz, " + normal +
             ", c0\n"
             "add r4.xyz, r0, -c8\n"
             "dp3 r4.w, r4, r4\n"
             "rsq r4.w, r4.w\n"
             "mul r4.xyz, r4, r4.w\n"
             "dp3 r5.x, r3, r4\n";
    lines += volume.farSide ? "sge r5.x, r5.x, c10.x\n" : "slt r5.x, r5.x, c10.x\n";
    if (volume.marked) lines += "mul r5.x, r5.x, v2.x\n";
    lines += "mul r4.xyz, r4, r5.x\n"
             "mad r0.xyz, r4, c9, r0\n";
    if (!volume.clamped) return constants + vertexProgram(lines + "m4x4 oPos, r0, c4\n");

    constants +=
        constant(12, "matView", 4) + constant(16, "matProjNearPlane", 4) + constant(20, "ZNear");
    return constants + vertexProgram(lines + "m4x4 r6, r0, c12\n"
                                             "slt r6.x, r6.z, c20.z\n"
                                             "m4x4 r7, r0, c16\n"
                                             "m4x4 r8, r7, c4\n"
                                             "m4x4 r9, r0, c4\n"
                                             "add r8, r8, -r9\n"
                                             "mad oPos, r8, r6.x, r9\n");
}

Text volumeParameters(const Volume& volume) {
    return declare("MATRIX", {"matWorld", "matViewProj", "matView", "matProjNearPlane"}) +
           declare("VECTOR", {"Light", "Len", "ZNear"}) +
           (volume.morphs ? declare("VECTOR", {"Interpolant"}) : Text());
}

Text volumePass(const Volume& volume, std::string_view cull, std::string_view operation,
                std::string_view more = "") {
    const auto stencil = [](std::string_view state, std::string_view value) {
        return "Stencil" + Text(state) + " = " + Text(value) + ";\n";
    };
    return volumeProgram(volume) + noStage(0) + blend("Zero", "One") +
           "ZWriteEnable = False;\n"
           "ShadeMode = Flat;\n" +
           "CullMode = " + Text(cull) + ";\n" + stencil("Enable", "True") + stencil("Ref", "1") +
           stencil("Mask", "0xffffffff") + stencil("WriteMask", "0xffffffff") +
           stencil("Func", "Always") + stencil("Fail", "Keep") +
           stencil("Pass", volume.depthFail ? "Keep" : operation) +
           stencil("ZFail", volume.depthFail ? operation : "Keep") + Text(more);
}

Text volumeText(const Volume& volume, bool swapped) {
    const std::string_view first = swapped ? "Cw" : "Ccw", second = swapped ? "Ccw" : "Cw";
    const Text parameters = volumeParameters(volume);
    if (volume.depthFail)
        return parameters +
               technique("T0", {volumePass(volume, first, "Incr", "ZEnable = True;\n"),
                                volumePass(volume, second, "Decr", "ZEnable = True;\n")});

    const Text nearer = "ZFunc = Less;\n";
    const Text twoSided = Text("TwoSidedStencilMode = True;\n"
                               "Ccw_StencilFunc = Always;\n"
                               "Ccw_StencilFail = Keep;\n"
                               "Ccw_StencilZFail = Keep;\n"
                               "Ccw_StencilPass = ") +
                          (volume.morphs ? "Incr;\n" : "Decr;\n");
    const Text always = volume.clamped ? nearer : Text();
    return parameters +
           technique("T0", {volumePass(volume, "None", volume.morphs ? "Decr" : "Incr",
                                       always + twoSided)}) +
           technique("T1", {volumePass(volume, first, "Decr", always),
                            volumePass(volume, second, "Incr", nearer)});
}

} // namespace

std::string builtinEffectText(int number) {
    switch (number) {
    case 0: return environmentText();
    case 1: return environmentTwoLightsText();
    case 2: return twoTexturesText("Modulate", "Modulate", false);
    case 3: return twoTexturesText("Modulate", "AddSigned", true);
    case 4: return twoTexturesText("Add", "Modulate", false);
    case 5: return twoTexturesText("Add", "Add", true);
    case 6: return lightmapText();
    case 7: return lightmapParameters() + darkeningParameters() + darkenedTechniques(0);
    case 8: return horizonText();
    case 9: return volumeText({.marked = true, .clamped = true}, false);
    case 10: return volumeText({.clamped = true}, false);
    case 11: return volumeText({.marked = true}, false);
    case 13:
        return volumeText({.morphs = true, .marked = true, .clamped = true, .farSide = true}, true);
    case 14: return volumeText({.morphs = true, .clamped = true, .farSide = true}, true);
    case 15: return volumeText({.marked = true, .depthFail = true}, false);
    case 16: return volumeText({.depthFail = true}, true);
    case 17: return volumeText({.morphs = true, .marked = true, .depthFail = true}, false);
    case 18: return volumeText({.morphs = true, .depthFail = true}, true);
    default: return {};
    }
}

} // namespace korvane
