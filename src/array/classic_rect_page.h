#pragma once
#include "array/classic_builder.h"
#include "array/classic_page.h"

// The page for rows and columns.
class CArrayRectDlg final : public ArrayPage {
 public:
  CArrayRectDlg();
  const RectangularArray& array() const { return array_; }
  bool validateAll();
  bool validateBeforeClick() override { return validateAll(); }
  void saveSettings() const override;

 private:
  BOOL OnInitDialog() override;
  bool validateField(int id) override;
  bool validateCount(int id) const;
  bool applyField(int id) override;

  void pickRowOffset();
  void pickColumnOffset();
  void pickBothOffsets();
  void pickAngle();

  RectangularArray array_;
};
