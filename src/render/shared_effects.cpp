#include "render/shared_effects.h"

#include "render/container_effects.h"
#include "render/render_log.h"

namespace korvane {

VertexBufferContainer& findSharedEffect(SharedEffects& effects, RenderDevice& device,
                                        BuiltinEffectScript script) {
    VertexBufferContainer& found = effects[script];
    if (!found.effect) {
        // The log tells the reason, and objects are drawn plainly meanwhile.
        static_cast<void>(loadContainerEffect(device, found, builtinEffectScripts()[script]));
        found.handsOnAlpha =
            script == EFFECT_SCRIPT_BUMP || script == EFFECT_SCRIPT_TEXBUMPLIGHTDIR;
    }
    return found;
}

void createSceneSharedEffects(SharedEffects& effects, RenderDevice& device) {
    for (const auto& [script, label] :
         {std::pair{EFFECT_SCRIPT_REF, "EFFECT_SCRIPT_REF"},
          {EFFECT_SCRIPT_BUMP, "EFFECT_SCRIPT_BUMP"},
          {EFFECT_SCRIPT_TEXBUMPLIGHTDIR, "EFFECT_SCRIPT_TEXBUMPLIGHTDIR"},
          {EFFECT_SCRIPT_LIGHTMAP, "EFFECT_SCRIPT_LIGHTMAP"}}) {
        writeRenderLog(label);
        findSharedEffect(effects, device, script);
    }
}

void releaseSceneSharedEffects(SharedEffects& effects) { effects = {}; }

void borrowSharedEffect(VertexBufferContainer& container, const VertexBufferContainer& shared) {
    container.device = shared.device;
    container.effect = shared.effect;
    container.handsOnAlpha = shared.handsOnAlpha;
    container.flags |= ownEffect;
}

} // namespace korvane
