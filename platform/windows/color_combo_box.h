// Combo boxes to choose a colour: ByLayer, ByBlock, the standard colours, recently used ones, and "Select color...".
#pragma once
#include "core/color.h"
#include "windows/item_combo_box.h"

// Lets the user type a colour number: digits typed within a second of each other belong to one number.
class NumberedColors : public CKvUiMRUComboBox {
 protected:
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  int number_ = 0;
  // The selected entry was added for the digits typed so far; remove it when another digit follows.
  bool isPassing_ = false;
  DWORD lastDigit_ = 0;  // tick count of the last digit
};

// Cargo values: 0 ByLayer, 1 ByBlock, 2 to 8 the first seven colours, from 9 the recently used ones. The caller may use
// kFreeCargo for an entry of its own.
class CKvUiTrueColorComboBox : public NumberedColors {
 public:
  static constexpr int kFreeCargo = 24;

  int FindItemByColor(const OdCmColor& color) const;  // -1 if there is none
  int AddColorToMRU(const OdCmColor& color);          // index of the entry; an existing one is reused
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
  virtual OdCmColor GetCurrentLayerColor() const;  // for the swatch of ByLayer
  virtual OdCmColor GetBlockColor() const { return OdCmEntityColor::fromIndex(7); }

 private:
  std::map<LPARAM, OdCmColor> colors_;  // by cargo value
};

// Like CKvUiTrueColorComboBox, but only for indexed colours. The cargo is the colour index: 0 ByBlock, 256 ByLayer.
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

// Display name for lists: "Red", "By Layer".
OdString colorLabel(const OdCmColor& color);
OdString colorInWords(const OdCmColor& color);  // for use within a sentence: "red", "ByLayer"
// Accepts display names and anything that can be typed for a colour.
bool colorFromLabel(std::wstring_view label, OdCmColor& color);
// Parses a colour typed at a prompt; colour names in the user's language are accepted too.
bool colorFromAnswer(std::wstring_view typed, bool byLayerAndBlock, OdCmColor& color);
void paintColorSwatch(CDC& dc, const CRect& rect, const OdCmEntityColor& color);

// Recently chosen colours, newest first; shared by all dialogs.
const std::vector<OdCmColor>& kvuiGetColors();
void kvuiAddColor(const OdCmColor& color);
COLORREF kvuiGetVpOverrideBackgroundColor();  // background of names with viewport overrides
