// The closed shapes of objects whose meshes are only a part of their surface: `Object.solid`.
//
// The mesh lacks walls of that surface for one of two reasons. Its `joins`: such a wall comes back
// when the partner no longer stands there. Its `openings`: what the user has opened, or what has
// opened it and is gone, stays open.
#pragma once

#include <functional>
#include <mutex>
#include <tuple>
#include <vector>

#include "core/object.h"

namespace korvane {

// Where two solids share a part of their surface, that of the higher rank keeps it. A rank never
// changes, or a floor that was given away would be lost. Walls that were detached have that of
// their room.
struct SolidRank {
    float size = 0;     // when the solid was made
    int32_t number = 0; // in the order in which they were made
    int32_t copy = 0;   // 0, or else above all older copies, which keep what they have

    bool operator==(const SolidRank&) const = default;
    auto operator<=>(const SolidRank& other) const {
        return std::tie(size, number, other.copy) <=> std::tie(other.size, other.number, copy);
    }
};

// With whom an object was combined, and how both stood then. As long as they stand so, nothing of
// it has to be made again.
struct Join {
    enum class Role : uint8_t { joined, cut, tool }; // of the object that has it

    SolidRank partner;
    Role role = Role::joined;
    Vec3 anchor, rotation, partnerAnchor, partnerRotation; // in the world

    bool operator==(const Join&) const = default;
};

// The rank, and what has happened since.
struct SolidState {
    SolidRank rank = {};
    bool isMixed = false;    // of several, or reshaped: the mesh may have walls beyond it
    bool isReshaped = false; // since its joins were made, which hold no longer
    bool isBevelled = false; // or rounded since, but not where it meets its partners: they hold
    // Joins tell by this point where the object stands: the middle of its shape when they were
    // made, in its own axes. It stays there when the shape changes.
    Vec3 anchor = {};
    std::vector<Join> joins = {};

    bool operator==(const SolidState&) const = default;
};

// Of walls of which only the shape is known: they get what is left of their object beside them.
constexpr int16_t unknownTexture = INT16_MIN;

// Closed, and in the axes of its object, with which it shares nothing else.
class Solid : public SolidState {
public:
    Solid(Object mesh, const SolidState& state, std::shared_ptr<const Solid> itsOpenings = nullptr)
        : SolidState(state), openings(std::move(itsOpenings)), shape_(std::make_shared<Shape>()) {
        shape_->mesh = std::move(mesh);
    }

    // Made by the function when somebody first asks for it: most cuts are followed by no join.
    Solid(std::function<Object()> make, const SolidState& state,
          std::shared_ptr<const Solid> itsOpenings = nullptr)
        : SolidState(state), openings(std::move(itsOpenings)), shape_(std::make_shared<Shape>()) {
        shape_->make = std::move(make);
    }

    // With the mesh of another one, made or not.
    Solid(const Solid& other, const SolidState& state, std::shared_ptr<const Solid> itsOpenings)
        : SolidState(state), openings(std::move(itsOpenings)), shape_(other.shape_) {}

    // The walls that stay open: deleted ones, and those opened by an object that is gone. All
    // others that the mesh lacks follow from the joins. What a gone object has opened looks the
    // other way: whoever is joined there opens, too. Not closed; null or without faces for none.
    const std::shared_ptr<const Solid> openings;

    const Object& mesh() const; // with the textures that its walls had

    // Of one that is still to be made: the object as it was before the drag that moves its corners.
    std::weak_ptr<const Object> movedFrom = {};

    Vec3 anchorIn(const Object& object) const; // in the world, wherever the object has its pivot

private:
    struct Shape {
        std::once_flag isMade;
        Object mesh;
        std::function<Object()> make;
    };

    std::shared_ptr<Shape> shape_;
};

} // namespace korvane
