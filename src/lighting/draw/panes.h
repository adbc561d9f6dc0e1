// What is seen through is drawn after all that is solid, the farthest first: so each pane tints
// what lies behind it, particles too.
#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "core/box.h"
#include "render/render_device.h"
#include "render/render_modes.h"

namespace korvane {

class PanesFarToNear {
public:
    using Draw = std::function<void(RenderPreset parts)>; // as bars, and then as panes

    PanesFarToNear(RenderDevice& device, Vec3 eye) : device_(device), eye_(eye) {}

    void add(const Object& thing, const Matrix4& placement, Draw draw);
    void addThoseOf(const Object& cell, Draw draw); // needs its world box
    void draw(bool withParticles);

    // Around an object, along its own axes.
    struct TurnedBox {
        Box around{}; // upright: what lies outside is outside the turned one too
        Box own{};
        std::optional<Matrix4> toOwn{}; // none where the two are one
    };

private:
    struct Pane {
        Draw draw;
        const Object* object;
        std::optional<Matrix4> placement{}; // of a thing; a cell has its world box
        float distance = 0;
        TurnedBox box{};
    };

    void sort();

    RenderDevice& device_;
    Vec3 eye_;
    std::vector<Pane> panes_;
};

} // namespace korvane
