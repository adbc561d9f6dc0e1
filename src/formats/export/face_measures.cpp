#include "formats/export/face_measures.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "core/triangle.h"
#include "platform/files.h"
#include "platform/formatted.h"

namespace korvane {
namespace {

double degreesBetween(Vec3 a, Vec3 b) {
    const double cosine = std::clamp(dotVec3(normalizeVec3(a), normalizeVec3(b)), -1.0f, 1.0f);
    return std::acos(cosine) * 180 / std::numbers::pi_v<float>;
}

} // namespace

Result<void> writeFaceMeasureList(const std::string& path, const ExportedScene& scene) {
    std::string text;
    for (const Object* object : scene.worldObjects) {
        text += "Name object: [" + object->name + "]\r\n";
        for (uint32_t n = 0; n < object->faceCount(); ++n) {
            const auto [a, b, c] = cornersOfFace(*object, object->faces[n], &Vertex::localPosition);
            text += formatted("[Face n\260%u] l1=%3.3f l2=%3.3f l3=%3.3f "
                              "a1\260=%3.3f a2\260=%3.3f a3\260=%3.3f\r\n",
                              n, lengthVec3(b - a), lengthVec3(c - b), lengthVec3(a - c),
                              degreesBetween(b - a, c - a), degreesBetween(c - b, a - b),
                              degreesBetween(a - c, b - c));
        }
    }
    return writeFile(path, Bytes(text.begin(), text.end()));
}

} // namespace korvane
