#include "core/object.h"

namespace korvane {

void copyObjectState(const Object& source, Object& result) {
    result.traits() = source;
    result.rotation = source.rotation;
    result.position = source.position;
    result.planes = source.planes;
    result.planeCount = source.planeCount;
    result.lightIndices = source.lightIndices;
    result.reflectionFlag = source.reflectionFlag;
    result.cellIndex = source.cellIndex;
    result.solid = source.solid;
    result.cutsAsSolid = source.cutsAsSolid;
}

Object duplicateWithTraits(const Object& source) {
    Object copy;
    copyObjectState(source, copy);
    copy.vertices = source.vertices;
    copy.faces = source.faces;
    copy.morphFrames = source.morphFrames;
    return copy;
}

Object duplicateObject(const Object& source) {
    const ObjectTraits fresh;
    Object copy = duplicateWithTraits(source);
    copy.envMapping = fresh.envMapping;
    copy.castsShadow = fresh.castsShadow;
    copy.lightAttenuation = fresh.lightAttenuation;
    return copy;
}

Object copyWholeObject(const Object& source) {
    Object copy;
    static_cast<ObjectValues&>(copy) = source;
    if (source.shadowMesh)
        copy.shadowMesh = std::make_unique<Object>(copyWholeObject(*source.shadowMesh));
    return copy;
}

void setAllFacesTexture(Object& object, int16_t texture) {
    for (Face& face : object.faces) face.texture = texture;
}

void setAllFaceTags(Object& object, uint32_t tag) {
    for (Face& face : object.faces) face.tag = tag;
}

} // namespace korvane
