// The readers and writers of model files, on bytes. A reader's reason does not name the file; a
// writer takes what prepareExportModel has made for it.
#pragma once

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

Result<LoadedModel> readXTextFile(ByteView file);
Bytes writeXTextFile(const LoadedModel& model);

Result<LoadedModel> readPcbFile(ByteView file);
Bytes writePcbFile(const LoadedModel& model);

// Figures with morph frames, at a twentieth of their size.
Result<LoadedModel> readMd2File(ByteView file);
Result<LoadedModel> readMd3File(ByteView file);

} // namespace korvane
