// Lets the user place a page as an underlay: insertion point, scale and rotation.
#pragma once
#include "database/id.h"
#include "image/picture_drag.h"

class UnderlayPlacement final : public PictureDrag {
 public:
  // `promptPrefix` identifies the page in prompts if several pages are attached.
  explicit UnderlayPlacement(OdDbObjectId definition, OdString promptPrefix = {});
  // Sets a function that returns the size of a page unit in drawing units, for files that don't define it.
  void setUnit(std::function<double()> unit) {
    unitHere_ = std::move(unit);
    measure();
  }
  bool run(const TypedPlacement& typed = {});  // adds the underlay; returns false without adding it on Esc

 private:
  void measure();
  bool askPoint() override;
  bool askScale() override;
  void askUnits();
  bool askRotation() override;
  bool add() const;
  OdString prefixed(const OdString& prompt) const;

  const OdDbObjectId definition_;
  const OdString promptPrefix_;
  std::function<double()> unitHere_;
  double unit_ = 1;  // size of a page unit in drawing units
};
