#include "physics/physic_contact.h"

#include <algorithm>
#include <span>

namespace korvane {
namespace {

constexpr size_t contactsOfPatch = 4;

// Brings the contact with the highest score among those from `place` on to that place.
template <class Score>
void pick(std::span<PhysicContact> patch, size_t place, Score score) {
    size_t best = place;
    float highest = score(patch[place].point);
    for (size_t i = place + 1; i < patch.size(); ++i) {
        if (const float value = score(patch[i].point); value > highest) {
            highest = value;
            best = i;
        }
    }
    std::swap(patch[place], patch[best]);
}

// Two that lie far apart, and the outermost on either side of their line.
void bringCornersToFront(std::span<PhysicContact> patch) {
    const auto farFrom = [](Vec3 from) {
        return [from](Vec3 point) { return dotVec3(point - from, point - from); };
    };
    pick(patch, 0, farFrom(patch[0].point));
    pick(patch, 1, farFrom(patch[0].point));
    const Vec3 origin = patch[0].point;
    const Vec3 across = crossVec3(patch[1].point - origin, patch[0].normal);
    pick(patch, 2, [&](Vec3 point) { return dotVec3(point - origin, across); });
    pick(patch, 3, [&](Vec3 point) { return dotVec3(origin - point, across); });
}

// In place of the one that is nearest to it. Else a thin body would sink where its upper rim
// touches beside the lower one.
void bringDeepestToFront(std::span<PhysicContact> patch) {
    const auto deepest = std::ranges::max_element(patch, {}, &PhysicContact::depth);
    const auto corners = patch.first(contactsOfPatch);
    if (size_t(deepest - patch.begin()) < corners.size()) return;
    const auto distance = [&](const PhysicContact& corner) {
        return lengthVec3(corner.point - deepest->point);
    };
    std::iter_swap(deepest, std::ranges::min_element(corners, {}, distance));
}

} // namespace

void thinOutContacts(PhysicContacts& contacts, size_t first) {
    constexpr float sameDirection = 0.9999f;
    while (contacts.size() - first > contactsOfPatch) {
        const Vec3 normal = contacts[first].normal;
        size_t end = first + 1;
        for (size_t i = end; i < contacts.size(); ++i)
            if (dotVec3(contacts[i].normal, normal) > sameDirection)
                std::swap(contacts[end++], contacts[i]);
        if (end - first > contactsOfPatch) {
            const auto patch = std::span(contacts).subspan(first, end - first);
            bringCornersToFront(patch);
            bringDeepestToFront(patch);
            contacts.erase(contacts.begin() + ptrdiff_t(first + contactsOfPatch),
                           contacts.begin() + ptrdiff_t(end));
        }
        first = std::min(end, first + contactsOfPatch);
    }
}

} // namespace korvane
