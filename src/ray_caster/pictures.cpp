#include "ray_caster/pictures.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>
#include <thread>
#include <vector>

#include "platform/parallel.h"
#include "ray_caster/shading.h"

namespace korvane {
namespace {

constexpr auto timeBetweenReports = std::chrono::milliseconds(100);
constexpr float halfEyeDistance = 0.0875f;
constexpr int oneRay = 1, fourRays = 2; // along each side of a pixel

template <class Pixel>
void forEachPixel(const RayCastShot& shot, const Pixel& pixel) {
    using Clock = std::chrono::steady_clock;
    const std::thread::id caller = std::this_thread::get_id();
    Clock::time_point nextReport;
    std::atomic<int> rowsDone = 0;
    parallelFor(size_t(shot.size.height), [&](size_t y) {
        if (shot.progress && std::this_thread::get_id() == caller && Clock::now() >= nextReport) {
            shot.progress(float(rowsDone) / float(shot.size.height));
            nextReport = Clock::now() + timeBetweenReports;
        }
        for (int x = 0; x < shot.size.width; ++x) pixel(x, int(y), y * shot.size.width + x);
        ++rowsDone;
    });
}

PixelImage blankImage(PictureSize size, bool grey) {
    PixelImage image;
    image.width = uint32_t(size.width);
    image.height = uint32_t(size.height);
    image.grey = grey;
    image.pixels.resize(size_t(image.width) * image.height * image.bytesPerPixel());
    return image;
}

PictureSize tracedSize(const RayCastShot& shot, int rays) {
    return {shot.size.width * rays, shot.size.height * rays};
}

// `colourAt(x, y)` goes by the traced size.
template <class ColourAt>
PixelImage paint(const RayCastShot& shot, int rays, const ColourAt& colourAt) {
    PixelImage image = blankImage(shot.size, false);
    forEachPixel(shot, [&](int x, int y, size_t place) {
        TracedColour sum{};
        for (int ray = 0; ray < rays * rays; ++ray) {
            const TracedColour colour = colourAt(x * rays + ray % rays, y * rays + ray / rays);
            for (int k = 0; k < 3; ++k) sum[k] += colour[k];
        }
        uint8_t* pixel = &image.pixels[place * 4];
        for (int k = 0; k < 3; ++k) pixel[k] = uint8_t(sum[k] / (rays * rays));
        pixel[3] = 255;
    });
    return image;
}

// The `colourAt` of one eye.
auto shadedView(const RayCastScene& scene, const LightsOfObjects& lights, const RayCastShot& shot,
                int rays, Vec3 eyeOffset = {}) {
    PictureCamera camera = shot.camera;
    camera.eye += eyeOffset;
    return [&scene, &lights, sky = shot.sky, eye = camera.eye,
            projection = PictureProjection(camera, tracedSize(shot, rays))](int x, int y) {
        TracedColour colour =
            traceRay(scene, lights, sky, eye, normalizeVec3(projection.directionThrough(x, y)));
        for (int& channel : colour) channel = std::min(channel, 255);
        return colour;
    };
}

void hideFromCamera(const std::vector<bool>& hidden, RayCastScene& prepared) {
    for (size_t i = 0; i < std::min(hidden.size(), prepared.objects.size()); ++i)
        if (hidden[i]) prepared.objects[i].isHidden = true;
}

RayCastScene prepareStill(const Scene& scene, const RayCastShot& shot) {
    RayCastScene prepared = prepareRayCastScene(scene);
    hideFromCamera(shot.hidden, prepared);
    return prepared;
}

template <class Render>
Result<PixelImage> renderStill(const Scene& scene, const RayCastShot& shot, const Render& render) {
    if (const auto fits = checkPictureSize(shot.size); !fits) return fits.refusal();
    return render(prepareStill(scene, shot));
}

Result<PixelImage> renderAnaglyph(const Scene& scene, const RayCastShot& shot, int leftChannel) {
    return renderStill(scene, shot, [&](const RayCastScene& prepared) {
        const LightsOfObjects lights = CellLights().findFor(prepared);
        const Vec3 side = computeBasisAxis(shot.camera.target - shot.camera.eye, 1);
        const auto leftEye = shadedView(prepared, lights, shot, fourRays, side * -halfEyeDistance);
        const auto rightEye = shadedView(prepared, lights, shot, fourRays, side * halfEyeDistance);
        const auto brightness = [](TracedColour c) { return (3 * c[0] + 6 * c[1] + c[2]) / 10; };
        return paint(shot, fourRays, [&](int x, int y) {
            const int left = brightness(leftEye(x, y)), right = brightness(rightEye(x, y));
            TracedColour colour{right, (left + right) / 2, (left + right) / 2};
            colour[leftChannel] = left;
            return colour;
        });
    });
}

// These rays end at one depth, not at one distance.
std::optional<SceneHit> hitBehindPixel(const RayCastScene& scene, const RayCastShot& shot,
                                       const PictureProjection& projection, int x, int y) {
    const Vec3 eye = shot.camera.eye;
    return intersectRayWithScene(
        scene, eye, eye + projection.directionThrough(x, y) * cameraRayLength, RayKind::camera);
}

template <class Encode>
Result<PixelImage> renderNumbers(const Scene& scene, const RayCastShot& shot, TracedColour nothing,
                                 const Encode& encode) {
    return renderStill(scene, shot, [&](const RayCastScene& prepared) {
        const PictureProjection projection(shot.camera, shot.size);
        PixelImage image = paint(shot, oneRay, [&](int x, int y) {
            const auto hit = hitBehindPixel(prepared, shot, projection, x, y);
            return hit ? encode(surfaceOfHit(prepared, *hit)) : nothing;
        });
        image.hasAlpha = true;
        return image;
    });
}

// A face that has one coordinate everywhere gets one byte: rounding may have moved the coordinate
// over the border between two.
int byteOfCoordinate(float coordinate) {
    constexpr float mostRounding = 1.0f / 64;
    if (!std::isfinite(coordinate)) return 0;
    const float exact = std::fmod(coordinate, 1.0f) * 256, nearest = std::round(exact);
    return int(std::abs(exact - nearest) < mostRounding ? nearest : exact) & 255;
}

} // namespace

float shareBeyondRays(const Scene& scene, const RayCastShot& shot) {
    constexpr PictureSize probes{400, 300};
    constexpr float reach = 3000; // as the view
    const RayCastScene prepared = prepareStill(scene, shot);
    const PictureProjection projection(shot.camera, probes);
    const Vec3 eye = shot.camera.eye;
    std::atomic<int> seen = 0, beyond = 0;
    parallelFor(probes.height, [&](size_t y) {
        for (int x = 0; x < probes.width; ++x) {
            const Vec3 way = normalizeVec3(projection.directionThrough(x, int(y))) * reach;
            const auto hit = intersectRayWithScene(prepared, eye, eye + way, RayKind::camera);
            seen += hit.has_value();
            beyond += hit && hit->parameter * reach > cameraRayLength;
        }
    });
    return float(beyond) / float(std::max<int>(seen, 1));
}

Result<PixelImage> exportRayCastImage(const Scene& scene, const RayCastShot& shot) {
    return renderStill(scene, shot, [&](const RayCastScene& prepared) {
        const LightsOfObjects lights = CellLights().findFor(prepared);
        return paint(shot, fourRays, shadedView(prepared, lights, shot, fourRays));
    });
}

Result<PixelImage> exportAnaglyphGreenImage(const Scene& scene, const RayCastShot& shot) {
    constexpr int green = 1;
    return renderAnaglyph(scene, shot, green);
}

Result<PixelImage> exportAnaglyphBlueImage(const Scene& scene, const RayCastShot& shot) {
    constexpr int blue = 2;
    return renderAnaglyph(scene, shot, blue);
}

Result<PixelImage> exportColorsImage(const Scene& scene, const RayCastShot& shot) {
    return renderStill(scene, shot, [&](const RayCastScene& prepared) {
        const PictureProjection projection(shot.camera, shot.size);
        return paint(shot, oneRay, [&](int x, int y) {
            return traceColorRay(prepared, shot.sky, shot.camera.eye,
                                 normalizeVec3(projection.directionThrough(x, y)));
        });
    });
}

Result<PixelImage> exportZBufferImage(const Scene& scene, const RayCastShot& shot) {
    return renderStill(scene, shot, [&](const RayCastScene& prepared) {
        const PictureProjection projection(shot.camera, shot.size);
        PixelImage image = blankImage(shot.size, true);
        std::vector<float> depths(image.pixels.size()); // as parts of the ray; 0 for none
        forEachPixel(shot, [&](int x, int y, size_t place) {
            if (const auto hit = hitBehindPixel(prepared, shot, projection, x, y))
                depths[place] = hit->parameter;
        });
        const double farthest = *std::max_element(depths.begin(), depths.end());
        for (size_t i = 0; i < depths.size(); ++i)
            if (depths[i] > 0) image.pixels[i] = uint8_t(255 - int(depths[i] * 255.0 / farthest));
        return image;
    });
}

Result<PixelImage> exportNormalsImage(const Scene& scene, const RayCastShot& shot) {
    const auto encode = [](Vec3 n) {
        return TracedColour{int(n.x * 127 + 128), int(n.y * 127 + 128), int(n.z * 127 + 128)};
    };
    return renderNumbers(scene, shot, encode({0, 0, 1}), [&](const HitSurface& surface) {
        return encode(softlyBumpedNormal(scene, surface));
    });
}

Result<PixelImage> exportMappingImage(const Scene& scene, const RayCastShot& shot) {
    return renderNumbers(scene, shot, {0, 0, 255}, [](const HitSurface& surface) {
        return TracedColour{byteOfCoordinate(surface.uv.x), byteOfCoordinate(surface.uv.y),
                            surface.texture & 255};
    });
}

Result<PixelImage> FrameCaster::rayCastAnimationFrame(const Scene& scene, const RayCastShot& shot,
                                                      bool superSampling) {
    if (const auto fits = checkPictureSize(shot.size); !fits) return fits.refusal();
    prepared_ = prepareRayCastFrame(scene, prepared_);
    hideFromCamera(shot.hidden, prepared_);
    const LightsOfObjects lights = cells_.findFor(prepared_);
    const int rays = superSampling ? fourRays : oneRay;
    return paint(shot, rays, shadedView(prepared_, lights, shot, rays));
}

} // namespace korvane
