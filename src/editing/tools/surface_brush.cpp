#include "editing/tools/surface_brush.h"

#include <algorithm>
#include <cmath>

#include "core/mesh_arrays.h"
#include "core/precision.h"
#include "core/weld_map.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr float softEdge = 0.7f; // the cosine: a column with eight sides is still round
constexpr float spill = 2;       // texels, where nothing else lies beside a face

Vec3 normalOf(const TriangleCorners& corners) {
    return normalizeVec3(crossVec3(corners[2] - corners[0], corners[1] - corners[0]));
}

float distanceToEdge(Vec3 point, Vec3 a, Vec3 b) {
    const Vec3 along = b - a;
    const float square = dotVec3(along, along);
    const float part =
        square > 0 ? std::clamp(dotVec3(point - a, along) / square, 0.0f, 1.0f) : 0.0f;
    return lengthVec3(a + along * part - point);
}

struct TexelRange {
    int begin, end;

    TexelRange within(TexelRange other) const {
        return {std::max(begin, other.begin), std::min(end, other.end)};
    }
};

// Those whose middles lie from one place to the other.
TexelRange texelsBetween(float low, float high) {
    constexpr float farthest = 1e8f;
    return {int(std::ceil(std::clamp(low - 0.5f, -farthest, farthest))),
            int(std::floor(std::clamp(high - 0.5f, -farthest, farthest))) + 1};
}

// Calls visit(texels) for those of a range that lie in a part of the picture or in a repeat of it.
template <class Visit>
void visitInPart(TexelRange range, TexelRange part, int size, Visit visit) {
    range.end = std::min(range.end, range.begin + size); // then the same texels come again
    int begin = part.begin + (range.begin - part.begin) / size * size;
    if (begin > range.begin) begin -= size;
    for (; begin < range.end; begin += size) {
        const TexelRange inPart = range.within({begin, begin + part.end - part.begin});
        if (inPart.begin < inPart.end) visit(inPart);
    }
}

// A face in the texels of its picture. Both ways between picture and surface are even.
class FaceOnPicture {
public:
    FaceOnPicture(const TriangleCorners& corners, const std::array<Vec2, 3>& uvs, Vec2 size)
        : origin_(corners[0]) {
        const Vec2 tile{std::floor(uvs[0].x), std::floor(uvs[0].y)}; // far repeats are the same
        for (int k = 0; k < 3; ++k)
            texels_[k] = {(uvs[k].x - tile.x) * size.x, (uvs[k].y - tile.y) * size.y};
        const Vec2 b = texels_[1] - texels_[0], c = texels_[2] - texels_[0];
        const double area = double(b.x) * c.y - double(b.y) * c.x;
        if (!(std::abs(area) > 1e-9) || !std::isfinite(area)) return;
        const Vec3 toB = corners[1] - corners[0], toC = corners[2] - corners[0];
        alongX_ = toB * float(c.y / area) - toC * float(b.y / area);
        alongY_ = toC * float(b.x / area) - toB * float(c.x / area);
        xx_ = dotVec3(alongX_, alongX_);
        xy_ = dotVec3(alongX_, alongY_);
        yy_ = dotVec3(alongY_, alongY_);
        square_ = xx_ * yy_ - xy_ * xy_;
        for (int k = 0; k < 3; ++k) {
            const Vec2 from = texels_[k], way = texels_[(k + 1) % 3] - from;
            const float length = std::hypot(way.x, way.y) * (area > 0 ? 1.0f : -1.0f);
            inwards_[k] = {-way.y / length, way.x / length};
        }
    }

    bool isShown() const { return square_ > 0 && std::isfinite(square_); }

    // Of a texel, in units, whatever its sides are. One that is drawn out far counts by its short
    // side, or a dab there would cover the object.
    float texelSide() const {
        const double sum = xx_ + yy_, difference = std::hypot(xx_ - yy_, 2 * xy_);
        const double shortSide = std::sqrt(2 * square_ / (sum + difference));
        return float(std::min(std::pow(square_, 0.25), 2 * shortSide));
    }

    Vec3 positionOf(Vec2 texel) const {
        return origin_ + alongX_ * (texel.x - texels_[0].x) + alongY_ * (texel.y - texels_[0].y);
    }

    Vec2 texelOf(Vec3 position) const {
        const double x = dotVec3(alongX_, position - origin_);
        const double y = dotVec3(alongY_, position - origin_);
        return texels_[0] +
               Vec2{float((yy_ * x - xy_ * y) / square_), float((xx_ * y - xy_ * x) / square_)};
    }

    // With a rim around them.
    TexelRange rows(float rim) const {
        const auto [low, high] = std::minmax({texels_[0].y, texels_[1].y, texels_[2].y});
        return texelsBetween(low - rim, high + rim);
    }

    // Of a row, those that lie inside with a rim.
    TexelRange columns(int row, float rim) const {
        float low = -INFINITY, high = INFINITY;
        for (int k = 0; k < 3; ++k) {
            const Vec2 inwards = inwards_[k];
            const float depth = rim + (float(row) + 0.5f - texels_[k].y) * inwards.y;
            const float edge = texels_[k].x - depth / inwards.x;
            if (inwards.x > 0) low = std::max(low, edge);
            if (inwards.x < 0) high = std::min(high, edge);
            if (inwards.x == 0 && depth < 0) return {0, 0};
        }
        return texelsBetween(low, high);
    }

    // Calls visit(row, columns, weightAt) for what a ball reaches beside the rows of the face; the
    // weight falls from 1 in the middle of the ball to 0 at its rim.
    template <class Visit>
    void visitReached(Vec3 middle, float radius, const BrushedPicture& picture, Visit visit) const {
        const Vec2 foot = texelOf(middle);
        const Vec3 above = positionOf(foot) - middle;
        const double slant = xy_ / xx_, acrossRows = square_ / xx_;
        const double left = double(radius) * radius - dotVec3(above, above);
        if (left <= 0) return;
        // Farther away the same texels come again.
        const float reach = std::min(float(std::sqrt(left / acrossRows)), float(picture.height()));
        const TexelRange reached =
            rows(spill).within(texelsBetween(foot.y - reach, foot.y + reach));
        for (int row = reached.begin; row < reached.end; ++row) {
            const double y = row + 0.5 - foot.y;
            const float nearest = float(foot.x - slant * y);
            const double rest = left - acrossRows * y * y;
            if (rest <= 0) continue;
            const float half = std::min(float(std::sqrt(rest / xx_)), float(picture.width()));
            const auto weightAt = [nearest, perTexel = float(xx_) / (radius * radius),
                                   fixed = float(1 - rest / (double(radius) * radius))](int x) {
                const float way = float(x) + 0.5f - nearest;
                const float weight = 1 - std::sqrt(way * way * perTexel + fixed);
                // Rounding must not take anything from the middle, or from what is half covered.
                constexpr float steps = 65536, almostAll = 0.999f;
                return weight > almostAll ? 1.0f : float(int(weight * steps + 0.5f)) / steps;
            };
            visit(row, texelsBetween(nearest - half, nearest + half), weightAt);
        }
    }

private:
    Vec3 origin_, alongX_, alongY_; // a step of one texel
    std::array<Vec2, 3> texels_, inwards_;
    double xx_ = 0, xy_ = 0, yy_ = 0, square_ = 0;
};

constexpr float onEdge = 0.01f; // a texel there belongs to both faces

void cover(const FaceOnPicture& face, Vec3 middle, float radius, BrushedPicture& picture) {
    face.visitReached(middle, radius, picture, [&](int y, TexelRange reached, auto weightAt) {
        const TexelRange inside = face.columns(y, onEdge).within(reached);
        const TexelRange around = face.columns(y, spill).within(reached);
        picture.addRun(inside.begin, inside.end, y, weightAt);
        const bool isCrossed = inside.begin < inside.end;
        for (int x = around.begin; x < around.end; ++x) {
            if (isCrossed && x == inside.begin) x = inside.end;
            if (x < around.end && !picture.isWorn(x, y)) picture.addRun(x, x + 1, y, weightAt);
        }
    });
}

std::array<Vec2, 3> uvsOf(const Object& object, const Face& face) {
    return {object.corner(face, 0).uv, object.corner(face, 1).uv, object.corner(face, 2).uv};
}

bool isCopy(const Object& object, const Object& other) {
    const auto isSameVertex = [](const Vertex& a, const Vertex& b) {
        return a.uv == b.uv && a.localPosition == b.localPosition;
    };
    const auto isSameFace = [](const Face& a, const Face& b) {
        return a.indices == b.indices && a.texture == b.texture;
    };
    return std::ranges::equal(object.vertices, other.vertices, isSameVertex) &&
           std::ranges::equal(object.faces, other.faces, isSameFace);
}

// Of another one not long before.
std::vector<uint8_t> findCopies(const std::vector<const Object*>& objects) {
    constexpr size_t farthest = 64; // or hundreds that differ in a corner would take long
    std::vector<uint8_t> areCopies(objects.size());
    parallelFor(objects.size(), [&](size_t i) {
        const auto end = objects.begin() + i, begin = end - std::min(i, farthest);
        areCopies[i] = std::any_of(
            begin, end, [&](const Object* other) { return isCopy(*objects[i], *other); });
    });
    return areCopies;
}

bool isFull(const std::vector<uint8_t>& block) {
    return std::ranges::find(block, 0) == block.end();
}

} // namespace

BrushedPicture::BrushedPicture(int width, int height, int texture, Objects objects)
    : width_(width), height_(height), partsInRow_((width + partSide - 1) / partSide),
      weights_(size_t(width) * height),
      parts_(size_t(partsInRow_) * ((height + partSide - 1) / partSide), {width, height, 0, 0}),
      texture_(texture), objects_(objects) {}

bool BrushedPicture::isWorn(int x, int y) {
    x = wrapped(x, width_), y = wrapped(y, height_);
    const int left = x / blockSide * blockSide, top = y / blockSide * blockSide;
    Block& block = wornBlocks_[{left, top}];
    if (block.empty()) block = findWornBlock(left, top);
    return block[size_t(y - top) * blockSide + x - left];
}

// Notes what the object shows of a block.
void BrushedPicture::wear(Block& block, int left, int top, const Object& object) const {
    const TexelRange columns{left, std::min(left + blockSide, width_)};
    const TexelRange rows{top, std::min(top + blockSide, height_)};
    // Most faces lie elsewhere, as this tells quickly.
    const auto reaches = [](TexelRange part, float size, float a, float b, float c) {
        const auto [low, high] = std::minmax({a, b, c});
        return std::floor(high - float(part.begin) / size) >
               std::floor(low - float(part.end) / size);
    };
    const Vec2 size{float(width_), float(height_)};
    for (const Face& shown : object.faces) {
        if (shown.texture != texture_) continue;
        const std::array<Vec2, 3> uvs = uvsOf(object, shown);
        if (!reaches(columns, size.x, uvs[0].x, uvs[1].x, uvs[2].x) ||
            !reaches(rows, size.y, uvs[0].y, uvs[1].y, uvs[2].y))
            continue;
        const FaceOnPicture face(cornersOfFace(object, shown, &Vertex::localPosition), uvs, size);
        if (!face.isShown()) continue;
        const TexelRange all = face.rows(0);
        if (all.end - all.begin > height_) {
            std::ranges::fill(block, 1);
            return;
        }
        visitInPart(all, rows, height_, [&](TexelRange inBlock) {
            for (int y = inBlock.begin; y < inBlock.end; ++y)
                visitInPart(face.columns(y, onEdge), columns, width_, [&](TexelRange run) {
                    std::fill_n(&block[size_t(wrapped(y, height_) - top) * blockSide +
                                       wrapped(run.begin, width_) - left],
                                run.end - run.begin, 1);
                });
        });
    }
}

BrushedPicture::Block BrushedPicture::findWornBlock(int left, int top) {
    Block block(size_t(blockSide) * blockSide, 1);
    for (int y = 0; y < std::min(blockSide, height_ - top); ++y)
        std::fill_n(&block[size_t(y) * blockSide], std::min(blockSide, width_ - left), 0);

    // Of hundreds that share a picture, each mostly shows all of it, or all are copies.
    const std::vector<const Object*> objects = objects_();
    if (objects.empty()) return block;
    wear(block, left, top, *objects[0]);
    if (isFull(block)) return block;
    if (areCopies_.size() != objects.size()) areCopies_ = findCopies(objects);
    std::vector<const Object*> others;
    for (size_t i = 1; i < objects.size(); ++i)
        if (!areCopies_[i]) others.push_back(objects[i]);

    constexpr size_t grain = 8;
    std::vector<Block> blocks((others.size() + grain - 1) / grain, block);
    parallelForRanges(others.size(), grain, [&](size_t begin, size_t end) {
        Block& own = blocks[begin / grain];
        for (size_t i = begin; i < end && !isFull(own); ++i) wear(own, left, top, *others[i]);
    });
    for (const Block& each : blocks)
        std::ranges::transform(block, each, block.begin(), std::bit_or());
    return block;
}

void BrushedPicture::growPart(size_t place, int count) {
    const int y = int(place / width_), x = int(place % width_);
    TexelRect& part = parts_[size_t(y / partSide) * partsInRow_ + x / partSide];
    part = {std::min(part.left, x), std::min(part.top, y), std::max(part.right, x + count),
            std::max(part.bottom, y + 1)};
}

void BrushedPicture::takeParts(const Paint& paint) {
    for (TexelRect& part : parts_) {
        if (part.right == 0) continue;
        paint(part, weights_);
        for (int y = part.top; y < part.bottom; ++y)
            std::fill_n(&weights_[size_t(y) * width_ + part.left], part.right - part.left, 0.0f);
        part = {width_, height_, 0, 0};
    }
}

SurfaceBrush::SurfaceBrush(const Object& object)
    : joined_(trianglesOf(object)), edges_([&] {
          const WeldMap weld =
              findWeld(positionsOf(object), precision.distanceEpsilon, WeldRule::firstKept);
          for (Triangle& corners : joined_)
              for (uint32_t& corner : corners) corner = weld[corner];
          return EdgeMap(joined_);
      }()),
      visited_(joined_.size()) {
    faces_.reserve(joined_.size());
    for (const Face& face : object.faces)
        faces_.push_back({cornersOfFace(object, face, &Vertex::localPosition), uvsOf(object, face),
                          face.texture});
}

float SurfaceBrush::press(uint32_t face, Vec3 localPoint, int radius, const PictureOf& pictureOf) {
    const BrushedFace& hit = faces_[face];
    const BrushedPicture* picture = pictureOf(hit.texture);
    if (!picture) return 0;
    const FaceOnPicture onPicture(hit.corners, hit.uvs,
                                  {float(picture->width()), float(picture->height())});
    if (!onPicture.isShown()) return 0;
    const Vec2 texel = onPicture.texelOf(localPoint);
    const Vec3 middle =
        onPicture.positionOf({std::floor(texel.x) + 0.5f, std::floor(texel.y) + 0.5f});
    if (texelSide_ == 0) texelSide_ = onPicture.texelSide();
    const float reach = float(radius) * texelSide_;
    spread(face, middle, reach, pictureOf);
    return reach;
}

void SurfaceBrush::spread(uint32_t seed, Vec3 middle, float radius, const PictureOf& pictureOf) {
    struct Reached {
        uint32_t face;
        Vec3 normal; // of a face without area, the one before
    };
    const Vec3 towardsBrush = normalOf(faces_[seed].corners);
    std::vector<Reached> reached{{seed, towardsBrush}};
    visited_[seed] = ++visit_;
    for (size_t i = 0; i < reached.size(); ++i) {
        const auto [number, normal] = reached[i];
        const BrushedFace& face = faces_[number];
        if (BrushedPicture* picture = pictureOf(face.texture)) {
            const FaceOnPicture onPicture(face.corners, face.uvs,
                                          {float(picture->width()), float(picture->height())});
            if (onPicture.isShown()) cover(onPicture, middle, radius, *picture);
        }
        for (int k = 0; k < 3; ++k) {
            const int next = (k + 1) % 3;
            if (distanceToEdge(middle, face.corners[k], face.corners[next]) > radius) continue;
            for (const uint32_t other :
                 edges_.facesWith(joined_[number][next], joined_[number][k])) {
                if (visited_[other] == visit_) continue;
                Vec3 turned = normalOf(faces_[other].corners);
                if (lengthVec3(turned) < 0.5f) turned = normal;
                if (dotVec3(turned, normal) < softEdge || dotVec3(turned, towardsBrush) <= 0)
                    continue;
                visited_[other] = visit_;
                reached.push_back({other, turned});
            }
        }
    }
}

} // namespace korvane
