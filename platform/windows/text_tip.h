// Texts that their place cuts off, shown whole while the mouse is on them: entries of lists, values in palettes. The
// control that has such a text answers GetToolTip with it and shows the tip when the mouse comes.
#pragma once
#include "windows/cwnd.h"

// The text when it is wider than its place, else nothing.
OdString cutOffText(const CWnd& control, const OdString& text, int width);

// A small window that lies exactly over the text that it repeats.
class CPwUiTextTip final : public CWnd {
 public:
  void show(const CWnd& over, const CRect& room, const OdString& text, int milliseconds = 9000);
  // The mouse may be over another part already, whose tip stays.
  void hide(const CWnd& over);
  void Hide();

 private:
  void OnTimer(uintptr_t) override { Hide(); }
  void OnPaint() override;
  const CWnd* over_ = nullptr;
};
