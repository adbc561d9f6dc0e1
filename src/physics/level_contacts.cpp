#include "physics/level_contacts.h"

#include <algorithm>
#include <span>

#include "physics/triangle_contacts.h"

namespace korvane {
namespace {

LevelFace placedFace(const PhysicInstance& instance, uint32_t number, uint32_t face) {
    const Object& mesh = *instance.object;
    const auto [a, b, c] = cornersOfFace(mesh, mesh.faces[face], &Vertex::localPosition);
    // The normal is found before the move: far from the origin the corners are coarser.
    LevelFace placed{makePhysicFace(a, b, c), {}, number};
    placed.normal = transformDirectionMatrix4(placed.normal, instance.matrix);
    for (Vec3& point : placed.corners) point = transformPointMatrix4(point, instance.matrix);
    placed.bounds = {placed.corners[0], placed.corners[0]};
    placed.bounds.include(placed.corners[1]);
    placed.bounds.include(placed.corners[2]);
    return placed;
}

// The trees are asked for more than the body needs, and again when it has left that room. Faces
// stand in the order of their numbers, so that no result depends on a tree.
void renewNearFaces(EnvPhysic& env, PhysicBody& body) {
    constexpr float spareShare = 0.5f;
    if (body.knowsNearFaces && body.faceReach.holds(body.bounds)) return;
    body.knowsNearFaces = true;
    body.faceReach = body.bounds.grown(spareShare * body.prop->radius);
    body.nearFaces.clear();
    const Vec3 half = (body.faceReach.high - body.faceReach.low) * 0.5f;
    const Box around = body.faceReach.grown(env.collisionMargin); // for rounding
    for (uint32_t number = 0; number < env.instances.size(); ++number) {
        const PhysicInstance& instance = env.instances[number];
        if (!around.touches(instance.bounds)) continue;
        queryFaceKdTreeForBody(instance.faceTree, body.faceReach.low + half, lengthVec3(half),
                               instance.matrix, env.work.foundFaces);
        std::vector<uint32_t>& faces = env.work.sortedFaces;
        faces = env.work.foundFaces.list();
        std::ranges::sort(faces);
        for (const uint32_t face : faces) {
            const LevelFace placed = placedFace(instance, number, face);
            if (placed.bounds.touches(body.faceReach)) body.nearFaces.push_back(placed);
        }
    }
}

// A ball on a floor also reaches the rims of the triangles around the one under it, and these
// would throw it sideways. They lie in or behind the plane in which it touches a nearer one.
void dropHiddenContacts(PhysicContacts& contacts, size_t first) {
    constexpr float inPlane = 1e-4f;
    const auto onSurface = [](const PhysicContact& c) { return c.point + c.normal * c.depth; };
    for (size_t kept = first; kept < contacts.size(); ++kept) {
        const auto rest = contacts.begin() + ptrdiff_t(kept);
        std::iter_swap(rest,
                       std::ranges::max_element(rest, contacts.end(), {}, &PhysicContact::depth));
        const auto isHidden = [&, nearest = *rest](const PhysicContact& contact) {
            const Vec3 at = onSurface(contact);
            const float rounding = 2e-7f * lengthVec3(at);
            return dotVec3(at - onSurface(nearest), nearest.normal) < inPlane + rounding;
        };
        contacts.erase(std::remove_if(rest + 1, contacts.end(), isHidden), contacts.end());
    }
}

void testMeshTriangle(const LevelFace& face, const PhysicBody& body, float margin,
                      std::vector<Vec3>& worldPositions, PhysicContacts& contacts) {
    const auto overlap = overlapBoxTriangle(face, body.box, margin);
    if (!overlap) return;
    const PropMesh& mesh = *body.prop->meshObject;
    if (worldPositions.empty())
        for (const Vec3 position : mesh.positions)
            worldPositions.push_back(transformPointMatrix4(position, body.worldMatrix));
    for (const EdgeEntry& edge : mesh.edges) {
        auto contact =
            testEdgeTriangle(face, worldPositions[edge.a], worldPositions[edge.b], margin);
        if (!contact) continue;
        // The end of an edge that hangs over the rim of a table is far below it, but not in it.
        contact->depth = std::min(contact->depth, overlap->depth);
        contacts.push_back(*contact);
    }
}

void testFaces(EnvPhysic& env, const PhysicBody& body, std::span<const LevelFace> faces,
               PhysicContacts& contacts) {
    const Prop& prop = *body.prop;
    const float margin = env.collisionMargin;
    const size_t first = contacts.size();
    env.work.positions.clear();
    for (const LevelFace& face : faces) {
        if (!face.bounds.touches(body.bounds)) continue;
        if (prop.shapeType == PropShapeType::box) {
            testBoxTriangle(face, body.box, margin, contacts);
        } else if (prop.shapeType == PropShapeType::mesh) {
            testMeshTriangle(face, body, margin, env.work.positions, contacts);
        } else if (prop.shapeType == PropShapeType::sphere) {
            if (const auto contact = testSphereTriangle(face, prop.position, prop.radius, margin))
                contacts.push_back(*contact);
        }
    }
    if (prop.shapeType != PropShapeType::sphere) thinOutContacts(contacts, first);
}

std::span<const LevelFace> facesOf(const PhysicBody& body, uint32_t instance) {
    return {std::ranges::lower_bound(body.nearFaces, instance, {}, &LevelFace::instance),
            std::ranges::upper_bound(body.nearFaces, instance, {}, &LevelFace::instance)};
}

} // namespace

void findLevelContacts(EnvPhysic& env, uint32_t number, PhysicContacts& contacts) {
    PhysicBody& body = env.bodies[number];
    renewNearFaces(env, body);
    const size_t firstOfBody = contacts.size();
    for (size_t next = 0; next < body.nearFaces.size();) {
        const uint32_t instance = body.nearFaces[next].instance;
        const auto faces = facesOf(body, instance);
        next += faces.size();
        const size_t first = contacts.size();
        testFaces(env, body, faces, contacts);
        for (PhysicContact& contact : std::span(contacts).subspan(first)) {
            contact.body = number;
            contact.other = instance;
        }
    }
    if (body.prop->shapeType == PropShapeType::sphere) dropHiddenContacts(contacts, firstOfBody);
}

bool testPropAgainstInstance(EnvPhysic& env, uint32_t number, uint32_t instance) {
    PhysicBody& body = env.bodies[number];
    renewNearFaces(env, body);
    env.work.trial.clear();
    testFaces(env, body, facesOf(body, instance), env.work.trial);
    return !env.work.trial.empty();
}

} // namespace korvane
