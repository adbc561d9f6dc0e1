#include "about/html_parser.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "about/page_text.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/windows1252.h"

namespace korvane {
namespace {

enum Trait : uint8_t {
    STANDALONE = 1,  // has no closing tag
    ATTRIBUTES = 2,  // its attributes are read
    NOT_IN_LINK = 4, // links are drawn in one piece, so such marks inside them are dropped
    INLINE = 8,      // a link around it stays in one piece
};

struct Element {
    std::string_view name;
    StyleId style;
    uint8_t traits;
};

// The elements that become style marks; h1 to h9 are told by their digit.
constexpr Element styledElements[] = {
    {"p", STYLE_PARAGRAPH, ATTRIBUTES},
    {"div", STYLE_DIV, ATTRIBUTES | NOT_IN_LINK},
    {"td", STYLE_TD, ATTRIBUTES},
    {"tr", STYLE_TR, 0},
    {"li", STYLE_LI, 0},
    {"br", STYLE_BR, STANDALONE | INLINE},
    {"hr", STYLE_HR, STANDALONE},
    {"b", STYLE_B, INLINE | NOT_IN_LINK},
    {"strong", STYLE_B, INLINE | NOT_IN_LINK},
    {"i", STYLE_I, INLINE | NOT_IN_LINK},
    {"em", STYLE_EM, INLINE},
    {"u", STYLE_U, INLINE | NOT_IN_LINK},
    {"span", STYLE_SPAN, INLINE},
    {"ul", STYLE_UL, 0},
    {"ol", STYLE_OL, 0},
    {"dl", STYLE_DL, 0},
    {"dt", STYLE_DT, 0},
    {"dd", STYLE_DD, 0},
    {"table", STYLE_TABLE, 0},
    {"tbody", STYLE_TBODY, 0},
    {"col", STYLE_COL, STANDALONE},
    {"colgroup", STYLE_COLGROUP, ATTRIBUTES},
    {"body", STYLE_BODY, ATTRIBUTES},
};

std::optional<Element> findStyledElement(std::string_view name) {
    for (const Element& element : styledElements)
        if (sameIgnoringCase(name, element.name)) return element;
    const bool header =
        name.size() == 2 && (name[0] == 'h' || name[0] == 'H') && name[1] >= '1' && name[1] <= '9';
    return header ? std::optional<Element>({name, STYLE_HEADER, 0}) : std::nullopt;
}

struct Attribute {
    std::string_view name, value;
    bool quoted = false;
};

bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }

// Takes the next attribute off the front of a tag's text.
std::optional<Attribute> takeAttribute(std::string_view& text) {
    size_t i = 0;
    const auto skipBlanks = [&] {
        while (i < text.size() && isBlank(text[i])) ++i;
    };
    skipBlanks();
    if (i == text.size()) return std::nullopt;

    Attribute attribute;
    size_t start = i;
    while (i < text.size() && text[i] != '=' && !isBlank(text[i])) ++i;
    attribute.name = text.substr(start, i - start);
    skipBlanks();
    if (i < text.size() && text[i] == '=') {
        ++i;
        skipBlanks();
        const char quote = i < text.size() ? text[i] : ' ';
        attribute.quoted = quote == '"' || quote == '\'';
        start = attribute.quoted ? ++i : i;
        while (i < text.size() && (attribute.quoted ? text[i] != quote : !isBlank(text[i]))) ++i;
        attribute.value = text.substr(start, i - start);
        if (attribute.quoted && i < text.size()) ++i;
    }
    text.remove_prefix(i);
    return attribute;
}

bool isBlankText(std::string_view text) {
    return text.find_first_not_of("\n\r\x14 \xA0") == std::string_view::npos;
}

size_t findIgnoringCase(std::string_view text, std::string_view what, size_t from) {
    for (size_t i = from; i + what.size() <= text.size(); ++i)
        if (sameIgnoringCase(text.substr(i, what.size()), what)) return i;
    return text.size();
}

class HtmlParser {
public:
    HtmlParser(PageDocument& document, std::string_view pageText)
        : page(document), text(pageText) {}

    std::string parse();

private:
    void finishRun(std::string_view nextTag);
    void closeLink();
    size_t endOfTag(std::string_view name, size_t close) const;
    void parseTag(std::string_view name, std::string_view attributes);
    void openElement(const Element& element, std::string_view attributes);
    void closeElement(const Element& element);
    StyleItem& addMark(const Element& element, MarkKind kind);
    void addText(std::string content);
    void parseTagAttributes(std::string_view attributes, StyleItem* mark, ImageItem* image);

    PageDocument& page;
    const std::string_view text;
    std::string run; // the text since the last tag
    std::string styleSheet;
    LinkItem* currentLink = nullptr;
    size_t linkIndex = 0; // in the page's items
    std::string linkText; // of the runs since the link's tag
    Alignment alignment = Alignment::left;
    std::vector<int> openDivClasses;
    bool inCell = false;
    bool orderedList = false;
    int listCounter = 1;
};

std::string HtmlParser::parse() {
    // What stands before the first tag is no part of the page.
    size_t at = std::min(text.find('<'), text.size());
    while (at < text.size()) {
        const size_t close = std::min(text.find('>', at), text.size());
        const std::string_view tag = text.substr(at + 1, close - at - 1);
        const size_t nameLength = std::min(tag.find_first_of(" \n"), tag.size());
        const std::string_view name = tag.substr(0, nameLength);

        finishRun(name);
        if (sameIgnoringCase(name, "/html")) return styleSheet;
        parseTag(name, tag.substr(nameLength));

        const size_t start = endOfTag(name, close);
        at = std::min(text.find('<', start), text.size());
        for (const char c : text.substr(start, at - start)) {
            if (c == '\r' || c == '\n')
                run += ' ';
            else if (uint8_t(c) >= 0x14)
                run += c;
        }
    }
    finishRun("");
    return styleSheet;
}

// The run before a tag becomes page text, unless the tag takes it for itself.
void HtmlParser::finishRun(std::string_view nextTag) {
    std::string content = decodeHtmlEntities(run);
    run.clear();
    if (sameIgnoringCase(nextTag, "/title")) {
        page.title = std::move(content);
    } else if (!(currentLink && !currentLink->hasBlocks && sameIgnoringCase(nextTag, "img"))) {
        if (currentLink) linkText += content;
        if (!isBlankText(content)) addText(std::move(content));
        if (currentLink && sameIgnoringCase(nextTag, "/a")) closeLink();
    }
}

// The texts inside the link were put on the page, for links that are never closed. Only those of
// blocks stay there.
void HtmlParser::closeLink() {
    const auto isText = [](const auto& item) { return item->kind == PageItemKind::text; };
    const auto inside = page.items.begin() + ptrdiff_t(linkIndex);
    if (currentLink->hasBlocks) {
        for (auto item = inside; item != page.items.end(); ++item)
            if (isText(*item)) static_cast<TextItem&>(**item).link = currentLink;
        return;
    }
    page.items.erase(std::remove_if(inside, page.items.end(), isText), page.items.end());
    currentLink->text = std::move(linkText);
}

// Where the text goes on. Comments, styles and scripts may hold any tag inside.
size_t HtmlParser::endOfTag(std::string_view name, size_t close) const {
    if (name.starts_with("!--")) {
        const size_t end = text.find("-->", size_t(name.data() - text.data()) + 1);
        return end == std::string_view::npos ? text.size() : end + 3;
    }
    if (sameIgnoringCase(name, "style")) return findIgnoringCase(text, "</style", close);
    if (sameIgnoringCase(name, "script")) return findIgnoringCase(text, "</script", close);
    return std::min(close + 1, text.size());
}

void HtmlParser::parseTag(std::string_view name, std::string_view attributes) {
    if (sameIgnoringCase(name, "a")) {
        linkIndex = page.items.size();
        linkText.clear();
        currentLink = &page.createPageItem<LinkItem>();
        currentLink->alignment = alignment;
        parseTagAttributes(attributes, nullptr, nullptr);
        if (currentLink->href.empty()) currentLink = nullptr; // only marks a place on the page
    } else if (sameIgnoringCase(name, "/a")) {
        currentLink = nullptr;
    } else if (sameIgnoringCase(name, "img")) {
        ImageItem& image = page.createPageItem<ImageItem>();
        parseTagAttributes(attributes, nullptr, &image);
        image.alignment = alignment;
        image.ownLine = !inCell;
        image.link = currentLink;
        if (currentLink) currentLink->hasImage = true;
    } else if (sameIgnoringCase(name, "link")) {
        parseTagAttributes(attributes, nullptr, nullptr);
    } else {
        const bool closing = !name.empty() && name[0] == '/';
        const auto element = findStyledElement(name.substr(closing));
        if (!element) return;
        if (currentLink && !(element->traits & INLINE)) currentLink->hasBlocks = true;
        if (currentLink && element->traits & NOT_IN_LINK) return;
        if (!closing)
            openElement(*element, attributes);
        else if (!(element->traits & STANDALONE))
            closeElement(*element);
    }
}

void HtmlParser::openElement(const Element& element, std::string_view attributes) {
    StyleItem& mark =
        addMark(element, element.traits & STANDALONE ? MarkKind::standalone : MarkKind::open);
    if (element.traits & ATTRIBUTES) parseTagAttributes(attributes, &mark, nullptr);

    switch (element.style) {
    case STYLE_BR: linkText += ' '; break; // links are drawn in one piece
    case STYLE_DIV: openDivClasses.push_back(mark.classIndex); break;
    case STYLE_TD: inCell = true; break;
    case STYLE_UL: listCounter = 1; break;
    case STYLE_OL:
        listCounter = 1;
        orderedList = true;
        break;
    case STYLE_LI:
        addText(orderedList ? std::to_string(listCounter) + ". " : "*  ");
        ++listCounter;
        break;
    default: break;
    }
}

void HtmlParser::closeElement(const Element& element) {
    StyleItem& mark = addMark(element, MarkKind::close);
    switch (element.style) {
    case STYLE_DIV:
        if (openDivClasses.empty()) break;
        mark.classIndex = openDivClasses.back();
        openDivClasses.pop_back();
        break;
    case STYLE_TD:
        inCell = false;
        alignment = Alignment::left;
        break;
    case STYLE_OL: orderedList = false; break;
    default: break;
    }
}

StyleItem& HtmlParser::addMark(const Element& element, MarkKind kind) {
    StyleItem& mark = page.createPageItem<StyleItem>();
    mark.style = element.style;
    mark.mark = kind;
    return mark;
}

void HtmlParser::addText(std::string content) {
    TextItem& item = page.createPageItem<TextItem>();
    item.text = std::move(content);
    item.alignment = alignment;
}

void HtmlParser::parseTagAttributes(std::string_view attributes, StyleItem* mark,
                                    ImageItem* image) {
    bool forStyleSheet = false;
    while (const auto attribute = takeAttribute(attributes)) {
        const std::string_view value = attribute->value;
        const auto is = [&](std::string_view name) {
            return sameIgnoringCase(attribute->name, name);
        };
        if (is("rel")) {
            forStyleSheet = value == "stylesheet";
        } else if (is("href")) {
            if (forStyleSheet)
                styleSheet = value;
            else if (currentLink)
                currentLink->href = value;
            forStyleSheet = false;
        } else if (is("src")) {
            if (image) image->path = value;
        } else if (is("class")) {
            if (mark && mark->style == STYLE_DIV) mark->classIndex = findClassIndex(value);
        } else if (is("bgcolor")) {
            page.backgroundColour = parseColourValue(value).value_or(page.backgroundColour);
        } else if (is("text")) {
            page.textColour = parseColourValue(value).value_or(page.textColour);
        } else if (is("align")) {
            // Pages count on it that only the bare word in capitals moves anything.
            alignment = Alignment::left;
            if (!attribute->quoted && value == "CENTER") alignment = Alignment::center;
            if (!attribute->quoted && value == "RIGHT") alignment = Alignment::right;
        } else if (mark && mark->style == STYLE_COLGROUP) {
            if (is("width")) mark->columnWidth = parseSmallNumber(value);
            if (is("span")) mark->columnSpan = parseSmallNumber(value);
        }
    }
}

// "#8217" or "#x2019" without the "&" and ";". Nothing when there is no number.
std::optional<uint32_t> characterNumber(std::string_view name) {
    name.remove_prefix(1);
    const bool hex = !name.empty() && (name[0] == 'x' || name[0] == 'X');
    if (hex) name.remove_prefix(1);
    if (name.empty()) return std::nullopt;
    const int base = hex ? 16 : 10;
    uint32_t number = 0;
    for (const char c : name) {
        const int digit = hexDigit(c);
        if (digit < 0 || digit >= base) return std::nullopt;
        number = std::min(number * base + digit, 0x110000u);
    }
    return number;
}

// The text of one character reference, or nothing when it is unknown.
std::optional<std::string> decodeEntity(std::string_view name) {
    static constexpr struct {
        std::string_view name;
        char byte;
    } entities[] = {{"nbsp", ' '},      {"minus", '-'},     {"lt", '<'},        {"gt", '>'},
                    {"amp", '&'},       {"quot", '"'},      {"eacute", '\xE9'}, {"ocirc", '\xF4'},
                    {"icirc", '\xEE'},  {"igrave", '\xEC'}, {"acirc", '\xE2'},  {"ecirc", '\xEA'},
                    {"agrave", '\xE0'}, {"egrave", '\xE8'}, {"ccedil", '\xE7'}, {"ugrave", '\xF9'}};
    if (!name.empty() && name[0] == '#') {
        const auto number = characterNumber(name);
        if (!number) return std::nullopt;
        switch (*number) {
        case 8211: return "-";
        case 8217: return "'";
        case 8220:
        case 8221: return "\"";
        default: break;
        }
        if (*number < 32) return "";
        // Pages use 128 to 159 for the signs that the 8-bit alphabet has there.
        return std::string(1, char(*number < 256 ? *number : toWindows1252(*number)));
    }
    for (const auto& entity : entities)
        if (sameIgnoringCase(name, entity.name)) return std::string(1, entity.byte);
    return std::nullopt;
}

} // namespace

Result<void> loadPageFile(PageDocument& page, const std::string& name) {
    const std::string path = page.folder + name;
    const auto file = readFile(path);
    if (!file) return file.refusal();

    std::string text(file->begin(), file->end());
    // A line end is one character, also in files with two.
    size_t length = 0;
    for (size_t i = 0; i < text.size(); ++i)
        if (text[i] != '\r' || i + 1 == text.size() || text[i + 1] != '\n')
            text[length++] = text[i];
    text.resize(length);

    page.clearPageItems();
    page.pagePath = path;
    page.title.clear();
    const std::string styleSheet = parseHtmlText(page, text);
    if (!styleSheet.empty()) {
        // A page without its sheet is still worth reading.
        if (const auto sheet = readFile(page.folder + styleSheet))
            page.styleRules = StyleRules::loadStyleSheet(textOfBytes(*sheet), page.folder);
    }
    return {};
}

std::string parseHtmlText(PageDocument& page, std::string_view text) {
    return HtmlParser(page, text).parse();
}

std::string decodeHtmlEntities(std::string_view text) {
    constexpr size_t longestName = 255;
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '&') {
            const std::string_view rest = text.substr(i + 1, longestName + 1);
            const std::string_view name = rest.substr(0, rest.find(';'));
            if (const auto decoded = decodeEntity(name)) {
                result += *decoded;
                i += name.size() + 1;
                continue;
            }
        }
        result += text[i];
    }
    return result;
}

} // namespace korvane
