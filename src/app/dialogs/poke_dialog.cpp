#include "app/dialogs/poke_dialog.h"

#include "animation/skin.h"
#include "core/mesh_limits.h"
#include "dialogs/modal_dialog.h"
#include "editing/edit_objects.h"
#include "editor/editor_state.h"

namespace korvane {
namespace {

constexpr int vertexEdit = 1004, boneEdit = 1014;

const DialogTemplate pokeIndices{
    "Poke indices",
    {{.controls = {{CONTROL_NUMBER, vertexEdit, "Vertex:", 0, int(maxMeshVertices)},
                   {CONTROL_NUMBER, boneEdit, "Indice:", 0, maxBones - 1}},
      .columns = 2}},
    {{IDOK, "Ok"}, {IDCANCEL, "Forget"}}};

Result<void> pokeBone(SceneObject& object, size_t vertex, size_t bone) {
    if (vertex >= object.vertices.size()) return refused("The object has no such vertex.");
    if (bone >= object.skeleton->bones.size()) return refused("The skeleton has no such bone.");
    Vertex& poked = changeMesh(object).vertices[vertex];
    poked.boneIndices[0] = boneByte(int32_t(bone));
    if (poked.boneWeights[0] == 0) poked.boneWeights = {1, 0, 0, 0}; // or it would not follow
    return {};
}

} // namespace

Result<void> showPokeIndicesDialog() {
    SceneObject* object = editor.addedObjectMode ? nullptr : currentObject();
    if (!object || !object->skeleton) return nothingToDo();
    int vertex = 0, bone = 0;
    const auto procedure = [&](Dialog& dialog, MessageId message, int control) {
        vertex = unsignedValue(dialog, vertexEdit);
        bone = unsignedValue(dialog, boneEdit);
        endByButton(dialog, message, control);
    };
    if (showModalDialog(pokeIndices, procedure) != IDOK) return notDone();
    return pokeBone(*object, size_t(vertex), size_t(bone));
}

} // namespace korvane
