// What reading and writing JPEG 2000 share of the library that does the coding.
#pragma once

#include <cstdint>
#include <memory>

#include <openjpeg.h>

namespace korvane {

template <auto release>
struct OpenjpegRelease {
    template <class T>
    void operator()(T* thing) const {
        release(thing);
    }
};
using OpenjpegCodec = std::unique_ptr<opj_codec_t, OpenjpegRelease<opj_destroy_codec>>;
using OpenjpegStream = std::unique_ptr<opj_stream_t, OpenjpegRelease<opj_stream_destroy>>;
using OpenjpegImage = std::unique_ptr<opj_image_t, OpenjpegRelease<opj_image_destroy>>;

constexpr size_t openjpegBuffer = 1 << 16;

// Coding takes long enough to be worth all processors, except for small pictures.
inline bool setOpenjpegThreads(opj_codec_t* codec, uint64_t pixels) {
    return pixels < 128 * 128 || opj_codec_set_threads(codec, opj_get_num_cpus());
}

} // namespace korvane
