// Inspection of dimensions: a frame around the text, with a label before the value and a rate behind it.
#pragma once
#include "annotation/dimension.h"
#include "editor/selection.h"

struct DimInspectData {
  int shape = OdDbDimension::kRound;
  bool hasLabel = true, hasRate = true;
  OdString label, rate = L"100%";
  SelectionSet selection;  // the dimensions; it stands out while it is chosen

  static constexpr int longestText = 131;

  bool selectPickfirst();
  // False when nothing was selected: what was selected before stays.
  bool selectByPrompt();
  int countInspected() const;
  void readFromDimension();  // as the first inspected one has it
  void applyInspection() const;
  int removeInspection() const;  // how many were inspected
};
