// How a level stays closed. Each world object remembers with whom it was combined, and how the two
// stood then (`Join` in core/solid.h). A boolean first looks which joins hold no longer: their
// objects become whole, so the old openings close, and are combined anew as they stand now. Then it
// combines the two that it was called for, in the same way.
#pragma once

#include "core/solid.h"
#include "editing/edit_objects.h"

namespace korvane {

// Two that are joined, or an object and a tool that is cut out of it.
struct Combined {
    bool has(const SceneObject* one) const { return object == one || partner == one; }
    SceneObject* otherThan(const SceneObject* one) const {
        return object == one ? partner : object;
    }
    bool operator==(const Combined&) const = default;

    SceneObject *object, *partner;
    bool isCut;
};

struct CombinedInLevel {
    Combined pair; // of two known ones, who is cut out of whom stays as it was

    // Of these nothing is left. They are still in the scene, and are to go: the others have taken
    // their place.
    std::vector<SceneObject*> usedUp;
};

Result<CombinedInLevel> combineInLevel(const Combined& pair);

// Before objects go: what they have opened stays open. There may be one object that is to take
// their place. Gives those that they may have opened.
std::vector<SceneObject*> keepOpeningsOf(const std::vector<const Object*>& gone,
                                         const Object* successor = nullptr);

// Before several objects become one: who was joined with them is joined with that.
void joinInsteadOf(const std::vector<SceneObject*>& parts, Object& whole);

// For an edit that turns or sizes several objects as one: made before it, so that the joins among
// them hold afterwards as they did.
class JoinsAmong {
public:
    explicit JoinsAmong(const std::vector<SceneObject*>& objects);
    void renew() const;

    // The same when some have got another shape, whose centre lies elsewhere.
    void renewPlaces() const;

private:
    struct Held {
        SceneObject *object, *partner;
        SolidRank rank;
    };
    std::vector<Held> held_;
};

// Before it is deleted, says where.
void tellWhatStaysOpen(const SceneObject& gone);

} // namespace korvane
