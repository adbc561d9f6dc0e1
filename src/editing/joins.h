// Who is joined with whom. Each world object remembers with whom it was combined, and how the two
// stood then (`Join` in core/solid.h). What comes of it: editing/level_boolean.h.
#pragma once

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "core/box.h"
#include "core/solid.h"
#include "editing/edit_objects.h"

namespace korvane {

template <class List, class Item>
bool contains(const List& list, const Item& item) {
    return std::ranges::find(list, item) != list.end();
}

struct Link {
    SceneObject *object, *partner;
    const Join* join; // of the object, as long as that keeps its solid
};

// Whom the joins mean. A copy stands in for the object that it was copied from, where it stands as
// that did.
class Partners {
public:
    explicit Partners(const std::vector<const Object*>& gone = {});

    SceneObject* of(const Object& object, const Join& join) const; // null when it is gone

    // All joins of partners that are there.
    std::vector<Link> links() const;

private:
    using Entry = std::pair<int32_t, SceneObject*>;
    std::span<const Entry> alikeTo(int32_t number) const; // an object, and its copies

    std::vector<Entry> objects_;
};

// How far the partner has gone from where it stood to the object.
Vec3 stepSince(const Join& join, const Object& object, const Object& partner);

// Whether the two still stand to each other as they did.
bool standAs(const Join& join, const Object& object, const Object& partner);

Box boxInWorld(const Object& object); // of its solid, if it has one

Join joinNow(const Object& object, const Object& partner, Join::Role role);

// From here on, copies that stand as their originals did are joined with each other. False when
// there are none.
bool nameCopies(const std::vector<Link>& links);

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

// Before objects go: what they have opened stays open. There may be one object that is to take
// their place.
std::vector<Opened> keepOpeningsOf(const std::vector<const Object*>& gone,
                                   const Object* successor = nullptr);

// Of an object that no closed shape fits any more.
void forgetSolid(SceneObject& object);

// Before several objects become one: who was joined with them is joined with that.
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
