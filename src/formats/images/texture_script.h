// Textures that a small script composes from patterns, a grey picture and colour gradients. Its
// first line names that picture, which lies beside the script:
//
//     TEXTURE bricks.png
//     FORMAT (64,64)
//     GRADIANT 1 DEGRADE (90,60,30) (200,160,90)
//     IMAGE 2 BOIS
//     MASK = 3
//     RESULT mask 0 image 2 gradiant 1 BEVEL
//     END
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

struct TextureGenResult {
    PixelImage image;
    std::string script;                // the command lines, for runTextureGenScript
    std::vector<std::string> warnings; // what was passed over: commands, with their lines, and the
                                       // picture, if it cannot be read
};

// Refused with all that is wrong.
Result<TextureGenResult> loadTextureGenScript(const std::string& path);

// The same script always gives the same texture. Refused are sizes and numbers of layers and
// gradients that cannot be, and a script without FORMAT: the reason has a line for each fault.
Result<TextureGenResult> runTextureGenScript(std::string_view script, const PixelImage& base);

// One round of softening. What leaves the picture on one side comes in on the other.
void smoothChannelWrapped(Bytes& channel, uint32_t width, uint32_t height);

// --- For programs on the engine. The modeller calls none of these. ---

// Each layer begins with a picture of its own; where there is none, null, it is black.
Result<TextureGenResult> runTextureGenScript(std::string_view script, const PixelImage* layer1,
                                             const PixelImage* layer2, const PixelImage* layer3,
                                             const PixelImage* layer4);

} // namespace korvane
