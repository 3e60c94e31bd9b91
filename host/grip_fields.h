// Dynamic input while the end of a line or arc is dragged by its grip: shows the resulting length and angle, and how
// much they change. DSETTINGS determines which fields are shown (DYNDIVIS, DYNDIGRIP).
#pragma once
#include <array>
#include <optional>

#include "core/text.h"
#include "editor/grips.h"

struct GripField {
  enum Kind { kLength, kLengthChange, kAngle, kAngleChange, kRadius, kKinds } kind;
  OdString text;  // its current value
};
std::vector<GripField> gripFields(const StretchedEnd& end);  // the first one gets the typed text

// The values typed into these fields. The length and its change determine each other, and so do the angles: the last
// one typed counts.
class GripAnswers {
 public:
  explicit GripAnswers(const StretchedEnd& end) : other_(end.other), before_(end.before) {}
  bool areFor(const StretchedEnd& end) const { return other_ == end.other && before_ == end.before; }
  void set(GripField::Kind kind, const OdString& text);
  const OdString& operator[](GripField::Kind kind) const { return texts_[kind]; }
  bool any() const;
  // Resulting position of the end in UCS coordinates; nothing if the values don't determine it.
  std::optional<OdGePoint3d> placeFor(const StretchedEnd& end) const;

 private:
  OdGePoint3d other_, before_;
  std::array<OdString, GripField::kKinds> texts_;
};
