// Toolbar above a text that is being edited: format of the selected letters, or of those typed next.
#pragma once
#include "windows/color_combo_box.h"

// Top of a toolbar of this height at an edge of the drawing area where it doesn't cover the text or cell.
int topOfBarBeside(const CRect& text, int barHeight);

class TextBar final : public CWnd {
 public:
  struct Look {
    bool isBold = false, isItalic = false, isUnderlined = false;
    OdCmColor color;
    double height = 0;
  };
  enum Part { kBold = 1, kItalic, kUnderlined, kColor, kHeight, kStack };
  explicit TextBar(std::function<void(Part)> chosen);
  ~TextBar() override { DestroyWindow(); }
  void show(const Look& look);
  // Moves the toolbar to an edge of the window where it doesn't cover the text.
  void placeBeside(const CRect& text);
  CRect roomBeside(const CRect& text, const CRect& window) const;  // room that is left for the text
  const Look& look() const { return look_; }
  void choose(int part);  // simulates a click

 private:
  class Switch final : public CWnd {  // a toggle button
   public:
    bool isOn = false;

   private:
    void OnPaint() override;
    void OnLButtonDown(UINT, CPoint) override { GetParent()->SendMessage(WM_COMMAND, MAKEWPARAM(GetDlgCtrlID(), 0)); }
  };
  class HeightField final : public CEdit {
    BOOL PreTranslateMessage(MSG* message) override;
  };
  void OnPaint() override;

  const std::function<void(Part)> chosen_;
  Look look_;

  Switch switches_[3], stack_;
  CKvUiTrueColorComboBox color_;
  HeightField height_;
};
