#pragma once
#include "array/classic_builder.h"
#include "array/classic_page.h"

// The page for rectangular arrays.
class CArrayRectDlg final : public ArrayPage {
 public:
  CArrayRectDlg();
  const RectangularArray& array() const { return array_; }
  bool validateBeforeClick() override { return UpdateData(); }

 private:
  void fieldChanged(int) override { updatePreview(); }
  void show(std::initializer_list<int> ids) const;

  void pickRowOffset();
  void pickColumnOffset();
  void pickBothOffsets();
  void pickAngle();

  RectangularArray array_;
};
