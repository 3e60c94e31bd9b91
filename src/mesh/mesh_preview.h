// Preview in the options dialog of MESH. The mouse rotates, pans and zooms it, depending on the tool chosen in its menu
// or by the buttons.
#pragma once
#include "controls/view_control.h"

class MeshPreview : public ViewControl {
 public:
  enum Command { kExtents = 1001, kPan, kZoomWindow, kOrbit, kHidden, kWireframe, kConceptual, kRealistic };

  MeshPreview() { setTool(0); }
  void setTool(int command);                   // tool for the left button; 0 rotates, like kOrbit
  std::function<void(int command)> commanded;  // called for menu commands that the dialog has to handle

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
