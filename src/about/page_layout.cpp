#include "about/page_layout.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>

#include "about/text_line.h"

namespace korvane {

namespace {

constexpr int pageMargin = 32;
constexpr int textInset = 20; // from the margin, or the edge of a box, to its text
constexpr int cellInset = 5;  // likewise, from a line of the grid
constexpr int imageGap = 10;
constexpr int headerGap = 15;
constexpr int plainLineHeight = 20;
constexpr size_t longestSelector = 32;
constexpr PageColour black{0, 0, 0};
constexpr PageColour ruleColour{0xA0, 0xA0, 0xA0};

// A link around blocks covers all that stands in them.
void setRectangle(LinkItem& link, const PageStep& step) {
    int left = step.x, top = step.y, right = left + step.width, bottom = top + step.height;
    if (link.hasBlocks && link.width > 0) {
        left = std::min(left, link.x), right = std::max(right, link.x + link.width);
        top = std::min(top, link.y), bottom = std::max(bottom, link.y + link.height);
    }
    link.x = left, link.width = right - left;
    link.y = top, link.height = bottom - top;
}

// Many pages leave paragraphs and the parts of definitions open: what follows ends them.
bool isEndedBy(StyleId open, StyleId next) {
    const bool definition = next == STYLE_DT || next == STYLE_DD;
    if (open == STYLE_PARAGRAPH) return next == STYLE_PARAGRAPH || definition;
    return definition && (open == STYLE_DT || open == STYLE_DD);
}

class Layout {
public:
    Layout(PageDocument& page, int canvasWidth, int origin)
        : page_(page), canvas_(canvasWidth), penY_(pageMargin - origin), blockTop_(penY_) {}

    PageLayout run();

private:
    struct BoxRecord {
        size_t frame; // its step, which gets its height when the box is closed
        int leftMargin, rightMargin;
        const PixelImage* backdrop; // still to be shown
        int lowest;                 // the box reaches at least this far down
    };
    struct OpenElement {
        const StyleRule* rule = nullptr;
        PageColour text, background; // by its rule, else as the element around it
        int lineHeight = 0;          // likewise; percent, 0 when no rule says anything
        int indent = 0;
        std::optional<BoxRecord> box;
    };

    void add(int x, int y, int width, int height, decltype(PageStep::content) content) {
        out_.steps.push_back({x, y, width, height, content});
    }

    int columnWidth() const { return table_.columnWidth > 0 ? table_.columnWidth : canvas_ / 5; }
    int lineStartX() const;
    int lineEnd() const;
    bool isBehindListSign() const { return itemBegins_ && line_.size() == 1; }
    int penX() const { return lineUsed_ ? penX_ : lineStartX(); }
    int penXFor(std::string_view text) const;
    void advance(float lines = 1) { penY_ = int(penY_ + lineHeight_ * lineScale_ * lines); }
    void newLine();
    void finishLine();
    void movePen(int x);
    void addPiece(LinePiece piece);

    void openElement(const StyleItem& mark);
    void closeElement(StyleId style);
    void pushElement(const StyleRule* rule);
    const StyleRule* findRule() const;
    void applyLineHeight();
    void openBox(OpenElement& element);
    void closeBox(OpenElement& element);

    void layStyleMark(size_t index);
    void indent(int width);
    void layHeader(bool opens);
    void layParagraph(bool opens);
    void startBlock();
    void layHorizontalRule();
    int countCells(size_t rowIndex) const;
    void openRow(size_t index);
    void closeRow();
    void openCell(size_t index);
    void closeCell();
    void layText(const TextItem& item);
    void layLink(LinkItem& item);
    size_t layImages(size_t index);
    void layImage(ImageItem& item, int x);

    PageDocument& page_;
    const int canvas_;
    PageLayout out_;

    // The pen. penY_ is the top of the current line, penX_ counts once the line is used.
    int penX_ = 0, penY_;
    int lineHeight_ = plainLineHeight;
    float lineScale_ = 1;
    bool keepScale_ = false; // the mark behind a picture starts with plain lines again
    std::vector<LinePiece> line_;
    bool lineUsed_ = false;
    bool itemBegins_ = false; // the line starts with the sign of a list item
    int left_ = pageMargin, right_ = pageMargin;
    int indent_ = 0;
    int blockTop_; // where the page or the innermost box begins
    bool textSinceBreak_ = false;
    bool inParagraph_ = false;

    std::vector<OpenElement> open_;             // the first one is the page itself
    std::vector<StyledElement> path_;           // the names of the others
    std::array<int, STYLE_EM + 1> openCount_{}; // by style
    bool colouredBackground_ = false;           // a rule has set a background colour so far

    struct {
        int columnWidth = 0, columnCount = 0; // as a colgroup says, else 0
        bool inBody = false;                  // rows of a tbody stand in a grid
        bool inRow = false, inCell = false;
        int cells = 0, column = 0; // of the current row
        int rowTop = 0, rowBottom = 0;
        int cellLeft = 0, nextCellLeft = 0;
        int indent = 0; // of the whole table, for lists inside a cell have their own
    } table_;
};

int Layout::lineStartX() const {
    if (!table_.inCell) return left_ + indent_ + textInset;
    return table_.cellLeft + indent_ - table_.indent + cellInset + (table_.inBody ? 0 : textInset);
}

// Text has to end before this column.
int Layout::lineEnd() const {
    const bool lastCell = table_.column + 1 == table_.cells && !table_.inBody;
    if (table_.inCell && !lastCell) return table_.cellLeft + columnWidth();
    return canvas_ - right_ - 20;
}

// Places what stands on the line so far.
void Layout::newLine() {
    const int centre = table_.inCell ? lineStartX() + lineEnd() : canvas_;
    alignPieces(line_, centre);
    for (const LinePiece& piece : line_) {
        // Leaning letters stand over their place, not behind it.
        const int lean = piece.font->flags & FONT_ITALIC ? piece.height / 7 : 0;
        add(piece.x - lean, piece.y, piece.width, piece.height,
            PageStep::Text{piece.text, piece.font, piece.colour});
        if (piece.link) setRectangle(*piece.link, out_.steps.back());
    }
    line_.clear();
    lineUsed_ = false;
    itemBegins_ = false;
}

void Layout::finishLine() {
    if (!lineUsed_) return;
    advance();
    newLine();
}

int Layout::penXFor(std::string_view text) const {
    return penX() + (line_.empty() ? 0 : gapBetween(line_.back().text, text));
}

void Layout::movePen(int x) {
    penX_ = x;
    lineUsed_ = true;
    table_.nextCellLeft = std::max(table_.nextCellLeft, x);
}

void Layout::addPiece(LinePiece piece) {
    piece.x = penXFor(piece.text);
    piece.y = penY_;
    line_.push_back(piece);
    lineHeight_ = lineUsed_ ? std::max(lineHeight_, heightOf(line_)) : piece.height;
    movePen(piece.x + piece.width);
    textSinceBreak_ = true;
}

// The element itself decides; without a rule of its own, the shortest path that ends at it.
const StyleRule* Layout::findRule() const {
    const std::span path(path_);
    for (size_t length = 1; length <= std::min(path.size(), longestSelector); ++length)
        if (const StyleRule* rule = page_.styleRules.findStyleRuleByPath(path.last(length)))
            return rule;
    return nullptr;
}

void Layout::pushElement(const StyleRule* rule) {
    OpenElement element;
    element.text = open_.empty() ? page_.textColour : open_.back().text;
    element.background = open_.empty() ? page_.backgroundColour : open_.back().background;
    element.lineHeight = open_.empty() ? 0 : open_.back().lineHeight;
    element.rule = rule;
    if (rule && rule->flags & RULE_COLOUR) element.text = rule->textColour;
    if (rule && rule->flags & RULE_LINE_HEIGHT) element.lineHeight = rule->lineHeight;
    if (rule && rule->flags & RULE_BACKGROUND_COLOUR) {
        element.background = rule->backgroundColour;
        colouredBackground_ = true;
    }
    open_.push_back(element);
}

void Layout::applyLineHeight() {
    const OpenElement& element = open_.back();
    if (element.lineHeight == 0) return;
    const bool isOwn = open_.size() > 1 && element.rule && element.rule->flags & RULE_LINE_HEIGHT;
    lineScale_ = std::clamp(element.lineHeight / 100.0f, 1.0f, isOwn ? 2.0f : 4.0f);
}

void Layout::openElement(const StyleItem& mark) {
    if (mark.style == STYLE_BODY) return;
    while (!path_.empty() && isEndedBy(path_.back().style, mark.style))
        closeElement(path_.back().style);
    // List items are not styled themselves: each is framed by the rule of its list.
    if (mark.style != STYLE_LI) {
        path_.push_back({mark.style, mark.classIndex});
        ++openCount_[size_t(mark.style)];
        pushElement(findRule());
    }
    applyLineHeight();
    if (!open_.back().box) openBox(open_.back());
}

// Ends the innermost open element of this kind, and whatever was left open inside it.
void Layout::closeElement(StyleId style) {
    applyLineHeight();
    if (style == STYLE_LI) closeBox(open_.back());
    if (openCount_[size_t(style)] == 0) return;
    for (bool found = false; !found;) {
        found = path_.back().style == style;
        closeBox(open_.back());
        indent_ -= open_.back().indent;
        --openCount_[size_t(path_.back().style)];
        open_.pop_back();
        path_.pop_back();
    }
}

void Layout::openBox(OpenElement& element) {
    const StyleRule* rule = element.rule;
    if (open_.size() == 1 || !rule || !(rule->flags & RULE_MARGIN)) return;
    finishLine();
    if (penY_ > blockTop_) advance(1 / 3.0f);
    blockTop_ = penY_;
    textSinceBreak_ = false;
    const bool hasBackdrop =
        rule->flags & RULE_BACKGROUND_IMAGE && rule->backgroundImage.image.hasPixels();
    const BoxRecord box{out_.steps.size(), canvas_ * rule->leftMargin / 100,
                        canvas_ * rule->rightMargin / 100,
                        hasBackdrop ? &rule->backgroundImage.image : nullptr, penY_};
    element.box = box;
    left_ += box.leftMargin;
    right_ += box.rightMargin;
    const PageColour border = rule->flags & RULE_BORDER ? black : element.background;
    add(left_ - 7, penY_, canvas_ - right_ - left_ + 14, 0,
        PageStep::Frame{element.background, border});
}

void Layout::closeBox(OpenElement& element) {
    if (!element.box) return;
    finishLine();
    advance();
    const BoxRecord box = *element.box;
    penY_ = std::max(penY_, box.lowest);
    PageStep& frame = out_.steps[box.frame];
    frame.height = penY_ - frame.y;
    penY_ += 2;
    textSinceBreak_ = false;
    left_ -= box.leftMargin;
    right_ -= box.rightMargin;
    element.box.reset();
}

void Layout::layStyleMark(size_t index) {
    const auto& mark = static_cast<const StyleItem&>(*page_.items[index]);
    const bool opens = mark.mark != MarkKind::close;
    if (mark.mark == MarkKind::open) openElement(mark);
    if (mark.mark == MarkKind::close) closeElement(mark.style);
    if (!keepScale_) lineScale_ = 1;
    keepScale_ = true;

    switch (mark.style) {
    case STYLE_HEADER: layHeader(opens); break;
    case STYLE_PARAGRAPH: layParagraph(opens); break;
    case STYLE_BR:
        advance();
        newLine();
        break;
    case STYLE_HR: layHorizontalRule(); break;
    case STYLE_DIV:
        if (!opens) finishLine();
        break;
    case STYLE_DD:
        finishLine();
        if (opens) indent(48);
        break;
    case STYLE_DT: finishLine(); break;
    case STYLE_DL:
        if (opens) finishLine();
        break;
    case STYLE_OL:
    case STYLE_UL:
        finishLine();
        if (opens) indent(32);
        break;
    case STYLE_LI:
        finishLine(); // the item before it may be left open
        itemBegins_ = opens;
        break;
    case STYLE_TABLE:
        closeRow();
        penY_ += 15;
        table_ = {};
        break;
    case STYLE_COL: ++table_.columnCount; break;
    case STYLE_COLGROUP:
        if (!opens) break;
        table_.columnCount = std::clamp(mark.columnSpan, 0, canvas_);
        table_.columnWidth = std::clamp(mark.columnWidth / 2, 0, canvas_);
        break;
    case STYLE_TBODY:
        closeRow();
        table_.inBody = opens;
        if (!opens) penY_ += 1;
        break;
    case STYLE_TR:
        closeRow();
        if (opens) openRow(index);
        break;
    case STYLE_TD:
        closeCell();
        if (opens) openCell(index);
        break;
    default: break;
    }
}

void Layout::indent(int width) {
    open_.back().indent = width;
    indent_ += width;
}

void Layout::layHeader(bool opens) {
    if (!opens) {
        finishLine();
        lineHeight_ = plainLineHeight;
        textSinceBreak_ = false;
        return;
    }
    if (isBehindListSign()) return;
    const bool followsLooseText = lineUsed_ && !inParagraph_;
    finishLine();
    if (followsLooseText) penY_ += headerGap;
    for (OpenElement& element : open_) {
        if (!element.box || !element.box->backdrop) continue;
        const PixelImage* image = std::exchange(element.box->backdrop, nullptr);
        const PageStep& frame = out_.steps[element.box->frame];
        const int height = int(image->height);
        element.box->lowest = penY_ + height + 4;
        add(frame.x + 2, penY_ + 2, frame.width - 4, height, PageStep::Backdrop{image});
    }
    penY_ += 2;
}

void Layout::layParagraph(bool opens) {
    inParagraph_ = opens;
    if (opens && isBehindListSign()) return;
    const bool centred = !line_.empty() && line_.front().centred;
    if (table_.inCell || (!opens && lineUsed_ && !centred)) {
        finishLine();
        textSinceBreak_ = false;
        return;
    }
    startBlock();
}

// The space between two blocks: a line behind loose text, a third of one behind a finished block.
void Layout::startBlock() {
    if (lineUsed_) {
        finishLine();
        textSinceBreak_ = false;
    }
    advance(textSinceBreak_ ? 1 : 1 / 3.0f);
    textSinceBreak_ = false;
}

void Layout::layHorizontalRule() {
    finishLine();
    add(left_ + 10, penY_ + 8, canvas_ - left_ - right_ - 20, 3, PageStep::Bar{ruleColour});
    advance();
}

int Layout::countCells(size_t rowIndex) const {
    int cells = 0;
    for (size_t index = rowIndex + 1; index < page_.items.size(); ++index) {
        if (page_.items[index]->kind != PageItemKind::style) continue;
        const auto& mark = static_cast<const StyleItem&>(*page_.items[index]);
        if (mark.style == STYLE_TR || mark.style == STYLE_TABLE) break;
        if (mark.style == STYLE_TD && mark.mark == MarkKind::open) ++cells;
    }
    return cells;
}

void Layout::openRow(size_t index) {
    if (!table_.inBody) startBlock();
    table_.inRow = true;
    table_.cells = countCells(index);
    table_.column = 0;
    table_.rowTop = penY_;
    table_.rowBottom = penY_;
    table_.nextCellLeft = 0;
}

void Layout::closeRow() {
    closeCell();
    finishLine();
    if (!table_.inRow) return;
    table_.inRow = false;
    if (!table_.inBody) {
        penY_ = std::max(penY_, table_.rowBottom);
        return;
    }
    advance();
    penY_ = std::max(penY_, table_.rowBottom);
    const int columns = std::max(table_.columnCount, table_.cells);
    const int x = lineStartX(), width = columnWidth() * columns + 1;
    const PageStep::Bar line{ruleColour};
    add(x, table_.rowTop, width, 1, line);
    add(x, penY_, width, 1, line);
    for (int column = 0; column <= columns; ++column)
        add(x + columnWidth() * column, table_.rowTop, 1, penY_ - table_.rowTop, line);
}

void Layout::openCell(size_t index) {
    if (!table_.inRow) openRow(index - 1);
    // A picture wider than its column pushes the next cell aside.
    table_.cellLeft = std::max(lineStartX() + columnWidth() * table_.column, table_.nextCellLeft);
    table_.inCell = true;
    table_.indent = indent_;
}

void Layout::closeCell() {
    if (!table_.inCell) return;
    finishLine();
    table_.rowBottom = std::max(table_.rowBottom, penY_);
    penY_ = table_.rowTop;
    table_.inCell = false;
    ++table_.column;
}

void Layout::layText(const TextItem& item) {
    keepScale_ = true;
    std::string_view text = item.text;
    // The line end behind a tag in the page's source counts as a blank.
    if (!lineUsed_ && text.starts_with(' ')) text.remove_prefix(1);
    while (!text.empty()) {
        const size_t count = fittingLetters(*item.font, text, lineEnd() - penXFor(text),
                                            table_.inCell ? cellInset : textInset, !lineUsed_);
        if (count > 0) {
            const PageColour colour = item.link ? item.font->colour : open_.back().text;
            LinePiece piece = makeLinePiece(*item.font, text.substr(0, count), colour);
            piece.centred = item.alignment == Alignment::center;
            piece.link = item.link;
            addPiece(piece);
        }
        if (count == text.size()) break;
        finishLine();
        text.remove_prefix(std::min(text.find_first_not_of(' ', count), text.size()));
    }
}

void Layout::layLink(LinkItem& item) {
    keepScale_ = true;
    // Around a picture, the line ends of the page's source are no text.
    const bool isBlank = item.text.find_first_not_of(' ') == std::string::npos;
    if (item.text.empty() || (item.hasImage && isBlank)) return;
    LinePiece piece = makeLinePiece(*item.font, item.text, item.font->colour);
    piece.centred = item.alignment == Alignment::center;
    piece.link = &item;
    const int end = table_.inCell ? lineEnd() : canvas_ - left_ - right_;
    if (penXFor(item.text) + piece.width > end) finishLine();
    addPiece(piece);
}

// Returns the index behind the last picture that it has placed.
size_t Layout::layImages(size_t index) {
    const auto imageAt = [this](size_t i) -> ImageItem& {
        return static_cast<ImageItem&>(*page_.items[i]);
    };
    keepScale_ = false;
    ImageItem& first = imageAt(index);
    if (!first.image.hasPixels()) return index + 1;
    int width = int(first.image.width), height = int(first.image.height);
    if (!first.ownLine) {
        layImage(first, penX());
        lineHeight_ = lineUsed_ ? std::max(lineHeight_, height) : height;
        movePen(penX() + width + imageGap);
        return index + 1;
    }

    // Pictures that follow one another in a paragraph stand side by side.
    size_t end = index + 1;
    for (; inParagraph_ && end < page_.items.size(); ++end) {
        if (page_.items[end]->kind != PageItemKind::image) break;
        const PixelImage& next = imageAt(end).image;
        if (!next.hasPixels()) break;
        if (width + imageGap + int(next.width) > canvas_ - left_ - right_) break;
        width += imageGap + int(next.width);
        height = std::max(height, int(next.height));
    }
    finishLine();
    int x = lineStartX();
    if (first.alignment == Alignment::center) x = canvas_ / 2 - width / 2;
    if (first.alignment == Alignment::right) x = canvas_ - right_ - width;
    for (size_t i = index; i < end; ++i) {
        layImage(imageAt(i), x);
        x += int(imageAt(i).image.width) + imageGap;
    }
    penY_ += height;
    return end;
}

void Layout::layImage(ImageItem& item, int x) {
    const int width = int(item.image.width), height = int(item.image.height);
    // On a page with background colours only clear pixels are left out.
    const uint8_t leastAlpha = colouredBackground_ ? 1 : 101;
    add(x, penY_, width, height, PageStep::Picture{&item.image, leastAlpha});
    if (!item.link) return;
    setRectangle(*item.link, out_.steps.back());
    if (item.link->hasBlocks) return;
    for (LinePiece& piece : line_) // the picture counts, not a text that is placed later
        if (piece.link == item.link) piece.link = nullptr;
}

PageLayout Layout::run() {
    const StyledElement body[] = {{STYLE_BODY, -1}};
    pushElement(page_.styleRules.findStyleRuleByPath(body));
    out_.background = open_.front().background;
    for (LinkItem* link : page_.links) link->width = link->height = 0; // of an earlier layout
    for (size_t i = 0; i < page_.items.size() && penY_ <= canvasHeight - pageMargin;) {
        PageItem& item = *page_.items[i];
        // What stands in a row but in none of its cells comes behind the row.
        if (item.kind != PageItemKind::style && table_.inRow && !table_.inCell) closeRow();
        if (item.kind == PageItemKind::image) {
            i = layImages(i);
            continue;
        }
        if (item.kind == PageItemKind::style) layStyleMark(i);
        if (item.kind == PageItemKind::text) layText(static_cast<const TextItem&>(item));
        if (item.kind == PageItemKind::link) layLink(static_cast<LinkItem&>(item));
        ++i;
    }
    closeRow();
    for (; !open_.empty(); open_.pop_back()) closeBox(open_.back());
    newLine();
    out_.height = penY_ + pageMargin + 2 * lineHeight_;
    return std::move(out_);
}

} // namespace

PageLayout layoutPage(PageDocument& page, int canvasWidth, int origin) {
    return Layout(page, canvasWidth, origin).run();
}

} // namespace korvane
