#include "editing/create_primitives.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>
#include <string_view>
#include <utility>

#include "core/flip.h"
#include "core/matrix_builders.h"
#include "core/mesh_limits.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/weld.h"
#include "dialogs/messages.h"
#include "editing/bank_commands.h"
#include "editing/edit_objects.h"
#include "editing/generated_objects.h"
#include "editing/journal.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "modelling/bevel.h"
#include "modelling/primitives.h"
#include "modelling/purify.h"
#include "modelling/rebuild.h"
#include "modelling/stairs.h"
#include "modelling/tunnels.h"
#include "platform/formatted.h"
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

Measures measuresOf(const GeneratedObjectParams& typed) {
    const auto useful = [](int value) { return float(std::max(value, 1)); };
    return {.number = std::max(typed.number, 1),
            .x = useful(typed.dimensionX),
            .y = useful(typed.dimensionY),
            .z = useful(typed.dimensionZ),
            .parameter = useful(typed.parameter),
            .degrees = 45 * float(typed.demiQuarts),
            .style = typed.style};
}

using Arguments = PrimitiveArguments;

template <class... Numbers>
Arguments given(Numbers... numbers) {
    return {double(numbers)...};
}

template <class Built, class... Numbers>
Result<Object> call(Built (*build)(Numbers...), [[maybe_unused]] const Arguments& arguments) {
    return [&]<size_t... i>(std::index_sequence<i...>)->Result<Object> {
        return build(Numbers(arguments[i])...);
    }
    (std::index_sequence_for<Numbers...>());
}

template <auto build>
Result<Object> calls(const Arguments& arguments) {
    return call(build, arguments);
}

Arguments noArguments(const Measures&) { return {}; }
Arguments radiusAndCount(const Measures& typed) { return given(typed.x, typed.number); }
Arguments heightRadiusAndSides(const Measures& typed) {
    return given(typed.y, typed.x, 2 * typed.number);
}

struct Stairs {
    float length, stepThickness, width, height;
    int64_t steps;
    float turnRadius = -1, degreesPerStep = 0; // straight
};
Stairs stairsOf(const Measures& typed) {
    return {2 * typed.x, typed.y, typed.z, typed.parameter / 2, typed.number};
}

Arguments given(const Stairs& stairs) {
    return given(stairs.length, stairs.stepThickness, stairs.width, stairs.height, stairs.steps,
                 stairs.turnRadius, stairs.degreesPerStep);
}

// Shapes that look outwards are turned, for objects of the world show the inner side of their
// faces.
Result<Object> turned(Result<Object> object) {
    if (object) flipObjectFaces(*object, true);
    return object;
}

Result<Object> buildTunnel(float width, float height, float depth, int64_t points, int64_t style) {
    const auto build = style == 0 ? buildTunnelStyle1Mesh : buildTunnelStyle2Mesh;
    return build(width, height, depth, points);
}

Result<Object> buildPrism(float radius, float length) {
    return optimizeObject(buildPrismMesh(radius, length));
}

Result<Object> buildHalfPipe(float radius, int64_t segments) {
    auto pipe = buildHalfPipeMesh(0.8f * radius, radius, 2 * radius, segments);
    if (!pipe) return pipe;
    Matrix4 mirror;
    scaleMatrix4(mirror, {1, -1, 1});
    applyMatrixToObject(*pipe, {mirror, mirror});
    centreObjectOnCentroid(*pipe);
    return turned(optimizeObject(duplicateObjectFlipped(*pipe)));
}

Result<Object> buildArc(float radius, float thickness, int64_t segments) {
    const auto arc = buildArcMesh(radius, thickness, segments);
    return arc ? turned(optimizeObject(*arc)) : arc.refusal();
}

Result<Object> buildCone(float height, float radius, int64_t sides) {
    return turned(buildConeMesh(height, radius, sides));
}

template <bool takesAway>
Result<Object> buildMetaball() {
    auto ball = buildTriangleSphereMesh(1, 6);
    if (ball) ball->name = takesAway ? "BALL -" : "BALL +";
    return ball;
}

template <int place>
Object copyFromBank() {
    Object copy = duplicateWithTraits(*editor.primitiveParams[place]);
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
    Arguments (*arguments)(const Measures& typed);
    Result<Object> (*build)(const Arguments&);
    uint32_t attribute = kindInterior;
    uint32_t roundedAttribute = kindInterior;        // in style 2, which rounds off the edges
    std::string (*note)(const Arguments&) = nullptr; // shown below the message
};

std::string sizeOfGrid(const Arguments& arguments) {
    return formatted("%g by %g, in %g by %g cells", arguments[0], arguments[1], arguments[2],
                     arguments[2]);
}

const Primitive primitives[] = {
    {CommandId::createCube, "CREATE CUBE", "ADD CUBE", "sss",
     [](const Measures& typed) { return given(typed.x, typed.y, typed.z); },
     calls<buildTexturedBoxMesh>},
    {CommandId::createCylinder, "CREATE CYLINDER", "ADD CYLINDRE", "ssn", heightRadiusAndSides,
     calls<buildCylinderMesh>},
    {CommandId::createTunnel, "CREATE TUNNEL", "ADD TUNNEL", "sssnn",
     [](const Measures& typed) {
         const int64_t points = typed.style == 0 ? typed.number / 2 : typed.number;
         return given(typed.x / 2, typed.y, typed.z, points, typed.style);
     },
     calls<buildTunnel>, kindInterior, neverRounded},
    {CommandId::createStairs, "CREATE STAIRS", "ADD STAIRS1", "ssssnff",
     [](const Measures& typed) { return given(stairsOf(typed)); }, calls<buildStairsMesh>},
    {CommandId::createTurningStairs, "CREATE TURNING STAIRS", "ADD STAIRS2", "ssssnff",
     [](const Measures& typed) {
         Stairs stairs = stairsOf(typed);
         stairs.turnRadius = 0.75f * typed.z;
         stairs.degreesPerStep = typed.degrees / float(typed.number);
         return given(stairs);
     },
     calls<buildStairsMesh>},
    {CommandId::createSphere, "CREATE SPHERE", "ADD SPHERE", "sn", radiusAndCount,
     calls<buildUvSphereMesh>, kindPlain},
    {CommandId::createTriangleSphere, "CREATE SPHERE TRIANGLE", "ADD SPHERETRI", "sn",
     radiusAndCount, calls<buildTriangleSphereMesh>, kindPlain},
    {CommandId::createGrid, "CREATE GRID", "ADD GRID", "ssn",
     [](const Measures& typed) {
         const auto fields = float(typed.number);
         return given(fields * typed.x, fields * typed.z, typed.number);
     },
     calls<buildGridMesh>, kindExterior, kindInterior, sizeOfGrid},
    {CommandId::createPrism, "CREATE PRISM", "ADD PRISM", "ss",
     [](const Measures& typed) { return given(typed.x, typed.y); }, calls<buildPrism>},
    {CommandId::createTorus, "CREATE TORE", nullptr, "ssn",
     [](const Measures& typed) { return given(typed.x, typed.z / 2, 2 * typed.number); },
     calls<buildTorusMesh>, kindPlain, kindPlain},
    {CommandId::createHalfPipe, "CREATE HALF PIPE", nullptr, "sn", radiusAndCount,
     calls<buildHalfPipe>, kindPlain},
    {CommandId::createArc, "CREATE ARC", "ADD ARC", "ssn",
     [](const Measures& typed) { return given(typed.x, typed.x / typed.parameter, typed.number); },
     calls<buildArc>, kindPlain},
    {CommandId::createCone, "CREATE CONE", nullptr, "ssn", heightRadiusAndSides, calls<buildCone>,
     kindPlain},
    {CommandId::createMetaball, "METABALL ADD", nullptr, "", noArguments,
     calls<buildMetaball<false>>, kindMetaball, neverRounded},
    {CommandId::createSubMetaball, "METABALL SUB", nullptr, "", noArguments,
     calls<buildMetaball<true>>, kindSubMetaball, neverRounded},
    {CommandId::createFromBank1, "CREATE FROM BANK 1", "ADD OBJ1", "", noArguments,
     calls<copyFromBank<0>>},
    {CommandId::createFromBank2, "CREATE FROM BANK 2", "ADD OBJ2", "", noArguments,
     calls<copyFromBank<1>>},
    {CommandId::createFromBank3, "CREATE FROM BANK 3", "ADD OBJ3", "", noArguments,
     calls<copyFromBank<2>>},
    {CommandId::createFromBank4, "CREATE FROM BANK 4", "ADD OBJ4", "", noArguments,
     calls<copyFromBank<3>>},
};

constexpr CommandId roundShapes[] = {CommandId::createSphere,   CommandId::createTriangleSphere,
                                     CommandId::createCylinder, CommandId::createCone,
                                     CommandId::createTorus,    CommandId::createPrism,
                                     CommandId::createArc,      CommandId::createHalfPipe};

std::string lineFor(const Primitive& primitive, const Arguments& arguments) {
    std::string line = primitive.word;
    for (size_t i = 0; i < primitive.format.size(); ++i)
        line += ' ' + (primitive.format[i] == 'n' ? std::to_string(int64_t(arguments[i]))
                                                  : macroNumber(float(arguments[i])));
    return line;
}

std::optional<Arguments> readArguments(const Primitive& primitive, const MacroArguments& line) {
    constexpr float leastSize = 1e-4f;
    Arguments arguments{};
    for (size_t i = 0; i < primitive.format.size(); ++i) {
        const auto number = line.real(i);
        const char kind = primitive.format[i];
        const float least = kind == 's' ? leastSize : kind == 'n' ? 0 : -largestCoordinate;
        if (!number || *number < least || *number > largestCoordinate) return std::nullopt;
        arguments[i] = *number;
    }
    return arguments;
}

// No place at all for other shapes.
int placeInBank(CommandId id) { return int(id) - int(CommandId::createFromBank1); }

bool isEmptyBank(CommandId id) {
    const int place = placeInBank(id);
    return place >= 0 && place < 4 && !editor.primitiveParams[place];
}

// What takes away from a metaball lies where that one is, so there is nothing to ask.
bool liesAtCurrentObject(const Primitive& primitive) {
    return primitive.attribute == kindSubMetaball;
}

bool isCopy(const Primitive& primitive) { return findBankObject(placeInBank(primitive.id)); }

// What "Ground" and "Up" go by when a copy comes from the bank. Older journals place it by the
// height that they tell, and say nothing behind its word.
enum class HeightOfCopy { told, own };
constexpr auto ownHeightWord = "FIT";

Vec3 placeFor(const Primitive& primitive, const Object& made, HeightOfCopy height) {
    if (!liesAtCurrentObject(primitive))
        return newObjectPlacementPoint(isCopy(primitive) && height == HeightOfCopy::own ? &made
                                                                                        : nullptr);
    const SceneObject* current = currentObject();
    return current ? current->position : Vec3();
}

Result<Object> withRoundEdges(const Primitive& primitive, Result<Object> object) {
    if (!object || primitive.roundedAttribute == neverRounded) return object;
    auto bevelled = bevelObject(*object);
    if (!bevelled) return bevelled;
    Object result = optimizeObject(weldObjectVerticesDefault(*bevelled));
    result.attribute = primitive.roundedAttribute;
    return result;
}

const Primitive* findPrimitive(CommandId id) {
    const auto primitive = std::ranges::find(primitives, id, &Primitive::id);
    return primitive == std::end(primitives) || isEmptyBank(id) ? nullptr : primitive;
}

// A number is of use when the shape changes with it.
ShapeNumbers numbersOf(const Primitive& primitive) {
    using Params = GeneratedObjectParams;
    const auto differs = [&](int Params::*number, int value) {
        Params typed = generatedObjectParams;
        typed.number = typed.dimensionX = typed.dimensionY = typed.dimensionZ = 4;
        typed.parameter = typed.demiQuarts = 4;
        const Arguments before = primitive.arguments(measuresOf(typed));
        typed.*number = value;
        return primitive.arguments(measuresOf(typed)) != before;
    };
    ShapeNumbers numbers;
    for (const auto number : {&Params::number, &Params::dimensionX, &Params::dimensionY,
                              &Params::dimensionZ, &Params::parameter, &Params::demiQuarts})
        if (!differs(number, 40)) numbers.unused.push_back(number);
    if (primitive.id == CommandId::createTurningStairs) // an argument, but without use
        numbers.unused.push_back(&Params::dimensionX);
    numbers.xIsRadius = std::ranges::count(roundShapes, primitive.id) > 0;
    numbers.copied = findBankObject(placeInBank(primitive.id));
    return numbers;
}

ShapeEdges typedEdges() {
    return generatedObjectParams.style == 1 ? ShapeEdges::round : ShapeEdges::sharp;
}

// The height that "Ground" and "Up" count on is "Dimension Y", halved to a whole number, and some
// shapes are higher than that.
void tellOfGap(SceneObject& made, SceneObject& around) {
    const bool onGround = generatedObjectParams.application == placeOnGround;
    if (!onGround && generatedObjectParams.application != placeUp) return;
    for (SceneObject* object : {&made, &around}) {
        computeObjectWorldGeometry(*object);
        measureWorldBox(*object);
    }
    // The y axis points down.
    const int end = onGround ? 3 : 2;
    const float below = made.worldBox[end] - around.worldBox[end];
    if (std::abs(below) < 0.001f) return;
    remark(formatted("Its %s end is %.2f %s the %s.", onGround ? "lower" : "upper", std::abs(below),
                     below > 0 ? "below" : "above", onGround ? "floor" : "ceiling"));
}

Result<void> create(CommandId id, const Arguments& arguments, ShapeEdges edges,
                    HeightOfCopy height) {
    const Primitive* primitive = findPrimitive(id);
    if (!primitive) return notDone();
    auto object = primitive->build(arguments);
    if (object) object->attribute = primitive->attribute;
    if (edges == ShapeEdges::round) object = withRoundEdges(*primitive, std::move(object));
    if (!object) return object.refusal();
    if (object->faces.empty()) return refused("The object would have no faces.");
    clearSelectionAndMarks(*object);
    object->position = placeFor(*primitive, *object, height);
    object->rotation = {};
    const auto made = appendToScene(theScene.worldObjects, std::move(object));
    if (!made) return made.refusal();
    showNewObject(**made);
    if (!primitive->word) return {};
    const bool goesByHeight =
        isCopy(*primitive) && generatedObjectParams.application != placeAtCenter;
    recordMacroText(lineFor(*primitive, arguments) +
                    (goesByHeight ? std::string(" ") + ownHeightWord : ""));
    return {};
}

HeightOfCopy heightIn(const MacroArguments& line) {
    return generatedObjectParams.isHeightTold && line.text(0) != ownHeightWord ? HeightOfCopy::told
                                                                               : HeightOfCopy::own;
}

} // namespace

Result<void> createPrimitive(CommandId id, const Arguments& arguments, ShapeEdges edges) {
    return create(id, arguments, edges, HeightOfCopy::own);
}

Result<void> handlePrimitiveCreationCommand(CommandId id) {
    const Primitive* primitive = findPrimitive(id);
    if (!primitive || editor.addedObjectMode) return notDone();

    // Asked before the user has typed anything.
    if (const auto room = checkRoomForObject(theScene.worldObjects); !room) return room;
    if (!liesAtCurrentObject(*primitive) && !askGeneratedObjectPlacement(numbersOf(*primitive)))
        return notDone();
    SceneObject* around = currentObject();
    const Arguments arguments = primitive->arguments(measuresOf(generatedObjectParams));
    const Result<void> made = createPrimitive(id, arguments, typedEdges());
    if (!made) return made;
    showViewMessage(primitive->message +
                    (primitive->note ? '\n' + primitive->note(arguments) : ""));
    if (around && !liesAtCurrentObject(*primitive)) tellOfGap(*currentObject(), *around);
    tellOfBankTextures(placeInBank(id));
    return {};
}

MacroWords creationWords() {
    MacroWords words;
    for (const Primitive& primitive : primitives) {
        if (!primitive.word) continue;
        words.push_back({primitive.word, [&primitive](const MacroArguments& line) -> Result<void> {
                             const auto arguments = readArguments(primitive, line);
                             if (!arguments) return refused("a number is missing or wrong");
                             if (isEmptyBank(primitive.id)) return refused("the bank is empty");
                             return create(primitive.id, *arguments, typedEdges(), heightIn(line));
                         }});
    }
    return words;
}

} // namespace korvane
