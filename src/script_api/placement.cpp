// Where objects stand, and what their meshes are made of. Rows that games call with a number that
// may name nothing, such as the result of a search, fail in silence; the others tell.
#include "script_api/placement.h"

#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "editor/orbit_camera.h"
#include "editor/playback.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"

namespace korvane {
namespace {

using List = ObjectList Scene::*;
constexpr List world = &Scene::worldObjects, added = &Scene::addedObjects;

using Field = Vec3 ObjectValues::*;
constexpr Field position = &ObjectValues::position, rotation = &ObjectValues::rotation,
                hitPoint = &ObjectValues::hitPoint;

template <List list>
SceneObject* objectOf(const ScriptCall& call) {
    return findObject(theScene.*list, call[0].intValue);
}

void rebuildMatrices(SceneObject& object) {
    const Placement placement = composePlacement(object);
    object.worldMatrix = placement.positions;
    object.rotationMatrix = placement.normals;
    object.matrixMode = placedByWorldMatrix;
}

template <List list, Field field>
void setQuietly(ScriptCall& call) {
    if (SceneObject* object = objectOf<list>(call); object && checkFinite(call))
        object->*field = vectorArgument(call, 1);
}

template <Field field>
void setOfWorldObject(ScriptCall& call) {
    if (checkedWorldObject(call, 0)) setQuietly<world, field>(call);
}

template <Field field>
void setOfAddedObject(ScriptCall& call) {
    SceneObject* object = checkedAddedObject(call, 0);
    if (!object || !checkFinite(call)) return;
    object->*field = vectorArgument(call, 1);
    rebuildMatrices(*object);
}

void setObjectAddedToAdded(ScriptCall& call) {
    SceneObject *object = checkedAddedObject(call, 0), *model = checkedAddedObject(call, 1);
    if (!object || !model) return;
    object->position = placeOfAddedObject(call[1].intValue);
    object->rotation = model->rotation;
    rebuildMatrices(*object);
}

// In a scene without keys nothing has a start.
void returnToStart(SceneObject& object) {
    if (object.animationKeys.keys.empty()) return;
    object.position = object.animationKeys.startPosition;
    object.rotation = object.animationKeys.startRotation;
}

void setObjectStartPosition(ScriptCall& call) {
    if (SceneObject* object = checkedWorldObject(call, 0)) returnToStart(*object);
}

void setObjectAddedStartPosition(ScriptCall& call) {
    SceneObject* object = checkedAddedObject(call, 0);
    if (!object) return;
    returnToStart(*object);
    rebuildMatrices(*object);
}

template <List list, Field field, int axis>
float get(ScriptCall& call) {
    const SceneObject* object = objectOf<list>(call);
    return object ? (object->*field)[axis] : 0;
}

template <int axis>
float getAddedPlace(ScriptCall& call) {
    return objectOf<added>(call) ? placeOfAddedObject(call[0].intValue)[axis] : 0;
}

template <List list, uint32_t (Object::*count)() const>
int32_t getCount(ScriptCall& call) {
    const SceneObject* object = objectOf<list>(call);
    return object ? int32_t((object->*count)()) : 0;
}

template <List list, int axis>
float getVertex(ScriptCall& call) {
    const SceneObject* object = objectOf<list>(call);
    const uint32_t vertex = call[1].intValue;
    return object && vertex < object->vertexCount() ? object->vertices[vertex].localPosition[axis]
                                                    : 0;
}

template <List list, int corner>
int32_t getCorner(ScriptCall& call) {
    const SceneObject* object = objectOf<list>(call);
    const uint32_t face = call[1].intValue;
    return object && face < object->faceCount() ? int32_t(object->faces[face].indices[corner]) : 0;
}

} // namespace

Vec3 placeOfAddedObject(int number) {
    const SceneObject& object = *theScene.addedObjects[number];
    if (playback.objectPropIndex[number] < 0) return object.position;
    return transformPointMatrix4({}, currentPlacement(object).positions);
}

Matrix4 viewOfThisPicture() {
    placeCamera();
    return buildViewMatrix4(editor.cameraEye, editor.cameraTarget - editor.cameraEye, 0);
}

BuiltinFamily placementBuiltins() {
    return {{
        {"int setObjectPosition(int nwo,float x,float y,float z)",
         acts<setOfWorldObject<position>>},
        {"int setObjectRotation(int nwo,float rx,float ry,float rz)",
         acts<setOfWorldObject<rotation>>},
        {"int setXYZ(int n,float x,float y,float z)", acts<setQuietly<world, position>>},
        {"int setRXYZ(int n,float x,float y,float z)", acts<setQuietly<world, rotation>>},
        {"int setAddedXYZ(int n,float x,float y,float z)", acts<setQuietly<added, position>>},
        {"int setAddedRXYZ(int n,float x,float y,float z)", acts<setQuietly<added, rotation>>},
        {"int setObjectAddedPosition(int nwod,float x,float y,float z)",
         acts<setOfAddedObject<position>>},
        {"int setObjectAddedRotation(int nwod,float rx,float ry,float rz)",
         acts<setOfAddedObject<rotation>>},
        {"int setObjectAddedToAdded(int nwod,int nn)", acts<setObjectAddedToAdded>},
        {"int setObjectAddedStartPosition(int nwod)", acts<setObjectAddedStartPosition>},
        {"int setObjectStartPosition(int nwod)", acts<setObjectStartPosition>},

        {"float getX(int n)", get<world, position, 0>},
        {"float getY(int n)", get<world, position, 1>},
        {"float getZ(int n)", get<world, position, 2>},
        {"float getRX(int n)", get<world, rotation, 0>},
        {"float getRY(int n)", get<world, rotation, 1>},
        {"float getRZ(int n)", get<world, rotation, 2>},
        {"float getAddX(int n)", getAddedPlace<0>},
        {"float getAddY(int n)", getAddedPlace<1>},
        {"float getAddZ(int n)", getAddedPlace<2>},
        {"float getAddRX(int n)", get<added, rotation, 0>},
        {"float getAddRY(int n)", get<added, rotation, 1>},
        {"float getAddRZ(int n)", get<added, rotation, 2>},
        {"float getIX(int n)", get<world, hitPoint, 0>},
        {"float getIY(int n)", get<world, hitPoint, 1>},
        {"float getIZ(int n)", get<world, hitPoint, 2>},

        {"int getObjectWnv(int n)", getCount<world, &Object::vertexCount>},
        {"int getObjectWnf(int n)", getCount<world, &Object::faceCount>},
        {"int getObjectAnv(int n)", getCount<added, &Object::vertexCount>},
        {"int getObjectAnf(int n)", getCount<added, &Object::faceCount>},
        {"float getObjectWnX(int n,int nv)", getVertex<world, 0>},
        {"float getObjectWnY(int n,int nv)", getVertex<world, 1>},
        {"float getObjectWnZ(int n,int nv)", getVertex<world, 2>},
        {"float getObjectWAddnX(int n,int nv)", getVertex<added, 0>},
        {"float getObjectWAddnY(int n,int nv)", getVertex<added, 1>},
        {"float getObjectWAddnZ(int n,int nv)", getVertex<added, 2>},
        {"int getWFaceIndices0(int n,int nf)", getCorner<world, 0>},
        {"int getWFaceIndices1(int n,int nf)", getCorner<world, 1>},
        {"int getWFaceIndices2(int n,int nf)", getCorner<world, 2>},
        {"int getWAddFaceIndices0(int n,int nf)", getCorner<added, 0>},
        {"int getWAddFaceIndices1(int n,int nf)", getCorner<added, 1>},
        {"int getWAddFaceIndices2(int n,int nf)", getCorner<added, 2>},
    }};
}

} // namespace korvane
