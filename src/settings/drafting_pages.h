// Base class of the pages in the drafting settings dialog.
#pragma once
#include <memory>
#include <span>

#include "windows/tab_dialog.h"

// A check box that represents one bit of a system variable.
struct BitBox {
  int id, bit;
};

class DraftingPage : public CKvUiTabChildDialog {
 public:
  // Called for all pages before any of them is applied; returns false after an error message.
  virtual bool check() { return true; }
  // Saves the values that aren't bound to fields; called when all pages are valid.
  virtual void apply() {}
  virtual bool pressKey(int /*key*/) { return false; }  // function keys such as F7, regardless of the focus

 protected:
  bool OnTabChanging() override { return UpdateData(true); }  // invalid input must be corrected before leaving the page
  void showBits(std::span<const BitBox> boxes, int bits) const;
  int bitsOf(std::span<const BitBox> boxes) const;
  bool toggle(int id) const;  // toggles the check box, focuses it and returns true
};

using DraftingPagePointer = std::unique_ptr<DraftingPage>;
DraftingPagePointer snapAndGridPage(), polarTrackingPage(), objectSnapPage(), dynamicInputPage(), magnifierPage(),
    mirrorDrawingPage(), selectionCyclingPage();

// With as many digits as necessary to read back the same value.
OdString exactDistance(double value, int unit = -1);
OdString withoutZeros(const OdString& number);  // without trailing zeros after the decimal point
