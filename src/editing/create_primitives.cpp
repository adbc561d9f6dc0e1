#include "editing/create_primitives.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>

#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/weld.h"
#include "dialogs/messages.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "modelling/bevel.h"
#include "modelling/primitives.h"
#include "modelling/purify.h"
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

// What a builder is given, and what the line of its word holds.
struct BuilderArguments {
    std::array<double, 7> values{};

    float size(int i) const { return float(values[i]); }
    int64_t count(int i) const { return int64_t(values[i]); }
};
using A = const BuilderArguments&;

template <class... Numbers>
BuilderArguments given(Numbers... numbers) {
    return {{double(numbers)...}};
}

BuilderArguments noArguments(M) { return {}; }
BuilderArguments radiusAndCount(M m) { return given(m.x, m.number); }
BuilderArguments heightRadiusAndSides(M m) { return given(m.y, m.x, 2 * m.number); }

Result<Object> buildTunnel(A a) {
    const auto build = a.count(4) == 0 ? buildTunnelStyle1Mesh : buildTunnelStyle2Mesh;
    return build(a.size(0), a.size(1), a.size(2), a.count(3));
}

Result<Object> buildStairs(A a) {
    return buildStairsMesh(a.size(0), a.size(1), a.size(2), a.size(3), a.count(4), a.size(5),
                           a.size(6));
}

Result<Object> buildHalfPipe(A a) {
    auto pipe = buildHalfPipeMesh(0.8f * a.size(0), a.size(0), 2 * a.size(0), a.count(1));
    if (!pipe) return pipe;
    Matrix4 mirror;
    scaleMatrix4(mirror, {1, -1, 1});
    applyMatrixToObject(*pipe, {mirror, mirror});
    centreObjectOnCentroid(*pipe);
    return turned(optimizeObject(duplicateObjectFlipped(*pipe)));
}

template <bool takesAway>
Result<Object> buildMetaball(A) {
    auto ball = buildTriangleSphereMesh(1, 6);
    if (ball) ball->name = takesAway ? "BALL -" : "BALL +";
    return ball;
}

template <int place>
Result<Object> copyFromBank(A) {
    Object copy = duplicateObject(*editor.primitiveParams[place]);
    copy.name = "OBJ";
    return copy;
}

constexpr uint32_t neverRounded = ~0u;

// The letters of `format` tell the arguments: 's' a size, 'n' a count, 'f' any number.
struct Primitive {
    CommandId id;
    const char* message;
    const char* word; // null: it cannot be replayed
    std::string_view format;
    BuilderArguments (*arguments)(M);
    Result<Object> (*build)(A);
    uint32_t attribute = kindInterior;
    uint32_t roundedAttribute = kindInterior; // in style 2, which rounds off the edges
};

const Primitive primitives[] = {
    {CommandId::createCube, "CREATE CUBE", "ADD CUBE", "sss",
     [](M m) { return given(m.x, m.y, m.z); },
     [](A a) -> Result<Object> { return buildTexturedBoxMesh(a.size(0), a.size(1), a.size(2)); }},
    {CommandId::createCylinder, "CREATE CYLINDER", "ADD CYLINDRE", "ssn", heightRadiusAndSides,
     [](A a) { return buildCylinderMesh(a.size(0), a.size(1), a.count(2)); }},
    {CommandId::createTunnel, "CREATE TUNNEL", "ADD TUNNEL", "sssnn",
     [](M m) { return given(m.x / 2, m.y, m.z, m.style == 0 ? m.number / 2 : m.number, m.style); },
     buildTunnel, kindInterior, neverRounded},
    {CommandId::createStairs, "CREATE STAIRS", "ADD STAIRS1", "ssssnff",
     [](M m) { return given(2 * m.x, m.y, m.z, m.parameter / 2, m.number, -1, 0); }, buildStairs},
    {CommandId::createTurningStairs, "CREATE TURNING STAIRS", "ADD STAIRS2", "ssssnff",
     [](M m) {
         return given(2 * m.x, m.y, m.z, m.parameter / 2, m.number, 0.75f * m.z,
                      m.degrees / float(m.number));
     },
     buildStairs},
    {CommandId::createSphere, "CREATE SPHERE", "ADD SPHERE", "sn", radiusAndCount,
     [](A a) { return buildUvSphereMesh(a.size(0), a.count(1)); }, kindPlain},
    {CommandId::createTriangleSphere, "CREATE SPHERE TRIANGLE", "ADD SPHERETRI", "sn",
     radiusAndCount, [](A a) { return buildTriangleSphereMesh(a.size(0), a.count(1)); }, kindPlain},
    {CommandId::createGrid, "CREATE GRID", "ADD GRID", "ssn",
     [](M m) { return given(float(m.number) * m.x, float(m.number) * m.z, m.number); },
     [](A a) { return buildGridMesh(a.size(0), a.size(1), a.count(2)); }, kindExterior},
    {CommandId::createPrism, "CREATE PRISM", "ADD PRISM", "ss", [](M m) { return given(m.x, m.y); },
     [](A a) -> Result<Object> { return optimizeObject(buildPrismMesh(a.size(0), a.size(1))); }},
    {CommandId::createTorus, "CREATE TORE", nullptr, "ssn",
     [](M m) { return given(m.x, m.z / 2, 2 * m.number); },
     [](A a) { return buildTorusMesh(a.size(0), a.size(1), a.count(2)); }, kindPlain, kindPlain},
    {CommandId::createHalfPipe, "CREATE HALF PIPE", nullptr, "sn", radiusAndCount, buildHalfPipe,
     kindPlain},
    {CommandId::createArc, "CREATE ARC", "ADD ARC", "ssn",
     [](M m) { return given(m.x, m.x / m.parameter, m.number); },
     [](A a) { return turned(optimized(buildArcMesh(a.size(0), a.size(1), a.count(2)))); },
     kindPlain},
    {CommandId::createCone, "CREATE CONE", nullptr, "ssn", heightRadiusAndSides,
     [](A a) { return turned(buildConeMesh(a.size(0), a.size(1), a.count(2))); }, kindPlain},
    {CommandId::createMetaball, "METABALL ADD", nullptr, "", noArguments, buildMetaball<false>,
     kindMetaball, neverRounded},
    {CommandId::createSubMetaball, "METABALL SUB", nullptr, "", noArguments, buildMetaball<true>,
     kindSubMetaball, neverRounded},
    {CommandId::createFromBank1, "CREATE FROM BANK 1", "ADD OBJ1", "", noArguments,
     copyFromBank<0>},
    {CommandId::createFromBank2, "CREATE FROM BANK 2", "ADD OBJ2", "", noArguments,
     copyFromBank<1>},
    {CommandId::createFromBank3, "CREATE FROM BANK 3", "ADD OBJ3", "", noArguments,
     copyFromBank<2>},
    {CommandId::createFromBank4, "CREATE FROM BANK 4", "ADD OBJ4", "", noArguments,
     copyFromBank<3>},
};

std::string lineFor(const Primitive& primitive, A arguments) {
    std::string line = primitive.word;
    for (int i = 0; i < int(primitive.format.size()); ++i)
        line += ' ' + (primitive.format[i] == 'n' ? std::to_string(arguments.count(i))
                                                  : macroNumber(arguments.size(i)));
    return line;
}

std::optional<BuilderArguments> readArguments(const Primitive& primitive,
                                              const MacroArguments& line) {
    constexpr float leastSize = 1e-4f, largestNumber = 1e10f;
    BuilderArguments arguments;
    for (size_t i = 0; i < primitive.format.size(); ++i) {
        const auto number = line.real(i);
        const char kind = primitive.format[i];
        const float least = kind == 's' ? leastSize : kind == 'n' ? 0 : -largestNumber;
        if (!number || *number < least || *number > largestNumber) return std::nullopt;
        arguments.values[i] = *number;
    }
    return arguments;
}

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

Result<void> create(const Primitive& primitive, A arguments, Vec3 position) {
    auto object = primitive.build(arguments);
    if (object) object->attribute = primitive.attribute;
    if (generatedObjectParams.style == 1) object = withRoundEdges(primitive, std::move(object));
    if (!object) return object.refusal();
    clearSelectionAndMarks(*object);
    object->position = position;
    object->rotation = {};
    const auto made = appendToScene(theScene.worldObjects, std::move(object));
    if (!made) return made.refusal();
    showNewObject(**made);
    return {};
}

} // namespace

Result<void> handlePrimitiveCreationCommand(CommandId id) {
    const auto primitive = std::ranges::find(primitives, id, &Primitive::id);
    if (primitive == std::end(primitives) || editor.addedObjectMode || isEmptyBank(id))
        return notDone();

    // Asked before the user has typed anything.
    if (const auto room = checkRoomForObject(theScene.worldObjects); !room) return room;
    const Vec3 position = placeFor(*primitive);
    const BuilderArguments arguments = primitive->arguments(typedMeasures());
    if (const auto made = create(*primitive, arguments, position); !made) return made;
    showViewMessage(primitive->message);
    if (primitive->word) recordMacroText(lineFor(*primitive, arguments));
    return {};
}

MacroWords creationWords() {
    MacroWords words;
    for (const Primitive& primitive : primitives) {
        if (!primitive.word) continue;
        words.push_back({primitive.word, [&primitive](const MacroArguments& line) -> Result<void> {
                             const auto arguments = readArguments(primitive, line);
                             if (!arguments || isEmptyBank(primitive.id)) return notDone();
                             return create(primitive, *arguments, newObjectPlacementPoint());
                         }});
    }
    return words;
}

} // namespace korvane
