// The scripts in the boxes of a help page, as a reader would copy them.
#pragma once

#include <regex>
#include <string>
#include <utility>
#include <vector>

#include "platform/files.h"

namespace korvane {

inline std::vector<std::string> scriptsOfPage(const std::string& path) {
    const auto file = readFile(path);
    if (!file) return {};
    const std::string page(file->begin(), file->end());
    std::vector<std::string> scripts;
    for (size_t box = 0; (box = page.find("<div class=\"section\">", box)) != page.npos; ++box) {
        std::string text = std::regex_replace(page.substr(box, page.find("</div>", box) - box),
                                              std::regex("<[^>]*>"), "");
        for (const auto& [name, letter] : {std::pair{"&lt;", "<"}, {"&gt;", ">"}, {"&amp;", "&"}})
            text = std::regex_replace(text, std::regex(name), letter);
        scripts.push_back(text);
    }
    return scripts;
}

} // namespace korvane
