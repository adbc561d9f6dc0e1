// The panels that the modeller itself has. Each has a file; panel_rows.h has what rows are made of.
#pragma once

#include <vector>

#include "platform/result.h"
#include "view/panels/panel.h"

namespace korvane {

// Builds the whole column, with the user's own panels between the built-in ones. All but damaged
// ones are there also after a refusal.
Result<void> defineBuiltinPanels();
void releasePanels();

using PanelRowList = std::vector<PanelItem>;

PanelRowList informationsRows(); // informations_panel.cpp, and so on
PanelRowList optionsViewerRows();
PanelRowList createObjectsRows();
PanelRowList modesRows();
PanelRowList objectFunctionsRows();
PanelRowList mapperRows();
PanelRowList bonesRows();
PanelRowList attribsRows();
PanelRowList metaballsRows();
PanelRowList animationRows();
PanelRowList shortcutsRows();

} // namespace korvane
