#include "hatch/hatch_swatch.h"

#include "annotation/hatch.h"
#include "hatch/pattern_questions.h"

void HatchSwatch::showHatch(const std::function<bool(OdDbHatch&)>& fill, const OdCmColor& color, double size) {
  background = 0xFFFFFF;
  const CRect place = GetClientRect();
  const double width = place.Height() ? size * place.Width() / place.Height() : size;
  auto hatch = std::make_unique<OdDbHatch>();
  hatch->appendLoop(OdDbHatch::kExternal | OdDbHatch::kPolyline,
                    OdGePoint2dArray{{0, 0}, {width, 0}, {width, size}, {0, size}},
                    OdGeDoubleArray{0.0, 0.0, 0.0, 0.0});
  hatch->setColor(color);
  if (!fill(*hatch)) return releaseGraphics();
  hatch->evaluateHatch();
  setEntity(std::move(hatch));
}

void HatchSwatch::showFill(const HatchFill& fill, const OdCmColor& color, const OdCmColor& back) {
  const OdCmColor seen = color.isByColor() || color.isByACI() ? color : OdCmColor(OdCmEntityColor(0, 0, 0));
  HatchFill sample = fill;
  sample.scale = 1, sample.spacing = 3;
  showHatch([&](OdDbHatch& hatch) { return hatch.setBackgroundColor(back), sample.applyTo(hatch); }, seen, 30);
}

void HatchSwatch::showGradient(const GradientSettings& gradient) {
  showHatch([&](OdDbHatch& hatch) { return gradient.applyToHatch(hatch), true; }, {}, 10);
}

void HatchSwatch::showColor(const OdCmColor& color) {
  showHatch([](OdDbHatch& hatch) { return hatch.setPattern(OdDbHatch::kPreDefined, L"SOLID") == eOk; }, color, 10);
}
