#include "modelling/half_spaces.h"

#include <algorithm>

namespace korvane {
namespace {

// Grown by the holes that it touches, and by a strip of the faces around them.
Box3 withItsHoles(const SolidMesh& mesh, const Box3& where) {
    std::vector<bool> isTouched(mesh.points.size()); // the middle point of each lid
    for (uint32_t lid = mesh.ownFaceCount(); lid < mesh.faces.size(); ++lid)
        if (mesh.boxes[lid].touches(where)) isTouched[mesh.faces[lid][0]] = true;
    Box3 box = where;
    for (uint32_t lid = mesh.ownFaceCount(); lid < mesh.faces.size(); ++lid)
        if (isTouched[mesh.faces[lid][0]]) box.include(mesh.boxes[lid]);
    for (int axis = 0; axis < 3; ++axis) {
        const float strip = 0.01f * (box.high[axis] - box.low[axis]);
        box.low[axis] -= strip;
        box.high[axis] += strip;
    }
    return box;
}

// What reaches out of the box could give its side to a cell that a face left out would divide.
SolidPolygon clipped(SolidPolygon polygon, const Box3& box) {
    for (int axis = 0; axis < 3; ++axis) {
        const Point3 along{double(axis == 0), double(axis == 1), double(axis == 2)};
        for (const SolidBspNode& wall :
             {SolidBspNode{along, -box.high[axis]}, SolidBspNode{along * -1, box.low[axis]}})
            if (!polygon.empty()) polygon = splitPolygon(polygon, wall).back;
    }
    return polygon;
}

} // namespace

Result<SolidTree> buildHalfSpaces(const SolidMesh& mesh, const Box3& where) {
    const Box3 box = withItsHoles(mesh, where);
    std::vector<std::pair<double, uint32_t>> faces;
    for (uint32_t face = 0; face < mesh.ownFaceCount(); ++face) {
        if (mesh.enclosesSpace && !mesh.boxes[face].touches(box)) continue;
        const double area = lengthPoint3(mesh.areaOf(face));
        if (area > 0) faces.push_back({-area, face});
    }
    // The largest first: its plane is the most exact, and stands for all others in it.
    std::sort(faces.begin(), faces.end());
    std::vector<SolidBspNode> planes;
    std::vector<SolidFacet> facets;
    for (const auto& [area, face] : faces) {
        const auto [a, b, c] = mesh.faces[face];
        SolidPolygon polygon{mesh.points[a], mesh.points[b], mesh.points[c]};
        if (mesh.enclosesSpace) polygon = clipped(std::move(polygon), box);
        if (polygon.empty()) continue;
        facets.push_back({std::move(polygon), uint32_t(planes.size())});
        planes.push_back({mesh.normals[face], -dotPoint3(mesh.normals[face], mesh.points[a])});
    }
    return buildSolidTreeOfFacets(planes, std::move(facets));
}

} // namespace korvane
