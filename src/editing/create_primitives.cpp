#include "editing/create_primitives.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/weld.h"
#include "dialogs/messages.h"
#include "editing/edit_objects.h"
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
    CommandId id;
    const char* message;
    Result<Object> (*build)(M);
    uint32_t attribute;
    uint32_t roundedAttribute = kindInterior; // in style 2, which rounds off the edges
};

const Primitive primitives[] = {
    {CommandId::createCube, "CREATE CUBE",
     [](M m) -> Result<Object> { return buildTexturedBoxMesh(m.x, m.y, m.z); }, kindInterior},
    {CommandId::createCylinder, "CREATE CYLINDER",
     [](M m) { return buildCylinderMesh(m.y, m.x, 2 * m.number); }, kindInterior},
    {CommandId::createTunnel, "CREATE TUNNEL", buildTunnel, kindInterior, neverRounded},
    {CommandId::createStairs, "CREATE STAIRS",
     [](M m) { return buildStairsMesh(2 * m.x, m.y, m.z, m.parameter / 2, m.number, -1, 0); },
     kindInterior},
    {CommandId::createTurningStairs, "CREATE TURNING STAIRS",
     [](M m) {
         return buildStairsMesh(2 * m.x, m.y, m.z, m.parameter / 2, m.number, 0.75f * m.z,
                                m.degrees / float(m.number));
     },
     kindInterior},
    {CommandId::createSphere, "CREATE SPHERE", [](M m) { return buildUvSphereMesh(m.x, m.number); },
     kindPlain},
    {CommandId::createTriangleSphere, "CREATE SPHERE TRIANGLE",
     [](M m) { return buildTriangleSphereMesh(m.x, m.number); }, kindPlain},
    {CommandId::createGrid, "CREATE GRID",
     [](M m) { return buildGridMesh(float(m.number) * m.x, float(m.number) * m.z, m.number); },
     kindExterior},
    {CommandId::createPrism, "CREATE PRISM",
     [](M m) -> Result<Object> { return optimizeObject(buildPrismMesh(m.x, m.y)); }, kindInterior},
    {CommandId::createTorus, "CREATE TORE",
     [](M m) { return buildTorusMesh(m.x, m.z / 2, 2 * m.number); }, kindPlain, kindPlain},
    {CommandId::createHalfPipe, "CREATE HALF PIPE", buildHalfPipe, kindPlain},
    {CommandId::createArc, "CREATE ARC",
     [](M m) { return turned(optimized(buildArcMesh(m.x, m.x / m.parameter, m.number))); },
     kindPlain},
    {CommandId::createCone, "CREATE CONE",
     [](M m) { return turned(buildConeMesh(m.y, m.x, 2 * m.number)); }, kindPlain},
    {CommandId::createMetaball, "METABALL ADD", buildMetaball<false>, kindMetaball, neverRounded},
    {CommandId::createSubMetaball, "METABALL SUB", buildMetaball<true>, kindSubMetaball,
     neverRounded},
    {CommandId::createFromBank1, "CREATE FROM BANK 1", copyFromBank<0>, kindInterior},
    {CommandId::createFromBank2, "CREATE FROM BANK 2", copyFromBank<1>, kindInterior},
    {CommandId::createFromBank3, "CREATE FROM BANK 3", copyFromBank<2>, kindInterior},
    {CommandId::createFromBank4, "CREATE FROM BANK 4", copyFromBank<3>, kindInterior},
};

bool isEmptyBank(CommandId id) {
    const int place = int(id) - int(CommandId::createFromBank1);
    return place >= 0 && place < 4 && !editor.primitiveParams[place];
}

// What takes away from a metaball lies where that one is, so there is nothing to ask.
Vec3 placeFor(const Primitive& primitive) {
    if (primitive.attribute != kindSubMetaball) return askGeneratedObjectPlacement();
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

void showNewObject(const SceneObject& object) {
    makeCurrent(object);
    // All of it is to be seen, and never from within.
    editor.cameraPanOffset = {};
    editor.cameraDistance = std::max(10.0f, 2 * computeBoundingRadius(object));
}

Result<SceneObject*> create(const Primitive& primitive) {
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
    return appendToScene(theScene.worldObjects, std::move(object));
}

} // namespace

Result<void> handlePrimitiveCreationCommand(CommandId id) {
    const auto primitive = std::ranges::find(primitives, id, &Primitive::id);
    if (primitive == std::end(primitives) || editor.addedObjectMode || isEmptyBank(id))
        return notDone();

    const auto made = create(*primitive);
    if (!made) return made.refusal();
    showNewObject(**made);
    showViewMessage(primitive->message);
    return {};
}

} // namespace korvane
