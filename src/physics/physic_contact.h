// Where two shapes touch.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

#include "core/vector.h"

namespace korvane {

enum class ContactKind : uint32_t { body = 2, environment = 3 };

struct PhysicContact {
    Vec3 point;      // in the world
    Vec3 normal;     // the way in which `body` is pushed
    float depth = 0; // of the true shapes: below 0 while only their margins overlap

    // The tests of shapes leave these to their caller.
    ContactKind kind = ContactKind::environment;
    uint32_t body = 0;
    uint32_t other = 0; // number of the other body, or of the instance
};

using PhysicContacts = std::vector<PhysicContact>;

// Calls visit(contacts) for each run of contacts between the same two parties.
template <class Visit>
void visitRuns(const PhysicContacts& contacts, Visit visit) {
    for (auto first = contacts.begin(); first != contacts.end();) {
        const auto end = std::find_if(first, contacts.end(), [&](const PhysicContact& next) {
            return next.body != first->body || next.other != first->other ||
                   next.kind != first->kind;
        });
        visit(std::span(first, end));
        first = end;
    }
}

// Of the contacts from `first` on that share a normal, keeps four that span the others. More
// would hold a body no better, and cost time.
void thinOutContacts(PhysicContacts& contacts, size_t first);

} // namespace korvane
