#include "scene_state.h"

#include <functional>
#include <sstream>

#include "editor/editor_state.h"
#include "lamps.h"
#include "scene/scene.h"

namespace korvane {
namespace {

std::ostream& operator<<(std::ostream& out, Vec3 v) {
    return out << v.x + 0.0f << ' ' << v.y + 0.0f << ' ' << v.z + 0.0f; // no -0
}

std::string valuesOf(const SceneObject& object) {
    std::ostringstream out;
    out << "name " << object.name << "\nkind " << object.attribute << "\nplace " << object.position
        << "\nturn " << object.rotation << "\nproperties " << object.text << "\nenvironment "
        << int(object.envMapping) << "\nmirrors " << object.planeCount;
    for (const auto& stored : object.storedPositions)
        if (stored) out << "\nstored place " << stored->position << ", " << stored->rotation;
    for (size_t key = 0; key < object.animationKeys.keys.size(); ++key)
        out << "\nkey " << key << ": " << object.animationKeys.keys[key].position << ", "
            << object.animationKeys.keys[key].rotation;
    for (const MorphFrame& frame : object.morphFrames) {
        Vec3 sum;
        for (const MorphVertex& vertex : frame.vertices) sum += vertex.position;
        out << "\nframe " << frame.name << ": " << frame.vertices.size() << " corners, sum " << sum;
    }
    const auto tellBones = [&](const char* name, const std::vector<BoneNode>& bones) {
        for (const BoneNode& bone : bones)
            out << '\n' << name << ' ' << bone.position << ", " << bone.eulerRotation;
    };
    if (object.skeleton) tellBones("bone", object.skeleton->bones);
    tellBones("pivot", object.boneNodes);
    if (object.hasBones()) {
        size_t skin = 0;
        for (const Vertex& vertex : object.vertices)
            for (int k = 0; k < 4; ++k)
                skin = skin * 31 + vertex.boneIndices[k] + size_t(1000 * vertex.boneWeights[k]);
        out << "\nskin #" << skin % 1'000'000;
    }
    return out.str();
}

std::string lampsAndPlants() {
    std::ostringstream out;
    for (const Lamp& lamp : lampsOfScene())
        out << "lamp " << lamp.position << ", colour " << lamp.colour << ", " << lamp.attenuation
            << ", " << lamp.range << '\n';
    for (const Vegetal& plant : theScene.vegetals)
        out << "plant " << plant.position << (plant.leavesOnly ? ", leaves only\n" : "\n");
    return out.str();
}

std::string settings() {
    std::ostringstream out;
    const auto tellColour = [&](const char* name, const std::array<float, 4>& colour) {
        out << name << ' ' << Vec3{colour[0], colour[1], colour[2]} << '\n';
    };
    tellColour("ambient", theScene.ambientColor);
    tellColour("day light", theScene.dayLightColor);
    tellColour("new lamps", theScene.lightColor);
    out << "day light goes " << theScene.dayLightDirection << "\nkey "
        << theScene.animation.currentKey << " of " << theScene.animation.keyCount;
    return out.str();
}

std::string selection() {
    std::ostringstream out;
    out << "current " << editor.currentObjectIndex << ", second " << editor.secondObjectIndex
        << "\nmodes" << (editor.addedObjectMode ? " added" : "")
        << (editor.multipleSelectionMode ? " several" : "")
        << (editor.faceSelectionMode ? " faces" : "")
        << (editor.vertexSelectionMode ? " vertices" : "")
        << (editor.vegetalEditMode ? " plants" : "") << (editor.lightEditMode ? " lamps" : "")
        << (editor.bonesEditMode ? " bones" : "");
    return out.str();
}

} // namespace

SceneState::SceneState() {
    items_.push_back({"selection", selection(), {}});
    items_.push_back({"settings", settings(), {}});
    items_.push_back({"lamps and plants", lampsAndPlants(), {}});
    for (const ObjectList* list : {&theScene.worldObjects, &theScene.addedObjects})
        for (size_t i = 0; i < list->size(); ++i)
            items_.push_back(
                {(list == &theScene.worldObjects ? "world " : "added ") + std::to_string(i),
                 valuesOf(*(*list)[i]), packMesh(*(*list)[i])});
}

void SceneState::noteChanges(Findings& findings, const std::string& where) const {
    constexpr int mostTold = 16; // some commands make a thousand objects
    const SceneState now;
    int told = 0;
    for (const Item& item : now.items_) {
        const auto before = std::ranges::find(items_, item.name, &Item::name);
        const bool isNew = before == items_.end();
        const bool hasOtherValues = isNew || before->values != item.values;
        const bool hasOtherMesh = isNew || before->mesh != item.mesh;
        if ((hasOtherValues || hasOtherMesh) && ++told > mostTold) break;
        if (hasOtherValues) findings.text(where + ": " + item.name, item.values);
        if (hasOtherMesh) findings.packedMesh(where + ": mesh of " + item.name, item.mesh);
    }
}

} // namespace korvane
