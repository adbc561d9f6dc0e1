// 3DS files are trees of chunks, each with its number and its length.
#pragma once

#include "formats/models/records.h"

namespace korvane {

enum ChunkId : uint16_t {
    mainChunk = 0x4D4D,
    editorChunk = 0x3D3D,
    objectChunk = 0x4000,
    meshChunk = 0x4100,
    verticesChunk = 0x4110,
    facesChunk = 0x4120,
    faceMaterialChunk = 0x4130,
    mappingChunk = 0x4140,
    localSystemChunk = 0x4160,
    materialChunk = 0xAFFF,
    materialNameChunk = 0xA000,
    materialTextureChunk = 0xA200,
    fileNameChunk = 0xA300,
    uScaleChunk = 0xA354,
    vScaleChunk = 0xA356,
    uOffsetChunk = 0xA358,
    vOffsetChunk = 0xA35A,
    keyframerChunk = 0xB000,
    nodeChunk = 0xB002,
    frameRangeChunk = 0xB008,
    nodeNameChunk = 0xB010,
    pivotChunk = 0xB013,
    positionKeysChunk = 0xB020,
    rotationKeysChunk = 0xB021,
    scaleKeysChunk = 0xB022,
    nodeNumberChunk = 0xB030,
};

constexpr size_t chunkHeaderSize = 6;

// How much smaller the scene takes a model.
constexpr float import3dsScale = 0.1f;

// Calls visit(id, body) for each chunk in what is left. Damage inside fails `parent` too.
template <class Visit>
void walk3dsChunks(BlockStreamReader& parent, Visit visit) {
    while (!parent.failed && parent.left() >= chunkHeaderSize) {
        const uint16_t id = readBlockStreamU16(parent);
        const uint32_t length = readBlockStreamU32(parent);
        if (length < chunkHeaderSize) parent.failed = true;
        BlockStreamReader body{readBlockStreamBytes(parent, length - chunkHeaderSize)};
        if (parent.failed) return;
        visit(id, body);
        parent.failed = body.failed;
    }
}

template <class Visit>
void walk3dsChunks(BlockStreamReader& parent, ChunkId wanted, Visit visit) {
    walk3dsChunks(parent, [&](uint16_t id, BlockStreamReader& body) {
        if (id == wanted) visit(body);
    });
}

} // namespace korvane
