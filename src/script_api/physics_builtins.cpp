// Levels and bodies of the physics, and the surroundings that shiny objects reflect.
#include <algorithm>
#include <map>
#include <optional>
#include <utility>

#include "core/matrix_builders.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "editor/playback.h"
#include "physics/body_setup.h"
#include "physics/collision_copy.h"
#include "scene/clones.h"
#include "scene/environment_maps.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/environments.h"

namespace korvane {
namespace {

constexpr float usualLinkFriction = 0.1f;

Environments& state() { return playState<Environments>(); }

// --- Environments -------------------------------------------------------------------------------

Environment* findEnvironment(const ScriptCall& call) {
    const auto found = state().envPhysics.find(call[0].intValue);
    return found == state().envPhysics.end() ? nullptr : &found->second;
}

// Null too for a call with a number that is none.
Environment* checkedEnvironment(const ScriptCall& call) {
    Environment* environment = findEnvironment(call);
    if (!environment)
        tellScriptFault(call,
                        "world object " + std::to_string(call[0].intValue) + " has no environment");
    return checkFinite(call) ? environment : nullptr;
}

void resetFixedObjects(ScriptCall&) { state().fixedObjectPool.clear(); }

void addFixedObject(ScriptCall& call) {
    const SceneObject* object = checkedWorldObject(call, 0);
    if (!object) return;
    Object copy = copyForCollision(*object);
    computeObjectWorldGeometry(copy);
    if (const auto added = appendObjectToPoolWorld(state().fixedObjectPool, copy); !added)
        tellScriptFault(call, "the fixed objects have too many faces");
}

// In the frame of a world object, so that it can move with that one.
Object meshOfFixedObjects(const Object& frame) {
    Object mesh = createObjectFromPool(state().fixedObjectPool);
    const Matrix4 toFrame = inverseMatrix4(composePlacement(frame).positions).value_or(Matrix4());
    for (Vertex& vertex : mesh.vertices)
        vertex.localPosition = transformPointMatrix4(vertex.localPosition, toFrame);
    computeObjectNormals(mesh);
    mesh.position = frame.position;
    mesh.rotation = frame.rotation;
    return mesh;
}

Environment& makeEnvironment(int owner) {
    state().envPhysics.erase(owner);
    Environment& environment = state().envPhysics[owner];
    environment.physics.approximation = state().approximationFlag;
    return environment;
}

void makeEnvironment(int owner, Object level, int followed, float restitution, float friction) {
    Environment& environment = makeEnvironment(owner);
    environment.mesh =
        &addInstanceToEnvPhysic(environment.physics, std::move(level), restitution, friction);
    followObject(environment, followed);
}

void createEnvPhysic(ScriptCall& call) {
    if (const SceneObject* owner = checkedWorldObject(call, 0))
        makeEnvironment(call[0].intValue, meshOfFixedObjects(*owner), call[0].intValue,
                        levelRestitution, levelFriction);
}

void createEnvPhysicParams(ScriptCall& call) {
    const SceneObject* owner = checkedWorldObject(call, 0);
    if (owner && checkFinite(call) && !findEnvironment(call))
        makeEnvironment(call[0].intValue, meshOfFixedObjects(*owner), call[0].intValue,
                        call[1].floatValue, call[2].floatValue);
}

void createEnvPhysicWOParams(ScriptCall& call) {
    const SceneObject* level = checkedWorldObject(call, 1);
    if (level && checkedWorldObject(call, 0) && checkFinite(call) && !findEnvironment(call))
        makeEnvironment(call[0].intValue, copyForCollision(*level), call[1].intValue,
                        call[2].floatValue, call[3].floatValue);
}

void createEnvPhysicVoid(ScriptCall& call) {
    if (checkedWorldObject(call, 0)) makeEnvironment(call[0].intValue);
}

void deleteEnvPhysic(ScriptCall& call) { state().envPhysics.erase(call[0].intValue); }

void setApproximation(ScriptCall& call) { state().approximationFlag = call[0].intValue != 0; }

void calculateEnvPhysic(ScriptCall& call) {
    if (Environment* environment = checkedEnvironment(call); environment && call[1].floatValue >= 0)
        advanceEnvironment(*environment, call[0].intValue, call[1].floatValue);
}

void setEnvTransformationWO(ScriptCall& call) {
    Environment* environment = checkedEnvironment(call);
    if (!environment || !environment->mesh || !checkedWorldObject(call, 1)) return;
    followObject(*environment, call[1].intValue);
    environment->followsKeys = true;
}

template <Vec3 ObjectValues::*field>
void placeLevel(ScriptCall& call) {
    if (Environment* environment = checkedEnvironment(call); environment && environment->mesh)
        environment->mesh->*field = vectorArgument(call, 1);
}

// --- Further obstacles --------------------------------------------------------------------------

using Copies = std::map<int, Object*> Environment::*;

// There is one copy of each number, in whichever environment.
void replaceCopy(Environment& environment, Copies copies, int number, Object mesh) {
    for (auto& [owner, other] : state().envPhysics)
        if (const auto former = (other.*copies).extract(number))
            removeInstanceFromEnvPhysic(other.physics, *former.mapped());
    (environment.*copies)[number] = &addInstanceToEnvPhysic(environment.physics, std::move(mesh));
}

void addObjToEnvPhysic(ScriptCall& call) {
    Environment* environment = checkedEnvironment(call);
    if (const SceneObject* object = checkedWorldObject(call, 1); object && environment)
        replaceCopy(*environment, &Environment::objectCopies, call[1].intValue,
                    copyForCollision(*object));
}

void addObjAddedToEnvPhysic(ScriptCall& call) {
    Environment* environment = checkedEnvironment(call);
    const Clone* clone = checkedEntry(call, 1, cloneSettings, "clone");
    if (!environment || !clone || clone->mode != CloneMode::added) return;
    const SceneObject* object = findClonedObject(theScene, *clone);
    if (!object) return;
    Object copy = duplicateObject(*object);
    copy.position = clone->position;
    copy.rotation = clone->rotation;
    replaceCopy(*environment, &Environment::cloneCopies, call[1].intValue, std::move(copy));
}

void deleteDuplicates(ScriptCall&) {
    for (auto& [owner, environment] : state().envPhysics)
        for (const auto& [number, copy] : std::exchange(environment.objectCopies, {}))
            removeInstanceFromEnvPhysic(environment.physics, *copy);
}

// --- Bodies -------------------------------------------------------------------------------------

void resetTags(ScriptCall&) { std::ranges::fill(playback.objectPropIndex, noProp); }

void addProp(ScriptCall& call) {
    SceneObject* object = checkedAddedObject(call, 1);
    if (!object || !checkedWorldObject(call, 0)) return;
    Environment* environment = findEnvironment(call);
    const auto made = setUpProp(*object, PropKind(object->propKind));
    playback.objectPropIndex[call[1].intValue] = made ? call[0].intValue : noProp;
    if (!made) return tellScriptFault(call, made.reason());
    object->matrixMode = 0; // it stands where its new body does
    if (environment) return addPropToEnvPhysic(environment->physics, object->prop);
    tellScriptFault(call, "world object " + std::to_string(call[0].intValue) +
                              " has no environment yet, so the body stays where it is");
}

void delProp(ScriptCall& call) {
    Environment* environment = checkedEnvironment(call);
    SceneObject* object = checkedAddedObject(call, 1);
    if (!environment || !object) return;
    removePropFromEnvPhysic(environment->physics, object->prop);
    object->matrixMode = 0;
}

template <void (*act)(Prop&, Vec3)>
void actOnBody(ScriptCall& call) {
    SceneObject* object = checkedAddedObject(call, 0);
    if (!object || !checkFinite(call)) return;
    if (!object->prop.boundingTree)
        return tellScriptFault(call,
                               "added object " + std::to_string(call[0].intValue) + " has no body");
    act(object->prop, vectorArgument(call, 1));
}

void holdBody(Prop& prop, Vec3) { makePropStatic(prop); }
void freeBody(Prop& prop, Vec3) { wakeProp(prop); }

// Of two pushes in one picture the second counts. What drives a body on adds to the pictures
// before, but a jump is often given as long as its key is held and the body is on the ground.
void push(Prop& prop, Vec3 force) {
    const float strongest = strongestDrive * prop.mass;
    if (const float length = lengthVec3(force); prop.membership && length < strongest) {
        const Vec3 earlier = prop.membership->earlierForce;
        const float room = std::max(strongest - lengthVec3(earlier), 0.0f);
        force = earlier + force * std::min(1.0f, room / length);
    }
    pushProp(prop, force, prop.position);
}

void kickBody(Prop& prop, Vec3 speed) { push(prop, speed * prop.mass); }

void dropBody(Prop& prop, Vec3) {
    pushProp(prop, Vec3{0, usualGravity, 0} * prop.mass, prop.position);
    wakeProp(prop);
}

void pushBody(Prop& prop, Vec3 way) {
    push(prop, way * (prop.mass * usualGravity));
    wakeProp(prop);
}

void setLinks(const ScriptCall& call, float friction) {
    Environment* environment = checkedEnvironment(call);
    SceneObject* object = checkedAddedObject(call, 1);
    if (environment && object && !linkAddedObject(*environment, *object, friction))
        tellScriptFault(call, "a link of added object " + std::to_string(call[1].intValue) +
                                  " names a vertex or a body that is not there");
}

void setLinksAdded(ScriptCall& call) { setLinks(call, usualLinkFriction); }
void setLinksAddedFriction(ScriptCall& call) { setLinks(call, call[2].floatValue); }

// --- What is reflected --------------------------------------------------------------------------

struct Surroundings {
    std::optional<EnvironmentMaps> defaultEnvironmentMaps; // while others are shown

    void show(EnvironmentMaps maps) {
        std::swap(environmentMaps, maps);
        if (!defaultEnvironmentMaps) defaultEnvironmentMaps = std::move(maps);
        uploadEnvironmentMaps(*theScene.renderDevice);
    }
    void restore() {
        if (!defaultEnvironmentMaps) return;
        environmentMaps = *std::exchange(defaultEnvironmentMaps, std::nullopt);
        uploadEnvironmentMaps(*theScene.renderDevice);
    }
    ~Surroundings() { restore(); }
};

void loadEnvironment(ScriptCall& call) {
    const auto path = findScenePicture(fileNameArgument(call, 0));
    if (!path) return tellScriptFault(call, path.reason());
    auto maps = buildEnvironmentMaps(environmentMapSize, *path, environmentMapAlpha);
    if (!maps) return tellScriptFault(call, maps.reason());
    playState<Surroundings>().show(*std::move(maps));
}

void restoreEnvironment(ScriptCall&) { playState<Surroundings>().restore(); }

} // namespace

BuiltinFamily physicsBuiltins() {
    return {{
        {"int resetFixedObjects()", acts<resetFixedObjects>},
        {"int resetTags()", acts<resetTags>},
        {"int addFixedObject(int n)", slow<acts<addFixedObject>>},
        {"int createEnvPhysic(int wo)", slow<acts<createEnvPhysic>>},
        {"int createEnvPhysicParams(int wo,float r,float f)", slow<acts<createEnvPhysicParams>>},
        {"int createEnvPhysicWOParams(int wo,int n,float r,float f)",
         slow<acts<createEnvPhysicWOParams>>},
        {"int createEnvPhysicVoid(int wo)", acts<createEnvPhysicVoid>},
        {"int deleteEnvPhysic(int wo)", acts<deleteEnvPhysic>},
        {"int setApproximation(int approx)", acts<setApproximation>},
        {"int calculateEnvPhysic(int wo,float DT)", slow<acts<calculateEnvPhysic>>},
        {"int setEnvTransformationWO(int env,int wo)", acts<setEnvTransformationWO>},
        {"int setEnvPosition(int env,float x,float y,float z)",
         acts<placeLevel<&Object::position>>},
        {"int setEnvRotation(int env,float x,float y,float z)",
         acts<placeLevel<&Object::rotation>>},
        {"int addObjToEnvPhysic(int wo,int obj)", slow<acts<addObjToEnvPhysic>>},
        {"int addObjAddedToEnvPhysic(int wo,int obj)", slow<acts<addObjAddedToEnvPhysic>>},
        {"int deleteDuplicates()", acts<deleteDuplicates>},
        {"int addProp(int wo,int n)", slow<acts<addProp>>},
        {"int delProp(int wo,int n)", acts<delProp>},
        {"int propStatique(int n)", acts<actOnBody<holdBody>>},
        {"int propDynamic(int n)", acts<actOnBody<dropBody>>},
        {"int propDynamicNoGravity(int n)", acts<actOnBody<freeBody>>},
        {"int propDynamicPush(int n,float x,float y,float z)", acts<actOnBody<pushBody>>},
        {"int propSetForce(int n,float fx,float fy,float fz)", acts<actOnBody<kickBody>>},
        {"int setLinksAdded(int wo,int add)", acts<setLinksAdded>},
        {"int setLinksAddedFriction(int wo,int add,float f)", acts<setLinksAddedFriction>},
        {"int loadEnvironment(char *fname)", slow<acts<loadEnvironment>>},
        {"int restoreEnvironment(char *fname)", acts<restoreEnvironment>},
    }};
}

} // namespace korvane
