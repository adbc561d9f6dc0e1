// Small files of every kind, written field by field and without our own writers.
#pragma once

#include <string>
#include <vector>

#include "packed_models.h"

namespace korvane::sample_models {

struct Zeros {
    size_t count;
};

// Numbers as they are typed; a text gets no NUL unless it is a std::string.
template <class... Fields>
Bytes fields(const Fields&... all) {
    BlockStream out;
    [[maybe_unused]] const auto write = [&]<class Field>(const Field& field) {
        if constexpr (std::is_same_v<Field, Bytes>)
            writeBlockStreamBytes(out, field);
        else if constexpr (std::is_same_v<Field, Zeros>)
            writeBlockStreamField(out, "", field.count);
        else if constexpr (std::is_same_v<Field, std::string>)
            writeBlockStreamString(out, field);
        else if constexpr (std::is_array_v<Field>)
            writeTag(out, field);
        else
            writeRecord(out, field);
    };
    (write(all), ...);
    return out.bytes;
}

using namespace std::string_literals;
using u16 = uint16_t;
using u8 = uint8_t;

template <class... Fields>
Bytes chunk(u16 id, const Fields&... all) {
    const Bytes body = fields(all...);
    return fields(id, uint32_t(body.size() + 6), body);
}

// Two faces: the first plain, the second of wood. The materials stand behind the mesh.
inline Bytes file3ds(u16 lastCorner = 2) {
    const Bytes mesh =
        chunk(0x4100, chunk(0x4110, u16(3), 10.f, 20.f, 30.f, 0.f, 0.f, 0.f, 10.f, 0.f, 0.f),
              chunk(0x4140, u16(3), .25f, .75f, Zeros{16}),
              chunk(0x4160, 2.f, 0.f, 0.f, 0.f, 2.f, 0.f, 0.f, 0.f, 2.f, 5.f, 5.f, 5.f),
              chunk(0x4120, u16(2), std::array<u16, 8>{0, 1, 2, 0, 1, 0, lastCorner, 0},
                    chunk(0x4130, "wood"s, u16(1), u16(1))));
    const Bytes wood =
        chunk(0xAFFF, chunk(0xA000, "wood"s), chunk(0xA200, chunk(0xA300, "oak.jpg"s)));
    return chunk(0x4D4D, chunk(0x3D3D, chunk(0x4000, "Box"s, mesh),
                               chunk(0xAFFF, chunk(0xA000, "plain"s)), wood));
}

inline Bytes fileX(const std::string& faces = "1; 5; 0,1,2,3,4;;") {
    const std::string text = R"(xof 0303txt 0032
template Mesh { <3D82AB44> DWORD nVertices; [...] }
// Frame Comment {
Frame Outer{ FrameTransformMatrix { 1,0,0,0, 0,1,0,0, 0,0,1,0, 10,0,0,1;; }
  frame { Mesh Gable { 5; 1.0; 2.0; 3.0;, 0;0;0;, 1;0;0;, 1;1;0;, 0;1;1e-60;; )" +
                             faces + R"(
      MeshMaterialList { 1;1;0;; { Red } Material { TextureFilename { "a}.png"; } } }
      MeshTextureCoords uv { 5; 0.25;0.75;, 0;0;, 0;0;, 0;0;, 0;0;; } }
    FrameTransformMatrix { -2,0,0,0, 0,2,0,0, 0,0,2,0, 0,0,0,1;; } } })";
    return {text.begin(), text.end()};
}

// Modelled ten times too large and with z up. The bones, one above the other, put it right, and the
// frame around the mesh has no say.
inline Bytes figureX() {
    const std::string_view text = R"(xof 0303txt 0032
Frame { FrameTransformMatrix { 1,0,0,0, 0,0,1,0, 0,1,0,0, 0,0,0,1;; }
  Frame Hip { FrameTransformMatrix { 1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,5,1;; }
    Frame Head { FrameTransformMatrix { 1,0,0,0, 0,1,0,0, 0,0,1,0, 0,0,5,1;; } } }
  Frame { FrameTransformMatrix { 3,0,0,0, 0,3,0,0, 0,0,3,0, 7,7,7,1;; }
    Mesh { 3; 10;20;180;, 0;0;0;, 10;0;0;; 1; 3;0,1,2;;
      SkinWeights { "Hip"; 3; 0,1,2; 0.5,1,1; .1,0,0,0, 0,.1,0,0, 0,0,.1,0, 0,0,-5,1;; }
      SkinWeights { "Head"; 1; 0; 0.5; .1,0,0,0, 0,.1,0,0, 0,0,.1,0, 0,0,-10,1;; } } } })";
    return {text.begin(), text.end()};
}

// Vertex 0 is used with the places 0, 1 and 1 of the picture.
inline Bytes fileMd2(int frames = 2, u16 lastVertex = 2) {
    Bytes file =
        fields("IDP2", 8, 64, 32, 0, 0, 3, 2, 3, 0, frames, 0, 68, 76, 112, 0, 0,
               std::array<u16, 4>{16, 16, 32, 8}, std::array<u16, 6>{0, 1, 2, 0, 0, 0},
               std::array<u16, 6>{0, 1, 2, 1, 0, 0}, std::array<u16, 6>{0, 1, lastVertex, 1, 0, 0});
    for (int i = 0; i < frames; ++i)
        file = fields(file, .5f, .5f, .5f, float(1 + i), 2.f, 3.f, "sixteen letters!",
                      std::array<u8, 12>{2, 4, 6, 0, 9, 0, 0, 0, 0, 9, 0, 0});
    return file;
}

inline Bytes fileMd3(int surfaces = 2) {
    const Bytes surface =
        fields("IDP3", Zeros{68}, 1, 0, 3, 1, 108, 0, 120, 144, 168, 0, 1, 2, Zeros{24},
               std::array<int16_t, 12>{64, 128, -64, 0, 64, 0, 0, 0, 0, 64, 0, 0});
    return fields("IDP3", 15, Zeros{68}, 1, 0, surfaces, 0, 108, 0, 164, 0, Zeros{40}, "stand",
                  Zeros{11}, surface, surface);
}

// A skinned mesh that ignores its node, and a mesh with a frame below a light that is turned by
// half a turn about y.
inline Bytes chunksVek3d(int frameVertices = 3) {
    const auto node = [](int id, const std::string& name, int parent, float x, float turn) {
        return fields(id, name, parent, x, 0.f, 0.f, 0.f, turn, 0.f, turn ? 0.f : 1.f, Zeros{52});
    };
    const Bytes mesh = fields(3, 1, 1.f, 2.f, 3.f, .25f, .25f, Zeros{40}, 0, 1, 2, 0, 0);
    return fields("INFO", 3, 4, 5, "????", "MESH", 4, node(2'000'000'000, "skin", -1, 7, 0), mesh,
                  0, 1, Zeros{24}, 0, 0, 1, Zeros{8}, "MESH", 1, node(-5, "arm", 9, 1, 0), mesh,
                  "ANIM", 9, 2, 0, 2, Zeros{32}, "ANI3", -5, 1, 0, 0x40, 4, frameVertices, "run"s,
                  1.f, -2.f, -3.f, Zeros{24}, "LIGH", 0x40, node(9, "lamp", 0, 10, 3), Zeros{24},
                  "TE2_", 1, "c:\\maps\\oak.png"s, Zeros{24}, 2.f, Zeros{16}, 1.f, Zeros{40},
                  "MAT_", 0, 0, -1, Zeros{40}, "ENDF", "MESH");
}

// A skinned, textured triangle that two nodes carry. Its bones are the nodes 30 and 31, which have
// no mesh; the second has keys, and so has the node "two". All axes can be turned or scaled.
inline Bytes chunksPcb(const std::array<float, 9>& axes = {1, 0, 0, 0, 1, 0, 0, 0, 1}) {
    const auto reference = [](int id) { return fields(Zeros{16}, id, 0); };
    const auto matrix = [&](float x, float y, float z) {
        const auto& a = axes;
        return std::array<float, 16>{a[0], a[1], a[2], 0, a[3], a[4], a[5], 0,
                                     a[6], a[7], a[8], 0, x,    y,    z,    1};
    };
    const auto vertex = [](float x, float y, int bone) {
        return fields(x, y, 3.f, 1, 1.f, 1, bone);
    };
    const auto corner = [](int index) { return fields(index, Zeros{28}, 1, .25f, .25f); };
    const auto face = [&](int last) {
        return fields(reference(70), 0, corner(0), corner(1), corner(last));
    };
    const auto node = [&](const std::string& name, int id, int parent, int object) {
        return fields(name, reference(id), reference(parent), Zeros{26 + 36}, matrix(10, 0, 0), 0,
                      Zeros{3}, reference(object));
    };
    const auto keys = [&](const std::string& name, int id) {
        return fields(name, reference(0), reference(id), Zeros{12}, 1, 1, 0, 0, 1.f, 2.f, 3.f,
                      Zeros{44}, 0, 0.f, 1.f, 0.f, 0.f, Zeros{20});
    };
    return fields("MAINCHUNK", Zeros{16}, 1, 1, 1, 2, Zeros{28}, 4, "APRSCHUNK", keys("two", 21),
                  keys("tip", 31), "TEXMCHUNK", "oak.bmp"s, reference(50), 1, 1, 0, "note"s, 1, 1,
                  0, 0, 2.f, 0.f, 0.f, 0.f, 1.f, Zeros{28}, u8(1), 0, "MATLCHUNK", "wood"s,
                  reference(70), 0, reference(0), reference(50), Zeros{240 + 231}, 1, 1, Zeros{5},
                  "TOPOCHUNK", "mesh"s, reference(5), u8(1), 3, 2, 2, 0, vertex(1, 2, 0),
                  vertex(0, 0, 1), vertex(1, 0, 200), face(2), face(3), reference(31),
                  matrix(1, 2, 3), reference(30), matrix(0, 0, 0), "MESHCHUNK",
                  node("one", 20, 0, 5), node("two", 21, 0, 5), node("root", 30, 0, -1),
                  node("tip", 31, 30, -1));
}

} // namespace korvane::sample_models
