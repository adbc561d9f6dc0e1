#include "app/dialog_table.h"

#include <algorithm>
#include <iterator>

#include "app/new_scene.h"
#include "editing/generated_objects.h"

namespace korvane {
namespace {

const DialogRow dialogs[] = {
    {113, showGeneratedParametersDialog},
    {358, beginNewScene},
};

} // namespace

const DialogRow* findDialog(int id) {
    const auto row = std::ranges::find(dialogs, id, &DialogRow::id);
    return row == std::end(dialogs) ? nullptr : row;
}

} // namespace korvane
