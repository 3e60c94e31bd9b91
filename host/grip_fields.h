// Dynamic input while the end of a line or an arc is dragged by its grip: how long the object gets and where it leads,
// and how much that changes. DSETTINGS tells which of them show (DYNDIVIS, DYNDIGRIP).
#pragma once
#include <array>
#include <optional>

#include "core/text.h"
#include "editor/grips.h"

struct GripField {
  enum Kind { kLength, kLengthChange, kAngle, kAngleChange, kRadius, kKinds } kind;
  OdString text;  // its value now
};
std::vector<GripField> gripFields(const StretchedEnd& end);  // the first one takes what is typed

// What was typed into them. A length and its change say the same, and so do the angles: the last one counts.
class GripAnswers {
 public:
  explicit GripAnswers(const StretchedEnd& end) : other_(end.other), before_(end.before) {}
  bool areFor(const StretchedEnd& end) const { return other_ == end.other && before_ == end.before; }
  void set(GripField::Kind kind, const OdString& text);
  const OdString& operator[](GripField::Kind kind) const { return texts_[kind]; }
  bool any() const;
  // Where the end comes to lie then; null: that can't be told from these values. UCS
  std::optional<OdGePoint3d> placeFor(const StretchedEnd& end) const;

 private:
  OdGePoint3d other_, before_;
  std::array<OdString, GripField::kKinds> texts_;
};
