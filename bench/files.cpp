// Saving and opening a large scene, beside what zlib needs for its records alone.
#include <malloc.h>
#include <zlib.h>

#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <string>
#include <type_traits>

#include "compare.h"
#include "modelling/primitives.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"

namespace korvane::bench {
namespace {

constexpr int objectCount = 2000;

template <class T>
T must(Result<T> result) {
    if (!result) {
        std::fprintf(stderr, "%s\n", result.reason().c_str());
        std::exit(1);
    }
    if constexpr (!std::is_void_v<T>) return *std::move(result);
}

// Rings of some 350 faces, no two alike.
size_t fillScene() {
    size_t faces = 0;
    for (int i = 0; i < objectCount; ++i) {
        Object ring = must(buildTorusMesh(2 + i * 0.001f, 1, 13 + (i % 4 == 0)));
        for (Vertex& vertex : ring.vertices)
            vertex.localPosition.y *= 1 + 0.2f * std::sin(i + vertex.localPosition.x);
        ring.position = {i % 50 * 8.0f, 0, i / 50 * 8.0f};
        faces += ring.faces.size();
        must(appendObject(theScene.worldObjects, std::move(ring)));
    }
    return faces;
}

std::string megabytes(size_t bytes) {
    char text[32];
    std::snprintf(text, sizeof text, "%.1f MB", bytes / 1e6);
    return text;
}

size_t memory(const std::string& kind) {
    std::ifstream status("/proc/self/status");
    size_t kilobytes = 0;
    for (std::string word; status >> word;)
        if (word == kind) status >> kilobytes;
    return kilobytes * 1024;
}

const Group files("files", [] {
    startWorld();
    must(initRenderDevice(theRenderDevice, 64, 48));
    resetScene(theScene);
    const size_t faces = fillScene();
    const std::string path = std::filesystem::temp_directory_path() / "korvane-bench.hov";
    must(writeSceneFile(theScene, path, {}));
    const auto open = [&] { must(installSceneFile(theScene, must(readSceneFile(path)))); };

    // A backup has the same records, and packs nothing.
    Bytes records = must(encodeSceneFile(theScene, {.form = SceneForm::backup})).bytes;
    Bytes packed(compressBound(records.size()));
    uLongf packedSize = 0;
    const auto pack = [&] {
        packedSize = packed.size();
        compress2(packed.data(), &packedSize, records.data(), records.size(), 6);
    };
    pack();
    const std::string what = "2,000 objects, " + std::to_string(faces / 1000) + ",000 faces";
    const std::string threads = std::to_string(parallelThreadCount()) + " threads against 1; ";

    compare(
        "save " + what, "zlib 6", [&] { must(writeSceneFile(theScene, path, {})); }, pack,
        threads + "ours to the disk; " + megabytes(must(readFile(path)).size()) + " against " +
            megabytes(packedSize) + " from " + megabytes(records.size()) + "; aim 2");
    compare(
        "open " + what, "zlib", open,
        [&] {
            uLongf size = records.size();
            uncompress(records.data(), &size, packed.data(), packedSize);
        },
        threads + "ours with normals, zlib only unpacks; aim 0.33");
    measure("the wait for a backup of them",
            [] { keep(encodeSceneFile(theScene, {.form = SceneForm::backup})); });

    // The peak is measured from an empty scene whose memory has gone back to the system.
    resetScene(theScene);
    malloc_trim(0);
    std::ofstream("/proc/self/clear_refs") << 5;
    const size_t before = memory("VmRSS:");
    open();
    const size_t peak = memory("VmHWM:") - before;
    malloc_trim(0);
    measure("open them in place of themselves", open,
            "into an empty scene " + megabytes(peak) + " at most, " +
                megabytes(memory("VmRSS:") - before) + " afterwards");
    must(deleteFile(path));
    endWorld();
});

} // namespace
} // namespace korvane::bench
