#include "scene/object_removal.h"

#include <numeric>
#include <unordered_map>
#include <utility>

namespace korvane {
namespace {

// For the next lit picture to find the cell anew, which may be another one now.
void forgetWhereItStood(SceneObject& added) { added.litBuffers.measuredPlacement.reset(); }

void renumberWorld(Scene& scene, const std::vector<int>& newNumbers) {
    const auto renumber = [&](int32_t& number) {
        if (number >= 0) number = size_t(number) < newNumbers.size() ? newNumbers[number] : -1;
    };
    for (const auto& added : scene.addedObjects) {
        renumber(added->cellIndex);
        forgetWhereItStood(*added);
    }
    for (const auto& object : scene.worldObjects) {
        for (int32_t& link : object->links) renumber(link);
        std::erase(object->links, -1);
    }
}

} // namespace

ObjectRemoval removeObjects(Scene& scene, ObjectList& list,
                            const std::vector<SceneObject*>& objects) {
    ObjectRemoval removal{ObjectList(list.size()), std::vector<int>(list.size(), -1)};
    std::vector<int> oldNumbers(list.size());
    std::iota(oldNumbers.begin(), oldNumbers.end(), 0);
    std::unordered_map<const SceneObject*, int> places;
    for (const int number : oldNumbers) places[list[number].get()] = number;

    for (const SceneObject* object : objects) {
        const int place = places.at(object);
        places[list.back().get()] = place;
        std::swap(list[place], list.back());
        std::swap(oldNumbers[place], oldNumbers.back());
        removal.removed[oldNumbers.back()] = std::move(list.back());
        list.pop_back();
        oldNumbers.pop_back();
    }
    for (int i = 0; i < int(oldNumbers.size()); ++i) removal.newNumbers[oldNumbers[i]] = i;

    scene.renderDevice->currentContainer = nullptr;
    if (&list == &scene.worldObjects) renumberWorld(scene, removal.newNumbers);
    return removal;
}

void returnObjects(Scene& scene, ObjectList& list, ObjectRemoval removal) {
    ObjectList& whole = removal.removed;
    std::vector<int> oldNumbers(list.size());
    for (int old = 0; old < int(whole.size()); ++old)
        if (!whole[old]) oldNumbers[removal.newNumbers[old]] = old;
    if (&list == &scene.worldObjects) renumberWorld(scene, oldNumbers);

    for (size_t i = 0; i < list.size(); ++i) whole[oldNumbers[i]] = std::move(list[i]);
    list = std::move(whole);
}

void dropLastObject(Scene& scene, ObjectList& list) {
    scene.renderDevice->currentContainer = nullptr;
    list.pop_back();
    if (&list != &scene.worldObjects) return;
    const auto gone = int32_t(list.size());
    for (const auto& added : scene.addedObjects) {
        if (added->cellIndex == gone) added->cellIndex = -1;
        forgetWhereItStood(*added);
    }
    for (const auto& object : list) std::erase(object->links, gone);
}

} // namespace korvane
