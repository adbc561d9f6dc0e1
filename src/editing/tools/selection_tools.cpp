#include "editing/tools/selection_tools.h"

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/face_walks.h"
#include "core/light.h"
#include "editing/edit_objects.h"
#include "editing/journal.h"
#include "editing/selection_commands.h"
#include "editing/surface_commands.h"
#include "editing/tools/pick_object.h"
#include "editing/tools/rectangle_selection.h"
#include "editing/undo.h"
#include "editor/edit_modes.h"
#include "editor/orbit_camera.h"

namespace korvane {
namespace {

std::vector<uint8_t> selectionRestrictMask; // for each face or vertex of the current object

bool isDown(int key) { return editor.keyStates[size_t(key)]; }

ViewRectangle bandTo(const PointerTurn& pointer) { return {editor.rubberBandStart, pointer.at}; }

bool startsBand(const PointerTurn& pointer) {
    return pointer.left == Gesture::press && isDown(VK_SPACE);
}

void restrictSelection(Object& object) {
    const std::vector<uint8_t>& mask = selectionRestrictMask;
    const auto isAllowed = [&](size_t i) { return i < mask.size() && mask[i]; };
    for (size_t i = 0; editor.vertexSelectionMode && i < object.vertices.size(); ++i)
        if (!isAllowed(i)) object.vertices[i].selectMark = 0;
    for (size_t i = 0; editor.faceSelectionMode && i < object.faces.size(); ++i)
        if (!isAllowed(i)) object.faces[i].group = 0;
}

void finishSelection() {
    if (editor.editToolOption && currentObject()) restrictSelection(*currentObject());
    recordSelection();
    editor.paintRequested = true;
}

// A miss works on the current object, and the press goes on to turn the camera.
void pickOneOfSeveral() {
    editor.secondObjectIndex = editor.currentObjectIndex;
    editor.selectionRectState.clickCountdown = 0;
    const auto picked = pickAnyObjectUnderCursor({!editor.addedObjectMode, editor.addedObjectMode});
    if (picked) {
        editor.currentObjectIndex = picked->number;
        keepViewForPicks(); // the next one is where the user sees it
        endDrags();
    }
    std::string told;
    if (SceneObject* current = currentObject(); current && !isDown(VK_CONTROL)) {
        const bool selects = !isDown(VK_SHIFT);
        if (!picked && current->selected != selects)
            told = "No object lies there, so this " + std::string(selects ? "took" : "let go") +
                   " the current one, " + describe(*current) + ".\n";
        current->selected = selects;
    }
    showViewMessage(told + tellSelected(editedObjects()));
    finishSelection();
}

// Who moves a house would leave its lamps behind.
bool holdsOthers(const ViewRectangle& rectangle) {
    const ScreenProjection toScreen(*theScene.renderDevice);
    const auto isInside = [&](Vec3 place) { return rectangle.holds(toScreen(place)); };
    const auto placeOf = [](const auto& object) { return object->position; };
    return !editor.addedObjectMode &&
           (std::ranges::any_of(theScene.lights, isInside, &Light::position) ||
            std::ranges::any_of(theScene.addedObjects, isInside, placeOf));
}

void tellOfRectangle(const ViewRectangle& rectangle) {
    std::string told = tellSelected(editedObjects());
    if (!isDown(VK_MENU) && holdsOthers(rectangle))
        told += "\nLamps and added objects stay out, and where they are.";
    if (const SceneObject* around = findSelectedAround(rectangle))
        told += "\nAmong them is " + describe(*around) +
                ", which is larger than the rectangle. Shift with a double click lets it go.";
    showViewMessage(told);
}

// The walks mark by tags, which the view would take for layers.
MarkedFaces findRegion(Object& object, uint32_t seed, decltype(tagCoplanarFaces)& walk) {
    std::vector<Triangle> triangles;
    triangles.reserve(object.faces.size());
    for (Face& face : object.faces) {
        triangles.push_back(face.indices);
        face.tag = 0;
    }
    MarkedFaces region = walk(object, findFaceNeighbours(triangles), seed, 1);
    for (const uint32_t face : region) object.faces[face].tag = 0;
    return region;
}

} // namespace

void runMultipleSelection(const PointerTurn& pointer) {
    bool& armed = editor.selectionRectState.pickArmed;
    const bool picks = pointer.left == Gesture::press && std::exchange(armed, false);
    if (startsBand(pointer)) return startRubberBand(pointer, RubberBand::objects);
    if (picks) return pickOneOfSeveral();
    if (editor.rubberBand != RubberBand::objects) {
        armed |= pointer.left == Gesture::click;
        return orbitByDrag(pointer, pointer.left);
    }
    if (!followRubberBand(pointer)) return;
    (isDown(VK_MENU) ? deselectObjectsInRectangle : selectObjectsInRectangle)(bandTo(pointer));
    tellOfRectangle(bandTo(pointer));
    finishSelection();
}

void runVertexSelection(const PointerTurn& pointer) {
    if (startsBand(pointer)) return startRubberBand(pointer, RubberBand::vertices);
    if (editor.rubberBand != RubberBand::vertices) return orbitByDrag(pointer, pointer.left);
    if (!followRubberBand(pointer)) return;
    selectVerticesInRectangle(bandTo(pointer));
    finishSelection();
}

bool wantsFaceBand(const PointerTurn& pointer) {
    return editor.faceSelectionMode &&
           (startsBand(pointer) || editor.rubberBand == RubberBand::faces);
}

void runFaceBand(const PointerTurn& pointer) {
    if (startsBand(pointer)) return startRubberBand(pointer, RubberBand::faces);
    if (!followRubberBand(pointer)) return;
    markFacesInRectangle(bandTo(pointer), !isDown(VK_MENU));
    finishSelection();
}

// A click beside all objects, or on the current one, leaves that alone and lets the second one go.
void selectObjectUnderCursor() {
    const bool wasPair = secondObject() && secondObject() != currentObject();
    if (const auto picked = pickAnyObjectUnderCursor()) {
        makeCurrent(picked->object());
        editor.objectInfoRequest = true;
        updateOrbitCamera();
        const bool isLarge = picked->object().boundingRadius > editor.cameraDistance;
        if (isLarge && !isInPicture(picked->point))
            showViewMessage("The camera looks at the middle of this object. \"Fit object\" in the "
                            "menu \"View\" shows all of it.");
    } else {
        editor.secondObjectIndex = editor.currentObjectIndex;
    }
    if (wasPair && secondObject() == currentObject())
        showViewMessage("No object is green now. For a pair, click one object, then the other.");
    finishSelection();
}

void selectFacesUnderCursor() {
    const auto picked = pickFaceOfCurrentObject();
    if (!picked) return;
    Object& object = picked->object();
    const bool control = isDown(VK_CONTROL);
    if (isDown(VK_SHIFT)) {
        object.faces[picked->face].group = !control;
    } else {
        if (!control || !isDown(VK_TAB))
            for (Face& face : object.faces) face.group = 0;
        for (const uint32_t face :
             findRegion(object, picked->face, control ? tagConnectedFaces : tagCoplanarFaces))
            object.faces[face].group = 1;
    }
    finishSelection();
}

void selectVegetalUnderCursor() {
    editor.secondObjectIndex = editor.currentObjectIndex;
    if (const int picked = pickVegetalUnderCursor(); picked >= 0)
        editor.currentObjectIndex = picked;
    editor.paintRequested = true;
}

void toggleSelectionRestriction() {
    SceneObject* object = currentObject();
    if (!object || std::exchange(editor.editToolOption, false)) return;
    std::vector<uint8_t>& mask = selectionRestrictMask;
    mask.clear();
    if (editor.vertexSelectionMode)
        for (Vertex& vertex : object->vertices)
            mask.push_back(std::exchange(vertex.selectMark, 0) != 0);
    if (editor.faceSelectionMode)
        for (Face& face : object->faces) mask.push_back(std::exchange(face.group, 0) != 0);
    editor.editToolOption = std::ranges::count(mask, 1) > 0;
    finishSelection();
}

void dropTextureUnderCursor() {
    const auto picked = pickAnyObjectUnderCursor();
    if (!picked) return;
    if (picked->added)
        return showViewMessage("A drag puts textures on world objects. Click an added one, and "
                               "choose \"Set Texture\" in the menu.");
    static_cast<void>(runUndoable("set texture to faces", [&] {
        Object& object = changeMesh(picked->object());
        for (const uint32_t face : findRegion(object, picked->face, tagCoplanarFaces))
            object.faces[face].texture = int16_t(editor.thumbnailTextureSlot);
        return Result<void>();
    }));
    if (theScene.lightingShown) showViewMessage(litViewWaits);
}

} // namespace korvane
