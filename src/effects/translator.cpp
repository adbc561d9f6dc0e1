#include "effects/translator.h"

#include <map>
#include <utility>

#include "effects/passes.h"

namespace korvane {
namespace {

class EffectTranslator {
public:
    EffectTranslator(std::string_view text, const EffectSource& source)
        : text_(text), source_(source) {}

    Result<std::string> translate(const std::vector<EffectPassSource>& passes) {
        for (const std::string& name : source_.textureNames)
            appendTextLine("TEXTURE " + name + ";");
        for (const EffectConstant& each : source_.constants)
            if (!each.value) appendTextLine(kindWord(each) + each.name + ";");
        appendTextLines({"", "TECHNIQUE T0", "{"});
        for (size_t i = 0; i < passes.size(); ++i)
            if (const auto written = writePass(i, passes[i]); !written) return written.refusal();
        appendTextLines({"}", ""});
        return std::move(outputLines_);
    }

private:
    static std::string kindWord(const EffectConstant& constant) {
        return constant.kind == EffectConstant::matrix   ? "MATRIX "
               : constant.kind == EffectConstant::vector ? "VECTOR "
                                                         : "DWORD ";
    }

    // Inside braces, lines are indented.
    void appendTextLine(const std::string& text) {
        if (text.starts_with('}')) indentation_ -= 2;
        outputLines_.append(size_t(indentation_), ' ').append(text) += '\n';
        if (text.starts_with('{')) indentation_ += 2;
    }

    void appendTextLines(const std::vector<std::string>& texts) {
        for (const std::string& each : texts) appendTextLine(each);
    }

    Result<void> writeProgram(const EffectPassSource& pass, ProgramSide side) {
        const auto program = compileProgram(text_, source_, pass, side);
        if (!program) return program.refusal();
        for (const Instruction& each : *program) appendTextLine(each.text());
        appendTextLine("};");
        return {};
    }

    Result<void> writePass(size_t number, const EffectPassSource& pass) {
        appendTextLines({"", "PASS P" + std::to_string(number), "{"});
        appendTextLines(emitRenderStateBlock(pass.renderStates));
        appendTextLine("");
        emitVertexShaderBlock();
        if (auto written = writeProgram(pass, ProgramSide::vertex); !written) return written;
        appendTextLine("");
        if (pass.sections[shaderSection]) {
            emitPixelShaderBlock();
            if (auto written = writeProgram(pass, ProgramSide::pixel); !written) return written;
        }
        appendTextLines({"", "}"});
        return {};
    }

    void emitVertexShaderBlock() {
        appendTextLine("");
        for (const EffectConstant& each : source_.constants) {
            if (each.firstRegister >= setConstantCount) break;
            const std::string place = "VertexShaderConstant" +
                                      std::to_string(each.registerCount()) + "[" +
                                      std::to_string(each.firstRegister) + "] = ";
            appendTextLine(place + (each.value ? "{ " + formatNumbers(*each.value, "f") + " };"
                                               : "<" + each.name + ">;"));
        }
        appendTextLines({"", "VertexShader =", "decl", "{", "}", "asm", "{", "vs.1.1"});
        constexpr std::pair<uint32_t, const char*> declarations[] = {
            {VERTEX_XYZ, "dcl_position v0"},       {VERTEX_BLEND, "dcl_blendweight v1"},
            {VERTEX_BLEND, "dcl_blendindices v2"}, {VERTEX_NORMAL, "dcl_normal v3"},
            {VERTEX_DIFFUSE, "dcl_color0 v5"},     {VERTEX_SPECULAR, "dcl_color1 v6"},
            {VERTEX_TEX0, "dcl_texcoord0 v7"},     {VERTEX_TEX1, "dcl_texcoord1 v8"},
            {VERTEX_TEX2, "dcl_texcoord2 v9"}};
        for (const auto& [bit, text] : declarations)
            if (source_.vertexFormat & bit) appendTextLine(text);
    }

    void emitPixelShaderBlock() {
        appendTextLines({"PixelShader =", "asm", "{", "ps.1.4", ""});
        for (const EffectConstant& each : source_.pixelConstants)
            appendTextLine("def  c" + std::to_string(each.firstRegister) + ", " +
                           formatNumbers(*each.value));
        appendTextLine("");
    }

    const std::string_view text_;
    const EffectSource& source_;
    std::string outputLines_;
    int indentation_ = 0;
};

Result<std::string> translate(std::string_view text, EffectCaps caps) {
    const auto source = readEffectSource(text);
    if (!source) return source.refusal();
    const auto passes = choosePasses(*source, caps);
    if (!passes) return passes.refusal();
    return EffectTranslator(text, *source).translate(*passes);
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
