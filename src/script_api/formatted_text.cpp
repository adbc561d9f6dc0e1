// Scores and names on the screen: a script lines up values, then draws a format that takes them.
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "platform/formatted.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/overlay.h"

namespace korvane {
namespace {

constexpr size_t longestText = 1023;

// A setter writes only its own field.
struct TextParam {
    int32_t intValue = 0;
    float floatValue = 0;
    std::string text;
};

struct TextParams {
    std::array<TextParam, 32> textParams;
    size_t textParamCount = 0;
};

void resetTextParam(ScriptCall&) { programState<TextParams>().textParamCount = 0; }

auto kept(auto number) { return number; }
std::string_view kept(const char* text) { return std::string_view(text).substr(0, longestText); }

template <auto field, auto argument>
int32_t appendParam(ScriptCall& call) {
    auto& [params, count] = programState<TextParams>();
    if (count < params.size())
        params[count++].*field = kept(call[0].*argument);
    else
        tellScriptFault(call, "a text takes 32 values at most; resetTextParam begins the next");
    return int32_t(count);
}

std::optional<std::string> convert(char conversion, const TextParam& param) {
    switch (conversion) {
    case 's': return param.text;
    case 'c': return std::string(char(param.intValue) ? 1 : 0, char(param.intValue));
    case 'd': return std::to_string(param.intValue);
    case 'f': return formatted("%f", double(param.floatValue));
    default: return {};
    }
}

// "%s", "%c", "%d" and "%f" take one value each; all else is copied.
std::string formatTextParams(std::string_view format) {
    const auto& params = programState<TextParams>().textParams;
    const TextParam neverFilled;
    std::string text;
    size_t next = 0;
    for (size_t i = 0; i < format.size() && text.size() < longestText; ++i) {
        const TextParam& param = next < params.size() ? params[next] : neverFilled;
        const bool mayConvert = format[i] == '%' && i + 1 < format.size();
        if (const auto value = mayConvert ? convert(format[i + 1], param) : std::nullopt) {
            text += *value;
            ++i, ++next;
        } else {
            text += format[i];
            if (mayConvert) text += format[++i]; // also a second per-cent sign
        }
    }
    return text.substr(0, longestText);
}

void tellOfLineBreaks(const ScriptCall& call) {
    if (std::string_view(call[0].string).find("\\n") != std::string_view::npos)
        tellScriptFault(call, "a text is one line, and \\n stands in it as it is written");
}

template <TextAnchor anchor>
void drawText(ScriptCall& call) {
    if (!checkFinite(call)) return;
    tellOfLineBreaks(call);
    const RenderDevice& device = *theScene.renderDevice;
    drawScriptText(
        formatTextParams(call[0].string),
        {float(device.width) * call[1].floatValue, float(device.height) * call[2].floatValue},
        anchor, call[6].floatValue, vectorArgument(call, 3));
}

void drawText3DParam(ScriptCall& call) {
    if (!checkFinite(call)) return;
    tellOfLineBreaks(call);
    drawScriptTextAt(vectorArgument(call, 1), formatTextParams(call[0].string), call[7].floatValue,
                     vectorArgument(call, 4));
}

} // namespace

BuiltinFamily formattedTextBuiltins() {
    constexpr auto appendInt = appendParam<&TextParam::intValue, &ScriptArg::intValue>;
    return {{
        {"int resetTextParam()", acts<resetTextParam>},
        {"int setiTextParam(int n)", appendInt},
        {"int setcTextParam(int n)", appendInt},
        {"int setfTextParam(float f)", appendParam<&TextParam::floatValue, &ScriptArg::floatValue>},
        {"int setsTextParam(char *s)", appendParam<&TextParam::text, &ScriptArg::string>},
        {"int drawTextParam(char *format,float x,float y,float r,float g,float b,float scale)",
         acts<drawText<TextAnchor::left>>},
        {"int drawRightTextParam(char *format,float x,float y,float r,float g,float b,float scale)",
         acts<drawText<TextAnchor::right>>},
        {"int drawCenteredTextParam(char *format,float x,float y,float r,float g,float b,float "
         "scale)",
         acts<drawText<TextAnchor::centre>>},
        {"int drawText3DParam(char *format,float x,float y,float z,float r,float g,float b,float "
         "scale)",
         acts<drawText3DParam>},
    }};
}

} // namespace korvane
