// The closed shapes of objects whose meshes are only a part of their surface: `Object.solid`.
//
// What the mesh lacks of that surface is an opening. One towards a neighbour closes again when the
// neighbour no longer fills it; one that the user has made stays, and `Solid::openings` has only
// those.
#pragma once

#include <functional>
#include <mutex>

#include "core/object.h"

namespace korvane {

// Where two solids share a part of their surface, that of the higher rank keeps it. A rank never
// changes, or a floor that was given away would be lost. Walls that were detached have that of
// their room.
struct SolidRank {
    float size = 0;     // when the solid was made
    int32_t number = 0; // in the order in which they were made
    int32_t copy = 0;   // 0, or else above all older copies

    auto operator<=>(const SolidRank&) const = default;
};

// The rank, and what has happened since.
struct SolidState {
    SolidRank rank = {};
    bool isMixed = false; // of several, or reshaped: it may lack floors of any rank

    // Corners of its openings were moved: walls come back with the next join, where the neighbours
    // no longer fill the openings.
    bool hasMovedOpenings = false;

    // No opening closes again: which of them the user has made is not known.
    bool keepsHoles = false;

    bool operator==(const SolidState&) const = default;
};

// Closed, and in the axes of its object, with which it shares nothing else.
class Solid : public SolidState {
public:
    Solid(Object mesh, const SolidState& state, std::shared_ptr<const Solid> itsTool = nullptr,
          std::shared_ptr<const Solid> itsOpenings = nullptr)
        : SolidState(state), tool(std::move(itsTool)), openings(std::move(itsOpenings)),
          shape_(std::make_shared<Shape>()) {
        shape_->mesh = std::move(mesh);
    }

    // Made by the function when somebody first asks for it: most cuts are followed by no join.
    Solid(std::function<Object()> make, const SolidState& state,
          std::shared_ptr<const Solid> itsTool = nullptr,
          std::shared_ptr<const Solid> itsOpenings = nullptr)
        : SolidState(state), tool(std::move(itsTool)), openings(std::move(itsOpenings)),
          shape_(std::make_shared<Shape>()) {
        shape_->make = std::move(make);
    }

    // With the mesh of another one, made or not.
    Solid(const Solid& other, const SolidState& state, std::shared_ptr<const Solid> itsOpenings)
        : SolidState(state), tool(other.tool), openings(std::move(itsOpenings)),
          shape_(other.shape_) {}

    // Of a pillar that became a wall of the room that it was cut out of: what it was before. With
    // that it may be cut out of the next room, too.
    const std::shared_ptr<const Solid> tool;

    // The walls that the user has opened: deleted ones, windows, and what lined a hole. All others
    // that the mesh lacks come back when no neighbour makes them needless. Not closed; null for
    // none.
    const std::shared_ptr<const Solid> openings;

    const Object& mesh() const; // places and faces are all that counts of it

    // By what it will be made, if that is such a function; null as soon as it is made.
    template <class Recipe>
    const Recipe* recipe() const {
        return shape_->make.template target<Recipe>();
    }

private:
    struct Shape {
        std::once_flag isMade;
        Object mesh;
        std::function<Object()> make;
    };

    std::shared_ptr<Shape> shape_;
};

} // namespace korvane
