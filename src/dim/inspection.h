// Inspection dimensions: a frame around the text, with a label before the value and an inspection rate after it.
#pragma once
#include "annotation/dimension.h"
#include "editor/selection.h"

struct DimInspectData {
  int shape = OdDbDimension::kRound;
  bool hasLabel = true, hasRate = true;
  OdString label, rate = L"100%";
  SelectionSet selection;  // highlighted while the dialog is open

  static constexpr int longestText = 131;

  bool selectPickfirst();
  // False if nothing was selected: the previous selection stays.
  bool selectByPrompt();
  int countInspected() const;
  void readFromDimension();  // from the first inspection dimension in the selection
  void applyInspection() const;
  int removeInspection() const;  // returns the number of changed dimensions
};
