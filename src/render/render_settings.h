// The switches of a render device that outlast a reset of the 3D device.
#pragma once

namespace korvane {

struct RenderSettings {
    // For the textures that are made from now on.
    bool mipChains = false;
    bool clampTextures = false; // they end at their edge
    int maxTextureSize = 256;

    bool squareTargets = false; // else off-screen pictures are projected like the main one

    bool drawOpaqueParts = true, drawBlendedParts = true;
    bool mirrorSecondTexture = false; // else environment-mapped parts mirror what stage 0 shows

    friend bool operator==(const RenderSettings&, const RenderSettings&) = default;
};

} // namespace korvane
