// A round brush on the surface of an object. It finds the texels under it, however the pictures lie
// there, and goes on over soft edges.
#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <map>
#include <vector>

#include "core/edge_map.h"
#include "core/object.h"
#include "core/triangle.h"
#include "render/textures.h"

namespace korvane {

// How much each texel of a picture gets: 1 in the middle of the brush, falling to 0 at its rim.
class BrushedPicture {
public:
    // `objects` gives all whose faces may show the picture, as their texture. Only beside these
    // faces may a brush spill over an edge, so that no rim of the old picture shines through.
    using Objects = std::vector<const Object*> (*)();
    BrushedPicture(int width, int height, int texture, Objects objects);

    int width() const { return width_; }
    int height() const { return height_; }

    // Texels of a row, from `begin` to before `end`; a picture repeats on all sides. Where several
    // faces show a texel, the largest weight counts.
    template <class WeightAt>
    void addRun(int begin, int end, int y, WeightAt weightAt) {
        visitRun(begin, end, y, [&](size_t place, int x, int count) {
            float* held = &weights_[place];
            for (int i = 0; i < count; ++i) held[i] = std::max(held[i], weightAt(x + i));
            growPart(place, count);
        });
    }

    // Whether a face shows the texel.
    bool isWorn(int x, int y);

    // Calls paint(part, weights) for each part that has got some, with the weights of the whole
    // picture, and forgets them.
    using Paint = std::function<void(const TexelRect& part, const std::vector<float>& weights)>;
    void takeParts(const Paint& paint);

private:
    static constexpr int partSide = 256;

    static int wrapped(int place, int size) {
        const int rest = place % size;
        return rest < 0 ? rest + size : rest;
    }
    size_t placeOf(int x, int y) const {
        return size_t(wrapped(y, height_)) * width_ + wrapped(x, width_);
    }

    // Calls visit(place, x, count) for the pieces that lie together in one part.
    template <class Visit>
    void visitRun(int begin, int end, int y, Visit visit) const {
        for (int x = begin; x < end;) {
            const int column = wrapped(x, width_);
            const int count = std::min({end - x, width_ - column, partSide - column % partSide});
            visit(placeOf(x, y), x, count);
            x += count;
        }
    }
    void growPart(size_t place, int count);
    using Block = std::vector<uint8_t>;
    void wear(Block& block, int left, int top, const Object& object) const;
    Block findWornBlock(int left, int top);

    int width_, height_, partsInRow_;
    std::vector<float> weights_;
    std::vector<TexelRect> parts_;

    // What thousands of faces show of a large picture takes long to find. So it is known only in
    // the blocks where the brush has spilled, by their left and top.
    static constexpr int blockSide = 64;
    int texture_;
    Objects objects_;
    std::map<std::pair<int, int>, Block> wornBlocks_;
    std::vector<uint8_t> areCopies_; // which show nothing new; empty until a block asks
};

class SurfaceBrush {
public:
    explicit SurfaceBrush(const Object& object);

    size_t faceCount() const { return faces_.size(); }
    int textureOf(uint32_t face) const { return faces_[face].texture; }

    // `pictureOf(texture)` may be null. The radius is in texels, as wide as they are on the face
    // that was pressed first: a stroke keeps its width where a picture is drawn out. Returns it in
    // units, or 0 when the face shows no picture.
    using PictureOf = std::function<BrushedPicture*(int texture)>;
    float press(uint32_t face, Vec3 localPoint, int radius, const PictureOf& pictureOf);

private:
    struct BrushedFace {
        TriangleCorners corners;
        std::array<Vec2, 3> uvs;
        int texture;
    };

    void spread(uint32_t seed, Vec3 middle, float radius, const PictureOf& pictureOf);

    std::vector<BrushedFace> faces_;
    std::vector<Triangle> joined_; // faces that only meet at one place share a vertex here
    EdgeMap edges_;
    std::vector<uint32_t> visited_;
    uint32_t visit_ = 0;
    float texelSide_ = 0; // in units; 0 before the first press
};

} // namespace korvane
