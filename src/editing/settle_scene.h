// What commands leave to be put right after them, so that each need not think of it.
#pragma once

namespace korvane {

// Before a picture is asked for.
void settleScene();

// Names are shown in lists and files of 15 plain characters; an object with any other one is called
// OBJ or ADD.
void cleanObjectNames();

} // namespace korvane
