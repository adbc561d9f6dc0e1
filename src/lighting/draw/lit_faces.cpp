#include "lighting/draw/lit_faces.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace korvane {
namespace {

// Where the corner of a face lies on the picture that the light throws, from -0.5 to 0.5 each way,
// and how high the light stands over it.
struct ThrownCorner {
    float u = 0, v = 0, height = 0;
    bool isSure = false; // else it lacks a normal, or may have its tangent from another side
};

// Beyond two sides of the picture a narrow trace of light goes on.
bool staysDark(const ThrownCorner& a, const ThrownCorner& b, const ThrownCorner& c) {
    constexpr float side = 0.51f, trace = 0.1f, hair = 0.01f;
    if (!a.isSure || !b.isSure || !c.isSure) return false;
    const auto [left, right] = std::minmax({a.u, b.u, c.u});
    const auto [top, bottom] = std::minmax({a.v, b.v, c.v});
    return std::max({a.height, b.height, c.height}) < -hair || right < -side || bottom < -side ||
           (left > side && (top > trace || bottom < -trace)) ||
           (top > side && (left > trace || right < -trace));
}

bool onlyTurns(const Matrix4& placement) {
    constexpr float tolerance = 1e-3f;
    const auto axis = [&](int row) {
        return Vec3{placement(row, 0), placement(row, 1), placement(row, 2)};
    };
    return lengthVec3(crossVec3(axis(0), axis(1)) - axis(2)) < tolerance &&
           std::abs(lengthVec3(axis(0)) - 1) < tolerance &&
           std::abs(lengthVec3(axis(1)) - 1) < tolerance;
}

// All along the axes of the object.
class ThrownLight {
public:
    ThrownLight(const Matrix4& placement, const RenderLight& light)
        : scale_(0.1f * light.attenuation) {
        const Vec3 offset = light.position - transformPointMatrix4({}, placement);
        for (int row = 0; row < 3; ++row)
            place_[row] =
                dotVec3(offset, {placement(row, 0), placement(row, 1), placement(row, 2)});
    }

    // `way` is the one in which u of the texture grows.
    ThrownCorner at(Vec3 position, Vec3 normal, Vec3 way) const {
        constexpr float steepest = 0.89f, doubt = 1e-3f;
        const Vec3 offset = position - place_;
        const float height = -dotVec3(normal, offset), along = dotVec3(normal, way);
        const float scale = scale_ * (1 + std::abs(height)) / std::sqrt(1 - along * along);
        return {scale * (dotVec3(offset, way) + along * height),
                scale * dotVec3(offset, crossVec3(normal, way)), height,
                std::abs(dotVec3(normal, normal) - 1) < doubt && std::abs(along) < steepest};
    }

private:
    float scale_;
    Vec3 place_;
};

Vec3 fieldAt(const uint8_t* bytes) {
    Vec3 field;
    std::memcpy(&field, bytes, sizeof field);
    return field;
}

// As the effect unpacks it.
Vec3 wayAt(const uint8_t* colour) {
    const auto channel = [&](int k) { return float(colour[k]) / 255 - 0.5f; };
    return normalizeVec3({channel(2), channel(1), channel(0)});
}

} // namespace

std::vector<ContainerPart> partsInReach(const VertexBufferContainer& container,
                                        const Matrix4& placement, const RenderLight& light) {
    constexpr uint32_t longestGap = 3 * 8;
    if (!onlyTurns(placement)) return container.parts;
    const ThrownLight thrown(placement, light);
    std::vector<ThrownCorner> corners(container.vertexCount);
    const VertexLayout& layout = container.layout;
    const uint8_t* vertex = container.vertexBuffer->lock().data();
    for (ThrownCorner& corner : corners) {
        corner = thrown.at(fieldAt(vertex), fieldAt(vertex + layout.normal),
                           wayAt(vertex + layout.colour));
        vertex += layout.stride;
    }
    const auto* indices = reinterpret_cast<const uint32_t*>(container.indexBuffer->lock().data());
    std::vector<ContainerPart> lit;
    for (const ContainerPart& part : container.parts) {
        bool hasRun = false;
        for (uint32_t i = part.firstIndex; i < part.endIndex; i += 3) {
            if (staysDark(corners[indices[i]], corners[indices[i + 1]], corners[indices[i + 2]]))
                continue;
            if (!hasRun || i > lit.back().endIndex + longestGap) {
                lit.push_back(part);
                lit.back().firstIndex = i;
                hasRun = true;
            }
            lit.back().endIndex = i + 3;
        }
    }
    return lit;
}

} // namespace korvane
