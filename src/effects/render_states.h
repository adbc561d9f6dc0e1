// The [RENDER_STATE] section: keys and values, such as "SrcBlend One".
#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

namespace korvane {

constexpr int renderStateStages = 4, renderStateTextures = 16;
constexpr int renderStateKeywordCount = 27;

struct RenderStateBlock {
    // By row of the table of keys and by stage: the text that the 3D device reads. RENDERTARGET and
    // STENCIL keep their word, as they stand for several states.
    std::array<std::array<std::optional<std::string>, renderStateStages>, renderStateKeywordCount>
        values;
    std::array<std::string, renderStateTextures> textures; // empty: not bound
};

// Which of the words is wrong, and why.
struct RenderStateFault {
    size_t word;
    std::string reason;
};

// Words without blanks, as written. `textures` are the names that a source defines.
std::optional<RenderStateFault> parseRenderStateSection(const std::vector<std::string>& words,
                                                        const std::vector<std::string>& textures,
                                                        RenderStateBlock& block);

// The lines of the effect text.
std::vector<std::string> emitRenderStateBlock(const RenderStateBlock& block);

} // namespace korvane
