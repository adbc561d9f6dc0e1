// Booleans and triangulation beside CGAL, the fastest free engine among Debian's packages.
#include <cstdio>

#include "compare.h"

#include <CGAL/Constrained_Delaunay_triangulation_2.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <CGAL/Polygon_mesh_processing/corefinement.h>
#include <CGAL/Polygon_mesh_processing/measure.h>
#include <CGAL/Surface_mesh.h>

#include "core/object_kinds.h"
#include "core/outline.h"
#include "core/weld.h"
#include "editing/boolean_commands.h"
#include "editing/delete_commands.h"
#include "editing/edit_objects.h"
#include "editing/mesh_commands.h"
#include "editing/undo.h"
#include "editor/editor_state.h"
#include "editor/open_scene.h"
#include "modelling/booleans.h"
#include "modelling/primitives.h"
#include "modelling/triangulation.h"

using namespace korvane;
using namespace korvane::bench;

namespace {

using Kernel = CGAL::Exact_predicates_inexact_constructions_kernel;
using Mesh = CGAL::Surface_mesh<Kernel::Point_3>;
namespace processing = CGAL::Polygon_mesh_processing;

Mesh toCgal(const Object& object) {
    Mesh mesh;
    std::vector<Mesh::Vertex_index> vertices;
    for (const Vertex& vertex : object.vertices) {
        const Vec3 p = vertex.localPosition + object.position;
        vertices.push_back(mesh.add_vertex({p.x, p.y, p.z}));
    }
    // Our balls look inwards.
    for (const Face& face : object.faces)
        mesh.add_face(vertices[face.indices[0]], vertices[face.indices[1]],
                      vertices[face.indices[2]]);
    return mesh;
}

void compareDifference(int64_t segments) {
    const Object ball = mergeVerticesByPosition(*buildUvSphereMesh(1, segments));
    Object other = duplicateObject(ball);
    other.position = {0.7f, 0.2f, 0.1f};
    const Mesh a = toCgal(ball), b = toCgal(other);
    const auto subtract = [&] {
        return csgBooleanObjects(ball, other, BooleanOperation::subtract);
    };
    const auto subtractByCgal = [&] {
        Mesh first = a, second = b, difference;
        processing::corefine_and_compute_difference(first, second, difference);
        return difference;
    };
    double volume = 0;
    if (const auto pieces = subtract())
        for (const auto* piece : {&pieces->a, &pieces->b})
            for (const Face& face : (*piece)->faces) {
                const auto at = [&](int k) {
                    return (*piece)->corner(face, k).localPosition + (*piece)->position;
                };
                volume -= dotVec3(at(0), crossVec3(at(2), at(1))) / 6;
            }
    char note[80];
    std::snprintf(note, sizeof note, "volume %.5f, CGAL %.5f", volume,
                  std::abs(processing::volume(subtractByCgal())));
    compare(
        "difference of balls of " + std::to_string(ball.faces.size()) + " faces", "CGAL",
        [&] { keep(subtract().ok()); }, [&] { keep(subtractByCgal().number_of_faces()); }, note);
}

// Each cut goes into the piece that the last one has left, which is open. CGAL cuts the closed
// whole.
void compareLaterCuts(int64_t segments) {
    Object piece = mergeVerticesByPosition(*buildUvSphereMesh(2, segments));
    Mesh whole = toCgal(piece);
    const std::string ball = " cut into a ball of " + std::to_string(piece.faces.size()) + " faces";
    Object tool = mergeVerticesByPosition(buildTexturedBoxMesh(0.5f, 0.5f, 0.5f));
    for (int cut = 1; cut <= 10; ++cut) {
        const float turn = 0.6f * float(cut);
        tool.position = {2 * std::cos(turn), 2 * std::sin(turn), 0.01f};
        const auto subtract = [&] {
            return csgBooleanObjects(piece, tool, BooleanOperation::subtract);
        };
        const auto subtractByCgal = [&] {
            Mesh first = whole, second = toCgal(tool);
            processing::corefine_and_compute_difference(first, second, first);
            return first;
        };
        if (const char* name = cut == 1    ? "first"
                               : cut == 2  ? "second"
                               : cut == 10 ? "tenth"
                                           : nullptr)
            compare(
                name + ball, "CGAL", [&] { keep(subtract().ok()); },
                [&] { keep(subtractByCgal().number_of_faces()); },
                "ours also joins vertices, carries textures and rebuilds flat regions");
        whole = subtractByCgal();
        whole.collect_garbage();
        piece = std::move(*subtract()->a);
    }
}

// A pillar where four round rooms meet that are joined. CGAL cuts their union, which it has ready.
void comparePillar(int64_t sides) {
    std::array<Object, 4> rooms;
    Mesh level;
    for (int i = 0; i < 4; ++i) {
        rooms[i] = mergeVerticesByPosition(*buildCylinderMesh(4, 3, sides));
        rooms[i].attribute = kindInterior;
        rooms[i].position = {i & 1 ? 2.0f : -2.0f, 0, i & 2 ? 2.0f : -2.0f};
        Mesh room = toCgal(rooms[i]);
        if (i == 0)
            level = room;
        else
            processing::corefine_and_compute_union(level, room, level);
    }
    for (int i = 1; i < 4; ++i)
        for (int k = 0; k < i; ++k) {
            auto pieces = csgBooleanObjects(rooms[i], rooms[k], BooleanOperation::add);
            rooms[i] = std::move(*pieces->a);
            rooms[k] = std::move(*pieces->b);
        }
    Object pillar = mergeVerticesByPosition(buildTexturedBoxMesh(0.5f, 8, 0.5f));
    pillar.attribute = kindPlain;
    const std::vector<const Object*> others{&rooms[1], &rooms[2], &rooms[3]};
    compare(
        "pillar between four joined rooms of " + std::to_string(sides) + " sides", "CGAL",
        [&] { keep(csgBooleanObjects(rooms[0], pillar, BooleanOperation::subtract, others).ok()); },
        [&] {
            Mesh first = level, second = toCgal(pillar);
            processing::corefine_and_compute_difference(first, second, first);
            keep(first.number_of_faces());
        },
        "ours finds out which rooms are joined, and cuts each");
}

SceneObject& addBox(Vec3 size, Vec3 place, uint32_t kind = kindInterior) {
    Object box = buildTexturedBoxMesh(size.x, size.y, size.z);
    box.attribute = kind;
    box.position = place;
    return **appendToScene(theScene.worldObjects, std::move(box));
}

void join(const SceneObject& a, const SceneObject& b) {
    makeCurrent(a);
    makeCurrent(b);
    keep(runUndoable("join", addBoolean).ok());
}

void deleteAndUndo() {
    keep(runUndoable("delete", deleteSelection).ok());
    keep(undoLastCommand().ok());
}

// Commands in a level of rooms that are all joined with their neighbours.
void measureLevel(int side) {
    startEditor();
    const auto roomAt = [&](int x, int z) -> SceneObject& {
        return *theScene.worldObjects[size_t(x * side + z)];
    };
    for (int x = 0; x < side; ++x)
        for (int z = 0; z < side; ++z) {
            addBox({6, 4, 6}, {5 * float(x), 0, 5 * float(z)});
            if (x > 0) join(roomAt(x - 1, z), roomAt(x, z));
            if (z > 0) join(roomAt(x, z - 1), roomAt(x, z));
        }
    const std::string rooms = std::to_string(side * side) + " joined rooms",
                      ofRooms = " of " + rooms + ", and Undo";
    measure("delete one" + ofRooms, deleteAndUndo);
    measure(
        "delete half" + ofRooms,
        [&] {
            for (size_t i = 0; i < theScene.worldObjects.size(); ++i)
                theScene.worldObjects[i]->selected = i % 2 == 0;
            editor.multipleSelectionMode = true;
            deleteAndUndo();
        },
        "all cores");
    measure(
        "bevel " + rooms + ", join two, and Undo",
        [&] {
            for (const auto& room : theScene.worldObjects) room->selected = true;
            editor.multipleSelectionMode = true;
            keep(runUndoable("bevel", bevelMeshes).ok());
            editor.multipleSelectionMode = false;
            join(roomAt(0, 0), roomAt(0, 1));
            for (int step = 0; step < 2; ++step) keep(undoLastCommand().ok());
        },
        "all cores");
    endEditor();
}

// Two rows of pillars in a hall, with a room beside each.
void measureHall(int length) {
    startEditor();
    SceneObject& hall = addBox({4 * float(length), 6, 20}, {});
    for (int i = 0; i < length; ++i)
        for (const float side : {-1.0f, 1.0f}) {
            const float x = 4 * (float(i) + 0.5f) - 2 * float(length);
            join(hall, addBox({3, 4, 4}, {x, 1, 11 * side}));
            join(hall, addBox({1, 8, 1}, {x, 0, 5 * side}, kindPlain));
        }
    const SceneObject& pillar = *theScene.worldObjects.back();
    measure("delete one of " + std::to_string(2 * length) + " pillars in a hall, and Undo", [&] {
        makeCurrent(pillar);
        deleteAndUndo();
    });
    endEditor();
}

// An island with lakes.
struct Land {
    std::vector<Point3> points;
    std::vector<Outline> outlines;
};

Land landWith(uint32_t pointCount) {
    Land land;
    const auto addOutline = [&](Vec3 middle, float radius, uint32_t count) {
        const float lakeSign = land.outlines.empty() ? 1 : -1; // holes run the other way round
        land.outlines.emplace_back();
        for (uint32_t i = 0; i < count; ++i) {
            const float turn = 6.2831853f * float(i) / float(count);
            const float r = radius * (1 + 0.2f * std::sin(9 * turn) + 0.05f * std::sin(70 * turn));
            land.outlines.back().push_back(uint32_t(land.points.size()));
            land.points.push_back(
                toPoint3(middle + Vec3{r * std::cos(turn), 0, lakeSign * r * std::sin(turn)}));
        }
    };
    addOutline({}, 1000, pointCount / 2);
    for (int x = -2; x <= 2; ++x)
        for (int z = -2; z <= 2; ++z)
            addOutline({200.0f * float(x), 0, 200.0f * float(z)}, 60, pointCount / 50);
    return land;
}

size_t trianglesByCgal(const Land& land) {
    using Triangulation = CGAL::Constrained_Delaunay_triangulation_2<Kernel>;
    Triangulation triangulation;
    for (const Outline& outline : land.outlines) {
        std::vector<Kernel::Point_2> points;
        for (const uint32_t i : outline) points.push_back({land.points[i].x, land.points[i].z});
        triangulation.insert_constraint(points.begin(), points.end(), true);
    }
    return triangulation.number_of_faces();
}

void compareTriangulation(uint32_t pointCount) {
    const Land land = landWith(pointCount);
    compare(
        "triangulate an outline of " + std::to_string(land.points.size()) + " points", "CGAL",
        [&] {
            std::vector<ConstrainedDelaunay::Edge> edges;
            for (const Outline& outline : land.outlines)
                for (size_t i = 0; i < outline.size(); ++i)
                    edges.push_back({outline[i], outline[(i + 1) % outline.size()]});
            ConstrainedDelaunay delaunay;
            std::vector<Triangle> triangles;
            triangulatePolygons(delaunay, land.points, std::move(edges), {0, 1, 0}, triangles);
            keep(triangles.size());
        },
        [&] { keep(trianglesByCgal(land)); });
}

const Group solids("solids", [] {
    for (const int64_t segments : {50, 158}) compareDifference(segments);
    compareLaterCuts(160);
    for (const int64_t sides : {48, 480}) comparePillar(sides);
    measureLevel(32);
    measureHall(100);
    for (const uint32_t points : {1000u, 10000u, 100000u}) compareTriangulation(points);
});

} // namespace
