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
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "modelling/bevel.h"
#include "modelling/primitives.h"
#include "modelling/rebuild.h"
#include "modelling/stairs.h"
#include "modelling/tunnels.h"
#include "scene/scene.h"

namespace korvane {
namespace {

constexpr int firstBankCommand = 40100;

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

template <bool takesAway>
Result<Object> buildMetaball(M) {
    auto ball = buildTriangleSphereMesh(1, 6);
    if (ball) ball->name = takesAway ? "BALL -" : "BALL +";
    return ball;
}

template <int place>
Result<Object> copyFromBank(M) {
    Object copy = duplicateObject(*editor.primitiveParams[place]);
    copy.name = "OBJ";
    return copy;
}

constexpr uint32_t neverRounded = ~0u;

struct Primitive {
    int id;
    const char* message;
    Result<Object> (*build)(M);
    uint32_t attribute;
    uint32_t roundedAttribute = interior; // in style 2, which rounds off the edges
};

const Primitive primitives[] = {
    {40069, "CREATE CUBE",
     [](M m) -> Result<Object> { return buildTexturedBoxMesh(m.x, m.y, m.z); }, interior},
    {40070, "CREATE CYLINDER", [](M m) { return buildCylinderMesh(m.y, m.x, 2 * m.number); },
     interior},
    {40071, "CREATE TUNNEL", buildTunnel, interior, neverRounded},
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
    {345, "METABALL ADD", buildMetaball<false>, metaball, neverRounded},
    {459, "METABALL SUB", buildMetaball<true>, subMetaball, neverRounded},
    {firstBankCommand, "CREATE FROM BANK 1", copyFromBank<0>, interior},
    {firstBankCommand + 1, "CREATE FROM BANK 2", copyFromBank<1>, interior},
    {firstBankCommand + 2, "CREATE FROM BANK 3", copyFromBank<2>, interior},
    {firstBankCommand + 3, "CREATE FROM BANK 4", copyFromBank<3>, interior},
};

bool isEmptyBank(int id) {
    const int place = id - firstBankCommand;
    return place >= 0 && place < 4 && !editor.primitiveParams[place];
}

// What takes away from a metaball lies where that one is, so there is nothing to ask.
Vec3 placeFor(const Primitive& primitive) {
    if (primitive.attribute != subMetaball) return askGeneratedObjectPlacement();
    const SceneObject* current = currentObject();
    return current ? current->position : Vec3{};
}

Result<Object> withRoundEdges(const Primitive& primitive, Result<Object> object) {
    if (!object || primitive.roundedAttribute == neverRounded) return object;
    auto bevelled = bevelObject(*object);
    if (!bevelled) return bevelled;
    Object result = optimizeObject(weldObjectVerticesDefault(*bevelled));
    result.attribute = primitive.roundedAttribute;
    return result;
}

void clearMarks(Object& object) {
    for (Vertex& vertex : object.vertices) vertex.mark = vertex.selectMark = 0;
    for (Face& face : object.faces) face.tag = face.group = 0;
}

void makeCurrent(int number) {
    editor.secondObjectIndex = std::exchange(editor.currentObjectIndex, number);
    // All of it is to be seen, and never from within.
    editor.cameraPanOffset = {};
    editor.cameraDistance = std::max(10.0f, 2 * computeBoundingRadius(*currentObject()));
}

Result<int> create(const Primitive& primitive) {
    // Asked before the user has typed anything.
    if (const auto room = checkRoomForObject(theScene.worldObjects); !room) return room.refusal();
    const Vec3 position = placeFor(primitive);
    auto object = primitive.build(typedMeasures());
    if (object) object->attribute = primitive.attribute;
    if (generatedObjectParams.style == 1) object = withRoundEdges(primitive, std::move(object));
    if (!object) return object.refusal();
    clearMarks(*object);
    object->position = position;
    object->rotation = {};
    return appendObject(theScene.worldObjects, *std::move(object));
}

} // namespace

void handlePrimitiveCreationCommand(int id) {
    const auto primitive = std::ranges::find(primitives, id, &Primitive::id);
    if (primitive == std::end(primitives) || editor.addedObjectMode || isEmptyBank(id)) return;

    const auto number = create(*primitive);
    if (!number) return showMessageDialog(number.reason());
    makeCurrent(*number);
    showViewMessage(primitive->message);
    if (primitive->attribute >= metaball) editor.metaballRebuildRequest = true;
}

} // namespace korvane
