// Shows views in a window: previews of dialogs, navigation with the mouse.
#pragma once
#include "core/wintypes.h"
#include "graphics/view.h"

class OdGsDevice {
 public:
  explicit OdGsDevice(HWND window);

  void setBackgroundColor(COLORREF color) { background_ = color; }
  void onSize(int width, int height);
  // Not owned; the first one lies at the bottom.
  void addView(OdGsView* view);
  bool eraseView(OdGsView* view) { return views_.remove(view); }
  // Draws everything anew into the window.
  void update();

 private:
  HWND window_;
  COLORREF background_ = 0;
  int width_ = 1, height_ = 1;
  OdArray<OdGsView*> views_;
};
