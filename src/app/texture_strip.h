// The strip of texture thumbnails below the view.
#pragma once

namespace korvane {

void showTextureStrip(bool shown); // F1

// The textures have changed.
void rebuildTextureThumbnails();

void paintTextureStrip();

// The pointer went sideways while the right button is down.
void scrollTextureStrip(int distance);

// Also sideways, and no farther than to the last one.
void turnWheelOverTextureStrip(int distance);

// Chooses the one under the pointer and starts to drag it; after a click on it, opens the modifier.
void pressThumbnail();

} // namespace korvane
