// Rules in the property text of an added object, one a line: "[label] CONDITION CONDITION :
// ACTION". The script walks the lines and asks which action applies.
#include "script_api/text_flow.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/object_kinds.h"
#include "core/text_scanners.h"
#include "platform/plain_text.h"
#include "platform/random.h"
#include "script/arithmetic.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"

namespace korvane {
namespace {

constexpr size_t mostWords = 32, longestWord = 1023;

struct FlowAction {
    std::string text;
    int32_t number;
};

struct Flow {
    int scriptAddedIndex = -1;
    int lineCount = 0; // as `getNbLine` found it
    std::optional<std::string> currentLine;
    std::vector<std::string> flowConditions;
    std::vector<FlowAction> flowActions;
};

Flow& flow() { return programState<Flow>(); }

// Property texts do not change during a play.
struct CutText {
    const Object* of = nullptr;
    std::vector<std::string> lines;
};

// Null when no object is selected.
const std::vector<std::string>* selectedLines() {
    const Object* object = findObject(theScene.addedObjects, flow().scriptAddedIndex);
    if (!object) return nullptr;
    CutText& cut = playState<CutText>();
    if (cut.of != object) {
        cut = {object, {}};
        size_t position = 0;
        while (auto line = readTextLine(object->text, position))
            cut.lines.push_back(*std::move(line));
    }
    return &cut.lines;
}

const Object* addedObjectWithText(int number) {
    const Object* object = findObject(theScene.addedObjects, number);
    return object && object->text.size() >= 2 ? object : nullptr;
}

void setScriptAdded(ScriptCall& call) {
    if (addedObjectWithText(call[0].intValue)) flow().scriptAddedIndex = call[0].intValue;
}

int32_t getNbLine(ScriptCall&) {
    const auto* lines = selectedLines();
    return lines ? flow().lineCount = int(lines->size()) : -1;
}

int32_t setLine(ScriptCall& call) {
    const auto* lines = selectedLines();
    if (!lines) return 0;
    const int line = call[0].intValue;
    flow().currentLine.reset();
    if (line < 0 || line >= std::min(flow().lineCount, int(lines->size()))) return 0;
    flow().currentLine = (*lines)[line];
    return line;
}

int32_t gotoLabel(ScriptCall& call) {
    const auto* lines = selectedLines();
    if (!lines) return 0;
    const std::string label = '[' + std::string(call[0].string) + ']';
    const auto line = std::ranges::find_if(
        *lines, [&](const std::string& text) { return containsSubstring(text, label); });
    flow().currentLine = line == lines->end() ? std::nullopt : std::optional(*line);
    return int32_t(line - lines->begin());
}

int32_t testStringScript(ScriptCall& call) {
    const Object* object = addedObjectWithText(call[0].intValue);
    return object && containsSubstring(object->text, call[1].string);
}

template <class Word>
int32_t appendWord(const ScriptCall& call, std::vector<Word>& words, Word word) {
    if (words.size() < mostWords)
        words.push_back(std::move(word));
    else
        tellScriptFault(call, "there is room for 32 words");
    return int32_t(words.size());
}

void resetConditions(ScriptCall&) { flow().flowConditions.clear(); }
void resetActions(ScriptCall&) { flow().flowActions.clear(); }

std::string wordOf(std::string_view text) { return std::string(text.substr(0, longestWord)); }

int32_t addCondition(ScriptCall& call) {
    return appendWord(call, flow().flowConditions, wordOf(call[0].string));
}

int32_t addAction(ScriptCall& call) {
    return appendWord(call, flow().flowActions, {wordOf(call[1].string), call[0].intValue});
}

struct FlowRule {
    std::string_view conditions, actions;
};

std::optional<FlowRule> currentRule() {
    if (!flow().currentLine) return {};
    const std::string_view line = *flow().currentLine;
    const size_t colon = line.find(':');
    if (colon == line.npos) return {};
    return FlowRule{line.substr(0, colon), line.substr(colon + 1)};
}

// "GOBACK" does not name "GO" where both are actions.
bool isNamed(const std::string& action, std::string_view text) {
    if (!containsSubstring(text, action)) return false;
    std::string rest(text);
    for (const auto& [longer, number] : flow().flowActions)
        if (longer != action && containsSubstring(longer, action))
            for (size_t at = rest.find(longer); at != rest.npos; at = rest.find(longer, at + 1))
                rest.replace(at, longer.size(), 1, '\n');
    return containsSubstring(rest, action);
}

int32_t lastActionNamed(const FlowRule& rule, int32_t otherwise) {
    for (const FlowAction& action : flow().flowActions)
        if (isNamed(action.text, rule.actions)) otherwise = action.number;
    return otherwise;
}

int32_t testCase(ScriptCall&) {
    const auto rule = currentRule();
    if (!rule) return -1;
    size_t position = 0;
    while (const auto piece = readNextWord(rule->conditions, position)) {
        const std::string word = stripAllWhitespace(*piece);
        if (!word.empty() && std::ranges::count(flow().flowConditions, word) == 0) return 0;
    }
    return lastActionNamed(*rule, 1);
}

int32_t testInit(ScriptCall&) {
    const auto rule = currentRule();
    return rule && containsSubstring(rule->conditions, "INIT") ? lastActionNamed(*rule, -1) : -1;
}

template <std::string_view FlowRule::*part>
int32_t testRulePart(ScriptCall& call) {
    const auto rule = currentRule();
    return rule && containsSubstring((*rule).*part, call[0].string);
}

int32_t testString(ScriptCall& call) {
    return flow().currentLine && containsSubstring(*flow().currentLine, call[0].string);
}

// "P1" is not found in "P10", and in "STOP1" only `withinWords`.
bool holdsTag(const std::string& text, const std::string& tag, bool withinWords) {
    for (size_t at = text.find(tag); at != text.npos; at = text.find(tag, at + 1)) {
        const bool isWithin = at > 0 && isLetter(text[at - 1]) && isLetter(tag[0]);
        if (!isDigit(text[at + tag.size()]) && (withinWords || !isWithin)) return true;
    }
    return false;
}

int32_t getAddedTag(ScriptCall& call) {
    const std::string tag = call[0].string + std::to_string(call[1].intValue);
    for (const bool withinWords : {false, true})
        for (int i = theScene.addedObjectCount() - 1; i >= 0; --i)
            if (const Object* object = addedObjectWithText(i);
                object && isTagObject(*object) && holdsTag(object->text, tag, withinWords))
                return i;
    return -1;
}

int32_t mod(ScriptCall& call) { return remainder(call[0].intValue, call[1].intValue); }

} // namespace

int32_t scriptRand(ScriptCall& call) { return remainder(nextRandom(), call[0].intValue); }

BuiltinFamily textFlowBuiltins() {
    return {{
        {"int setScriptAdded(int wo)", acts<setScriptAdded>},
        {"int getNbLine()", getNbLine},
        {"int setLine(int line)", setLine},
        {"int gotoLabel(char *label)", gotoLabel},
        {"int testStringScript(int wo,char *s)", testStringScript},
        {"int resetConditions()", acts<resetConditions>},
        {"int addCondition(char *cond)", addCondition},
        {"int resetActions()", acts<resetActions>},
        {"int addAction(int n,char *action)", addAction},
        {"int testCase()", testCase},
        {"int testInit()", testInit},
        {"int testStringCondition(char *s)", testRulePart<&FlowRule::conditions>},
        {"int testStringAction(char *s)", testRulePart<&FlowRule::actions>},
        {"int testString(char *s)", testString},
        {"int getAddedTag(char *s,int n)", getAddedTag},
        {"int rand(int range)", scriptRand},
        {"int mod(int n,int m)", mod},
        {"int fn_void()", withoutEffect},
        {"int log(char *str)", withoutEffect},
        {"int logi(int n)", withoutEffect},
        {"int logi8(int n1,int n2,int n3,int n4,int n5,int n6,int n7,int n8)", withoutEffect},
    }};
}

} // namespace korvane
