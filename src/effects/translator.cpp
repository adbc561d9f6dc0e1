#include "effects/translator.h"

#include <algorithm>
#include <cstdio>
#include <map>
#include <utility>

#include "effects/effect_source.h"
#include "effects/program_compiler.h"

namespace korvane {
namespace {

constexpr int writtenConstants = 96; // c0 to c95

class Translator {
public:
    Translator(std::string_view text, const EffectSource& source) : text_(text), source_(source) {}

    Result<std::string> translate(EffectCaps caps) {
        for (const std::string& name : source_.textures) line("TEXTURE " + name + ";");
        for (const EffectConstant& each : source_.constants)
            if (!each.value) line(kindWord(each) + each.name + ";");

        const EffectTechniqueSource* technique = chooseTechnique(caps);
        if (!technique)
            return refused("the effect has no technique that the graphics card can run");
        line("");
        line("TECHNIQUE T0");
        line("{");
        std::vector<EffectPassSource> passes = technique->passes;
        for (size_t i = 0; i < passes.size(); ++i) {
            if (i > 0) inheritSections(passes[i], passes[i - 1]);
            if (auto fault = writePass(i, passes[i]))
                return refusedAt(text_, fault->place, fault->reason);
        }
        line("}");
        line("");
        return std::move(output_);
    }

private:
    static std::string kindWord(const EffectConstant& constant) {
        return constant.kind == EffectConstant::matrix   ? "MATRIX "
               : constant.kind == EffectConstant::vector ? "VECTOR "
                                                         : "DWORD ";
    }

    const EffectTechniqueSource* chooseTechnique(EffectCaps caps) const {
        const uint32_t met = (caps.capsPixelShader14 * REQUIRES_SHADERS) |
                             (caps.capsMultiTexture * REQUIRES_MULTITEXTURE) |
                             (caps.capsDot3 * REQUIRES_DOT3);
        const auto& all = source_.techniques;
        const auto found = std::find_if(all.begin(), all.end(), [&](const auto& each) {
            return (each.requirements & ~met) == 0;
        });
        return found == all.end() ? nullptr : &*found;
    }

    // Render states are not handed on.
    static void inheritSections(EffectPassSource& pass, const EffectPassSource& before) {
        for (size_t i = 0; i < pass.sections.size(); ++i)
            if (!pass.sections[i]) pass.sections[i] = before.sections[i];
    }

    // Inside braces, lines are indented.
    void line(const std::string& text) {
        if (text.starts_with('}')) indentation_ -= 2;
        output_.append(size_t(indentation_), ' ').append(text) += '\n';
        if (text.starts_with('{')) indentation_ += 2;
    }

    void lines(const std::vector<std::string>& texts) {
        for (const std::string& each : texts) line(each);
    }

    std::optional<ProgramCompiler::Fault> writePass(size_t number, const EffectPassSource& pass) {
        line("");
        line("PASS P" + std::to_string(number));
        line("{");
        lines(emitRenderStateBlock(pass.renderStates));
        line("");
        emitVertexShaderBlock();
        ProgramCompiler vertex(source_, ProgramSide::vertex);
        for (int i = positionSection; i < shaderSection; ++i)
            if (pass.sections[i])
                if (auto fault = vertex.compileEffectSection(*pass.sections[i])) return fault;
        lines(vertex.lines());
        line("};");
        line("");
        if (const auto& shader = pass.sections[shaderSection]) {
            emitPixelShaderBlock();
            ProgramCompiler pixel(source_, ProgramSide::pixel);
            if (auto fault = pixel.compileEffectSection(*shader)) return fault;
            lines(pixel.lines());
            line("};");
        }
        line("");
        line("}");
        return std::nullopt;
    }

    void emitVertexShaderBlock() {
        line("");
        for (const EffectConstant& each : source_.constants) {
            if (each.firstRegister >= writtenConstants) break;
            const std::string place = "VertexShaderConstant" +
                                      std::to_string(each.registerCount()) + "[" +
                                      std::to_string(each.firstRegister) + "] = ";
            line(place +
                 (each.value ? "{ " + numbers(*each.value, "f") + " };" : "<" + each.name + ">;"));
        }
        lines({"", "VertexShader =", "decl", "{", "}", "asm", "{", "vs.1.1"});
        if (source_.vertexFormat & VERTEX_MORPH) {
            lines({"dcl_position0 v0", "dcl_position1 v1", "dcl_normal0 v3", "dcl_normal1 v4",
                   "dcl_texcoord v7"});
            return;
        }
        constexpr std::pair<uint32_t, const char*> declarations[] = {
            {VERTEX_XYZ, "dcl_position v0"},       {VERTEX_BLEND, "dcl_blendweight v1"},
            {VERTEX_BLEND, "dcl_blendindices v2"}, {VERTEX_NORMAL, "dcl_normal v3"},
            {VERTEX_DIFFUSE, "dcl_color0 v5"},     {VERTEX_SPECULAR, "dcl_color1 v6"},
            {VERTEX_TEX0, "dcl_texcoord0 v7"},     {VERTEX_TEX1, "dcl_texcoord1 v8"},
            {VERTEX_TEX2, "dcl_texcoord2 v9"}};
        for (const auto& [bit, text] : declarations)
            if (source_.vertexFormat & bit) line(text);
    }

    void emitPixelShaderBlock() {
        lines({"PixelShader =", "asm", "{", "ps.1.4", ""});
        for (const EffectConstant& each : source_.pixelConstants)
            line("def  c" + std::to_string(each.firstRegister) + ", " + numbers(*each.value, ""));
        line("");
    }

    static std::string numbers(const std::array<float, 4>& values, const char* ending) {
        std::string text;
        for (const float value : values) {
            char number[64];
            std::snprintf(number, sizeof number, "%2.4f", value);
            text.append(text.empty() ? "" : ",").append(number).append(ending);
        }
        return text;
    }

    const std::string_view text_;
    const EffectSource& source_;
    std::string output_;
    int indentation_ = 0;
};

Result<std::string> translate(std::string_view text, EffectCaps caps) {
    const auto source = readEffectSource(text);
    if (!source) return source.refusal();
    return Translator(text, *source).translate(caps);
}

} // namespace

Result<std::string> parseEffectSource(std::string_view source, EffectCaps caps) {
    // More than the program has; a caller with ever new sources starts afresh.
    constexpr size_t keptTranslations = 64;
    static std::map<std::pair<std::string, EffectCaps>, Result<std::string>> translations;
    const std::pair key(std::string(source), caps);
    const auto known = translations.find(key);
    if (known != translations.end()) return known->second;
    if (translations.size() == keptTranslations) translations.clear();
    return translations.emplace(key, translate(source, caps)).first->second;
}

} // namespace korvane
