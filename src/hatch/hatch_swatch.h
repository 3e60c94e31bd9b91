// Small image of a hatch pattern, gradient or colour.
#pragma once
#include "controls/entity_preview.h"

struct HatchFill;
class OdDbHatch;

HBITMAP hatchPicture(const HatchFill& fill, int width, int height);  // black on white
HBITMAP gradientPicture(const struct GradientSettings& gradient, int width, int height);

class HatchSwatch final : public CKvUiPreviewStatic {
 public:
  void showFill(const HatchFill& fill, const OdCmColor& color, const OdCmColor& background);
  void showGradient(const GradientSettings& gradient);
  void showColor(const OdCmColor& color);
  void setChosen(bool isChosen);  // draws a frame around it

 private:
  void OnPaint() override;
  bool isChosen_ = false;
  void showHatch(const std::function<bool(OdDbHatch&)>& fill, const OdCmColor& color, double size);
};
