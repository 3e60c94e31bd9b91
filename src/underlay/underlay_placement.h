// The user places a page as an underlay: its point, size and turn.
#pragma once
#include "database/id.h"
#include "image/picture_drag.h"

class UnderlayPlacement final : public PictureDrag {
 public:
  // The prefix stands before each question: which page is asked about.
  explicit UnderlayPlacement(OdDbObjectId definition, OdString promptPrefix = {});
  // Drawing units of a unit of the page, where its file doesn't settle that.
  void setUnit(std::function<double()> unit) { unitHere_ = std::move(unit), measure(); }
  bool run(const TypedPlacement& typed = {});  // adds the underlay; false, with nothing added, on Esc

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
  double unit_ = 1;  // drawing units of a unit of the page
};
