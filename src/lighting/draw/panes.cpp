#include "lighting/draw/panes.h"

#include <algorithm>
#include <array>
#include <optional>
#include <span>
#include <utility>

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/turned_box.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/particles.h"
#include "lighting/draw/scene_image.h"
#include "render/screen_projection.h"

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

// The place of a pane in their order, and all that this is found by.
struct Place {
    size_t pane;
    Box box;
    float distance, size;
    bool isPut = false;

    // Whether a side of one of the boxes parts them, and the eye is on that of this one alone.
    // There may be many pairs, so that branches would take most of the time.
    bool isBefore(const Place& other, Vec3 eye) const {
        bool isBefore = false, isBehind = false;
        for (int axis = 0; axis < 3; ++axis) {
            const float low = box.low[axis], high = box.high[axis], at = eye[axis];
            const float otherLow = other.box.low[axis], otherHigh = other.box.high[axis];
            isBefore |= std::max(high, at) <= otherLow;
            isBefore |= std::min(low, at) >= otherHigh;
            isBehind |= std::max(otherHigh, at) <= low;
            isBehind |= std::min(otherLow, at) >= high;
        }
        return isBefore && !isBehind;
    }
};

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

// Which panes are seen in each field of the picture, so that a particle asks only those in its own.
class PanesByField {
public:
    explicit PanesByField(const RenderDevice& device)
        : toScreen_(device), picture_(wholeTarget(device)) {}

    // One after the other.
    void add(size_t pane, const Box& around) {
        Field first{columns - 1, rows - 1}, last{0, 0};
        int cornersBehindEye = 0;
        for (int corner = 0; corner < 8; ++corner) {
            const auto field = fieldOf({corner & 1 ? around.high.x : around.low.x,
                                        corner & 2 ? around.high.y : around.low.y,
                                        corner & 4 ? around.high.z : around.low.z});
            if (!field) {
                ++cornersBehindEye;
                continue;
            }
            first = {std::min(first.column, field->column), std::min(first.row, field->row)};
            last = {std::max(last.column, field->column), std::max(last.row, field->row)};
        }
        if (cornersBehindEye == 8) return;
        if (cornersBehindEye > 0) { // it may be anywhere
            first = {0, 0};
            last = {columns - 1, rows - 1};
        }
        for (int row = first.row; row <= last.row; ++row)
            for (int column = first.column; column <= last.column; ++column)
                panes_[row * columns + column].push_back(pane);
    }

    // In the order in which they came. None for a place behind the eye.
    std::span<const size_t> panesAt(Vec3 place) const {
        const auto field = fieldOf(place);
        if (!field) return {};
        return panes_[field->row * columns + field->column];
    }

private:
    static constexpr int columns = 16, rows = 12;
    struct Field {
        int column, row;
    };

    // What lies beside the picture counts for its edge, and so does what is no number.
    std::optional<Field> fieldOf(Vec3 place) const {
        const auto at = toScreen_(place);
        if (!at) return std::nullopt;
        const auto part = [](float of, float whole, int count) {
            return int(std::max(0.0f, std::min(float(count - 1), of / whole * float(count))));
        };
        return Field{part(at->x, picture_.width, columns), part(at->y, picture_.height, rows)};
    }

    ScreenProjection toScreen_;
    ScreenRect picture_;
    std::array<std::vector<size_t>, columns * rows> panes_;
};

} // namespace

void PanesFarToNear::add(const Object& thing, const Matrix4& placement, Draw draw) {
    panes_.push_back({std::move(draw), &thing, placement});
}

void PanesFarToNear::addThoseOf(const Object& cell, Draw draw) {
    panes_.push_back({std::move(draw), &cell});
}

// By their middles, but that of a long pane may be nearer than what stands before its end.
void PanesFarToNear::sort() {
    std::vector<Place> places;
    places.reserve(panes_.size());
    for (const Pane& pane : panes_)
        places.push_back(
            {places.size(), pane.box.around, pane.distance, diagonalOf(pane.box.around)});
    std::ranges::stable_sort(places, std::ranges::greater(), &Place::distance);

    std::vector<Pane> sorted;
    sorted.reserve(panes_.size());
    const auto put = [&](const auto& putBehind, size_t first, Place& place) -> void {
        place.isPut = true; // already now, as each of three may stand before the next
        const float nearest = place.distance - place.size;
        for (size_t i = first; i < places.size(); ++i)
            if (Place& other = places[i]; nearest < other.distance + other.size && !other.isPut &&
                                          place.isBefore(other, eye_))
                putBehind(putBehind, first, other);
        sorted.push_back(std::move(panes_[place.pane]));
    };
    for (size_t i = 0; i < places.size(); ++i)
        if (!places[i].isPut) put(put, i, places[i]);
    for (size_t i = 1; i < sorted.size(); ++i) // particles search by it
        sorted[i].distance = std::min(sorted[i].distance, sorted[i - 1].distance);
    panes_ = std::move(sorted);
}

void PanesFarToNear::draw(bool withParticles) {
    Sight sight{eye_};
    for (const Pane& pane : panes_)
        if (!pane.placement) sight.enter(*pane.object);
    for (Pane& pane : panes_) {
        pane.distance = pane.placement
                            ? sight.distanceTo(transformPointMatrix4({}, *pane.placement))
                            : sight.distanceToPanesOf(*pane.object);
        const Box around =
            pane.placement ? placedBounds(*pane.object, *pane.placement) : worldBoxOf(*pane.object);
        pane.box = !withParticles   ? TurnedBox{around}
                   : pane.placement ? turnedBoxOf(*pane.object, *pane.placement, around)
                                    : turnedBoxOf(*pane.object);
    }
    sort();

    // Particles come just before the farthest pane that stands in front of them.
    std::optional<PanesByField> fields; // made for the first particle
    const auto layerAt = [&](Vec3 place) {
        if (!fields) {
            fields.emplace(device_);
            for (size_t i = 0; i < panes_.size(); ++i) fields->add(i, panes_[i].box.around);
        }
        const float distance = sight.distanceTo(place);
        const auto panes = fields->panesAt(place);
        const auto nearer = std::ranges::partition_point(
            panes, [&](size_t pane) { return panes_[pane].distance > distance; });
        const auto found = std::find_if(nearer, panes.end(), [&](size_t pane) {
            return sight.mayLieBehind(panes_[pane].box, place);
        });
        return found == panes.end() ? panes_.size() : *found;
    };
    const auto particles = withParticles ? ParticleLayers(layerAt) : ParticleLayers();
    // All bars come first: so no pane is painted over those of another that stands before it, and
    // the device need not change its states for each.
    for (auto pane = panes_.rbegin(); pane != panes_.rend(); ++pane) pane->draw(partsAsBars);
    for (size_t i = 0; i < panes_.size(); ++i) {
        particles.draw(device_, i);
        panes_[i].draw(partsAsPanes);
    }
    particles.draw(device_, panes_.size());
}

} // namespace korvane
