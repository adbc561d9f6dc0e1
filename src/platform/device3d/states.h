// The words of the 3D device: formats, states and their values. The numbers of the values are
// those that effect texts may write.
#pragma once

#include <cstdint>

namespace korvane {

// Colour words hold A, R, G, B from the top byte; X is alpha that reads as opaque.
enum DeviceFormat {
    FMT_UNKNOWN,
    FMT_R8G8B8,
    FMT_A8R8G8B8,
    FMT_X8R8G8B8,
    FMT_R5G6B5,
    FMT_X1R5G5B5,
    FMT_A4R4G4B4,
    FMT_D24S8,
    FMT_D32,
    FMT_D24X8,
    FMT_D16,
    deviceFormatCount
};

// Vertex formats: the fields of a vertex, in this order.
enum VertexFormat : uint32_t {
    FVF_XYZ = 0x002,              // position
    FVF_XYZRHW = 0x004,           // pixels and depth, not transformed, and a word that is not read
    FVF_XYZB5 = 0x00e,            // position, four weights,
    FVF_LASTBETA_UBYTE4 = 0x1000, // and with it four bone numbers, one byte each
    FVF_NORMAL = 0x010,
    FVF_DIFFUSE = 0x040, // a colour word
    FVF_TEX1 = 0x100,    // sets of texture coordinates
    FVF_TEX2 = 0x200,
    FVF_TEX3 = 0x300,
    FVF_TEX4 = 0x400,
};

// Bytes of one vertex.
constexpr int vertexStride(uint32_t format) {
    int bytes = (format & FVF_XYZB5) == FVF_XYZB5 ? 32 : (format & FVF_XYZRHW) ? 16 : 12;
    if (format & FVF_NORMAL) bytes += 12;
    if (format & FVF_DIFFUSE) bytes += 4;
    return bytes + 8 * static_cast<int>(format >> 8 & 0xf);
}

enum RenderState {
    RS_ZENABLE,
    RS_ZWRITEENABLE,
    RS_ZFUNC,
    RS_CULLMODE,
    RS_FILLMODE,
    RS_SHADEMODE,
    RS_COLORWRITEENABLE, // 0 leaves the colours as they are
    RS_ALPHABLENDENABLE,
    RS_SRCBLEND,
    RS_DESTBLEND,
    RS_ALPHATESTENABLE,
    RS_ALPHAREF, // the low byte counts
    RS_ALPHAFUNC,
    RS_STENCILENABLE,
    RS_STENCILREF,
    RS_STENCILMASK,
    RS_STENCILWRITEMASK,
    RS_STENCILFUNC,
    RS_STENCILPASS,
    RS_STENCILFAIL,
    RS_STENCILZFAIL,
    RS_TWOSIDEDSTENCILMODE, // counter-clockwise faces take these four:
    RS_CCW_STENCILFUNC,
    RS_CCW_STENCILPASS,
    RS_CCW_STENCILFAIL,
    RS_CCW_STENCILZFAIL,
    RS_DEPTHBIAS,           // the bits of a float, added to the depth
    RS_SLOPESCALEDEPTHBIAS, // the bits of a float, times the depth's slope
    RS_LIGHTING,
    RS_SPECULARENABLE,
    RS_AMBIENT,               // a colour word
    RS_VERTEXBLEND,           // 0, or VBF_TWEENING between the two vertex streams
    RS_TWEENFACTOR,           // the bits of a float
    RS_WRAP0,                 // WRAP_U, WRAP_V: where the first set of texture coordinates
    RS_WRAP1,                 // goes round, and the second
    RS_DITHERENABLE,          // shows on targets that have fewer colours than the pictures
    RS_CLIPPING,              // 0 also draws what lies before the near plane or behind the far one
    RS_ANTIALIASEDLINEENABLE, // the edges of lines are blended by their alpha
    renderStateCount
};

enum TextureStageState {
    TSS_COLOROP,
    TSS_COLORARG1,
    TSS_COLORARG2,
    TSS_ALPHAOP,
    TSS_ALPHAARG1,
    TSS_ALPHAARG2,
    TSS_TEXCOORDINDEX, // which set of the vertex the stage uses; vertex shaders choose themselves
    TSS_BUMPENVMAT00,  // of TOP_BUMPENVMAP, the bits of floats: the shift is (red, green) * matrix.
    TSS_BUMPENVMAT01,  // By default 1, 0, 0, 1
    TSS_BUMPENVMAT10,
    TSS_BUMPENVMAT11,
    textureStageStateCount
};

enum SamplerState {
    SAMP_ADDRESSU,
    SAMP_ADDRESSV,
    SAMP_MAGFILTER,
    SAMP_MINFILTER,
    SAMP_MIPFILTER,
    samplerStateCount
};

enum CompareFunction {
    CMP_NEVER = 1,
    CMP_LESS,
    CMP_EQUAL,
    CMP_LESSEQUAL,
    CMP_GREATER,
    CMP_NOTEQUAL,
    CMP_GREATEREQUAL,
    CMP_ALWAYS
};

// Factors of the colours and of alpha.
enum BlendFactor {
    BLEND_ZERO = 1,
    BLEND_ONE,
    BLEND_SRCCOLOR,
    BLEND_INVSRCCOLOR,
    BLEND_SRCALPHA,
    BLEND_INVSRCALPHA,
    BLEND_DESTALPHA,
    BLEND_INVDESTALPHA,
    BLEND_DESTCOLOR,
    BLEND_INVDESTCOLOR
};

enum StencilOperation {
    STENCILOP_KEEP = 1,
    STENCILOP_ZERO,
    STENCILOP_REPLACE,
    STENCILOP_INCRSAT,
    STENCILOP_DECRSAT,
    STENCILOP_INCR = 7, // 255 and one is 0
    STENCILOP_DECR
};

// Which faces are left out, by their turn on the screen.
enum CullMode { CULL_NONE = 1, CULL_CW, CULL_CCW };
enum FillMode { FILL_WIREFRAME = 2, FILL_SOLID };
enum ShadeMode { SHADE_FLAT = 1, SHADE_GOURAUD };
enum VertexBlend { VBF_TWEENING = 255 };
enum CoordinateWrap { WRAP_U = 1, WRAP_V }; // the shorter way between two corners is taken

// What a texture stage makes of its two arguments.
enum TextureOperation {
    TOP_DISABLE = 1, // ends the stages as a colour operation, passes alpha on as an alpha operation
    TOP_SELECTARG1,
    TOP_SELECTARG2,
    TOP_MODULATE,
    TOP_MODULATE2X,
    TOP_ADD = 7,
    TOP_ADDSIGNED,
    TOP_SUBTRACT = 10,
    TOP_BUMPENVMAP = 22, // shifts the next stage's coordinates by red and green, of which 128 is
                         // none; the colour passes on
    TOP_DOTPRODUCT3 = 24
};

enum TextureArgument { TA_DIFFUSE, TA_CURRENT, TA_TEXTURE, TA_SPECULAR = 4 };
enum TextureFilter { TEXF_NONE, TEXF_LINEAR = 2 }; // none: the nearest texel, the first level
enum TextureAddress { TADDRESS_WRAP = 1, TADDRESS_CLAMP = 3 };

// What a texture wants of the stage that it is bound to.
struct TextureSampling {
    bool clamp; // else it repeats
    bool mipFilter;
};

enum PrimitiveType { PT_LINELIST = 2, PT_TRIANGLELIST = 4, PT_TRIANGLEFAN = 6 };
enum TransformState { TS_WORLD, TS_VIEW, TS_PROJECTION, transformStateCount };

constexpr int textureStageCount = 8;

// In pixels; the depths run from 0 to 1.
struct DeviceViewport {
    int x, y, width, height;

    friend bool operator==(const DeviceViewport&, const DeviceViewport&) = default;
};

} // namespace korvane
