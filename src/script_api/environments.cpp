#include "script_api/environments.h"

#include <algorithm>
#include <cmath>

#include "animation/key_blend.h"
#include "core/matrix_builders.h"
#include "core/text_scanners.h"
#include "editor/editor_state.h"
#include "editor/playback.h"

namespace korvane {
namespace {

// A slow step makes the next call longer: without a limit they would feed each other.
constexpr int mostStepsInCall = 128;

void takePose(Object& object, const Object& from) {
    object.position = from.position;
    object.rotation = from.rotation;
}

// The steps of a call share the way, so that what goes far in it does not leap past bodies.
void goTowards(Object& object, const Object& goal, int stepsLeft) {
    if (stepsLeft == 1) return takePose(object, goal);
    constexpr float fullTurn = 360;
    Vec3 turn = goal.rotation - object.rotation;
    for (int axis = 0; axis < 3; ++axis) turn[axis] = std::remainder(turn[axis], fullTurn);
    object.position += (goal.position - object.position) / float(stepsLeft);
    object.rotation += turn / float(stepsLeft);
}

// In every play key 0 comes after the last key. A bake is played by the clock of all keys, so there
// the object stays with that.
bool moveAlongKeys(const Environment& environment, SceneObject& object) {
    const auto& keys = object.animationKeys.keys;
    const size_t count = size_t(theScene.animation.keyCount) + 1;
    if (!environment.followsKeys || playback.baking || !object.animated || count == 1 ||
        keys.size() < count)
        return false;
    const auto key = size_t(environment.keyTime);
    const PlacementKey pose =
        blendKeys(keys[key % count], keys[(key + 1) % count], environment.keyTime - float(key));
    object.position = pose.position;
    object.rotation = pose.rotation;
    playback.worldPhysicsDriven[environment.followedObject] = true;
    return true;
}

// A level that the script has put elsewhere stays there until its object moves.
void moveInstances(Environment& environment, int stepsLeft) {
    if (SceneObject* followed = findObject(theScene.worldObjects, environment.followedObject)) {
        const int stepsOfWay = moveAlongKeys(environment, *followed) ? 1 : stepsLeft;
        const std::pair pose(followed->position, followed->rotation);
        if (environment.mesh && environment.followedPose != pose)
            goTowards(*environment.mesh, *followed, stepsOfWay);
        if (stepsOfWay == 1) environment.followedPose = pose;
    }
    for (const auto& [number, copy] : environment.objectCopies)
        if (const SceneObject* original = findObject(theScene.worldObjects, number))
            goTowards(*copy, *original, stepsLeft);
}

// On a fast screen many pictures have no step. What they push adds up until one comes, but to no
// more than is pushed in a sixtieth of a second, as a game may let its physics run slower. A kick
// waits for its step.
void keepPushes(const Environment& environment, float time) {
    const float picture = editor.frameTimeStep;
    constexpr float usualPicture = 0.9f; // or longer, as they are not quite even
    const float part = picture > usualPicture ? 1 : picture;
    const bool isStepLate = time < picture && environment.timeAccumulator * part > time;
    const float share = isStepLate ? std::max(1 - picture, 0.0f) : 1;
    constexpr float weakestKick = 1.01f * strongestDrive; // as drives add up to that, rounded
    for (const PhysicBody& body : environment.physics.bodies)
        if (const auto membership = body.membership.lock()) {
            const Vec3 force = body.prop->force;
            const bool isKick = lengthVec3(force) > weakestKick * body.prop->mass;
            if (isKick || time > 0) // what drives on in a pause is lost
                membership->earlierForce = force * (isKick ? 1 : share);
        }
}

void advanceKeyTime(Environment& environment) {
    const SceneAnimation& animation = theScene.animation;
    if (!environment.followsKeys || animation.keyCount == 0) return;
    const float length = float(animation.keyCount + 1);
    environment.keyTime += float(animation.speed) / timeStepsOfKey;
    if (environment.keyTime > length) environment.keyTime -= length;
}

// Where it stands before the animation has moved it.
Matrix4 startPlacement(const SceneObject& object) {
    const ObjectKeys& keys = object.animationKeys;
    if (keys.keys.empty()) return composePlacement(object).positions;
    return placementOfKey({keys.startPosition, keys.startRotation, {}}).positions;
}

// Of the vertices that the line lists in parentheses.
std::optional<Vec3> middleOfListedVertices(const Object& object, const std::string& line) {
    const std::string list = extractParenthesized(line).value_or("");
    Vec3 sum;
    int count = 0;
    size_t position = 0;
    while (const auto word = readNextWord(list, position)) {
        if (word->empty()) continue;
        const int32_t vertex = scanInt(*word).value_or(-1);
        if (uint32_t(vertex) >= object.vertexCount()) return std::nullopt;
        sum += object.vertices[vertex].localPosition;
        ++count;
    }
    return count == 0 ? std::nullopt : std::optional(sum / float(count));
}

bool linkByLine(EnvPhysic& physics, SceneObject& object, const std::string& line, float friction) {
    const bool toAnchor = containsSubstring(line, "SLINK"),
               toBody = containsSubstring(line, "DLINK");
    if (!toAnchor && !toBody) return true;
    const auto attach = middleOfListedVertices(object, line);
    if (!attach) return false;
    const Vec3 joint = transformPointMatrix4(*attach, startPlacement(object));
    if (toAnchor && !createPropAnchorLink(physics, object.prop, joint, *attach)) return false;
    if (toBody) {
        const int32_t number = scanInt(extractBracketed(line).value_or("")).value_or(-1);
        SceneObject* other = findObject(theScene.addedObjects, number);
        const auto toOther = other ? inverseMatrix4(startPlacement(*other)) : std::nullopt;
        if (!toOther || !createPropPairLink(physics, object.prop, *attach, other->prop,
                                            transformPointMatrix4(joint, *toOther)))
            return false;
        other->prop.linkFriction = friction;
    }
    object.prop.linkFriction = friction;
    return true;
}

} // namespace

Environments::~Environments() {
    envPhysics.clear();
    for (const auto& object : theScene.addedObjects) object->prop = {};
}

void followObject(Environment& environment, int worldObject) {
    const Object& followed = *theScene.worldObjects[worldObject];
    environment.followedObject = worldObject;
    environment.followedPose = {followed.position, followed.rotation};
    if (environment.mesh) takePose(*environment.mesh, followed);
}

void advanceEnvironment(Environment& environment, int owner, float time) {
    float& left = environment.timeAccumulator;
    for (left = std::min(left + time, float(mostStepsInCall + 1)); left > 1; --left) {
        moveInstances(environment, int(std::ceil(left)) - 1);
        stepEnvPhysic(environment.physics);
        advanceKeyTime(environment);
    }
    keepPushes(environment, time);
    for (int i = 0; i < theScene.addedObjectCount(); ++i) {
        SceneObject& object = *theScene.addedObjects[i];
        if (playback.objectPropIndex[i] != owner || !object.prop.boundingTree) continue;
        object.matrixMode = placedByWorldMatrix;
        object.worldMatrix = getPropWorldMatrix(object.prop);
        object.rotationMatrix = getPropRotationMatrix(object.prop);
    }
}

bool linkAddedObject(Environment& environment, SceneObject& object, float friction) {
    bool allLinked = true;
    size_t position = 0;
    while (const auto line = readTextLine(object.text, position))
        allLinked &= linkByLine(environment.physics, object, *line, friction);
    return allLinked;
}

} // namespace korvane
