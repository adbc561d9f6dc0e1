// Particles, fog and the switches of the shadows.
#include <algorithm>

#include "editor/editor_state.h"
#include "editor/scene_path.h"
#include "scene/fog.h"
#include "scene/particle_mesh.h"
#include "scene/picture_files.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/scattering.h"

namespace korvane {
namespace {

// Asking for it makes sure that the end of the play clears the air.
struct Weather {
    ~Weather() {
        freeParticleEmitters();
        fog.fogEnabled = false;
    }
};

std::unique_ptr<ParticleEmitter>* checkedPlace(const ScriptCall& call) {
    playState<Weather>();
    return checkedEntry(call, 0, particleEmitters, "emitter");
}

// Null too for a call with a number that is none.
ParticleEmitter* checkedEmitter(const ScriptCall& call) {
    const auto* place = checkedPlace(call);
    return place && checkFinite(call) ? place->get() : nullptr;
}

bool checkTexture(const ScriptCall& call, int k) {
    return checkNumber(call, k, scriptTextureCount, "texture");
}

// For an emitter that takes this place.
size_t roomForParticles(const std::unique_ptr<ParticleEmitter>& place) {
    size_t room = maxParticles;
    for (const auto& emitter : particleEmitters)
        if (emitter && emitter != place) room -= emitter->capacity;
    return room;
}

void storeFrozen(std::unique_ptr<ParticleEmitter>& place, ParticleEmitter emitter) {
    buildStaticParticleMesh(emitter);
    place = std::make_unique<ParticleEmitter>(std::move(emitter));
}

int32_t petalsInit(ScriptCall& call) {
    if (auto* place = checkedPlace(call)) {
        const size_t wanted = std::max(call[1].intValue, 0), room = roomForParticles(*place);
        if (wanted > room)
            tellScriptFault(call, "there is room for only " + std::to_string(room) + " particles");
        *place = std::make_unique<ParticleEmitter>();
        (*place)->capacity = std::min(wanted, room);
    }
    return call[0].intValue;
}

void petalsKill(ScriptCall& call) {
    if (auto* place = checkedPlace(call)) place->reset();
}

template <void (*add)(ParticleEmitter&, Vec3, Vec3, int)>
void addParticle(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call); emitter && checkTexture(call, 7))
        add(*emitter, vectorArgument(call, 1), vectorArgument(call, 4), call[7].intValue);
}

template <void (*add)(ParticleEmitter&, Vec3, Vec3, float, int)>
void addSizedParticle(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call); emitter && checkTexture(call, 8))
        add(*emitter, vectorArgument(call, 1), vectorArgument(call, 4), call[7].floatValue,
            call[8].intValue);
}

void petalsAddParticule(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call); emitter && checkTexture(call, 11))
        addFallingParticle(*emitter, vectorArgument(call, 1), vectorArgument(call, 4),
                           vectorArgument(call, 7), call[10].floatValue, call[11].intValue);
}

void petalsSetStatic(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call)) buildStaticParticleMesh(*emitter);
}

void petalsUnsetStatic(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call)) emitter->staticMesh = nullptr;
}

void petalsCalculate(ScriptCall& call) {
    if (ParticleEmitter* emitter = checkedEmitter(call))
        updateParticles(*emitter, call[1].floatValue);
}

void petalsCreateFurOrGrass(ScriptCall& call) {
    auto* place = checkedPlace(call);
    const SceneObject* ground = checkedWorldObject(call, 1);
    if (place && ground && checkTexture(call, 3))
        storeFrozen(*place, growGrass(theScene, *ground, call[2].intValue, call[3].intValue,
                                      roomForParticles(*place)));
}

void petalsCreateClouds(ScriptCall& call) {
    auto* place = checkedPlace(call);
    if (!place || !checkFinite(call) || !checkTexture(call, 2)) return;
    const auto path = findScenePicture(fileNameArgument(call, 1));
    if (!path) return tellScriptFault(call, path.reason());
    const auto map = loadImageWithAnyExtension(*path);
    if (!map) return tellScriptFault(call, map.reason());
    storeFrozen(*place, spreadClouds(*map, call[2].intValue, call[3].floatValue, call[4].floatValue,
                                     roomForParticles(*place)));
}

void setVolumetricFog(ScriptCall& call) {
    if (!checkFinite(call) || !checkTexture(call, 0)) return;
    playState<Weather>();
    fog = {true, call[0].intValue, call[1].floatValue, call[2].floatValue, fog.fogColor};
}

void unsetFog(ScriptCall&) { fog.fogEnabled = false; }

// The colour stays from play to play, but not into another scene.
struct FogColour {
    ~FogColour() { fog.fogColor = Fog().fogColor; }
};

void setColorFog(ScriptCall& call) {
    programState<FogColour>();
    for (int k = 0; k < 3; ++k) fog.fogColor[k] = std::clamp(call[k].intValue, 0, 100);
}

void setShadows(ScriptCall& call) { editor.shadowsEnabled = call[0].intValue != 0; }

void setAddedShadow(ScriptCall& call) {
    if (SceneObject* object = checkedAddedObject(call, 0))
        object->castsShadow = call[1].intValue != 0;
}

} // namespace

BuiltinFamily particleBuiltins() {
    return {{
        {"int petalsInit(int cnt,int nb)", petalsInit},
        {"int petalsKill(int nt)", acts<petalsKill>},
        {"int petalsAddFire(int cnt,float x,float y,float z,float r,float g,float b,int nt)",
         acts<addParticle<addFireParticle>>},
        {"int petalsAddFixed(int cnt,float x,float y,float z,float r,float g,float b,float R,"
         "int nt)",
         acts<addSizedParticle<addFixedParticle>>},
        {"int petalsAddParticule(int cnt,float x,float y,float z,float vx,float vy,float vz,"
         "float r,float g,float b,float R,int nt)",
         acts<petalsAddParticule>},
        {"int petalsAddClouds(int cnt,float x,float y,float z,float r,float g,float b,float RR,"
         "int nt)",
         acts<addSizedParticle<addCloudParticle>>},
        {"int petalsAddImpostors(int cnt,float x,float y,float z,float r,float g,float b,int nt)",
         acts<addParticle<addImpostorParticle>>},
        {"int petalsSetStatic(int cnt)", slow<acts<petalsSetStatic>>},
        {"int petalsUnsetStatic(int cnt)", acts<petalsUnsetStatic>},
        {"int petalsCalculate(int cnt,float dt)", slow<acts<petalsCalculate>>},
        {"int petalsCreateFurOrGrass(int cnt,int n,int nt,int ntgrass)",
         slow<acts<petalsCreateFurOrGrass>>},
        {"int petalsCreateClouds(int cnt,char *file_name,int nt,float dim,float high)",
         slow<acts<petalsCreateClouds>>},
        {"int setVolumetricFog(int nt,float zf1,float zf2)", acts<setVolumetricFog>},
        {"int unsetFog()", acts<unsetFog>},
        {"int setColorFog(int R,int G,int B)", acts<setColorFog>},
        {"int setShadows(int on)", acts<setShadows>},
        {"int setAddedShadow(int add,int on)", acts<setAddedShadow>},
    }};
}

} // namespace korvane
