// A plain record of where everything stands, now and at each key.
#pragma once

#include <string>
#include <vector>

#include "platform/formatted.h"
#include "scene/scene.h"

namespace korvane {

struct KeyRecord {
    struct Thing {
        std::string name;
        PlacementKey now;
        std::vector<PlacementKey> keys;
    };

    int shownKey = theScene.animation.currentKey;
    std::vector<Thing> things;

    KeyRecord() {
        for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
            for (const auto& object : *list)
                things.push_back({object->name,
                                  {object->position, object->rotation, {}},
                                  object->animationKeys.keys});
    }

    // What "Store this to animation Key" is to do.
    void store() {
        for (Thing& thing : things) {
            PlacementKey& key = thing.keys.at(size_t(shownKey));
            key.position = thing.now.position;
            key.rotation = thing.now.rotation;
        }
    }

    std::vector<std::string> lines() const {
        std::vector<std::string> lines{"key " + std::to_string(shownKey)};
        const auto add = [&](const PlacementKey& key) {
            const auto [p, r, q] = key;
            lines.back() += formatted(" [%.9g %.9g %.9g, %.9g %.9g %.9g, %.9g]", p.x, p.y, p.z, r.x,
                                      r.y, r.z, lengthQuaternion(q + -1 * Quaternion()));
        };
        for (const Thing& thing : things) {
            lines.push_back(thing.name + " at");
            add(thing.now);
            lines.back() += " keys";
            for (const PlacementKey& key : thing.keys) add(key);
        }
        return lines;
    }
};

} // namespace korvane
