#include "core/object.h"

#include "core/object_geometry.h"
#include "core/solid.h"

namespace korvane {

const Object& Solid::mesh() const {
    std::call_once(shape_->isMade, [&] {
        if (shape_->make) shape_->mesh = std::exchange(shape_->make, nullptr)();
    });
    return shape_->mesh;
}

Vec3 Solid::anchorIn(const Object& object) const {
    return object.rotation == Vec3()
               ? object.position + anchor
               : transformPointMatrix4(anchor, composePlacement(object).positions);
}

const Object* Object::booleanSource() const {
    return cutsAsSolid && solid ? &solid->mesh() : nullptr;
}

void changeSolid(Object& object, const std::function<void(Object&)>& change, bool keepsShape) {
    if (!object.solid) return;
    using Shared = std::shared_ptr<const Solid>;
    const std::function<Shared(const Shared&)> changed = [&](const Shared& solid) -> Shared {
        if (!solid) return nullptr;
        Object mesh = copyWholeObject(solid->mesh());
        mesh.vertices.push_back({.localPosition = solid->anchor}); // which goes along
        change(mesh);
        SolidState state = *solid;
        state.anchor = mesh.vertices.back().localPosition;
        mesh.vertices.pop_back();
        state.isReshaped = state.isReshaped || !keepsShape;
        return std::make_shared<const Solid>(std::move(mesh), state, changed(solid->openings));
    };
    object.solid = changed(object.solid);
}

void copyObjectState(const Object& source, Object& result) {
    result.traits() = source;
    result.rotation = source.rotation;
    result.position = source.position;
    result.currentFrame = source.currentFrame;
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
