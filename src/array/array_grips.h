// The grips of an associative array: points to drag that change how it is laid out.
#pragma once
#include <optional>

#include "array/array_data.h"
#include "graphics/drawable.h"

struct ArrayGrip {
  enum Role { kMove, kItemSpacing, kItemCount, kRowSpacing, kRowCount, kItemAndRowCount } role;
  OdGePoint3d point;  // WCS
};
OdArray<ArrayGrip> arrayGrips(OdDbObjectId body);
// Squares over the drawing where the grips are, until this goes.
class ShownArrayGrips final : public OdGiDrawable {
 public:
  ~ShownArrayGrips() override;
  void show(OdDbObjectId body);  // as they lie now

 private:
  bool subWorldDraw(OdGiWorldDraw* draw) const override;
  OdArray<ArrayGrip> grips_;
};
// The one under a picked point, WCS.
std::optional<ArrayGrip> arrayGripAt(OdDbObjectId body, const OdGePoint3d& point);
// Asks where it shall go, and changes the array.
void editArrayGrip(OdDbObjectId body, const ArrayGrip& grip);
