// A dimension style with all that belongs to it, apart from the drawing: dialogs work on one and store it at the end.
#pragma once
#include "database/styles/dimension_style.h"
#include "dimstyle/style_names.h"

struct EditedStyle {
  OdString name;
  OdDbDimStyleTableRecord values;
  bool isOverride = false;  // the current settings, which differ from their style
  bool isAnnotative = false;
  double breakSize = 0, jogHeight = 0;  // drawing units, and times the height of the text
  bool alignsDecimals = false;          // in stacked tolerances; otherwise their signs

  static EditedStyle of(const OdDbDimStyleTableRecord& record);
  void takeValues(const DimensionSettings& settings);
  void storeIn(OdDbDimStyleTableRecord& record) const;  // the name stays
  // A child takes along what it had from its parent.
  void follow(const EditedStyle& before, const EditedStyle& after);
};
