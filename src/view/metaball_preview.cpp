#include "view/metaball_preview.h"

#include <algorithm>
#include <utility>

#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "render/primitives.h"
#include "render/render_modes.h"
#include "render/transforms.h"
#include "scene/metaball_surface.h"

namespace korvane {
namespace {

MetaballSet theMetaballSet;

bool isSameBall(const Metaball& a, const Metaball& b) {
    return a.centre == b.centre && a.strength == b.strength && a.negative == b.negative;
}

} // namespace

void updateMetaballPreview(const Scene& scene) {
    MetaballSet now = gatherMetaballs(scene, editor.metaballDivisions);
    if (now.cellSize == theMetaballSet.cellSize &&
        std::ranges::equal(now.balls, theMetaballSet.balls, isSameBall))
        return;
    theMetaballSet = std::move(now);
    if (theMetaballSet.balls.empty()) return;
    if (const auto built = polygonizeMetaballs(theMetaballSet); !built)
        showViewMessage(built.reason());
}

void drawMetaballPreview(RenderDevice& device) {
    const Object& surface = theMetaballSet.output;
    if (surface.faces.empty()) return;
    setWorldMatrix(device, composePlacement(surface).positions);
    setRenderMode(device, stageUntextured);
    for (const Vertex& vertex : surface.vertices)
        drawPointCross(device, vertex.localPosition, 0.02f, {0, 0, 1});
    for (const Face& face : surface.faces) drawFaceEdges(device, surface, face, {0, 0, 0});
    setWorldMatrix(device, {});
}

} // namespace korvane
