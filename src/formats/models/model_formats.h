// The readers and writers of model files, on bytes. A reader's reason does not name the file; a
// writer takes what prepareExportModel has made for it.
#pragma once

#include <span>

#include "formats/models/loaded_model.h"
#include "platform/bytes.h"
#include "platform/result.h"

namespace korvane {

// The reader makes a model a tenth of its size; the writer does not scale.
Result<LoadedModel> read3dsFile(ByteView file);
Bytes write3dsFile(const LoadedModel& model);

Bytes write3dsAsciiFile(const LoadedModel& model);

// Our own ".3d" files: VEK3D, or one of its two older forms.
Result<LoadedModel> readModelFile(ByteView file);
Bytes writeVek3dModel(const LoadedModel& model);

// The same with flags: frames alone belong to the meshes of another file.
constexpr uint32_t vek3dFastCompression = 1, vek3dWithoutFrames = 2, vek3dFramesAlone = 4;
Bytes writeVek3dModel(const LoadedModel& model, uint32_t flags);

Result<LoadedModel> readXTextFile(ByteView file);
Bytes writeXTextFile(const LoadedModel& model);

Result<LoadedModel> readPcbFile(ByteView file);
Bytes writePcbFile(const LoadedModel& model);

// Figures with morph frames, at a twentieth of their size.
Result<LoadedModel> readMd2File(ByteView file);
Result<LoadedModel> readMd3File(ByteView file);

// The same at a scale of the caller's choice. A triangle that is left out keeps its vertices.
Result<LoadedModel> readMd2File(ByteView file, float scale, std::span<const uint32_t> leftOut);
Result<LoadedModel> readMd2FileAtScale(ByteView file, float scale);
Result<LoadedModel> readMd3File(ByteView file, float scale);

} // namespace korvane
