#include "platform/device3d/effect_text.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <optional>

#include "platform/device3d/assembly.h"

namespace korvane {
namespace {

// --- The words --------------------------------------------------------------------------------

// What a state can be set to. All take numbers as well.
enum class Values {
    truth,
    comparison,
    blendFactor,
    stencilOperation,
    culling,
    shading,
    operation,
    argument,
    filter,
    address,
    number
};

struct ValueWord {
    Values of;
    std::string_view word;
    uint32_t value;
};

constexpr ValueWord valueWords[] = {
    {Values::truth, "False", 0},
    {Values::truth, "True", 1},
    {Values::comparison, "Never", CMP_NEVER},
    {Values::comparison, "Less", CMP_LESS},
    {Values::comparison, "Equal", CMP_EQUAL},
    {Values::comparison, "LessEqual", CMP_LESSEQUAL},
    {Values::comparison, "Greater", CMP_GREATER},
    {Values::comparison, "NotEqual", CMP_NOTEQUAL},
    {Values::comparison, "GreaterEqual", CMP_GREATEREQUAL},
    {Values::comparison, "Always", CMP_ALWAYS},
    {Values::blendFactor, "Zero", BLEND_ZERO},
    {Values::blendFactor, "One", BLEND_ONE},
    {Values::blendFactor, "SrcColor", BLEND_SRCCOLOR},
    {Values::blendFactor, "InvSrcColor", BLEND_INVSRCCOLOR},
    {Values::blendFactor, "SrcAlpha", BLEND_SRCALPHA},
    {Values::blendFactor, "InvSrcAlpha", BLEND_INVSRCALPHA},
    {Values::blendFactor, "DestAlpha", BLEND_DESTALPHA},
    {Values::blendFactor, "InvDestAlpha", BLEND_INVDESTALPHA},
    {Values::blendFactor, "DestColor", BLEND_DESTCOLOR},
    {Values::blendFactor, "InvDestColor", BLEND_INVDESTCOLOR},
    {Values::stencilOperation, "Keep", STENCILOP_KEEP},
    {Values::stencilOperation, "Zero", STENCILOP_ZERO},
    {Values::stencilOperation, "Replace", STENCILOP_REPLACE},
    {Values::stencilOperation, "IncrSat", STENCILOP_INCRSAT},
    {Values::stencilOperation, "DecrSat", STENCILOP_DECRSAT},
    {Values::stencilOperation, "Incr", STENCILOP_INCR},
    {Values::stencilOperation, "Decr", STENCILOP_DECR},
    {Values::culling, "None", CULL_NONE},
    {Values::culling, "Cw", CULL_CW},
    {Values::culling, "Ccw", CULL_CCW},
    {Values::shading, "Flat", SHADE_FLAT},
    {Values::shading, "Gouraud", SHADE_GOURAUD},
    {Values::operation, "Disable", TOP_DISABLE},
    {Values::operation, "SelectArg1", TOP_SELECTARG1},
    {Values::operation, "SelectArg2", TOP_SELECTARG2},
    {Values::operation, "Modulate", TOP_MODULATE},
    {Values::operation, "Modulate2x", TOP_MODULATE2X},
    {Values::operation, "Add", TOP_ADD},
    {Values::operation, "AddSigned", TOP_ADDSIGNED},
    {Values::operation, "Subtract", TOP_SUBTRACT},
    {Values::operation, "BumpEnvMap", TOP_BUMPENVMAP},
    {Values::operation, "DotProduct3", TOP_DOTPRODUCT3},
    {Values::argument, "Diffuse", TA_DIFFUSE},
    {Values::argument, "Current", TA_CURRENT},
    {Values::argument, "Texture", TA_TEXTURE},
    {Values::argument, "Specular", TA_SPECULAR},
    {Values::filter, "None", TEXF_NONE},
    {Values::filter, "Linear", TEXF_LINEAR},
    {Values::address, "Wrap", TADDRESS_WRAP},
    {Values::address, "Clamp", TADDRESS_CLAMP},
};

struct StateWord {
    std::string_view word;
    EffectState state;
    Values values;
};

constexpr StateWord stateWords[] = {
    {"AlphaBlendEnable", {EffectState::device, RS_ALPHABLENDENABLE}, Values::truth},
    {"SrcBlend", {EffectState::device, RS_SRCBLEND}, Values::blendFactor},
    {"DestBlend", {EffectState::device, RS_DESTBLEND}, Values::blendFactor},
    {"ZEnable", {EffectState::device, RS_ZENABLE}, Values::truth},
    {"ZWriteEnable", {EffectState::device, RS_ZWRITEENABLE}, Values::truth},
    {"ZFunc", {EffectState::device, RS_ZFUNC}, Values::comparison},
    {"ShadeMode", {EffectState::device, RS_SHADEMODE}, Values::shading},
    {"AlphaTestEnable", {EffectState::device, RS_ALPHATESTENABLE}, Values::truth},
    {"AlphaRef", {EffectState::device, RS_ALPHAREF}, Values::number},
    {"AlphaFunc", {EffectState::device, RS_ALPHAFUNC}, Values::comparison},
    {"DitherEnable", {EffectState::device, RS_DITHERENABLE}, Values::truth},
    {"CullMode", {EffectState::device, RS_CULLMODE}, Values::culling},
    {"StencilEnable", {EffectState::device, RS_STENCILENABLE}, Values::truth},
    {"StencilRef", {EffectState::device, RS_STENCILREF}, Values::number},
    {"StencilMask", {EffectState::device, RS_STENCILMASK}, Values::number},
    {"StencilWriteMask", {EffectState::device, RS_STENCILWRITEMASK}, Values::number},
    {"StencilFunc", {EffectState::device, RS_STENCILFUNC}, Values::comparison},
    {"StencilPass", {EffectState::device, RS_STENCILPASS}, Values::stencilOperation},
    {"StencilFail", {EffectState::device, RS_STENCILFAIL}, Values::stencilOperation},
    {"StencilZFail", {EffectState::device, RS_STENCILZFAIL}, Values::stencilOperation},
    {"TwoSidedStencilMode", {EffectState::device, RS_TWOSIDEDSTENCILMODE}, Values::truth},
    {"Ccw_StencilFunc", {EffectState::device, RS_CCW_STENCILFUNC}, Values::comparison},
    {"Ccw_StencilPass", {EffectState::device, RS_CCW_STENCILPASS}, Values::stencilOperation},
    {"Ccw_StencilFail", {EffectState::device, RS_CCW_STENCILFAIL}, Values::stencilOperation},
    {"Ccw_StencilZFail", {EffectState::device, RS_CCW_STENCILZFAIL}, Values::stencilOperation},
    {"ColorOp", {EffectState::stage, TSS_COLOROP}, Values::operation},
    {"ColorArg1", {EffectState::stage, TSS_COLORARG1}, Values::argument},
    {"ColorArg2", {EffectState::stage, TSS_COLORARG2}, Values::argument},
    {"AlphaOp", {EffectState::stage, TSS_ALPHAOP}, Values::operation},
    {"AlphaArg1", {EffectState::stage, TSS_ALPHAARG1}, Values::argument},
    {"AlphaArg2", {EffectState::stage, TSS_ALPHAARG2}, Values::argument},
    {"TexCoordIndex", {EffectState::stage, TSS_TEXCOORDINDEX}, Values::number},
    {"MagFilter", {EffectState::sampler, SAMP_MAGFILTER}, Values::filter},
    {"MinFilter", {EffectState::sampler, SAMP_MINFILTER}, Values::filter},
    {"MipFilter", {EffectState::sampler, SAMP_MIPFILTER}, Values::filter},
    {"AddressU", {EffectState::sampler, SAMP_ADDRESSU}, Values::address},
    {"AddressV", {EffectState::sampler, SAMP_ADDRESSV}, Values::address},
};

struct ParameterWord {
    std::string_view word;
    EffectParameter::Kind kind;
};

constexpr ParameterWord parameterWords[] = {{"Texture", EffectParameter::texture},
                                            {"Matrix", EffectParameter::matrix},
                                            {"Vector", EffectParameter::vector},
                                            {"DWord", EffectParameter::dword}};

constexpr int textureLimit = 16, biasLimit = 8;

template <class Row, size_t count>
const Row* findRow(const Row (&rows)[count], std::string_view word) {
    const auto row = std::find_if(std::begin(rows), std::end(rows), [&](const Row& each) {
        return sameIgnoringCase(word, each.word);
    });
    return row == std::end(rows) ? nullptr : row;
}

// Decimal or with 0x.
std::optional<uint32_t> readInteger(std::string_view text) {
    const bool hexadecimal = text.starts_with("0x") || text.starts_with("0X");
    if (hexadecimal) text.remove_prefix(2);
    uint32_t value;
    const char* end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value, hexadecimal ? 16 : 10);
    if (error != std::errc() || stop != end) return {};
    return value;
}

// --- The reader ---------------------------------------------------------------------------------

// Steps return false after the first fault, which stays.
class Reader {
public:
    explicit Reader(std::string_view text) : text_(text) { advance(); }

    Result<EffectText> read() {
        while (!word_.empty())
            if (!(isNext("technique") ? readTechnique() : readParameter())) return *fault_;
        return std::move(effect_);
    }

private:
    static constexpr std::string_view blanks = " \t\r\n", signs = "{}[]<>=;,";

    struct Program {
        std::string_view text;
        int line;
    };

    void advance() {
        while (place_ < text_.size() && blanks.find(text_[place_]) != blanks.npos)
            if (text_[place_++] == '\n') ++line_;
        const size_t begin = place_;
        if (place_ < text_.size() && signs.find(text_[place_++]) == signs.npos)
            while (place_ < text_.size() && blanks.find(text_[place_]) == blanks.npos &&
                   signs.find(text_[place_]) == signs.npos)
                ++place_;
        word_ = text_.substr(begin, place_ - begin);
    }

    std::string_view take() {
        const std::string_view word = word_;
        advance();
        return word;
    }

    bool fail(const std::string& reason) {
        if (!fault_) fault_ = refusedLine(line_, reason);
        return false;
    }

    bool isNext(std::string_view word) const { return sameIgnoringCase(word_, word); }

    bool expect(std::string_view word) {
        if (!isNext(word)) return fail(quoted(word) + " is missing" + beforeNext());
        advance();
        return true;
    }

    std::string beforeNext() const {
        return word_.empty() ? " at the end" : " before " + quoted(word_);
    }

    bool takeName(std::string& name) {
        if (word_.empty() || signs.find(word_[0]) != signs.npos)
            return fail("a name is missing" + beforeNext());
        name = take();
        return true;
    }

    // "[3]"
    bool takeIndex(int limit, int& index) {
        if (!expect("[")) return false;
        const auto number = readInteger(word_);
        if (!number || *number >= uint32_t(limit))
            return fail(quoted(word_) + " is not in 0 to " + std::to_string(limit - 1));
        index = int(*number);
        advance();
        return expect("]");
    }

    // "<name>". A number serves as a vector, too.
    bool takeParameter(EffectParameter::Kind kind, int& parameter) {
        if (!expect("<")) return false;
        const auto& all = effect_.parameters;
        const auto found = std::find_if(all.begin(), all.end(),
                                        [&](const auto& each) { return each.name == word_; });
        if (found == all.end() || (found->kind != kind && !(kind == EffectParameter::vector &&
                                                            found->kind == EffectParameter::dword)))
            return fail("there is no " + std::string(parameterWords[kind].word) + " " +
                        quoted(word_));
        parameter = int(found - all.begin());
        advance();
        return expect(">");
    }

    bool readParameter() {
        const ParameterWord* kind = findRow(parameterWords, word_);
        if (!kind) return fail("unknown word " + quoted(word_));
        advance();
        EffectParameter parameter{kind->kind, {}};
        if (!takeName(parameter.name)) return false;
        for (const EffectParameter& other : effect_.parameters)
            if (other.name == parameter.name)
                return fail("there are two parameters " + quoted(other.name));
        effect_.parameters.push_back(std::move(parameter));
        return expect(";");
    }

    bool readTechnique() {
        EffectTechnique technique;
        advance();
        if (!takeName(technique.name) || !expect("{")) return false;
        constantCount_ = 0;
        while (isNext("pass")) {
            std::string name;
            advance();
            if (!takeName(name) || !expect("{") || !readPass(technique.passes.emplace_back()))
                return false;
        }
        effect_.techniques.push_back(std::move(technique));
        return expect("}");
    }

    bool readPass(EffectPass& pass) {
        vertexProgram_.reset();
        while (!isNext("}"))
            if (!readLine(pass)) return false;
        advance();
        if (!vertexProgram_) return true;
        auto shader = assembleVertexShader(vertexProgram_->text, vertexProgram_->line,
                                           constantCount_, inputs_);
        if (!shader) return failWith(shader.refusal());
        pass.vertexShader = std::move(*shader);
        return true;
    }

    bool failWith(Refusal refusal) {
        fault_ = std::move(refusal);
        return false;
    }

    bool readLine(EffectPass& pass) {
        if (isNext("VertexShader")) {
            advance();
            return expect("=") && readInputs() && takeProgram(vertexProgram_);
        }
        if (isNext("PixelShader")) {
            std::optional<Program> program;
            advance();
            if (!expect("=") || !takeProgram(program)) return false;
            auto shader = assemblePixelShader(program->text, program->line);
            if (!shader) return failWith(shader.refusal());
            pass.pixelShader = std::move(*shader);
            return true;
        }
        if (isNext("VertexShaderConstant1")) return readConstant(pass, 1);
        if (isNext("VertexShaderConstant4")) return readConstant(pass, 4);
        if (isNext("Texture")) return readTexture(pass);
        if (isNext("Zbias")) return readBias(pass);
        return readState(pass);
    }

    // "decl { stream 0; float v0[3]; ... }". Fields are told apart by their type and by how many of
    // it the stream has had.
    bool readInputs() {
        struct Field {
            std::string_view type;
            int size;
            std::array<std::string_view, 4> first, second; // in either stream
        };
        static constexpr Field fields[] = {
            {"float", 3, {"position0", "normal0"}, {"position1", "normal1"}},
            {"float", 4, {"blendweight"}, {}},
            {"ubyte", 4, {"blendindices"}, {}},
            {"d3dcolor", 1, {"color0", "color1"}, {}},
            {"float", 2, {"texcoord0", "texcoord1", "texcoord2", "texcoord3"}, {"texcoord1"}}};
        std::array<size_t, std::size(fields)> counts{};
        bool second = false;
        inputs_.clear();
        if (!expect("decl") || !expect("{")) return false;
        while (!isNext("}")) {
            if (isNext("stream")) {
                advance();
                second = isNext("1");
                if (!second && !isNext("0")) return fail("there is no stream " + quoted(word_));
                counts = {};
                advance();
            } else {
                const std::string_view type = take();
                const std::string input(take());
                int size = 0;
                if (!takeIndex(5, size)) return false;
                const auto field =
                    std::find_if(std::begin(fields), std::end(fields), [&](const Field& each) {
                        return sameIgnoringCase(type, each.type) && each.size == size;
                    });
                const size_t kind = size_t(field - std::begin(fields));
                if (kind == std::size(fields) || counts[kind] == field->first.size() ||
                    (second ? field->second : field->first)[counts[kind]].empty())
                    return fail("the stream has no field for " + quoted(input));
                inputs_.append("dcl_")
                    .append((second ? field->second : field->first)[counts[kind]++])
                    .append(" " + input + "\n");
            }
            if (!expect(";")) return false;
        }
        advance();
        return true;
    }

    // "asm { ... };", which is not made of the words of effects.
    bool takeProgram(std::optional<Program>& program) {
        if (!expect("asm")) return false;
        if (!isNext("{")) return expect("{");
        const size_t end = text_.find('}', place_);
        if (end == text_.npos) return fail("a program has no '}'");
        program = Program{text_.substr(place_, end - place_), line_};
        line_ += int(std::count(program->text.begin(), program->text.end(), '\n'));
        place_ = end;
        advance();
        return expect("}") && expect(";");
    }

    // A parameter of one register or four, or "{ 1.0f, 0.5f, 0.0f, 0.0f }".
    bool readConstant(EffectPass& pass, int count) {
        EffectPass::Constant constant{0, count};
        advance();
        if (!takeIndex(vertexConstantCount - count + 1, constant.place) || !expect("="))
            return false;
        if (count == 1 && isNext("{")) {
            for (float& value : constant.value) {
                advance();
                const auto number = readNumber(word_);
                if (!number) return fail(quoted(word_) + " is no number");
                value = *number;
                advance();
                if (&value != &constant.value.back() && !isNext(",")) return expect(",");
            }
            if (!expect("}")) return false;
        } else if (!takeParameter(count == 4 ? EffectParameter::matrix : EffectParameter::vector,
                                  constant.parameter)) {
            return false;
        }
        constantCount_ = std::max(constantCount_, constant.place + count);
        pass.constants.push_back(constant);
        return expect(";");
    }

    bool readTexture(EffectPass& pass) {
        EffectPass::Texture texture{};
        advance();
        if (!takeIndex(textureLimit, texture.stage) || !expect("=") ||
            !takeParameter(EffectParameter::texture, texture.parameter))
            return false;
        std::erase_if(pass.textures, [&](const auto& each) { return each.stage == texture.stage; });
        pass.textures.push_back(texture);
        return expect(";");
    }

    // Steps towards the eye, more of them where the surface leans away.
    bool readBias(EffectPass& pass) {
        advance();
        if (!expect("=")) return false;
        const auto steps = readInteger(word_);
        if (!steps || *steps >= biasLimit) return fail(quoted(word_) + " is no bias from 0 to 7");
        const float bias = -float(*steps);
        setState(pass,
                 {{EffectState::device, RS_DEPTHBIAS}, std::bit_cast<uint32_t>(bias / 262144)});
        setState(pass,
                 {{EffectState::device, RS_SLOPESCALEDEPTHBIAS}, std::bit_cast<uint32_t>(bias)});
        advance();
        return expect(";");
    }

    bool readState(EffectPass& pass) {
        const StateWord* row = findRow(stateWords, word_);
        if (!row) return fail("unknown state " + quoted(word_));
        advance();
        EffectPass::State state{row->state, 0};
        if (row->state.owner != EffectState::device &&
            !takeIndex(textureStageCount, state.state.number))
            return false;
        if (!expect("=")) return false;
        if (isNext("<")) {
            if (!takeParameter(EffectParameter::dword, state.parameter)) return false;
        } else {
            const auto value = readValue(row->values);
            if (!value) return fail(std::string(row->word) + " cannot be " + quoted(word_));
            state.value = *value;
            advance();
        }
        setState(pass, state);
        return expect(";");
    }

    std::optional<uint32_t> readValue(Values values) const {
        for (const ValueWord& each : valueWords)
            if (each.of == values && isNext(each.word)) return each.value;
        return readInteger(word_);
    }

    // Later lines win.
    static void setState(EffectPass& pass, const EffectPass::State& state) {
        std::erase_if(pass.states, [&](const auto& each) { return each.state == state.state; });
        pass.states.push_back(state);
    }

    std::string_view text_;
    size_t place_ = 0;
    int line_ = 1;          // of word_
    std::string_view word_; // the next; empty at the end

    EffectText effect_;
    std::optional<Refusal> fault_;

    // Of the pass that is being read. Its constants may follow its program, and those of earlier
    // passes are still there.
    std::optional<Program> vertexProgram_;
    std::string inputs_; // that its "decl" names, as dcl_ lines
    int constantCount_ = 0;
};

} // namespace

Result<EffectText> readEffectText(std::string_view text) { return Reader(text).read(); }

} // namespace korvane
