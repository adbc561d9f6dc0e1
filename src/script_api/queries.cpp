// What a script asks about the space of its scene: cells, hits, distances, places on the screen.
#include <algorithm>
#include <cmath>

#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/cell_boxes.h"
#include "script/arithmetic.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/face_probe.h"
#include "script_api/placement.h"

namespace korvane {
namespace {

constexpr float farAway = 100000;

// A room goes before an exterior that holds the point, and that before one above or below it.
int32_t inside(ScriptCall& call) {
    const Vec3 point = vectorArgument(call, 0);
    int room = -1, exterior = -1, ground = -1;
    for (int i = 0; i < theScene.worldObjectCount(); ++i) {
        const Object& object = *theScene.worldObjects[i];
        const Box& box = presentBoxOf(object);
        const bool isExterior = object.attribute == kindExterior;
        if (isInsideBox(point, box)) (isExterior ? exterior : room) = i;
        if (isExterior && isOverFootprint(point, box)) ground = i;
    }
    return room >= 0 ? room : exterior >= 0 ? exterior : ground;
}

// Of the world object in argument 0, which keeps the hit for `getIX`. Null without a hit.
const SceneObject* hitWorldObject(const ScriptCall& call, Vec3 p0, Vec3 p1) {
    SceneObject* object = findObject(theScene.worldObjects, call[0].intValue);
    if (!object || !checkFinite(call)) return nullptr;
    const auto hit = FaceProbe(*object).firstHit(p0, p1);
    if (!hit) return nullptr;
    object->hitFace = int32_t(hit->face);
    object->hitPoint = hit->point;
    return object;
}

const SceneObject* hitBySegment(const ScriptCall& call) {
    const Vec3 start = vectorArgument(call, 1);
    return hitWorldObject(call, start, start + vectorArgument(call, 4));
}

int32_t isColliding(ScriptCall& call) {
    const SceneObject* object = hitBySegment(call);
    return object ? object->faces[object->hitFace].texture : -1;
}

float distanceTo(ScriptCall& call) {
    const SceneObject* object = hitBySegment(call);
    return object ? lengthVec3(object->hitPoint - vectorArgument(call, 1)) : -1;
}

// y grows downward: this is what the object stands on.
float getHighestVertexY(const Object& object) {
    float highest = -farAway;
    for (const Vertex& vertex : object.vertices)
        highest = std::max(highest, vertex.localPosition.y);
    return highest;
}

template <ObjectList Scene::*list>
int32_t placeOn(ScriptCall& call) {
    SceneObject* object = findObject(theScene.*list, call[1].intValue);
    if (!object) return 0;
    const Vec3 reach{0, call[2].floatValue, 0};
    const SceneObject* ground =
        hitWorldObject(call, object->position - reach, object->position + reach);
    if (ground) object->position.y = ground->hitPoint.y - getHighestVertexY(*object);
    return ground != nullptr;
}

template <ObjectList Scene::*list>
int32_t radiusInThousandths(ScriptCall& call) {
    const SceneObject* object = findObject(theScene.*list, call[0].intValue);
    return object ? truncatedToInt(computeBoundingRadius(*object) * 1000) : -1;
}

float distanceFromAdded(int number, Vec3 point) {
    if (!findObject(theScene.addedObjects, number)) return 0;
    return lengthVec3(placeOfAddedObject(number) - point);
}

float distanceToAdded(ScriptCall& call) {
    return distanceFromAdded(call[0].intValue, vectorArgument(call, 1));
}

float distanceAddedToAdded(ScriptCall& call) {
    if (!findObject(theScene.addedObjects, call[1].intValue)) return 0;
    return distanceFromAdded(call[0].intValue, placeOfAddedObject(call[1].intValue));
}

int32_t addedCloser(ScriptCall& call) {
    int closest = -1;
    float least = farAway;
    for (int i = 0; i < theScene.addedObjectCount(); ++i)
        if (const float distance = distanceFromAdded(i, vectorArgument(call, 0));
            distance < least) {
            least = distance;
            closest = i;
        }
    return closest;
}

// Also of points behind the eye, which land mirrored.
float xProj(ScriptCall& call) {
    const RenderDevice& device = *theScene.renderDevice;
    Vec4 point{call[0].floatValue, call[1].floatValue, call[2].floatValue, 1};
    const Matrix4 view = viewOfThisPicture();
    for (const Matrix4* step : {&view, &device.projectionMatrix, &device.viewportMatrix})
        point = projectPointMatrix4(point, *step);
    return std::isfinite(point.x) ? point.x : 0;
}

} // namespace

BuiltinFamily queryBuiltins() {
    return {{
        {"int inside(float x,float y,float z)", inside},
        {"int isColliding(int wo,float x,float y,float z,float dx,float dy,float dz)", isColliding},
        {"int textureBetween(int wo,float x,float y,float z,float dx,float dy,float dz)",
         isColliding},
        {"float distanceTo(int wo,float x,float y,float z,float dx,float dy,float dz)", distanceTo},
        {"int placeObjectOn(int wo,int object,float dist)", placeOn<&Scene::worldObjects>},
        {"int placeAddedOn(int wo,int object,float dist)", placeOn<&Scene::addedObjects>},
        {"int radius(int n)", radiusInThousandths<&Scene::worldObjects>},
        {"int radiusAdded(int n)", radiusInThousandths<&Scene::addedObjects>},
        {"float distanceToAdded(int wo,float x,float y,float z)", distanceToAdded},
        {"float distanceAddedToAdded(int ad1,int ad2)", distanceAddedToAdded},
        {"int addedCloser(float x,float y,float z)", addedCloser},
        {"float xProj(float x,float y,float z)", xProj},
    }};
}

} // namespace korvane
