// Copy of a dimension style with all its settings. Dialogs edit the copy and store it at the end.
#pragma once
#include "database/styles/dimension_style.h"
#include "dimstyle/style_names.h"

struct EditedStyle {
  OdString name;
  OdDbDimStyleTableRecord values;
  bool isOverride = false;  // represents the current overrides instead of a style
  bool isAnnotative = false;
  double breakSize = 0, jogHeight = 0;  // breakSize in drawing units, jogHeight as a multiple of the text height
  // Alignment of stacked tolerances: by decimal separators, otherwise by operational symbols.
  bool alignsDecimals = false;

  static EditedStyle of(const OdDbDimStyleTableRecord& record);
  void takeValues(const DimensionSettings& settings);
  void storeIn(OdDbDimStyleTableRecord& record) const;  // doesn't change the name
  // Updates a child style after its parent was changed: settings that were the same as the parent's change, too.
  void follow(const EditedStyle& before, const EditedStyle& after);
};
