#include "platform/fonts.h"

#include <algorithm>
#include <memory>

#include <fontconfig/fontconfig.h>

namespace korvane {
namespace {

struct Face {
    const char* name;
    const char* family;
};

// Free faces of the same proportions.
constexpr Face faces[] = {{"tahoma.ttf", "DejaVu Sans"}, {"arial.ttf", "Liberation Sans"}};

using Pattern = std::unique_ptr<FcPattern, decltype(&FcPatternDestroy)>;

} // namespace

Result<std::string> fontPath(const std::string& name) {
    const auto* face = std::find_if(std::begin(faces), std::end(faces),
                                    [&](const Face& row) { return name == row.name; });
    const Pattern wanted(FcPatternCreate(), FcPatternDestroy);
    if (face != std::end(faces))
        FcPatternAddString(wanted.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(face->family));
    FcPatternAddBool(wanted.get(), FC_SCALABLE, FcTrue);
    FcConfigSubstitute(nullptr, wanted.get(), FcMatchPattern);
    FcDefaultSubstitute(wanted.get());

    FcResult result;
    const Pattern found(FcFontMatch(nullptr, wanted.get(), &result), FcPatternDestroy);
    FcChar8* file;
    if (!found || FcPatternGetString(found.get(), FC_FILE, 0, &file) != FcResultMatch)
        return refused("no font is installed that could stand in for " + name);
    return std::string(reinterpret_cast<const char*>(file));
}

} // namespace korvane
