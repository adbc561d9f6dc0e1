// korvane [FILE]: the modeller.
#include <cstdio>

#include "app/main_loop.h"
#include "app/startup.h"
#include "dialogs/messages.h"
#include "platform/heap.h"
#include "platform/window.h"

int main(int count, char** arguments) {
    using namespace korvane;
    keepFreedMemory();
    const WindowSystem windowSystem;
    const auto started = startModeller(count > 1 ? arguments[1] : "");
    if (started)
        runMainLoop();
    else {
        std::fprintf(stderr, "korvane: %s\n", started.reason().c_str());
        showMessageDialog("Korvane cannot start: " + started.reason());
    }
    endModeller();
    return started ? 0 : 1;
}
