#include "app/dialogs/name_dialogs.h"

#include <string>
#include <vector>

#include "dialogs/list_lines.h"
#include "dialogs/messages.h"
#include "dialogs/modal_dialog.h"
#include "dialogs/questions.h"
#include "editing/selection_commands.h"
#include "platform/formatted.h"
#include "scene/scene.h"

namespace korvane {
namespace {

TextQuestion byNameAmong(const std::string& objects) {
    return {.title = "Select by Names",
            .label = "Select matching name among the " + objects + ':',
            .start = "NAME",
            .okCaption = "OK"};
}
const TextQuestion byScript{"Select Object By Script", "Select matching name:", "NAME"};
const TextQuestion newName{"Object Names", "Base name:", "NAME"};

Result<void> search(const ObjectList& list, const TextQuestion& question,
                    void (*select)(const std::string&)) {
    if (list.empty()) return nothingToDo();
    const auto part = askText(question);
    if (!part) return notDone();
    select(*part);
    return {};
}

constexpr int worldList = 1026, addedList = 1114;

const DialogTemplate propsList{
    "List of Props",
    {{.controls = {{CONTROL_LIST, worldList, "List of World Object Names", 0, 0, 460, 180},
                   {CONTROL_LIST, addedList, "List of World Object Added Names and Scripts", 0, 0,
                    460, 220},
                   {CONTROL_TEXT, 0,
                    "Scripts go by the number in brackets, whatever number stands in the name. "
                    "This is only a list. To get to an object, give its name to \"World by Name\" "
                    "or \"Added by Name\" in the menu \"Edit\"."}}}},
    {{IDOK, "Ok"}}};

std::vector<std::string> linesOf(const ObjectList& list, bool withTexts) {
    std::vector<std::string> lines;
    for (const auto& object : list) {
        lines.push_back(formatted("[%zu] %.32s", lines.size(), object->name.c_str()));
        if (withTexts && !object->text.empty())
            lines.back() += " [" + flattenLineBreaks(object->text) + ']';
    }
    return lines;
}

} // namespace

Result<void> showWorldByNameDialog() {
    return search(theScene.worldObjects, byNameAmong("world objects"), selectWorldByName);
}

Result<void> showAddedByNameDialog() {
    return search(theScene.addedObjects, byNameAmong("added objects"), selectAddedByName);
}

Result<void> showAddedByScriptDialog() {
    return search(theScene.addedObjects, byScript, selectAddedByScript);
}

Result<void> showObjectNamesDialog() {
    TextQuestion question = newName;
    while (const auto name = askText(question)) {
        const Result<void> renamed = setObjectNames(*name);
        if (renamed) return {};
        showMessageDialog(renamed.reason());
        question.start = *name;
    }
    return notDone();
}

void showPropsListDialog() {
    showModalDialog(propsList, [](Dialog& dialog, MessageId message, int control) {
        if (message == WM_INITDIALOG) {
            dialog.setLines(worldList, linesOf(theScene.worldObjects, false));
            dialog.setLines(addedList, linesOf(theScene.addedObjects, true));
        }
        endByButton(dialog, message, control);
    });
}

} // namespace korvane
