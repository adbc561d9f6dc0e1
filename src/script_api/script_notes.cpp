#include "script_api/script_notes.h"

#include "editor/scene_path.h"
#include "script_api/builtin_checks.h"
#include "script_api/builtin_families.h"
#include "script_api/builtin_state.h"

namespace korvane {
namespace {

constexpr size_t longestText = 4095;

template <std::vector<std::string> ScriptNotes::*table>
void setText(ScriptCall& call) {
    if (std::string* text = checkedEntry(call, 0, scriptNotes().*table, "object"))
        *text = std::string_view(call[1].string).substr(0, longestText);
}

template <void (*set)(ScriptNotes::TextTrack&, const ScriptCall&)>
void onTextTrack(ScriptCall& call) {
    if (!checkFinite(call)) return;
    if (auto* track = checkedEntry(call, 0, scriptNotes().textTracks, "track")) set(*track, call);
}

void setTextPos(ScriptNotes::TextTrack& track, const ScriptCall& call) {
    track.position = {call[1].floatValue, call[2].floatValue};
}
void setTextOffZoom(ScriptNotes::TextTrack& track, const ScriptCall& call) {
    track.zoomOffset = call[1].floatValue;
}
void setTextState(ScriptNotes::TextTrack& track, const ScriptCall& call) {
    track.state = call[1].intValue;
}

void executeHOV(ScriptCall& call) {
    nextScenePath = currentSceneFolder() + fileNameArgument(call, 0);
    nextSceneRequested = true;
}

} // namespace

ScriptNotes& scriptNotes() { return programState<ScriptNotes>(); }

BuiltinFamily noteBuiltins() {
    return {{
        {"int setObjectText(int nwo,char *str)", acts<setText<&ScriptNotes::objectTextTable>>},
        {"int setObjectAddedText(int nwod,char *str)",
         acts<setText<&ScriptNotes::addedObjectTextTable>>},
        {"int setTextPos(int n,float x,float y)", acts<onTextTrack<setTextPos>>},
        {"int setTextOffZoom(int n,float z)", acts<onTextTrack<setTextOffZoom>>},
        {"int setTextState(int n,int state)", acts<onTextTrack<setTextState>>},
        {"int executeHOV(char *fname)", acts<executeHOV>},
    }};
}

} // namespace korvane
