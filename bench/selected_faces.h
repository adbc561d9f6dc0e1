// A picture of the current object with many selected faces, beside an OpenGL program that draws the
// same triangles and lines.
#pragma once

#include "core/object_geometry.h"
#include "editor/current_object.h"
#include "editor/editor_state.h"
#include "patch_wall.h"
#include "view/main_view.h"

namespace korvane::bench {

// The mesh waits on the card; the selection is handed over for each picture.
class BareSelection : public wall::BareContext {
public:
    BareSelection(const Object& object, const wall::Matrix& toScreen)
        : indexCount_(int(object.faces.size()) * 3) {
        const GLuint program = wall::linkProgram(
            "#version 330 core\n"
            "layout(location = 0) in vec3 place; uniform mat4 toScreen; uniform float nearer;\n"
            "void main() { gl_Position = toScreen * vec4(place, 1); gl_Position.z -= nearer; }",
            "#version 330 core\n"
            "uniform vec3 colour; out vec4 pixel; void main() { pixel = vec4(colour, 1); }");
        glUseProgram(program);
        glUniformMatrix4fv(glGetUniformLocation(program, "toScreen"), 1, GL_FALSE, toScreen.data());
        colour_ = glGetUniformLocation(program, "colour");
        nearer_ = glGetUniformLocation(program, "nearer");
        glCullFace(GL_FRONT); // as for all that is no room

        std::vector<Vec3> places;
        std::vector<uint32_t> indices;
        for (const Vertex& vertex : object.vertices) places.push_back(vertex.localPosition);
        for (const Face& face : object.faces) {
            indices.insert(indices.end(), face.indices.begin(), face.indices.end());
            if (!face.group) continue;
            for (const int k : {0, 1, 2}) corners_.push_back(places[face.indices[k]]);
            for (const int k : {0, 1, 1, 2, 2, 0}) ends_.push_back(places[face.indices[k]]);
        }
        GLuint array;
        glGenVertexArrays(1, &array);
        glBindVertexArray(array);
        glEnableVertexAttribArray(0);
        glGenBuffers(3, buffers_);
        upload(buffers_[mesh], places);
        glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, buffers_[meshIndices]);
        glBufferData(GL_ELEMENT_ARRAY_BUFFER, indices.size() * 4, indices.data(), GL_STATIC_DRAW);
    }

    void frame() {
        glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
        use(buffers_[mesh], {0.5f, 0, 0}, 0);
        glDrawElements(GL_TRIANGLES, indexCount_, GL_UNSIGNED_INT, nullptr);
        upload(buffers_[selection], corners_);
        use(buffers_[selection], {1, 1, 0}, 0.005f);
        glDrawArrays(GL_TRIANGLES, 0, int(corners_.size()));
        upload(buffers_[selection], ends_);
        use(buffers_[selection], {}, 0.008f);
        glDrawArrays(GL_LINES, 0, int(ends_.size()));
        glFinish();
    }

private:
    enum { mesh, meshIndices, selection };

    static void upload(GLuint buffer, const std::vector<Vec3>& places) {
        glBindBuffer(GL_ARRAY_BUFFER, buffer);
        glBufferData(GL_ARRAY_BUFFER, places.size() * sizeof(Vec3), places.data(), GL_STREAM_DRAW);
    }

    void use(GLuint buffer, Vec3 colour, float nearer) const {
        glBindBuffer(GL_ARRAY_BUFFER, buffer);
        glVertexAttribPointer(0, 3, GL_FLOAT, GL_FALSE, 0, nullptr);
        glUniform3f(colour_, colour.x, colour.y, colour.z);
        glUniform1f(nearer_, nearer);
    }

    int indexCount_;
    GLint colour_, nearer_;
    GLuint buffers_[3];
    std::vector<Vec3> corners_, ends_;
};

inline void measureSelectedFaces() {
    RenderDevice& device = theRenderDevice;
    if (!initRenderDevice(device, wall::width, wall::height)) return;
    Object& object = *currentObject();
    for (size_t i = 0; i < object.faces.size(); ++i) object.faces[i].group = i < 100'000;
    editor.panelsVisible = editor.gridVisible = false;
    paintMainView();

    const EGLContext ours = eglGetCurrentContext();
    const auto backToOurs = [&] {
        eglMakeCurrent(eglGetCurrentDisplay(), EGL_NO_SURFACE, EGL_NO_SURFACE, ours);
    };
    const Matrix4 toEye = composePlacement(object).positions * device.viewMatrix;
    BareSelection bare(object, wall::viewProjectionOf(toEye.m, device.projectionMatrix.m));
    compare(
        "picture of it with 100,000 selected faces", "bare OpenGL",
        [&] {
            backToOurs();
            paintMainView();
            glFinish();
        },
        [&] {
            bare.makeCurrent();
            bare.frame();
        },
        "the rival's mesh has one colour and no texture");
    backToOurs();
    releaseMainView();
}

} // namespace korvane::bench
