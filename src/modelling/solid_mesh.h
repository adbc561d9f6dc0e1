// A mesh made ready to be cut: its points joined by place, its edges known, all in one frame with
// the mesh that it meets.
#pragma once

#include "modelling/box_tree.h"
#include "modelling/joined_mesh.h"

namespace korvane {

// The space in which two objects meet. It is turned so that no face stands upright in it: walls,
// floors and ceilings then all have an upper side.
class MeetingFrame {
public:
    MeetingFrame(const Object& object, Vec3 origin);

    Point3 fromLocal(Vec3 p) const { return transform(toPoint3(p), toFrame_) + shift_; }
    Vec3 toLocal(Point3 p) const { return toVec3(transform(p - shift_, toLocal_)); }

private:
    using Matrix3 = std::array<Point3, 3>; // the images of the axes

    static Point3 transform(Point3 p, const Matrix3& m) {
        return m[0] * p.x + m[1] * p.y + m[2] * p.z;
    }

    Matrix3 toFrame_, toLocal_;
    Point3 shift_;
};

// The volume inside, positive when the normals look outwards.
double signedVolume(const Object& object);

struct SolidMesh : JoinedMesh {
    // With `flips` every face shows its other side.
    SolidMesh(const Object& object, const MeetingFrame& frame, double tolerance, bool flips);

    // Puts points that lie nearly at one of the other mesh exactly there.
    void joinPointsTo(const SolidMesh& other, double tolerance);

    // Every edge has as many faces on one side as on the other.
    bool isClosed() const;

    bool isFlipped;
    std::vector<Point3> points;  // their places in the frame
    std::vector<Point3> normals; // of the faces, in the frame
    std::vector<Box3> boxes;     // around the faces, with the tolerance
    Box3 box;                    // around them all
    EdgeMap edges;
};

} // namespace korvane
