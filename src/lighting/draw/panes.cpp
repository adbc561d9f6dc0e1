#include "lighting/draw/panes.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/turned_box.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/particles.h"

namespace korvane {
namespace {

float diagonalOf(const Box& box) { return lengthVec3(box.high - box.low); }

Box placedBounds(const Object& thing, const Matrix4& placement) {
    return boundsOfBox(placedBox(boxAlongAxes(boundingBox(thing)), placement), 0);
}

using TurnedBox = PanesFarToNear::TurnedBox;

TurnedBox turnedBoxOf(const Object& object, const Matrix4& placement, const Box& around) {
    for (int row = 0; row < 3; ++row)
        for (int column = 0; column < 3; ++column)
            if (row != column && placement(row, column) != 0)
                return {around, boundingBox(object), inverseMatrix4(placement)};
    return {around};
}

TurnedBox turnedBoxOf(const Object& cell) {
    return turnedBoxOf(cell, composePlacement(cell).positions, worldBoxOf(cell));
}

bool isInside(Vec3 p, const TurnedBox& box) {
    return isInsideBox(p, box.around) &&
           (!box.toOwn || isInsideBox(transformPointMatrix4(p, *box.toOwn), box.own));
}

bool isBetween(const Box& box, Vec3 eye, Vec3 place) {
    const Vec3 way = place - eye;
    float from = 0, to = 1; // of the way, within the box
    for (int axis = 0; axis < 3; ++axis) {
        const float low = (box.low[axis] - eye[axis]) / way[axis],
                    high = (box.high[axis] - eye[axis]) / way[axis];
        from = std::max(from, std::min(low, high));
        to = std::min(to, std::max(low, high));
    }
    return from <= to;
}

// How far away things count. The windows of a room lie behind all that it holds, and for an eye in
// the room all else lies behind its windows.
struct Sight {
    Vec3 eye;
    std::optional<TurnedBox> room{}; // around the eye

    void enter(const Object& cell) {
        const Box box = worldBoxOf(cell);
        if (cell.attribute != kindInterior || !isInsideBox(eye, box) ||
            (room && diagonalOf(box) >= diagonalOf(room->around)))
            return;
        if (const TurnedBox turned = turnedBoxOf(cell); isInside(eye, turned)) room = turned;
    }

    float distanceTo(Vec3 place) const {
        return lengthVec3(place - eye) + (room && !isInside(place, *room) ? beyondRoom() : 0);
    }

    float distanceToPanesOf(const Object& cell) const {
        const Box box = worldBoxOf(cell);
        if (cell.attribute != kindInterior) return distanceTo(centreOf(box));
        return lengthVec3(centreOf(box) - eye) + diagonalOf(box) / 2 +
               (room && !room->around.holds(box) ? beyondRoom() : 0);
    }

    // A fire far out over a lake is seen before all of the water. One within the box of an object,
    // such as a valley with a pond, counts as before its panes too.
    bool mayLieBehind(const TurnedBox& box, Vec3 place) const {
        return !isInside(place, box) && isBetween(box.around, eye, place) &&
               (!box.toOwn || isBetween(box.own, transformPointMatrix4(eye, *box.toOwn),
                                        transformPointMatrix4(place, *box.toOwn)));
    }

private:
    float beyondRoom() const { return diagonalOf(room->around); }
};

} // namespace

void PanesFarToNear::add(const Object& thing, const Matrix4& placement,
                         std::function<void()> draw) {
    panes_.push_back({std::move(draw), &thing, placement});
}

void PanesFarToNear::addThoseOf(const Object& cell, std::function<void()> draw) {
    panes_.push_back({std::move(draw), &cell});
}

void PanesFarToNear::draw(bool withParticles) {
    Sight sight{eye_};
    for (const Pane& pane : panes_)
        if (!pane.placement) sight.enter(*pane.object);
    for (Pane& pane : panes_) {
        pane.distance = pane.placement
                            ? sight.distanceTo(transformPointMatrix4({}, *pane.placement))
                            : sight.distanceToPanesOf(*pane.object);
        if (withParticles)
            pane.box = pane.placement ? turnedBoxOf(*pane.object, *pane.placement,
                                                    placedBounds(*pane.object, *pane.placement))
                                      : turnedBoxOf(*pane.object);
    }
    std::ranges::stable_sort(panes_, std::ranges::greater(), &Pane::distance);

    // Particles come just before the farthest pane that stands in front of them.
    const auto layerAt = [&](Vec3 place) {
        const float distance = sight.distanceTo(place);
        const auto isBehind = [&](const Pane& pane) { return pane.distance > distance; };
        const auto isInFront = [&](const Pane& pane) {
            return sight.mayLieBehind(pane.box, place);
        };
        const auto nearer = std::ranges::partition_point(panes_, isBehind);
        return size_t(std::find_if(nearer, panes_.end(), isInFront) - panes_.begin());
    };
    const auto particles = withParticles ? ParticleLayers(layerAt) : ParticleLayers();
    for (size_t i = 0; i < panes_.size(); ++i) {
        particles.draw(device_, i);
        panes_[i].draw();
    }
    particles.draw(device_, panes_.size());
}

} // namespace korvane
