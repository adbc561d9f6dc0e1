// Asks where an export goes, and for its options.
#pragma once

#include <optional>
#include <string>

#include "formats/export/movie.h"
#include "formats/models/export_model.h"

namespace korvane {

enum ExportBox : unsigned {
    boxTextureNames = 1,
    boxKeepMapping = 2,
    boxSequence = 4,
    boxSuperSampling = 8,
};

struct ExportQuestion {
    std::string extension; // without dot
    unsigned boxes = 0;
    unsigned greyedBoxes = 0; // of these, what does nothing in this format
    bool isStill = false;
    std::string note{}; // what the user may want to change first
};

struct ExportChoice {
    std::string path;
    ModelExportOptions model;
    MovieOptions movie;
};

// The name of a model that the window's title shows. Its own format gets the ending too, since a
// name with one is taken as it stands.
std::string proposedExportName(const std::string& extension);

// The file can be written, and the user has agreed to replace one that exists.
std::optional<ExportChoice> showExportDialog(const ExportQuestion& question);

} // namespace korvane
