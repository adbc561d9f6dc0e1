// A mesh made ready to be cut: its points joined by place, its edges known, all in one frame with
// the mesh that it meets.
#pragma once

#include "modelling/box_tree.h"
#include "modelling/directed_edges.h"
#include "modelling/welded_mesh.h"

namespace korvane {

// The space in which two objects meet. It is turned so that no face stands upright in it: walls,
// floors and ceilings then all have an upper side.
class MeetingFrame {
public:
    MeetingFrame(const Object& object, Vec3 origin);

    Point3 fromLocal(Vec3 p) const { return transform(toPoint3(p), toFrame_) + shift_; }
    Vec3 toLocal(Point3 p) const { return toVec3(transform(p - shift_, toLocal_)); }
    Vec3 directionToLocal(Point3 way) const { return toVec3(transform(way, toLocal_)); }

private:
    using Matrix3 = std::array<Point3, 3>; // the images of the axes

    static Point3 transform(Point3 p, const Matrix3& m) {
        return m[0] * p.x + m[1] * p.y + m[2] * p.z;
    }

    Matrix3 toFrame_, toLocal_;
    Point3 shift_;
};

// What is known of the way in which the faces of an object look. Where nothing tells, inwards.
enum class Facing { inwards, outwards, unknown };

// Its faces look outwards, and it is closed: every hole of the object has got a lid, a fan of faces
// around a point in its middle. Lids follow the object's own faces and points, and have no source.
struct SolidMesh : WeldedMesh {
    SolidMesh(const Object& object, const MeetingFrame& frame, double tolerance, Facing facing);

    // Only the faces in the reach, above and below it. Of a closed mesh these tell what lies inside
    // there.
    SolidMesh(const Object& closed, const MeetingFrame& frame, double tolerance, Facing facing,
              const Box3& reach);

    void movePoints(const std::vector<Point3>& steps, double tolerance);

    Point3 areaOf(uint32_t face) const; // twice, along the normal
    uint32_t ownFaceCount() const { return uint32_t(sources.size()); }
    bool isLid(uint32_t face) const { return face >= ownFaceCount(); }
    bool hasLids() const { return faces.size() > ownFaceCount(); }

    bool isPart = false;       // without the faces beyond its reach
    bool isFlipped = false;    // every face shows the other side than in the object
    bool enclosesSpace = true; // lids are the lesser part of it: no knife, no frame of a door
    bool isCavity = false;     // the solid is what lies around it, as with the walls of a tunnel

    std::vector<Point3> points;  // their places in the frame
    std::vector<Point3> homes;   // the same before `movePoints`; empty until then
    std::vector<Point3> normals; // of the faces, in the frame
    std::vector<Box3> boxes;     // around the faces, with the tolerance
    Box3 box;                    // around them all, also those left out
    EdgeMap edges;

    // After the points have moved.
    void placeFaces(double tolerance);

private:
    void joinWithin(const Box3& reach, const Object& object, const MeetingFrame& frame,
                    double tolerance);
    void placePoints(const Object& object, const MeetingFrame& frame);
    void finish(double tolerance);
    void addLids();
    void findSides(Facing facing);

    std::array<Point3, 2> leftOut_; // the corners of a box around the faces beyond the reach
};

// Planes of both meshes that are one within the tolerance become one, and the points lie on them
// to the last digit. False, and nothing done, for round shapes.
bool sharePlanes(SolidMesh& a, SolidMesh& b, double tolerance);

} // namespace korvane
