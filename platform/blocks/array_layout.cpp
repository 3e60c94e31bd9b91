#include "blocks/array_layout.h"

#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"

namespace {

constexpr double degree = OdaPI / 180;

OdGeMatrix3d moveBy(const OdGeVector3d& v) { return OdGeMatrix3d::translation(v); }

template <class Place>
std::vector<ItemPlace> placeAll(const OdDbAssocArrayCommonParameters& array, Place place) {
  std::vector<ItemPlace> places;
  places.reserve(size_t(array.levelCount()) * size_t(array.rowCount()) * size_t(array.itemsPerRow()));
  for (int level = 0; level < array.levelCount(); ++level) {
    for (int row = 0; row < array.rowCount(); ++row) {
      const double height = level * array.levelSpacing() + row * array.rowElevation();
      for (int item = 0; item < array.itemsPerRow(); ++item) {
        places.push_back(place(item, row * array.rowSpacing(), height));
      }
    }
  }
  return places;
}

std::vector<ItemPlace> rectangular(const OdDbAssocArrayRectangularParameters& array, const ArrayFrame& frame) {
  OdGeVector3d y = frame.normal.crossProduct(frame.x);
  if (array.axesAngle() != 90) {
    y = frame.x;
    y.rotateBy(array.axesAngle() * degree, frame.normal);
  }
  return placeAll(array, [&](int column, double up, double height) {
    return ItemPlace{moveBy(frame.x * (column * array.columnSpacing()) + y * up + frame.normal * height)};
  });
}

std::vector<ItemPlace> polar(const OdDbAssocArrayPolarParameters& array, const ArrayFrame& frame) {
  OdGePoint3d center = frame.base, direction;
  array.getGeomParam(L"Origin", center);
  OdGeVector3d axis = frame.normal;
  if (array.getGeomParam(L"BaseNormal", direction) && !direction.asVector().isZeroLength()) {
    axis = direction.asVector().normal();
  }
  OdGeVector3d outward = frame.base - center;
  outward -= axis * outward.dotProduct(axis);
  outward = outward.isZeroLength() ? frame.x : outward.normal();
  const double step =
      array.angleBetweenItems() * degree * (array.direction() == OdDbAssocArrayPolarParameters::kClockwise ? -1 : 1);
  return placeAll(array, [&](int item, double out, double height) {
    const OdGeMatrix3d turn = OdGeMatrix3d::rotation(item * step, axis, center);
    const OdGeVector3d offset = outward * out + axis * height;
    if (array.rotateItems()) return ItemPlace{turn * moveBy(offset)};
    return ItemPlace{moveBy(turn * (frame.base + offset) - frame.base)};
  });
}

// X axis along the path, Z as far up as possible, or exactly up if items stay level. If the path is vertical, the
// previous side direction is kept.
OdGeMatrix3d axesAlong(const OdGeVector3d& tangent, const OdGeVector3d& up, bool level, OdGeVector3d& beside) {
  const OdGeVector3d left = up.crossProduct(tangent.normal());
  if (!left.isZeroLength()) beside = left.normal();
  const OdGeVector3d x = level || tangent.isZeroLength() ? beside.crossProduct(up) : tangent.normal();
  return OdGeMatrix3d::coordSystem({}, x, beside, x.crossProduct(beside));
}

// At a corner, the direction of the following segment applies.
double cornerAt(const OdGeNurbCurve3d& path, double t) {
  const double near = 1e-9 * path.getInterval().length();
  const auto corner = std::lower_bound(path.knots().begin(), path.knots().end(), t - near);
  return corner != path.knots().end() && *corner <= t + near ? *corner : t;
}

std::vector<ItemPlace> alongPath(const OdDbAssocArrayPathParameters& array, const ArrayFrame& frame) {
  OdGeNurbCurve3d path(array.path());
  if (!path.data().isValid()) return placeAll(array, [](int, double, double) { return ItemPlace{}; });
  if (!array.pathDirection()) path.reverseParam();
  const OdGeInterval range = path.getInterval();
  const double length = path.length(), spacing = array.itemSpacing();
  const double slack = pointToleranceAt(path.evalPoint(range.lowerBound()));
  const bool closed = path.isClosed(), level = array.getValueParam(L"MaintainZ") != 0;

  struct Stop {
    OdGePoint3d point;
    OdGeMatrix3d axes;
    bool isOnPath;
  };
  std::vector<Stop> stops;
  OdGeVector3d beside = frame.normal.crossProduct(frame.x);
  const OdGeMatrix3d fromStart = axesAlong(path.firstDeriv(range.lowerBound()), frame.normal, level, beside).inverse();
  double t = range.lowerBound(), travelled = 0;
  for (int item = 0; item < array.itemsPerRow(); ++item) {
    double distance = array.startOffset() + item * spacing;
    // Further ones would coincide with the first ones.
    const bool isOnPath = closed ? item == 0 || item * spacing < length - slack : distance <= length + slack;
    if (closed && length > 0) distance = std::fmod(distance, length);
    distance = std::clamp(distance, 0.0, length);
    if (distance < travelled) {
      t = range.lowerBound();
      travelled = 0;
    }
    t = path.paramAtLength(t, distance - travelled);
    travelled = distance;
    stops.push_back(
        {path.evalPoint(t), axesAlong(path.firstDeriv(cornerAt(path, t)), frame.normal, level, beside), isOnPath});
  }
  const OdGeMatrix3d turned = OdGeMatrix3d::rotation(-array.getValueParam(L"TangentOrientationAngle"), frame.normal);
  return placeAll(array, [&](int item, double aside, double height) {
    const Stop& stop = stops[size_t(item)];
    const OdGePoint3d place = stop.point + stop.axes.column(1) * aside + frame.normal * height;
    const OdGeMatrix3d turn = array.alignItems() ? stop.axes * fromStart * turned : turned;
    return ItemPlace{moveBy(place.asVector()) * turn * moveBy(-frame.base.asVector()), stop.isOnPath};
  });
}

}  // namespace

std::vector<ItemPlace> itemPlaces(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame) {
  const auto& counts = static_cast<const OdDbAssocArrayCommonParameters&>(parameters);
  const double all = double(counts.itemsPerRow()) * counts.rowCount() * counts.levelCount();
  if (all > 1 && all > double(mostArrayObjects())) return {};  // a damaged file may request any number
  if (auto* array = dynamic_cast<const OdDbAssocArrayRectangularParameters*>(&parameters)) {
    return rectangular(*array, frame);
  }
  if (auto* array = dynamic_cast<const OdDbAssocArrayPolarParameters*>(&parameters)) return polar(*array, frame);
  if (auto* array = dynamic_cast<const OdDbAssocArrayPathParameters*>(&parameters)) return alongPath(*array, frame);
  return {};
}

OdGeMatrix3d firstItemPlace(const OdDbAssocArrayParameters& parameters, const ArrayFrame& frame) {
  const auto alone = parameters.copy();
  for (const wchar_t* count : {L"ColumnCount", L"ItemCount", L"RowCount", L"LevelCount"})
    alone->setValueParam(count, 1);
  return itemPlaces(*alone, frame)[0].move;
}
