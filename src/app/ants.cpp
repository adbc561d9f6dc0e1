#include "app/ants.h"

#include "app/configuration.h"
#include "app/dialogs/ant_setup_dialog.h"
#include "editor/editor_state.h"
#include "editor/settings.h"
#include "platform/window.h"

namespace korvane {
namespace {

std::unique_ptr<AntLink> antLink;

void showConnectedAnts() {
    editor.connectedAnts = antLink ? antLink->connectedAnts() : 0;
    editor.paintRequested = true;
}

} // namespace

Result<void> startAnts() {
    if (antLink) return {};
    AntLinkOptions options = antLinkOptions;
    options.antsChanged = [] { postJob(showConnectedAnts); };
    auto started = AntLink::startAntLink(options);
    if (!started)
        return refused("No Ant can connect, so this machine does all the lighting (" +
                       started.reason() + ").");
    antLink = *std::move(started);
    return {};
}

void stopAnts() {
    antLink = nullptr;
    showConnectedAnts();
}

AntLink* runningAnts() { return antLink.get(); }

Result<void> setUpAnts() {
    const AntSetup setup = askAntSetup(settings.fccActive);
    settings.fccActive = setup.active;
    if (setup.store) reportSettingsFailure(writeConfigFile());
    if (setup.active) return startAnts();
    stopAnts();
    return {};
}

} // namespace korvane
