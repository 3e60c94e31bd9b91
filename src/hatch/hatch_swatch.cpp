#include "hatch/hatch_swatch.h"

#include "annotation/hatch.h"
#include "entities/picture.h"
#include "hatch/pattern_questions.h"

constexpr double sampleHeight = 30;  // shows a few lines of most patterns

// A rectangle with this hatch. Null when there is no such pattern.
static std::unique_ptr<OdDbHatch> sampleOf(const std::function<bool(OdDbHatch&)>& fill, const OdCmColor& color,
                                           double width, double height) {
  auto hatch = std::make_unique<OdDbHatch>();
  const OdGePoint2dArray corners{{0, 0}, {width, 0}, {width, height}, {0, height}};
  hatch->appendLoop(OdDbHatch::kExternal | OdDbHatch::kPolyline, corners, OdGeDoubleArray{0.0, 0.0, 0.0, 0.0});
  hatch->setColor(color);
  if (!fill(*hatch)) return nullptr;
  hatch->evaluateHatch();
  return hatch;
}

HBITMAP hatchPicture(const HatchFill& fill, int width, int height) {
  constexpr uint32_t white = 0xFFFFFFFF;
  const double sampleWidth = sampleHeight * width / height;
  const auto hatch = sampleOf([&](OdDbHatch& sample) { return fill.applyTo(sample); }, OdCmEntityColor(0, 0, 0),
                              sampleWidth, sampleHeight);
  if (!hatch) return nullptr;
  OdGsView view;
  view.zoomExtents({}, {sampleWidth, sampleHeight, 0});
  return std::make_shared<Pixels>(drawPicture(view, {hatch.get()}, width, height, white));
}

void HatchSwatch::showHatch(const std::function<bool(OdDbHatch&)>& fill, const OdCmColor& color, double size) {
  background = 0xFFFFFF;
  const CRect place = GetClientRect();
  const double width = place.Height() ? size * place.Width() / place.Height() : size;
  auto hatch = sampleOf(fill, color, width, size);
  hatch ? setEntity(std::move(hatch)) : releaseGraphics();
}

void HatchSwatch::showFill(const HatchFill& fill, const OdCmColor& color, const OdCmColor& back) {
  const OdCmColor seen = color.isByColor() || color.isByACI() ? color : OdCmColor(OdCmEntityColor(0, 0, 0));
  HatchFill sample = fill;
  sample.scale = 1, sample.spacing = 3;
  showHatch([&](OdDbHatch& hatch) { return hatch.setBackgroundColor(back), sample.applyTo(hatch); }, seen,
            sampleHeight);
}

void HatchSwatch::showGradient(const GradientSettings& gradient) {
  showHatch([&](OdDbHatch& hatch) { return gradient.applyToHatch(hatch), true; }, {}, 10);
}

void HatchSwatch::showColor(const OdCmColor& color) {
  showHatch([](OdDbHatch& hatch) { return hatch.setPattern(OdDbHatch::kPreDefined, L"SOLID") == eOk; }, color, 10);
}
