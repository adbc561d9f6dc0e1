// A frame of a lit level, beside an OpenGL program that draws the same passes from lists that were
// laid out beforehand.
#include <map>

#include "../tests/lighting/levels.h"
#include "compare.h"
#include "core/light.h"
#include "core/matrix_builders.h"
#include "lighting/cell_boxes.h"
#include "lighting/draw/lit_picture.h"
#include "lighting/lighting_run.h"
#include "patch_wall.h"
#include "render/frame.h"
#include "render/render_modes.h"
#include "render/textures.h"
#include "render/transforms.h"
#include "scene/clones.h"
#include "scene/lifecycle.h"
#include "scene/scene_device.h"
#include "view/draw_clones.h"

namespace korvane::bench {
namespace {

// 400 rooms with a pillar each, 100 lamps, and two crates under every lamp.
bool buildLevel() {
    RenderDevice& device = theRenderDevice;
    if (!openSceneDevice(device, wall::width, wall::height)) return false;
    resetScene(theScene);
    addRooms(theScene, 20, 20);
    for (int i = 0; i < 2 * theScene.lightCount(); ++i) {
        Object crate = buildScriptBoxMesh(0.6f, 0.6f, 0.6f);
        crate.position = theScene.lights[i / 2].position + Vec3{i % 2 ? 1.0f : -0.5f, 2.2f, 0.7f};
        if (!appendObject(theScene.addedObjects, std::move(crate))) return false;
    }
    return lightScene(theScene).ok();
}

struct LitProgram {
    Vec3 eye, direction;
    EGLContext context;

    void makeCurrent() {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, context);
    }
    void frame() {
        beginRenderFrame(theRenderDevice);
        clearFrame(theRenderDevice);
        SceneImage image = prepareLitPicture(theScene, eye, direction);
        placeClones(image, true);
        drawLitPicture(std::move(image));
        endRenderFrame(theRenderDevice);
        glFinish();
    }
    std::vector<uint32_t> picture() { return theRenderDevice.d3dDevice->readTarget(); }
};

constexpr const char* vertexHead = R"(#version 330 core
uniform mat4 world, viewProjection;
uniform vec3 light, eye;
layout(location = 0) in vec3 place;
layout(location = 1) in vec3 normal;
layout(location = 2) in vec2 uv0;
layout(location = 3) in vec2 uv1;
layout(location = 4) in vec2 uv2;
)";
constexpr const char* pixelHead = R"(#version 330 core
uniform sampler2D colours, bumps, lightmap, ways;
uniform vec3 ambient, lightColour;
out vec4 pixel;
)";

struct Texts {
    const char *vertex, *pixel;
};
constexpr Texts cellTexts{R"(
out vec2 a, b, c;
void main() { gl_Position = viewProjection * (world * vec4(place, 1)); a = uv0; b = uv1; c = uv2; })",
                          R"(
in vec2 a, b, c;
void main() {
    float relief = dot(texture(bumps, a).xyz * 2 - 1, texture(ways, c).xyz * 2 - 1);
    pixel = 2 * relief * texture(colours, a) * texture(lightmap, b);
})"};
constexpr Texts crateTexts{R"(
out vec2 a; out vec3 way, between; out float strength;
void main() {
    vec3 p = (world * vec4(place, 1)).xyz, n = mat3(world) * normal, u = normalize(light - p);
    vec3 t = normalize(cross(n, abs(n.y) > 0.9 ? vec3(1, 0, 0) : vec3(0, -1, 0)));
    mat3 frame = mat3(t, cross(n, t), n);
    gl_Position = viewProjection * vec4(p, 1);
    a = uv0; way = u * frame; between = normalize(u + normalize(eye - p)) * frame;
    strength = min(2.5 / distance(light, p), 1);
})",
                           R"(
in vec2 a; in vec3 way, between; in float strength;
void main() {
    vec3 n = texture(bumps, a).xyz * 2 - 1, lamp = strength * lightColour;
    pixel = vec4(texture(colours, a).rgb * (ambient + lamp * max(dot(n, way), 0)) +
                 0.2 * lamp * pow(max(dot(n, between), 0), 8), 1);
})"};
constexpr Texts volumeTexts{R"(
void main() {
    vec3 p = (world * vec4(place, 1)).xyz, away = normalize(p - light);
    if (dot(mat3(world) * normal, away) < 0) p += 4 * uv0.x * away;
    gl_Position = viewProjection * vec4(p, 1);
})",
                            "void main() { pixel = vec4(0); }"};

// For the camera that is set on the device.
class BareLevel : public wall::BareContext {
public:
    explicit BareLevel(const SceneImage& image)
        : image_(image), cell_(link(cellTexts)), crate_(link(crateTexts)),
          volume_(link(volumeTexts)) {
        for (const int slot : {0, textureSlots::bumpMaps}) {
            glActiveTexture(slot ? GL_TEXTURE1 : GL_TEXTURE0);
            upload(findTexture(image.device, slot));
        }
        glActiveTexture(GL_TEXTURE2);
        for (const LightmapPage& page : image.device.lightmapAtlas.lightmapTable)
            pages_.push_back(upload(page.texture));

        for (const PlacedCell& cell : image.cells)
            if (cell.isInView) cells_.push_back(meshOf(*cell.object->litBuffers.render, cell));
        const auto order = [&](const Mesh& mesh) {
            return std::pair(mesh.object->attribute, lengthVec3(mesh.object->position - image.eye));
        };
        std::sort(cells_.begin(), cells_.end(),
                  [&](const Mesh& a, const Mesh& b) { return order(a) < order(b); });
        for (const PlacedObject& crate : image.added) {
            if (!image.isInView(crate)) continue;
            Lamp& lamp = lamps_[image.cells[crate.cell].object->lightIndices[0]];
            lamp.crates.push_back(meshOf(*crate.object->litBuffers.main, crate));
            lamp.volumes.push_back(meshOf(*crate.object->litBuffers.shadow, crate));
            lamp.reach = Box{crate.position, crate.position}.grown(3);
        }
    }

    void moveCrates(Vec3 way) {
        for (auto& [light, lamp] : lamps_)
            for (auto* meshes : {&lamp.crates, &lamp.volumes})
                for (Mesh& mesh : *meshes)
                    for (const int axis : {0, 1, 2}) mesh.placement(3, axis) += way[axis];
    }

    void frame() {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT | GL_STENCIL_BUFFER_BIT);
        glUseProgram(cell_.name);
        for (const Mesh& cell : cells_) drawCell(cell, false);
        for (const auto& [light, lamp] : lamps_) drawAll(crate_, lamp.crates, light, 1);
        glEnable(GL_STENCIL_TEST);
        glDepthMask(GL_FALSE);
        for (const auto& [light, lamp] : lamps_) drawShadows(light, lamp);
        glDepthMask(GL_TRUE);
        glDisable(GL_STENCIL_TEST);
        glFinish();
    }

private:
    struct Program {
        GLuint name;
        GLint world, light, lightColour;
    };
    struct Mesh {
        const Object* object;
        const VertexBufferContainer* container;
        Matrix4 placement;
        GLuint array;
    };
    struct Lamp {
        std::vector<Mesh> crates, volumes;
        Box reach;
    };

    Program link(Texts texts) const {
        const GLuint name = wall::linkProgram((std::string(vertexHead) + texts.vertex).c_str(),
                                              (std::string(pixelHead) + texts.pixel).c_str());
        const auto at = [&](const char* uniform) { return glGetUniformLocation(name, uniform); };
        const Device3d& d3d = *image_.device.d3dDevice;
        const auto& ambient = image_.scene.ambientColor;
        glUseProgram(name);
        glUniformMatrix4fv(
            at("viewProjection"), 1, GL_FALSE,
            wall::viewProjectionOf(d3d.transform(TS_VIEW), d3d.transform(TS_PROJECTION)).data());
        glUniform3f(at("eye"), image_.eye.x, image_.eye.y, image_.eye.z);
        glUniform3f(at("ambient"), ambient[0] / 2, ambient[1] / 2, ambient[2] / 2);
        int unit = 0;
        for (const char* sampler : {"colours", "bumps", "lightmap", "ways"})
            glUniform1i(at(sampler), unit++);
        return {name, at("world"), at("light"), at("lightColour")};
    }

    static GLuint upload(const std::shared_ptr<DeviceTexture>& texture) {
        GLuint name = 0;
        if (!texture) return name;
        glGenTextures(1, &name);
        glBindTexture(GL_TEXTURE_2D, name);
        glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, texture->width(), texture->height(), 0, GL_RGBA,
                     GL_UNSIGNED_BYTE, readTextureToImage(*texture).data());
        glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
        return name;
    }

    template <class Placed>
    static Mesh meshOf(const VertexBufferContainer& container, const Placed& placed) {
        GLuint array;
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
        for (const auto& [kind, bytes] :
             {std::pair{GL_ARRAY_BUFFER, container.vertexBuffer->lock()},
              {GL_ELEMENT_ARRAY_BUFFER, container.indexBuffer->lock()}}) {
            GLuint buffer;
            glGenBuffers(1, &buffer);
            glBindBuffer(kind, buffer);
            glBufferData(kind, GLsizeiptr(bytes.size()), bytes.data(), GL_STATIC_DRAW);
        }
        const VertexLayout& layout = container.layout;
        const int offsets[]{0, layout.normal, layout.uv[0], layout.uv[1], layout.uv[2]};
        for (GLuint k = 0; k < std::size(offsets); ++k) {
            if (offsets[k] < 0) continue;
            glEnableVertexAttribArray(k);
            glVertexAttribPointer(k, k < 2 ? 3 : 2, GL_FLOAT, GL_FALSE, layout.stride,
                                  reinterpret_cast<const void*>(size_t(offsets[k])));
        }
        return {placed.object, &container, placed.placement, array};
    }

    void drawCell(const Mesh& mesh, bool isInShadow) const {
        glCullFace(mesh.object->attribute == kindInterior ? GL_BACK : GL_FRONT);
        glBindVertexArray(mesh.array);
        glUniformMatrix4fv(cell_.world, 1, GL_FALSE, mesh.placement.m.data());
        for (const ContainerPart& part : mesh.container->parts) {
            if (isInShadow && part.layer % 2 == 0) continue;
            const int page = isInShadow && part.layer == 1 ? 0 : part.lightmapTexture - isInShadow;
            glActiveTexture(GL_TEXTURE2);
            glBindTexture(GL_TEXTURE_2D, pages_[page]);
            glActiveTexture(GL_TEXTURE3);
            glBindTexture(GL_TEXTURE_2D, pages_[part.lightmapTexture2]);
            glDrawElements(GL_TRIANGLES, GLsizei(part.endIndex - part.firstIndex), GL_UNSIGNED_INT,
                           reinterpret_cast<const void*>(size_t(part.firstIndex) * 4));
        }
    }

    void drawAll(const Program& program, const std::vector<Mesh>& meshes, int light,
                 float strength) const {
        const Vec3 place = image_.scene.lights[light].position;
        glUseProgram(program.name);
        glUniform3f(program.light, place.x, place.y, place.z);
        glUniform3f(program.lightColour, strength, strength, strength);
        glCullFace(GL_BACK);
        for (const Mesh& mesh : meshes) {
            glBindVertexArray(mesh.array);
            glUniformMatrix4fv(program.world, 1, GL_FALSE, mesh.placement.m.data());
            glDrawElements(GL_TRIANGLES, mesh.container->indexCount, GL_UNSIGNED_INT, nullptr);
        }
    }

    // What is drawn again takes its mark with it, so the stencil needs no clearing.
    void drawShadows(int light, const Lamp& lamp) const {
        glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
        glDisable(GL_CULL_FACE);
        glDepthFunc(GL_LESS);
        glStencilFunc(GL_ALWAYS, 0, ~0u);
        glStencilOpSeparate(GL_FRONT, GL_KEEP, GL_KEEP, GL_INCR_WRAP);
        glStencilOpSeparate(GL_BACK, GL_KEEP, GL_KEEP, GL_DECR_WRAP);
        drawAll(volume_, lamp.volumes, light, 0);

        glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
        glEnable(GL_CULL_FACE);
        glDepthFunc(GL_LEQUAL);
        glStencilFunc(GL_NOTEQUAL, 0, ~0u);
        glStencilOp(GL_KEEP, GL_KEEP, GL_ZERO);
        glUseProgram(cell_.name);
        for (const Mesh& cell : cells_)
            if (cell.object->lightIndices[0] == light &&
                lamp.reach.touches(worldBoxOf(*cell.object)))
                drawCell(cell, true);
        drawAll(crate_, lamp.crates, light, 0);
    }

    const SceneImage& image_;
    Program cell_, crate_, volume_;
    std::vector<GLuint> pages_;
    std::vector<Mesh> cells_;
    std::map<int, Lamp> lamps_;
};

// Five crates circle below each lamp.
Vec3 stepOfClones(int frame) {
    const float turn = 0.4f * float(frame);
    return Vec3{std::cos(turn), 0, std::sin(turn)} * 0.03f;
}

struct CloneProgram : LitProgram {
    int number = 0;

    void frame() {
        const Vec3 step = stepOfClones(number++);
        for (Clone& clone : cloneSettings) clone.position += step;
        LitProgram::frame();
    }
};

struct BareClones : BareLevel {
    using BareLevel::BareLevel;
    int number = 0;

    void frame() {
        moveCrates(stepOfClones(number++));
        BareLevel::frame();
    }
};

void compareClones(const LitProgram& above) {
    theScene.addedObjects.resize(1);
    for (int i = 0; i < 5 * theScene.lightCount(); ++i) {
        const Vec3 place{float(i % 5) * 0.7f - 1.4f, 1.8f + 0.2f * float(i % 3), 0.3f};
        Clone& clone = cloneSettings[i];
        clone.position = theScene.lights[i / 5].position + place;
        clone.worldObject = 0;
        clone.mode = CloneMode::added;
    }
    CloneProgram ours{above};
    ours.makeCurrent();
    SceneImage image = prepareSceneImage(theScene, above.eye);
    placeClones(image, true);
    BareClones bare(image);
    wall::compareFrames("400 rooms, 100 lamps, 500 moving clones", ours, bare);
    ours.makeCurrent();
    cloneSettings = {};
}

const Group drawing("drawing", [] {
    struct View {
        const char* what;
        Vec3 eye, direction;
    };
    startWorld();
    const bool isLit = buildLevel();
    const EGLContext context = eglGetCurrentContext();
    for (const auto& [what, eye, direction] :
         {View{"from within a room", {-3, -2, -3.5f}, {1, 0.3f, 1.2f}},
          View{"all from above", {76, -130, 20}, {0, 130, 50}}}) {
        if (!isLit) break;
        LitProgram ours{eye, direction, context};
        ours.frame();
        const SceneImage image = prepareSceneImage(theScene, eye);
        BareLevel bare(image);
        wall::compareFrames(std::string("400 rooms, 100 lamps, 200 crates, ") + what, ours, bare);
        ours.makeCurrent();
        if (direction.x == 0) compareClones(ours);
    }
    endWorld();
});

} // namespace
} // namespace korvane::bench
