#pragma once
#include "palette_dock.h"

constexpr int headingHeight = 22;
// Draws the button for docking at one side: a window with that side filled.
void drawSide(CDC& dc, const CRect& room, bool isLeft);

// Window of a floating palette. Its heading has buttons to dock it at either side and to let it roll up automatically.
class PaletteDock::Frame final : public CWnd {
 public:
  Frame(PaletteDock& dock, Palette& palette, CWnd& main);
  ~Frame() override { DestroyWindow(); }
  CRect whole() const;  // size when unrolled

 private:
  static constexpr int tick = 250, kRoll = 2;
  // Dock buttons, left and right.
  static CRect signAt(int side) { return {4 + 26 * side, 0, 28 + 26 * side, headingHeight}; }
  void OnSize(UINT, int, int) override;
  void OnClose() override;
  void OnGetMinMaxInfo(MINMAXINFO& limits) override;
  void OnTimer(uintptr_t) override;
  // At the edge of the screen, the desktop moves an unrolled palette to make all of it visible. When it rolls up again,
  // it returns to its previous position, unless the user has moved it, but stays on the screen, which may be smaller
  // than in the last session.
  void roll(bool up);
  void OnPaint() override;
  OdString GetToolTip(CPoint point) const override;
  void OnLButtonUp(UINT, CPoint point) override;

  PaletteDock& dock_;
  Palette& palette_;
  bool isRolled_ = false;
  int height_ = 0, away_ = 0;                // unrolled height; timer ticks since the mouse has left
  std::optional<CPoint> rolledAt_, opened_;  // position before unrolling, and directly after it
};
