#include "app/help_commands.h"

#include <iterator>

#include "app/configuration.h"
#include "app/dialogs/advice_dialog.h"
#include "dialogs/messages.h"
#include "editor/settings.h"
#include "platform/desktop.h"
#include "platform/files.h"
#include "platform/random.h"

namespace korvane {
namespace {

const char* const viewerSayings[] = {
    "Empiricism can overcome a lack of memory.",
    "The master sees colors on black and white chess board.",
    "Isn't the intelligence of the master to answer to a bad asked question ?",
    "There is not awesone ideas, there is only people making border line idea publicity.",
    "Smartness doesn't aggregate, it balances.",
    "Don't see your own interest when considering deduction.",
    "Politicians have power to make carrots levitate.",
    "Count doesn't make reason all the time.",
    "Isn't intelligence the only thing expressible by a function ?",
    "Clear-sightedness is a volatile state.",
    "Everyone in its context, works in what it's beleived faithfull.",
    "Wise saylorman keeps one feet on the ground.",
    "Ego is the proof of all limitations, but it's what it makes what we are.",
    ("Althrought realities are that it seems to be, nobody knows at start the lack of time they "
     "present."),
    "Be carefull in car  ... nobody knows who's drunk...",
    "Nihilist? ...just a bit ... to know that I think !",
    "Repeat: I do not seat on a chair with one feet less !",
};

// The viewer takes it as its title, quotes included.
std::string pickRandomSaying() {
    return '"' + std::string(viewerSayings[nextRandom() % std::size(viewerSayings)]) + '"';
}

void startViewer(const std::vector<std::string>& arguments) {
    if (const auto started = startProgram("about", arguments, programFolder()); !started)
        showMessageDialog(started.reason());
}

// On a machine without a browser our own viewer stands in; its first page leads to all others.
void openHelpPage(const std::string& page, const std::vector<std::string>& viewerArguments = {}) {
    const std::string path = programFolder() + "/" + page;
    const auto opened = openPage(path);
    if (opened) return;
    if (isRegularFile(path))
        startViewer(viewerArguments);
    else
        showMessageDialog(opened.reason());
}

} // namespace

void openDocumentation() { openHelpPage("Docs/index.html"); }
void openTutorials() { openHelpPage("Tutoriaux/index.html", {"--continue", pickRandomSaying()}); }
void openWebsite() { openHelpPage("Tutoriaux/about.html"); }

void startPageViewer() { startViewer({pickRandomSaying()}); }

void showAdvicesAgain() {
    settings.adviceIndex = 0;
    if (!showAdvicesDialog())
        showMessageDialog("There is no advice in Ad/advises.txt of the program folder.");
    reportSettingsFailure(writeConfigFile());
}

} // namespace korvane
