// What a play shows: clones, the switches of the objects, poses, and the parameters of the view.
#include <algorithm>
#include <array>

#include "animation/bone_poses.h"
#include "core/box.h"
#include "core/object_geometry.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "scene/clones.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/morph_blend.h"
#include "script_api/placement.h"

namespace korvane {
namespace {

// Asking for it makes sure that the end of the play frees them.
struct UsedClones {
    ~UsedClones() { cloneSettings.fill({}); }
};

Clone* checkedClone(const ScriptCall& call) {
    playState<UsedClones>();
    return checkFinite(call) ? checkedEntry(call, 0, cloneSettings, "clone") : nullptr;
}

void resetClones(ScriptCall&) {
    for (Clone& clone : cloneSettings) clone.worldObject = -1;
}

template <CloneMode mode>
void setCloneObject(ScriptCall& call) {
    Clone* clone = checkedClone(call);
    if (!clone) return;
    clone->worldObject = call[1].intValue; // a negative one frees the clone
    clone->mode = mode;
    clone->castsShadows = true;
}

template <Vec3 Clone::*field>
void setCloneVector(ScriptCall& call) {
    if (Clone* clone = checkedClone(call)) clone->*field = vectorArgument(call, 1);
}

void setCloneAnim(ScriptCall& call) {
    Clone* clone = checkedClone(call);
    if (!clone) return;
    clone->key1 = call[1].intValue;
    clone->key2 = call[2].intValue;
    clone->t = call[3].floatValue;
}

void setCloneShadow(ScriptCall& call) {
    if (Clone* clone = checkedClone(call)) clone->castsShadows = call[1].intValue != 0;
}

template <SceneObject* (*find)(const ScriptCall&, int), bool SceneObjectValues::*field>
void setSwitch(ScriptCall& call) {
    if (SceneObject* object = find(call, 0)) object->*field = call[1].intValue != 0;
}

// Unless the box around it lies wholly behind the eye, or beyond one edge of the picture.
int32_t isAddedVisible(ScriptCall& call) {
    const SceneObject* object = checkedAddedObject(call, 0);
    if (!object || object->vertices.empty()) return 0;
    const RenderDevice& device = *theScene.renderDevice;
    const Matrix4 toView = currentPlacement(*object).positions * viewOfThisPicture();
    const auto [low, high] = boundingBox(*object);
    enum Side { behind = 1, left = 2, right = 4, above = 8, below = 16 };
    int sidesOfAll = ~0;
    for (int corner = 0; corner < 8; ++corner) {
        const Vec3 seen = transformPointMatrix4(
            {(corner & 1 ? high : low).x, (corner & 2 ? high : low).y, (corner & 4 ? high : low).z},
            toView);
        const Vec4 p = projectPointMatrix4({seen.x, seen.y, seen.z, 1}, device.projectionMatrix);
        sidesOfAll &= seen.z < device.nearPlane ? int(behind)
                                                : (p.x < -p.w) * left | (p.x > p.w) * right |
                                                      (p.y > p.w) * above | (p.y < -p.w) * below;
    }
    return sidesOfAll == 0;
}

void setWorldBones(ScriptCall& call) {
    SceneObject* object = checkedWorldObject(call, 0);
    if (object && object->skeleton && checkFinite(call))
        interpolateBoneKeys(call[2].intValue, call[1].intValue, *object->skeleton,
                            call[3].floatValue);
}

void setAddedMorph(ScriptCall& call) {
    SceneObject* object = checkedAddedObject(call, 0);
    if (object && checkFinite(call) && checkNumber(call, 1, object->frameCount(), "frame") &&
        checkNumber(call, 2, object->frameCount(), "frame"))
        showMorphBlend(*object, call[1].intValue, call[2].intValue, call[3].floatValue);
}

void stopAnim(ScriptCall&) { playback.endRequested = true; }

struct RenderParameter {
    const char* name;
    bool* value;
};

// Their numbers count from 1.
std::array<RenderParameter, 8> renderParameters() {
    ScriptRenderParams& params = editor.scriptRenderParams;
    return {{{"DRAWENV", &params.drawEnvironment},
             {"CAMERA", &editor.cameraRenderParam},
             {"SHOWINFOS", &params.showInfos},
             {"SHOWGRID", &params.showGrid},
             {"EXECUTESCRIPT", &params.executeScript},
             {"SINGLE", &params.single},
             {"LIGHTS", &params.lights},
             {"OBJINFOS", &params.objectInfos}}};
}

void setParam(ScriptCall& call) {
    const auto parameters = renderParameters();
    if (const int32_t n = call[0].intValue; n >= 1 && n <= int32_t(parameters.size()))
        *parameters[n - 1].value = call[1].intValue != 0;
}

} // namespace

BuiltinFamily cloneBuiltins() {
    using O = SceneObjectValues;
    BuiltinFamily family{{
        {"int resetClones()", acts<resetClones>},
        {"int setCloneWO(int clone,int wo)", acts<setCloneObject<CloneMode::skeleton>>},
        {"int setCloneWOAsMorph(int clone,int wo)", acts<setCloneObject<CloneMode::morph>>},
        {"int setCloneWOAsAdditionnal(int clone,int wo)", acts<setCloneObject<CloneMode::added>>},
        {"int setClonePosition(int clone,float x,float y,float z)",
         acts<setCloneVector<&Clone::position>>},
        {"int setCloneRotation(int clone,float x,float y,float z)",
         acts<setCloneVector<&Clone::rotation>>},
        {"int setCloneAnim(int clone,int key1,int key2,float t)", acts<setCloneAnim>},
        {"int setCloneShadow(int clone,int on)", acts<setCloneShadow>},
        {"int toggleAddedVisible(int n,int vs)", acts<setSwitch<checkedAddedObject, &O::visible>>},
        {"int toggleWorldVisible(int n,int vs)", acts<setSwitch<checkedWorldObject, &O::visible>>},
        {"int toggleAddedAnim(int n,int on)", acts<setSwitch<checkedAddedObject, &O::animated>>},
        {"int toggleWorldAnim(int n,int on)", acts<setSwitch<checkedWorldObject, &O::animated>>},
        {"int isAddedVisible(int n)", isAddedVisible},
        {"int setWorldBones(int n,int key1,int key2,float t)", acts<setWorldBones>},
        {"int setAddedMorph(int n,int key1,int key2,float t)", slow<acts<setAddedMorph>>},
        {"int StopAnim(int state)", acts<stopAnim>},
        {"int getLoop()", [](ScriptCall&) { return theScene.animation.loopCount; }},
        {"int setParam(int n,int state)", acts<setParam>},
    }};
    int32_t number = 0;
    for (const RenderParameter& parameter : renderParameters())
        family.constants.emplace_back(parameter.name, ++number);
    return family;
}

} // namespace korvane
