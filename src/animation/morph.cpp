#include "animation/morph.h"

#include <algorithm>

namespace korvane {

bool blendMorphFrames(const Object& source, int key1, int key2, float t, Object& result) {
    if (source.morphFrames.empty()) return false;
    const int last = int(source.frameCount()) - 1;
    const auto& from = source.morphFrames[std::clamp(key1, 0, last)].vertices;
    const auto& to = source.morphFrames[std::clamp(key2, 0, last)].vertices;
    const size_t count = std::min({from.size(), to.size(), result.vertices.size()});
    for (size_t i = 0; i < count; ++i) {
        result.vertices[i].localPosition = to[i].position * t + from[i].position * (1 - t);
        result.vertices[i].normal = normalizeVec3(to[i].normal * t + from[i].normal * (1 - t));
    }
    // Picking and the outline of a shadow go by these.
    for (Face& face : result.faces) {
        const Vec3 a = result.corner(face, 0).localPosition;
        face.normal = normalizeVec3(crossVec3(result.corner(face, 2).localPosition - a,
                                              result.corner(face, 1).localPosition - a));
    }
    return true;
}

void applyObjectFrame(Object& object, int frame) {
    blendMorphFrames(object, frame, frame, 0, object);
}

std::string getObjectFrameName(const Object& object, int frame) {
    return size_t(frame) < object.morphFrames.size() ? object.morphFrames[size_t(frame)].name
                                                     : "UNKNOWN";
}

bool applyObjectFrameByName(Object& object, std::string_view name) {
    const auto found = std::ranges::find(object.morphFrames, name, &MorphFrame::name);
    if (found == object.morphFrames.end()) return false;
    applyObjectFrame(object, int(found - object.morphFrames.begin()));
    return true;
}

} // namespace korvane
