// Dialogs, each from a template: its controls as data. They are placed by rules, so no template
// gives positions.
//
//     const DialogTemplate question{.title = "Attention",
//                                   .groups = {{.controls = {{CONTROL_TEXT, 1109}}}},
//                                   .buttons = {{1, "Ok"}, {2, "Annuler"}}};
//     showDialog(question, [](Dialog& dialog, MessageId message, int control) {
//         if (message == WM_INITDIALOG) dialog.setText(1109, "Go on?");
//         if (message == WM_COMMAND && control <= 2) dialog.end(control);
//     });
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "platform/window.h"

namespace korvane {

enum ControlKind {
    CONTROL_TEXT,  // plain text; long lines wrap
    CONTROL_LABEL, // one line, to the left; a long one, such as a path, loses its middle
    CONTROL_BUTTON,
    CONTROL_CHECKBOX,  // has its new mark when the procedure hears of a click
    CONTROL_EDIT,      // one line
    CONTROL_NUMBER,    // an edit with arrows; the range limits only these
    CONTROL_MEMO,      // an edit of many lines
    CONTROL_READONLY,  // the same, only to be read
    CONTROL_LIST,      // letters typed here go to the dialog's CONTROL_EDIT, if it has one
    CONTROL_MULTILIST, // several lines can be selected, with Shift and Ctrl
    CONTROL_SLIDER,
    CONTROL_VALUESLIDER, // the same, with its position written behind it
    CONTROL_PROGRESS,
    CONTROL_PICTURE,
    CONTROL_COLOUR, // a bar of the colour 0xRRGGBB that is its value
};

struct DialogControl {
    ControlKind kind;
    int id;
    std::string caption = {};       // stands before edits and sliders, above lists and memos
    int minimum = 0, maximum = 100; // of numbers, sliders and progress bars
    int width = 0, height = 0;      // of pictures, and the least of the other large controls
};

struct DialogGroup {
    std::string caption = {}; // a frame is drawn around a group that has one
    std::vector<DialogControl> controls;
    int columns = 1;     // of controls
    bool beside = false; // stands to the right of the group before it, not below
};

struct DialogButton {
    int id;
    std::string caption;
};

struct DialogTemplate {
    std::string title;
    std::vector<DialogGroup> groups = {};
    std::vector<DialogButton> buttons = {}; // along the lower edge; Return presses the first one
};

constexpr int listPictureSide = 16;

struct ListLine {
    std::string text;
    std::string note = {};                  // in blue before the text, such as the size of a file
    std::span<const uint32_t> picture = {}; // 0xAARRGGBB, listPictureSide in both directions
    bool isFolder = false;                  // typed letters find the files first
};

class Dialog;

// Messages to it:
//     WM_INITDIALOG  before the dialog is seen
//     WM_COMMAND     control: the button or box clicked; 2 for Escape and the title bar's button,
//                    also in dialogs without such a control
//     LBN_SELCHANGE  control: the list in which a line was selected
//     LBN_DBLCLK     control: the list in which a line was double-clicked
//     WM_HSCROLL     control: the slider that moved
//     WM_LBUTTONDOWN control: the picture that was clicked
//     WM_TIMER       every 20 ms
// Nothing happens by itself; a dialog stays open until end() is called.
using DialogProcedure = std::function<void(Dialog& dialog, MessageId message, int control)>;

// Opens a dialog and returns what end() was given. Meanwhile the other windows are painted and get
// no input. A procedure may open further dialogs.
int showDialog(const DialogTemplate& dialog, const DialogProcedure& procedure);

// One turn of the loop of the foremost showDialog(), for a caller that it is waiting for: what the
// user has done so far reaches the procedure. False when that has ended the dialog.
bool runDialogTurn(std::chrono::milliseconds longestWait);

// By itself it only shows something, such as the progress of a long step, until it goes out of
// scope.
class Dialog {
public:
    explicit Dialog(const DialogTemplate& dialog);
    ~Dialog();

    void show();

    void end(int result);

    // Of texts, edits, numbers and memos, and the captions of buttons and boxes. Lines end in a
    // line feed alone.
    std::string text(int control) const;
    void setText(int control, const std::string& text);

    // The text of an edit as the disk spells it. text() would turn "é" into another name.
    std::string fileName(int edit) const;

    // The text of a memo that may hold names of files.
    std::string utf8Text(int memo) const;

    // The mark of a box, the number of a number control (0 when its text is none), the position of
    // a slider or progress bar, the selected line of a list (-1 for none), the number of the pixel
    // at which a picture was clicked last.
    int value(int control) const;
    void setValue(int control, int value);

    void setRange(int control, int minimum, int maximum);
    void setEnabled(int control, bool enabled);
    void setLines(int list, const std::vector<std::string>& lines);
    void setPictureLines(int list, const std::vector<ListLine>& lines);

    // From the top down.
    std::vector<int> selectedLines(int list) const;
    void selectAllLines(int list);

    // Gives it the keyboard. Without this call the first control has it.
    void setFocus(int control);

    // One 0xRRGGBB a pixel, rows from the top, as many as the template says.
    void setPicture(int control, std::span<const uint32_t> pixels);

private:
    friend int showDialog(const DialogTemplate& dialog, const DialogProcedure& procedure);
    std::unique_ptr<class DialogWidget> widget_;
};

} // namespace korvane
