// Tracks follow the time of the animation: a title that moves and zooms, a skeleton or a morphing
// mesh that runs through ranges of its keys. A script fills one in OPEN and plays it in every LOOP.
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "animation/bone_poses.h"
#include "core/text_scanners.h"
#include "editor/editor_state.h"
#include "editor/playback.h"
#include "platform/formatted.h"
#include "render/bitmap_font.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"
#include "script_api/morph_blend.h"
#include "script_api/overlay.h"

namespace korvane {
namespace {

constexpr size_t trackSlots = 64, longestText = 511;

enum KeyWord { keyStart = -100, keyEnd = -101, keyMid = -102 };

// From `from` at the first key towards `to` at the last, which is not reached.
template <class Value>
struct Stretch {
    int32_t key1 = -1, key2 = -1;
    Value from{}, to{};
};

template <class Value>
struct Motion {
    Stretch<Value> single;
    bool hasSingle = false;
    std::array<Stretch<Value>, trackSlots> slots{}; // up to the first whose `key1` is negative
};

enum class TrackKind { text, bones, morph };

struct TrackRecord {
    TrackKind kind = TrackKind::text;
    float speed = 1, zoomSpeed = 1;

    std::string text;
    Vec2 base; // -1 to 1 from the upper left corner of the view
    float scale = 1;
    Vec3 colour;
    Motion<Vec2> moves;
    Motion<float> zooms;

    int objectIndex = -1;
    std::vector<Stretch<double>> poses; // through the object's own keys or frames
};

struct Tracks {
    std::array<TrackRecord, 128> trackRecords;
    Vec3 textColor{1, 1, 1};
    float textScale = 1;
};

Tracks& tracks() { return programState<Tracks>(); }

TrackRecord* trackOf(const ScriptCall& call) {
    return checkFinite(call) ? checkedEntry(call, 0, tracks().trackRecords, "track") : nullptr;
}

template <void (*function)(TrackRecord&, const ScriptCall&)>
int32_t onTrack(ScriptCall& call) {
    if (TrackRecord* track = trackOf(call)) function(*track, call);
    return 0;
}

void storeKey(int32_t& key, int32_t given) {
    const int count = theScene.animation.keyCount;
    if (given >= 0) key = given;
    if (given == keyStart) key = 0;
    if (given == keyEnd) key = count;
    if (given == keyMid) key = count / 2;
}

// From argument k on: two keys, then the two values.
template <class Value>
void readStretch(Stretch<Value>& stretch, const ScriptCall& call, int k) {
    storeKey(stretch.key1, call[k].intValue);
    storeKey(stretch.key2, call[k + 1].intValue);
    const ScriptArg* values = &call[k + 2];
    if constexpr (std::is_same_v<Value, Vec2>) {
        stretch.from = {values[0].floatValue, values[1].floatValue};
        stretch.to = {values[2].floatValue, values[3].floatValue};
    } else if constexpr (std::is_same_v<Value, float>) {
        stretch.from = values[0].floatValue;
        stretch.to = values[1].floatValue;
    } else {
        int32_t from = 0, to = 0; // keys of the object
        storeKey(from, values[0].intValue);
        storeKey(to, values[1].intValue);
        stretch.from = from;
        stretch.to = to;
    }
}

void setColor(ScriptCall& call) {
    if (checkFinite(call)) tracks().textColor = vectorArgument(call, 0);
}

void setScale(ScriptCall& call) {
    if (checkFinite(call)) tracks().textScale = call[0].floatValue;
}

void addText(TrackRecord& track, const ScriptCall& call) {
    track.kind = TrackKind::text;
    track.text = std::string_view(call[1].string).substr(0, longestText);
    track.scale = tracks().textScale;
    track.colour = tracks().textColor;
    track.speed = 1;
    track.moves = {.single = track.moves.single};
    track.zooms = {.single = track.zooms.single};
}

void setTextOffPos(TrackRecord& track, const ScriptCall& call) {
    track.base = {call[1].floatValue, call[2].floatValue};
}

template <float TrackRecord::*speed>
void setSpeed(TrackRecord& track, const ScriptCall& call) {
    track.*speed = call[1].floatValue;
}

template <auto motion>
void setSingle(TrackRecord& track, const ScriptCall& call) {
    readStretch((track.*motion).single, call, 1);
    (track.*motion).hasSingle = true;
}

template <auto motion>
void setSlot(TrackRecord& track, const ScriptCall& call) {
    if (auto* slot = checkedEntry(call, 1, (track.*motion).slots, "slot"))
        readStretch(*slot, call, 2);
}

const ObjectList& objectsOf(TrackKind kind) {
    return kind == TrackKind::bones ? theScene.worldObjects : theScene.addedObjects;
}

bool canPose(const SceneObject& object, TrackKind kind) {
    return kind == TrackKind::bones ? object.skeleton.has_value() : !object.morphFrames.empty();
}

// "MAN" is the man, and the last woman only without him.
int findPosed(TrackKind kind, std::string_view name) {
    const ObjectList& objects = objectsOf(kind);
    int found = -1;
    for (int i = int(objects.size()) - 1; i >= 0; --i) {
        if (objects[i]->name == name && canPose(*objects[i], kind)) return i;
        if (found < 0 && containsSubstring(objects[i]->name, name)) found = i;
    }
    return found;
}

template <TrackKind kind>
void resetPoses(TrackRecord& track, const ScriptCall& call) {
    track.kind = kind;
    track.objectIndex = findPosed(kind, call[1].string);
    if (track.objectIndex < 0)
        tellScriptFault(call,
                        formatted("no %s object has \"%s\" in its name",
                                  kind == TrackKind::bones ? "world" : "added", call[1].string));
    track.poses.clear();
    track.speed = call[2].floatValue;
}

template <TrackKind kind>
void appendPose(TrackRecord& track, const ScriptCall& call) {
    track.kind = kind;
    if (track.poses.size() == trackSlots) return tellScriptFault(call, "a track has 64 slots");
    readStretch(track.poses.emplace_back(), call, 1);
}

// Tracks wrap at the last key, one key before the player does.
float trackTime(float speed) {
    const float time = playback.animationTime * speed;
    const int keys = theScene.animation.keyCount;
    return keys > 0 ? std::fmod(time, float(keys)) : time;
}

template <class Value>
void follow(const Stretch<Value>& stretch, float time, std::optional<Value>& value) {
    const float first = float(stretch.key1), last = float(stretch.key2);
    if (first <= time && time < last)
        value = stretch.from + (stretch.to - stretch.from) * ((time - first) / (last - first));
}

// The last slot that holds the time decides.
template <class Slots, class Value>
void followSlots(const Slots& slots, float time, std::optional<Value>& value) {
    for (const Stretch<Value>& slot : slots) {
        if (slot.key1 < 0) break;
        follow(slot, time, value);
    }
}

template <class Value>
std::optional<Value> valueAt(const Motion<Value>& motion, float time) {
    std::optional<Value> value;
    if (motion.hasSingle) follow(motion.single, time, value);
    followSlots(motion.slots, time, value);
    return value;
}

void playText(TrackRecord& track, bool animated) {
    Vec2 place = track.base;
    if (animated) {
        place = valueAt(track.moves, trackTime(track.speed)).value_or(place);
        track.scale = valueAt(track.zooms, trackTime(track.zoomSpeed)).value_or(track.scale);
    }
    const RenderDevice& device = *theScene.renderDevice;
    // It grows around the middle of its row.
    const float growth = (track.scale - 1) * float(trueTypeFont.glyphHeight);
    drawScriptText(track.text,
                   {(place.x + 1) * float(device.width) / 2,
                    ((place.y + 1) * float(device.height) - growth) / 2},
                   TextAnchor::centre, track.scale, track.colour);
}

// The panel of the bones shows the key that plays, and afterwards the user's again.
struct ShownBoneKey {
    ~ShownBoneKey() { editor.currentBoneKey = ofUser; }
    void show(int key) const { editor.currentBoneKey = limitBoneKey(key); }

    int ofUser = editor.currentBoneKey;
};

void playPoses(const TrackRecord& track) {
    std::optional<double> reached;
    followSlots(track.poses, trackTime(track.speed), reached);
    SceneObject* object = findObject(objectsOf(track.kind), track.objectIndex);
    if (!reached || !object) return;
    const double at = std::clamp<double>(*reached, 0, maxMorphFrames);
    const int key = int(at);
    const auto fraction = float(at - key);
    if (track.kind == TrackKind::morph) return showMorphBlend(*object, key, key + 1, fraction);
    playState<ShownBoneKey>().show(key);
    if (object->skeleton) interpolateBoneKeys(key + 1, key, *object->skeleton, fraction);
}

void playTextAnim(TrackRecord& track, const ScriptCall& call) {
    if (track.kind == TrackKind::text)
        playText(track, call[1].intValue != 0);
    else
        playPoses(track);
}

} // namespace

BuiltinFamily trackBuiltins() {
    constexpr auto moves = &TrackRecord::moves;
    constexpr auto zooms = &TrackRecord::zooms;
    return {{
                {"int setColor(float r,float g,float b)", acts<setColor>},
                {"int setScale(float sc)", acts<setScale>},
                {"int addText(int n,char *txt)", onTrack<addText>},
                {"int setTextOffPos(int n,float x,float y)", onTrack<setTextOffPos>},
                {"int setAnimSpeed(int n,float z)", onTrack<setSpeed<&TrackRecord::speed>>},
                {"int setAnimZoomSpeed(int n,float z)", onTrack<setSpeed<&TrackRecord::zoomSpeed>>},
                {"int setTextAnim(int n,int key1,int key2,float x1,float y1,float x2,float y2)",
                 onTrack<setSingle<moves>>},
                {"int setTextZoomAnim(int n,int key1,int key2,float zoom1,float zoom2)",
                 onTrack<setSingle<zooms>>},
                {"int setTextAnimMulti(int n,int nb,int key1,int key2,float x1,float y1,float "
                 "x2,float y2)",
                 onTrack<setSlot<moves>>},
                {"int setTextZoomAnimMulti(int n,int nb,int key1,int key2,float zoom1,float zoom2)",
                 onTrack<setSlot<zooms>>},
                {"int resetBonesAnim(int n,char * name,float speed)",
                 onTrack<resetPoses<TrackKind::bones>>},
                {"int setBonesAnim(int n,int k1,int k2,int ka1,int ka2,int loop)",
                 onTrack<appendPose<TrackKind::bones>>},
                {"int resetMorphAnim(int n,char * name,float speed)",
                 onTrack<resetPoses<TrackKind::morph>>},
                {"int setMorphAnim(int n,int k1,int k2,int ka1,int ka2,int loop)",
                 onTrack<appendPose<TrackKind::morph>>},
                {"int playTextAnim(int n,int anim)", onTrack<playTextAnim>},
                {"int playAnim(int n,int anim)", onTrack<playTextAnim>},
            },
            {{"KEY_START", keyStart}, {"KEY_END", keyEnd}, {"KEY_MID", keyMid}}};
}

} // namespace korvane
