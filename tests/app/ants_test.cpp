#include "modeller.h"

#include "../net/ants/test_ant.h"
#include "app/ants.h"
#include "app/commands.h"
#include "editor/command_ids.h"

namespace korvane {
namespace {

class AntSetupDialog : public Modeller {
protected:
    void SetUp() override {
        antLinkOptions = {{loopbackHost}, loopbackHost};
        Modeller::SetUp();
    }

    void choose(const char* box, const char* button) {
        user.expect("Ant Setup", [=](OpenDialog& dialog) {
            dialog.press(box);
            dialog.press(button);
        });
        runCommand(CommandId::antsSetup);
    }

    bool panelComesToShow(int ants) {
        return becomesTrue([&] { return settle(), editor.connectedAnts == ants; });
    }
};

TEST_F(AntSetupDialog, SwitchesTheLinkAndThePanelCountsWhoComesAndGoes) {
    for (const char* button : {"Forget", "Ok"}) {
        choose("Activated", button);
        ASSERT_TRUE(runningAnts());
        const TestAnt staying(*runningAnts(), 1, {});
        {
            const TestAnt leaving(*runningAnts(), 1, {});
            EXPECT_TRUE(panelComesToShow(2));
        }
        EXPECT_TRUE(panelComesToShow(1));
        choose("Desactivated", button);
        EXPECT_FALSE(runningAnts());
        EXPECT_TRUE(panelComesToShow(0));
    }
}

TEST_F(AntSetupDialog, TellsOfAPortThatIsTaken) {
    const Socket other = *Socket::listen({loopbackHost});
    antLinkOptions.address.port = other.port();
    user.expect("Ant Setup", [](OpenDialog& dialog) {
        dialog.press("Activated");
        dialog.press("Forget");
    });
    user.expectMessage("No Ant can connect");
    runCommand(CommandId::antsSetup);
    EXPECT_FALSE(runningAnts());
}

} // namespace
} // namespace korvane
