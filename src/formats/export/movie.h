// Writes frames into a PACK movie, which is a count and JPEG 2000 pictures, or into numbered PNG
// files. Frames are encoded on other threads while the next ones are made.
//
//     auto movie = MovieWriter::create(path, {});
//     while (movie && more()) if (const auto added = movie->addFrame(draw()); !added) ...
//     movie->finish();
#pragma once

#include <deque>
#include <future>
#include <optional>
#include <string>

#include "formats/images/pixel_image.h"
#include "platform/files.h"

namespace korvane {

struct MovieOptions {
    bool asSequence = false;
    bool superSampling = false; // such frames are smoother, and get fewer bytes
};

// "clip.movie" gives "clip.movie0.png" for the first.
std::string sequenceFramePath(const std::string& path, int frame);

// A movie that is not finished leaves no file; of a sequence the whole pictures stay.
class MovieWriter {
public:
    static Result<MovieWriter> create(const std::string& path, MovieOptions options);

    // A refusal may be about an earlier frame, which it names. It ends the movie.
    Result<void> addFrame(PixelImage frame);
    Result<void> finish();

private:
    MovieWriter(std::string path, MovieOptions options, std::optional<FileWriter> file);
    Result<void> storeUntil(size_t framesLeft);

    std::string path_;
    MovieOptions options_;
    std::optional<FileWriter> file_;
    std::deque<std::future<Result<Bytes>>> encoding_;
    int storedCount_ = 0;
    Result<void> state_;
};

} // namespace korvane
