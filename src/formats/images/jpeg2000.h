// JPEG 2000 pictures: lightmaps and textures in scene files, movie frames, page pictures.
#pragma once

#include <string>

#include "formats/compression/block_stream.h"
#include "formats/images/pixel_image.h"
#include "platform/result.h"

namespace korvane {

// A chunk is a u32 length and a codestream. `rate` is the byte budget in percent of three
// bytes a pixel; 0 keeps every bit. Nothing is written when the encoder fails.
Result<void> writeJpeg2000Chunk(BlockStream& out, const PixelImage& image, uint32_t rate);

// The reader then stands behind the chunk, also when its picture is refused. Bytes without a
// codestream are an empty picture: scene files hold such chunks on purpose.
Result<PixelImage> readJpeg2000Chunk(BlockStreamReader& reader);

// The codestream may stand anywhere in the data; a .jp2 file wraps it in boxes. A file without
// one is refused.
Result<PixelImage> decodeJpeg2000FromMemory(ByteView data, AlphaRule alphaRule = AlphaRule::opaque);
Result<PixelImage> readJpeg2000File(const std::string& path,
                                    AlphaRule alphaRule = AlphaRule::opaque);

// The reason of a refusal when the picture may well be sound.
inline constexpr const char* noMemoryForPicture = "there is not enough memory for the picture";

} // namespace korvane
