#include "array/array_data.h"

#include "database/database.h"
#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"

namespace {

using Body = OdDbAssocArrayActionBody;
using Common = OdDbAssocArrayCommonParameters;
using Rectangular = OdDbAssocArrayRectangularParameters;
using Polar = OdDbAssocArrayPolarParameters;
using Path = OdDbAssocArrayPathParameters;

constexpr double degree = OdaPI / 180;

// Scale factors of an array's rows, columns and levels. The user sees and enters scaled distances.
struct Units {
  double item, row, level;
  explicit Units(const Body& body) {
    const OdGeMatrix3d toWorld = body.arrayToWorld();
    item = (toWorld * body.xAxis()).length();
    row = (toWorld * body.normal().crossProduct(body.xAxis())).length();
    level = (toWorld * body.normal()).length();
  }
};

// Reads the data common to all array types. Returns null if the array has another type.
template <class Parameters>
const Parameters* read(const Opened<Body>& body, ArrayData& data) {
  const auto* array = body ? body->parametersAs<Parameters>() : nullptr;
  if (!array) return nullptr;
  const Units units(*body);
  data.rowCount = array->rowCount();
  data.rowSpacing = array->rowSpacing() * units.row;
  data.levelCount = array->levelCount();
  data.levelSpacing = array->levelSpacing() * units.level;
  data.rowElevation = array->rowElevation() * units.level;
  data.itemCount = array->itemsPerRow();
  data.sourceBasePoint = body->getSourceBasePoint();
  return array;
}

template <class Parameters>
Parameters* change(const Opened<Body>& body) {
  return body && body->parametersAs<Parameters>() ? static_cast<Parameters*>(&body->changeParameters()) : nullptr;
}

void setRowsLevels(Common& array, const ArrayData& data, const Units& units) {
  array.setRowCount(data.rowCount);
  array.setRowSpacing(data.rowSpacing / units.row);
  array.setLevelCount(data.levelCount);
  array.setLevelSpacing(data.levelSpacing / units.level);
  array.setRowElevation(data.rowElevation / units.level);
}

HostStatus reevaluateArray(Opened<Body>& body) {
  OdDbDatabase* database = body->database();
  {
    auto action = open<OdDbAssocAction>(body->ownerId(), OdDb::kForWrite);
    if (!action) return RTERROR;
    action->setStatus(kChangedDirectlyAssocStatus);
  }
  body.close();
  OdDbAssocManager::evaluateTopLevelNetwork(database);
  return RTNORM;
}

double usableLength(const Path& path, int method) {
  const double ends = path.startOffset() + (method == Path::kMeasure ? 0 : path.endOffset());
  return std::max(0.0, OdGeNurbCurve3d(path.path()).length() - ends);
}

}  // namespace

HostStatus readRectArrayData(OdDbObjectId id, RectArrayData& data) {
  const auto body = open<Body>(id);
  const auto* array = read<Rectangular>(body, data);
  if (!array) return RTERROR;
  data.itemSpacing = array->columnSpacing() * Units(*body).item;
  return RTNORM;
}

HostStatus readPolarArrayData(OdDbObjectId id, PolarArrayData& data) {
  const auto body = open<Body>(id);
  const auto* array = read<Polar>(body, data);
  if (!array) return RTERROR;
  data.itemSpacing = array->angleBetweenItems() * degree;
  data.fillAngle = array->fillAngle() * degree;
  data.direction = array->direction();
  data.rotateItems = array->rotateItems();
  return RTNORM;
}

HostStatus readPathArrayData(OdDbObjectId id, PathArrayData& data) {
  const auto body = open<Body>(id);
  const auto* array = read<Path>(body, data);
  if (!array) return RTERROR;
  data.itemSpacing = array->itemSpacing() * Units(*body).item;
  data.alignItems = array->alignItems();
  data.method = array->method();
  data.fillPath = array->fillPath();
  data.maintainZ = std::abs(array->getValueParam(L"MaintainZ")) > 1e-10;
  data.tangentOrientationAngle = array->getValueParam(L"TangentOrientationAngle");
  data.orientation = int(array->getValueParam(L"Orientation"));
  return RTNORM;
}

// ---- Writing ----

namespace {

void set(Rectangular& array, const RectArrayData& data, const Units& units) {
  setRowsLevels(array, data, units);
  array.setColumnCount(data.itemCount);
  array.setColumnSpacing(data.itemSpacing / units.item);
}

void set(Polar& array, const PolarArrayData& data, const Units& units) {
  setRowsLevels(array, data, units);
  array.setItemCount(data.itemCount);
  array.setAngleBetweenItems(data.itemSpacing / degree);
  array.setFillAngle(data.fillAngle / degree);
  array.setRotateItems(data.rotateItems);
  array.setDirection(data.direction);
}

void set(Path& array, PathArrayData& data, const Units& units) {
  const OdGeNurbCurve3d path(array.path());
  const double length = usableLength(array, data.method), spacing = std::abs(data.itemSpacing) / units.item;
  const int open = path.isClosed() ? 0 : 1;
  setRowsLevels(array, data, units);
  array.setAlignItems(data.alignItems);
  array.setMethod(data.method);
  if (data.method == Path::kDivide) {
    array.setItemSpacing(length / (data.itemCount > 1 ? data.itemCount - open : 1));
  } else {
    const double count = data.fillPath && spacing > 0 ? stepsWithin(length, spacing, data.sourceBasePoint) + open : -1;
    if (count >= 1 && count <= 32767) data.itemCount = int(count);
    if (count == 0) data.itemCount = 1;
    array.setItemSpacing(spacing > 1e-10 ? spacing : path.length());
  }
  array.setItemCount(data.itemCount);
  array.setFillPath(data.fillPath);
  array.setValueParam(L"MaintainZ", data.maintainZ);
  array.setValueParam(L"Orientation", data.orientation);
  array.setValueParam(L"TangentOrientationAngle", data.tangentOrientationAngle);
}

template <class Parameters, class Data>
HostStatus apply(OdDbObjectId id, Data& data) {
  auto body = open<Body>(id, OdDb::kForWrite);
  auto* array = change<Parameters>(body);
  if (!array) return RTERROR;
  set(*array, data, Units(*body));
  return reevaluateArray(body);
}

template <class Parameters, class Data>
std::unique_ptr<OdDbAssocArrayParameters> changedCopy(const Body& body, Data& data) {
  auto copy = body.parameters().copy();
  set(static_cast<Parameters&>(*copy), data, Units(body));
  return copy;
}

}  // namespace

HostStatus applyRectArrayData(OdDbObjectId id, const RectArrayData& data) { return apply<Rectangular>(id, data); }
HostStatus applyPolarArrayData(OdDbObjectId id, const PolarArrayData& data) { return apply<Polar>(id, data); }
HostStatus applyPathArrayData(OdDbObjectId id, PathArrayData& data) { return apply<Path>(id, data); }

std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const Body& body, const RectArrayData& data) {
  return changedCopy<Rectangular>(body, data);
}
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const Body& body, const PolarArrayData& data) {
  return changedCopy<Polar>(body, data);
}
std::unique_ptr<OdDbAssocArrayParameters> parametersWith(const Body& body, PathArrayData& data) {
  return changedCopy<Path>(body, data);
}

HostStatus applyArrayRowsLevels(OdDbObjectId id, const ArrayData& data, int& kind) {
  auto body = open<Body>(id, OdDb::kForWrite);
  if (!body) return RTERROR;
  const Units units(*body);
  if (auto* rectangular = change<Rectangular>(body)) {
    rectangular->setColumnCount(data.itemCount);
    rectangular->setColumnSpacing(data.itemSpacing / units.item);
    kind = kRectangularArray;
  } else if (auto* path = change<Path>(body)) {
    path->setItemCount(data.itemCount);
    path->setItemSpacing(std::abs(data.itemSpacing) / units.item);
    kind = kPathArray;
  } else if (auto* polar = change<Polar>(body)) {
    polar->setItemCount(data.itemCount);
    polar->setAngleBetweenItems(data.itemSpacing / degree);
    kind = kPolarArray;
  }
  setRowsLevels(static_cast<Common&>(body->changeParameters()), data, units);
  return reevaluateArray(body);
}

HostStatus applyArrayBasePoint(OdDbObjectId id, const OdGePoint3d& point) {
  auto body = open<Body>(id, OdDb::kForWrite);
  return body && body->setSourceBasePoint(point) == eOk ? reevaluateArray(body) : RTERROR;
}

HostStatus getPathUsableLength(OdDbObjectId id, double& length, bool& closed) {
  length = 0;
  closed = false;
  const auto body = open<Body>(id);
  const auto* path = body ? body->parametersAs<Path>() : nullptr;
  if (!path) return RTERROR;
  length = usableLength(*path, path->method()) * Units(*body).item;
  closed = OdGeNurbCurve3d(path->path()).isClosed();
  return RTNORM;
}
