// The keys of the open scene as a file, frame by frame and with the script running. A scene without
// keys gives one frame of the present view. Afterwards the scene is as it was.
#pragma once

#include <string>

#include "formats/export/exported_scene.h"
#include "formats/export/movie.h"
#include "ray_caster/pictures.h"

namespace korvane {

// The size of all pictures and frames, as the settings have it.
PictureSize exportSize();

// The scene and the view as they are now.
ExportedScene exportedOpenScene();
RayCastShot shotOfView();

// They show their progress. A movie names no rate of its own, so its length is returned.
Result<void> exportTriAnimation(const std::string& path);
Result<void> exportSwfAnimation(const std::string& path);
Result<std::string> writePackMovieFile(const std::string& path, MovieOptions options);

int triFramesPerKey();
int movieFramesPerKey(); // by rays, and in an SWF file

// What the user may want to know of the keys before they become frames.
std::string noteOnKeys(int framesPerKey);

// How many frames, and at which rate they last as long as the play that goes on.
std::string movieLengthText(int frames);

} // namespace korvane
