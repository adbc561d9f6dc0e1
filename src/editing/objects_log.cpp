#include "editing/objects_log.h"

#include <cstdio>

#include "platform/files.h"
#include "platform/plain_text.h"

namespace korvane {
namespace {

void describeMesh(std::string& log, const Object& object) {
    char line[384]; // the largest float has 44 characters
    int number = 0;
    for (const Vertex& vertex : object.vertices) {
        const Vec3 at = vertex.localPosition, normal = vertex.normal;
        std::snprintf(line, sizeof line, "[%d]: v:%3.3f %3.3f %3.3f N:%3.3f %3.3f %3.3f\n",
                      number++, at.x, at.y, at.z, normal.x, normal.y, normal.z);
        log += line;
    }
    number = 0;
    for (const Face& face : object.faces) {
        std::snprintf(
            line, sizeof line, "[%d]: %d %d %d, nt: %d, nl: %d, nlv: %d, nt2: %d, tag: %d\n",
            number++, int(face.indices[0]), int(face.indices[1]), int(face.indices[2]),
            face.texture, int(face.lightmap), int(face.lightmapCell), face.texture2, int(face.tag));
        log += line;
    }
}

} // namespace

Result<void> dumpObjectsLog(const Scene& scene, const std::string& path) {
    std::string log;
    int number = 0;
    for (const auto& object : scene.worldObjects) {
        log += "**** Object " + std::to_string(number++) + " ****\nObject\n------\n";
        describeMesh(log, *object);
        if (!object->part) continue;
        log += "World Part\n----------\n";
        describeMesh(log, *object->part);
    }
    return writeFile(path, bytesOfText(log));
}

} // namespace korvane
