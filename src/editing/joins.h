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

#include "core/box.h"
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

// The same, and neither has got another shape since.
bool holds(const LevelJoin& one);

Box boxInWorld(const Object& object); // of its solid, if it has one

// Where the partner stood when it opened the object.
PlacedSolid placeOfOpening(const Join& join, const Object& object, const Object& partner);

constexpr size_t mostToldOfOpenings = 20; // a line for each; more take time, and nobody reads them

// Makers of openings, and the objects that they have opened.
class OpenedBy {
public:
    void add(const SceneObject& maker, const SceneObject& opened);
    void tell(const std::string& happened) const;

private:
    std::map<int, std::set<int>> openedBy_;
};

struct Opened {
    SceneObject* object;
    std::vector<const SceneObject*> makers; // that may have opened it
};

// What the partner has opened in the object stays open from then on, whatever becomes of it.
std::vector<Opened> endJoins(const std::function<bool(const LevelJoin&)>& ends);

// Before objects go.
std::vector<Opened> keepOpeningsOf(const std::vector<const Object*>& gone);

// Who copies several objects goes on with the originals: a copy that stands where its original
// stood is joined with the others in its place.
void joinCopiesInTheirPlace();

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

// The same, and says where, for objects that the user deletes.
void tellWhatStaysOpen(const std::vector<SceneObject*>& gone);

} // namespace korvane
