// What must hold of the open scene between any two acts of the user, and of a file made from it.
// Both functions give one line for each thing that does not.
#pragma once

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "core/light.h"
#include "scene/file/scene_file.h"

namespace korvane {

inline std::vector<std::string> sceneFaults() {
    std::vector<std::string> faults;
    std::string owner;
    const auto demand = [&](bool holds, const char* what) {
        if (!holds) faults.push_back(owner + ": " + what);
    };
    const auto finite = [](Vec3 v) {
        return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
    };
    const auto within = [](int64_t number, size_t count) {
        return number >= 0 && size_t(number) < count;
    };
    using std::ranges::all_of;

    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (const auto& object : *list) {
            owner = (list == &theScene.worldObjects ? "world object " : "added object ") +
                    std::to_string(&object - list->data());
            const size_t vertices = object->vertices.size();
            demand(finite(object->position) && finite(object->rotation), "its place is no number");
            demand(all_of(object->vertices,
                          [&](const Vertex& vertex) {
                              return finite(vertex.localPosition) && finite(vertex.normal) &&
                                     finite({vertex.uv.x, vertex.uv.y, 0});
                          }),
                   "a vertex is no number");
            demand(
                all_of(object->faces,
                       [&](const Face& face) { return std::ranges::max(face.indices) < vertices; }),
                "a face has a corner that is not there");
            demand(
                all_of(object->morphFrames,
                       [&](const MorphFrame& frame) { return frame.vertices.size() == vertices; }),
                "a morph frame does not fit the mesh");
            demand(all_of(object->links,
                          [&](int link) { return within(link, theScene.worldObjects.size()); }),
                   "it is linked to an object that is not there");
            const size_t keys = object->animationKeys.keys.size();
            demand(keys == 0 || keys == size_t(theScene.animation.keyCount) + 1,
                   "its keys are not those of the scene");
            if (!object->skeleton) continue;
            const std::vector<BoneNode>& bones = object->skeleton->bones;
            for (const BoneNode& bone : bones)
                demand(finite(bone.position) &&
                           all_of(bone.children, [&](int i) { return within(i, bones.size()); }),
                       "a bone is nowhere, or has a child that is not there");
        }

    owner = "the scene";
    for (const Light& light : theScene.lights) demand(finite(light.position), "a light is nowhere");
    for (const Vegetal& vegetal : theScene.vegetals)
        demand(finite(vegetal.position), "a plant is nowhere");
    demand(finite(theScene.dayLightDirection), "the day light has no direction");
    return faults;
}

inline std::vector<std::string> lossesOf(const SceneFile& file, SceneForm form) {
    std::vector<std::string> losses;
    const auto compare = [&](const std::string& list, const ObjectList& ours,
                             const ObjectList& read) {
        if (ours.size() != read.size()) return losses.push_back("the number of " + list);
        for (size_t i = 0; i < ours.size(); ++i) {
            const SceneObject &a = *ours[i], &b = *read[i];
            const auto keeps = [&](bool same, const char* what) {
                if (!same) losses.push_back(list + ' ' + std::to_string(i) + ": " + what);
            };
            const auto same = [](const auto& these, const auto& those, auto member) {
                return std::ranges::equal(these, those, {}, member, member);
            };
            keeps(a.position == b.position && a.rotation == b.rotation, "place");
            keeps(a.attribute == b.attribute, "kind");
            if (&ours == &theScene.addedObjects)
                keeps(a.text == b.text && a.propKind == b.propKind, "text or shape");
            keeps(same(a.faces, b.faces, &Face::indices), "faces");
            keeps(a.frameCount() == b.frameCount(), "morph frames");
            keeps(a.skeleton.has_value() == b.skeleton.has_value(), "skeleton");
            if (a.skeleton && b.skeleton)
                keeps(same(a.skeleton->bones, b.skeleton->bones, &BoneNode::position), "bones");
            if (form == SceneForm::pack || form == SceneForm::pack32) continue; // they round
            keeps(a.name == b.name, "name");
            keeps(same(a.faces, b.faces, &Face::texture), "textures");
            // Of an object with morph frames only those are stored. Edits round each on its own.
            float size = 0;
            for (const Vertex& vertex : a.vertices)
                size = std::max(size, lengthVec3(vertex.localPosition));
            const auto isShown = [&](const MorphFrame& frame) {
                return std::ranges::equal(
                    a.vertices, frame.vertices, [&](const Vertex& shown, const MorphVertex& kept) {
                        return lengthVec3(shown.localPosition - kept.position) <= size / 1000;
                    });
            };
            keeps(same(a.vertices, b.vertices, &Vertex::localPosition) ||
                      std::ranges::any_of(b.morphFrames, isShown),
                  "vertices");
            keeps(same(a.vertices, b.vertices, &Vertex::uv), "mapping");
        }
    };
    compare("world objects", theScene.worldObjects, file.worldObjects);
    compare("added objects", theScene.addedObjects, file.addedObjects);
    if (file.vegetals.size() != theScene.vegetals.size()) losses.emplace_back("plants");
    if (file.lights.size() != theScene.lights.size()) losses.emplace_back("lights");
    if (file.script != theScene.sceneScript) losses.emplace_back("the script");
    return losses;
}

} // namespace korvane
