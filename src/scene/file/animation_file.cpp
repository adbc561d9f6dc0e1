#include "scene/file/animation_file.h"

#include "animation/key_blend.h"
#include "platform/files.h"

namespace korvane {
namespace {

std::vector<ObjectKeys> gatherKeys(const ObjectList& objects, int keyCount) {
    std::vector<ObjectKeys> gathered;
    for (const auto& object : objects) {
        ObjectKeys keys = object->animationKeys;
        if (keyCount == 0 || keys.keys.empty())
            keys = restingKeys(object->position, object->rotation, keyCount);
        keys.keys.resize(keyCount + 1, keys.keys.back());
        gathered.push_back(std::move(keys));
    }
    return gathered;
}

void applyKeys(const ObjectList& objects, std::vector<ObjectKeys>& keys, int keyCount) {
    for (size_t i = 0; i < objects.size(); ++i) {
        SceneObject& object = *objects[i];
        if (keyCount == 0)
            object.animationKeys = {};
        else if (i < keys.size())
            object.animationKeys = std::move(keys[i]);
        else
            object.animationKeys = restingKeys(object.position, object.rotation, keyCount);
    }
}

} // namespace

AnimationBlock gatherAnimation(const Scene& scene) {
    const int keyCount = scene.animation.keyCount;
    AnimationBlock block{scene.animation, gatherKeys(scene.worldObjects, keyCount),
                         gatherKeys(scene.addedObjects, keyCount)};
    block.animation.cameraKeys.resize(keyCount + 1, scene.animation.cameraStart);
    return block;
}

bool applyAnimation(Scene& scene, AnimationBlock block) {
    const int keyCount = block.animation.keyCount;
    scene.animation = std::move(block.animation);
    applyKeys(scene.worldObjects, block.worldKeys, keyCount);
    applyKeys(scene.addedObjects, block.addedKeys, keyCount);
    for (const auto& object : scene.addedObjects)
        turnByKey(*object, object->animationKeys.keys, scene.animation.currentKey);
    if (keyCount == 0) scene.animation.cameraKeys.clear();
    return keyCount == 0 || (block.worldKeys.size() == scene.worldObjects.size() &&
                             block.addedKeys.size() == scene.addedObjects.size());
}

Result<void> writeAnimationFile(const Scene& scene, const std::string& path) {
    BlockStream out;
    writeAnimationBlock(out, gatherAnimation(scene));
    return writeFile(path, out.bytes);
}

Result<std::string> readAnimationFile(Scene& scene, const std::string& path) {
    const Result<Bytes> file = readFile(path);
    if (!file) return file.refusal();
    Result<AnimationBlock> block = decodeAnimationFile(*file);
    if (!block) return refused(path + ": " + block.reason());
    if (applyAnimation(scene, *std::move(block))) return std::string();
    return path + ": the animation was made for another number of objects.";
}

} // namespace korvane
