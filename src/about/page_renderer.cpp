#include "about/page_renderer.h"

#include <algorithm>

#include "about/page_image.h"
#include "about/text_run.h"
#include "platform/fonts.h"

namespace korvane {

namespace {

constexpr int textSize = 16;
constexpr int headerSize = 30;
constexpr PageColour plainLinkColour{0, 0, 238};

PageColour linkColour(const StyleRules& rules) {
    const StyledElement link[] = {{STYLE_A, -1}};
    const StyleRule* rule = rules.findStyleRuleByPath(link);
    return rule && rule->flags & RULE_COLOUR ? rule->textColour : plainLinkColour;
}

// Without any font on the machine a page shows its pictures alone.
std::string pathOfFont(const std::string& name) {
    const auto path = fontPath(name);
    return path ? *path : name;
}

uint32_t fontFlagOf(StyleId style) {
    switch (style) {
    case STYLE_B: return FONT_BOLD;
    case STYLE_I:
    case STYLE_EM: return FONT_ITALIC;
    case STYLE_U: return FONT_UNDERLINE;
    default: return 0;
    }
}

void drawStep(PageBand& band, const PageStep& step) {
    struct Painter {
        PageBand& band;
        const PageStep& at;

        void operator()(const PageStep::Frame& frame) const {
            drawFramedBox(band, at.x, at.y, at.width, at.height, packColour(frame.fill),
                          packColour(frame.border));
        }
        void operator()(const PageStep::Bar& bar) const {
            fillBandRect(band, at.x, at.y, at.width, at.height, packColour(bar.colour));
        }
        void operator()(const PageStep::Text& text) const {
            const TextRun run = renderTextRun(*text.font, text.text);
            const auto blit = text.font->flags & FONT_ITALIC ? blitItalicRun : blitAlphaRun;
            blit(band, at.x, at.y, run, text.colour);
        }
        void operator()(const PageStep::Picture& picture) const {
            blitOpaquePixels(band, at.x, at.y, *picture.image, picture.leastAlpha);
        }
        void operator()(const PageStep::Backdrop& backdrop) const {
            blitScaledImage(band, at.x, at.y, at.width, at.height, *backdrop.image);
        }
    };
    std::visit(Painter{band, step}, step.content);
}

} // namespace

// Fonts are shared by all texts that look the same, faces by all fonts of a size.
FontItem& PageRenderer::fontFor(const std::string& path, int size, uint32_t flags,
                                PageColour colour) {
    if (FontItem* font = findFontItem(path, size, flags, colour)) return *font;
    const auto sameFace = std::find_if(fonts.begin(), fonts.end(), [&](const FontItem* font) {
        return font->path == path && font->size == size;
    });
    std::shared_ptr<FontFace> face =
        sameFace != fonts.end() ? (*sameFace)->face : loadFontFace(path, size);
    auto& font = createPageItem<FontItem>();
    font.path = path;
    font.size = size;
    font.flags = flags;
    font.colour = colour;
    font.face = std::move(face);
    return font;
}

void PageRenderer::bindFontsAndStyles() {
    layout_ = {};
    const std::string tahoma = pathOfFont("tahoma.ttf"), arial = pathOfFont("arial.ttf");
    const PageColour colourOfLinks = linkColour(styleRules);
    FontItem& linkFont = fontFor(tahoma, textSize, FONT_UNDERLINE, colourOfLinks);

    const std::string* face = &tahoma;
    int size = textSize;
    uint32_t flags = 0;
    const size_t count = items.size(); // fonts are appended on the way
    for (size_t i = 0; i < count; ++i) {
        PageItem& item = *items[i];
        switch (item.kind) {
        case PageItemKind::text: {
            auto& text = static_cast<TextItem&>(item);
            text.font = text.link ? &fontFor(*face, size, flags | FONT_UNDERLINE, colourOfLinks)
                                  : &fontFor(*face, size, flags, {});
            break;
        }
        case PageItemKind::link: static_cast<LinkItem&>(item).font = &linkFont; break;
        case PageItemKind::image: loadPageImage(static_cast<ImageItem&>(item), folder); break;
        case PageItemKind::font: break;
        case PageItemKind::style: {
            const auto& mark = static_cast<const StyleItem&>(item);
            const bool opens = mark.mark == MarkKind::open;
            const uint32_t flag = fontFlagOf(mark.style);
            flags = opens ? flags | flag : flags & ~flag;
            // Any element inside a title returns to the face of plain text.
            face = &tahoma;
            if (mark.style != STYLE_HEADER) break;
            if (opens) face = &arial;
            size = opens ? headerSize : textSize;
            break;
        }
        }
    }
    for (StyleRule& rule : styleRules.all())
        if (rule.flags & RULE_BACKGROUND_IMAGE) loadPageImage(rule.backgroundImage, "");
}

void PageRenderer::setLayoutState(int origin) {
    origin_ = origin;
    layout_ = {};
}

void PageRenderer::setRenderBand(int firstRow, int lastRow) {
    if (firstRow < 0 || lastRow < 0) firstRow = 0, lastRow = canvasHeight;
    band_.bandFirstRow = firstRow;
    band_.bandLastRow = std::max(firstRow, lastRow);
    band_.pixels.resize(size_t(band_.bandLastRow - firstRow) * band_.width);
}

void PageRenderer::layoutAndDrawPage() {
    if (layout_.height < 0) layout_ = layoutPage(*this, band_.width, origin_);
    fillBandRect(band_, 0, band_.bandFirstRow, band_.width, band_.bandLastRow - band_.bandFirstRow,
                 packColour(layout_.background));
    for (const PageStep& step : layout_.steps)
        if (step.y < band_.bandLastRow && step.y + step.height > band_.bandFirstRow)
            drawStep(band_, step);
}

} // namespace korvane
