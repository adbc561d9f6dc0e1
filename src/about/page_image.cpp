#include "about/page_image.h"

#include <utility>

#include "about/page_text.h"
#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"

namespace korvane {

namespace {

size_t extensionStart(const std::string& name) { return name.rfind('.') + 1; }

std::string imageExtensionOf(const std::string& name) {
    return convertToUpperCase(name.substr(extensionStart(name)));
}

std::string replaceExtension(const std::string& name, const char* extension) {
    return name.substr(0, extensionStart(name)) + extension;
}

// A page may name a picture in another format of the web; a PNG or JPEG 2000 picture of that
// name then stands in the folder instead.
Result<PixelImage> readPicture(const std::string& name) {
    const std::string extension = imageExtensionOf(name);
    const bool isPng = extension == "PNG" || extension == "GIF";
    const bool isJpeg2000 = extension == "JP2" || extension == "J2K";
    const std::string wanted = extension == "GIF"    ? replaceExtension(name, "PNG")
                               : isPng || isJpeg2000 ? name
                                                     : replaceExtension(name, "JP2");
    return isPng ? readPngFile(wanted) : readJpeg2000File(wanted);
}

void widenGrey(PixelImage& image) {
    Bytes wide;
    wide.reserve(image.pixels.size() * 4);
    for (const uint8_t grey : image.pixels) wide.insert(wide.end(), {grey, grey, grey, 255});
    image.pixels = std::move(wide);
    image.grey = false;
}

} // namespace

bool loadPageImage(ImageItem& item, const std::string& folder) {
    auto image = readPicture(folder + item.path);
    if (!image || !image->hasPixels()) return false;
    if (image->grey) widenGrey(*image);
    item.image = std::move(*image);
    return true;
}

} // namespace korvane
