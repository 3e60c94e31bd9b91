// Grips for changing the layout of an associative array: spacing, counts and position.
#pragma once
#include <optional>

#include "array/array_data.h"
#include "graphics/drawable.h"

struct ArrayGrip {
  enum Role { kMove, kItemSpacing, kItemCount, kRowSpacing, kRowCount, kItemAndRowCount } role;
  OdGePoint3d point;  // WCS
};
OdArray<ArrayGrip> arrayGrips(OdDbObjectId body);
// Shows the grips as squares during its lifetime.
class ShownArrayGrips final : public OdGiDrawable {
 public:
  ~ShownArrayGrips() override;
  void show(OdDbObjectId body);  // at their current positions

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdArray<ArrayGrip> grips_;
};
// The grip at a picked point (WCS).
std::optional<ArrayGrip> arrayGripAt(OdDbObjectId body, const OdGePoint3d& point);
// Asks for the new position of the grip and changes the array.
void editArrayGrip(OdDbObjectId body, const ArrayGrip& grip);
