// What the Block Attribute Manager lists of each definition.
#pragma once
#include <vector>

#include "attribute/edited_definitions.h"
#include "core/translation.h"

struct ManagerColumn {
  Text title;
  int width;
  int box;  // that shows it, in the settings; the first column always shows
  OdString (*text)(const EditedDefinition& row);
};
const std::vector<ManagerColumn>& managerColumns();

struct ManagerSettings {
  int columns = 7;  // bit k: the column k + 1 shows
  int marksDuplicates = 0, changesReferences = 1;
};
bool editManagerSettings(class CWnd* parent, ManagerSettings& settings);
