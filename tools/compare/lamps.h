// The lamps of the open scene, which older code keeps in the render device.
#pragma once

#include <utility>
#include <vector>

#include "scene/scene.h"

#if __has_include("core/light.h")
#include "core/light.h"

namespace korvane {

using Lamp = Light;
inline std::vector<Lamp> lampsOfScene() { return theScene.lights; }
inline void setLamps(std::vector<Lamp> lamps) { theScene.lights = std::move(lamps); }

} // namespace korvane
#else
#include "render/lights.h"

namespace korvane {

using Lamp = RenderLight;
inline std::vector<Lamp> lampsOfScene() {
    const auto first = theRenderDevice.renderLights.begin();
    return {first, first + theRenderDevice.lightCount};
}
inline void setLamps(const std::vector<Lamp>& lamps) {
    theRenderDevice.lightCount = 0;
    for (const Lamp& lamp : lamps)
        setPointLight(theRenderDevice, theRenderDevice.lightCount++, lamp.position, lamp.colour,
                      lamp.attenuation, lamp.range);
}

} // namespace korvane
#endif
