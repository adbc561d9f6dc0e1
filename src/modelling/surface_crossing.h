// Where two surfaces cross, and which parts of each lie inside the other.
//
// Everything follows from single yes-or-no questions, such as whether a point lies below a face.
// Each has one answer, which counts wherever the question comes up. So the pieces always fit, also
// where surfaces touch and rounding or the tolerance decides. The idea is that of Smith and
// Dodgson, "A topologically robust algorithm for Boolean operations on polyhedral shapes using
// approximate arithmetic", 2007.
#pragma once

#include <optional>

#include "core/mesh_limits.h"
#include "modelling/solid_mesh.h"

namespace korvane {

// A point where an edge of one mesh passes through a face of the other.
struct EdgeHit {
    uint32_t edge = 0;
    double place = 0; // 0 at the first end of the edge, 1 at the second
    uint32_t point = 0;
    int32_t change = 0; // of the number of times that one is inside, along the edge
};

// The same point as an end of the line in which two faces cross.
struct PairHit {
    uint32_t faceP = 0, faceQ = 0;
    uint32_t point = 0;
    int32_t change = 0;
};

// For each point a way on which it leaves the planes of all its faces in front of it. `isEven` says
// whether there is one at every point: not where the mesh touches itself, or winds around a corner.
struct Growth {
    Growth(const SolidMesh& mesh, const Box3& near); // for points outside the box, not always

    std::vector<Point3> ways;
    bool isEven = false;
};

class SurfaceCrossing {
public:
    enum class Touch { grows, shrinks };

    // Where faces lie in one plane, `p` counts as a hair larger or smaller than it is: grown, two
    // bodies that touch have merged. Faces with more than the gap between them are sure not to
    // cross.
    SurfaceCrossing(const SolidMesh& p, const SolidMesh& q, Touch touch, double tolerance,
                    double gap);

    // Each becomes a corner of the pieces, which could be no mesh with more: the rest is left out.
    static constexpr size_t mostPoints = maxMeshVertices;
    std::vector<Point3> points; // of the crossing; hits name them by their number here

    // Where these points lie when both meshes are back at home.
    std::vector<Point3> pointsAtHome() const;

    std::vector<EdgeHit> hitsP, hitsQ;
    std::vector<PairHit> faceHits;

    // How often each point of one mesh is inside the other, lids included. Nothing when
    // the answers contradict each other.
    std::optional<std::vector<int32_t>> depthsP() const;
    std::optional<std::vector<int32_t>> depthsQ() const;

private:
    // One element above another at some place, `count` times, with the sign of its direction.
    struct Shadow {
        int count = 0;
        double placeP = 0, placeQ = 0;
        double rise = 0; // from p to q, 0 when they touch
        double lean = 0; // then: how it changes as p grows or shrinks
        bool isBelow() const { return (rise == 0 ? lean : rise) > 0; } // the element of p
        int value() const { return isBelow() ? count : 0; }
    };

    bool isLeft(uint32_t pointP, Point3 q) const;
    Shadow pointOverEdge(uint32_t point, uint32_t edgeQ) const;
    Shadow edgeOverPoint(uint32_t edgeP, uint32_t point) const;
    Shadow edgeOverEdge(uint32_t edgeP, uint32_t edgeQ) const;
    Shadow pointOverFace(uint32_t point, uint32_t faceQ) const;
    Shadow faceOverPoint(uint32_t faceP, uint32_t point) const;
    void crossEdgeP(uint32_t edgeP, uint32_t faceQ);
    void crossEdgeQ(uint32_t faceP, uint32_t edgeQ);

    int directionIn(const SolidMesh& mesh, uint32_t face, int k) const;

    const SolidMesh& p_;
    const SolidMesh& q_;
    double tolerance_;
    std::vector<Point3> growth_; // the way that each point of p takes
    double outwards_;            // 1 when p grows, -1 when it shrinks
};

} // namespace korvane
