// What the program itself draws with. A line "@name" in these texts stands for a piece that several
// of them share.
#include "effects/builtin_scripts.h"

#include <algorithm>

#include "effects/script_pieces.h"

namespace korvane {
namespace {

constexpr ScriptPiece sharedPieces[] = {
    // A tangent of the surface, which points up or, where the normal does, to the side.
    {"@tangenteConstants", R"(
    CONST up=0.0,-1.0,0.0;
    CONST up2=1.0,0.0,0.0;
    CONST SMALLF=0.9;
)"},
    {"@tangente", R"(
[MACROS]
Tangente(v)
{
    s = (up | v);
    s.y = SCALAR_ZERO - s.x;
    if (s.x<SCALAR_ZERO)
    {
        s.x = s.y;
    }
    temp1 = tgt(up , v);
    temp2 = tgt(up2 , v);
    if (s.x>SMALLF.x)
    {
        temp = temp2;
    }
    else
    {
        temp = temp1;
    }
    temp;
}
)"},

    // tmp and N: the vertex and its normal in the world.
    {"@place", R"(
        tmp = iPos *4 WORLD;
        N = iNorm *3 WORLD;
)"},
    // U and V: the ways in which u and v of the texture grow. The colour of a vertex holds the
    // first, and whether the second is normal x U or the opposite. Bump maps keep x and y of the
    // normal with the other sign, so that `turn` packs a way as they need it.
    {"@textureWays", R"(
        U = iDiffuse - SCALAR_HALF;
        V = iNorm ^ U;
        V = V * (iDiffuse.w - SCALAR_HALF);
        @bendWays
        U = U *3 WORLD;
        V = V *3 WORLD;
        U = normalise(U);
        V = normalise(V);
)"},
    // What a pass hands on unchanged.
    {"@mappingAsItIs", R"(
    [MAPPING0]
        oTexture0 = iTexture0;
)"},
    {"@vertexAsItIs", R"(
    [POSITION]
        tmp = iPos *4 WORLD;
        oPos = tmp *4 VIEWPROJ;
    [DIFFUSE]
        oDiffuse = iDiffuse;
    @mappingAsItIs
)"},
    // Variants of a source have these in other ways.
    {"@blend", ""},
    {"@palette", ""},
    {"@bendWays", ""},
    {"@cameraParameters", ""},
    {"@mirror", ""},
    {"@lightDepth", "        ZBuffer True  ZBufferWrite False\n"},
    // As @place, among two or three bones, whose numbers count registers.
    {"@blendTwoBones", R"(
        tmp = iWeights.x * (iPos *4 PALETTE[iWIndices.x])
            + iWeights.y * (iPos *4 PALETTE[iWIndices.y]);
        N = iWeights.x * (iNorm *3 PALETTE[iWIndices.x])
          + iWeights.y * (iNorm *3 PALETTE[iWIndices.y]);
)"},
    {"@blendThreeBones", R"(
        tmp = iWeights.x * (iPos *4 PALETTE[iWIndices.x])
            + iWeights.y * (iPos *4 PALETTE[iWIndices.y])
            + iWeights.z * (iPos *4 PALETTE[iWIndices.z]);
        N = iWeights.x * (iNorm *3 PALETTE[iWIndices.x])
          + iWeights.y * (iNorm *3 PALETTE[iWIndices.y])
          + iWeights.z * (iNorm *3 PALETTE[iWIndices.z]);
)"},

    // Render states.
    {"@onlyStage0", R"(
        ColorOp[1] Disable  AlphaOp[1] Disable  TextureCoordinate[0] TexCoo0
)"},
    {"@textured", R"(
        ShadeMode Smooth
        ColorOp[0] Modulate  ColorArg1[0] Diffuse  ColorArg2[0] Texture  AlphaOp[0] Disable
        @onlyStage0
)"},
    // Texture and vertex, with their alpha.
    {"@texturedVertex", R"(
        ColorOp[0] Modulate  ColorArg1[0] Texture  ColorArg2[0] Diffuse
        AlphaOp[0] Modulate  AlphaArg1[0] Texture  AlphaArg2[0] Diffuse
)"},
    // The light, whose way stands in the diffuse colour, on the relief of the surface.
    {"@relief", R"(
        Texture[0] Bump
        ColorOp[0] Dot3  ColorArg1[0] Texture  ColorArg2[0] Diffuse  AlphaOp[0] Disable
        @onlyStage0
)"},
    {"@opaque", R"(
        Blend False  ZBuffer True  ZBufferWrite True
)"},
    {"@added", R"(
        Blend True  SrcBlend One  DstBlend One
)"},
    // Up to twice as bright.
    {"@brighter", R"(
        Blend True  SrcBlend DstColor  DstBlend One
)"},
    // What faces away from the light moves away from it, and what would then lie before the near
    // plane is put on it.
    {"@volume", R"(
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        @place
        d = tmp - Light;
        d = normalise(d);
        d.w = SCALAR_ZERO;
        s = (d | N);
        @ifFacing
        {
            far = tmp;
        }
        else
        {
            @moveAway
        }
        near = far *4 PROJNEARPLANE;
        @ifBehindNearPlane
        {
            near = far;
        }
        oPos = near *4 VIEWPROJ;
    [DIFFUSE]
        oDiffuse = SCALAR_ONE;
    [RENDER_STATE]
        @stencilAlone
        @countUp
[PASS1]
    [RENDER_STATE]
        @stencilAlone
        @countDown
)"},
    {"@stencilAlone", R"(
        ColorOp[0] SelectArg1  ColorArg1[0] Diffuse  AlphaOp[0] Disable
        @onlyStage0
        ZBuffer True  ZBufferWrite False  RenderTarget Stencil
)"},
};

} // namespace

std::string expandScript(std::string_view text, const ScriptPieces& pieces) {
    std::string result;
    while (!text.empty()) {
        const size_t end = std::min(text.find('\n'), text.size() - 1) + 1;
        const std::string_view line = text.substr(0, end);
        text.remove_prefix(end);
        const size_t begin = line.find('@');
        if (begin == line.npos) {
            result += line;
            continue;
        }
        const std::string_view name = line.substr(begin, line.find_last_not_of(" \n") + 1 - begin);
        const auto isNamed = [&](const ScriptPiece& each) { return each.name == name; };
        if (const auto own = std::find_if(pieces.begin(), pieces.end(), isNamed);
            own != pieces.end())
            result += expandScript(own->text, pieces);
        else if (const auto* shared =
                     std::find_if(std::begin(sharedPieces), std::end(sharedPieces), isNamed);
                 shared != std::end(sharedPieces))
            result += expandScript(shared->text, pieces);
    }
    return result;
}

ScriptPieces operator+(ScriptPieces pieces, const ScriptPieces& more) {
    pieces.insert(pieces.end(), more.begin(), more.end());
    return pieces;
}

namespace {

// --- Skinned objects of the editor --------------------------------------------------------------

// The light by which the editor shows all that is no part of the outside. The normals point
// inwards.
constexpr std::string_view skinnedPreview = R"([VERTEXFORMAT]
    XYZ NORMAL BLEND TEX0
[DEFINES]
    MATRIX VIEWPROJ;
    MATRIX PALETTE[22];
    CONST light=-1.0,-0.3,-0.5,0.0;
    CONST shades=0.3,0.8,0.0,0.0;
    TEXTURE tex;
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        @blendThreeBones
        oPos = tmp *4 VIEWPROJ;
        N = normalise(N);
    [DIFFUSE]
        oDiffuse = min(max((light | N) , shades.x) , shades.y);
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] tex
        @textured
        @opaque
        Cull Cw
[END]
)";

// With a negative attenuation, what turns away from the light is lit.
constexpr std::string_view skinnedLit = R"([VERTEXFORMAT]
    XYZ NORMAL BLEND TEX0
[DEFINES]
    MATRIX VIEWPROJ;
    MATRIX PALETTE[21];
    VECTOR Ambient;
    VECTOR Light;
    VECTOR Color;
    VECTOR Attenuation;
    TEXTURE tex;
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        @blendTwoBones
        oPos = tmp *4 VIEWPROJ;
        u = Light - tmp;
        k = inv(u) * Attenuation;
        u = normalise(u);
    [DIFFUSE]
        oDiffuse = Ambient + Color * max((u | N) * k , SCALAR_ZERO);
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] tex
        @textured
        @opaque
[END]
)";

// There is no register left for a CONST.
constexpr std::string_view skinnedShadow = R"([VERTEXFORMAT]
    XYZ NORMAL BLEND TEX0
[DEFINES]
    MATRIX VIEWPROJ;
    MATRIX PROJNEARPLANE;
    MATRIX PALETTE[21];
    VECTOR Light;
    VECTOR VAR;
    TEXTURE tex;
@volume
[END]
)";

const ScriptPieces& skinnedShadowPieces() {
    static const ScriptPieces pieces = {
        {"@place", "@blendTwoBones"},
        {"@ifFacing", "        if (s.x > VAR.y)\n"},
        {"@moveAway", "            far = tmp + d * (VAR.x * iTexture0.x);\n"},
        {"@ifBehindNearPlane", R"(
        screen = far *4 VIEWPROJ;
        if (screen.w > VAR.z)
)"},
        {"@countUp", "        Cull Cw  Stencil Increment\n"},
        {"@countDown", "        Cull Ccw  Stencil Decrement\n"}};
    return pieces;
}

// --- Bumps and highlights -----------------------------------------------------------------------

const ScriptPieces& bumpPieces() {
    static const ScriptPieces pieces = {
        // u and u2: to the lights. k and k2: what the distance leaves of them. h: half way between
        // the eye and the first light.
        {"@twoLights", R"(
        reflected = tmp *4 REFLEC;
        oPos = reflected *4 VIEWPROJ;
        N = normalise(N);
        u = Light - tmp;
        k = min(inv(u) * Attenuation , SCALAR_ONE);
        u = normalise(u);
        u2 = Light2 - tmp;
        k2 = min(inv(u2) * Attenuation2 , SCALAR_ONE);
        u2 = normalise(u2);
        h = Camera - tmp;
        h = u + normalise(h);
        h = normalise(h);
)"},
        {"@frame", R"(
        @textureWays
        w.x = (u | U);
        w.y = (u | V);
        w.z = (u | N);
)"},
        {"@light", R"(
        s = max((h | N) , SCALAR_ZERO);
        s = s * s;
        s = s * s;
        s = s * s;
        light = Ambient + Color * (k * max((u | N) , SCALAR_ZERO));
        light = light + Color2 * (k2 * max((u2 | N) , SCALAR_ZERO));
        light = light + Color * (k * (Specular * s));
)"}};
    return pieces;
}

constexpr std::string_view bump = R"([VERTEXFORMAT]
    XYZ NORMAL DIFFUSE TEX0
    @blend
[DEFINES]
    @palette
    CONST med=0.5,0.5,0.5,0.5;
    CONST turn=-0.5,-0.5,0.5,0.0;
    PSCONST one=1.0,1.0,1.0,1.0;
    MATRIX WORLD;
    MATRIX REFLEC;
    MATRIX VIEWPROJ;
    VECTOR Ambient;
    VECTOR Camera;
    VECTOR Specular;
    VECTOR Light;
    VECTOR Color;
    VECTOR Attenuation;
    VECTOR Light2;
    VECTOR Color2;
    VECTOR Attenuation2;
    TEXTURE Tex;
    TEXTURE Bump;
[TECHNIQUE] Shaders
[PASS0]
    [POSITION]
        @place
        @twoLights
        @frame
        w2.x = (u2 | U);
        w2.y = (u2 | V);
        w2.z = (u2 | N);
        wh.x = (h | U);
        wh.y = (h | V);
        wh.z = (h | N);
    [DIFFUSE]
        oDiffuse.xyz = Color * k;
        oDiffuse.w = Specular.x;
    [SPECULAR]
        oSpecular = Color2 * k2;
    @mappingAsItIs
    [MAPPING1]
        oTexture1.xyz = med + turn * w;
    [MAPPING2]
        oTexture2.xyz = med + turn * w2;
    [MAPPING3]
        oTexture3.xyz = med + turn * wh;
    [MAPPING4]
        oTexture4 = Ambient;
    [SHADER]
        Out = sample(0 , Tex0);
        bump = sample(1 , Tex0);
        light = dotofbx2(bump , Tex1);
        light = mul_sat(light , Diffuse);
        light2 = dotofbx2(bump , Tex2);
        light2 = mul_sat(light2 , Specular);
        light = light + light2;
        light = light + Tex4;
        shine = dotofbx2(bump , Tex3);
        shine = mul_sat(shine , one);
        shine = shine * shine;
        shine = shine * shine;
        shine = shine * shine;
        shine = shine * Diffuse.w;
        shine = shine * Diffuse;
        Out.xyz = Out * light + shine;
    [RENDER_STATE]
        Texture[0] Tex
        Texture[1] Bump
        @opaque
[TECHNIQUE] Dot3
[PASS0]
    [POSITION]
        @place
        @twoLights
        @frame
    [DIFFUSE]
        @light
        oDiffuse = light * SCALAR_HALF;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        @opaque
[PASS1]
    [DIFFUSE]
        oDiffuse = med + turn * w;
    [RENDER_STATE]
        @relief
        @brighter
        ZBuffer True  ZBufferWrite False
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        @place
        @twoLights
    [DIFFUSE]
        @light
        oDiffuse = light;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        @opaque
[END]
)";

} // namespace

std::string bumpScript(const ScriptPieces& variant) {
    return expandScript(bump, variant + bumpPieces());
}

// --- Lights that are drawn one by one -----------------------------------------------------------

const ScriptPieces& lightPieces() {
    static const ScriptPieces pieces = {
        {"@lightConstants", R"(
    CONST half=0.5,0.5,0.5,0.0;
    @tangenteConstants
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    @cameraParameters
    VECTOR Light;
    VECTOR Attenuation;
    VECTOR Color;
    VECTOR Scale;
    VECTOR MinW;
)"},
        // w: the place on the texture that the light throws, and what the distance leaves of it.
        {"@lightPlane", R"(
        oPos = tmp *4 VIEWPROJ;
        T = Tangente(N);
        T = normalise(T);
        w = equation(N , tmp);
        s = plane(Light , w);
        w.z = inv(s) * Attenuation;
        w.z = max(w.z , SCALAR_ZERO);
        w.z = min(w.z , SCALAR_ONE);
        if (s.x<SCALAR_ZERO)
        {
            w.z = SCALAR_ZERO;
        }
        w.z = max(w.z , MinW.z);
        tmp = tmp - Light;
        @mirror
        s.z = SCALAR_ONE + abs(s.z);
        w.x = half.x + Scale.x * (tmp | T) * s.z;
)"},
        {"@lightPlaneAcross", R"(
        T = N ^ T;
        T = normalise(T);
        w.y = half.y + Scale.y * (tmp | T) * s.z;
)"}};
    return pieces;
}

namespace {

// A light on a texture and its relief. "Diff" is what the light throws, "Vects" the way to
// it, with x and y as in bump maps.
constexpr std::string_view bumpedLightPass = R"([VERTEXFORMAT]
    XYZ NORMAL DIFFUSE TEX0
    @blend
[DEFINES]
    @palette
    @lightConstants
    CONST turn=-0.5,-0.5,0.5,0.0;
    PSCONST h=1.0,1.0,1.0,1.0;
    VECTOR ScaleDir;
    TEXTURE Tex;
    TEXTURE Bump;
    TEXTURE Diff;
    TEXTURE Vects;
@tangente
[TECHNIQUE] Shaders
[PASS0]
    [POSITION]
        @placeOnTexture
        @lightPlane
        @lightPlaneAcross
        dir.x = half.x - ScaleDir.x * (tmp | U);
        dir.y = half.y - ScaleDir.y * (tmp | V);
    [DIFFUSE]
        oDiffuse = w.z * Color;
    @mappingAsItIs
    [MAPPING1]
        oTexture1.x = w.x;
        oTexture1.y = w.y;
    [MAPPING2]
        oTexture2.x = dir.x;
        oTexture2.y = dir.y;
    [SHADER]
        Out = sample(0 , Tex0);
        bump = sample(1 , Tex0);
        thrown = sample(2 , Tex1);
        way = sample(3 , Tex2);
        light = dotofbx2(bump , way);
        light = mul_sat(light , h);
        light = light * Diffuse;
        light = light * thrown;
        Out.xyz = Out * light;
    [RENDER_STATE]
        Texture[0] Tex
        Texture[1] Bump
        Texture[2] Diff
        Mag[2] Linear  Min[2] Linear  Mip[2] None  AddressU[2] Clamp  AddressV[2] Clamp
        Texture[3] Vects
        Mag[3] Linear  Min[3] Linear  Mip[3] None  AddressU[3] Clamp  AddressV[3] Clamp
        @added
        @lightDepth
[TECHNIQUE] Dot3
[PASS0]
    [POSITION]
        @placeOnTexture
        L = Light - tmp;
        L = normalise(L);
        @lightPlane
        @lightPlaneAcross
        way.x = (L | U);
        way.y = (L | V);
        way.z = (L | N);
    [DIFFUSE]
        oDiffuse = (w.z * SCALAR_HALF) * Color;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        @added
        @lightDepth
[PASS1]
    [DIFFUSE]
        oDiffuse = half + turn * way;
    [RENDER_STATE]
        @relief
        @brighter
        @lightDepth
[TECHNIQUE] Multitexture
[PASS0]
    [POSITION]
        @placeOnTexture
        @lightPlane
        @lightPlaneAcross
    [DIFFUSE]
        oDiffuse = w.z * Color;
    @mappingAsItIs
    [MAPPING1]
        oTexture1.x = w.x;
        oTexture1.y = w.y;
    [RENDER_STATE]
        Texture[0] Tex
        ColorOp[0] Modulate  ColorArg1[0] Diffuse  ColorArg2[0] Texture  AlphaOp[0] Disable
        Texture[1] Diff  AddressU[1] Clamp  AddressV[1] Clamp
        ColorOp[1] Modulate  ColorArg1[1] Current  ColorArg2[1] Texture  AlphaOp[1] Disable
        ColorOp[2] Disable
        TextureCoordinate[0] TexCoo0  TextureCoordinate[1] TexCoo1
        @added
        @lightDepth
[TECHNIQUE] All Cards
[PASS0]
    [POSITION]
        @placeOnTexture
        @lightPlane
        @lightPlaneAcross
    [DIFFUSE]
        oDiffuse = (w.z * SCALAR_HALF) * Color;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        @added
        @lightDepth
[PASS1]
    [DIFFUSE]
        oDiffuse = SCALAR_ONE;
    [MAPPING0]
        oTexture0.x = w.x;
        oTexture0.y = w.y;
    [RENDER_STATE]
        Texture[0] Diff  AddressU[0] Clamp  AddressV[0] Clamp
        @textured
        @brighter
        @lightDepth
[END]
)";

} // namespace

std::string bumpedLightScript(const ScriptPieces& variant) {
    // The tangents follow the texture, as those at the corners of a face must be alike: with some
    // that point up and some to the side, the face would be as bright as under the light.
    static const ScriptPieces tangents = {{"@tangenteConstants", R"(
    CONST up2=1.0,0.0,0.0;
    CONST SMALLF=0.9;
)"},
                                          {"@placeOnTexture", R"(
        @place
        @textureWays
        up = U;
)"}};
    return expandScript(bumpedLightPass, variant + tangents + lightPieces());
}

namespace {

// --- Glass ---------------------------------------------------------------------------------------

// LIGHT turns the world so that z points from the object to the eye, as in the picture of its
// surroundings.
constexpr std::string_view reflection = R"([VERTEXFORMAT]
    XYZ NORMAL TEX0
[DEFINES]
    CONST half=0.5,-0.5,0.0,0.25;
    MATRIX LIGHT;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    VECTOR Camera;
    VECTOR Color;
    TEXTURE Tex;
    TEXTURE Phong;
[TECHNIQUE] AllCards
[PASS0]
    [POSITION]
        tmp = iPos *4 WORLD;
        N = iNorm *3 WORLD;
        oPos = tmp *4 VIEWPROJ;
    [DIFFUSE]
        oDiffuse = Color;
    @mappingAsItIs
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        Blend True  SrcBlend DstColor  DstBlend Zero
[PASS1]
    [MAPPING0]
        N = normalise(N);
        v = tmp - Camera;
        v = normalise(v);
        s = (v | N);
        v = v - N * (s + s);
        v = v *3 LIGHT;
        oTexture0.x = half.x + half.x * v.x;
        oTexture0.y = half.x + half.x * v.y;
    [RENDER_STATE]
        Texture[0] Phong
        @textured
        @added
[END]
)";

// --- Light on the world --------------------------------------------------------------------------

constexpr std::string_view lightmap = R"([VERTEXFORMAT]
    XYZ DIFFUSE TEX0
[DEFINES]
    CONST one=1.0,1.0,1.0,1.0;
    TEXTURE LightTex;
    VECTOR Decal;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
[TECHNIQUE] All Cards
[PASS0]
    @vertexAsItIs
    [RENDER_STATE]
        ShadeMode Smooth
        Blend True  SrcBlend DstColor  DstBlend SrcColor
        Texture[0] LightTex
        @texturedVertex
        @onlyStage0
        ZBuffer True  ZBufferWrite False
[END]
)";

// --- Plants -------------------------------------------------------------------------------------

const ScriptPieces& plantPieces() {
    static const ScriptPieces pieces = {{"@plantDefines", R"(
    CONST zero;
    CONST one=1.0,1.0,1.0,1.0;
    CONST half=0.5,-0.5,0.0,0.25;
    CONST PI2=1.57;
    CONST up=0.0,-1.0,0.0;
    CONST med=0.5,0.5,0.5,0.5;
    TEXTURE Tex;
    TEXTURE Bump;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    VECTOR Light;
    VECTOR Camera;
    VECTOR Ambient;
    VECTOR Color;
)"},
                                        {"@lit", R"(
        u = Light - tPos;
        u = normalise(u);
        oPos = tPos *4 VIEWPROJ;
    [DIFFUSE]
        oDiffuse = Ambient + Color * max((u | N) , zero);
    @mappingAsItIs
)"},
                                        // w: the way to the light in the frame of the surface.
                                        // Relief maps have x and y the other way round.
                                        {"@lightWay", R"(
        u = tPos - Light;
        u = normalise(u);
        T = tgt(up , N);
        T = normalise(T);
        B = N ^ T;
        w.x = (u | T);
        w.y = (u | B);
        u = Light - tPos;
        u = normalise(u);
        w.z = (u | N);
)"},
                                        {"@litPass", R"(
[PASS0]
    [POSITION]
        @stand
        @lit
    [RENDER_STATE]
        Texture[0] Tex
        @textured
        @opaque
        Cull Ccw
)"},
                                        {"@litAndRelief", R"(
    @litPass
[PASS1]
    [DIFFUSE]
        @lightWay
        @packedWay
    [RENDER_STATE]
        @relief
        @brighter
        ZBuffer True  ZBufferWrite False  Cull Ccw
)"}};
    return pieces;
}

const ScriptPieces& still() {
    static const ScriptPieces pieces = {{"@format", "    XYZ NORMAL TEX0\n"},
                                        {"@distort", ""},
                                        {"@packedWay", "        oDiffuse = med + w;\n"},
                                        {"@stand", R"(
        tPos = iPos *4 WORLD;
        N = iNorm *3 WORLD;
)"}};
    return pieces;
}

// The first weight holds the plant, the second takes it along with the wind.
const ScriptPieces& swaying() {
    static const ScriptPieces pieces = {{"@format", "    XYZ NORMAL BLEND TEX0\n"},
                                        {"@distort", "    MATRIX DISTORT;\n"},
                                        {"@packedWay", "        oDiffuse = med + Color * w;\n"},
                                        {"@stand", R"(
        tPos = iWeights.x*(iPos*4WORLD) + iWeights.y*(iPos*4DISTORT);
        N = iWeights.x*(iNorm*3WORLD) + iWeights.y*(iNorm*3DISTORT);
)"}};
    return pieces;
}

constexpr std::string_view branches = R"([VERTEXFORMAT]
    @format
[DEFINES]
    @plantDefines
[TECHNIQUE] All cards
    @litAndRelief
[END]
)";

constexpr std::string_view swayingBranches = R"([VERTEXFORMAT]
    @format
[DEFINES]
    @plantDefines
    @distort
    PSCONST one=1.0,1.0,1.0,1.0;
[TECHNIQUE] Shaders
[PASS0]
    [POSITION]
        @stand
        @lit
    [SPECULAR]
        @lightWay
        oSpecular = med + med * w;
    [SHADER]
        Out = sample(0 , Tex0);
        bump = sample(1 , Tex0);
        Out = Out * Diffuse;
        bump = dotofbx2(bump , Specular);
        bump = mul_sat(bump , one);
        Out = Out + bump * Out;
    [RENDER_STATE]
        Texture[0] Tex   Mip[0] Linear
        Texture[1] Bump  Mip[1] Linear
        @opaque
[TECHNIQUE] Dot3
    @litAndRelief
[TECHNIQUE] All cards
    @litPass
[END]
)";

constexpr std::string_view leaves = R"([VERTEXFORMAT]
    @format
[DEFINES]
    @plantDefines
    @distort
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        @stand
        @lit
    [RENDER_STATE]
        Texture[0] Tex
        ShadeMode Smooth
        ColorOp[0] Modulate  ColorArg1[0] Texture  ColorArg2[0] Diffuse
        AlphaOp[0] SelectArg1  AlphaArg1[0] Texture
        @onlyStage0
        Blend True  SrcBlend SrcAlpha  DstBlend InvSrcAlpha
        ZBuffer True  ZBufferWrite True  Cull Ccw
[END]
)";

// --- Particles ----------------------------------------------------------------------------------

// The first coordinates are a corner, the second the size. Samples stay off the edge of the
// texture.
constexpr std::string_view particle = R"([VERTEXFORMAT]
    XYZ DIFFUSE TEX0 TEX1
[DEFINES]
    CONST half=0.5,0.5;
    CONST half2=0.48,0.48;
    CONST one=1.0,1.0,1.0,1.0;
    MATRIX WORLD;
    MATRIX VIEWPROJ;
    VECTOR tangent;
    VECTOR binormal;
    VECTOR scale;
    TEXTURE tex;
[TECHNIQUE] All cards
[PASS0]
    [POSITION]
        q = iTexture0 * iTexture1;
        tmp = iPos *4 WORLD;
        corner = q.x * tangent + q.y * binormal;
        tmp = tmp + scale * corner;
        oPos = tmp *4 VIEWPROJ;
    [DIFFUSE]
        @colour
    [MAPPING0]
        oTexture0 = half + half2 * iTexture0;
    [RENDER_STATE]
        ShadeMode Smooth
        Texture[0] tex
        ColorOp[0] Modulate  ColorArg1[0] Diffuse  ColorArg2[0] Texture
        AlphaOp[0] Modulate  AlphaArg1[0] Diffuse  AlphaArg2[0] Texture
        ColorOp[1] Disable  AlphaOp[1] Disable
        ColorOp[2] Disable  AlphaOp[2] Disable
        ColorOp[3] Disable  AlphaOp[3] Disable
        TextureCoordinate[0] TexCoo0  TextureCoordinate[1] TexCoo1
        Cull Ccw
[END]
)";

} // namespace

std::string particleScript(const ScriptPieces& variant) {
    return expandScript(particle,
                        variant + ScriptPieces{{"@colour", "        oDiffuse = iDiffuse;\n"}});
}

// --- All of them --------------------------------------------------------------------------------

const BuiltinEffectScripts& builtinEffectScripts() {
    static const BuiltinEffectScripts scripts = [] {
        BuiltinEffectScripts all;
        all[EFFECT_SCRIPT_SKINNED_PREVIEW] = expandScript(skinnedPreview);
        all[EFFECT_SCRIPT_SKINNED_LIT] = expandScript(skinnedLit);
        all[EFFECT_SCRIPT_SKINNED_SHADOW] = expandScript(skinnedShadow, skinnedShadowPieces());
        all[EFFECT_SCRIPT_BUMP] = bumpScript();
        all[EFFECT_SCRIPT_TEXBUMPLIGHTDIR] = bumpedLightScript();
        all[EFFECT_SCRIPT_REF] = expandScript(reflection);
        all[EFFECT_SCRIPT_LIGHTMAP] = expandScript(lightmap);
        addScriptsForPrograms(all);
        return all;
    }();
    return scripts;
}

const std::array<std::string, 4>& vegetalEffectScripts() {
    static const std::array<std::string, 4> scripts = {
        expandScript(branches, still() + plantPieces()),
        expandScript(leaves, still() + plantPieces()),
        expandScript(swayingBranches, swaying() + plantPieces()),
        expandScript(leaves, swaying() + plantPieces()),
    };
    return scripts;
}

const std::string& particleEffectScript() {
    static const std::string script = particleScript();
    return script;
}

} // namespace korvane
