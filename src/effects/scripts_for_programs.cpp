// Sources for programs on the engine. The modeller draws with none of these; many are variants of
// those that it has, with bones, or with the light as a surface mirrors it.
#include "effects/script_pieces.h"

namespace korvane {
namespace {

// tmp and N: the vertex and its normal in the world, where two bones take them.
const ScriptPieces& weighted() {
    static const ScriptPieces pieces = {{"@blend", "    BLEND\n"},
                                        {"@palette", "    MATRIX PALETTE[10];\n"},
                                        {"@place", R"(
        @blendTwoBones
        tmp = tmp *4 WORLD;
        N = N *3 WORLD;
)"},
                                        {"@bendWays", R"(
        U = iWeights.x * (U *3 PALETTE[iWIndices.x]) + iWeights.y * (U *3 PALETTE[iWIndices.y]);
        V = iWeights.x * (V *3 PALETTE[iWIndices.x]) + iWeights.y * (V *3 PALETTE[iWIndices.y]);
)"}};
    return pieces;
}

// The light is seen where the line from it to the eye behind the mirror crosses the surface.
const ScriptPieces& mirrored() {
    static const ScriptPieces pieces = {{"@cameraParameters", R"(
    MATRIX VIEW;
    VECTOR Camera;
)"},
                                        {"@mirror", R"(
        spot = Camera - Light;
        e = spot - tmp;
        e = (e | N);
        depth = N * e.x;
        spot = spot - depth;
        spot = spot - depth;
        way = s.x + e.x;
        tmp = tmp - spot * (s.x / way.x);
)"}};
    return pieces;
}

// --- Lights that are drawn one by one -----------------------------------------------------------

constexpr std::string_view lightPass = R"([VERTEXFORMAT]
    XYZ NORMAL TEX0
    @blend
[DEFINES]
    @palette
    @lightConstants
    TEXTURE Tex;
@tangente
[TECHNIQUE] All Cards
[PASS0]
    [POSITION]
        @place
        @lightPlane
        @lightPlaneAcross
    [DIFFUSE]
        oDiffuse = w.z * Color;
    [MAPPING0]
        oTexture0.x = w.x;
        oTexture0.y = w.y;
    [RENDER_STATE]
        @blending
        Texture[0] Tex  AddressU[0] Clamp  AddressV[0] Clamp
        ColorOp[0] Modulate  ColorArg1[0] Diffuse  ColorArg2[0] Texture  AlphaOp[0] Disable
        @onlyStage0
        ZBuffer True  ZBufferWrite True
[END]
)";

std::string firstLight(const ScriptPieces& variant = {}) {
    return expandScript(lightPass, variant + ScriptPieces{{"@blending", "        Blend False\n"}} +
                                       lightPieces());
}

std::string furtherLight(const ScriptPieces& variant = {}) {
    return expandScript(lightPass, variant + ScriptPieces{{"@blending", "@added"}} + lightPieces());
}

// --- Shadow volumes -----------------------------------------------------------------------------

// The near plane is told by the depth of view.
constexpr std::string_view shadowVolume = R"([VERTEXFORMAT]
    XYZ NORMAL TEX0
    @blend
[DEFINES]
    @palette
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    MATRIX VIEW;
    MATRIX PROJNEARPLANE;
    VECTOR Light;
    VECTOR Len;
    VECTOR ZNear;
@volume
[END]
)";

const ScriptPieces& volumePieces() {
    static const ScriptPieces pieces = {
        {"@ifFacing", "        if (s.x > SCALAR_ZERO)\n"},
        {"@moveAway", "            far = tmp + d * (Len.x * iTexture0.x);\n"},
        {"@ifBehindNearPlane", R"(
        seen = far *4 VIEW;
        if (seen.z > ZNear.z)
)"},
        {"@countUp", "        Cull Ccw  Stencil Increment\n"},
        {"@countDown", "        Cull Cw  Stencil Decrement\n"}};
    return pieces;
}

// --- What has a texture alone, and nothing ------------------------------------------------------

constexpr std::string_view textureOnly = R"([VERTEXFORMAT]
    XYZ NORMAL TEX0
    @blend
[DEFINES]
    @palette
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    TEXTURE Tex;
[TECHNIQUE] All Cards
[PASS0]
    [POSITION]
        @place
        oPos = tmp *4 VIEWPROJ;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textureAlone
        @blending
        ZBuffer True  ZBufferWrite True
[END]
)";

const ScriptPieces& alonePieces() {
    static const ScriptPieces pieces = {{"@blending", ""}, {"@textureAlone", R"(
        ColorOp[0] SelectArg1  ColorArg1[0] Texture
        AlphaOp[0] SelectArg1  AlphaArg1[0] Texture
        @onlyStage0
)"}};
    return pieces;
}

constexpr std::string_view nothing = R"([VERTEXFORMAT]
    XYZ NORMAL TEX0
[DEFINES]
    CONST one=1.0,1.0,1.0,1.0;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
[TECHNIQUE] All Cards
[PASS0]
    [POSITION]
        tmp=iPos*4WORLD;
        oPos=tmp*4VIEWPROJ;
    [DIFFUSE]
        oDiffuse=one;
    [RENDER_STATE]
        Blend True  SrcBlend Zero  DstBlend One
        ColorOp[0] SelectArg1  ColorArg1[0] Diffuse  AlphaOp[0] Disable
        @onlyStage0
[END]
)";

constexpr std::string_view waves = R"([VERTEXFORMAT]
    XYZ DIFFUSE TEX0
[DEFINES]
    CONST height=0.05,0.05,0.05,0.0;
    CONST shift=0.01,0.01,0.0,0.0;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    VECTOR d;
    TEXTURE Tex;
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        tmp = iPos *4 WORLD;
        angle = d + iDiffuse * (SCALAR_PI + SCALAR_PI);
        wave.x = sin(angle.x);
        wave.y = cos(angle.y);
        wave.z = sin(angle.z);
        tmp.xyz = tmp + height * wave;
        oPos = tmp *4 VIEWPROJ;
    [MAPPING0]
        oTexture0.xy = iTexture0 + shift * wave;
    [RENDER_STATE]
        Texture[0] Tex
        @textureAlone
        @opaque
        Cull Ccw
[END]
)";

// --- Shadows of plants --------------------------------------------------------------------------

constexpr std::string_view vegetalShadow = R"([VERTEXFORMAT]
    XYZ DIFFUSE TEX0 TEX1
[DEFINES]
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    VECTOR Decal;
    TEXTURE Tex;
    TEXTURE Shadow;
[TECHNIQUE] All Cards
[PASS0]
    @vertexAsItIs
    [MAPPING1]
        oTexture1 = iTexture1;
    [RENDER_STATE]
        Texture[0] Tex
        @texturedVertex
        Texture[1] Shadow  AddressU[1] Clamp  AddressV[1] Clamp
        ColorOp[1] Modulate  ColorArg1[1] Texture  ColorArg2[1] Current
        AlphaOp[1] Modulate  AlphaArg1[1] Texture  AlphaArg2[1] Current
        ColorOp[2] Disable  AlphaOp[2] Disable
        TextureCoordinate[0] TexCoo0  TextureCoordinate[1] TexCoo1
        ZBuffer True  ZBufferWrite False
[END]
)";

} // namespace

void addScriptsForPrograms(BuiltinEffectScripts& scripts) {
    const ScriptPieces opaque = {{"@blending", "        Blend False\n"}},
                       writesDepth = {{"@lightDepth", "        ZBuffer True  ZBufferWrite True\n"}},
                       palette = {{"@palette", "    MATRIX PALETTE[10];\n"}};
    scripts[EFFECT_SCRIPT_WEIGHTED] = bumpScript(weighted());
    scripts[EFFECT_SCRIPT_TEXONLY_WEIGHTED] =
        expandScript(textureOnly, weighted() + opaque + alonePieces());
    scripts[EFFECT_SCRIPT_SHADOWS_WEIGHTED] =
        expandScript(shadowVolume, weighted() + volumePieces());
    scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR_W] = bumpedLightScript(weighted() + writesDepth);
    scripts[EFFECT_SCRIPT_TEXBUMPLIGHTDIR_S] = bumpedLightScript(mirrored());
    scripts[EFFECT_SCRIPT_LIGHTDIR] = furtherLight();
    scripts[EFFECT_SCRIPT_LIGHTDIR_START] = firstLight();
    scripts[EFFECT_SCRIPT_LIGHTDIR_S] = furtherLight(mirrored());
    scripts[EFFECT_SCRIPT_LIGHTDIR_START_S] = firstLight(mirrored());
    scripts[EFFECT_SCRIPT_LIGHTDIR_W] = furtherLight(weighted());
    scripts[EFFECT_SCRIPT_LIGHTDIR_START_W] = firstLight(weighted());
    scripts[EFFECT_SCRIPT_VOID] = expandScript(nothing);
    scripts[EFFECT_SCRIPT_WAVES] = expandScript(waves, alonePieces());
    scripts[EFFECT_SCRIPT_TEXTUREONLY] = expandScript(textureOnly, alonePieces());
    scripts[EFFECT_SCRIPT_TEXTUREONLY_PALETTE] = expandScript(textureOnly, palette + alonePieces());
    scripts[EFFECT_SCRIPT_SHADOWS_INSIDE] = expandScript(shadowVolume, volumePieces());
    scripts[EFFECT_SCRIPT_VEGETAL_SHADOW] = expandScript(vegetalShadow);
}

const std::string& halfParticleEffectScript() {
    static const std::string script =
        particleScript({{"@colour", "        oDiffuse.xyzw = half.x * iDiffuse.xyzw;\n"}});
    return script;
}

} // namespace korvane
