// The page viewer: what one frame costs while a long page scrolls.
#include <algorithm>
#include <chrono>
#include <cstdio>

#include "about/html_parser.h"
#include "about/page_renderer.h"
#include "compare.h"

namespace korvane::bench {
namespace {

const Group about("about", [] {
    constexpr int width = 600, height = 800, rowsAFrame = 25;
    std::string text = "<html><body>";
    for (int i = 0; i < 200; ++i)
        text += "<p>A room is closed by its walls, and what stands in it is lit by the lamps that "
                "hang there. Build the next one beside it, <b>join</b> both with a door, and walk "
                "through to see whether the light <i>falls</i> as you want it.</p>";

    PageRenderer page(width);
    const auto open = [&] {
        page.clearPageItems();
        parseHtmlText(page, text);
        page.bindFontsAndStyles();
        page.setRenderBand(0, height);
        page.layoutAndDrawPage();
    };
    measure("open a page of 200 paragraphs", open);

    int row = 0;
    const auto frame = [&] {
        page.setRenderBand(row, row + height);
        page.layoutAndDrawPage();
        row = row + rowsAFrame + height < page.pageHeight() ? row + rowsAFrame : 0;
    };
    // The slowest frame is the one that a reader sees as a jerk.
    using Clock = std::chrono::steady_clock;
    Clock::duration slowest{};
    const auto start = Clock::now();
    int frames = 0;
    do {
        const auto before = Clock::now();
        frame();
        slowest = std::max(slowest, Clock::now() - before);
        ++frames;
    } while (row > 0);
    const double seconds = std::chrono::duration<double>(Clock::now() - start).count();
    char note[80];
    std::snprintf(note, sizeof note, "%.0f frames a second, the slowest %.2f ms", frames / seconds,
                  std::chrono::duration<double, std::milli>(slowest).count());
    measure("scroll it by one frame", frame, note);
});

} // namespace
} // namespace korvane::bench
