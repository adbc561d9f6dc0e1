#include "effects/builtin_scripts.h"

#include <initializer_list>
#include <string_view>

namespace korvane {
namespace {

std::string join(std::initializer_list<std::string_view> pieces) {
    std::string text;
    for (const std::string_view each : pieces) text += each;
    return text;
}

// --- Pieces
// -----------------------------------------------------------------------------------------

// A tangent of the surface, which runs along `up` or, where the normal is near it, along `up2`.
constexpr std::string_view tangenteConstants = R"(
	CONST up=0.0,-1.0,0.0;
	CONST up2=1.0,0.0,0.0;
	CONST SMALLF=0.9;
)";
constexpr std::string_view tangenteMacro = R"(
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
)";

constexpr std::string_view plainFormat = "[VERTEXFORMAT]\n	XYZ NORMAL TEX0\n[DEFINES]\n";
constexpr std::string_view skinnedFormat = "[VERTEXFORMAT]\n	XYZ NORMAL BLEND TEX0\n[DEFINES]\n";

// tmp and N: the vertex and its normal in the world. Bone numbers count registers.
constexpr std::string_view placeInWorld = R"(
		tmp = iPos *4 WORLD;
		N = iNorm *3 WORLD;
)";
constexpr std::string_view blendTwoBones = R"(
		tmp = iWeights.x * (iPos *4 PALETTE[iWIndices.x])
		    + iWeights.y * (iPos *4 PALETTE[iWIndices.y]);
		N = iWeights.x * (iNorm *3 PALETTE[iWIndices.x])
		  + iWeights.y * (iNorm *3 PALETTE[iWIndices.y]);
)";
constexpr std::string_view blendThreeBones = R"(
		tmp = iWeights.x * (iPos *4 PALETTE[iWIndices.x])
		    + iWeights.y * (iPos *4 PALETTE[iWIndices.y])
		    + iWeights.z * (iPos *4 PALETTE[iWIndices.z]);
		N = iWeights.x * (iNorm *3 PALETTE[iWIndices.x])
		  + iWeights.y * (iNorm *3 PALETTE[iWIndices.y])
		  + iWeights.z * (iNorm *3 PALETTE[iWIndices.z]);
)";
constexpr std::string_view placeBonesInWorld = R"(
		tmp = tmp *4 WORLD;
		N = N *3 WORLD;
)";

// What differs between an object and its skinned variant.
struct Skin {
    std::string_view format, palette;
    std::string place;
};

Skin unskinned() { return {plainFormat, "", std::string(placeInWorld)}; }
Skin skinned() {
    return {skinnedFormat, "	MATRIX PALETTE[10];\n", join({blendTwoBones, placeBonesInWorld})};
}

constexpr std::string_view textured = R"(
		ShadeMode				Smooth
		ColorOp[0]				Modulate
		ColorArg1[0]			Diffuse
		ColorArg2[0]			Texture
		AlphaOp[0]				Disable
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		TextureCoordinate[0]	TexCoo0
)";
constexpr std::string_view textureAlone = R"(
		ColorOp[0]				SelectArg1
		ColorArg1[0]			Texture
		AlphaOp[0]				SelectArg1
		AlphaArg1[0]			Texture
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		TextureCoordinate[0]	TexCoo0
)";
// The relief, by the direction of the light that stands in the diffuse colour.
constexpr std::string_view relief = R"(
		ColorOp[0]				Dot3
		ColorArg1[0]			Texture
		ColorArg2[0]			Diffuse
		AlphaOp[0]				Disable
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		TextureCoordinate[0]	TexCoo0
		Texture[0]				Bump
)";
constexpr std::string_view opaque = R"(
		Blend					False
		ZBuffer					True
		ZBufferWrite			True
)";
constexpr std::string_view colourAlone = R"(
		ColorOp[0]				SelectArg1
		ColorArg1[0]			Diffuse
		AlphaOp[0]				Disable
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		ZBuffer					True
		ZBufferWrite			False
		RenderTarget			Stencil
)";

// --- Skinned objects of the editor
// --------------------------------------------------------------------

std::string skinnedPreview() {
    return join({skinnedFormat, R"(
	MATRIX VIEWPROJ;
	MATRIX PALETTE[22];
	TEXTURE tex;
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
)",
                 blendThreeBones, R"(
		oPos = tmp *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = SCALAR_HALF + max(N.x , SCALAR_ZERO);
	[MAPPING0]
		oTexture0 = iTexture0;
	[RENDER_STATE]
		Texture[0]				tex
		Cull					Cw
)",
                 textured, opaque, "[END]\n"});
}

// The brightness falls with the distance; a negative attenuation lights what turns away.
std::string skinnedLit() {
    return join({skinnedFormat, R"(
	MATRIX VIEWPROJ;
	MATRIX PALETTE[21];
	VECTOR Ambient;
	VECTOR Light;
	VECTOR Color;
	VECTOR Attenuation;
	TEXTURE tex;
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
)",
                 blendTwoBones, R"(
		oPos = tmp *4 VIEWPROJ;
		u = Light - tmp;
		k = inv(u) * Attenuation;
		u = normalise(u);
	[DIFFUSE]
		oDiffuse = Ambient + Color * max((u | N) * k , SCALAR_ZERO);
	[MAPPING0]
		oTexture0 = iTexture0;
	[RENDER_STATE]
		Texture[0]				tex
		Cull					Cw
)",
                 textured, opaque, "[END]\n"});
}

// There is no register left for a CONST.
std::string skinnedShadow() {
    return join({skinnedFormat, R"(
	MATRIX VIEWPROJ;
	MATRIX PROJNEARPLANE;
	MATRIX PALETTE[21];
	VECTOR Light;
	VECTOR VAR;
	TEXTURE tex;
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
)",
                 blendTwoBones, R"(
		d = tmp - Light;
		d = normalise(d);
		d.w = SCALAR_ZERO;
		s = (d | N);
		if (s.x > VAR.y)
		{
			far = tmp;
		}
		else
		{
			far = tmp + d * (VAR.x * iTexture0.x);
		}
		near = far *4 PROJNEARPLANE;
		screen = far *4 VIEWPROJ;
		if (screen.w > VAR.z)
		{
			near = far;
		}
		oPos = near *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = SCALAR_ONE;
	[RENDER_STATE]
		Cull					Cw
		Stencil					Increment
)",
                 colourAlone, R"(
[PASS1]
	[RENDER_STATE]
		Cull					Ccw
		Stencil					Decrement
)",
                 colourAlone, "[END]\n"});
}

// --- Bumps and highlights
// ----------------------------------------------------------------------------

// u and u2: to the lights. k and k2: what is left of them. h: half way between the eye and the
// first light.
constexpr std::string_view twoLights = R"(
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
)";

// T points up, B to the right, and texture coordinates run right and down. Bump maps keep x and y
// of the normal with the other sign, so that `turn` packs the way to a light as they need it.
constexpr std::string_view frame = R"(
		T = Tangente(N);
		T = normalise(T);
		B = N ^ T;
)";

constexpr std::string_view litByTwo = R"(
	[DIFFUSE]
		s = max((h | N) , SCALAR_ZERO);
		s = s * s;
		s = s * s;
		s = s * s;
		light = Ambient + Color * (k * max((u | N) , SCALAR_ZERO));
		light = light + Color2 * (k2 * max((u2 | N) , SCALAR_ZERO));
		oDiffuse = light + Specular * s;
	[MAPPING0]
		oTexture0 = iTexture0;
	[RENDER_STATE]
		Texture[0]				Tex
)";

std::string bumped(const Skin& skin) {
    const std::string position = join({"	[POSITION]\n", skin.place, R"(
		reflected = tmp *4 REFLEC;
		oPos = reflected *4 VIEWPROJ;
)",
                                       twoLights});
    return join({skin.format, skin.palette,  tangenteConstants,
                 R"(
	CONST med=0.5,0.5,0.5,0.5;
	CONST turn=-0.5,0.5,0.5,0.0;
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
)",         tangenteMacro, "[TECHNIQUE]	Shaders\n[PASS0]\n",
                 position,    frame,
                 R"(
		w.x = (u | B);
		w.y = (u | T);
		w.z = (u | N);
		w2.x = (u2 | B);
		w2.y = (u2 | T);
		w2.z = (u2 | N);
		wh.x = (h | B);
		wh.y = (h | T);
		wh.z = (h | N);
	[DIFFUSE]
		oDiffuse.xyz = Color * k;
		oDiffuse.w = Specular.x;
	[SPECULAR]
		oSpecular = Color2 * k2;
	[MAPPING0]
		oTexture0 = iTexture0;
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
		Out = Out * light + shine;
	[RENDER_STATE]
		Texture[0]				Tex
		Texture[1]				Bump
)",         opaque,        "[TECHNIQUE]	Dot3\n[PASS0]\n",
                 position,    frame,         litByTwo,
                 textured,    opaque,
                 R"(
[PASS1]
	[DIFFUSE]
		w.x = (u | B);
		w.y = (u | T);
		w.z = (u | N);
		oDiffuse = med + turn * w;
	[RENDER_STATE]
		Blend					True
		SrcBlend				DstColor
		DstBlend				One
		ZBuffer					True
		ZBufferWrite			False
)",         relief,        "[TECHNIQUE]	All cards\n[PASS0]\n",
                 position,    litByTwo,      textured,
                 opaque,      "[END]\n"});
}

// --- Lights that are drawn one by one
// ----------------------------------------------------------------

// w: the place on the texture of the light, and what the distance leaves of it. The light is seen
// where it stands, or where the surface mirrors it to the eye.
constexpr std::string_view lightPlane = R"(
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
)";
constexpr std::string_view fromLight = R"(
		tmp = tmp - Light;
)";
// The line from the light to the eye behind the mirror crosses it at `spot`.
constexpr std::string_view fromMirroredLight = R"(
		e = plane(Camera , w);
		spot = Camera - Light;
		eye = N * e.x;
		spot = spot - eye;
		spot = spot - eye;
		part = s.x + e.x;
		spot = spot * (s.x / part.x);
		tmp = tmp - Light;
		tmp = tmp - spot;
)";
constexpr std::string_view lightTexture = R"(
		s.z = SCALAR_ONE + abs(s.z);
		w.x = half.x + Scale.x * (tmp | T) * s.z;
		T = N ^ T;
		T = normalise(T);
		w.y = half.y + Scale.y * (tmp | T) * s.z;
)";

constexpr std::string_view lightParameters = R"(
	VECTOR Light;
	VECTOR Attenuation;
	VECTOR Color;
	VECTOR Scale;
	VECTOR MinW;
)";
constexpr std::string_view cameraParameters = "	MATRIX VIEW;\n	VECTOR Camera;\n";

constexpr std::string_view added = R"(
		Blend					True
		SrcBlend				One
		DstBlend				One
)";

std::string lightPass(const Skin& skin, bool first, bool mirrored) {
    return join({skin.format, skin.palette, "	CONST half=0.5,0.5,0.5,0.0;\n", tangenteConstants,
                 "	MATRIX WORLD;\n	MATRIX VIEWPROJ;\n", lightParameters,
                 mirrored ? cameraParameters : "", "	TEXTURE Tex;\n", tangenteMacro, R"(
[TECHNIQUE]	All Cards
[PASS0]
	[POSITION]
)",
                 skin.place, "		oPos = tmp *4 VIEWPROJ;\n", lightPlane,
                 mirrored ? fromMirroredLight : fromLight, lightTexture, R"(
	[DIFFUSE]
		oDiffuse = w.z * Color;
	[MAPPING0]
		oTexture0.x = w.x;
		oTexture0.y = w.y;
	[RENDER_STATE]
		Texture[0]				Tex
		AddressU[0]				Clamp
		AddressV[0]				Clamp
		ColorOp[0]				Modulate
		ColorArg1[0]			Diffuse
		ColorArg2[0]			Texture
		AlphaOp[0]				Disable
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		ZBuffer					True
		ZBufferWrite			True
		TextureCoordinate[0]	TexCoo0
)",
                 first ? "		Blend					False\n" : added,
                 "[END]\n"});
}

// The same light with the texture and the relief of the surface. "Diff" is what the light throws,
// "Vects" the direction to it, both seen from the point of the surface that is nearest to it.
std::string bumpedLightPass(const Skin& skin, bool mirrored, bool depthWrites) {
    const std::string_view depth =
        depthWrites ? "		ZBuffer	True\n		ZBufferWrite	True\n"
                    : "		ZBuffer	True\n		ZBufferWrite	False\n";
    const std::string position =
        join({"	[POSITION]\n", skin.place, "		oPos = tmp *4 VIEWPROJ;\n", lightPlane, R"(
		L = Light - tmp;
		L = normalise(L);
)",
              mirrored ? fromMirroredLight : fromLight, R"(
		first = T;
)",
              lightTexture, R"(
		dir.x = half.x - ScaleDir.x * (tmp | T);
		dir.y = half.y + ScaleDir.y * (tmp | first);
	[DIFFUSE]
		oDiffuse = w.z * Color;
	[MAPPING0]
		oTexture0 = iTexture0;
)"});
    const std::string_view lightOnTexture = R"(
	[MAPPING1]
		oTexture1.x = w.x;
		oTexture1.y = w.y;
)";
    const std::string_view brighter = R"(
		Blend					True
		SrcBlend				DstColor
		DstBlend				One
)";
    return join({skin.format,
                 skin.palette,
                 "	CONST half=0.5,0.5,0.5,0.0;\n	CONST turn=-0.5,0.5,0.5,0.0;\n",
                 "	PSCONST h=1.0,1.0,1.0,1.0;\n",
                 tangenteConstants,
                 "	MATRIX WORLD;\n	MATRIX VIEWPROJ;\n",
                 lightParameters,
                 "	VECTOR ScaleDir;\n",
                 mirrored ? cameraParameters : "",
                 R"(
	TEXTURE Tex;
	TEXTURE Bump;
	TEXTURE Diff;
	TEXTURE Vects;
)",
                 tangenteMacro,
                 "[TECHNIQUE]	Shaders\n[PASS0]\n",
                 position,
                 lightOnTexture,
                 R"(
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
		Out = Out * light;
	[RENDER_STATE]
		Texture[0]				Tex
		Texture[1]				Bump
		Texture[2]				Diff
		Texture[3]				Vects
		Mag[2]					Linear
		Min[2]					Linear
		Mip[2]					None
		AddressU[2]				Clamp
		AddressV[2]				Clamp
		Mag[3]					Linear
		Min[3]					Linear
		Mip[3]					None
		AddressU[3]				Clamp
		AddressV[3]				Clamp
)",
                 added,
                 depth,
                 "[TECHNIQUE]	Dot3\n[PASS0]\n",
                 position,
                 R"(
	[RENDER_STATE]
		Texture[0]				Tex
)",
                 textured,
                 added,
                 depth,
                 R"(
[PASS1]
	[DIFFUSE]
		way.x = (L | T);
		way.y = (L | first);
		way.z = (L | N);
		oDiffuse = half + turn * way;
	[RENDER_STATE]
)",
                 relief,
                 brighter,
                 depth,
                 "[TECHNIQUE]	Multitexture\n[PASS0]\n",
                 position,
                 lightOnTexture,
                 R"(
	[RENDER_STATE]
		Texture[0]				Tex
		ColorOp[0]				Modulate
		ColorArg1[0]			Diffuse
		ColorArg2[0]			Texture
		AlphaOp[0]				Disable
		Texture[1]				Diff
		AddressU[1]				Clamp
		AddressV[1]				Clamp
		ColorOp[1]				Modulate
		ColorArg1[1]			Current
		ColorArg2[1]			Texture
		AlphaOp[1]				Disable
		ColorOp[2]				Disable
		TextureCoordinate[0]	TexCoo0
		TextureCoordinate[1]	TexCoo1
)",
                 added,
                 depth,
                 "[TECHNIQUE]	All Cards\n[PASS0]\n",
                 position,
                 R"(
	[RENDER_STATE]
		Texture[0]				Tex
)",
                 textured,
                 added,
                 depth,
                 R"(
[PASS1]
	[DIFFUSE]
		oDiffuse = SCALAR_ONE;
	[MAPPING0]
		oTexture0.x = w.x;
		oTexture0.y = w.y;
	[RENDER_STATE]
		Texture[0]				Diff
		AddressU[0]				Clamp
		AddressV[0]				Clamp
)",
                 textured,
                 brighter,
                 depth,
                 "[END]\n"});
}

// --- Stencil shadows, glass, and what has a texture alone
// ---------------------------------------------

// A vertex that faces away from the light moves away from it, and one that would then lie before
// the near plane is put on it.
std::string shadowVolume(const Skin& skin) {
    return join({skin.format, skin.palette, R"(
	MATRIX WORLD;
	MATRIX VIEWPROJ;
	MATRIX VIEW;
	MATRIX PROJNEARPLANE;
	VECTOR Light;
	VECTOR Len;
	VECTOR ZNear;
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
)",
                 skin.place, R"(
		d = tmp - Light;
		d = normalise(d);
		d.w = SCALAR_ZERO;
		s = (d | N);
		if (s.x > SCALAR_ZERO)
		{
			far = tmp;
		}
		else
		{
			far = tmp + d * (Len.x * iTexture0.x);
		}
		near = far *4 PROJNEARPLANE;
		seen = far *4 VIEW;
		if (seen.z > ZNear.z)
		{
			near = far;
		}
		oPos = near *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = SCALAR_ONE;
	[RENDER_STATE]
		Cull					Ccw
		Stencil					Increment
)",
                 colourAlone, R"(
[PASS1]
	[RENDER_STATE]
		Cull					Cw
		Stencil					Decrement
)",
                 colourAlone, "[END]\n"});
}

// LIGHT turns the world so that z points from the object to the eye, as in the picture of its
// surroundings.
std::string reflection() {
    return join({plainFormat, R"(
	CONST half=0.5,-0.5,0.0,0.25;
	MATRIX LIGHT;
	MATRIX WORLD;
	MATRIX VIEWPROJ;
	VECTOR Camera;
	VECTOR Color;
	TEXTURE Tex;
	TEXTURE Phong;
[TECHNIQUE]	AllCards
[PASS0]
	[POSITION]
)",
                 placeInWorld, R"(
		oPos = tmp *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = Color;
	[MAPPING0]
		oTexture0 = iTexture0;
	[RENDER_STATE]
		Blend					True
		SrcBlend				DstColor
		DstBlend				Zero
		Texture[0]				Tex
)",
                 textured, R"(
[PASS1]
	[MAPPING0]
		N = normalise(N);
		v = tmp - Camera;
		v = normalise(v);
		s = (v | N);
		v = v - N * (s + s);
		v = v *3 LIGHT;
		oTexture0.x = half.x + half.x * v.x;
		oTexture0.y = half.x + half.y * v.y;
	[RENDER_STATE]
		Blend					True
		SrcBlend				One
		DstBlend				One
		Texture[0]				Phong
)",
                 textured, "[END]\n"});
}

std::string textureOnly(const Skin& skin, std::string_view defines, std::string_view states) {
    return join({skin.format, skin.palette, "	MATRIX WORLD;\n	MATRIX VIEWPROJ;\n", defines, R"(
	TEXTURE Tex;
[TECHNIQUE]	All Cards
[PASS0]
	[POSITION]
)",
                 skin.place, R"(
		oPos = tmp *4 VIEWPROJ;
	[MAPPING0]
		oTexture0 = iTexture0;
	[RENDER_STATE]
		Texture[0]				Tex
		ZBuffer					True
		ZBufferWrite			True
)",
                 textureAlone, states, "[END]\n"});
}

constexpr std::string_view nothing = R"([VERTEXFORMAT]
	XYZ NORMAL TEX0
[DEFINES]
	CONST one=1.0,1.0,1.0,1.0;
	MATRIX WORLD;
	MATRIX VIEWPROJ;
[TECHNIQUE]	All Cards
[PASS0]
	[POSITION]
		tmp=iPos*4WORLD;
		oPos=tmp*4VIEWPROJ;
	[DIFFUSE]
		oDiffuse=one;
	[RENDER_STATE]
		Blend					True
		SrcBlend				Zero
		DstBlend				One
		ColorOp[0]				SelectArg1
		ColorArg1[0]			Diffuse
		AlphaOp[0]				Disable
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		TextureCoordinate[0]	TexCoo0
[END]
)";

// Red, green and blue of a vertex are the phases of its waves, `d` moves them on.
std::string waves() {
    return join({R"([VERTEXFORMAT]
	XYZ DIFFUSE TEX0
[DEFINES]
	CONST height=0.05,0.05,0.05,0.0;
	CONST shift=0.01,0.01,0.0,0.0;
	MATRIX WORLD;
	MATRIX VIEWPROJ;
	VECTOR d;
	TEXTURE Tex;
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
		tmp = iPos *4 WORLD;
		phase = d + iDiffuse * (SCALAR_PI + SCALAR_PI);
		wave.x = sin(phase.x);
		wave.y = cos(phase.y);
		wave.z = sin(phase.z);
		tmp.xyz = tmp + height * wave;
		oPos = tmp *4 VIEWPROJ;
	[MAPPING0]
		oTexture0.xy = iTexture0 + shift * wave;
	[RENDER_STATE]
		Cull					Ccw
		Texture[0]				Tex
)",
                 opaque, textureAlone, "[END]\n"});
}

// --- Shadows and light on the world
// -------------------------------------------------------------------

constexpr std::string_view passOnColour = R"(
[PASS0]
	[POSITION]
		tmp = iPos *4 WORLD;
		oPos = tmp *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = iDiffuse;
	[MAPPING0]
		oTexture0 = iTexture0;
)";

std::string vegetalShadow() {
    return join({R"([VERTEXFORMAT]
	XYZ DIFFUSE TEX0 TEX1
[DEFINES]
	MATRIX WORLD;
	MATRIX VIEWPROJ;
	VECTOR Decal;
	TEXTURE Tex;
	TEXTURE Shadow;
[TECHNIQUE]	All Cards
)",
                 passOnColour, R"(
	[MAPPING1]
		oTexture1 = iTexture1;
	[RENDER_STATE]
		Texture[0]				Tex
		ColorOp[0]				Modulate
		ColorArg1[0]			Texture
		ColorArg2[0]			Diffuse
		AlphaOp[0]				Modulate
		AlphaArg1[0]			Texture
		AlphaArg2[0]			Diffuse
		Texture[1]				Shadow
		AddressU[1]				Clamp
		AddressV[1]				Clamp
		ColorOp[1]				Modulate
		ColorArg1[1]			Texture
		ColorArg2[1]			Current
		AlphaOp[1]				Modulate
		AlphaArg1[1]			Texture
		AlphaArg2[1]			Current
		ColorOp[2]				Disable
		AlphaOp[2]				Disable
		ZBuffer					True
		ZBufferWrite			False
		TextureCoordinate[0]	TexCoo0
		TextureCoordinate[1]	TexCoo1
[END]
)"});
}

std::string lightmap() {
    return join({R"([VERTEXFORMAT]
	XYZ DIFFUSE TEX0
[DEFINES]
	CONST one=1.0,1.0,1.0,1.0;
	TEXTURE LightTex;
	VECTOR Decal;
	MATRIX WORLD;
	MATRIX VIEWPROJ;
[TECHNIQUE]	All Cards
)",
                 passOnColour, R"(
	[RENDER_STATE]
		ShadeMode				Smooth
		Blend					True
		SrcBlend				DstColor
		DstBlend				SrcColor
		Texture[0]				LightTex
		ColorOp[0]				Modulate
		ColorArg1[0]			Texture
		ColorArg2[0]			Diffuse
		AlphaOp[0]				Modulate
		AlphaArg1[0]			Texture
		AlphaArg2[0]			Diffuse
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		ZBuffer					True
		ZBufferWrite			False
		TextureCoordinate[0]	TexCoo0
[END]
)"});
}

// --- Plants
// -------------------------------------------------------------------------------------------

constexpr std::string_view vegetalConstants = R"(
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
)";
constexpr std::string_view standing = R"(
	[POSITION]
		tPos = iPos *4 WORLD;
		N = iNorm *3 WORLD;
)";
// The first weight holds the plant, the second takes it along with the wind.
constexpr std::string_view swaying = R"(
	[POSITION]
		tPos = iWeights.x*(iPos*4WORLD) + iWeights.y*(iPos*4DISTORT);
		N = iWeights.x*(iNorm*3WORLD) + iWeights.y*(iNorm*3DISTORT);
)";
constexpr std::string_view vegetalLit = R"(
		u = Light - tPos;
		u = normalise(u);
		oPos = tPos *4 VIEWPROJ;
	[DIFFUSE]
		oDiffuse = Ambient + Color * max((u | N) , zero);
	[MAPPING0]
		oTexture0 = iTexture0;
)";
// w: the way of the light in the frame of the surface. The relief brightens what it does not hit.
constexpr std::string_view vegetalLightWay = R"(
		u = tPos - Light;
		u = normalise(u);
		T = tgt(up , N);
		T = normalise(T);
		B = N ^ T;
		w.x = (u | T);
		w.y = (u | B);
		w.z = (u | N);
)";
constexpr std::string_view vegetalBump = R"(
		oDiffuse = med + med * w;
	[RENDER_STATE]
		Blend					True
		SrcBlend				DstColor
		DstBlend				One
		Cull					Ccw
		ZBuffer					True
		ZBufferWrite			False
)";
constexpr std::string_view vegetalOpaque = R"(
	[RENDER_STATE]
		Texture[0]				Tex
		Cull					Ccw
)";

std::string branches() {
    return join({plainFormat, vegetalConstants, "[TECHNIQUE]	All cards\n[PASS0]\n", standing,
                 vegetalLit, vegetalOpaque, textured, opaque, "[PASS1]\n	[DIFFUSE]\n",
                 vegetalLightWay, vegetalBump, relief, "[END]\n"});
}

std::string leaves(std::string_view format, std::string_view defines, std::string_view position) {
    return join({format, vegetalConstants, defines, "[TECHNIQUE]	All cards\n[PASS0]\n",
                 position, vegetalLit, R"(
	[RENDER_STATE]
		ShadeMode				Smooth
		Blend					True
		SrcBlend				SrcAlpha
		DstBlend				InvSrcAlpha
		Texture[0]				Tex
		ColorOp[0]				Modulate
		ColorArg1[0]			Texture
		ColorArg2[0]			Diffuse
		AlphaOp[0]				SelectArg1
		AlphaArg1[0]			Texture
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		Cull					Ccw
		ZBuffer					True
		ZBufferWrite			True
		TextureCoordinate[0]	TexCoo0
[END]
)"});
}

constexpr std::string_view distort = "	MATRIX DISTORT;\n";

std::string swayingBranches() {
    return join({skinnedFormat,
                 vegetalConstants,
                 distort,
                 "	PSCONST one=1.0,1.0,1.0,1.0;\n",
                 "[TECHNIQUE]	Shaders\n[PASS0]\n",
                 swaying,
                 vegetalLit,
                 "	[SPECULAR]\n",
                 vegetalLightWay,
                 R"(
		oSpecular = med + med * w;
	[SHADER]
		Out = sample(0 , Tex0);
		bump = sample(1 , Tex0);
		Out = Out * Diffuse;
		bump = dotofbx2(bump , Specular);
		bump = mul_sat(bump , one);
		Out = Out + bump * Out;
	[RENDER_STATE]
		Texture[0]				Tex
		Texture[1]				Bump
		Mip[0]					Linear
		Mip[1]					Linear
)",
                 opaque,
                 "[TECHNIQUE]	Dot3\n[PASS0]\n",
                 swaying,
                 vegetalLit,
                 vegetalOpaque,
                 textured,
                 opaque,
                 "[PASS1]\n	[DIFFUSE]\n",
                 vegetalLightWay,
                 vegetalBump,
                 relief,
                 "[TECHNIQUE]	All cards\n[PASS0]\n",
                 swaying,
                 vegetalLit,
                 vegetalOpaque,
                 textured,
                 opaque,
                 "[END]\n"});
}

// --- Particles
// ----------------------------------------------------------------------------------------

// The first coordinates are a corner, the second the size. Samples stay off the edge of the
// texture.
std::string particle(std::string_view colour) {
    return join({R"([VERTEXFORMAT]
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
[TECHNIQUE]	All cards
[PASS0]
	[POSITION]
		q = iTexture0 * iTexture1;
		tmp = iPos *4 WORLD;
		corner = q.x * tangent + q.y * binormal;
		tmp = tmp + scale * corner;
		oPos = tmp *4 VIEWPROJ;
	[DIFFUSE]
)",
                 colour, R"(
	[MAPPING0]
		oTexture0 = half + half2 * iTexture0;
	[RENDER_STATE]
		ShadeMode				Smooth
		Texture[0]				tex
		ColorOp[0]				Modulate
		ColorArg1[0]			Diffuse
		ColorArg2[0]			Texture
		AlphaOp[0]				Modulate
		AlphaArg1[0]			Diffuse
		AlphaArg2[0]			Texture
		ColorOp[1]				Disable
		AlphaOp[1]				Disable
		ColorOp[2]				Disable
		AlphaOp[2]				Disable
		ColorOp[3]				Disable
		AlphaOp[3]				Disable
		Cull					Ccw
		TextureCoordinate[0]	TexCoo0
		TextureCoordinate[1]	TexCoo1
[END]
)"});
}

} // namespace

const std::array<std::string, builtinEffectScriptCount>& builtinEffectScripts() {
    static const std::array<std::string, builtinEffectScriptCount> scripts = {
        skinnedPreview(),
        skinnedLit(),
        skinnedShadow(),
        bumped(unskinned()),
        bumped(skinned()),
        textureOnly(skinned(), "", "		Blend	False\n"),
        shadowVolume(skinned()),
        bumpedLightPass(unskinned(), false, false),
        bumpedLightPass(skinned(), false, true),
        bumpedLightPass(unskinned(), true, false),
        lightPass(unskinned(), false, false),
        lightPass(unskinned(), true, false),
        lightPass(unskinned(), false, true),
        lightPass(unskinned(), true, true),
        lightPass(skinned(), false, false),
        lightPass(skinned(), true, false),
        reflection(),
        std::string(nothing),
        waves(),
        textureOnly(unskinned(), "", ""),
        textureOnly(unskinned(), "	MATRIX PALETTE[10];\n", ""),
        shadowVolume(unskinned()),
        vegetalShadow(),
        lightmap()};
    return scripts;
}

const std::array<std::string, 4>& vegetalEffectScripts() {
    static const std::array<std::string, 4> scripts = {
        branches(), leaves(plainFormat, "", standing), swayingBranches(),
        leaves(skinnedFormat, distort, swaying)};
    return scripts;
}

const std::array<std::string, 2>& particleEffectScripts() {
    static const std::array<std::string, 2> scripts = {
        particle("		oDiffuse = iDiffuse;\n"),
        particle("		oDiffuse.xyzw = half.x * iDiffuse.xyzw;\n")};
    return scripts;
}

} // namespace korvane
