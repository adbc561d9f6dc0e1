#include "view/panels/user_panels.h"

#include <algorithm>
#include <optional>
#include <unordered_set>
#include <utility>

#include "core/object_kinds.h"
#include "editing/edit_objects.h"
#include "editing/fuse_commands.h"
#include "editing/macro_language.h"
#include "editing/undo.h"
#include "editor/command_ids.h"
#include "editor/current_object.h"
#include "editor/edit_modes.h"
#include "editor/editor_state.h"
#include "editor/file_at_work.h"
#include "platform/files.h"
#include "platform/plain_text.h"
#include "platform/windows1252.h"
#include "scene/scene.h"
#include "script/script.h"
#include "view/panels/panel_input.h"

namespace korvane {
namespace {

struct UserPanel {
    Panel* panel;
    std::unique_ptr<ScriptProgram> program;
};
std::vector<UserPanel> userPanels;

// What the running script works on, and the click that it answers.
Panel* currentPanel = nullptr;
int32_t clickedRow = 0, clickedButton = 0;

// LOOP runs at each paint while the button is held. All that it does meanwhile is one undo step.
std::optional<UndoableCommand> press;

// Shared by all scripts. The limit stops one that collects without ever cleaning.
constexpr size_t mostGenScriptLines = 32768;
struct GenScriptLine {
    std::string text, place; // where the script has it, for the user
};
std::vector<GenScriptLine> genScriptLines;

// Most editors write a panel's file in UTF-8. The words of the journal stay as they are, for they
// may name files.
std::string shownText(const ScriptCall& call) { return windows1252Of(call[0].string); }

PanelItem* rowOf(const ScriptCall& call) { return currentPanel->items.at(call[0].intValue); }

int32_t useClick(ScriptCall&) {
    editor.mouseButtonState = false;
    return 0;
}

int32_t initPanel(ScriptCall& call) {
    currentPanel->name = shownText(call);
    currentPanel->device = &panelRenderDevice;
    currentPanel->font = &panelFont;
    return 0;
}

PanelItem& appendRow(const ScriptCall& call) {
    PanelItem& item = currentPanel->items.push();
    item.name = shownText(call);
    item.type = call[1].intValue;
    return item;
}

void setValues(PanelItem& item, const ScriptCall& call, int first) {
    item.var = call[first].intValue;
    item.st1 = call[first + 1].intValue;
    item.st2 = call[first + 2].intValue;
    item.st3 = call[first + 3].intValue;
}

int32_t addRow(ScriptCall& call) {
    appendRow(call).drawing = call[2].intValue;
    return 0;
}

// The last value is no mode, whatever the parameter is called.
int32_t addRowWithValues(ScriptCall& call) {
    setValues(appendRow(call), call, 2);
    return 0;
}

int32_t modifyRow(ScriptCall& call) {
    if (PanelItem* item = rowOf(call)) setValues(*item, call, 1);
    return 0;
}

int32_t getRowValue(ScriptCall& call) {
    const PanelItem* item = rowOf(call);
    if (!item) return 0;
    switch (call[1].intValue) {
    case 0: return item->var;
    case 1: return item->st1;
    case 2: return item->st2;
    case 3: return item->st3;
    default: return 0;
    }
}

// The end of a play puts the scene back, and an Undo of what was done meanwhile would lead into it.
bool isPlaying(const ScriptCall& call) {
    if (editor.animationPlayState)
        showViewMessage(faultOfCall(call, call.row.name + ": not while the animation plays"));
    return editor.animationPlayState;
}

SceneObject* addedObjectToChange(const ScriptCall& call) {
    if (isPlaying(call)) return nullptr;
    if (editor.addedObjectMode && currentObject()) return &changeObject(*currentObject());
    showViewMessage(faultOfCall(call, call.row.name + ": no added object is current"));
    return nullptr;
}

constexpr const char* lineEnd = "\r\n";

int32_t addTextAtBegin(ScriptCall& call) {
    if (SceneObject* object = addedObjectToChange(call))
        object->text = shownText(call) + (lineEnd + object->text);
    return 0;
}

int32_t resetText(ScriptCall& call) {
    if (SceneObject* object = addedObjectToChange(call)) object->text.clear();
    return 0;
}

int32_t addText(ScriptCall& call) {
    if (SceneObject* object = addedObjectToChange(call))
        object->text = object->text.empty() ? shownText(call) + lineEnd
                                            : object->text + lineEnd + shownText(call);
    return 0;
}

int32_t setAddedStatus(ScriptCall& call) {
    if (SceneObject* object = addedObjectToChange(call))
        object->attribute = static_cast<uint32_t>(call[0].intValue);
    return 0;
}

int32_t setAddedProp(ScriptCall& call) {
    if (SceneObject* object = addedObjectToChange(call))
        object->propKind = static_cast<uint8_t>(call[0].intValue);
    return 0;
}

int32_t forgetMacroLines(ScriptCall&) {
    genScriptLines.clear();
    return 0;
}

std::string placeOfCall(const ScriptCall& call) {
    return call.program.file + ", line " + std::to_string(lineOfCall(call));
}

int32_t collectMacroLine(ScriptCall& call) {
    if (genScriptLines.size() < mostGenScriptLines)
        genScriptLines.push_back({call[0].string, placeOfCall(call)});
    return 0;
}

int32_t runMacroLines(ScriptCall& call) {
    if (isPlaying(call)) return 0;
    endDrags(); // corners that are picked for a face would name vertices of another mesh
    MacroFaults faults;
    for (const GenScriptLine& line : genScriptLines) faults.run(line.place, line.text);
    constexpr size_t mostInView = 5;
    if (const std::string text = faults.text(mostInView); !text.empty()) showViewMessage(text);
    return 0;
}

int32_t doNothing(ScriptCall&) { return 0; }

int32_t sendCommand(ScriptCall& call) {
    editor.pendingCommand = commandOfNumber(firstCommandNumber + call[0].intValue);
    return 0;
}

const ScriptBindings panelBuiltins(
    {
        {"COMMAND", &std::as_const(clickedRow)},
        {"PARAM", &std::as_const(clickedButton)},
        {"PROP_TEXT", PROP_TEXT},
        {"PROP_BUTTON", PROP_BUTTON},
        {"PROP_SEPARATOR", PROP_SEPARATOR},
        {"PROP_3BUTTONS", PROP_3BUTTONS},
        {"PROP_2BUTTONS", PROP_2BUTTONS},
        {"PROP_CTEXT", PROP_CTEXT},
        {"PROP_CSTEXT", PROP_CSTEXT},
        {"PROP_BUTTON_CHECK", PROP_BUTTON_CHECK},
        {"PROP_3BUTTONS_CHECK", PROP_3BUTTONS_CHECK},
        {"PROP_2BUTTONS_CHECK", PROP_2BUTTONS_CHECK},
        {"PROP_SLIDER", PROP_SLIDER},
        {"PROP_SWITCH", PROP_SWITCH},
        {"PANEL_OBJNULL", PANEL_OBJNULL},
        {"PANEL_WORLD", PANEL_WORLD},
        {"PANEL_SELECTFACES", PANEL_SELECTFACES},
        {"PANEL_SELECTVERTEX", PANEL_SELECTVERTEX},
        {"PANEL_LIGHTS", PANEL_LIGHTS},
        {"PANEL_ADDED", PANEL_ADDED},
        {"PANEL_NKEYS", PANEL_NKEYS},
        {"PANEL_OBJ", PANEL_OBJ},
        {"PANEL_SELPREV", PANEL_SELPREV},
        {"PANEL_MAPPEREDIT", PANEL_MAPPEREDIT},
        {"PANEL_SPRAY", PANEL_SPRAY},
        {"PANEL_BONES", PANEL_BONES},
        {"PANEL_NODING", PANEL_NODING},
        {"PANEL_NOTBONES", PANEL_NOTBONES},
        {"PANEL_SPRAYBUMP", PANEL_SPRAYBUMP},
        {"PANEL_VOID", -1},
        {"EMPTY", int{kindInterior}},
        {"PLAIN", int{kindPlain}},
        {"EXTERIOR", int{kindExterior}},
        {"PROJECT", int{kindProjector}},
        {"BREAKABLE", int{kindDynamic}},
        {"UNBREAKABLE", int{kindUnbreakable}},
        {"FIXED", int{kindFixed}},
        {"GLASS", int{kindGlass}},
        {"BOX", int{propBox}},
        {"CYL_X", int{propCylinderX}},
        {"CYL_Y", int{propCylinderY}},
        {"CYL_Z", int{propCylinderZ}},
        {"SPHERE", int{propSphere}},
        {"MESH", int{propMesh}},
        {"FULLMESH", int{propFullMesh}},
    },
    {
        {"int ok()", useClick},
        {"int init(char *name)", initPanel},
        {"int add(char *name,int type,int drawing)", addRow},
        {"int add(char *name,int type,int var,int range0,int range1,int drawing)",
         addRowWithValues},
        {"int modify(int index,int act,int st1,int st2,int st3)", modifyRow},
        {"int getValue(int index,int value)", getRowValue},
        {"int AddAddedStringAtBegin(char *str)", addTextAtBegin},
        {"int ResetAddedString()", resetText},
        {"int AddAddedString(char *str)", addText},
        {"int SetAddedStatus(int n)", setAddedStatus},
        {"int SetAddedProp(int n)", setAddedProp},
        {"int GenScriptClean()", forgetMacroLines},
        {"int GenScriptAdd(char *op)", collectMacroLine},
        {"int GenScriptDo()", runMacroLines},
        {"int Do(int fn_id)", doNothing},
        {"int SendMessage(int msg_id)", sendCommand},
    });

// There is no picture yet, so the faults are told with those of the text.
std::vector<std::string> runOpen(ScriptProgram& program) {
    std::vector<std::string> faults;
    const ScriptHost host = scriptHost;
    scriptHost.showMessage = [&](const std::string& fault) { faults.push_back(fault); };
    scriptHost.showStopped = [&](const ScriptProgram&, size_t line) {
        faults.push_back("OPEN was stopped with Escape, in line " + std::to_string(line));
        forgetEscape(); // the next panel is another matter
    };
    runScriptFunction(program, program.openFunction);
    scriptHost = host;
    return faults;
}

Result<void> loadPanelFile(const std::string& path) {
    if (const auto sound = checkEarlierStart(path); !sound) return sound;
    const auto text = readFile(path);
    if (!text) return text.refusal();
    ScriptBuild build = compileScriptBetween("{\n", std::string(text->begin(), text->end()),
                                             "\n}\n", panelBuiltins);
    std::vector<std::string>& faults = build.scriptMessageList;
    const auto refusedFor = [&faults](const char* reason) {
        faults.insert(faults.begin(), reason);
        return refused(joinTexts(faults));
    };
    if (!build.program) return refusedFor("there is no panel");
    currentPanel = &panelList.push();
    currentPanel->userPanel = true;
    const UserPanel& made =
        userPanels.emplace_back(UserPanel{currentPanel, std::move(build.program)});
    const FileAtWork note(path, FileWork::starts);
    made.program->file = fileNameOf(path);
    for (std::string& fault : runOpen(*made.program)) faults.push_back(std::move(fault));
    if (!faults.empty()) return refusedFor("the panel is there, but not as it was meant");
    if (!currentPanel->device) return refused("there is no panel, as its OPEN calls no init");
    return {};
}

void runLoop(ScriptProgram& program) { runScriptFunction(program, program.loopFunction); }

// Words that take a whole selection would do their work as often as it has objects.
void selectAlone(const SceneObject& object) {
    if (!editor.multipleSelectionMode) return;
    for (const auto& other : editedObjects()) other->selected = other.get() == &object;
}

void selectAgain(const std::vector<const SceneObject*>& objects) {
    if (!editor.multipleSelectionMode) return;
    const std::unordered_set<const SceneObject*> wanted(objects.begin(), objects.end());
    for (const auto& object : editedObjects()) object->selected = wanted.contains(object.get());
}

// The script's macro lines may add, delete and select objects.
void runLoopForSelection(ScriptProgram& program) {
    if (!editor.multipleSelectionMode) return runLoop(program);
    const int before = editor.currentObjectIndex;
    const SceneObject* current = currentObject();
    const auto makeCurrent = [](const SceneObject* object) {
        const ObjectList& list = editedObjects();
        const auto found = std::ranges::find(list, object, &ObjectList::value_type::get);
        if (found != list.end()) editor.currentObjectIndex = int(found - list.begin());
        return found != list.end();
    };
    const std::vector<SceneObject*> objects = objectsToEdit();
    selectedInTurn.assign(objects.begin(), objects.end());
    std::vector<const SceneObject*> selected;
    for (const SceneObject* object : objects) {
        if (!makeCurrent(object)) continue;
        selectAlone(*object);
        runLoop(program);
        for (const auto& other : editedObjects())
            if (other->selected) selected.push_back(other.get());
    }
    selectedInTurn.clear();
    selectAgain(selected);
    if (!current || !makeCurrent(current)) editor.currentObjectIndex = before;
    clampObjectIndexes();
}

} // namespace

Result<void> loadUserPanels() {
    const std::string folder = programFolder() + "/Panels/";
    clickedRow = clickedButton = 0;
    std::vector<std::string> faults;
    for (const std::string& name : listFiles(folder, "*.panel"))
        if (const auto loaded = loadPanelFile(folder + name); !loaded)
            faults.push_back(name + ": " + loaded.reason());
    if (!faults.empty()) return refused(joinTexts(faults));
    return {};
}

void releaseUserPanels() {
    userPanels.clear();
    genScriptLines.clear();
    press.reset();
    currentPanel = nullptr;
}

void endUserPanelPress() { press.reset(); }

void runUserPanelItemScript(int code, Panel& panel) {
    if (!editor.mouseButtonState || code == noPanelItem) return;
    for (const UserPanel& user : userPanels) {
        if (user.panel != &panel) continue;
        currentPanel = &panel;
        clickedRow = code >> 8;
        clickedButton = code & 255;
        // Its track has no room for the number.
        if (const PanelItem& row = *panel.items.at(clickedRow); row.type == PROP_SLIDER)
            showViewMessage(row.name + ": " + std::to_string(row.var));
        if (!press) press = beginUndoableCommand("panel script");
        static_cast<void>(UndoableCommand(*press).run([&] {
            runLoopForSelection(*user.program);
            return Result<void>();
        }));
        // Or it would change again with every move of the pointer.
        if (isCheckRow(*panel.items.at(code >> 8))) editor.mouseButtonState = false;
        editor.paintRequested = true;
        return;
    }
}

} // namespace korvane
