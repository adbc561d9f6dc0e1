// Who owns which slots of a device's texture table. Numbers up to 2047 are also known to the
// scripts of scenes.
#pragma once

namespace korvane::textureSlots {

// One for each texture of the scene, and what is made from it.
constexpr int sceneTextures = 0;
constexpr int sceneTextureCount = 128;
constexpr int bumpMaps = 128;
constexpr int displacementMaps = 256;
constexpr int horizonMaps = 384;
constexpr int tintedTextures = 512;
constexpr int dayShadedTextures = 640;

constexpr int wallpaper = 900; // one texture

// Tables of the bump lighting, for its stages 0 and 1.
constexpr int bumpFalloff = 998;
constexpr int bumpVectors = 999;

constexpr int halo = 1022;
constexpr int white = 1023;

constexpr int sky = 1100;
constexpr int skyWithoutScene = 1101;

constexpr int axisColours = 1990; // of the x, y and z arrow
constexpr int panelBackground = 2040;

constexpr int imageFont = 2048;
constexpr int trueTypeFont = 2304;
constexpr int lightImageFont = 2560;
constexpr int vegetalShadows = 4096; // one for each vegetal

// From here on a texture that asks for any slot finds one.
constexpr int firstFree = 8192;
constexpr int count = 65536;

// Not slots, but understood where a texture is bound: -k is the off-screen target k - 1.
constexpr int noTexture = -555;

} // namespace korvane::textureSlots
