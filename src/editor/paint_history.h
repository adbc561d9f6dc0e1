// What was sprayed on the textures and bump maps of the open scene: how to take it back, and which
// stored pictures are behind their pixels. It has nothing to do with the undo of commands.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>

#include "scene/scene.h"

namespace korvane {

enum class PaintTarget { texture, bumpMap };

PaintTarget currentPaintTarget();
TextureSlot& paintedImage(PaintTarget target, int slot);

// The dabs that follow are taken back together, a stroke at a time. A step without dabs does not
// count.
void beginPaintStep();

// `paint` changes the pixels of the image within `part` alone. The view follows.
void paintRegion(PaintTarget target, int slot, TexelRect part, const std::function<void()>& paint);

// Each target has steps of its own. The oldest go when all together take more than 256 MB.
int paintStepCount(PaintTarget target);
void undoPaintSteps(PaintTarget target, int count);
void forgetPaintSteps(PaintTarget target);

// Before the stored pictures are read, by a save or an export. Painting can go on.
void flushPaintedTextures();

// Before anything else changes a slot or its bump map, and when painting ends: the picture is
// stored, all its device textures follow, and its steps are forgotten.
void settlePaintedTexture(int slot);
void settlePaintedTextures();

// When the scene goes.
void dropPaintHistory();

} // namespace korvane
