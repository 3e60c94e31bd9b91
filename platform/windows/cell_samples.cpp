#include "windows/cell_samples.h"

#include "database/styles/layer_record.h"
#include "windows/color_combo_box.h"
#include "windows/device_context.h"
#include "windows/property_combo_boxes.h"

void colorSample(CDC& dc, const CRect& place, const OdString& label) {
  if (OdCmColor color; colorFromLabel(label, color) && !color.isNone()) paintColorSwatch(dc, place, color);
}

void lineWeightSample(CDC& dc, const CRect& place, const OdString& label) {
  int thickness = 1;
  for (int weight : OdDb::lineWeights)
    if (lineWeightLabel(weight) == label) thickness = std::clamp(int(std::lround(weight / 15.0)), 1, place.Height());
  const int top = place.CenterPoint().y - thickness / 2;
  dc.FillSolidRect({place.left, top, place.right, top + thickness}, dc.GetTextColor());
}
