#include "about/page_renderer.h"

#include <algorithm>

#include <gtest/gtest.h>

#include "about/html_parser.h"
#include "about/page_image.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"
#include "platform/files.h"

using namespace korvane;

namespace {

PixelImage picture(uint32_t width, uint32_t height, uint8_t alpha) {
    PixelImage image;
    image.width = width;
    image.height = height;
    image.hasAlpha = true;
    for (uint32_t i = 0; i < width * height; ++i)
        image.pixels.insert(image.pixels.end(), {uint8_t(i), uint8_t(i * 3), 200, alpha});
    return image;
}

class Pictures : public testing::Test {
protected:
    void SetUp() override { ASSERT_TRUE(makeFolder(folder)); }
    void TearDown() override {
        for (const std::string& name : listFiles(folder, "*")) (void)deleteFile(folder + name);
    }
    void write(const std::string& name, const PixelImage& image) {
        ASSERT_TRUE(writePngFile(PngFilter::up, image, folder + name));
    }

    const std::string folder = testing::TempDir() + "page_pictures/";
};

} // namespace

TEST_F(Pictures, ALinkIsClickedOnItsPicture) {
    write("ball.png", picture(60, 70, 255));
    for (const std::string html : {"<a href=x><img src=ball.png>\n</a>",
                                   "<table><tr><td><a href=x><img src=ball.png>\n</a></td>",
                                   "<table><tr><td><a href=x><img src=ball.png>ball</a></td>"}) {
        PageRenderer page(600);
        page.folder = folder;
        parseHtmlText(page, "<html>" + html);
        page.bindFontsAndStyles();
        const PageStep shown = layoutPage(page, 600).steps.at(0);
        ASSERT_EQ(shown.height, 70) << html;
        EXPECT_TRUE(page.findLinkAt(shown.x + 30, shown.y + 35)) << html;
    }
}

// A scrolling page is drawn in bands that begin anywhere.
TEST_F(Pictures, APageLooksTheSameInOneBandAndInMany) {
    write("ball.png", picture(60, 70, 255));
    PageRenderer page(600);
    page.folder = folder;
    std::string html = "<html><body>";
    for (int i = 0; i < 20; ++i)
        html += "<div class=title><h1>A title</h1></div><p>Text with <b>bold</b> and <i>italic "
                "letters that go on</i> and a <a href=x.html>link</a> in it, long enough for a "
                "second line.<p align=CENTER>in the <u>middle</u><img src=ball.png>"
                "<div class=about><ul><li>one<li><p>two</ul></div><hr><table><tbody><tr>"
                "<td>key</td><td>what it does in some words</td></tr></tbody></table>";
    parseHtmlText(page, html);
    page.styleRules = StyleRules::loadStyleSheet(
        "DIV.title { margin: 0% 0% 0% 0%; background-image: url(ball.png); } "
        "DIV.about { border: 1px; background-color: #ddeeff; } "
        "UL { border: 1px; line-height: 150%; } ",
        folder);
    page.bindFontsAndStyles();
    EXPECT_EQ(page.pageHeight(), -1);
    page.setRenderBand(0, 6000);
    page.layoutAndDrawPage();
    EXPECT_GT(page.pageHeight(), 5000);
    const std::vector<uint32_t> whole = page.pageBuffer();

    for (const int rows : {13, 256, 773}) {
        std::vector<uint32_t> joined;
        for (int row = 0; row < 6000; row += rows) {
            page.setRenderBand(row, std::min(row + rows, 6000));
            page.layoutAndDrawPage();
            joined.insert(joined.end(), page.pageBuffer().begin(), page.pageBuffer().end());
        }
        EXPECT_TRUE(joined == whole) << "in bands of " << rows << " rows";
    }

    constexpr int higher = 20;
    page.setLayoutState(higher);
    page.setRenderBand(-1, 0);
    page.layoutAndDrawPage();
    const std::vector<uint32_t>& canvas = page.pageBuffer();
    ASSERT_EQ(canvas.size(), 600u * 20000);
    EXPECT_TRUE(std::equal(whole.begin() + 600 * higher, whole.end(), canvas.begin()));
}

TEST_F(Pictures, AreFoundUnderTheNamesThatPagesUse) {
    write("drawing.png", picture(3, 2, 255));
    BlockStream chunk;
    ASSERT_TRUE(writeJpeg2000Chunk(chunk, picture(5, 4, 255), 0));
    ASSERT_TRUE(writeFile(folder + "photo.jp2", ByteView(chunk.bytes).subspan(4)));

    for (const auto& [name, width] : std::vector<std::pair<const char*, uint32_t>>{
             {"drawing.png", 3},
             {"Drawing.Png", 3},
             {"drawing.gif", 3},
             {"photo.jp2", 5},
             {"photo.jpg", 5},
             {"photo.jpeg", 5},
             {"photo.v2.jpeg", 0},
             {"missing.png", 0},
             {"drawing", 0},
             {"", 0},
         }) {
        ImageItem item;
        item.path = name;
        EXPECT_EQ(loadPageImage(item, folder), width > 0) << name;
        EXPECT_EQ(item.image.width, width) << name;
    }
}

TEST_F(Pictures, GreyOnesAreWidened) {
    PixelImage grey;
    grey.width = 2;
    grey.height = 1;
    grey.grey = true;
    grey.pixels = {10, 250};
    write("grey.png", grey);
    ImageItem item;
    item.path = "grey.png";
    ASSERT_TRUE(loadPageImage(item, folder));
    EXPECT_EQ(item.image.pixels, (Bytes{10, 10, 10, 255, 250, 250, 250, 255}));
}

// A faint pixel belongs to the shadow of a picture: it is shown only where the page has a colour
// of its own for it to lie on.
TEST_F(Pictures, FaintPixelsNeedAColouredPage) {
    write("faint.png", picture(10, 10, 100));
    for (const bool coloured : {false, true}) {
        PageRenderer page(600);
        page.folder = folder;
        parseHtmlText(page, "<html><body><img src=faint.png>");
        if (coloured)
            page.styleRules = StyleRules::loadStyleSheet("BODY { background-color: #ffffff; }", "");
        page.bindFontsAndStyles();
        page.setRenderBand(0, 100);
        page.layoutAndDrawPage();
        const auto& pixels = page.pageBuffer();
        const bool shown = std::any_of(pixels.begin(), pixels.end(),
                                       [](uint32_t pixel) { return pixel >> 24 == 100; });
        EXPECT_EQ(shown, coloured);
    }
}
