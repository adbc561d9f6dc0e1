// All of the open scene that Undo must give back, in a form that can be compared and read: one line
// for each object, light and plant, in their order. Marks of the selection are left out.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "core/light.h"
#include "scene/scene.h"

namespace korvane {

inline std::vector<std::string> scenePrint() {
    std::vector<std::string> lines;
    std::string bits;
    const auto add = [&](const auto&... values) {
        (bits.append(reinterpret_cast<const char*>(&values), sizeof values), ...);
    };
    const auto endLine = [&](const std::string& what) {
        lines.push_back(what + " #" + std::to_string(std::hash<std::string>()(bits) % 100'000'000));
        bits.clear();
    };

    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            add(object->position, object->rotation, object->planeCount);
            // Names all, so that a trait that is added is missed here.
            const auto& [name, text, attribute, propKind, envMapping, castsShadow, lightAttenuation,
                         lightPosition, lightColour] = static_cast<const ObjectTraits&>(*object);
            bits += text;
            add(attribute, propKind, envMapping, castsShadow, lightAttenuation, lightPosition,
                lightColour);
            for (const Vertex& vertex : object->vertices)
                add(vertex.localPosition, vertex.normal, vertex.uv);
            for (const Face& face : object->faces) add(face.indices, face.texture, face.selectMark);
            for (const MorphFrame& frame : object->morphFrames)
                for (const MorphVertex& vertex : frame.vertices) add(vertex.position);
            for (const auto& stored : object->storedPositions)
                if (stored) add(stored->position, stored->rotation);
            if (object->skeleton)
                for (const BoneNode& bone : object->skeleton->bones)
                    add(bone.position, object->skeleton->rotation);
            endLine((list == &theScene.worldObjects ? "world " : "added ") + name + ' ' +
                    std::to_string(object->faceCount()));
        }
    for (const Light& light : theScene.lights) {
        add(light); // nothing but floats
        endLine("light");
    }
    for (const Vegetal& vegetal : theScene.vegetals) {
        add(vegetal.position, vegetal.leavesOnly);
        endLine("plant");
    }
    return lines;
}

} // namespace korvane
