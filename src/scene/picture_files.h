// Picture files of any format. Pictures have their rows from the top, whatever the file does.
#pragma once

#include <string>
#include <vector>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// By the file's extension. Texture scripts are none.
bool isPictureFile(const std::string& path);

// "*.PNG" and so on, for a list of files.
std::vector<std::string> pictureFileMasks();

// By the file's extension, which is TX or TXT.
bool isTextureScript(const std::string& path);

// By the file's extension: PNG, JP2, J2K, TGA, or that of a texture script.
Result<PixelImage> loadImageFileByType(const std::string& path,
                                       AlphaRule alphaRule = AlphaRule::opaque);
bool hasKnownImageType(const std::string& path);

// The files that a picture's name stands for, whatever extension it has, in the order in which they
// are tried.
std::vector<std::string> filesOfPicture(const std::string& name);

// The first of these files that exists.
Result<PixelImage> loadImageWithAnyExtension(const std::string& name,
                                             AlphaRule alphaRule = AlphaRule::opaque);

// R, G, B and A instead of one grey byte.
void expandGrey(PixelImage& image);

void turnUpsideDown(PixelImage& image);

} // namespace korvane
