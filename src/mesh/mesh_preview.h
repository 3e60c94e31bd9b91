// The picture in the options of MESH: the mouse turns, moves and enlarges it, as its menu or the buttons beside it say.
#pragma once
#include "controls/view_control.h"

class MeshPreview : public ViewControl {
 public:
  enum Command { kExtents = 1001, kPan, kZoomWindow, kOrbit, kHidden, kWireframe, kConceptual, kRealistic };

  MeshPreview() { setTool(0); }
  void setTool(int command);                   // what the left button does; 0: it turns, as by kOrbit
  std::function<void(int command)> commanded;  // from the menu: its owner does what changes more than the style

 protected:
  void OnPaint() override;
  void OnLButtonDown(UINT flags, CPoint at) override;
  void OnLButtonUp(UINT flags, CPoint at) override;
  void OnMouseMove(UINT flags, CPoint at) override;
  LRESULT WindowProc(UINT message, WPARAM wParam, LPARAM lParam) override;

 private:
  void openMenu(CPoint at);

  int tool_ = 0, lastTool_ = kPan, style_ = kWireframe;
  bool drawsWindow_ = false;
  CPoint corner_, other_;
};
