#include "lighting/lightmap_cells.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "core/object_kinds.h"
#include "lighting/light_slots.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float quarterSizeArea = 6.25f, halfSizeArea = 36;
constexpr size_t texelsPerPage = lightmapPageSize * lightmapPageSize;
constexpr size_t maxAtlasTexels = 16'384 * texelsPerPage; // a gigabyte

int sizeOf(const LightmapPatchFrame& frame, bool downsamples) {
    const float area =
        lengthVec3(frame.uEnd - frame.origin) * lengthVec3(frame.vEnd - frame.origin);
    if (!(area > 0 && lengthVec3(frame.normal) > 0.5f)) return 0;
    if (!downsamples) return 4;
    return area < quarterSizeArea ? 1 : area < halfSizeArea ? 2 : 4;
}

bool runAlike(const TextureDirections& a, const TextureDirections& b) {
    constexpr float cosineOfSame = 0.9999f;
    return dotVec3(a.u, b.u) > cosineOfSame && dotVec3(a.v, b.v) > cosineOfSame;
}

bool liesFlat(const TexturedFace& face) {
    constexpr float flat = 5e-4f;
    return std::ranges::all_of(face.heights, [](float height) { return std::abs(height) < flat; });
}

float areaOf(std::span<const TexturedFace> faces) {
    float area = 0;
    for (const TexturedFace& face : faces) {
        const auto& [a, b, c] = face.corners;
        const Vec2 toB = b - a, toC = c - a;
        area += std::abs(toB.x * toC.y - toB.y * toC.x) / 2;
    }
    return area;
}

void findTexturedFaces(MappedObject& mapped) {
    const Object& mesh = mapped.mesh;
    for (const Face& face : mesh.faces) {
        const LightmapPatchFrame& frame = mapped.cells[face.tag].frame;
        const Vec3 up =
            normalizeVec3(crossVec3(frame.uEnd - frame.origin, frame.vEnd - frame.origin));
        TexturedFace& textured = mapped.cells[face.tag].faces.emplace_back();
        for (int k = 0; k < 3; ++k) {
            const Vertex& corner = mesh.corner(face, k);
            textured.corners[k] = corner.lightmapUv;
            textured.heights[k] = dotVec3(corner.localPosition - frame.origin, up);
        }
        textured.directions = textureDirections(mesh, face);
    }
    constexpr float nearlyAll = 0.999f;
    for (LightmapCell& cell : mapped.cells) {
        cell.hasGaps = !cell.faces.empty() && areaOf(cell.faces) < nearlyAll;
        if (std::ranges::all_of(cell.faces, [&](const TexturedFace& face) {
                return liesFlat(face) && runAlike(face.directions, cell.faces[0].directions);
            }))
            cell.faces.resize(std::min<size_t>(cell.faces.size(), 1));
    }
}

bool takeOverEntries(MappedObject& mapped, const LightmapAtlas& atlas, const Object& oldPart) {
    std::set<uint32_t> firstEntries;
    for (const Face& face : oldPart.faces)
        if (face.lightmapCell > entriesPerCell)
            firstEntries.insert(face.lightmapCell - directionEntry);
    auto first = firstEntries.begin();
    for (LightmapCell& cell : mapped.cells) {
        if (cell.size == 0) continue;
        if (first == firstEntries.end() ||
            size_t(*first) + entriesPerCell > atlas.lightmapEntries.size())
            return false;
        cell.firstEntry = *first++;
        for (int k = 0; k < entriesPerCell; ++k)
            if (atlas.lightmapEntries[cell.firstEntry + k].side != cell.side) return false;
    }
    return first == firstEntries.end();
}

} // namespace

MappedObject mapWorldObject(const Object& object, int wholeSide, bool downsamples) {
    MappedObject mapped{duplicateObject(object), {}};
    mapped.mesh.worldBox = object.worldBox;
    for (const LightmapPatchFrame& frame : mapLightmapPatches(mapped.mesh)) {
        const int size = sizeOf(frame, downsamples);
        mapped.cells.push_back({.frame = frame, .size = size, .side = size * wholeSide / 4});
    }
    findTexturedFaces(mapped);
    std::vector<bool> isFitted(mapped.mesh.vertices.size());
    for (const Face& face : mapped.mesh.faces) {
        const float side = float(mapped.cells[face.tag].side);
        for (const uint32_t index : face.indices) {
            if (isFitted[index]) continue;
            isFitted[index] = true;
            Vec2& uv = mapped.mesh.vertices[index].lightmapUv;
            uv = side > 0 ? (uv * (side - 1) + Vec2{0.5f, 0.5f}) / side : Vec2{0.5f, 0.5f};
        }
    }
    return mapped;
}

void findFacesBesideCells(MappedObject& mapped) {
    // Beside a body is only the air that the same light shines through.
    if (mapped.mesh.attribute != kindInterior ||
        std::ranges::none_of(mapped.cells, &LightmapCell::hasGaps))
        return;
    const RayTree mesh(trianglesOf(mapped.mesh, &Vertex::worldPosition));
    for (LightmapCell& cell : mapped.cells)
        if (cell.hasGaps) cell.mesh = mesh;
}

MappedObject mapWithoutLightmaps(const Object& object) {
    MappedObject mapped{duplicateObject(object), std::vector<LightmapCell>(1)};
    setAllFaceTags(mapped.mesh, 0);
    for (Vertex& vertex : mapped.mesh.vertices) vertex.lightmapUv = {0.5f, 0.5f};
    return mapped;
}

bool hasLightmaps(const MappedObject& mapped) {
    return std::ranges::any_of(mapped.cells,
                               [](const LightmapCell& cell) { return cell.size > 0; });
}

Result<void> allocateLightmapCells(MappedObject& mapped, LightmapAtlas& atlas,
                                   const Object* oldPart) {
    if (oldPart && takeOverEntries(mapped, atlas, *oldPart)) return {};
    size_t texels = atlas.lightmapTable.size() * texelsPerPage;
    for (const LightmapCell& cell : mapped.cells) texels += entriesPerCell * cell.side * cell.side;
    if (texels > maxAtlasTexels)
        return refused("There is no room for more lightmaps of this size. A smaller one helps.");

    for (LightmapCell& cell : mapped.cells) {
        for (int k = 0; k < entriesPerCell && cell.size > 0; ++k) {
            const auto entry = allocateLightmapCell(atlas, cell.size);
            if (!entry) return entry.refusal();
            if (k == 0) cell.firstEntry = uint32_t(*entry);
        }
    }
    return {};
}

void allocateRestEntries(std::span<const MappedObject> objects, LightmapAtlas& atlas) {
    constexpr int smallest = 1;
    for (const MappedObject& mapped : objects)
        for (const LightmapCell& cell : mapped.cells) {
            const uint32_t number = cell.firstEntry + directionEntry;
            if (cell.litSlots >> layeredSlotCount == 0 || atlas.restEntries.contains(number) ||
                atlas.lightmapTable.size() * texelsPerPage >= maxAtlasTexels)
                continue;
            if (const auto entry = allocateLightmapCell(atlas, cell.size))
                atlas.restEntries[number] = uint32_t(*entry);
        }
    while (atlas.lightmapLane != 0 && allocateLightmapCell(atlas, smallest)) {
    }
}

void assignLightmapEntries(MappedObject& mapped) {
    for (Face& face : mapped.mesh.faces) {
        face.lightmap = mapped.cells[face.tag].firstEntry;
        face.lightmapCell = face.lightmap + directionEntry;
        face.tag = 0;
        face.group = 0;
    }
}

void storeLightmapCells(std::span<const MappedObject> objects, LightmapAtlas& atlas) {
    // One thread to a page.
    struct Picture {
        int entry;
        ByteView texels;
    };
    std::vector<std::vector<Picture>> pages(atlas.lightmapTable.size());
    for (const MappedObject& object : objects) {
        for (const LightmapCell& cell : object.cells) {
            const size_t bytes = cell.texels.size() / (entriesPerCell + 1);
            if (bytes == 0) continue;
            const auto store = [&](uint32_t entry, int k) {
                pages[atlas.lightmapEntries[entry].page].push_back(
                    {int(entry), ByteView(cell.texels).subspan(k * bytes, bytes)});
            };
            for (int k = 0; k < entriesPerCell; ++k) store(cell.firstEntry + k, k);
            const auto rest = atlas.restEntries.find(cell.firstEntry + directionEntry);
            if (rest != atlas.restEntries.end()) store(rest->second, entriesPerCell);
        }
    }
    parallelFor(pages.size(), [&](size_t page) {
        for (const auto& [entry, texels] : pages[page])
            setLightmapEntryPixelsRGBA(atlas, entry, texels);
    });
}

} // namespace korvane
