// A click on the current world object sets something down there. Elsewhere it does nothing.
#pragma once

namespace korvane {

void poseLightAtPickedFace();  // a little before the face
void poseVegetalUnderCursor(); // a copy of plant `poseVegetalIndex`
void poseAddedUnderCursor();   // a copy of `poseAddedObject`, standing on the point

} // namespace korvane
