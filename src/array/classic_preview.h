// The preview in the Array dialog, which shows the arrangement of the items.
#pragma once
#include "array/classic_builder.h"
#include "windows/controls.h"

class ArrayPreview final : public CStatic {
 public:
  void show(const RectangularArray& array);
  void show(const PolarArray& array);

 private:
  void OnPaint() override;
  void drawRectangularPreview(CDC& dc) const;
  void drawPolarPreview(CDC& dc) const;
  CPoint pixel(double x, double y) const;
  void drawLine(CDC& dc, double x1, double y1, double x2, double y2) const;

  RectangularArray rectangular_;
  PolarArray polar_;
  bool isPolar_ = false;
};
