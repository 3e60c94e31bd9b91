// What the pages of the drafting settings have in common.
#pragma once
#include <memory>
#include <span>

#include "windows/tab_dialog.h"

// A check box for one bit of a system variable.
struct BitBox {
  int id, bit;
};

class DraftingPage : public CKvUiTabChildDialog {
 public:
  virtual bool check() { return true; }  // before any page is asked for its values; false after a message
  virtual void apply() {}                // all values are good: those that the fields don't keep by themselves
  virtual bool pressKey(int /*key*/) { return false; }  // F7 and others, whatever has the focus

 protected:
  bool OnTabChanging() override { return UpdateData(true); }  // a wrong value is put right first
  void showBits(std::span<const BitBox> boxes, int bits) const;
  int bitsOf(std::span<const BitBox> boxes) const;
  bool toggle(int id) const;  // and goes there: true
};

using DraftingPagePointer = std::unique_ptr<DraftingPage>;
DraftingPagePointer snapAndGridPage(), polarTrackingPage(), objectSnapPage(), dynamicInputPage(), magnifierPage(),
    mirrorDrawingPage(), selectionCyclingPage();

// All digits that count, so that reading it gives the value back.
OdString exactDistance(double value, int unit = -1);
OdString withoutZeros(const OdString& number);  // at its end, behind the point
