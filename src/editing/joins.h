// Who is joined with whom. Each world object remembers with whom it was combined, and how the two
// stood then (`Join` in core/solid.h). What comes of it: editing/level_boolean.h.
#pragma once

#include <algorithm>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "core/solid.h"
#include "editing/edit_objects.h"
#include "modelling/placed_solids.h"

namespace korvane {

template <class List, class Item>
bool contains(const List& list, const Item& item) {
    return std::ranges::find(list, item) != list.end();
}

struct LevelJoin {
    SceneObject *object, *partner;
    Join join; // of the object
};

std::vector<LevelJoin> allJoins(); // of the level; each is known to both, and stands here twice

// Whether the two still stand to each other as they did.
bool standAs(const Join& join, const Object& object, const Object& partner);

// Whether the partner is where it was then, wherever the object stands.
bool isThere(const Join& join, const Object& partner);

// The two stand so, and neither has got another shape since.
bool holds(const LevelJoin& one);

// Where an object stands that has opened another one, or where it stood then.
struct Opening {
    bool isOpen() const;
    bool isClosed() const; // by a wall

    const SceneObject *maker, *opened;
    PlacedSolid place; // of the maker
};

Opening openingOf(const LevelJoin& known); // of the object, by its partner

constexpr size_t mostToldOfOpenings = 20; // a line for each; more take time, and nobody reads them
void tellOfOpenings(const std::string& happened, const std::vector<Opening>& openings);

// Before objects go: what they have opened in others stays open from then on, and the floors that
// they had instead of them come back. But nobody wants a hole where a pillar stood: it closes. With
// `theyStay`, others only know them no longer.
void keepOpeningsOf(const std::vector<const Object*>& gone, bool theyStay = false);

// With the join that the two have now. Without a role they are apart.
void setJoin(SceneObject& object, const Object& partner, std::optional<Join::Role> role);

// Who copies several objects goes on with the originals, or deletes them: a copy that stands where
// its original stood is joined with the others in its place.
void joinCopiesInTheirPlace(const std::vector<SceneObject*>& gone = {});

// Of an object that no closed shape fits any more.
void forgetSolid(SceneObject& object);

// Before several objects become one: that is joined with whom they were joined with.
void joinInsteadOf(const std::vector<SceneObject*>& parts, Object& whole);

// For an edit that turns or sizes several objects as one: made before it, so that the joins among
// them hold afterwards as they did.
class JoinsAmong {
public:
    explicit JoinsAmong(const std::vector<SceneObject*>& objects);
    void renew(const Matrix4& change = {}) const; // of directions in the world

private:
    struct Among {
        SceneObject *object, *partner;
        SolidRank rank;
        Vec3 step; // that the partner had gone since they were joined
    };
    std::vector<Among> among_;
    std::set<SceneObject*> joinedWithOthers_; // or reshaped before
};

// Before the user deletes them.
void tellWhatStaysOpen(const std::vector<SceneObject*>& gone);

} // namespace korvane
