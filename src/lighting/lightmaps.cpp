#include "lighting/lightmaps.h"

#include <algorithm>

#include "core/light.h"
#include "core/object_geometry.h"
#include "core/object_kinds.h"
#include "lighting/light_slots.h"
#include "lighting/lit_parts.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float fadeStart = 0.7f;     // of the light radius
constexpr float maxIntensity = 1e6f;  // of a light without attenuation, or one on the texel
constexpr double sampleLift = 1e-3;   // off the face, so that a wall behind it does not count
constexpr float sampleSpread = 0.25f; // texels
constexpr float filterRayLength = 100;
constexpr float flattestSlope = 0.95f; // of light on relief; horizons begin at 1

Vec3 tinted(Vec3 a, Vec3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }

// What is no number becomes 0.
uint8_t byteOf(float value) { return uint8_t(std::min(std::max(0.0f, value), 255.0f)); }

bool isUnderwater(const Object& object) {
    return object.name.find("UNDERWATER") != std::string::npos;
}

// How high a face lies over the rectangle of its patch.
struct Slant {
    float start = 0;
    Vec2 rise;

    explicit Slant(const TexturedFace& face) {
        const auto& [a, b, c] = face.corners;
        const Vec2 toB = b - a, toC = c - a;
        const float toB1 = face.heights[1] - face.heights[0],
                    toC1 = face.heights[2] - face.heights[0], area = toB.x * toC.y - toB.y * toC.x;
        if (std::abs(area) > 1e-9f)
            rise = Vec2{toB1 * toC.y - toC1 * toB.y, toC1 * toB.x - toB1 * toC.x} / area;
        start = face.heights[0] - rise.x * a.x - rise.y * a.y;
    }
    float heightAt(Vec2 place) const { return start + rise.x * place.x + rise.y * place.y; }
};

// The number of the face that covers each texel, or lies nearest to it.
std::vector<uint32_t> facesOfTexels(std::span<const TexturedFace> faces, int side) {
    std::vector<uint32_t> faceOf(size_t(side) * side);
    std::vector<float> depths(faceOf.size(), -INFINITY); // into that face
    const float last = float(side - 1);
    const auto toTexel = [&](float place) { return int(std::clamp(place * last, 0.0f, last)); };
    for (uint32_t f = 0; f < faces.size(); ++f) {
        const auto& [a, b, c] = faces[f].corners;
        const auto [left, right] = std::minmax({a.x, b.x, c.x});
        const auto [top, bottom] = std::minmax({a.y, b.y, c.y});
        const TriangleCorners corners{Vec3{a.x, a.y}, Vec3{b.x, b.y}, Vec3{c.x, c.y}};
        for (int y = toTexel(top); y <= std::min(toTexel(bottom) + 1, side - 1); ++y)
            for (int x = toTexel(left); x <= std::min(toTexel(right) + 1, side - 1); ++x) {
                const auto weights =
                    weightsInTriangle(corners, {float(x) / last, float(y) / last, 0});
                const float depth = *std::ranges::min_element(weights);
                const size_t texel = size_t(y) * side + x;
                if (depth > depths[texel]) depths[texel] = depth, faceOf[texel] = f;
            }
    }
    return faceOf;
}

Vec3 baseColourOf(const Scene& scene, const Object& object) {
    return isUnderwater(object) ? Vec3{} : rgbOf(scene.ambientColor);
}

float intensityOf(const Scene& scene, const Light& light, float distance) {
    const float radius = scene.lightRadius;
    if (distance > light.range || distance >= radius) return 0;
    const float attenuation = light.attenuation * scene.lightAttenuationFactor;
    const float intensity = 1 / std::max(attenuation * distance, 1 / maxIntensity);
    const float faded = (distance - fadeStart * radius) / ((1 - fadeStart) * radius);
    return faded > 0 ? intensity * (1 - std::sqrt(faded)) : intensity;
}

Vec3 texelOf(const TextureSlot& texture, Vec2 uv) {
    const auto wrapped = [](float place, uint32_t size) {
        const float texel = std::fmod(std::trunc(place * float(size)), float(size));
        return texel > 0 ? size_t(texel) : texel < 0 ? size_t(texel + float(size)) : 0;
    };
    const size_t at = wrapped(uv.y, texture.height) * texture.width + wrapped(uv.x, texture.width);
    if (4 * at >= texture.pixels.size()) return {1, 1, 1};
    const uint8_t* texel = &texture.pixels[4 * at];
    return {texel[0] / 255.0f, texel[1] / 255.0f, texel[2] / 255.0f};
}

} // namespace

Incidence incidenceOf(const Scene& scene, int light, Point3 point) {
    if (light == dayLight) return {rgbOf(scene.dayLightColor), -scene.dayLightDirection};
    const Light& lamp = scene.lights[light];
    const Vec3 toLight = toVec3(toPoint3(lamp.position) - point);
    const float distance = lengthVec3(toLight);
    if (!(distance > 0)) return {};
    return {lamp.colour * intensityOf(scene, lamp, distance), toLight / distance};
}

class LightmapPainter::CellPainter {
public:
    CellPainter(const LightmapPainter& painter, const Object& object, LightmapCell& cell)
        : painter_(painter), scene_(painter.scene_), object_(object), cell_(cell),
          base_(baseColourOf(scene_, object)),
          dayColour_(rgbOf(isUnderwater(object) ? scene_.ambientFactors : scene_.dayLightColor)),
          step_(1.0f / float(std::max(cell.side - 1, 1))),
          plants_(painter.vegetalMask_.plantsNear(object)) {
        const LightmapPatchFrame& frame = cell.frame;
        const Placement placement = composePlacement(object);
        origin_ = transformPoint3(toPoint3(frame.origin), placement.positions);
        du_ = transformPoint3(toPoint3(frame.uEnd), placement.positions) - origin_;
        dv_ = transformPoint3(toPoint3(frame.vEnd), placement.positions) - origin_;
        normal_ = transformDirectionMatrix4(frame.normal, placement.normals);
        if (object.attribute != kindInterior) normal_ = -normal_;
        for (const TexturedFace& face : cell.faces)
            directions_.push_back(
                {transformDirectionMatrix4(face.directions.u, placement.normals),
                 transformDirectionMatrix4(face.directions.v, placement.normals)});
        if (directions_.size() > 1 && cell.side > 1) faceOf_ = facesOfTexels(cell.faces, cell.side);
        findHeights();
    }

    void paint() {
        cell_.texels.resize(size_t(entriesPerCell + 1) * cell_.side * cell_.side * 4);
        if (scene_.shadowsInLightmap) findHidden();
        // With more lights than layers it is black where none falls, which takes a further entry.
        if (isUnderwater(object_) && object_.lightIndices[layeredSlotCount] != noLight)
            cell_.litSlots |= 1u << lightSlotCount;
        for (int y = 0; y < cell_.side; ++y)
            for (int x = 0; x < cell_.side; ++x) paintTexel(x, y);
    }

private:
    void findHeights() {
        if (faceOf_.empty()) return;
        for (const TexturedFace& face : cell_.faces) {
            const auto [low, high] = std::ranges::minmax(face.heights);
            lowest_ = std::min(lowest_, low), highest_ = std::max(highest_, high);
            slants_.emplace_back(face);
        }
        if (highest_ - lowest_ < float(sampleLift)) return slants_.clear();
        up_ = normalizePoint3(crossPoint3(du_, dv_));
        // Half a texel farther another face may lie so much higher.
        constexpr double steepest = 0.05;
        lift_ += steepest * step_ * std::max(lengthPoint3(du_), lengthPoint3(dv_));
    }

    Point3 pointAt(Vec2 place) const {
        const Point3 point = origin_ + du_ * place.x + dv_ * place.y;
        if (slants_.empty()) return point;
        const float last = float(cell_.side - 1);
        const auto texel = [&](float at) {
            return size_t(std::clamp(at, 0.0f, 1.0f) * last + 0.5f);
        };
        const Slant& slant = slants_[faceOf_[texel(place.y) * cell_.side + texel(place.x)]];
        return point + up_ * std::clamp(slant.heightAt(place), lowest_, highest_);
    }
    Point3 pointOver(Vec2 place) const { return pointAt(place) + toPoint3(normal_) * lift_; }

    // Else by the lightmap.
    bool isShadowCutIntoMesh(int slot) const {
        return !scene_.shadowsInLightmap && slot < layeredSlotCount;
    }

    struct Sample {
        Point3 point;
        float weight;
    };

    // Never on the border of the cell, where the next wall stands.
    Point3 sampleAt(Vec2 place) const {
        const float border = sampleSpread * step_;
        const auto within = [&](float at) { return std::clamp(at, border, 1 - border); };
        return pointOver({within(place.x), within(place.y)});
    }

    // 0 to 1.
    template <class IsLit>
    float shareOfSamples(const IsLit& isLit) const {
        float lit = 0, all = 0;
        for (const auto& [point, weight] : samples_) {
            all += weight;
            if (isLit(point)) lit += weight;
        }
        return all > 0 ? lit / all : 0;
    }

    // A shadow that is cut into the mesh only turns the relief, so one sample does for it.
    float litShare(int slot, Vec2 place) const {
        const ShadowBspSet& set = painter_.shadows_.of(object_.lightIndices[slot]);
        if (isShadowCutIntoMesh(slot)) return isPointLitByShadowBsp(set, sampleAt(place));
        return shareOfSamples([&](Point3 point) { return isPointLitByShadowBsp(set, point); });
    }

    // Of the day light.
    float shareBetweenPlants() const {
        if (plants_.empty()) return 1;
        return shareOfSamples([&](Point3 point) {
            return !painter_.vegetalMask_.isShadowed(toVec3(point), plants_);
        });
    }

    Incidence lightAt(int32_t number, Vec2 place) const {
        if (number == dayLight) return {dayColour_, -scene_.dayLightDirection};
        return incidenceOf(scene_, number, pointAt(place));
    }

    Vec3 filteredByPanes(Vec3 daylight, Vec2 place) const {
        if (painter_.panes_.empty()) return daylight;
        const Vec3 point = toVec3(pointOver(place));
        return tinted(daylight, painter_.filterDaylightThroughBumpFaces(point));
    }

    // Relief multiplies the light of the layers. So that a flat face takes just that light, the way
    // is stored as a slope, with 1 along the normal, and every light bends it by what it brings.
    Vec3 packedWay(Vec3 way, size_t texel) const {
        const TextureDirections& texture = directions_[faceOf_.empty() ? 0 : faceOf_[texel]];
        const float height = dotVec3(way, normal_);
        Vec2 slope = Vec2{dotVec3(way, texture.u), dotVec3(way, texture.v)} / height;
        const float length = lengthVec2(slope);
        if (!(height > 0 && length > 0)) slope = {};
        if (length > flattestSlope) slope = slope * (flattestSlope / length);
        return {128 - 127 * slope.x, 128 - 127 * slope.y, 255};
    }

    void paintTexel(int x, int y) {
        const Vec2 place = takeSamples(x, y);
        std::array<Vec3, allLayers + 1> layers{base_};
        std::array<Vec3, layeredSlotCount> layered;
        Vec3 way = normal_ * brightnessOf(base_);
        for (int slot = 0; slot < (scene_.singleLightSlot ? 1 : lightSlotCount); ++slot) {
            const int32_t number = object_.lightIndices[slot];
            if (number == noLight) continue;
            Incidence light = lightAt(number, place);
            const float height = dotVec3(light.way, normal_);
            if (!(height > 0) || light.colour == Vec3{}) continue;
            const float share = litShare(slot, place);
            if (share > 0) cell_.litSlots |= 1u << slot;
            if (number == dayLight && share > 0)
                light.colour = filteredByPanes(light.colour, place) * shareBetweenPlants();
            (slot < layeredSlotCount ? layered[slot] : layers[0]) +=
                light.colour * (isShadowCutIntoMesh(slot) ? height : height * share);
            way += light.way * (brightnessOf(light.colour) * share);
        }
        for (int slot = 0; slot < layeredSlotCount; ++slot)
            for (int without = 0; without < 1 << slot; ++without)
                layers[without | 1 << slot] = layers[without] + layered[slot];

        const size_t at = size_t(y) * cell_.side + x;
        const auto write = [&](uint32_t entry, Vec3 value, uint8_t alpha) {
            uint8_t* texel = &cell_.texels[4 * (size_t(entry) * cell_.side * cell_.side + at)];
            for (int k = 0; k < 3; ++k) texel[k] = byteOf(value[k]);
            texel[3] = alpha;
        };
        for (uint32_t layer = 1; layer <= allLayers; ++layer)
            write(entryOfLayer(layer), layers[layer] * 255, 255);
        write(directionEntry, packedWay(way, at), 128);
        write(entriesPerCell, layers[0] * 255, 255);
    }

    // Within a body, where no shadow falls, or under the floor of a room.
    bool isHidden(Point3 point) const {
        const Vec3 place = toVec3(point);
        if (object_.attribute != kindInterior &&
            painter_.isOnRoom(place, normal_ * float(lift_ + sampleLift)))
            return true;
        int bodies = 0;
        for (const Vec3 way :
             {normal_, toVec3(normalizePoint3(du_)), toVec3(normalizePoint3(dv_))}) {
            const Surroundings around = painter_.surroundingsOf(place, way);
            if (around == Surroundings::air) return false;
            bodies += around == Surroundings::body;
            if (bodies == 2) break;
        }
        return bodies > 0;
    }

    // The grid has two samples in each texel, each way.
    int gridSide() const { return 2 * cell_.side; }
    size_t gridAt(int x, int y) const { return size_t(y) * gridSide() + x; }

    Point3 gridSample(int x, int y) const {
        return sampleAt(Vec2{float(x) - 0.5f, float(y) - 0.5f} * (step_ / 2));
    }

    // Of one row. With no wall between two that are alike, those between them are so too.
    void findHiddenBetween(int first, int last, int y) {
        if (last - first < 2) return;
        const bool isFirstHidden = isHidden_[gridAt(first, y)];
        if (isHidden_[gridAt(last, y)] == isFirstHidden &&
            !painter_.isWallBetween(toVec3(gridSample(first, y)), toVec3(gridSample(last, y)))) {
            for (int x = first + 1; x < last; ++x) isHidden_[gridAt(x, y)] = isFirstHidden;
            return;
        }
        const int middle = (first + last) / 2;
        isHidden_[gridAt(middle, y)] = isHidden(gridSample(middle, y));
        findHiddenBetween(first, middle, y);
        findHiddenBetween(middle, last, y);
    }

    void findHidden() {
        const int last = gridSide() - 1;
        isHidden_.resize(gridAt(0, last + 1));
        for (int y = 0; y <= last; ++y) {
            for (const int x : {0, last}) isHidden_[gridAt(x, y)] = isHidden(gridSample(x, y));
            findHiddenBetween(0, last, y);
        }
        if (std::ranges::find(isHidden_, true) == isHidden_.end()) isHidden_.clear();
    }

    // Only where the samples around a place differ does it have to be asked for itself.
    bool isHidden(Vec2 place) const {
        const auto before = [&](float at) {
            return std::clamp(int(std::floor(2 * at / step_ + 0.5f)), 0, gridSide() - 2);
        };
        const size_t at = gridAt(before(place.x), before(place.y)), below = at + gridSide();
        const bool first = isHidden_[at];
        if (isHidden_[at + 1] == first && isHidden_[below] == first &&
            isHidden_[below + 1] == first)
            return first;
        return isHidden(pointOver(place));
    }

    // Whether one of the samples in the texel, or as many around it, is hidden, or else seen.
    bool hasNear(int x, int y, int around, bool hidden) const {
        const int last = gridSide() - 1;
        for (int v = std::max(2 * y - around, 0); v <= std::min(2 * y + 1 + around, last); ++v)
            for (int u = std::max(2 * x - around, 0); u <= std::min(2 * x + 1 + around, last); ++u)
                if (isHidden_[gridAt(u, v)] == hidden) return true;
        return false;
    }

    // A texel takes the light of its own square. One that lies under a wall shows only beyond that,
    // and takes the light of all on which it shows. Gives the place for which it stands.
    Vec2 takeSamples(int x, int y) {
        const Vec2 own = Vec2{float(x), float(y)} * step_;
        samples_.clear();
        const bool isBesideWall = !isHidden_.empty() && hasNear(x, y, 1, true);
        if (isBesideWall && !hasNear(x, y, 2, false)) return own;
        const bool isUnderWall = isBesideWall && isHidden(own);
        const float reach = isUnderWall ? 1 : 0.5f; // texels
        const int rows = isUnderWall ? 6 : isBesideWall ? 4 : 2;
        const float slant = isBesideWall ? 1 / float(rows) : 0; // else a narrow shadow fits between

        Vec2 nearest = own;
        float most = 0;
        const auto inRow = [&](int row) { return float(2 * row + 1) / float(rows) - 1; };
        for (int i = 0; i < rows; ++i)
            for (int j = 0; j < rows; ++j) {
                const Vec2 offset =
                    Vec2{inRow(i) + slant * inRow(j), inRow(j) - slant * inRow(i)} * reach;
                const Vec2 place = own + offset * step_;
                if (std::min(place.x, place.y) < 0 || std::max(place.x, place.y) > 1) continue;
                if (isBesideWall && isHidden(place)) continue;
                // As strongly as the texel shows there.
                const float weight = (1 - std::abs(offset.x)) * (1 - std::abs(offset.y));
                samples_.push_back({pointOver(place), weight});
                if (weight > most) most = weight, nearest = place;
            }
        if (cell_.mesh) keepToMesh(own);
        return isUnderWall ? nearest : own;
    }

    // Beyond the outline of a wall or floor that is no rectangle may lie the next room, whose light
    // would shine in under the wall. A texel there takes that of the faces on which it shows, and
    // of those beside them that no wall parts from these.
    void keepToMesh(Vec2 own) {
        const auto faceAt = [&](Point3 point) -> const Face* {
            const Vec3 over = toVec3(point);
            const auto hit = cell_.mesh->nearest(over, over - normal_ * float(2 * lift_));
            return hit ? &object_.faces[hit->triangle] : nullptr;
        };
        const auto isOfCell = [&](const Face* face) {
            return face && face->lightmap == cell_.firstEntry;
        };
        const auto& [a, b, c] = cell_.faces[0].corners;
        const Vec3 middle = toVec3(pointOver((a + b + c) / 3));
        if (std::ranges::all_of(samples_, [&](const Sample& sample) {
                const Face* face = faceAt(sample.point);
                return isOfCell(face) ||
                       (face && !cell_.mesh->isBlocked(middle, toVec3(sample.point)));
            }))
            return;
        constexpr int rowsOfTexel = 4;
        std::vector<Sample> kept, beside;
        for (int reach = rowsOfTexel / 2; kept.empty() && reach <= rowsOfTexel; reach *= 2) {
            beside.clear();
            for (int i = -reach; i < reach; ++i)
                for (int j = -reach; j < reach; ++j) {
                    const Vec2 offset = Vec2{float(i) + 0.5f, float(j) + 0.5f} / float(rowsOfTexel);
                    const Vec2 place = own + offset * step_;
                    if (std::min(place.x, place.y) < 0 || std::max(place.x, place.y) > 1 ||
                        (!isHidden_.empty() && isHidden(place)))
                        continue;
                    const Point3 point = pointOver(place);
                    if (const Face* face = faceAt(point))
                        (isOfCell(face) ? kept : beside)
                            .push_back(
                                {point, (1 - std::abs(offset.x)) * (1 - std::abs(offset.y))});
                }
        }
        if (kept.empty()) return; // it hardly shows
        const Vec3 start = toVec3(kept[0].point);
        for (const Sample& sample : beside)
            if (!cell_.mesh->isBlocked(start, toVec3(sample.point))) kept.push_back(sample);
        samples_ = std::move(kept);
    }

    const LightmapPainter& painter_;
    const Scene& scene_;
    const Object& object_;
    LightmapCell& cell_;
    Vec3 base_, dayColour_;
    float step_; // from one texel to the next, where the cell goes from 0 to 1
    Point3 origin_, du_, dv_;
    Vec3 normal_;
    std::vector<TextureDirections> directions_; // in the world, of the faces of the cell
    std::vector<uint32_t> faceOf_;              // for each texel; empty when there is one
    std::vector<Slant> slants_;                 // of the faces of a patch that is not quite flat
    float lowest_ = 0, highest_ = 0;            // of these
    Point3 up_;
    double lift_ = sampleLift;
    std::vector<int> plants_;     // whose shadows may fall on it
    std::vector<bool> isHidden_;  // for each sample of the grid; empty when none is
    std::vector<Sample> samples_; // of the texel that is being painted
};

LightmapPainter::LightmapPainter(const Scene& scene, const SceneShadows& shadows)
    : scene_(scene), shadows_(shadows) {
    if (!scene.shadowsInLightmap) {
        if (scene.vegetalShadowsInLightmap) vegetalMask_ = VegetalMask(scene);
        return;
    }
    std::vector<std::vector<TriangleCorners>> trianglesOfObject(scene.worldObjects.size());
    std::vector<std::vector<Pane>> panesOf(trianglesOfObject.size());
    parallelFor(trianglesOfObject.size(), [&](size_t i) {
        const Object& object = *scene.worldObjects[i];
        if (object.attribute <= kindExterior) trianglesOfObject[i] = trianglesOf(object);
        for (const Face& face : object.faces)
            if (findEmittanceTexture(scene, face)) panesOf[i].push_back({&object, &face});
    });
    std::vector<TriangleCorners> triangles, bodies, rooms;
    for (size_t i = 0; i < trianglesOfObject.size(); ++i) {
        auto& all = scene.worldObjects[i]->attribute == kindInterior ? rooms : bodies;
        all.insert(all.end(), trianglesOfObject[i].begin(), trianglesOfObject[i].end());
        panes_.insert(panes_.end(), panesOf[i].begin(), panesOf[i].end());
    }
    for (const auto& [object, face] : panes_) triangles.push_back(cornersOfFace(*object, *face));
    paneTree_ = RayTree(triangles);
    bodyTree_ = RayTree(bodies);
    roomTree_ = RayTree(rooms);
}

// Bodies show their backs and rooms their fronts, so from within either one meets a front first.
LightmapPainter::Surroundings LightmapPainter::surroundingsOf(Vec3 point, Vec3 way) const {
    constexpr float reach = 1000, sameWall = 1e-3f / reach;
    const Vec3 end = point + way * reach;
    const auto body = bodyTree_.nearest(point, end);
    if (!body || !body->fromFront) return Surroundings::air;
    const auto room = roomTree_.nearest(point, end);
    if (!room || !room->fromFront || room->parameter > body->parameter + sameWall)
        return Surroundings::body;
    return room->parameter < body->parameter - sameWall ? Surroundings::air
                                                        : Surroundings::bodyOrRoom;
}

bool LightmapPainter::isWallBetween(Vec3 a, Vec3 b) const {
    return bodyTree_.isBlocked(a, b) || roomTree_.isBlocked(a, b);
}

bool LightmapPainter::isOnRoom(Vec3 point, Vec3 height) const {
    return roomTree_.isBlocked(point, point - height, RaySides::front);
}

Vec3 LightmapPainter::filterDaylightThroughBumpFaces(Vec3 point) const {
    std::vector<RayHit> hits;
    paneTree_.isBlocked(point, point - scene_.dayLightDirection * filterRayLength, RaySides::both,
                        [&](const RayHit& hit) { return hits.push_back(hit), false; });
    std::sort(hits.begin(), hits.end(), [](const RayHit& a, const RayHit& b) {
        return std::pair(a.parameter, a.triangle) < std::pair(b.parameter, b.triangle);
    });
    Vec3 colour{1, 1, 1};
    float last = -1;
    for (const RayHit& hit : hits) {
        // A ray through an edge meets both of its faces.
        if (hit.parameter - std::exchange(last, hit.parameter) < 1e-6f) continue;
        const auto [object, face] = panes_[hit.triangle];
        const std::array uvs{object->corner(*face, 0).uv, object->corner(*face, 1).uv,
                             object->corner(*face, 2).uv};
        const Vec2 uv =
            mixCorners(weightsInTriangle(cornersOfFace(*object, *face), hit.point), uvs);
        colour = tinted(colour, texelOf(*findEmittanceTexture(scene_, *face), uv));
    }
    return colour;
}

void LightmapPainter::computeWorldObjectLightmap(const Object& object, LightmapCell& cell) const {
    CellPainter(*this, object, cell).paint();
}

} // namespace korvane
