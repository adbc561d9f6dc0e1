// Saving and opening a large scene, beside what zlib needs for its records alone.
#include <malloc.h>
#include <zlib.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>

#include "../tools/must.h"
#include "compare.h"
#include "modelling/primitives.h"
#include "platform/files.h"
#include "platform/parallel.h"
#include "scene/file/scene_file.h"
#include "scene/lifecycle.h"

namespace korvane::bench {
namespace {

constexpr int objectCount = 2000;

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

size_t heapInUse() {
    const struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

// What the work takes at its most, as seen every millisecond, and what it keeps.
std::string memoryOf(const Work& work) {
    const size_t before = heapInUse();
    size_t peak = before;
    std::jthread watcher([&](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(1)))
            peak = std::max(peak, heapInUse());
    });
    work();
    watcher = {};
    const size_t after = heapInUse();
    return megabytes(std::max(peak, after) - before) + " at most, " + megabytes(after - before) +
           " afterwards";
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

    const auto openInEmptyScene = [&] {
        resetScene(theScene);
        open();
    };
    resetScene(theScene);
    measure("open them in an empty scene", openInEmptyScene, memoryOf(open));
    must(deleteFile(path));
    endWorld();
});

} // namespace
} // namespace korvane::bench
