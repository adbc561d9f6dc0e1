#include "effects/arb_text.h"

#include <EGL/egl.h>
#include <GL/gl.h>
#include <GL/glext.h>

#include "effect_source.h"
#include "effects/builtin_scripts.h"

namespace korvane {
namespace {

TEST(EffectArbText, NamesWhatTheSourceNames) {
    const auto text =
        getEffectArbText("[VERTEXFORMAT] XYZ BLEND [DEFINES] DWORD n; VECTOR Light; MATRIX "
                         "PALETTE[2]; MATRIX WORLD; "
                         "VECTOR Color; CONST half=0.5,0.5; [TECHNIQUE] any [PASS0] [POSITION] "
                         "oPos=iPos*4PALETTE[iWIndices.x]; [DIFFUSE] oDiffuse=abs(Color-half); "
                         "[MAPPING0] oTexture0.xy=iPos.zx*PALETTE[1];",
                         {});
    ASSERT_TRUE(text.ok()) << text.reason();
    for (const char* line : {
             "PARAM Light = program.env[0];\nPARAM PALETTE[8] = { program.env[1..8] };\n"
             "PARAM WORLD[4] = { state.matrix.program[0] };\nPARAM Color = program.env[9];\n"
             "PARAM half = { 0.5000,0.5000,0.0000,0.0000 };\n",
             "TEMP r0;\n\nATTRIB iPos = vertex.attrib[0];\n"
             "ATTRIB iWeights = vertex.attrib[1];\nATTRIB iWIndices = vertex.attrib[6];\n\n"
             "OUTPUT oPos = result.position;\nOUTPUT oDiffuse = result.color;\n"
             "OUTPUT oTexture0 = result.texcoord[0];\n\nADDRESS A0;\n\nARL A0.x,iWIndices.x;\n"
             "DP4 oPos.x,iPos,PALETTE[A0.x];\nDP4 oPos.y,iPos,PALETTE[A0.x+1];\n",
             "MUL oTexture0.xy,iPos.zxxx,PALETTE[4];\n",
         })
        EXPECT_NE(text->find(line), text->npos) << line << "is missing in\n" << *text;
}

TEST(EffectArbText, MorphsBetweenTwoPoses) {
    const auto text = getEffectArbText("[VERTEXFORMAT] MORPH [DEFINES] VECTOR t; [TECHNIQUE] any "
                                       "[PASS0] [POSITION] oPos=iPos+t*(iPos2-iPos); [DIFFUSE] "
                                       "oDiffuse=iNorm+iNorm2; [MAPPING0] oTexture0=iTexture0;",
                                       {});
    ASSERT_TRUE(text.ok()) << text.reason();
    for (const char* line :
         {"ATTRIB iPos = vertex.attrib[0];\nATTRIB iPos2 = vertex.attrib[1];\nATTRIB iNorm = "
          "vertex.attrib[2];\nATTRIB iNorm2 = vertex.attrib[3];\nATTRIB iTexture0 = "
          "vertex.attrib[8];\n\n",
          "ADD oDiffuse,iNorm,iNorm2;\n"})
        EXPECT_NE(text->find(line), text->npos) << line << "is missing in\n" << *text;
}

// OpenGL itself is the judge, in a context beside those of the 3D device.
TEST(EffectArbText, IsReadByOpenGl) {
    setenv("EGL_PLATFORM", "surfaceless", 1);
    const EGLDisplay display = eglGetDisplay(EGL_DEFAULT_DISPLAY);
    ASSERT_TRUE(eglInitialize(display, nullptr, nullptr));
    const EGLContext before = eglGetCurrentContext();
    const EGLDisplay displayBefore = before ? eglGetCurrentDisplay() : display;
    eglBindAPI(EGL_OPENGL_API);
    const EGLint wanted[] = {EGL_SURFACE_TYPE, EGL_PBUFFER_BIT, EGL_RENDERABLE_TYPE, EGL_OPENGL_BIT,
                             EGL_NONE};
    EGLConfig config;
    EGLint count;
    eglChooseConfig(display, wanted, &config, 1, &count);
    const EGLContext context = eglCreateContext(display, config, EGL_NO_CONTEXT, nullptr);
    ASSERT_TRUE(eglMakeCurrent(display, EGL_NO_SURFACE, EGL_NO_SURFACE, context));
    const auto bind =
        reinterpret_cast<PFNGLBINDPROGRAMARBPROC>(eglGetProcAddress("glBindProgramARB"));
    const auto load =
        reinterpret_cast<PFNGLPROGRAMSTRINGARBPROC>(eglGetProcAddress("glProgramStringARB"));
    GLuint program = 0;
    const auto refusal = [&](const std::string& text) {
        // Some drivers end when a program is given a second text.
        bind(GL_VERTEX_PROGRAM_ARB, ++program);
        load(GL_VERTEX_PROGRAM_ARB, GL_PROGRAM_FORMAT_ASCII_ARB, GLsizei(text.size()), text.data());
        GLint place;
        glGetIntegerv(GL_PROGRAM_ERROR_POSITION_ARB, &place);
        return place < 0 ? std::string()
                         : reinterpret_cast<const char*>(glGetString(GL_PROGRAM_ERROR_STRING_ARB));
    };

    EXPECT_NE(refusal("!!ARBvp1.0\nMOV ;\nEND\n"), "");
    std::vector<std::string> scripts(builtinEffectScripts().begin(), builtinEffectScripts().end());
    scripts.insert(scripts.end(), vegetalEffectScripts().begin(), vegetalEffectScripts().end());
    scripts.push_back(withSection("[POSITION]",
                                  "x=interpolation(a.x,b.x,iPos,iNorm,M); oPos=x^-a.yzxw;"
                                  "oDiffuse=floor(a*b)+lit(c)+atan(b.y)*exp2(a)-log2(c)/b.x;"
                                  "oSpecular=V[iWIndices.x]+sin(a)+abs(a-b);"));
    for (const std::string& script : scripts) {
        const auto text = getEffectArbText(script, {});
        ASSERT_TRUE(text.ok()) << text.reason();
        EXPECT_EQ(refusal(*text), "") << *text;
    }
    eglMakeCurrent(displayBefore, EGL_NO_SURFACE, EGL_NO_SURFACE, before);
    eglDestroyContext(display, context);
}

} // namespace
} // namespace korvane
