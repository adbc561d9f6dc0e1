#include "editing/create_primitives.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/weld.h"
#include "dialogs/messages.h"
#include "editing/generated_objects.h"
#include "modelling/bevel.h"
#include "modelling/primitives.h"
#include "modelling/rebuild.h"
#include "modelling/stairs.h"
#include "modelling/tunnels.h"
#include "scene/editor_state.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int tunnel = 40071, addMetaball = 345, subtractMetaball = 459, firstBankCommand = 40100;

// Kinds of world objects.
constexpr uint32_t interior = 0, plain = 1, exterior = 2, metaball = 666, subMetaball = 667;

// The typed numbers, read as 1 where 0 would leave nothing to see.
struct Measures {
    int64_t number;
    float x, y, z;
    float parameter;
    float degrees;
    int style;
};
using M = const Measures&;

Measures typedMeasures() {
    const GeneratedObjectParams& typed = generatedObjectParams;
    const auto useful = [](int value) { return float(std::max(value, 1)); };
    return {.number = std::max(typed.number, 1),
            .x = useful(typed.dimensionX),
            .y = useful(typed.dimensionY),
            .z = useful(typed.dimensionZ),
            .parameter = useful(typed.parameter),
            .degrees = 45 * float(typed.demiQuarts),
            .style = typed.style};
}

Result<Object> optimized(Result<Object> object) {
    if (!object) return object;
    return optimizeObject(*object);
}

// Shapes that look outwards are turned, for objects of the world show the inner side of their
// faces.
Result<Object> turned(Result<Object> object) {
    if (object) flipObjectFaces(*object, true);
    return object;
}

Result<Object> buildTunnel(M m) {
    if (m.style == 0) return buildTunnelStyle1Mesh(m.x / 2, m.y, m.z, m.number / 2);
    return buildTunnelStyle2Mesh(m.x / 2, m.y, m.z, m.number);
}

Result<Object> buildHalfPipe(M m) {
    auto pipe = buildHalfPipeMesh(0.8f * m.x, m.x, 2 * m.x, m.number);
    if (!pipe) return pipe;
    Matrix4 mirror;
    scaleMatrix4(mirror, {1, -1, 1});
    applyMatrixToObject(*pipe, {mirror, mirror});
    centreObjectOnCentroid(*pipe);
    return turned(optimizeObject(duplicateObjectFlipped(*pipe)));
}

// A command of the menus whose object is built from the typed numbers.
struct Primitive {
    int id;
    const char* message;
    Result<Object> (*build)(M);
    uint32_t attribute;
    uint32_t roundedAttribute = interior;
};

const Primitive primitives[] = {
    {40069, "CREATE CUBE",
     [](M m) -> Result<Object> { return buildTexturedBoxMesh(m.x, m.y, m.z); }, interior},
    {40070, "CREATE CYLINDER", [](M m) { return buildCylinderMesh(m.y, m.x, 2 * m.number); },
     interior},
    {tunnel, "CREATE TUNNEL", buildTunnel, interior},
    {40072, "CREATE STAIRS",
     [](M m) { return buildStairsMesh(2 * m.x, m.y, m.z, m.parameter / 2, m.number, -1, 0); },
     interior},
    {40073, "CREATE TURNING STAIRS",
     [](M m) {
         return buildStairsMesh(2 * m.x, m.y, m.z, m.parameter / 2, m.number, 0.75f * m.z,
                                m.degrees / float(m.number));
     },
     interior},
    {40074, "CREATE SPHERE", [](M m) { return buildUvSphereMesh(m.x, m.number); }, plain},
    {342, "CREATE SPHERE TRIANGLE", [](M m) { return buildTriangleSphereMesh(m.x, m.number); },
     plain},
    {40203, "CREATE GRID",
     [](M m) { return buildGridMesh(float(m.number) * m.x, float(m.number) * m.z, m.number); },
     exterior},
    {40170, "CREATE PRISM",
     [](M m) -> Result<Object> { return optimizeObject(buildPrismMesh(m.x, m.y)); }, interior},
    {592, "CREATE TORE", [](M m) { return buildTorusMesh(m.x, m.z / 2, 2 * m.number); }, plain,
     plain},
    {593, "CREATE HALF PIPE", buildHalfPipe, plain},
    {40212, "CREATE ARC",
     [](M m) { return turned(optimized(buildArcMesh(m.x, m.x / m.parameter, m.number))); }, plain},
    {626, "CREATE CONE", [](M m) { return turned(buildConeMesh(m.y, m.x, 2 * m.number)); }, plain},
};

Result<Object> withRoundEdges(Object object) {
    auto bevelled = bevelObject(object);
    if (!bevelled) return bevelled;
    Object result = optimizeObject(weldObjectVerticesDefault(*bevelled));
    setAllFaceTags(result, 0);
    return result;
}

void clearMarks(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.mark = vertex.selectMark = 0;
    for (Face& face : object.faces) face.tag = face.group = 0;
}

struct NewObject {
    const char* message;
    Vec3 position;
    uint32_t attribute;
};

void addToWorld(Result<Object> object, const NewObject& place) {
    if (!object) return showMessageDialog(object.reason());
    object->position = place.position;
    object->rotation = {};
    object->attribute = place.attribute;
    const auto number = appendObject(theScene.worldObjects, *std::move(object));
    if (!number) return showMessageDialog(number.reason());

    showViewMessage(place.message);
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, *number);
    // All of it is to be seen, and never from within.
    editor.cameraDistance = std::max(10.0f, 2 * computeBoundingRadius(*currentObject()));
}

void createPrimitive(const Primitive& primitive) {
    const Vec3 position = askGeneratedObjectPlacement();
    const Measures measures = typedMeasures();
    auto object = primitive.build(measures);
    if (object) resetObjectTagsAndTextures(*object);
    const bool round = measures.style == 1 && primitive.id != tunnel;
    if (object && round) object = withRoundEdges(*std::move(object));
    addToWorld(std::move(object), {primitive.message, position,
                                   round ? primitive.roundedAttribute : primitive.attribute});
}

// One ball of the surface that all of them form together. One that takes away lies where the
// current object is, so there is nothing to ask.
void createMetaball(bool takesAway) {
    const SceneObject* current = currentObject();
    const Vec3 position = !takesAway ? askGeneratedObjectPlacement()
                          : current  ? current->position
                                     : Vec3{};
    auto ball = buildTriangleSphereMesh(1, 6);
    if (ball) {
        ball->name = takesAway ? "BALL -" : "BALL +";
        resetObjectTagsAndTextures(*ball);
    }
    if (takesAway)
        addToWorld(std::move(ball), {"METABALL SUB", position, subMetaball});
    else
        addToWorld(std::move(ball), {"METABALL ADD", position, metaball});
    editor.metaballRebuildRequest = true;
}

void createFromBank(int place) {
    if (!editor.primitiveParams[place]) return;
    static constexpr const char* messages[] = {"CREATE FROM BANK 1", "CREATE FROM BANK 2",
                                               "CREATE FROM BANK 3", "CREATE FROM BANK 4"};
    const Vec3 position = askGeneratedObjectPlacement();
    Result<Object> object = duplicateObject(*editor.primitiveParams[place]);
    if (generatedObjectParams.style == 1) object = withRoundEdges(*std::move(object));
    if (object) {
        object->name = "OBJ";
        clearMarks(*object);
    }
    addToWorld(std::move(object), {messages[place], position, interior});
}

} // namespace

void handlePrimitiveCreationCommand(int id) {
    if (editor.addedObjectMode) return;
    // Asked before the user has typed anything.
    if (const auto room = checkRoomForObject(theScene.worldObjects); !room)
        return showMessageDialog(room.reason());

    if (id == addMetaball || id == subtractMetaball) return createMetaball(id == subtractMetaball);
    if (id >= firstBankCommand && id < firstBankCommand + 4)
        return createFromBank(id - firstBankCommand);
    for (const Primitive& primitive : primitives)
        if (primitive.id == id) return createPrimitive(primitive);
}

} // namespace korvane
