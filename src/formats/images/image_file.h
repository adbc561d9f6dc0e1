// The part that reading a picture file has in common, whatever its format.
#pragma once

#include <string>

#include "formats/images/pixel_image.h"
#include "platform/files.h"
#include "platform/result.h"

namespace korvane {

// `decode` gets the bytes of the file; its refusal is told together with the file's name.
template <class Decode>
Result<PixelImage> readImageFile(const std::string& path, const Decode& decode) {
    const Result<Bytes> file = readFile(path);
    if (!file) return file.refusal();
    Result<PixelImage> image = decode(*file);
    if (!image) return refused(path + ": " + image.reason());
    return image;
}

} // namespace korvane
