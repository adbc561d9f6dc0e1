#include "effects/translator.h"

#include <map>
#include <tuple>
#include <utility>

#include "effects/passes.h"

namespace korvane {
namespace {

class EffectTranslator {
public:
    EffectTranslator(std::string_view text, const EffectSource& source, VertexInputs inputs)
        : text_(text), source_(source), inputs_(inputs) {}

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
        const bool inStreams = inputs_ == VertexInputs::inStreams;
        appendTextLines({"", "VertexShader =", "decl", "{"});
        if (inStreams) appendInputs(&VertexInput::inStream);
        appendTextLines({"}", "asm", "{", "vs.1.1"});
        if (!inStreams) appendInputs(&VertexInput::inProgram);
    }

    struct VertexInput {
        uint32_t format;
        const char *inProgram, *inStream;
    };

    void appendInputs(const char* VertexInput::*line) {
        static constexpr VertexInput inputs[] = {
            {VERTEX_MORPH, "", "stream 0;"},
            {VERTEX_MORPH, "dcl_position0 v0", "float v0[3];"},
            {VERTEX_MORPH, "dcl_normal0 v3", "float v3[3];"},
            {VERTEX_MORPH, "dcl_texcoord v7", "float v7[2];"},
            {VERTEX_MORPH, "", "stream 1;"},
            {VERTEX_MORPH, "dcl_position1 v1", "float v1[3];"},
            {VERTEX_MORPH, "dcl_normal1 v4", "float v4[3];"},
            {VERTEX_MORPH, "", "float v8[2];"},
            {VERTEX_XYZ, "dcl_position v0", "float v0[3];"},
            {VERTEX_BLEND, "dcl_blendweight v1", "float v1[4];"},
            {VERTEX_BLEND, "dcl_blendindices v2", "ubyte v2[4];"},
            {VERTEX_NORMAL, "dcl_normal v3", "float v3[3];"},
            {VERTEX_DIFFUSE, "dcl_color0 v5", "d3dcolor v5[1];"},
            {VERTEX_SPECULAR, "dcl_color1 v6", "d3dcolor v6[1];"},
            {VERTEX_TEX0, "dcl_texcoord0 v7", "float v7[2];"},
            {VERTEX_TEX1, "dcl_texcoord1 v8", "float v8[2];"},
            {VERTEX_TEX2, "dcl_texcoord2 v9", "float v9[2];"}};
        const bool morphs = source_.vertexFormat & VERTEX_MORPH;
        for (const VertexInput& each : inputs)
            if (each.format & (morphs ? uint32_t(VERTEX_MORPH) : source_.vertexFormat) &&
                *(each.*line))
                appendTextLine(each.*line);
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
    const VertexInputs inputs_;
    std::string outputLines_;
    int indentation_ = 0;
};

Result<std::string> translate(std::string_view text, EffectCaps caps, VertexInputs inputs) {
    const auto source = readEffectSource(text);
    if (!source) return source.refusal();
    const auto passes = choosePasses(*source, caps);
    if (!passes) return passes.refusal();
    return EffectTranslator(text, *source, inputs).translate(*passes);
}

} // namespace

Result<std::string> parseEffectSource(std::string_view source, EffectCaps caps,
                                      VertexInputs inputs) {
    // More than the program has; a caller with ever new sources starts afresh.
    constexpr size_t keptTranslations = 64;
    static std::map<std::tuple<std::string, EffectCaps, VertexInputs>, Result<std::string>>
        translations;
    const std::tuple key(std::string(source), caps, inputs);
    const auto known = translations.find(key);
    if (known != translations.end()) return known->second;
    if (translations.size() == keptTranslations) translations.clear();
    return translations.emplace(key, translate(source, caps, inputs)).first->second;
}

} // namespace korvane
