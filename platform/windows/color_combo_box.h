// Lists of colours.
#pragma once
#include "core/color.h"
#include "windows/item_combo_box.h"

// Digits typed one soon after the other choose the colour of that number.
class NumberedColors : public CKvUiMRUComboBox {
 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  int number_ = 0;
  bool isPassing_ = false;  // the entry of the digits so far was not there before
  DWORD lastDigit_ = 0;     // when it was typed
};

// Cargo: 0 ByLayer, 1 ByBlock, 2 to 8 the first seven colours, from 9 the colours used lately. 24 stays free for an
// entry of the caller's own.
class CKvUiTrueColorComboBox : public NumberedColors {
 public:
  static constexpr int kFreeCargo = 24;

  int FindItemByColor(const OdCmColor& color) const;  // -1 = none
  int AddColorToMRU(const OdCmColor& color);          // its entry, an old one when there is one
  int AddValue(std::wstring_view label) override;
  OdCmColor GetItemColor(int index) const;
  OdCmColor GetCurrentItemColor() const { return GetItemColor(GetCurSel()); }
  void SetCurrentColor(const OdCmColor& color) { SetCurSel(AddColorToMRU(color)); }
  OdString GetOtherName() const override { return L"Select color..."; }

 protected:
  void OnAddItems() override;
  bool OnSelectOther(int, int, int& newIndex) override;
  int ImageWidth() const override { return 16; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;
  virtual OdCmColor GetCurrentLayerColor() const;  // the swatch of ByLayer
  virtual OdCmColor GetBlockColor() const { return OdCmEntityColor::fromIndex(7); }

 private:
  std::map<LPARAM, OdCmColor> colors_;  // by cargo
};

// The same by number: the cargo is the index of the colour, 0 ByBlock, 256 ByLayer.
class CKvUiColorComboBox : public NumberedColors {
 public:
  int GetCurrentItemColorIndex() const { return int(GetCurrentItemCargo()); }
  int AddColorToMRU(int index);
  int AddValue(std::wstring_view label) override;
  OdString GetOtherName() const override { return L"Select color..."; }

 protected:
  void OnAddItems() override;
  bool OnSelectOther(int, int, int& newIndex) override;
  int ImageWidth() const override { return 16; }
  void DrawItemImage(CDC& dc, const CRect& rect, LPARAM cargo) override;
};

// "Red", "By Layer": as lists show a colour.
OdString colorLabel(const OdCmColor& color);
OdString colorInWords(const OdCmColor& color);                   // "red", "ByLayer": within a sentence
bool colorFromLabel(std::wstring_view label, OdCmColor& color);  // also what may be typed for a colour
// What may be typed for a colour, its name in the user's language too.
bool colorFromAnswer(std::wstring_view typed, bool byLayerAndBlock, OdCmColor& color);
void paintColorSwatch(CDC& dc, const CRect& rect, const OdCmEntityColor& color);

// The colours that were chosen last anywhere in the program, the newest first.
const std::vector<OdCmColor>& kvuiGetColors();
void kvuiAddColor(const OdCmColor& color);
COLORREF kvuiGetVpOverrideBackgroundColor();  // behind names that a viewport overrides
