#include "platform/device3d/gl.h"
#include "platform/window.h"
#include "scene.h"

namespace korvane {
namespace {

TEST_F(Device3dTest, QuadsCoverWholePixelsAndShowTheirTexels) {
    const auto texture = DeviceTexture::create(30, 20, 1, FMT_A8R8G8B8);
    const LockedRect texels = texture->lockRect(0);
    const auto texel = [](int x, int y) {
        return 0xff000000u | (x * 8) << 16 | (y * 12) << 8 | x * y / 3;
    };
    for (int y = 0; y < 20; ++y)
        for (int x = 0; x < 30; ++x)
            reinterpret_cast<uint32_t*>(texels.bytes + y * texels.pitch)[x] = texel(x, y);
    texture->unlockRect(0);
    device->setTexture(0, texture);
    device->setSamplerState(0, SAMP_MAGFILTER, TEXF_LINEAR);
    device->setSamplerState(0, SAMP_MINFILTER, TEXF_LINEAR);
    quad({10, 7, 30, 20}, 0xffffffff, 0.5f, {0.5f / 30, 0.5f / 20, 1, 1});

    const auto picture = device->readTarget();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const bool inside = x >= 10 && x < 40 && y >= 7 && y < 27;
            ASSERT_LE(distance(picture[y * width + x], inside ? texel(x - 10, y - 7) : 0xff000000),
                      2)
                << x << ", " << y;
        }
}

TEST_F(Device3dTest, BlendsByTheFactors) {
    const uint32_t under = 0x60c08010, over = 0xb04090f0;
    const auto factor = [&](BlendFactor which, int shift) {
        switch (which) {
        case BLEND_ZERO: return 0.0f;
        case BLEND_ONE: return 1.0f;
        case BLEND_SRCCOLOR: return part(over, shift);
        case BLEND_INVSRCCOLOR: return 1 - part(over, shift);
        case BLEND_SRCALPHA: return part(over, 24);
        case BLEND_INVSRCALPHA: return 1 - part(over, 24);
        case BLEND_DESTALPHA: return part(under, 24);
        case BLEND_INVDESTALPHA: return 1 - part(under, 24);
        case BLEND_DESTCOLOR: return part(under, shift);
        case BLEND_INVDESTCOLOR: return 1 - part(under, shift);
        }
        return -1.0f;
    };
    const auto target = DeviceTexture::createTarget(10, 10, FMT_A8R8G8B8);
    device->setRenderTarget(target);
    for (int source = BLEND_ZERO; source <= BLEND_INVDESTCOLOR; ++source) {
        for (int to = BLEND_ZERO; to <= BLEND_INVDESTCOLOR; ++to) {
            device->setRenderState(RS_ALPHABLENDENABLE, 0);
            quad({float(to - 1), float(source - 1), 1, 1}, under);
            device->setRenderState(RS_ALPHABLENDENABLE, 1);
            device->setRenderState(RS_SRCBLEND, source);
            device->setRenderState(RS_DESTBLEND, to);
            quad({float(to - 1), float(source - 1), 1, 1}, over);
        }
    }
    const auto picture = device->readTarget(target);
    for (int source = BLEND_ZERO; source <= BLEND_INVDESTCOLOR; ++source)
        for (int to = BLEND_ZERO; to <= BLEND_INVDESTCOLOR; ++to)
            EXPECT_LE(distance(picture[10 * (source - 1) + to - 1], eachChannel([&](int shift) {
                                   return part(over, shift) * factor(BlendFactor(source), shift) +
                                          part(under, shift) * factor(BlendFactor(to), shift);
                               })),
                      1)
                << source << ", " << to;
}

TEST_F(Device3dTest, StagesCombineTheirArguments) {
    const uint32_t texel = 0xc0a03060, diffuse = 0x80d0e020;
    const auto dot = [&] {
        float sum = 0;
        for (int shift = 0; shift < 24; shift += 8)
            sum += (part(texel, shift) - 0.5f) * (part(diffuse, shift) - 0.5f);
        return 4 * sum;
    };
    struct Case {
        TextureOperation operation;
        float (*formula)(float a, float b);
    };
    const auto target = DeviceTexture::createTarget(8, 8, FMT_A8R8G8B8);
    device->setRenderTarget(target);
    device->setTexture(0, plain(texel));
    device->setTextureStageState(0, TSS_COLORARG2, TA_DIFFUSE);
    const auto draw = [&](TextureOperation operation) {
        device->setTextureStageState(0, TSS_COLOROP, operation);
        device->setTextureStageState(0, TSS_ALPHAOP, operation);
        quad({0, 0, 8, 8}, diffuse);
        return device->readTarget(target)[0];
    };
    for (const Case& test : {Case{TOP_SELECTARG1, [](float a, float) { return a; }},
                             {TOP_SELECTARG2, [](float, float b) { return b; }},
                             {TOP_MODULATE, [](float a, float b) { return a * b; }},
                             {TOP_MODULATE2X, [](float a, float b) { return 2 * a * b; }},
                             {TOP_ADD, [](float a, float b) { return a + b; }},
                             {TOP_ADDSIGNED, [](float a, float b) { return a + b - 0.5f; }},
                             {TOP_SUBTRACT, [](float a, float b) { return a - b; }}})
        EXPECT_LE(distance(draw(test.operation), eachChannel([&](int shift) {
                               return test.formula(part(texel, shift), part(diffuse, shift));
                           })),
                  1)
            << test.operation;
    EXPECT_LE(distance(draw(TOP_DOTPRODUCT3), eachChannel([&](int) { return dot(); })), 1);
    EXPECT_EQ(draw(TOP_DISABLE), diffuse);

    // The second stage goes on from the first; without an alpha operation alpha passes on.
    draw(TOP_MODULATE);
    device->setTexture(1, plain(0xff404040));
    device->setTextureStageState(1, TSS_COLOROP, TOP_ADD);
    EXPECT_LE(distance(draw(TOP_MODULATE), eachChannel([&](int shift) {
                           const float first = part(texel, shift) * part(diffuse, shift);
                           return shift == 24 ? first : first + 64 / 255.0f;
                       })),
              1);
}

TEST_F(Device3dTest, MissingTexturesAndColoursAreWhite) {
    everywhere(0xff336699);
    EXPECT_EQ(pixel(5, 5), 0xff336699);

    const float corners[][6] = {{0, 0, .5f, 1, 0, 0}, {99, 0, .5f, 1, 0, 0}, {0, 99, .5f, 1, 0, 0}};
    device->setFVF(FVF_XYZRHW | FVF_TEX1);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
    EXPECT_EQ(pixel(5, 5), 0xffffffff);
}

TEST_F(Device3dTest, DepthsAndAlphasAreCompared) {
    struct Case {
        CompareFunction function;
        bool less, equal, greater;
    };
    for (const auto& [function, less, equal, greater] : {Case{CMP_NEVER, false, false, false},
                                                         {CMP_LESS, true, false, false},
                                                         {CMP_EQUAL, false, true, false},
                                                         {CMP_LESSEQUAL, true, true, false},
                                                         {CMP_GREATER, false, false, true},
                                                         {CMP_NOTEQUAL, true, false, true},
                                                         {CMP_GREATEREQUAL, false, true, true},
                                                         {CMP_ALWAYS, true, true, true}}) {
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        device->setRenderState(RS_ZFUNC, CMP_ALWAYS);
        everywhere(0xff000000, 0.5f);
        device->setRenderState(RS_ZFUNC, function);
        device->setRenderState(RS_ZWRITEENABLE, 0);
        quad({0, 0, 8, 8}, 0xff0000ff, 0.25f);
        quad({8, 0, 8, 8}, 0xff0000ff, 0.5f);
        quad({16, 0, 8, 8}, 0xff0000ff, 0.75f);

        device->setRenderState(RS_ZFUNC, CMP_ALWAYS);
        device->setRenderState(RS_ALPHATESTENABLE, 1);
        device->setRenderState(RS_ALPHAFUNC, function);
        device->setRenderState(RS_ALPHAREF, 0x4080);
        quad({0, 8, 8, 8}, 0x7f0000ff);
        quad({8, 8, 8, 8}, 0x800000ff);
        quad({16, 8, 8, 8}, 0x810000ff);
        device->setRenderState(RS_ALPHATESTENABLE, 0);
        device->setRenderState(RS_ZWRITEENABLE, 1);

        for (const int y : {4, 12}) {
            EXPECT_EQ(pixel(4, y) == 0xff0000ff, less) << function << " at " << y;
            EXPECT_EQ(pixel(12, y) == 0xff0000ff, equal) << function << " at " << y;
            EXPECT_EQ(pixel(20, y) == 0xff0000ff, greater) << function << " at " << y;
        }
    }
}

TEST_F(Device3dTest, StencilsCountAndMask) {
    const auto set = [&](RenderState state, uint32_t value) {
        device->setRenderState(state, value);
    };
    set(RS_STENCILENABLE, 1);
    set(RS_STENCILREF, 255);
    set(RS_STENCILPASS, STENCILOP_REPLACE);
    quad({0, 0, 10, 10}, 0);

    struct Case {
        StencilOperation operation;
        int of255, of0;
    };
    set(RS_STENCILREF, 7);
    for (const auto& [operation, of255, of0] : {Case{STENCILOP_KEEP, 255, 0},
                                                {STENCILOP_ZERO, 0, 0},
                                                {STENCILOP_REPLACE, 7, 7},
                                                {STENCILOP_INCRSAT, 255, 1},
                                                {STENCILOP_DECRSAT, 254, 0},
                                                {STENCILOP_INCR, 0, 1},
                                                {STENCILOP_DECR, 254, 255}}) {
        set(RS_STENCILPASS, STENCILOP_REPLACE);
        set(RS_STENCILREF, 255);
        quad({0, 0, 10, 10}, 0);
        set(RS_STENCILREF, 0);
        quad({10, 0, 10, 10}, 0);
        set(RS_STENCILREF, 7);

        // Once where the depth test passes, once where it fails.
        set(RS_STENCILPASS, operation);
        quad({0, 0, 20, 5}, 0);
        set(RS_STENCILPASS, STENCILOP_KEEP);
        set(RS_STENCILZFAIL, operation);
        quad({0, 5, 20, 5}, 0, 0.9f);
        set(RS_STENCILZFAIL, STENCILOP_KEEP);
        const auto stencil = device->readStencil();
        for (const int y : {2, 7}) {
            EXPECT_EQ(stencil[y * width + 5], of255) << operation << " at " << y;
            EXPECT_EQ(stencil[y * width + 15], of0) << operation << " at " << y;
        }
    }

    set(RS_STENCILFUNC, CMP_LESS); // 7 is less than what stands there
    device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
    quad({0, 0, 20, 5}, 0xffffffff);
    EXPECT_EQ(pixel(5, 2), 0xffffffff); // 254
    device->clear(CLEAR_STENCIL);
    quad({0, 0, 20, 5}, 0xff00ff00);
    EXPECT_EQ(pixel(5, 2), 0xffffffff);
}

TEST_F(Device3dTest, TheViewportCutsScreenVerticesAndHoldsTheScene) {
    device->setViewport({10, 20, 30, 10});
    quad({-100, -100, 300, 300}, 0xff0000ff, 5);
    const auto picture = device->readTarget();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            ASSERT_EQ(picture[y * width + x] == 0xff0000ff, x >= 10 && x < 40 && y >= 20 && y < 30);

    device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
    EXPECT_EQ(pixel(10, 20), 0xff000000);
    EXPECT_EQ(pixel(9, 20), 0xff000000);
    const float upperRight[][3] = {{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}};
    device->setFVF(FVF_XYZ);
    device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, upperRight);
    const auto scene = device->readTarget();
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            ASSERT_EQ(scene[y * width + x] == 0xffffffff, x >= 25 && x < 40 && y >= 20 && y < 25);

    device->setViewport({-5, 40, 100, 100});
    EXPECT_EQ(device->viewport(), (DeviceViewport{0, 40, width, height - 40}));
}

TEST_F(Device3dTest, PointsOfTheSceneFallWhereTheMatricesSay) {
    const Matrix world = turned(0.4f, 0.3f, -0.2f, 5);
    const Matrix view = turned(-0.2f, 0.1f, 0.4f, 1);
    const Matrix projection = perspective(1, float(width) / height, 0.5f, 100);
    device->setTransform(TS_WORLD, world);
    device->setTransform(TS_VIEW, view);
    device->setTransform(TS_PROJECTION, projection);
    device->setRenderState(RS_CULLMODE, CULL_NONE);
    const Matrix all = product(world, product(view, projection));
    for (const auto& point :
         {std::array{0.0f, 0.0f, 0.0f}, {1.0f, 0.5f, -0.5f}, {-1.2f, 0.9f, 0.3f}}) {
        const float x = point[0], y = point[1], z = point[2];
        const auto projected = [&](int c) {
            return x * all[c] + y * all[4 + c] + z * all[8 + c] + all[12 + c];
        };
        const int column = std::lround((1 + projected(0) / projected(3)) * width / 2);
        const int row = std::lround((1 - projected(1) / projected(3)) * height / 2);
        const float depth = projected(2) / projected(3);

        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        const float e = 0.2f,
                    cross[][3] = {{x - e, y, z}, {x + e, y, z}, {x, y - e, z}, {x, y + e, z}};
        device->setFVF(FVF_XYZ);
        device->drawPrimitiveUP(PT_LINELIST, 2, cross);
        EXPECT_EQ(pixel(column, row), 0xffffffff) << x;
        quad({float(column), float(row), 1, 1}, 0xff00ff00, depth + 0.001f);
        EXPECT_EQ(pixel(column, row), 0xffffffff) << x;
        quad({float(column), float(row), 1, 1}, 0xff0000ff, depth - 0.001f);
        EXPECT_EQ(pixel(column, row), 0xff0000ff) << x;
    }
}

TEST_F(Device3dTest, FacesAreLeftOutByTheirTurnOnTheScreen) {
    const float clockwise[][3] = {{-1, -1, 0}, {0, 1, 0}, {1, -1, 0}};
    const float against[][3] = {{-1, -1, 0}, {1, -1, 0}, {0, 1, 0}};
    struct Case {
        CullMode mode;
        bool clockwise, against;
    };
    device->setFVF(FVF_XYZ);
    for (const auto& [mode, showsClockwise, showsAgainst] :
         {Case{CULL_NONE, true, true}, {CULL_CW, false, true}, {CULL_CCW, true, false}}) {
        device->setRenderState(RS_CULLMODE, mode);
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        device->drawPrimitiveUP(PT_TRIANGLELIST, 1, clockwise);
        EXPECT_EQ(pixel(32, 24) == 0xffffffff, showsClockwise) << mode;
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        device->drawPrimitiveUP(PT_TRIANGLELIST, 1, against);
        EXPECT_EQ(pixel(32, 24) == 0xffffffff, showsAgainst) << mode;
    }

    device->setRenderState(RS_CULLMODE, CULL_NONE);
    device->setRenderState(RS_STENCILENABLE, 1);
    device->setRenderState(RS_TWOSIDEDSTENCILMODE, 1);
    device->setRenderState(RS_STENCILPASS, STENCILOP_INCR);
    device->setRenderState(RS_CCW_STENCILPASS, STENCILOP_DECR);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, clockwise);
    EXPECT_EQ(device->readStencil()[24 * width + 32], 1);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, against);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, against);
    EXPECT_EQ(device->readStencil()[24 * width + 32], 255);
}

// A sphere before an eye that sees without perspective.
struct Sphere {
    static constexpr float radius = 0.9f, distance = 5;
    static constexpr int rings = 90, slices = 180;
    std::shared_ptr<DeviceBuffer> vertices, indices;

    Sphere() {
        std::vector<SolidVertex> points;
        std::vector<uint32_t> corners;
        for (uint32_t ring = 0; ring <= rings; ++ring)
            for (uint32_t slice = 0; slice <= slices; ++slice) {
                const float down = float(M_PI) * ring / rings,
                            around = float(M_PI) * 2 * slice / slices;
                const float x = std::sin(down) * std::cos(around), y = std::cos(down),
                            z = std::sin(down) * std::sin(around);
                points.push_back({radius * x, radius * y, radius * z, x, y, z});
                const uint32_t here = uint32_t(points.size()) - 1, below = here + slices + 1;
                if (ring < rings && slice < slices)
                    for (const uint32_t corner :
                         {here, here + 1, below, here + 1, below + 1, below})
                        corners.push_back(corner);
            }
        vertices = filled(points);
        indices = filled(corners);
    }
};

TEST_F(Device3dTest, LightsASphereByTheEquation) {
    using Three = std::array<float, 3>;
    const auto dot = [](Three a, Three b) { return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]; };
    const auto normalised = [&](Three a) {
        const float length = std::sqrt(dot(a, a));
        return Three{a[0] / length, a[1] / length, a[2] / length};
    };
    const DeviceMaterial material = {
        {.8f, .6f, .4f, .5f}, {.5f, .5f, 1, 1}, {.3f, .4f, .5f, 0}, 20};
    const DeviceLight sun = {true, normalised({1, -1, 1}), {.7f, .7f, .5f}, {1, 1, 1}, 0, 0};
    const DeviceLight lamp = {false, {-2, 1, 3}, {.3f, .5f, .9f}, {.5f, .5f, .5f}, 3.2f, .4f};
    device->setMaterial(material);
    device->setLight(666, sun);
    device->setLight(3, lamp);
    device->setLight(4, {true, {0, 0, 1}, {1, 1, 1}, {1, 1, 1}, 0, 0}); // off
    device->lightEnable(666, true);
    device->lightEnable(3, true);
    device->setRenderState(RS_LIGHTING, 1);
    device->setRenderState(RS_SPECULARENABLE, 1);
    device->setRenderState(RS_AMBIENT, 0x204060);

    // The object is twice as large in its own space, and the eye stands at (0, 0, 1).
    device->setTransform(TS_WORLD,
                         {.5f, 0, 0, 0, 0, .5f, 0, 0, 0, 0, .5f, 0, 0, 0, Sphere::distance, 1});
    device->setTransform(TS_VIEW, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, -1, 1});
    device->setTransform(TS_PROJECTION, {2, 0, 0, 0, 0, 2, 0, 0, 0, 0, .05f, 0, 0, 0, 0, 1});
    const Sphere sphere;
    device->setFVF(solidFormat);
    device->setStreamSource(sphere.vertices);
    device->setIndices(sphere.indices);
    device->drawIndexedPrimitive(0, 2 * Sphere::rings * Sphere::slices);

    const auto picture = device->readTarget();
    int lit = 0;
    for (int row = 4; row < height; row += 5)
        for (int column = 4; column < width; column += 7) {
            const float x = 2.0f * column / width - 1, y = 1 - 2.0f * row / height;
            const float square = Sphere::radius * Sphere::radius - x * x - y * y;
            if (square < 0.05f) continue; // the outline
            const Three normal = normalised({x, y, -std::sqrt(square)});
            const float half = Sphere::radius / 2;
            const Three place = {half * normal[0], half * normal[1],
                                 Sphere::distance + half * normal[2]};
            const Three toEye = normalised({-place[0], -place[1], 1 - place[2]});
            Three expected = {material.ambient[0] * 0x20 / 255, material.ambient[1] * 0x40 / 255,
                              material.ambient[2] * 0x60 / 255};
            Three shine{};
            for (const DeviceLight& light : {sun, lamp}) {
                Three toLight = {-light.place[0], -light.place[1], -light.place[2]};
                float strength = 1;
                if (!light.directional) {
                    for (int i = 0; i < 3; ++i) toLight[i] = light.place[i] - place[i];
                    const float far = std::sqrt(dot(toLight, toLight));
                    strength = far > light.range ? 0 : 1 / (1 + light.attenuation * far);
                    toLight = normalised(toLight);
                }
                const float facing = dot(normal, toLight);
                if (facing <= 0) continue;
                ++lit;
                const Three between = normalised(
                    {toLight[0] + toEye[0], toLight[1] + toEye[1], toLight[2] + toEye[2]});
                for (int i = 0; i < 3; ++i) {
                    expected[i] += strength * facing * material.diffuse[i] * light.diffuse[i];
                    shine[i] += strength *
                                std::pow(std::max(dot(normal, between), 0.0f), material.power) *
                                material.specular[i] * light.specular[i];
                }
            }
            const uint32_t colour = eachChannel([&](int shift) {
                const int i = 2 - shift / 8;
                return shift == 24 ? 1 : std::min(expected[i], 1.0f) + shine[i];
            });
            EXPECT_LE(distance(picture[row * width + column], colour), 3) << column << ", " << row;
        }
    EXPECT_GT(lit, 40);
}

TEST_F(Device3dTest, TweensBetweenTwoStreams) {
    const auto strip = [&](float left) {
        return filled(std::vector<SolidVertex>{
            {left, -1, 0}, {left, 1, 0}, {left + .5f, 1, 0}, {left + .5f, -1, 0}});
    };
    device->setFVF(solidFormat);
    device->setStreamSource(strip(-1), strip(0));
    device->setIndices(filled(std::vector<uint32_t>{0, 1, 2, 0, 2, 3}));
    device->setRenderState(RS_VERTEXBLEND, VBF_TWEENING);
    device->setRenderState(RS_TWEENFACTOR, std::bit_cast<uint32_t>(0.5f));
    device->drawIndexedPrimitive(0, 2);
    for (const auto& [column, covered] :
         {std::pair{15, false}, {16, true}, {31, true}, {32, false}})
        EXPECT_EQ(pixel(column, 20) == 0xffffffff, covered) << column;
}

// Such as a map of the world on a ball, whose last face ends where the first begins.
TEST_F(Device3dTest, CoordinatesTakeTheShorterWayRound) {
    const auto texture = DeviceTexture::create(8, 1, 1, FMT_X8R8G8B8);
    const LockedRect texels = texture->lockRect(0);
    for (int x = 0; x < 8; ++x) reinterpret_cast<uint32_t*>(texels.bytes)[x] = x < 2 || x > 5;
    texture->unlockRect(0);
    device->setTexture(0, texture);
    const auto middle = [&](uint32_t wrap, float from, float to) {
        device->setRenderState(RS_WRAP0, wrap);
        quad({0, 0, 40, 40}, 0xffffffff, 0.5f, {from, 0, to - from, 1});
        return pixel(20, 20) & 0xff;
    };
    EXPECT_EQ(middle(0, 0.9f, 0.1f), 0u);
    EXPECT_EQ(middle(WRAP_V, 0.9f, 0.1f), 0u);
    EXPECT_EQ(middle(WRAP_U, 0.9f, 0.1f), 1u);
    EXPECT_EQ(middle(WRAP_U, 0.3f, 0.7f), 0u) << "the straight way is the shorter one";
}

TEST_F(Device3dTest, ClipsAtTheFarPlaneAndSmoothsLinesWhereAsked) {
    device->setFVF(solidFormat);
    device->setStreamSource(
        filled(std::vector<SolidVertex>{{-1, -1, 2}, {-1, 1, 2}, {1, 1, 2}, {1, -1, 2}}));
    device->setIndices(filled(std::vector<uint32_t>{0, 1, 2, 0, 2, 3}));
    for (const bool clips : {true, false}) {
        device->setRenderState(RS_CLIPPING, clips);
        device->drawIndexedPrimitive(0, 2);
        EXPECT_EQ(pixel(20, 20), clips ? 0xff000000 : 0xffffffff);
    }

    device->setRenderState(RS_ALPHABLENDENABLE, 1);
    device->setRenderState(RS_SRCBLEND, BLEND_SRCALPHA);
    device->setRenderState(RS_DESTBLEND, BLEND_INVSRCALPHA);
    for (const bool smooth : {false, true}) {
        everywhere(0xff000000);
        device->setRenderState(RS_ANTIALIASEDLINEENABLE, smooth);
        const ScreenVertex ends[] = {{2, 2, 0, 1, 0xffffffff, 0, 0},
                                     {50, 17, 0, 1, 0xffffffff, 0, 0}};
        device->drawPrimitiveUP(PT_LINELIST, 1, ends);
        const auto picture = device->readTarget();
        const bool greys = std::any_of(picture.begin(), picture.end(), [](uint32_t colour) {
            return channel(colour, 0) > 20 && channel(colour, 0) < 235;
        });
        EXPECT_EQ(greys, smooth);
    }
}

TEST_F(Device3dTest, VertexShadersAndTheFixedPipelineAgreeInDepth) {
    const Sphere sphere;
    device->setFVF(solidFormat);
    device->setStreamSource(sphere.vertices);
    device->setIndices(sphere.indices);
    const auto program = std::make_shared<VertexShader>(VertexShader{R"(
void vertexShader() {
    vec4 r = vec4(dp4(position0, c[0]), dp4(position0, c[1]), dp4(position0, c[2]), dp4(position0, c[3]));
    oPos = vec4(dp4(r, c[4]), dp4(r, c[5]), dp4(r, c[6]), dp4(r, c[7]));
    oD0 = vec4(1, 0, 0, 1);
}
)",
                                                                     8});
    for (int i = 0; i < 20; ++i) {
        const Matrix world = turned(0.3f * i, 0.1f * i, 0.2f, 2.5f + 0.7f * i),
                     view = turned(0.1f, 0.3f, 0.2f, 0.1f);
        const Matrix projection = perspective(0.8f, 1.3f, 0.5f, 100000);
        device->setTransform(TS_WORLD, world);
        device->setTransform(TS_VIEW, view);
        device->setTransform(TS_PROJECTION, projection);
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        device->setVertexShader(nullptr);
        device->setRenderState(RS_ZFUNC, CMP_LESSEQUAL);
        device->drawIndexedPrimitive(0, 2 * Sphere::rings * Sphere::slices);

        std::vector<std::array<float, 4>> constants;
        for (const Matrix& m : {world, product(view, projection)})
            for (int c = 0; c < 4; ++c) constants.push_back({m[c], m[4 + c], m[8 + c], m[12 + c]});
        device->setVertexShaderConstant(0, constants);
        device->setVertexShader(program);
        device->setRenderState(RS_ZFUNC, CMP_EQUAL);
        device->drawIndexedPrimitive(0, 2 * Sphere::rings * Sphere::slices);
        const auto picture = device->readTarget();
        EXPECT_EQ(std::count(picture.begin(), picture.end(), 0xffffffff), 0) << i;
        EXPECT_GT(std::count(picture.begin(), picture.end(), 0xffff0000), 10) << i;
    }
}

TEST_F(Device3dTest, ShadesFlatDrawsWiresAndLiftsSurfaces) {
    const ScreenVertex corners[] = {{0, 0, .5f, 1, 0xffff0000, 0, 0},
                                    {60, 0, .5f, 1, 0xff00ff00, 0, 0},
                                    {0, 40, .5f, 1, 0xff0000ff, 0, 0}};
    device->setFVF(screenFormat);
    device->setRenderState(RS_SHADEMODE, SHADE_FLAT);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
    EXPECT_EQ(pixel(3, 30), 0xffff0000);

    device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
    device->setRenderState(RS_FILLMODE, FILL_WIREFRAME);
    device->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
    EXPECT_EQ(pixel(10, 10), 0xff000000);
    EXPECT_EQ(pixel(10, 0), 0xffff0000);
    device->setRenderState(RS_FILLMODE, FILL_SOLID);

    // A tilted face, again with less depth: only the second bias is towards the eye.
    device->setFVF(FVF_XYZ | FVF_DIFFUSE);
    struct Vertex {
        float x, y, z;
        uint32_t colour;
    };
    for (const float slope : {1.0f, -1.0f}) {
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        for (const uint32_t colour : {0xff0000ff, 0xffffffff}) {
            const Vertex face[] = {{-1, -1, .1f, colour},
                                   {-1, 1, .2f, colour},
                                   {1, 1, .9f, colour},
                                   {1, -1, .8f, colour}};
            device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, face);
            device->setRenderState(RS_SLOPESCALEDEPTHBIAS, std::bit_cast<uint32_t>(slope));
        }
        EXPECT_EQ(pixel(30, 20), slope < 0 ? 0xffffffff : 0xff0000ff);
        device->setRenderState(RS_SLOPESCALEDEPTHBIAS, 0);
    }

    device->setRenderState(RS_COLORWRITEENABLE, 0);
    everywhere(0xff00ff00, 0);
    EXPECT_EQ(pixel(30, 20), 0xffffffff);
}

TEST_F(Device3dTest, TargetsAreTexturesWithTheFirstRowOnTop) {
    const auto target = DeviceTexture::createTarget(16, 16, FMT_A8R8G8B8);
    const auto depth = DeviceTexture::createTarget(16, 16, FMT_D24S8);
    device->setRenderTarget(target);
    device->setDepthStencil(depth);
    device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
    quad({0, 0, 16, 4}, 0xffff0000);
    quad({0, 4, 4, 12}, 0xff00ff00);

    device->setRenderTarget(nullptr);
    device->setDepthStencil(nullptr);
    EXPECT_EQ(device->viewport(), (DeviceViewport{0, 0, width, height}));
    device->setTexture(0, target);
    quad({20, 10, 16, 16}, 0xffffffff);
    EXPECT_EQ(pixel(28, 11), 0xffff0000);
    EXPECT_EQ(pixel(21, 20), 0xff00ff00);
    EXPECT_EQ(pixel(28, 20), 0xff000000);
}

TEST_F(Device3dTest, FormatsKeepTheirColours) {
    struct Case {
        DeviceFormat format;
        uint32_t texel, colour;
    };
    const auto target = DeviceTexture::createTarget(4, 4, FMT_A8R8G8B8);
    device->setRenderTarget(target);
    for (const auto& [format, texel, colour] : {Case{FMT_A8R8G8B8, 0x80123456, 0x80123456},
                                                {FMT_X8R8G8B8, 0x00123456, 0xff123456},
                                                {FMT_R5G6B5, 0xf81f, 0xffff00ff},
                                                {FMT_R5G6B5, 0x07e0, 0xff00ff00},
                                                {FMT_X1R5G5B5, 0x7c00, 0xffff0000},
                                                {FMT_A4R4G4B4, 0x8f0c, 0x88ff00cc}}) {
        // An odd width: rows are not a multiple of four bytes. A texture of one colour is kept
        // apart.
        for (const int firstTexel : {0, 1}) {
            const auto texture = DeviceTexture::create(3, 3, 1, format);
            const auto [bytes, pitch] = texture->lockRect(0);
            const int size = pitch / 3;
            for (int i = firstTexel; i < 9; ++i)
                for (int byte = 0; byte < size; ++byte)
                    bytes[i * size + byte] = uint8_t(texel >> 8 * byte);
            texture->unlockRect(0);
            device->setTexture(0, texture);
            quad({0, 0, 3, 3}, 0xffffffff);
            EXPECT_EQ(device->readTarget(target)[2 * 4 + 2], colour) << format << ' ' << firstTexel;
        }
    }

    EXPECT_EQ(DeviceTexture::create(0, 5, 1, FMT_A8R8G8B8), nullptr);
    EXPECT_EQ(DeviceTexture::create(5, 1 << 20, 1, FMT_A8R8G8B8), nullptr);
    EXPECT_EQ(DeviceTexture::create(5, 5, 1, FMT_D24S8), nullptr);
    deviceCaps().formats[FMT_R8G8B8] = false;
    EXPECT_EQ(DeviceTexture::create(5, 5, 1, FMT_R8G8B8), nullptr);
    deviceCaps().formats[FMT_R8G8B8] = true;
}

TEST_F(Device3dTest, TexturesChangeInPartsAndHaveShortChainsOfLevels) {
    const auto texture = DeviceTexture::create(20, 12, 2, FMT_X8R8G8B8);
    device->setTexture(0, texture);
    everywhere(0xffffffff);
    EXPECT_EQ(pixel(0, 0), 0xff000000);

    const LockedRect first = texture->lockRect(0);
    std::fill_n(first.bytes, 12 * first.pitch, uint8_t(0x60));
    quad({0, 0, 20, 12}, 0xffffffff);
    EXPECT_EQ(pixel(5, 5), 0xff000000) << "nobody told of the change";
    texture->addDirtyRect({3, 2, 7, 5});
    texture->addDirtyRect({8, 4, 18, 100});
    quad({0, 0, 20, 12}, 0xffffffff);
    const auto picture = device->readTarget();
    for (int y = 0; y < 12; ++y)
        for (int x = 0; x < 20; ++x)
            ASSERT_EQ(picture[y * width + x], y >= 2 && x >= 3 && x < 18 ? 0xff606060 : 0xff000000)
                << x << ", " << y;

    const LockedRect second = texture->lockRect(1);
    EXPECT_EQ(second.pitch, 40);
    std::fill_n(second.bytes, 6 * second.pitch, uint8_t(0x90));
    texture->unlockRect(1);
    device->setSamplerState(0, SAMP_MIPFILTER, TEXF_LINEAR);
    quad({0, 0, 4, 3}, 0xffffffff);
    EXPECT_EQ(pixel(2, 2), 0xff909090);
}

TEST_F(Device3dTest, SamplersWrapOrClamp) {
    const auto texture = DeviceTexture::create(2, 1, 1, FMT_A8R8G8B8);
    auto* texels = reinterpret_cast<uint32_t*>(texture->lockRect(0).bytes);
    texels[0] = 0xff0000ff, texels[1] = 0xffff0000;
    texture->unlockRect(0);
    device->setTexture(0, texture);
    quad({0, 0, 40, 10}, 0xffffffff, 0.5f, {0, 0, 2, 1});
    device->setSamplerState(0, SAMP_ADDRESSU, TADDRESS_CLAMP);
    quad({0, 10, 40, 10}, 0xffffffff, 0.5f, {0, 0, 2, 1});
    EXPECT_EQ(pixel(25, 5), 0xff0000ff);
    EXPECT_EQ(pixel(25, 15), 0xffff0000);
}

TEST_F(Device3dTest, ReadsAllFieldsOfAVertex) {
    // Skinned, with a normal, a colour and four sets of coordinates.
    struct Vertex {
        float place[3], weights[4];
        uint8_t bones[4];
        float normal[3];
        uint32_t colour;
        float sets[4][2];
    };
    constexpr uint32_t format =
        FVF_XYZB5 | FVF_LASTBETA_UBYTE4 | FVF_NORMAL | FVF_DIFFUSE | FVF_TEX4;
    static_assert(sizeof(Vertex) == vertexStride(format));
    std::vector<Vertex> corners(3, {{},
                                    {.1f, .2f, .3f, .4f},
                                    {0, 1, 200, 255},
                                    {.5f, .6f, .7f},
                                    0x11223344,
                                    {{.01f, .02f}, {.03f, .04f}, {.05f, .06f}, {.07f, .08f}}});
    for (int i = 0; i < 3; ++i)
        corners[i].place[0] = i == 2 ? 9.0f : -1, corners[i].place[1] = i == 1 ? 9.0f : -1;
    device->setStreamSource(filled(corners));
    device->setIndices(filled(std::vector<uint32_t>{0, 1, 2}));
    device->setFVF(format);
    device->setRenderState(RS_CULLMODE, CULL_NONE);
    struct Case {
        const char* field;
        uint32_t colour;
    };
    for (const auto& [field, colour] : {Case{"blendweight", 0x661a334d},
                                        {"blendindices / 255.0", 0xff0001c8},
                                        {"vec4(normal0.xyz, 1)", 0xff8099b3},
                                        {"color0", 0x11223344},
                                        {"vec4(texcoord0.xy, texcoord3.xy)", 0x14030512}}) {
        device->setVertexShader(std::make_shared<VertexShader>(VertexShader{
            std::string("void vertexShader() { oPos = position0; oD0 = ") + field + "; }\n", 1}));
        const auto target = DeviceTexture::createTarget(4, 4, FMT_A8R8G8B8);
        device->setRenderTarget(target);
        device->drawIndexedPrimitive(0, 1);
        EXPECT_LE(distance(device->readTarget(target)[5], colour), 1) << field;
    }
}

TEST_F(Device3dTest, PixelShadersSampleEachStageAtItsOwnCoordinates) {
    const auto texture = DeviceTexture::create(2, 2, 1, FMT_A8R8G8B8);
    auto* texels = reinterpret_cast<uint32_t*>(texture->lockRect(0).bytes);
    for (int i = 0; i < 4; ++i) texels[i] = 0xff000000 | 1u << (2 * i + 8);
    texture->unlockRect(0);
    for (int stage = 0; stage < 3; ++stage) device->setTexture(stage, texture);
    device->setPixelShader(std::make_shared<PixelShader>(PixelShader{R"(
void pixelShader() {
    r0 = (texture(stages[0], t0.xy) + texture(stages[1], t1.xy) + texture(stages[2], t2.xy)) * v0;
    r0.b = texture(stages[3], t3.xy).b;
}
)"}));
    const float corner[] = {0, 0, 0, 1, 0, .2f, .2f, .8f, .2f, .8f, .8f, 0, 0};
    std::vector<float> corners;
    for (const auto& [x, y] : {std::pair{0, 0}, {9, 0}, {9, 9}, {0, 9}}) {
        corners.insert(corners.end(), std::begin(corner), std::end(corner));
        float* vertex = &corners[corners.size() - std::size(corner)];
        vertex[0] = float(x), vertex[1] = float(y);
        vertex[4] = std::bit_cast<float>(0xffffffff);
    }
    device->setFVF(FVF_XYZRHW | FVF_DIFFUSE | FVF_TEX4);
    device->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners.data());
    EXPECT_EQ(pixel(4, 4), 0xff0045ff); // texels 0, 1 and 3, and a stage without texture
}

TEST_F(Device3dTest, AShaderThatTheDriverRefusesShowsInMagenta) {
    testing::internal::CaptureStderr();
    device->setPixelShader(
        std::make_shared<PixelShader>(PixelShader{"void pixelShader() { r0 = nonsense; }\n"}));
    everywhere(0xff00ff00);
    EXPECT_EQ(pixel(5, 5), 0xffff00ff);
    EXPECT_NE(testing::internal::GetCapturedStderr().find("nonsense"), std::string::npos);
}

TEST_F(Device3dTest, DrawsOnlyWhatBuffersHold) {
    const std::vector<SolidVertex> corners = {{-1, -1, 0}, {-1, 3, 0}, {3, -1, 0}};
    device->setFVF(solidFormat);
    device->setStreamSource(filled(corners));
    device->setIndices(filled(std::vector<uint32_t>{0, 1, 2}));
    device->drawIndexedPrimitive(1, 1);
    device->drawIndexedPrimitive(0, 2);
    device->drawIndexedPrimitive(0, 0);
    EXPECT_EQ(device->counters().draws, 0);
    device->drawIndexedPrimitive(0, 1);
    EXPECT_EQ(pixel(5, 5), 0xffffffff);

    device->setStreamSource(std::make_shared<DeviceBuffer>(0));
    device->setIndices(std::make_shared<DeviceBuffer>(0));
    device->drawIndexedPrimitive(0, 1);
    EXPECT_EQ(device->counters().draws, 1);
}

TEST_F(Device3dTest, DevicesHaveStatesOfTheirOwnAndShareTextures) {
    auto second = make();
    const auto texture = plain(0xff204080);
    device->setTexture(0, texture);
    device->setRenderState(RS_ZFUNC, CMP_NEVER);
    second->setTexture(0, texture);
    everywhere(0xffffffff);
    EXPECT_EQ(pixel(0, 0), 0xff000000);

    std::swap(device, second);
    everywhere(0xffffffff);
    EXPECT_EQ(pixel(0, 0), 0xff204080);
    EXPECT_EQ(second->readTarget()[0], 0xff000000);
}

TEST_F(Device3dTest, ALostDeviceComesBack) {
    const auto texture = plain(0xff204080);
    const auto target = DeviceTexture::createTarget(4, 4, FMT_A8R8G8B8);
    device->setRenderTarget(target);
    device->clear(CLEAR_TARGET);
    device->setRenderState(RS_ZENABLE, 0);

    device->simulate(DeviceStatus::deviceLost);
    EXPECT_EQ(device->testCooperativeLevel(), DeviceStatus::deviceLost);
    EXPECT_EQ(device->reset(width, height), DeviceStatus::deviceLost);
    EXPECT_NE(device->readTarget(target)[0], 0);
    device->simulate(DeviceStatus::deviceNotReset, DeviceStatus::driverInternalError);
    EXPECT_EQ(device->reset(width, height), DeviceStatus::driverInternalError);
    EXPECT_EQ(device->testCooperativeLevel(), DeviceStatus::deviceNotReset);
    EXPECT_EQ(device->reset(0, height), DeviceStatus::invalidCall);
    EXPECT_EQ(device->reset(width, height), DeviceStatus::ok);
    EXPECT_EQ(device->testCooperativeLevel(), DeviceStatus::ok);

    EXPECT_EQ(device->renderState(RS_ZENABLE), 1);
    device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
    device->setTexture(0, texture);
    everywhere(0xffffffff);
    EXPECT_EQ(pixel(9, 9), 0xff204080);
}

TEST_F(Device3dTest, ASteadyFrameBuildsNoShaders) {
    const auto frame = [&] {
        device->clear(CLEAR_TARGET | CLEAR_ZBUFFER);
        for (const uint32_t operation : {TOP_MODULATE, TOP_ADD, TOP_SELECTARG1}) {
            device->setTextureStageState(0, TSS_COLOROP, operation);
            device->setRenderState(RS_ALPHATESTENABLE, operation == TOP_ADD);
            everywhere(0xff102030);
        }
    };
    frame();
    const DeviceCounters before = device->counters();
    frame();
    EXPECT_EQ(device->counters().shaderBuilds, before.shaderBuilds);
    EXPECT_EQ(device->counters().draws, before.draws + 3);
}

// A game without a window draws for days.
TEST_F(Device3dTest, PicturesThatNobodyPresentsLeaveNothingOnTheCard) {
    device->setTexture(0, plain(0xff123456));
    everywhere(0xffffffff);
    device->setTexture(0, nullptr);
    const std::vector<GlName> waiting = takeDiscarded();
    ASSERT_FALSE(waiting.empty());
    for (const GlName& one : waiting) discard(one);
    device->clear(CLEAR_TARGET);
    EXPECT_TRUE(takeDiscarded().empty());
}

TEST(Device3dWindow, PresentsIntoTheWindowsPicture) {
    const WindowSystem windows;
    Window window({.title = "3D", .icon = "", .width = width, .height = height, .procedure = {}});
    const auto device = Device3d::create({.window = &window, .width = width, .height = height});
    ASSERT_TRUE(device.ok()) << device.reason();
    (*device)->clear(CLEAR_TARGET);
    (*device)->setViewport({0, 0, width, 10});
    const float corners[][4] = {{0, 0, 0, 1}, {999, 0, 0, 1}, {0, 999, 0, 1}};
    (*device)->setFVF(FVF_XYZRHW);
    (*device)->drawPrimitiveUP(PT_TRIANGLELIST, 1, corners);
    (*device)->present();
    const auto picture = window.beginPaint();
    EXPECT_EQ(picture[9 * width] & 0xffffff, 0xffffff);
    EXPECT_EQ(picture[10 * width] & 0xffffff, 0);

    picture[0] = 0x123456;
    (*device)->simulate(DeviceStatus::deviceLost);
    (*device)->present();
    EXPECT_EQ(window.beginPaint()[0], 0x123456) << "a lost device leaves the picture alone";
}

TEST(Device3dWindow, DrawsInThePixelsOfAScreenThatTheDesktopEnlarges) {
    setenv("QT_SCALE_FACTOR", "1.5", 1);
    const WindowSystem windows;
    unsetenv("QT_SCALE_FACTOR");
    Window window({.title = "3D", .icon = "", .width = 40, .height = 20, .procedure = {}});
    const auto device = Device3d::create({.window = &window, .width = 40, .height = 20});
    ASSERT_TRUE(device.ok()) << device.reason();
    (*device)->clear(CLEAR_TARGET);
    const float corners[][4] = {{2, 4, 0, 1}, {12, 4, 0, 1}, {12, 10, 0, 1}, {2, 10, 0, 1}};
    (*device)->setFVF(FVF_XYZRHW);
    (*device)->drawPrimitiveUP(PT_TRIANGLEFAN, 2, corners);
    (*device)->present();
    const WindowPicture shown = window.picture();
    ASSERT_EQ(shown.width, 60);
    for (int y = 0; y < 30; ++y)
        for (int x = 0; x < 60; ++x) {
            const bool inside = x >= 3 && x < 18 && y >= 6 && y < 15;
            ASSERT_EQ(shown.pixels[y * 60 + x] & 0xffffff, inside ? 0xffffff : 0) << x << ", " << y;
        }
    EXPECT_EQ((*device)->readTarget().size(), 40u * 20u) << "whoever reads it counts as it draws";
}

} // namespace
} // namespace korvane
