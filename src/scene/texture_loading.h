// Fills the texture slots of a scene: from picture files and texture scripts, with white, and again
// after somebody painted. What is refused leaves the slot as it was.
#pragma once

#include <array>
#include <functional>
#include <map>
#include <optional>

#include "formats/images/pixel_image.h"
#include "scene/scene.h"

namespace korvane {

constexpr int whiteTextureSize = 128;

struct TextureLook {
    int opacity = 100; // percent
    int overglowMode = overglowFourthPower;
    std::array<int, 3> overglowFactors{};
};

TextureLook lookOf(const TextureSlot& slot);

// The mean colour of each texture that the object has.
std::map<int, std::array<float, 3>> picturesOf(const Scene& scene, const Object& object);
// One that was painted on or packed since is still the same.
bool arePicturesStill(const std::map<int, std::array<float, 3>>& pictures, const Scene& scene);

Result<void> loadTextureIntoSlot(Scene& scene, int slot, const std::string& path,
                                 const TextureLook& look = {});

// The texture that has the picture of this file already.
std::optional<int> findTextureLike(const Scene& scene, const std::string& path);

// A picture that comes from no file. It is opaque but for its own alpha, and glows as new ones do.
Result<void> setTextureFromImage(Scene& scene, int slot, PixelImage image);

// The placeholder, which the next picture may replace.
void createWhiteTexture(Scene& scene, int size, int slot);

// Makes pixels and device textures anew from the stored picture.
Result<void> buildTextureFromSlot(Scene& scene, int slot, const TextureLook& look);

// Stores the pixels that were painted. The second also makes pixels and device textures anew.
void storePaintedPicture(TextureSlot& slot);
void reuploadTextureSlot(Scene& scene, int slot);

// The steps of all these, for a slot that is filled away from the scene: the stored picture from an
// image, the pixels from that, and the device textures. Only the last needs the main thread, and
// none calls `texturesChanged`.
void storePicture(TextureSlot& slot, const PixelImage& image);
Result<void> decodePicture(TextureSlot& slot);
void uploadTexture(Scene& scene, int number);
TextureSlot whiteTextureSlot(int size = whiteTextureSize);

PixelImage imageOfSlot(const TextureSlot& slot);

// The sizes of textures are powers of two, up to 2048.
void resizeImageToPowerOfTwo(PixelImage& image);
void resampleImage(PixelImage& image, uint32_t width, uint32_t height); // nearest pixels

// R, G and B of the copy that glows.
std::array<uint8_t, 3> overglowColour(std::array<uint8_t, 3> colour, const TextureSlot& slot);

// Called after a texture changed; the view shows small pictures of them.
inline std::function<void()> texturesChanged;

// Called with the lines of a texture script that make no sense, although the rest makes a texture.
inline std::function<void(const std::string&)> textureScriptDoubted;

// --- For programs on the engine. The modeller calls none of these. ---

// As loadTextureIntoSlot and setTextureFromImage, for the first free slot, whose number they give.
Result<int> loadTextureFile(Scene& scene, const std::string& path, const TextureLook& look = {});
Result<int> addTextureFromImage(Scene& scene, PixelImage image);

} // namespace korvane
