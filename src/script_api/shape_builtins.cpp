#include "script_api/shape_builtins.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <set>
#include <utility>

#include "core/flip.h"
#include "core/mesh_limits.h"
#include "core/normals.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "core/precision.h"
#include "core/tessellation.h"
#include "core/weld.h"
#include "modelling/bevel.h"
#include "modelling/primitives.h"
#include "modelling/rebuild.h"
#include "modelling/round_tessellation.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/text_flow.h"

namespace korvane {
namespace {

constexpr size_t mostShapePoints = 100'000;
constexpr size_t longestName = 127;
constexpr float farthestVertex = 1e9f; // the mesh operations square and cube what they are given

// Of the run that is under way.
struct ShapeRun : ShapeRequest {
    int32_t left = 100'000, top = 100'000, right = 0, bottom = 0;
    MadeShapes made;
    bool hasCurrent = false; // the last of the objects
    bool isForgotten = false;
    std::set<size_t> faultyLines{};
};

ShapeRun run;

Object* currentShapeObject() { return run.hasCurrent ? &run.made.objects.back() : nullptr; }

using Call = const ScriptCall&;

void noteRefusal(Call call, const std::string& reason) {
    if (!run.faultyLines.insert(lineOfCall(call)).second) return; // it is in a loop
    run.made.refusal += (run.made.refusal.empty() ? "" : "\n") + faultOfCall(call, reason);
}

bool hasUsableNumbers(Call call) {
    const bool usable = std::all_of(call.args, call.args + maxScriptParams, [](const auto& arg) {
        return std::abs(arg.floatValue) <= farthestVertex;
    });
    if (!usable) noteRefusal(call, call.row.name + " was given a number that is too large.");
    return usable;
}

template <class List>
auto* entryOf(List& list, int32_t number) {
    return number >= 0 && size_t(number) < list.size() ? &list[number] : nullptr;
}

// --- The line -----------------------------------------------------------------------------------

template <int PixelPoint::*axis>
int32_t pointCoordinate(ScriptCall& call) {
    const PixelPoint* point = entryOf(run.shapePoints, call[0].intValue);
    return point ? point->*axis : 0;
}

template <int32_t ShapeRun::*side>
int32_t sideOfBox(ScriptCall&) {
    return run.*side;
}

// Cuts every corner.
void smoothShape(ScriptCall&) {
    const std::vector<PixelPoint>& points = run.shapePoints;
    if (points.empty() || points.size() > mostShapePoints) return;
    const auto third = [](PixelPoint from, PixelPoint to) {
        return PixelPoint{(2 * from.x + to.x) / 3, (2 * from.y + to.y) / 3};
    };
    std::vector<PixelPoint> smooth;
    for (size_t i = 0; i + 1 < points.size(); ++i)
        smooth.insert(smooth.end(),
                      {third(points[i], points[i + 1]), third(points[i + 1], points[i])});
    smooth.push_back(points.back());
    run.shapePoints = std::move(smooth);
}

// --- New objects --------------------------------------------------------------------------------

template <Result<Object> (*build)(Call)>
int32_t makes(ScriptCall& call) {
    run.hasCurrent = false;
    if (run.isForgotten || !hasUsableNumbers(call)) return 0;
    auto object = run.made.objects.size() < run.room
                      ? build(call)
                      : transformRefused("The scene has room for " + std::to_string(run.room) +
                                         " more objects.");
    if (!object) return noteRefusal(call, object.reason()), 0;
    const auto placement = run.askPlacement();
    if (!placement) {
        run.made = {};
        run.isForgotten = true;
        return 0;
    }
    resetObjectTagsAndTextures(*object);
    object->position = *placement;
    object->rotation = {};
    object->attribute = kindInterior;
    run.made.objects.push_back(*std::move(object));
    run.hasCurrent = true;
    return 0;
}

Result<Object> cube(Call c) {
    return buildBoxMesh(c[0].floatValue, c[1].floatValue, c[2].floatValue);
}
Result<Object> torus(Call c) {
    return buildTorusMesh(c[0].floatValue, c[1].floatValue, c[2].intValue);
}
Result<Object> sphere(Call c) { return buildTriangleSphereMesh(c[0].floatValue, c[1].intValue); }
Result<Object> prism(Call c) { return buildPrismMesh(c[1].floatValue, c[0].floatValue); }
Result<Object> cylinder(Call c) {
    return buildCylinderMesh(c[0].floatValue, c[1].floatValue, c[2].intValue);
}
Result<Object> cone(Call c) {
    return buildConeMesh(c[0].floatValue, c[1].floatValue, c[2].intValue);
}

Result<Object> blankMesh(Call call) {
    const int32_t vertices = call[0].intValue, faces = call[1].intValue;
    if (vertices < 0 || faces < 0 || (vertices == 0 && faces > 0))
        return refused("Init cannot make a mesh of " + std::to_string(vertices) + " vertices and " +
                       std::to_string(faces) + " faces.");
    if (const auto fits = checkMeshSize(vertices, faces); !fits) return fits.refusal();
    Object object;
    object.name = "OBJ";
    object.vertices.resize(vertices);
    object.faces.resize(faces);
    return object;
}

// --- Changes of the current one -----------------------------------------------------------------

template <void (*change)(Object&, Call)>
int32_t changes(ScriptCall& call) {
    if (Object* object = currentShapeObject(); object && hasUsableNumbers(call))
        change(*object, call);
    return 0;
}

template <float Vec3::*axis>
float positionCoordinate(ScriptCall&) {
    return currentShapeObject() ? currentShapeObject()->position.*axis : 0;
}

std::array<float, 4> colourArgument(Call call) {
    return {call[1].floatValue, call[2].floatValue, call[3].floatValue, 1};
}

void setName(Object& object, Call call) {
    object.name = std::string_view(call[0].string).substr(0, longestName);
}
void setPosition(Object& object, Call call) { object.position = vectorArgument(call, 0); }
void setRotation(Object& object, Call call) { object.rotation = vectorArgument(call, 0); }

// Element `number` of the mesh. `what` it is: "vertex".
template <class List>
auto* partOf(List& list, Call call, int32_t number, const char* what) {
    auto* part = entryOf(list, number);
    if (!part)
        noteRefusal(call, call.row.name + ": there is no " + what + ' ' + std::to_string(number) +
                              ". The mesh has " + std::to_string(list.size()) + '.');
    return part;
}

Vertex* vertexOf(Object& object, Call call) {
    return partOf(object.vertices, call, call[0].intValue, "vertex");
}
Face* faceOf(Object& object, Call call) {
    return partOf(object.faces, call, call[0].intValue, "face");
}

void setVertex(Object& object, Call call) {
    if (Vertex* vertex = vertexOf(object, call)) vertex->localPosition = vectorArgument(call, 1);
}
void setVertexMap(Object& object, Call call) {
    if (Vertex* vertex = vertexOf(object, call))
        vertex->uv = {call[1].floatValue, call[2].floatValue};
}
void setVertexColour(Object& object, Call call) {
    if (Vertex* vertex = vertexOf(object, call)) vertex->colour = colourArgument(call);
}

void setFace(Object& object, Call call) {
    Face* face = faceOf(object, call);
    for (int k = 1; face && k <= 3; ++k)
        if (!partOf(object.vertices, call, call[k].intValue, "vertex")) return;
    if (face)
        face->indices = {uint32_t(call[1].intValue), uint32_t(call[2].intValue),
                         uint32_t(call[3].intValue)};
}
void setFaceTag(Object& object, Call call) {
    if (Face* face = faceOf(object, call)) face->tag = call[1].intValue;
}
void setFaceColour(Object& object, Call call) {
    if (Face* face = faceOf(object, call)) face->colour = colourArgument(call);
}

void calculateNormals(Object& object, Call) { computeObjectNormals(object); }
void resetTextures(Object& object, Call) { resetObjectTagsAndTextures(object); }
void turnOver(Object& object, Call) { flipObjectFaces(object, true); }

Vec3 wholeNumbers(Call call) {
    return {float(call[0].intValue), float(call[1].intValue), float(call[2].intValue)};
}

void applyRotation(Object& object, Call call) {
    Matrix4 turn;
    rotateMatrix4EulerDegrees(turn, wholeNumbers(call));
    applyMatrixToObject(object, {turn, turn});
}

void applyScale(Object& object, Call call) {
    const Vec3 by = wholeNumbers(call);
    const float largest = std::max({std::abs(by.x), std::abs(by.y), std::abs(by.z)});
    if (largest * computeBoundingRadius(object) > farthestVertex)
        return noteRefusal(call, "Scaling would make the object too large.");
    Placement scale;
    scaleMatrix4(scale.positions, by);
    scaleMatrix4(scale.normals,
                 Vec3{by.y * by.z, by.x * by.z, by.x * by.y} / std::max(largest * largest, 1.0f));
    applyMatrixToObject(object, scale);
    normalizeNormals(object);
}

// --- Finer meshes in its place ------------------------------------------------------------------

template <Result<Object> (*refine)(Object&, Call)>
int32_t refines(ScriptCall& call) {
    Object* object = currentShapeObject();
    if (!object) return 0;
    auto finer = refine(*object, call);
    if (!finer) return noteRefusal(call, finer.reason()), 0;
    if (!(computeBoundingRadius(*finer) <= 2 * farthestVertex))
        return noteRefusal(call, call.row.name + " would make the object too large."), 0;
    copyObjectState(*object, *finer);
    *object = *std::move(finer);
    return 0;
}

// 500 is flat.
float roundness(Call call) { return (500 - float(call[0].intValue)) / 1000; }

Result<Object> splitAll(Object& object, Call) { return tesselateObject(object); }
Result<Object> splitTagged(Object& object, Call) { return tesselateTaggedFaces(object, 1); }
Result<Object> roundAll(Object& object, Call call) {
    return tesselateObjectRound(object, roundness(call));
}
Result<Object> roundTagged(Object& object, Call call) {
    return tesselateTaggedFacesRound(object, roundness(call));
}

Result<Object> bevel(Object& object, Call) {
    computeObjectNormals(object);
    return bevelObject(object);
}

Result<Object> optimize(Object& object, Call) {
    Object result = rebuildObjectMesh(
        mergeCoincidentVertices(weldObjectVertices(precision.weldEpsilon, 0.001f, object)));
    setAllFaceTags(result, 0);
    return result;
}

} // namespace

const ScriptBindings& shapeBuiltins() {
    const ShapeRun& live = run;
    static const ScriptBindings bindings(
        {{"R", &live.size},
         {"PI", std::numbers::pi_v<float>},
         {"X0", &live.left},
         {"Y0", &live.top},
         {"X1", &live.right},
         {"Y1", &live.bottom}},
        {
            {"int rand(int n)", scriptRand},
            {"int pair(int n)", [](ScriptCall& call) { return ~call[0].intValue & 1; }},
            {"int impair(int n)", [](ScriptCall& call) { return call[0].intValue & 1; }},
            {"int SmoothShape()", acts<smoothShape>},
            {"int GetShapeLength()", [](ScriptCall&) { return int32_t(run.shapePoints.size()); }},
            {"int GetValueShapeX(int n)", pointCoordinate<&PixelPoint::x>},
            {"int GetValueShapeY(int n)", pointCoordinate<&PixelPoint::y>},
            {"int GetValueShapeMaxX(int n)", [](ScriptCall&) { return run.right - run.left; }},
            {"int GetValueShapeMaxY(int n)", [](ScriptCall&) { return run.bottom - run.top; }},
            {"int GetValueX0()", sideOfBox<&ShapeRun::left>},
            {"int GetValueY0()", sideOfBox<&ShapeRun::top>},
            {"int GetValueX1()", sideOfBox<&ShapeRun::right>},
            {"int GetValueY1()", sideOfBox<&ShapeRun::bottom>},
            {"int Init(int nv,int nf)", slow<makes<blankMesh>>},
            {"int SetName(char *s)", changes<setName>},
            {"int Position(float x,float y,float z)", changes<setPosition>},
            {"int Rotation(float x,float y,float z)", changes<setRotation>},
            {"float xCoo()", positionCoordinate<&Vec3::x>},
            {"float yCoo()", positionCoordinate<&Vec3::y>},
            {"float zCoo()", positionCoordinate<&Vec3::z>},
            {"int SetVertices(int n,float x,float y,float z)", changes<setVertex>},
            {"int SetVerticesMap(int n,float x,float y)", changes<setVertexMap>},
            {"int SetVerticesColor(int n,float r,float g,float b)", changes<setVertexColour>},
            {"int SetFaces(int n,int a,int b,int c)", changes<setFace>},
            {"int SetFacesTag(int n,int tag)", changes<setFaceTag>},
            {"int SetFacesColor(int n,float r,float g,float b)", changes<setFaceColour>},
            {"int Apply(int rx,int ry,int rz)", changes<applyRotation>},
            {"int Scaling(int sx,int sy,int sz)", changes<applyScale>},
            // Faces go by the numbers of their vertices alone, but scripts call it.
            {"int SetFacePointers()", [](ScriptCall&) { return 0; }},
            {"int CalculateNormals()", changes<calculateNormals>},
            {"int SetRefTexture()", changes<resetTextures>},
            {"int InverseOrientation()", changes<turnOver>},
            {"int TesselateRoundSelected(int scale)", slow<refines<roundTagged>>},
            {"int TesselateSelected()", slow<refines<splitTagged>>},
            {"int TesselateRound(int scale)", slow<refines<roundAll>>},
            {"int Tesselate()", slow<refines<splitAll>>},
            {"int Bevel()", slow<refines<bevel>>},
            {"int Optimize()", slow<refines<optimize>>},
            {"int Cube(float Dx,float Dy,float Dz)", slow<makes<cube>>},
            {"int Tore(float R1,float R2,int def)", slow<makes<torus>>},
            {"int Sphere(float R,int def)", slow<makes<sphere>>},
            {"int Prism(float l,float m)", slow<makes<prism>>},
            {"int Cylinder(float R,float h,int def)", slow<makes<cylinder>>},
            {"int Cone(float R,float h,int def)", slow<makes<cone>>},
            {"int SphereTriangle(float R,int def)", slow<makes<sphere>>},
        });
    return bindings;
}

ScriptBuild compileMeshScriptText(std::string_view text) {
    constexpr std::string_view head =
        "{\r\n\r\nvoid OPEN()\r\n{\r\n\r\n}\r\n\r\nvoid LOOP()\r\n{\r\n";
    constexpr std::string_view tail = "\r\n}\r\n\r\nvoid CLOSE()\r\n{\r\n\r\n}\r\n\r\n}\r\n";
    return compileScriptBetween(head, text, tail, shapeBuiltins());
}

MadeShapes runShapeScript(ScriptProgram& program, ShapeRequest request) {
    static_cast<ShapeRequest&>(run) = std::move(request);
    for (const auto& [x, y] : run.shapePoints) {
        run.left = std::min(run.left, x), run.right = std::max(run.right, x);
        run.top = std::min(run.top, y), run.bottom = std::max(run.bottom, y);
    }
    runScriptFunction(program, program.loopFunction);
    if (isScriptStopped(program)) run.made.objects.clear(); // they are not finished
    return std::exchange(run, {}).made;
}

} // namespace korvane
