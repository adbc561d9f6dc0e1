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

// What the first stage makes of texture and vertex colour, and the second of texture and that.
// Where the card has one stage only, the second texture is added or multiplies.
Text twoTexturesText(std::string_view first, std::string_view second) {
    const bool adds = second != "Modulate";
    const Text firstTexture = texture(0, "tex1") + coordinates(0, "<coord0>");
    return declare("TEXTURE", {"tex1", "tex2"}) + declare("DWORD", {"coord0", "coord1"}) +
           technique("T0",
                     {firstTexture + both(0, first, "Texture", "Diffuse") + texture(1, "tex2") +
                      coordinates(1, "<coord1>") + colour(1, second, "Texture", "Current") +
                      alpha(1, "Modulate", "Texture", "Current") + noStage(2)}) +
           technique("T1",
                     {firstTexture +
                          both(0, second == "Add" ? "Add" : "Modulate", "Texture", "Diffuse") +
                          noStage(1),
                      texture(0, "tex2") + coordinates(0, "<coord1>") +
                          colour(0, "SelectArg1", "Texture", "Diffuse") +
                          alpha(0, "SelectArg1", "Diffuse", "Diffuse") + noStage(1) +
                          (adds ? blend("One", "One") : blend("DestColor", "Zero"))});
}

// --- Lightmaps and bumps --------------------------------------------------------------------

// "lightmap" is the colour texture and "tex" the page with the light that falls on it.
constexpr std::string_view bumpPixels = "texld r0, t0\n"
                                        "texld r1, t1\n"
                                        "texld r2, t2\n"
                                        "texld r3, t0\n"
                                        "dp3 r4, r3_bx2, r2_bx2\n"
                                        "mul_x2 r5.rgb, r0, r1\n"
                                        "mul r5.a, 1-r0, r4\n"
                                        "mul r5.rgb, r5, r4\n";

Text bumpTextures() {
    return texture(0, "lightmap", Mip::linear) + texture(1, "tex", Mip::none) +
           texture(2, "vectors", Mip::none) + texture(3, "bump", Mip::linear);
}

// One light on the colour texture. `shade` is how that meets the vertex colour.
Text lightmapPass(std::string_view shade, std::string_view lit) {
    return blendIfTransparent("SrcAlpha", "InvSrcAlpha") + texture(0, "lightmap", Mip::linear) +
           coordinates(0, "0") + both(0, shade, "Texture", "Diffuse") +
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

// From the best to the plainest; the last two are the colour alone, and depth alone.
Text lightmapText() {
    return lightmapParameters() +
           technique("T0", {blendIfTransparent("InvSrcAlpha", "SrcAlpha") + bumpTextures() +
                            pixelProgram(Text(bumpPixels) + "mov r0, r5\n")}) +
           technique("T1", {lightmapPass("SelectArg1", "Modulate"), bumpPass()}) +
           technique("T2", {lightmapPass("SelectArg1", "Modulate2x")}) +
           technique("T3", {colourPass("SelectArg1"), lightPass()}) +
           technique("T4", {colourPass("SelectArg1")}) +
           technique("T5", {blend("Zero", "One") + "ShadeMode = Flat;\n" +
                            colour(0, "SelectArg1", "Diffuse", "Diffuse") +
                            indexed("AlphaOp", 0, "Disable") + noStage(1)});
}

// --- Light pages that are darker near three lights ------------------------------------------

Text darkeningParameters() {
    return declare("VECTOR",
                   {"vecLight1", "vecLight2", "vecLight3", "vecVar1", "vecVar2", "vecVar3"});
}

// c16 is white.
Text darkeningConstants() {
    return constant(8, "vecLight1") + constant(9, "vecLight2") + constant(10, "vecLight3") +
           constant(11, "vecVar1") + constant(12, "vecVar2") + constant(13, "vecVar3") +
           "VertexShaderConstant1[16] = {1.0f, 1.0f, 1.0f, 1.0f};\n";
}

// r11 is what is left. The modeller's lights have a variable of 0, and leave all.
constexpr std::string_view darkening = "mov r11, c16\n"
                                       "add r10.xyz, c8, -r0\n"
                                       "dp3 r10.w, r10, r10\n"
                                       "rsq r10.w, r10.w\n"
                                       "mad r11.xyz, -r10.w, c11.x, r11\n"
                                       "add r10.xyz, c9, -r0\n"
                                       "dp3 r10.w, r10, r10\n"
                                       "rsq r10.w, r10.w\n"
                                       "mad r11.xyz, -r10.w, c12.x, r11\n"
                                       "add r10.xyz, c10, -r0\n"
                                       "dp3 r10.w, r10, r10\n"
                                       "rsq r10.w, r10.w\n"
                                       "mad r11.xyz, -r10.w, c13.x, r11\n";

// As those of lightmapText. `shade` is how the colour texture meets the colours of the vertices
// where no program darkens them.
Text darkenedTechniques(int firstNumber, std::string_view shade) {
    const auto name = [&](int n) { return "T" + std::to_string(firstNumber + n); };
    const auto program = [](std::string_view outputs) {
        return placeConstants() + darkeningConstants() +
               vertexProgram("dcl_position v0\n"
                             "dcl_texcoord0 v1\n"
                             "dcl_texcoord1 v2\n"
                             "dcl_texcoord2 v3\n" +
                             Text(place) + Text(outputs));
    };
    const Text darkened = program(Text(darkening) + "mov oD0, r11\n"
                                                    "mov oT0.xy, v1\n"
                                                    "mov oT1.xy, v2\n"
                                                    "mov oT2.xy, v3\n");
    const Text plain = program("mov oT0.xy, v3\n"
                               "mov oT1.xy, v1\n");
    return technique(name(0),
                     {darkened + blendIfTransparent("InvSrcAlpha", "SrcAlpha") + bumpTextures() +
                      pixelProgram(Text(bumpPixels) + "mul r5.rgb, r5, v0\n"
                                                      "mov r0, r5\n")}) +
           technique(name(1),
                     {darkened + lightmapPass("Modulate", "Modulate"), plain + bumpPass()}) +
           technique(name(2), {darkened + lightmapPass("Modulate", "Modulate2x")}) +
           technique(name(3), {colourPass(shade), lightPass()}) +
           technique(name(4), {colourPass(shade)});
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
    const Text constants = placeConstants() + darkeningConstants() + constant(15, "Eye") +
                           "VertexShaderConstant1[14] = {0.5f, 2.0f, 4.0f, 0.0f};\n";
    const Text surfaceProgram = constants + vertexProgram(declarations + Text(place) +
                                                          Text(alongTexture) + Text(darkening) +
                                                          "mov oD0, r11\n"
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
                                      "mul r5.rgb, r5, v0\n"
                                      "mul r5.rgb, r5, r3\n"
                                      "mul r4.a, r0, r1\n"
                                      "mul r4.a, r4, v0\n"
                                      "mul r5.a, 1-r4, r3\n"
                                      "mov r0, r5\n");
    // A direction of the horizon map that stands higher than the light lies in the shadow.
    const Text shadow = constants +
                        vertexProgram(declarations + Text(place) + Text(alongTexture) +
                                      "mov oD0, c16\n"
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
    // The colours of the vertices are no shade here.
    return lightmapParameters() + declare("TEXTURE", {"displace", "horizon"}) +
           darkeningParameters() + declare("VECTOR", {"Eye"}) + technique("T0", {surface, shadow}) +
           technique("T1", {surface, shadow}) + technique("T2", {surface}) +
           darkenedTechniques(3, "SelectArg1");
}

// --- Shadow volumes -------------------------------------------------------------------------

struct Volume {
    bool marked = true;     // u of the vertex tells how far it may move
    bool clamped = true;    // ends at the near plane
    bool morphs = false;    // between two poses
    bool depthFail = false; // counts behind the surfaces, not before them
};

// What faces the light moves away from it; of a morphing one, what looks away.
Text volumeProgram(const Volume& volume) {
    Text constants = placeConstants() + constant(8, "Light") + constant(9, "Len") +
                     "VertexShaderConstant1[10] = {0.0f, 1.0f, 0.0f, 0.0f};\n";
    Text lines = "dcl_position v0\n"
                 "dcl_normal v1\n"
                 "dcl_texcoord0 v2\n";
    if (volume.morphs) {
        constants += constant(11, "Interpolant");
        lines += "dcl_position1 v3\n"
                 "dcl_normal1 v4\n"
                 "add r1, v3, -v0\n"
                 "mad r1, r1, c11.x, v0\n"
                 "add r2, v4, -v1\n"
                 "mad r2, r2, c11.x, v1\n"
                 "m4x4 r0, r1, c0\n"
                 "m3x3 r3.xyz, r2, c0\n";
    } else {
        lines += "m4x4 r0, v0, c0\n"
                 "m3x3 r3.xyz, v1, c0\n";
    }
    lines += "add r4.xyz, r0, -c8\n"
             "dp3 r4.w, r4, r4\n"
             "rsq r4.w, r4.w\n"
             "mul r4.xyz, r4, r4.w\n"
             "dp3 r5.x, r3, r4\n";
    lines +=
        volume.morphs && !volume.depthFail ? "sge r5.x, r5.x, c10.x\n" : "slt r5.x, r5.x, c10.x\n";
    if (volume.marked) lines += "mul r5.x, r5.x, v2.x\n";
    lines += "mul r4.xyz, r4, r5.x\n"
             "mad r0.xyz, r4, c9, r0\n";
    if (!volume.clamped) return constants + vertexProgram(lines + "m4x4 oPos, r0, c4\n");
    return constants + constant(12, "matView", 4) + constant(16, "matProjNearPlane", 4) +
           constant(20, "ZNear") +
           vertexProgram(lines + "m4x4 r6, r0, c12\n"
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

Text volumePass(const Volume& volume, std::string_view cull, std::string_view operation) {
    return volumeProgram(volume) + noStage(0) + blend("Zero", "One") + "ZWriteEnable = False;\n" +
           (volume.depthFail ? "ZEnable = True;\n" : "ZFunc = Less;\n") + "ShadeMode = Flat;\n" +
           "CullMode = " + Text(cull) + ";\n" + stencil("Enable", "True") + stencil("Ref", "1") +
           stencil("Mask", "0xffffffff") + stencil("WriteMask", "0xffffffff") +
           stencil("Func", "Always") + stencil("Fail", "Keep") +
           stencil("Pass", volume.depthFail ? "Keep" : operation) +
           stencil("ZFail", volume.depthFail ? operation : "Keep");
}

// Counts the walls of the volume. `turned` is one whose walls look the other way.
Text volumeText(const Volume& volume, bool turned = false) {
    const std::string_view first = turned ? "Cw" : "Ccw", second = turned ? "Ccw" : "Cw";
    const Text parameters =
        declare("MATRIX", {"matWorld", "matViewProj", "matView", "matProjNearPlane"}) +
        declare("VECTOR", {"Light", "Len", "ZNear", "Interpolant"});
    if (volume.depthFail)
        return parameters + technique("T0", {volumePass(volume, first, "Incr"),
                                             volumePass(volume, second, "Decr")});
    const Text otherSide = "TwoSidedStencilMode = True;\n"
                           "Ccw_StencilFunc = Always;\n"
                           "Ccw_StencilFail = Keep;\n"
                           "Ccw_StencilZFail = Keep;\n"
                           "Ccw_StencilPass = " +
                           Text(turned ? "Incr;\n" : "Decr;\n");
    return parameters +
           technique("T0", {volumePass(volume, "None", turned ? "Decr" : "Incr") + otherSide}) +
           technique("T1", {volumePass(volume, first, "Decr"), volumePass(volume, second, "Incr")});
}

// --- For programs on the engine. The modeller draws with none of these. ---------------------

// One light, and the environment as the normals look.
Text environmentOneLightText() {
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

Text programEffectText(int number) {
    switch (number) {
    case environmentOneLightEffect: return environmentOneLightText();
    case twoTexturesEffect + 1: return twoTexturesText("Modulate", "AddSigned");
    case twoTexturesEffect + 2: return twoTexturesText("Add", "Modulate");
    case twoTexturesEffect + 3: return twoTexturesText("Add", "Add");
    case darkenedLightmapEffect:
        return lightmapParameters() + darkeningParameters() + darkenedTechniques(0, "Modulate");
    case shadowVolumeEffect + 1: return volumeText({.marked = false});
    case openVolumeEffect: return volumeText({.clamped = false});
    case morphVolumeEffect: return volumeText({.morphs = true}, true);
    case morphVolumeEffect + 1: return volumeText({.marked = false, .morphs = true}, true);
    case depthFailVolumeEffect: return volumeText({.clamped = false, .depthFail = true});
    case depthFailVolumeEffect + 1:
        return volumeText({.marked = false, .clamped = false, .depthFail = true}, true);
    case depthFailMorphVolumeEffect:
        return volumeText({.clamped = false, .morphs = true, .depthFail = true});
    case depthFailMorphVolumeEffect + 1:
        return volumeText({.marked = false, .clamped = false, .morphs = true, .depthFail = true},
                          true);
    default: return {};
    }
}

} // namespace

std::string builtinEffectText(int number) {
    switch (number) {
    case environmentEffect: return environmentText();
    case twoTexturesEffect: return twoTexturesText("Modulate", "Modulate");
    case lightmapEffect: return lightmapText();
    case horizonEffect: return horizonText();
    case shadowVolumeEffect: return volumeText({});
    default: return programEffectText(number);
    }
}

} // namespace korvane
