// Columns of the list in the Block Attribute Manager.
#pragma once
#include <vector>

#include "attribute/definition_dialog.h"
#include "core/translation.h"

struct ManagerColumn {
  Text title;
  int width;
  int box;            // control id of its check box in the settings; the first column is always visible
  DefinitionTab tab;  // opened by a double click
  OdString (*text)(const EditedDefinition& row);
};
const std::vector<ManagerColumn>& managerColumns();

struct ManagerSettings {
  int columns = 7;  // bit k shows column k + 1
  int marksDuplicates = 0, changesReferences = 1;
};
bool editManagerSettings(class CWnd* parent, ManagerSettings& settings);
