#include "array/classic_preview.h"

#include <cmath>

#include "core/variables.h"
#include "windows/device_context.h"

namespace {

constexpr double degree = OdaPI / 180;
constexpr int shadow = 3;
constexpr COLORREF frameColor = 0x7A7A7A, laterItems = 0x505050;
// In percent of the preview, relative to its centre.
constexpr double itemWidth = 8, itemHeight = 4, rowStep = 8, columnStep = 12, polarRadius = 25, reach = 80;

struct Place {
  double x, y;
  Place turned(double angle) const {
    return {x * std::cos(angle) - y * std::sin(angle), x * std::sin(angle) + y * std::cos(angle)};
  }
};

int sign(double value) { return value > 0 ? 1 : value < 0 ? -1 : 0; }

}  // namespace

void ArrayPreview::show(const RectangularArray& array) {
  rectangular_ = array;
  isPolar_ = false;
  Invalidate();
}

void ArrayPreview::show(const PolarArray& array) {
  polar_ = array;
  isPolar_ = true;
  Invalidate();
}

CPoint ArrayPreview::pixel(double x, double y) const {
  const CRect client = GetClientRect();
  const int width = client.Width() - shadow, height = client.Height() - shadow;
  return {int(std::lround(x * width / 100)) + width / 2 + shadow, int(std::lround(-y * height / 100)) + height / 2};
}

void ArrayPreview::drawLine(CDC& dc, double x1, double y1, double x2, double y2) const {
  dc.Polyline({pixel(x1, y1), pixel(x2, y2)});
}

void ArrayPreview::OnPaint() {
  CPaintDC dc(*this);
  const CRect client = GetClientRect(), box{shadow, 0, client.right, client.bottom - shadow};
  dc.FillSolidRect({0, 5, shadow, client.bottom}, 0);
  dc.FillSolidRect({0, box.bottom, client.right - 5, client.bottom}, 0);
  dc.FillSolidRect(box, 0xFFFFFF);
  dc.FrameRect(box, CBrush{frameColor});
  dc.IntersectClipRect({box.left + 1, box.top + 1, box.right - 1, box.bottom - 1});
  dc.SelectObject(CPen{PS_SOLID, 1, frameColor});
  dc.SelectObject(CBrush{0, true});
  if (isPolar_)
    drawPolarPreview(dc);
  else
    drawRectangularPreview(dc);
}

void ArrayPreview::drawRectangularPreview(CDC& dc) const {
  drawLine(dc, -40, 0, 40, 0);
  drawLine(dc, 0, -40, 0, 40);
  dc.SelectObject(CPen{});
  const double angle = rectangular_.angle * (shortVariable(L"ANGDIR") == 1 ? -1 : 1);
  const double up = rowStep * sign(rectangular_.rowSpacing), along = columnStep * sign(rectangular_.columnSpacing);
  const int rows = up == 0 ? 1 : std::min(rectangular_.rows, int(reach / rowStep));
  const int columns = along == 0 ? 1 : std::min(rectangular_.columns, int(reach / columnStep));
  for (int row = 0; row < rows; ++row) {
    for (int column = 0; column < columns; ++column) {
      const Place at = Place{column * along, row * up}.turned(angle);
      const CPoint from = pixel(at.x - itemWidth / 2, at.y + itemHeight / 2),
                   to = pixel(at.x + itemWidth / 2, at.y - itemHeight / 2);
      dc.Rectangle({from.x, from.y, to.x, to.y});
      dc.SelectObject(CPen{PS_SOLID, 1, laterItems});
    }
  }
}

void ArrayPreview::drawPolarPreview(CDC& dc) const {
  const CPoint from = pixel(-polarRadius, polarRadius), to = pixel(polarRadius, -polarRadius);
  dc.Ellipse({from.x, from.y, to.x, to.y});
  drawLine(dc, -4, 0, 4, 0);
  drawLine(dc, 0, -4, 0, 4);
  dc.SelectObject(CPen{});
  // The first item is in the direction of the objects, seen from the centre.
  const OdGePoint3d base = polar_.basePointFromObjects ? OdGePoint3d() : polar_.basePoint;
  const double start = (base - polar_.center).convert2d().angle();
  const Place first = Place{polarRadius, 0}.turned(start);
  for (int i = 0; i < std::min(polar_.itemCount, 360); ++i) {
    const double turn = i * polar_.itemAngle * degree;
    const Place middle = first.turned(turn);
    std::vector<CPoint> corners;
    for (auto [x, y] : {Place{-4, 2}, {4, 2}, {4, -2}, {-4, -2}}) {
      const Place corner = polar_.rotateItems ? Place{x, y}.turned(turn) : Place{x, y};
      corners.push_back(pixel(middle.x + corner.x, middle.y + corner.y));
    }
    dc.Polygon(corners);
  }
}
