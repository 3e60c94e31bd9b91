#pragma once
#include "array/classic_builder.h"
#include "array/classic_page.h"

// The page for polar arrays. Two of item count, fill angle and angle between items determine the third.
class CArrayToricDlg final : public ArrayPage {
 public:
  CArrayToricDlg();

  std::function<void(bool expanded)> expandCallback;
  bool expanded = false, useObjectBasePoint = true;
  OdGePoint3d basePoint;  // UCS

  PolarArray fillOptions() const;
  void showBasePoint(const OdGePoint3d& point);
  bool validateBeforeClick() override;

 private:
  enum Method { kItemsAndFill, kItemsAndBetween, kFillAndBetween };

  BOOL OnInitDialog() override;
  void fieldChanged(int id) override;
  void fieldLeft(int id) override;
  void deriveValues();
  void enableMethodFields() const;
  void resizePage() const;

  void methodChosen();
  void useObjectBasePointClicked();
  void moreClicked();
  void pickCentre();
  void pickFillAngle();
  void pickItemAngle();
  void pickBasePoint();

  double fillAngle_ = 0, itemAngle_ = 0;  // radians; fillAngle_ keeps its sign
  int itemCount_ = 2, method_ = kItemsAndFill;
  bool rotateItems_ = true;
  int fullHeight_ = 0;
};
