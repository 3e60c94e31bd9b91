#include "blocks/array_parameters.h"

#include <cstdlib>

#include "core/profile.h"
#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"

int64_t mostArrayObjects() {
  constexpr wchar_t name[] = L"MaxArray";
  const ProfileKey general = currentProfile() / L"General";
  const char* const given = std::getenv("MaxArray");
  const OdString setting = general.text(name, given ? fromUtf8(given) : OdString(L"100000"));
  return std::max(std::wcstoll(setting.c_str(), nullptr, 10), 0LL);
}

double OdDbAssocArrayParameters::getValueParam(std::wstring_view name) const {
  auto at = values_.find(name);
  return at == values_.end() ? 0 : at->second;
}

bool OdDbAssocArrayParameters::getGeomParam(std::wstring_view name, OdGePoint3d& point) const {
  auto at = points_.find(name);
  if (at != points_.end()) point = at->second;
  return at != points_.end();
}

int OdDbAssocArrayParameters::count(std::wstring_view name) const {
  const double value = getValueParam(name);
  return value >= 1 ? int(std::min(value, 1e9)) : 1;
}

std::unique_ptr<OdDbAssocArrayParameters> OdDbAssocArrayParameters::create(std::wstring_view kind) {
  if (kind == L"Rectangular") return std::make_unique<OdDbAssocArrayRectangularParameters>();
  if (kind == L"Polar") return std::make_unique<OdDbAssocArrayPolarParameters>();
  if (kind == L"Path") return std::make_unique<OdDbAssocArrayPathParameters>();
  return nullptr;
}

void OdDbAssocArrayCommonParameters::setCommon(double rowSpacing, double levelSpacing, int rows, int levels,
                                               double elevation) {
  setRowCount(rows);
  setRowSpacing(rowSpacing);
  setRowElevation(elevation);
  setLevelCount(levels);
  setLevelSpacing(levelSpacing);
}

OdDbAssocArrayRectangularParameters::OdDbAssocArrayRectangularParameters(double columnSpacing, double rowSpacing,
                                                                         double levelSpacing, int columns, int rows,
                                                                         int levels, double rowElevation,
                                                                         double axesAngle) {
  setCommon(rowSpacing, levelSpacing, rows, levels, rowElevation);
  setColumnCount(columns);
  setColumnSpacing(columnSpacing);
  setValueParam(L"AxesAngle", axesAngle);
}

OdDbAssocArrayPolarParameters::OdDbAssocArrayPolarParameters(double angleBetween, double rowSpacing,
                                                             double levelSpacing, int items, int rows, int levels,
                                                             double rowElevation) {
  setCommon(rowSpacing, levelSpacing, rows, levels, rowElevation);
  setItemCount(items);
  setAngleBetweenItems(angleBetween);
  setFillAngle(std::min(360.0, items * angleBetween));
  setDirection(kCounterClockwise);
  setRotateItems(true);
}

OdDbAssocArrayPathParameters::OdDbAssocArrayPathParameters(double itemSpacing, double rowSpacing, double levelSpacing,
                                                           int items, int rows, int levels, double rowElevation) {
  setCommon(rowSpacing, levelSpacing, rows, levels, rowElevation);
  setItemCount(items);
  setItemSpacing(itemSpacing);
  setAlignItems(true);
  setMethod(kDivide);
  setPathDirection(true);
  setValueParam(L"MaintainZ", 1);
}

int OdDbAssocArrayPathParameters::mostItems() const {
  const OdGeNurbCurve3d path(path_);
  const double room = std::max(0.0, path.length() - startOffset());
  const double steps = stepsWithin(room, itemSpacing(), path.evalPoint(path.getInterval().lowerBound()));
  return int(std::clamp(steps + (path.isClosed() ? 0 : 1), 1.0, 32767.0));
}

void OdDbAssocArrayPathParameters::fitToPath() {
  const OdGeNurbCurve3d path(path_);
  if (method() == kDivide) {
    const int steps = itemCount() > 1 ? itemCount() - (path.isClosed() ? 0 : 1) : 1;
    setItemSpacing(std::max(0.0, path.length() - startOffset() - endOffset()) / steps);
  } else if (fillPath() && itemSpacing() > 0) {
    setItemCount(mostItems());
  }
}

void OdDbAssocArrayPathParameters::setPath(OdDbObjectId curve, const OdGeCurve3d& shape) {
  setPath(curve, OdGeNurbCurve3d::fromCurve(shape).data());
}
