#include "formats/images/jpeg2000.h"

#include <algorithm>
#include <array>
#include <bit>

#include "formats/images/openjpeg_handles.h"

namespace korvane {
namespace {

OpenjpegImage toSamples(const PixelImage& image) {
    const uint32_t count = image.grey ? 1 : image.hasAlpha ? 4 : 3;
    opj_image_cmptparm_t component{};
    component.dx = component.dy = 1;
    component.w = image.width;
    component.h = image.height;
    component.prec = 8;
    std::array<opj_image_cmptparm_t, 4> components;
    components.fill(component);
    OpenjpegImage samples(
        opj_image_create(count, components.data(), image.grey ? OPJ_CLRSPC_GRAY : OPJ_CLRSPC_SRGB));
    if (!samples) return samples;
    samples->x1 = image.width;
    samples->y1 = image.height;
    const size_t step = image.bytesPerPixel(), pixels = size_t(image.width) * image.height;
    for (uint32_t c = 0; c < count; ++c)
        for (size_t i = 0; i < pixels; ++i) samples->comps[c].data[i] = image.pixels[i * step + c];
    return samples;
}

// Each level halves the picture, and the library refuses to halve a single row or column.
int resolutionLevels(const PixelImage& image) {
    return std::min(6, int(std::bit_width(std::min(image.width, image.height))));
}

opj_cparameters_t codingParameters(const PixelImage& image, uint32_t components, uint32_t rate) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.prog_order = OPJ_LRCP;
    parameters.numresolution = resolutionLevels(image);
    parameters.cblockw_init = parameters.cblockh_init = 64;
    parameters.irreversible = 0;
    parameters.tcp_mct = components >= 3;

    // The library wants to know how many times smaller than the samples the result may be.
    const uint64_t pixels = uint64_t(image.width) * image.height;
    const uint64_t budget = pixels * 3 * rate / 100;
    const bool everyBit = budget == 0 || budget >= pixels * components;
    parameters.tcp_numlayers = 1;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_rates[0] = everyBit ? 0 : float(double(pixels * components) / double(budget));
    return parameters;
}

OpenjpegStream openSink(BlockStream& sink) {
    OpenjpegStream stream(opj_stream_create(openjpegBuffer, OPJ_FALSE));
    opj_stream_set_user_data(stream.get(), &sink, nullptr);
    opj_stream_set_write_function(stream.get(), [](void* from, OPJ_SIZE_T size, void* user) {
        writeBlockStreamBytes(*static_cast<BlockStream*>(user),
                              {static_cast<const uint8_t*>(from), size});
        return size;
    });
    return stream;
}

} // namespace

Result<void> writeJpeg2000Chunk(BlockStream& out, const PixelImage& image, uint32_t rate) {
    if (!image.hasPixels()) return refused("there is no picture to pack as JPEG 2000");
    const OpenjpegImage samples = toSamples(image);
    if (!samples) return refused("not enough memory to pack the picture as JPEG 2000");
    opj_cparameters_t parameters = codingParameters(image, samples->numcomps, rate);
    BlockStream codestream;
    const OpenjpegStream stream = openSink(codestream);
    const OpenjpegCodec codec(opj_create_compress(OPJ_CODEC_J2K));
    if (!opj_setup_encoder(codec.get(), &parameters, samples.get()) ||
        !setOpenjpegThreads(codec.get(), uint64_t(image.width) * image.height) ||
        !opj_start_compress(codec.get(), samples.get(), stream.get()) ||
        !opj_encode(codec.get(), stream.get()) || !opj_end_compress(codec.get(), stream.get()))
        return refused("the picture cannot be packed as JPEG 2000");
    writeBlockStreamU32(out, uint32_t(codestream.bytes.size()));
    writeBlockStreamBytes(out, codestream.bytes);
    return {};
}

} // namespace korvane
