#include "effects/render_states.h"

#include <algorithm>
#include <string_view>

#include "core/text_scanners.h"

namespace korvane {
namespace {

struct Keyword {
    std::string_view key, state;
    bool staged; // "KEY[0]" to "KEY[3]"
};

// In the order in which the states are written.
constexpr Keyword renderStateKeywords[renderStateKeywordCount] = {
    {"ALPHAOP", "AlphaOp", true},
    {"ALPHAARG1", "AlphaArg1", true},
    {"ALPHAARG2", "AlphaArg2", true},
    {"COLOROP", "ColorOp", true},
    {"COLORARG1", "ColorArg1", true},
    {"COLORARG2", "ColorArg2", true},
    {"TEXTURECOORDINATE", "TexCoordIndex", true},
    {"MIP", "MipFilter", true},
    {"MAG", "MagFilter", true},
    {"MIN", "MinFilter", true},
    {"ADDRESSU", "AddressU", true},
    {"ADDRESSV", "AddressV", true},
    {"BLEND", "AlphaBlendEnable", false},
    {"SRCBLEND", "SrcBlend", false},
    {"DSTBLEND", "DestBlend", false},
    {"ZBUFFER", "ZEnable", false},
    {"ZBUFFERWRITE", "ZWriteEnable", false},
    {"ZBIAS", "Zbias", false},
    {"SHADEMODE", "ShadeMode", false},
    {"ZFUNC", "ZFunc", false},
    {"ALPHATEST", "AlphaTestEnable", false},
    {"ALPHAREF", "AlphaRef", false},
    {"ALPHAFUNC", "AlphaFunc", false},
    {"DITHER", "DitherEnable", false},
    {"CULL", "CullMode", false},
    {"STENCIL", "", false},
    {"RENDERTARGET", "", false},
};

struct ValueWord {
    std::string_view word, text;
};

constexpr std::string_view undefinedValue = "UNDEFINED";

// Words that only STENCIL and RENDERTARGET know have no text: given to another key, they write a
// state without value, which the 3D device refuses.
constexpr ValueWord renderStateValues[] = {
    {"MODULATE", "Modulate"},
    {"BUMPENVMAPPING", "BumpEnvMap"},
    {"ADD", "Add"},
    {"DOT3", "DotProduct3"},
    {"DIFFUSE", "Diffuse"},
    {"SPECULAR", "Specular"},
    {"TEXTURE", "Texture"},
    {"CURRENT", "Current"},
    {"DISABLE", "Disable"},
    {"TRUE", "True"},
    {"FALSE", "False"},
    {"ZERO", "Zero"},
    {"ONE", "One"},
    {"INVSRCALPHA", "InvSrcAlpha"},
    {"SRCALPHA", "SrcAlpha"},
    {"INVDSTALPHA", "InvDestAlpha"},
    {"DSTALPHA", "DestAlpha"},
    {"INVSRCCOLOR", "InvSrcColor"},
    {"SRCCOLOR", "SrcColor"},
    {"INVDSTCOLOR", "invDestColor"},
    {"DSTCOLOR", "DestColor"},
    {"NONE", "None"},
    {"CW", "Cw"},
    {"CCW", "Ccw"},
    {"ADDSIGNED", "AddSigned"},
    {"MODULATE2X", "Modulate2x"},
    {"SUBTRACT", "Subtract"},
    {"TEXCOO0", "0"},
    {"TEXCOO1", "1"},
    {"TEXCOO2", "2"},
    {"STENCIL", ""},
    {"RENDER", ""},
    {"BOTH", ""},
    {"STENCIL_NOZTEST", ""},
    {"ZBUFFER", ""},
    {"INCREMENT", ""},
    {"DECREMENT", ""},
    {"SET_ONE", ""},
    {"EQUAL_ZERO", ""},
    {"EQUAL_ONE", ""},
    {"ALWAYS", "Always"},
    {"NOT_ONE", ""},
    {"NOT_ZERO", ""},
    {"LEQUAL_ONE", ""},
    {"GEQUAL_ONE", ""},
    {"SMOOTH", "Gouraud"},
    {"FLAT", "Flat"},
    {"OFFSET_0", "0"},
    {"OFFSET_1", "1"},
    {"OFFSET_2", "2"},
    {"OFFSET_3", "3"},
    {"OFFSET_4", "4"},
    {"OFFSET_5", "5"},
    {"OFFSET_6", "6"},
    {"OFFSET_7", "7"},
    {"NEVER", "Never"},
    {"LESS", "Less"},
    {"EQUAL", "Equal"},
    {"LEQUAL", "LessEqual"},
    {"GREATER", "Greater"},
    {"NOTEQUAL", "NotEqual"},
    {"GEQUAL", "GreaterEqual"},
    {"SELECTARG1", "SelectArg1"},
    {"SELECTARG2", "SelectArg2"},
    {"CLAMP", "Clamp"},
    {"REPEAT", "Wrap"},
    {"LINEAR", "Linear"},
};

// Several states under one word, in the order in which they are written.
struct CompositeWord {
    std::string_view key, word;
    std::vector<std::string_view> lines;
};

const std::vector<CompositeWord>& compositeWords() {
    constexpr std::string_view one = "StencilRef = 0x1;", zero = "StencilRef = 0x0;",
                               mask = "StencilMask = 0xffffffff;",
                               writeMask = "StencilWriteMask = 0xffffffff;",
                               replace = "StencilPass = Replace;",
                               blend = "AlphaBlendEnable = True;", keepColour = "SrcBlend = Zero;",
                               keepColour2 = "DestBlend = One;", always = "StencilFunc = Always;",
                               keepFar = "StencilZFail = Keep;", keepFailed = "StencilFail = Keep;",
                               stencil = "StencilEnable = True;", flat = "ShadeMode = Flat;",
                               smooth = "ShadeMode = Gouraud;";
    static const std::vector<CompositeWord> words = {
        {"STENCIL", "INCREMENT", {one, mask, writeMask, "StencilPass = Incr;"}},
        {"STENCIL", "DECREMENT", {one, mask, writeMask, "StencilPass = Decr;"}},
        {"STENCIL", "SET_ONE", {one, mask, writeMask, replace}},
        {"STENCIL", "EQUAL_ZERO", {zero, "StencilFunc = Equal;", replace}},
        {"STENCIL", "EQUAL_ONE", {one, "StencilFunc = Equal;", replace}},
        {"STENCIL", "ALWAYS", {one, always, replace}},
        {"STENCIL", "NOT_ONE", {one, "StencilFunc = NotEqual;", replace}},
        {"STENCIL", "NOT_ZERO", {zero, "StencilFunc = NotEqual;", replace}},
        {"STENCIL", "LEQUAL_ONE", {one, "StencilFunc = LessEqual;", replace}},
        {"STENCIL", "GEQUAL_ONE", {one, "StencilFunc = GreaterEqual;", replace}},
        {"RENDERTARGET",
         "STENCIL",
         {blend, keepColour, keepColour2, always, keepFar, keepFailed, stencil, flat}},
        {"RENDERTARGET", "RENDER", {"StencilEnable = False;", smooth}},
        {"RENDERTARGET", "BOTH", {stencil, keepFar, keepFailed, smooth}},
        {"RENDERTARGET",
         "STENCIL_NOZTEST",
         {blend, keepColour, keepColour2, always, "StencilZFail = Replace;", keepFailed, stencil,
          flat}},
        {"RENDERTARGET", "ZBUFFER", {blend, keepColour, keepColour2, "ZWriteEnable = True;"}},
    };
    return words;
}

// "KEY[3]" is KEY and 3; nothing without a stage below `count`.
std::optional<int> readStage(std::string_view word, std::string_view key, int count) {
    if (!word.starts_with(key)) return std::nullopt;
    word.remove_prefix(key.size());
    if (word.size() < 3 || word.front() != '[' || word.back() != ']') return std::nullopt;
    const std::string_view digits = word.substr(1, word.size() - 2);
    const auto stage = isDigitString(digits) ? scanInt(digits) : std::nullopt;
    return stage && *stage < count && (digits.size() == 1 || digits[0] != '0') ? stage
                                                                               : std::nullopt;
}

struct Slot {
    size_t row;
    int stage;
};

std::optional<Slot> findRenderStateSlot(std::string_view word) {
    for (size_t row = 0; row < renderStateKeywordCount; ++row) {
        const Keyword& keyword = renderStateKeywords[row];
        const auto stage = keyword.staged ? readStage(word, keyword.key, renderStateStages)
                                          : std::optional<int>(0);
        if (stage && (keyword.staged || word == keyword.key)) return Slot{row, *stage};
    }
    return std::nullopt;
}

// "0x8" is 0x80: the second digit is missing, and so is any that is none.
std::string readHexadecimal(std::string_view digits) {
    std::string text = "0x00";
    for (size_t i = 0; i < 2 && i < digits.size(); ++i)
        if (std::string_view("0123456789ABCDEF").find(digits[i]) != std::string_view::npos)
            text[2 + i] = digits[i];
    return text;
}

} // namespace

std::optional<RenderStateFault> parseRenderStateSection(const std::vector<std::string>& words,
                                                        const std::vector<std::string>& textures,
                                                        RenderStateBlock& block) {
    const auto fault = [&](size_t word, const std::string& text) {
        return RenderStateFault{word, "Error: RS:'" + text + "'"};
    };
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string key = convertToUpperCase(words[i]);
        if (key.starts_with("TEXTURE[")) {
            const auto stage = readStage(key, "TEXTURE", renderStateTextures);
            if (!stage) return fault(i, key);
            if (++i == words.size()) return fault(i - 1, key);
            if (std::find(textures.begin(), textures.end(), words[i]) == textures.end())
                return fault(i, words[i]);
            block.textures[*stage] = words[i];
            continue;
        }
        const auto slot = findRenderStateSlot(key);
        if (!slot) continue;
        if (++i == words.size()) return fault(i - 1, key);

        const std::string word = convertToUpperCase(words[i]);
        const auto known = std::find_if(std::begin(renderStateValues), std::end(renderStateValues),
                                        [&](const ValueWord& each) { return each.word == word; });
        auto& value = block.values[slot->row][slot->stage];
        if (word == undefinedValue)
            value.reset();
        else if (known != std::end(renderStateValues))
            value = renderStateKeywords[slot->row].state.empty() ? known->word : known->text;
        else if (word.starts_with("0X"))
            value = readHexadecimal(std::string_view(word).substr(2));
        else
            return fault(i, word);
    }
    return std::nullopt;
}

std::vector<std::string> emitRenderStateBlock(const RenderStateBlock& block) {
    std::vector<std::string> lines;
    for (int stage = 0; stage < renderStateTextures; ++stage)
        if (const std::string& name = block.textures[stage]; !name.empty())
            lines.push_back("Texture[" + std::to_string(stage) + "] = <" + name + ">;");
    for (size_t row = 0; row < renderStateKeywordCount; ++row) {
        const Keyword& keyword = renderStateKeywords[row];
        for (int stage = 0; stage < renderStateStages; ++stage) {
            const auto& value = block.values[row][stage];
            if (!value) continue;
            if (keyword.state.empty()) {
                for (const CompositeWord& each : compositeWords())
                    if (each.key == keyword.key && each.word == *value)
                        lines.insert(lines.end(), each.lines.begin(), each.lines.end());
                continue;
            }
            std::string name(keyword.state);
            if (keyword.staged) name.append("[").append(std::to_string(stage)).append("]");
            lines.push_back(name + " = " + *value + ";");
        }
    }
    return lines;
}

} // namespace korvane
