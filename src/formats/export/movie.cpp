#include "formats/export/movie.h"

#include <algorithm>
#include <utility>

#include "formats/images/jpeg2000.h"
#include "formats/images/png.h"
#include "platform/formatted.h"
#include "platform/parallel.h"

namespace korvane {
namespace {

constexpr uint32_t plainRate = 25, smoothRate = 15; // percent of the raw size
constexpr size_t mostWaitingBytes = 64 << 20;

Bytes encodeHeader(int frameCount) {
    BlockStream out;
    writeBlockStreamString(out, "PACK");
    writeBlockStreamU32(out, uint32_t(frameCount));
    return std::move(out.bytes);
}

// What goes into the movie's own file.
Result<Bytes> encodeFrame(const PixelImage& frame, MovieOptions options, const std::string& path,
                          int number) {
    BlockStream chunk;
    const Result<void> done =
        options.asSequence
            ? writePngFile(PngFilter::up, frame, sequenceFramePath(path, number),
                           PngColours::forPeople)
            : writeJpeg2000Chunk(chunk, frame, options.superSampling ? smoothRate : plainRate);
    if (!done) return done.refusal();
    return std::move(chunk.bytes);
}

} // namespace

std::string sequenceFramePath(const std::string& path, int frame) {
    return path + std::to_string(frame) + ".png";
}

MovieWriter::MovieWriter(std::string path, MovieOptions options, std::optional<FileWriter> file)
    : path_(std::move(path)), options_(options), file_(std::move(file)) {}

Result<MovieWriter> MovieWriter::create(const std::string& path, MovieOptions options) {
    if (options.asSequence) return MovieWriter(path, options, std::nullopt);
    Result<FileWriter> file = FileWriter::create(path);
    if (!file) return file.refusal();
    if (const auto written = file->append(encodeHeader(0)); !written) return written.refusal();
    return MovieWriter(path, options, *std::move(file));
}

Result<void> MovieWriter::addFrame(PixelImage frame) {
    if (!state_) return state_;
    const size_t mayWait = std::clamp<size_t>(mostWaitingBytes / (frame.pixels.size() + 1), 1,
                                              size_t(parallelThreadCount()));
    if (!storeUntil(mayWait - 1)) return state_;
    const int number = storedCount_ + int(encoding_.size());
    encoding_.push_back(
        std::async(std::launch::async, encodeFrame, std::move(frame), options_, path_, number));
    return {};
}

Result<void> MovieWriter::finish() {
    if (!storeUntil(0) || !file_) return state_;
    const Result<void> counted = file_->patch(0, encodeHeader(storedCount_));
    return counted ? file_->commit() : counted;
}

Result<void> MovieWriter::storeUntil(size_t framesLeft) {
    for (; state_ && encoding_.size() > framesLeft; ++storedCount_) {
        const Result<Bytes> chunk = encoding_.front().get();
        encoding_.pop_front();
        const Result<void> stored = !chunk  ? chunk.refusal()
                                    : file_ ? file_->append(*chunk)
                                            : Result<void>();
        if (!stored)
            state_ = refused(formatted("%s, frame %d: %s", fileNameOf(path_).c_str(), storedCount_,
                                       stored.reason().c_str()));
    }
    return state_;
}

} // namespace korvane
