// "Ant Setup": whether other machines may help with the lighting.
#pragma once

namespace korvane {

struct AntSetup {
    bool active = false;
    bool store = false; // "Ok"; after "Forget" the choice holds until the program ends
};

AntSetup askAntSetup(bool active);

} // namespace korvane
