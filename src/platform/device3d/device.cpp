#include "platform/device3d/device.h"

#include <algorithm>
#include <bit>
#include <bitset>
#include <cmath>
#include <string>
#include <utility>

#include "platform/device3d/from_eye.h"
#include "platform/device3d/gl.h"
#include "platform/device3d/gl_state.h"
#include "platform/device3d/pipeline.h"
#include "platform/window.h"

namespace korvane {
namespace {

constexpr int lightLimit = 1024;

using Vector = std::array<float, 4>;
using Matrix = Device3d::Matrix;

constexpr Matrix identity = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// Shared by all devices. The thread that makes the first device makes it.
struct Shared {
    GlState state;
    Pipelines pipelines;
    uint64_t version = 0; // of the last value that changed
    float lineWidth = 1;
    std::vector<std::weak_ptr<DeviceTexture>> targets;
};

Shared& shared() {
    static Shared all;
    return all;
}

constexpr RenderStates firstRenderStates() {
    RenderStates states{};
    states[RS_ZENABLE] = states[RS_ZWRITEENABLE] = states[RS_COLORWRITEENABLE] = 1;
    states[RS_CLIPPING] = 1;
    states[RS_ZFUNC] = CMP_LESSEQUAL;
    states[RS_CULLMODE] = CULL_CCW;
    states[RS_FILLMODE] = FILL_SOLID;
    states[RS_SHADEMODE] = SHADE_GOURAUD;
    states[RS_SRCBLEND] = BLEND_ONE;
    states[RS_DESTBLEND] = BLEND_ZERO;
    states[RS_ALPHAFUNC] = states[RS_STENCILFUNC] = states[RS_CCW_STENCILFUNC] = CMP_ALWAYS;
    states[RS_STENCILMASK] = states[RS_STENCILWRITEMASK] = 0xffffffff;
    for (const RenderState operation :
         {RS_STENCILPASS, RS_STENCILFAIL, RS_STENCILZFAIL, RS_CCW_STENCILPASS, RS_CCW_STENCILFAIL,
          RS_CCW_STENCILZFAIL})
        states[operation] = STENCILOP_KEEP;
    return states;
}

using StageStates = std::array<uint32_t, textureStageStateCount>;

constexpr StageStates firstStageStates(int stage) {
    StageStates states{};
    states[TSS_COLOROP] = states[TSS_ALPHAOP] = stage == 0 ? TOP_MODULATE : TOP_DISABLE;
    states[TSS_COLORARG1] = states[TSS_ALPHAARG1] = TA_TEXTURE;
    states[TSS_COLORARG2] = states[TSS_ALPHAARG2] = TA_CURRENT;
    states[TSS_TEXCOORDINDEX] = stage;
    states[TSS_BUMPENVMAT00] = states[TSS_BUMPENVMAT11] = std::bit_cast<uint32_t>(1.0f);
    return states;
}

Matrix multiply(const Matrix& a, const Matrix& b) {
    Matrix product;
    for (int r = 0; r < 4; ++r)
        for (int c = 0; c < 4; ++c)
            product[4 * r + c] = a[4 * r] * b[c] + a[4 * r + 1] * b[4 + c] +
                                 a[4 * r + 2] * b[8 + c] + a[4 * r + 3] * b[12 + c];
    return product;
}

DeviceCaps askForCaps() {
    DeviceCaps caps;
    caps.formats.fill(true);
    if (openGl().empty()) glGetIntegerv(GL_MAX_TEXTURE_SIZE, &caps.maxTextureWidth);
    return caps;
}

// Everything that callers set; a reset makes it new.
struct Settings {
    std::shared_ptr<DeviceTexture> target, depth; // null: the back buffer's
    DeviceViewport viewport{};
    std::array<Matrix, transformStateCount> transforms{identity, identity, identity};
    RenderStates renderStates = firstRenderStates();
    std::array<StageStates, textureStageCount> stages;
    std::array<SamplerStates, textureStageCount> samplers;
    std::array<std::shared_ptr<DeviceTexture>, textureStageCount> textures;
    std::shared_ptr<const VertexShader> vertexShader;
    std::shared_ptr<const PixelShader> pixelShader;
    uint32_t vertexFormat = FVF_XYZ;
    std::shared_ptr<DeviceBuffer> vertices, secondVertices, indices;
    DeviceMaterial material{};
    std::vector<DeviceLight> lights{lightLimit};
    std::bitset<lightLimit> shining;

    Settings() {
        for (int stage = 0; stage < textureStageCount; ++stage) {
            stages[stage] = firstStageStates(stage);
            samplers[stage] = {TADDRESS_WRAP, TADDRESS_WRAP, TEXF_NONE, TEXF_NONE, TEXF_NONE};
        }
    }
};

// Operations leave arguments that they do not read at 0, so that equal shaders are built once.
StageSetting settingOf(const StageStates& states) {
    const auto argument = [&](TextureStageState operation, int which) -> uint8_t {
        const uint32_t op = states[operation];
        const bool reads = op > TOP_DISABLE && op != (which == 1 ? TOP_SELECTARG2 : TOP_SELECTARG1);
        return reads ? uint8_t(states[operation + which]) : 0;
    };
    return {uint8_t(states[TSS_COLOROP]),
            argument(TSS_COLOROP, 1),
            argument(TSS_COLOROP, 2),
            uint8_t(states[TSS_ALPHAOP]),
            argument(TSS_ALPHAOP, 1),
            argument(TSS_ALPHAOP, 2),
            uint8_t(states[TSS_TEXCOORDINDEX] & 3),
            0};
}

// White leaves what it is multiplied with as it is, so nothing need be looked up.
StageStates withoutTexture(StageStates states) {
    for (const TextureStageState operation : {TSS_COLOROP, TSS_ALPHAOP})
        if (states[operation] == TOP_MODULATE && states[operation + 1] == TA_TEXTURE)
            states[operation] = TOP_SELECTARG2;
    return states;
}

PipelineSetting settingOf(const Settings& now) {
    const RenderStates& states = now.renderStates;
    PipelineSetting setting;
    setting.screenVertices = (now.vertexFormat & FVF_XYZB5) == FVF_XYZRHW;
    setting.pixelShader = now.pixelShader;
    if (!setting.screenVertices) setting.vertexShader = now.vertexShader;
    if (!setting.screenVertices && !setting.vertexShader) {
        setting.tweening = states[RS_VERTEXBLEND] == VBF_TWEENING;
        setting.lighting = states[RS_LIGHTING];
        setting.colouredVertices = setting.lighting && now.vertexFormat & FVF_DIFFUSE;
    }
    setting.flat = states[RS_SHADEMODE] == SHADE_FLAT;
    setting.addSpecular = !setting.pixelShader && states[RS_SPECULARENABLE];
    if (states[RS_ALPHATESTENABLE])
        setting.alphaFunc = uint8_t(std::min<uint32_t>(states[RS_ALPHAFUNC], CMP_ALWAYS));
    for (int stage = 0; stage < textureStageCount; ++stage) {
        if (setting.pixelShader)
            setting.stages[stage].coordinates = now.stages[stage][TSS_TEXCOORDINDEX] & 3;
        else if (now.stages[stage][TSS_COLOROP] > TOP_DISABLE)
            setting.stages[stage] = settingOf(
                now.textures[stage] ? now.stages[stage] : withoutTexture(now.stages[stage]));
        else
            break;
        const int set = setting.vertexShader ? stage : setting.stages[stage].coordinates;
        if (set < 2) setting.stages[stage].wrap = uint8_t(states[RS_WRAP0 + set] & 3);
    }
    return setting;
}

// Where the groups of values begin.
constexpr int valuePlaces[valueGroupCount] = {
    0, 1, 5, 9, 10, 10 + lightingValues, 10 + lightingValues + textureStageCount};
using Values = std::array<Vector, valuePlaces[CONSTANTS] + vertexConstantCount>;

Vector colour(uint32_t word) {
    return {(word >> 16 & 0xff) / 255.0f, (word >> 8 & 0xff) / 255.0f, (word & 0xff) / 255.0f, 0};
}

void describeLighting(const Settings& now, Vector* values) {
    const DeviceMaterial& material = now.material;
    const Place eye = eyeOf(now.transforms[TS_VIEW]);
    const Place origin = originNearEye(now.transforms[TS_VIEW]);
    int count = 0;
    for (int i = 0; i < lightLimit && count < maxShiningLights; ++i) {
        if (!now.shining[i]) continue;
        const DeviceLight& light = now.lights[i];
        Vector* of = values + lightingHead + 3 * count++;
        of[0] = {light.place[0], light.place[1], light.place[2], light.directional ? 1.0f : 0.0f};
        for (int axis = 0; axis < 3 && !light.directional; ++axis) of[0][axis] -= origin[axis];
        of[1] = {light.diffuse[0], light.diffuse[1], light.diffuse[2], light.range};
        of[2] = {light.specular[0], light.specular[1], light.specular[2], light.attenuation};
    }
    values[0] = {eye[0] - origin[0], eye[1] - origin[1], eye[2] - origin[2], float(count)};
    values[1] = colour(now.renderStates[RS_AMBIENT]);
    values[1][3] = material.power;
    values[2] = material.diffuse;
    values[3] = material.ambient;
    values[4] = material.specular;
}

int vertexCount(PrimitiveType type, int primitives) {
    switch (type) {
    case PT_LINELIST: return 2 * primitives;
    case PT_TRIANGLELIST: return 3 * primitives;
    case PT_TRIANGLEFAN: return primitives + 2;
    }
    return 0;
}

GLenum glPrimitive(PrimitiveType type) {
    return type == PT_LINELIST ? GL_LINES : type == PT_TRIANGLEFAN ? GL_TRIANGLE_FAN : GL_TRIANGLES;
}

} // namespace

DeviceCaps& deviceCaps() {
    static DeviceCaps caps = askForCaps();
    return caps;
}

struct Device3d::Parts {
    Window* window;
    DeviceFormat depthFormat;
    PixelSize size{};                                     // as the caller counts
    std::shared_ptr<DeviceTexture> backBuffer, backDepth; // in the pixels of the screen
    DeviceStatus status = DeviceStatus::ok, resetResult = DeviceStatus::ok;
    DeviceCounters counters{};

    Settings now;
    DeviceViewport viewportOnTarget{}; // in its own pixels
    float lineWidth = 1;
    Pipeline* pipeline = nullptr;
    PipelineSetting pipelineSetting;
    bool pipelineChanged = true; // perhaps: a state that shapes it has changed

    Values values{};
    std::array<uint64_t, valueGroupCount> versions{}; // 0: to be computed anew

    PixelSize onScreen(PixelSize wanted) const {
        const auto [width, height] = window ? window->size() : PixelSize{};
        if (width <= 0 || height <= 0) return wanted;
        const PixelSize shown = window->sizeOnScreen();
        return {int((int64_t(wanted.width) * shown.width + width / 2) / width),
                int((int64_t(wanted.height) * shown.height + height / 2) / height)};
    }

    // False when the size is refused.
    bool makeBackBuffer(PixelSize wanted) {
        const auto [columns, rows] = onScreen(wanted);
        auto colours = DeviceTexture::createTarget(columns, rows, FMT_X8R8G8B8);
        if (!colours) return false;
        size = wanted;
        backBuffer = std::move(colours);
        backDepth = DeviceTexture::createTarget(columns, rows, depthFormat);
        return true;
    }

    PixelSize targetSize() const {
        return now.target ? PixelSize{now.target->width(), now.target->height()} : size;
    }

    // False after the desktop's scale has changed. A window of another size is fitted by its owner.
    bool fitsScreen() const {
        if (!window || window->size() != size) return true;
        return window->sizeOnScreen() == PixelSize{backBuffer->width(), backBuffer->height()};
    }

    // Pixels of the target for each one of the caller.
    std::array<float, 2> enlargement() const {
        if (now.target) return {1, 1};
        return {float(backBuffer->width()) / float(size.width),
                float(backBuffer->height()) / float(size.height)};
    }

    void fitViewport() {
        const auto [x, y] = enlargement();
        const DeviceViewport& given = now.viewport;
        const int left = int(std::lround(float(given.x) * x));
        const int top = int(std::lround(float(given.y) * y));
        viewportOnTarget = {left, top, int(std::lround(float(given.x + given.width) * x)) - left,
                            int(std::lround(float(given.y + given.height) * y)) - top};
        lineWidth = std::max(1.0f, std::floor(x + 0.25f));
        versions[VIEWPORT] = versions[FACTORS] = 0;
    }

    void bind(const std::shared_ptr<DeviceTexture>& target,
              const std::shared_ptr<DeviceTexture>& depth) {
        GlState& gl = shared().state;
        const GLuint colours = target->onCard(), depths = depth ? depth->onCard() : 0;
        if (target->framebuffer_ == 0) {
            glGenFramebuffers(1, &target->framebuffer_);
            gl.bindFramebuffer(target->framebuffer_);
            glFramebufferTexture2D(GL_FRAMEBUFFER, GL_COLOR_ATTACHMENT0, GL_TEXTURE_2D, colours, 0);
            auto& targets = shared().targets;
            std::erase_if(targets, [](const auto& known) { return known.expired(); });
            targets.push_back(target);
        }
        gl.bindFramebuffer(target->framebuffer_);
        if (target->depth_ == depth) return;
        target->depth_ = depth;
        glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER, 0);
        glFramebufferRenderbuffer(GL_FRAMEBUFFER,
                                  depth && depth->format() == FMT_D24S8
                                      ? GL_DEPTH_STENCIL_ATTACHMENT
                                      : GL_DEPTH_ATTACHMENT,
                                  GL_RENDERBUFFER, depths);
    }

    void bindTarget() {
        bind(now.target ? now.target : backBuffer, now.depth ? now.depth : backDepth);
        shared().state.setViewport(viewportOnTarget);
        if (std::exchange(shared().lineWidth, lineWidth) != lineWidth) glLineWidth(lineWidth);
    }

    // For who counts in the pixels of the desktop.
    std::shared_ptr<DeviceTexture> reducedBackBuffer() {
        const auto [width, height] = size;
        if (backBuffer->width() == width && backBuffer->height() == height) return backBuffer;
        bind(backBuffer, backDepth);
        auto reduced = DeviceTexture::createTarget(width, height, FMT_X8R8G8B8);
        bind(reduced, nullptr);
        shared().state.setViewport({0, 0, width, height});
        glBindFramebuffer(GL_READ_FRAMEBUFFER, backBuffer->framebuffer_);
        glBlitFramebuffer(0, 0, backBuffer->width(), backBuffer->height(), 0, 0, width, height,
                          GL_COLOR_BUFFER_BIT, GL_LINEAR);
        glBindFramebuffer(GL_READ_FRAMEBUFFER, reduced->framebuffer_);
        return reduced;
    }

    void findPipeline() {
        if (!pipelineChanged) return;
        pipelineChanged = false;
        PipelineSetting setting = settingOf(now);
        if (pipeline && setting == pipelineSetting) return;
        Pipelines& all = shared().pipelines;
        const int before = all.count();
        pipeline = &all.find(setting);
        counters.shaderBuilds += all.count() - before;
        pipelineSetting = std::move(setting);
    }

    void compute(ValueGroup group) {
        Vector* to = &values[valuePlaces[group]];
        const auto store = [&](const Matrix& m) {
            for (int i = 0; i < 4; ++i) to[i] = {m[i], m[4 + i], m[8 + i], m[12 + i]};
        };
        switch (group) {
        case VIEWPORT: {
            const DeviceViewport& part = viewportOnTarget;
            const float x = 2.0f / part.width, y = 2.0f / part.height;
            *to = {x, y, -1 - x * part.x, -1 - y * part.y};
            break;
        }
        case WORLD:
            store(placementFrom(originNearEye(now.transforms[TS_VIEW]), now.transforms[TS_WORLD]));
            break;
        case VIEW_PROJECTION: {
            const Matrix& view = now.transforms[TS_VIEW];
            store(multiply(viewFrom(originNearEye(view), view), now.transforms[TS_PROJECTION]));
            break;
        }
        case FACTORS: {
            const auto [x, y] = enlargement();
            *to = {float(now.renderStates[RS_ALPHAREF] & 0xff),
                   std::bit_cast<float>(now.renderStates[RS_TWEENFACTOR]), x, y};
            break;
        }
        case LIGHTING: describeLighting(now, to); break;
        case BUMPS:
            for (const StageStates& stage : now.stages)
                *to++ = {std::bit_cast<float>(stage[TSS_BUMPENVMAT00]),
                         std::bit_cast<float>(stage[TSS_BUMPENVMAT01]),
                         std::bit_cast<float>(stage[TSS_BUMPENVMAT10]),
                         std::bit_cast<float>(stage[TSS_BUMPENVMAT11])};
            break;
        default: break;
        }
    }

    // Shaders keep the values that they got last, so a group is sent only to those that miss it.
    void sendValues() {
        for (int i = 0; i < valueGroupCount; ++i) {
            if (pipeline->sizes[i] == 0) continue;
            if (versions[i] == 0) {
                compute(ValueGroup(i));
                versions[i] = ++shared().version;
            }
            if (pipeline->versions[i] == versions[i]) continue;
            pipeline->versions[i] = versions[i];
            glUniform4fv(pipeline->places[i], pipeline->sizes[i], values[valuePlaces[i]].data());
        }
    }

    void prepareDraw(const VertexSource& source) {
        GlState& gl = shared().state;
        bindTarget();
        findPipeline();
        gl.apply(now.renderStates);
        for (int stage = 0; pipeline->textures >> stage; ++stage) {
            if (!(pipeline->textures >> stage & 1)) continue;
            const auto& texture = now.textures[stage];
            gl.bindTexture(stage, texture ? texture->onCard() : gl.white(), now.samplers[stage]);
        }
        gl.use(*pipeline);
        sendValues();
        gl.bindVertices(source);
        ++counters.draws;
    }
};

Device3d::Device3d(std::unique_ptr<Parts> parts) : parts_(std::move(parts)) {}
Device3d::~Device3d() = default;

Result<std::shared_ptr<Device3d>> Device3d::create(const DeviceSetup& setup) {
    if (!openGl().empty()) return refused(openGl());
    auto parts = std::make_unique<Parts>();
    parts->window = setup.window;
    parts->depthFormat = setup.depth;
    std::shared_ptr<Device3d> device(new Device3d(std::move(parts)));
    if (device->reset(setup.width, setup.height) != DeviceStatus::ok)
        return refused("the graphics card cannot draw " + std::to_string(setup.width) + " x " +
                       std::to_string(setup.height) + " pixels");
    return device;
}

DeviceStatus Device3d::testCooperativeLevel() const {
    const bool isStale = parts_->status == DeviceStatus::ok && !parts_->fitsScreen();
    return isStale ? DeviceStatus::deviceNotReset : parts_->status;
}

DeviceStatus Device3d::reset(int width, int height) {
    Parts& p = *parts_;
    if (p.status != DeviceStatus::ok && p.status != DeviceStatus::deviceNotReset) return p.status;
    if (p.resetResult != DeviceStatus::ok) return std::exchange(p.resetResult, DeviceStatus::ok);
    if (!p.makeBackBuffer({width, height})) return DeviceStatus::invalidCall;
    p.now = Settings();
    p.versions = {};
    p.pipelineChanged = true;
    p.status = DeviceStatus::ok;
    setRenderTarget(nullptr);
    shared().state.collect();
    return DeviceStatus::ok;
}

void Device3d::present() {
    Parts& p = *parts_;
    if (!p.window || p.status != DeviceStatus::ok) return;
    const int width = p.backBuffer->width(), height = p.backBuffer->height();
    const std::span<uint32_t> picture = p.window->beginPaint({width, height});
    p.bind(p.backBuffer, p.backDepth);
    glReadPixels(0, 0, width, height, GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV, picture.data());
    p.window->endPaint();
}

// Every picture begins with it, also one that nobody presents.
void Device3d::clear(int flags, uint32_t wanted) {
    shared().state.collect();
    parts_->bindTarget();
    const auto [red, green, blue, none] = colour(wanted);
    glClearColor(red, green, blue, float(wanted >> 24) / 255.0f);
    shared().state.clear((flags & CLEAR_TARGET ? GL_COLOR_BUFFER_BIT : 0) |
                         (flags & CLEAR_ZBUFFER ? GL_DEPTH_BUFFER_BIT : 0) |
                         (flags & CLEAR_STENCIL ? GL_STENCIL_BUFFER_BIT : 0));
}

void Device3d::setRenderTarget(std::shared_ptr<DeviceTexture> target) {
    Parts& p = *parts_;
    p.now.target = std::move(target);
    const auto [width, height] = p.targetSize();
    setViewport({0, 0, width, height});
}

void Device3d::setDepthStencil(std::shared_ptr<DeviceTexture> depth) {
    parts_->now.depth = std::move(depth);
}

void Device3d::setViewport(DeviceViewport wanted) {
    Parts& p = *parts_;
    const auto [width, height] = p.targetSize();
    const int left = std::clamp(wanted.x, 0, width);
    const int top = std::clamp(wanted.y, 0, height);
    const int right = std::clamp(wanted.x + wanted.width, left, width);
    const int bottom = std::clamp(wanted.y + wanted.height, top, height);
    p.now.viewport = {left, top, right - left, bottom - top};
    p.fitViewport();
}

DeviceViewport Device3d::viewport() const { return parts_->now.viewport; }

void Device3d::setTransform(TransformState which, const Matrix& matrix) {
    Parts& p = *parts_;
    if (p.now.transforms[which] == matrix) return;
    p.now.transforms[which] = matrix;
    if (which != TS_PROJECTION) p.versions[WORLD] = 0;
    if (which != TS_WORLD) p.versions[VIEW_PROJECTION] = p.versions[LIGHTING] = 0;
}

const Device3d::Matrix& Device3d::transform(TransformState which) const {
    return parts_->now.transforms[which];
}

void Device3d::setMaterial(const DeviceMaterial& material) {
    if (parts_->now.material == material) return;
    parts_->now.material = material;
    parts_->versions[LIGHTING] = 0;
}

void Device3d::setLight(int light, const DeviceLight& description) {
    if (light < 0 || light >= lightLimit || parts_->now.lights[light] == description) return;
    parts_->now.lights[light] = description;
    parts_->versions[LIGHTING] = 0;
}

void Device3d::lightEnable(int light, bool enable) {
    if (light < 0 || light >= lightLimit || parts_->now.shining[light] == enable) return;
    parts_->now.shining[light] = enable;
    parts_->versions[LIGHTING] = 0;
}

void Device3d::setRenderState(RenderState state, uint32_t value) {
    Parts& p = *parts_;
    if (p.now.renderStates[state] == value) return;
    p.now.renderStates[state] = value;
    switch (state) {
    case RS_SHADEMODE:
    case RS_ALPHATESTENABLE:
    case RS_ALPHAFUNC:
    case RS_LIGHTING:
    case RS_SPECULARENABLE:
    case RS_VERTEXBLEND:
    case RS_WRAP0:
    case RS_WRAP1: p.pipelineChanged = true; break;
    case RS_ALPHAREF:
    case RS_TWEENFACTOR: p.versions[FACTORS] = 0; break;
    case RS_AMBIENT: p.versions[LIGHTING] = 0; break;
    default: break;
    }
}

void Device3d::setTextureStageState(int stage, TextureStageState state, uint32_t value) {
    if (stage < 0 || stage >= textureStageCount || parts_->now.stages[stage][state] == value)
        return;
    parts_->now.stages[stage][state] = value;
    if (state >= TSS_BUMPENVMAT00)
        parts_->versions[BUMPS] = 0;
    else
        parts_->pipelineChanged = true;
}

void Device3d::setSamplerState(int sampler, SamplerState state, uint32_t value) {
    if (sampler >= 0 && sampler < textureStageCount) parts_->now.samplers[sampler][state] = value;
}

void Device3d::setSampling(int sampler, TextureSampling sampling) {
    for (const SamplerState side : {SAMP_ADDRESSU, SAMP_ADDRESSV})
        setSamplerState(sampler, side, sampling.clamp ? TADDRESS_CLAMP : TADDRESS_WRAP);
    setSamplerState(sampler, SAMP_MIPFILTER, sampling.mipFilter ? TEXF_LINEAR : TEXF_NONE);
}

void Device3d::setTexture(int stage, std::shared_ptr<DeviceTexture> texture) {
    if (stage < 0 || stage >= textureStageCount) return;
    auto& now = parts_->now.textures[stage];
    if (!now != !texture) parts_->pipelineChanged = true;
    now = std::move(texture);
}

uint32_t Device3d::renderState(RenderState state) const { return parts_->now.renderStates[state]; }

uint32_t Device3d::textureStageState(int stage, TextureStageState state) const {
    return parts_->now.stages[stage][state];
}

uint32_t Device3d::samplerState(int sampler, SamplerState state) const {
    return parts_->now.samplers[sampler][state];
}

const std::shared_ptr<DeviceTexture>& Device3d::texture(int stage) const {
    return parts_->now.textures[stage];
}

void Device3d::setVertexShader(std::shared_ptr<const VertexShader> shader) {
    if (parts_->now.vertexShader == shader) return;
    parts_->now.vertexShader = std::move(shader);
    parts_->pipelineChanged = true;
}

void Device3d::setPixelShader(std::shared_ptr<const PixelShader> shader) {
    if (parts_->now.pixelShader == shader) return;
    parts_->now.pixelShader = std::move(shader);
    parts_->pipelineChanged = true;
}

const std::shared_ptr<const VertexShader>& Device3d::vertexShader() const {
    return parts_->now.vertexShader;
}

const std::shared_ptr<const PixelShader>& Device3d::pixelShader() const {
    return parts_->now.pixelShader;
}

void Device3d::setVertexShaderConstant(int first, std::span<const Vector> constants) {
    if (first < 0 || first > vertexConstantCount) return;
    const size_t count = std::min(constants.size(), size_t(vertexConstantCount - first));
    std::copy_n(constants.begin(), count, &parts_->values[valuePlaces[CONSTANTS] + first]);
    parts_->versions[CONSTANTS] = 0;
}

void Device3d::setFVF(uint32_t format) {
    if (parts_->now.vertexFormat == format) return;
    parts_->now.vertexFormat = format;
    parts_->pipelineChanged = true;
}

void Device3d::setStreamSource(std::shared_ptr<DeviceBuffer> vertices,
                               std::shared_ptr<DeviceBuffer> second) {
    parts_->now.vertices = std::move(vertices);
    parts_->now.secondVertices = std::move(second);
}

void Device3d::setIndices(std::shared_ptr<DeviceBuffer> indices) {
    parts_->now.indices = std::move(indices);
}

void Device3d::drawPrimitiveUP(PrimitiveType type, int count, const void* vertices) {
    if (count <= 0) return;
    Parts& p = *parts_;
    GlState& gl = shared().state;
    const int total = vertexCount(type, count);
    const int first = gl.pass(vertices, total, vertexStride(p.now.vertexFormat));
    p.prepareDraw({p.now.vertexFormat, gl.passing()});
    glDrawArrays(glPrimitive(type), first, total);
}

void Device3d::drawIndexedPrimitive(int firstIndex, int triangleCount) {
    Parts& p = *parts_;
    if (!p.now.vertices || !p.now.indices || triangleCount <= 0 || firstIndex < 0 ||
        4 * (int64_t(firstIndex) + 3 * int64_t(triangleCount)) >
            int64_t(p.now.indices->bytes_.size()))
        return;
    const auto& second = p.now.secondVertices;
    p.prepareDraw(
        {p.now.vertexFormat, p.now.vertices->onCard(), second ? second->onCard() : GLuint(0)});
    shared().state.bindIndices(p.now.indices->onCard());
    glDrawElements(GL_TRIANGLES, 3 * triangleCount, GL_UNSIGNED_INT,
                   reinterpret_cast<const void*>(size_t(4) * firstIndex));
}

std::vector<uint32_t> Device3d::readTarget(const std::shared_ptr<DeviceTexture>& wanted) {
    Parts& p = *parts_;
    const auto target = wanted ? wanted : p.reducedBackBuffer();
    p.bind(target, target->depth_);
    std::vector<uint32_t> pixels(size_t(target->width()) * target->height());
    glReadPixels(0, 0, target->width(), target->height(), GL_BGRA, GL_UNSIGNED_INT_8_8_8_8_REV,
                 pixels.data());
    return pixels;
}

std::vector<uint8_t> Device3d::readStencil(const std::shared_ptr<DeviceTexture>& wanted) {
    const auto& depth = wanted ? wanted : parts_->backDepth;
    std::vector<uint8_t> stencil(size_t(depth->width()) * depth->height());
    GLuint framebuffer;
    glGenFramebuffers(1, &framebuffer);
    shared().state.bindFramebuffer(framebuffer);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, GL_DEPTH_STENCIL_ATTACHMENT, GL_RENDERBUFFER,
                              depth->onCard());
    glDrawBuffer(GL_NONE);
    glReadBuffer(GL_NONE);
    glReadPixels(0, 0, depth->width(), depth->height(), GL_STENCIL_INDEX, GL_UNSIGNED_BYTE,
                 stencil.data());
    discard({GlKind::framebuffer, framebuffer});
    shared().state.collect();
    return stencil;
}

DeviceCounters Device3d::counters() const { return parts_->counters; }

void Device3d::simulate(DeviceStatus status, DeviceStatus resetResult) {
    parts_->status = status;
    parts_->resetResult = resetResult;
    if (status == DeviceStatus::ok) return;
    glClearColor(0.8f, 0.2f, 0.6f, 0.4f);
    glClearStencil(0x55);
    for (const auto& reference : shared().targets) {
        const auto target = reference.lock();
        if (!target) continue;
        parts_->bind(target, target->depth_);
        shared().state.setViewport({0, 0, target->width(), target->height()});
        shared().state.clear(GL_COLOR_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
    }
    glClearStencil(0);
}

} // namespace korvane
