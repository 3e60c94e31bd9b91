// Dynamic input while the end of a line or an arc is dragged by its grip: how long the object gets and where it leads,
// and how much that changes. DSETTINGS tells which of them show (DYNDIVIS, DYNDIGRIP).
#pragma once
#include <optional>

#include "core/text.h"
#include "editor/grips.h"

struct GripField {
  enum Kind { kLength, kLengthChange, kAngle, kAngleChange, kRadius } kind;
  OdString text;  // its value now
};
std::vector<GripField> gripFields(const StretchedEnd& end);  // the first one takes what is typed
// Where the end comes to lie then; null: that can't be told from this value.
std::optional<OdGePoint3d> placeFor(const StretchedEnd& end, GripField::Kind kind, const OdString& typed);  // UCS
