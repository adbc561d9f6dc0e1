#include <algorithm>
#include <tuple>

#include "effect_source.h"

namespace korvane {
namespace {

// The lines between two others, without indentation; empty ones are "".
std::vector<std::string> linesOf(const std::string& text, const std::string& from = "",
                                 const std::string& to = "") {
    std::istringstream stream(text);
    std::vector<std::string> lines;
    bool inside = from.empty();
    for (std::string line; std::getline(stream, line);) {
        line.erase(0, std::min(line.find_first_not_of(' '), line.size()));
        if (inside && !to.empty() && line == to) break;
        if (inside) lines.push_back(line);
        inside |= line == from;
    }
    return lines;
}

using Lines = std::vector<std::string>;

TEST(EffectTranslator, WritesTheWholeText) {
    const auto text = parseEffectSource(R"([VERTEXFORMAT] XYZ NORMAL TEX0
        [DEFINES] CONST one=1.0,1.0,1.0,1.0; MATRIX WORLD; MATRIX VIEWPROJ;
        [TECHNIQUE] All Cards
        [PASS0]
        [POSITION] tmp=iPos*4WORLD; oPos=tmp*4VIEWPROJ;
        [DIFFUSE] oDiffuse=one;
        [RENDER_STATE]
            Blend True  SrcBlend Zero  DstBlend One
            ColorOp[0] SelectArg1  ColorArg1[0] Diffuse  AlphaOp[0] Disable
            ColorOp[1] Disable  AlphaOp[1] Disable  TextureCoordinate[0] TexCoo0
        [END])",
                                        {});
    ASSERT_TRUE(text.ok()) << text.reason();
    EXPECT_EQ(*text, R"(MATRIX WORLD;
MATRIX VIEWPROJ;

TECHNIQUE T0
{
  
  PASS P0
  {
    AlphaOp[0] = Disable;
    AlphaOp[1] = Disable;
    ColorOp[0] = SelectArg1;
    ColorOp[1] = Disable;
    ColorArg1[0] = Diffuse;
    TexCoordIndex[0] = 0;
    AlphaBlendEnable = True;
    SrcBlend = Zero;
    DestBlend = One;
    
    
    VertexShaderConstant1[0] = { 1.0000f,1.0000f,1.0000f,1.0000f };
    VertexShaderConstant4[1] = <WORLD>;
    VertexShaderConstant4[5] = <VIEWPROJ>;
    VertexShaderConstant1[9] = { 3.1416f,0.1592f,6.2832f,4.7124f };
    VertexShaderConstant1[10] = { 0.0000f,1.5708f,1.0000f,3.1416f };
    VertexShaderConstant1[11] = { 0.1667f,0.0083f,0.0002f,0.5000f };
    VertexShaderConstant1[12] = { 0.3333f,0.1333f,0.0540f,0.0000f };
    VertexShaderConstant1[13] = { -0.3333f,0.2000f,-0.1429f,0.0000f };
    
    VertexShader =
    decl
    {
    }
    asm
    {
      vs.1.1
      dcl_position v0
      dcl_normal v3
      dcl_texcoord0 v7
      m4x4 r0,v0,c1
      m4x4 oPos,r0,c5
      mov oD0,c0
    };
    
    
  }
}

)");
}

TEST(EffectTranslator, TellsWhatAVertexHas) {
    struct Case {
        const char* format;
        Lines inProgram, inStreams;
    };
    for (const auto& [format, inProgram, inStreams] : std::vector<Case>{
             {"XYZ NORMAL BLEND DIFFUSE SPECULAR TEX0 TEX1 TEX2",
              {"dcl_position v0", "dcl_blendweight v1", "dcl_blendindices v2", "dcl_normal v3",
               "dcl_color0 v5", "dcl_color1 v6", "dcl_texcoord0 v7", "dcl_texcoord1 v8",
               "dcl_texcoord2 v9"},
              {"float v0[3];", "float v1[4];", "ubyte v2[4];", "float v3[3];", "d3dcolor v5[1];",
               "d3dcolor v6[1];", "float v7[2];", "float v8[2];", "float v9[2];"}},
             {"XYZ MORPH",
              {"dcl_position0 v0", "dcl_normal0 v3", "dcl_texcoord v7", "dcl_position1 v1",
               "dcl_normal1 v4"},
              {"stream 0;", "float v0[3];", "float v3[3];", "float v7[2];", "stream 1;",
               "float v1[3];", "float v4[3];", "float v8[2];"}}}) {
        const std::string source = "[VERTEXFORMAT] " + std::string(format) +
                                   " [TECHNIQUE] any [PASS0] [POSITION] oPos=iPos;";
        const auto declared = parseEffectSource(source, {});
        ASSERT_TRUE(declared.ok()) << declared.reason();
        EXPECT_EQ(linesOf(*declared, "decl", "asm"), (Lines{"{", "}"}));
        EXPECT_EQ(linesOf(*declared, "vs.1.1", "mov oPos,v0"), inProgram);
        const auto listed = parseEffectSource(source, {}, VertexInputs::inStreams);
        Lines block = linesOf(*listed, "decl", "asm");
        ASSERT_GE(block.size(), 2u);
        EXPECT_EQ(Lines(block.begin() + 1, block.end() - 1), inStreams);
        EXPECT_EQ(linesOf(*listed, "vs.1.1", "mov oPos,v0"), Lines());
    }
}

TEST(EffectTranslator, TakesTheFirstTechniqueThatTheCardCanRun) {
    const std::string source = defines +
                               "[TECHNIQUE] Shaders [PASS0] [DIFFUSE] oDiffuse=a;"
                               "[TECHNIQUE] DOT3 multitexture [PASS0] [DIFFUSE] oDiffuse=b;"
                               "[TECHNIQUE] All cards [PASS0] [DIFFUSE] oDiffuse=c;";
    struct Case {
        EffectCaps caps;
        const char* instruction;
    };
    for (const auto& [caps, instruction] : {Case{{false, false, false}, "mov oD0,c6"},
                                            {{true, false, false}, "mov oD0,c6"},
                                            {{false, true, false}, "mov oD0,c6"},
                                            {{true, true, false}, "mov oD0,c5"},
                                            {{true, true, true}, "mov oD0,c4"}}) {
        const auto text = parseEffectSource(source, caps);
        ASSERT_TRUE(text.ok()) << text.reason();
        EXPECT_NE(text->find(instruction), text->npos) << instruction;
        EXPECT_NE(text->find("TECHNIQUE T0"), text->npos);
    }
    const auto none = parseEffectSource(defines + "[TECHNIQUE] Shaders [PASS0]", {});
    EXPECT_EQ(none.reason(), "the effect has no technique that the graphics card can run");
}

TEST(EffectTranslator, HandsStatementsToTheNextPassButNoStates) {
    const std::string source =
        defines +
        "[TECHNIQUE] any [PASS0] [DIFFUSE] oDiffuse=a; if(a.x>b.x){x=a;}\n[POSITION] oPos=b;"
        "[RENDER_STATE] Blend True [PASS2] [POSITION] oPos=c; [END]";
    const auto text = parseEffectSource(source, {});
    ASSERT_TRUE(text.ok()) << text.reason();
    for (const auto& [pass, next, position, blends] :
         {std::tuple{"PASS P0", "PASS P1", "mov oPos,c5", true},
          {"PASS P1", "PASS P2", "mov oPos,c5", false},
          {"PASS P2", "", "mov oPos,c6", false}}) {
        const Lines lines = linesOf(*text, pass, next);
        const auto has = [&](const std::string& line) {
            return std::count(lines.begin(), lines.end(), line) == 1;
        };
        EXPECT_TRUE(has(position)) << pass;
        EXPECT_TRUE(has("mov oD0,c4")) << pass;
        EXPECT_EQ(has("AlphaBlendEnable = True;"), blends) << pass;
    }
}

TEST(EffectTranslator, WritesRenderStates) {
    struct Case {
        const char* states;
        Lines lines;
    };
    for (const auto& [states, expected] : std::vector<Case>{
             {"ShadeMode Smooth srcblend one AlphaArg2[3] current Texture[15] Tex",
              {"Texture[15] = <Tex>;", "AlphaArg2[3] = Current;", "SrcBlend = One;",
               "ShadeMode = Gouraud;"}},
             {"TextureCoordinate[0] TexCoo0 Address[0] AddressU[0] Repeat ZBias Offset_3",
              {"TexCoordIndex[0] = 0;", "AddressU[0] = Wrap;", "Zbias = 3;"}},
             {"AlphaRef 0x8 Blend True Blend Undefined", {"AlphaRef = 0x80;"}},
             {"AlphaRef 0x1234 Cull Cw Cull None", {"AlphaRef = 0x12;", "CullMode = None;"}},
             {"ZBuffer Stencil", {"ZEnable = ;"}},
             {"RenderTarget Render ZBufferWrite False Stencil Equal_Zero",
              {"ZWriteEnable = False;", "StencilRef = 0x0;", "StencilFunc = Equal;",
               "StencilPass = Replace;", "StencilEnable = False;", "ShadeMode = Gouraud;"}}}) {
        const auto text = parseEffectSource(
            "[DEFINES] TEXTURE Tex; [TECHNIQUE] any [PASS0] [RENDER_STATE] " + std::string(states),
            {});
        ASSERT_TRUE(text.ok()) << text.reason();
        Lines lines = linesOf(*text, "PASS P0", "");
        lines.erase(lines.begin()); // '{'
        lines.resize(std::find(lines.begin(), lines.end(), "") - lines.begin());
        EXPECT_EQ(lines, expected) << states;
    }
    for (const auto& [states, reason] :
         {std::pair{"Blend True\nCull Sideways", "line 2: Error: RS:'SIDEWAYS'"},
          {"Texture[16] Tex", "line 1: Error: RS:'TEXTURE[16]'"},
          {"Texture[0] tex", "line 1: Error: RS:'tex'"}}) {
        const std::string source =
            "[DEFINES] TEXTURE Tex; [TECHNIQUE] any [PASS0] [RENDER_STATE] " + std::string(states);
        EXPECT_EQ(parseEffectSource(source, {}).reason(), reason);
        EXPECT_EQ(parseEffectSource(source, {}).reason(), reason) << "asked again";
    }
}

TEST(EffectTranslator, RefusesWhatCannotBeDefined) {
    for (const auto& [defined, reason] :
         {std::pair{"MATRIX PALETTE[31];", "line 1: the defines need more than 128 registers"},
          {"MATRIX PALETTE[0];", "line 1: 'PALETTE[0]' has no sensible length"},
          {"VECTOR 3D;", "line 1: '3D' cannot be a name"},
          {"VECTOR a\n[TECHNIQUE] any", "line 2: ';' is missing before a section"},
          {"\n[MACROS]\nf(v)\n{\na=v\n", "line 4: a '{' has no '}'"},
          {"MATRIX PALETTE[24]; [TECHNIQUE] any [PASS0] [DIFFUSE] oDiffuse=SCALAR_ONE;",
           "line 1: 'trigo_cst' has register 97, and only 96 are set: define fewer"}})
        EXPECT_EQ(parseEffectSource("[DEFINES] " + std::string(defined), {}).reason(), reason);
}

} // namespace
} // namespace korvane
