#include "about/style_rules.h"

#include <algorithm>
#include <iterator>

#include "about/page_text.h"

namespace korvane {
namespace {

std::string withoutComments(std::string_view sheet) {
    std::string result;
    for (size_t at = 0; at < sheet.size();) {
        const size_t comment = std::min(sheet.find("/*", at), sheet.size());
        result += sheet.substr(at, comment - at);
        result += ' ';
        const size_t end = sheet.find("*/", std::min(comment + 2, sheet.size()));
        at = end == std::string_view::npos ? sheet.size() : end + 2;
    }
    return result;
}

// The sheet as words between white space. Behind the last one come empty words.
class Words {
public:
    explicit Words(std::string_view text) : rest(text) {}

    std::string_view next() {
        constexpr std::string_view blanks = " \t\n\v\f\r";
        rest.remove_prefix(std::min(rest.find_first_not_of(blanks), rest.size()));
        const std::string_view word = rest.substr(0, rest.find_first_of(blanks));
        rest.remove_prefix(word.size());
        return word;
    }

private:
    std::string_view rest;
};

bool contains(std::string_view word, char c) { return word.find(c) != std::string_view::npos; }

// The end of the sheet ends its last rule too.
bool endsRule(std::string_view word) { return word.empty() || contains(word, '}'); }

// A property name counts only with something behind it, as a rule its colon.
bool containsText(std::string_view word, std::string_view name) {
    const size_t at = word.find(name);
    return at != std::string_view::npos && at + name.size() < word.size();
}

int parsePercentLength(std::string_view word) {
    const size_t end = word.find('%');
    if (end == std::string_view::npos) return 0;
    size_t start = end;
    while (start > 0 && isDigit(word[start - 1])) --start;
    return parseSmallNumber(word.substr(start, end - start));
}

// What stands between the first "(" and the ")" that closes it.
std::string_view parseUrlValue(std::string_view word) {
    const size_t start = word.find('(');
    if (start == std::string_view::npos) return {};
    int depth = 0;
    for (size_t i = start; i < word.size(); ++i) {
        depth += int(word[i] == '(') - int(word[i] == ')');
        if (depth == 0) return word.substr(start + 1, i - start - 1);
    }
    return {};
}

// Gives false when the value has not all four sides; then the margin does not count.
bool readMargin(Words& words, StyleRule& rule) {
    if (contains(words.next(), ';')) return false;
    const std::string_view right = words.next();
    rule.rightMargin = parsePercentLength(right);
    if (contains(right, ';') || contains(words.next(), ';')) return false;
    rule.leftMargin = parsePercentLength(words.next());
    return true;
}

// `words` are those behind the name.
void readProperty(std::string_view name, Words& words, StyleRule& rule, const std::string& folder) {
    const auto readColour = [&](PageColour& colour, RuleFlag flag) {
        const std::string_view value = words.next();
        if (const auto parsed = parseColourValue(value.substr(0, value.find(';')))) {
            colour = *parsed;
            rule.flags |= flag;
        }
    };
    if (containsText(name, "background-color")) {
        readColour(rule.backgroundColour, RULE_BACKGROUND_COLOUR);
    } else if (containsText(name, "color")) {
        readColour(rule.textColour, RULE_COLOUR);
    } else if (containsText(name, "background-image")) {
        const std::string_view picture = parseUrlValue(words.next());
        if (picture.empty()) return;
        rule.backgroundImage.path = folder + std::string(picture);
        rule.flags |= RULE_BACKGROUND_IMAGE;
    } else if (containsText(name, "border")) {
        rule.flags |= RULE_BORDER;
    } else if (containsText(name, "margin")) {
        if (readMargin(words, rule)) rule.flags |= RULE_MARGIN;
    } else if (containsText(name, "line-height")) {
        rule.lineHeight = parsePercentLength(words.next());
        rule.flags |= RULE_LINE_HEIGHT;
    }
}

// From the word that holds the opening brace on. A repeated selector starts anew: what the earlier
// rule set no longer counts.
void readProperties(std::string_view word, Words& words, StyleRule& rule,
                    const std::string& folder) {
    rule.flags = 0;
    Words none(""); // behind the closing brace stand selectors, not values
    while (!endsRule(word)) {
        word = words.next();
        readProperty(word, endsRule(word) ? none : words, rule, folder);
    }
    if (rule.flags & RULE_BORDER && !(rule.flags & RULE_MARGIN)) {
        rule.leftMargin = rule.rightMargin = 3;
        rule.flags |= RULE_MARGIN;
    }
}

} // namespace

StyleRules StyleRules::loadStyleSheet(std::string_view sheet, const std::string& folder) {
    StyleRules rules;
    const std::string text = withoutComments(sheet);
    Words words(text);

    StyleRule* rule = nullptr; // of the selector as far as it is read
    bool knownClasses = true;
    for (auto word = words.next(); !word.empty(); word = words.next()) {
        const std::string_view selector = word.substr(0, word.find('{'));
        const std::string_view element = selector.substr(0, selector.find('.'));
        const std::string_view tag = element.substr(0, element.find(':'));
        if (!tag.empty() && knownClasses) {
            const std::string_view className =
                selector.substr(std::min(element.size() + 1, selector.size()));
            const int classIndex = findClassIndex(className);
            knownClasses = className.empty() || classIndex >= 0;
            if (knownClasses) rule = &rules.ruleFor(rule, {styleIdForTagName(tag), classIndex});
        }
        if (!contains(word, '{')) continue; // the next word names an element inside this one

        if (rule && knownClasses)
            readProperties(word, words, *rule, folder);
        else
            while (!endsRule(word)) word = words.next();
        rule = nullptr;
        knownClasses = true;
    }
    return rules;
}

StyleRule& StyleRules::ruleFor(StyleRule* parent, StyledElement element) {
    std::vector<StyleRule*>& siblings = parent ? parent->inner : outermost_;
    for (StyleRule* rule : siblings)
        if (rule->element == element) return *rule;
    StyleRule& added = rules_.emplace_back();
    added.element = element;
    siblings.push_back(&added);
    return added;
}

const StyleRule* StyleRules::findStyleRuleByPath(std::span<const StyledElement> path) const {
    const std::vector<StyleRule*>* siblings = &outermost_;
    const StyleRule* found = nullptr;
    for (size_t i = 0; i < path.size(); ++i) {
        found = nullptr;
        for (const StyleRule* rule : *siblings) {
            // A selector that only leads to inner elements says nothing about its own.
            if (i + 1 == path.size() && !rule->flags) continue;
            if (rule->element == path[i]) {
                found = rule;
                break;
            }
            if (rule->element == StyledElement{path[i].style, -1}) found = rule;
        }
        if (!found) return nullptr;
        siblings = &found->inner;
    }
    return found;
}

int findClassIndex(std::string_view name) {
    constexpr std::string_view classes[] = {"article", "section", "about", "title"};
    for (size_t i = 0; i < std::size(classes); ++i)
        if (sameIgnoringCase(name, classes[i])) return int(i);
    return -1;
}

StyleId styleIdForTagName(std::string_view name) {
    static constexpr struct {
        std::string_view name;
        StyleId style;
    } tags[] = {{"P", STYLE_PARAGRAPH},
                {"BR", STYLE_BR},
                {"HR", STYLE_HR},
                {"DIV", STYLE_DIV},
                {"B", STYLE_B},
                {"I", STYLE_I},
                {"EM", STYLE_EM},
                {"U", STYLE_U},
                {"DD", STYLE_DD},
                {"DT", STYLE_DT},
                {"DL", STYLE_DL},
                {"OL", STYLE_OL},
                {"UL", STYLE_UL},
                {"LI", STYLE_LI},
                {"TR", STYLE_TR},
                {"TD", STYLE_TD},
                {"TABLE", STYLE_TABLE},
                {"COL", STYLE_COL},
                {"COLGROUP", STYLE_COLGROUP},
                {"TBODY", STYLE_TBODY},
                {"BODY", STYLE_BODY}};
    for (const auto& tag : tags)
        if (sameIgnoringCase(name, tag.name)) return tag.style;
    // Every other name in A means links, every other one in H all headings alike.
    if (sameIgnoringCase(name.substr(0, 1), "A")) return STYLE_A;
    if (sameIgnoringCase(name.substr(0, 1), "H")) return STYLE_HEADER;
    return STYLE_UNKNOWN;
}

} // namespace korvane
