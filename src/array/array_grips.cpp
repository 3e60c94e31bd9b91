#include "array/array_grips.h"

#include "app/module_part.h"
#include "array/expression_input.h"
#include "blocks/array_layout.h"
#include "blocks/block_reference.h"
#include "core/translation.h"
#include "core/units.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "drag/drawn_preview.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/grips.h"
#include "editor/jig.h"
#include "editor/output.h"
#include "editor/session.h"
#include "editor/views.h"
#include "geometry/nurbs3d.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"
#include "graphics/transient_graphics.h"
#include "graphics/view.h"

namespace {

using Body = OdDbAssocArrayActionBody;
using Path = OdDbAssocArrayPathParameters;

constexpr Text askNewPlace{0, L"\nSpecify new point for the grip: "};

// Base points of the items on the lowest level; WCS.
struct ItemPoints {
  int perRow = 0, rows = 0;
  OdGePoint3dArray points;

  explicit ItemPoints(const Body& body) {
    const auto& array = static_cast<const OdDbAssocArrayCommonParameters&>(body.parameters());
    perRow = array.itemsPerRow();
    rows = array.rowCount();
    const auto reference = open<OdDbBlockReference>(body.arrayId());
    if (!reference) return;
    const OdGeMatrix3d toWorld = reference->blockTransform();
    for (OdDbObjectId id : body.items()) {
      points.append(toWorld * open<OdDbBlockReference>(id)->position());
      if (points.length() == perRow * rows) return;
    }
    perRow = rows = 0;  // the array isn't up to date
  }
  const OdGePoint3d& at(int item, int row) const { return points[size_t(item + row * perRow)]; }
};

// The distance that the user typed instead of picking a point; 0 if none.
double typedDistance() {
  double distance = 0;
  return distanceFromText(session().typed, distance) ? std::abs(distance) : 0;
}

// Number of steps between items to reach a point. If a distance was typed, the cursor only determines the direction.
double stepsTo(const OdGePoint3d& point, const OdGePoint3d& first, const OdGePoint3d& second, ArrayGrip::Role role) {
  const OdGeVector3d step = second - first;
  if (step.isZeroLength()) return 1;
  const double steps = (point - first).dotProduct(step) / step.lengthSqrd();
  const double typed = role == ArrayGrip::kItemAndRowCount ? 0 : typedDistance();
  return typed > 0 ? std::copysign(typed / step.length(), steps) : steps;
}
int countFor(double steps) { return std::clamp(int(std::lround(std::clamp(steps, -1.0, 40000.0))) + 1, 1, 32767); }

void moveArray(OdDbObjectId array, const OdGeVector3d& offset) {
  if (auto entity = open<OdDbEntity>(array, OdDb::kForWrite)) entity->transformBy(OdGeMatrix3d::translation(offset));
}

// Handles grips for rows, which all array types have. Returns false for other grips.
bool changeRows(const ItemPoints& items, ArrayGrip::Role role, const OdGePoint3d& point, ArrayData& data) {
  if (role != ArrayGrip::kRowSpacing && role != ArrayGrip::kRowCount && role != ArrayGrip::kItemAndRowCount)
    return false;
  const double steps = stepsTo(point, items.at(0, 0), items.at(0, 1), role);
  if (role == ArrayGrip::kRowSpacing) {
    if (std::abs(steps) > 1e-10) data.rowSpacing *= steps;
  } else {
    data.rowCount = countFor(steps);
  }
  return role != ArrayGrip::kItemAndRowCount;
}

void changeColumns(const ItemPoints& items, ArrayGrip::Role role, const OdGePoint3d& point, RectArrayData& data) {
  if (changeRows(items, role, point, data)) return;
  const double steps = stepsTo(point, items.at(0, 0), items.at(1, 0), role);
  if (role == ArrayGrip::kItemSpacing) {
    if (std::abs(steps) > 1e-10) data.itemSpacing *= steps;
  } else {
    data.itemCount = countFor(steps);
  }
}

void changeAngle(const Body& body, const ItemPoints& items, ArrayGrip::Role role, const OdGePoint3d& point,
                 PolarArrayData& data) {
  if (changeRows(items, role, point, data)) return;
  OdGePoint3d center, normal = body.normal().asPoint();
  body.parameters().getGeomParam(L"Origin", center);
  body.parameters().getGeomParam(L"BaseNormal", normal);
  const OdGeMatrix3d toWorld = body.arrayToWorld();
  center = toWorld * center;
  const OdGeVector3d axis = (toWorld * normal.asVector()).normal() * (data.direction ? 1 : -1);
  const auto outward = [&](const OdGePoint3d& p) { return (p - center) - axis * (p - center).dotProduct(axis); };
  double angle = outward(items.at(0, 0)).angleTo(outward(point), axis);
  if (typedDistance() > 0) std::ignore = kvdbRawAngToF(session().typed, kCurrentUnit, angle);
  if (angle < 1e-10) return;
  const int steps = std::max(1, data.itemCount - 1);
  const double fill = role == ArrayGrip::kItemSpacing ? angle * steps : angle;
  data.fillAngle = std::min(fill, Oda2PI);
  data.itemSpacing = fill > Oda2PI - 1e-10 ? Oda2PI / data.itemCount : fill / steps;
}

void changeAlongPath(const Body& body, const ItemPoints& items, ArrayGrip::Role role, const OdGePoint3d& point,
                     PathArrayData& data) {
  if (changeRows(items, role, point, data)) return;
  const Path& parameters = *body.parametersAs<Path>();
  OdGeNurbCurve3d path(parameters.path());
  if (!parameters.pathDirection()) path.reverseParam();
  if (data.itemSpacing < 1e-10 || parameters.itemSpacing() < 1e-10) return;
  const double unit = data.itemSpacing / parameters.itemSpacing();  // scale factor of the array
  const double start = path.getInterval().lowerBound(), length = path.length() * unit;
  const double typed = typedDistance();  // measured along the path
  const double distance =
      typed > 0 ? typed : unit * path.length(start, path.closestParamTo(body.arrayToWorld().inverse() * point));
  if (distance < 1e-10) return;
  if (data.method == Path::kDivide) {
    const double steps = length / distance - (path.isClosed() ? 1 : 0);
    data.itemCount = countFor(role == ArrayGrip::kItemSpacing ? steps : distance / data.itemSpacing);
  } else if (role == ArrayGrip::kItemSpacing) {
    data.itemSpacing = distance;
  } else {
    data.itemCount = countFor(stepsWithin(distance, data.itemSpacing, point));
    data.fillPath = false;
  }
}

}  // namespace

OdArray<ArrayGrip> arrayGrips(OdDbObjectId id) {
  OdArray<ArrayGrip> grips;
  const auto body = open<Body>(id);
  if (!body) return grips;
  const ItemPoints items(*body);
  if (!items.perRow) return grips;
  const int lastItem = items.perRow - 1, lastRow = items.rows - 1;
  const auto add = [&](ArrayGrip::Role role, int item, int row) { grips.append({role, items.at(item, row)}); };
  if (!body->parametersAs<Path>()) add(ArrayGrip::kMove, 0, 0);
  if (lastItem > 0) add(ArrayGrip::kItemSpacing, 1, 0);
  if (lastItem > 1) add(ArrayGrip::kItemCount, lastItem, 0);
  if (lastRow > 0) add(ArrayGrip::kRowSpacing, 0, 1);
  if (lastRow > 1) add(ArrayGrip::kRowCount, 0, lastRow);
  if (body->parametersAs<OdDbAssocArrayRectangularParameters>() && lastItem > 0 && lastRow > 0) {
    add(ArrayGrip::kItemAndRowCount, lastItem, lastRow);
  }
  return grips;
}

ShownArrayGrips::~ShownArrayGrips() { kvDocManagerPtr()->curDocument()->transients().remove(this); }

void ShownArrayGrips::show(OdDbObjectId body) {
  grips_ = arrayGrips(body);
  kvDocManagerPtr()->curDocument()->transients().add(this, TransientGraphics::kAsIs, currentGsView());
}

bool ShownArrayGrips::subWorldDraw(OdGiWorldDraw* draw) const {
  const OdGsView view = currentGsView();
  for (const ArrayGrip& grip : grips_) GripMarks::draw(draw, view, grip.point, GripMarks::kCold);
  return true;
}

std::optional<ArrayGrip> arrayGripAt(OdDbObjectId body, const OdGePoint3d& point) {
  const int reach = std::max(1, shortVariable(L"PICKBOX"));
  for (const ArrayGrip& grip : arrayGrips(body)) {
    if (kvedPixelIsClosed(grip.point, point, reach)) return grip;
  }
  return {};
}

namespace {

HostStatus apply(OdDbObjectId body, const RectArrayData& data) { return applyRectArrayData(body, data); }
HostStatus apply(OdDbObjectId body, const PolarArrayData& data) { return applyPolarArrayData(body, data); }
HostStatus apply(OdDbObjectId body, PathArrayData& data) { return applyPathArrayData(body, data); }

// Calls `use` with the settings that the array would have if the grip were moved to the point.
template <class Use>
void withGripAt(const Body& body, const ArrayGrip& grip, const OdGePoint3d& point, Use use) {
  const ItemPoints items(body);
  const OdDbObjectId id = body.objectId();
  if (RectArrayData data; readRectArrayData(id, data) == RTNORM) {
    changeColumns(items, grip.role, point, data);
    use(data);
  } else if (PolarArrayData around; readPolarArrayData(id, around) == RTNORM) {
    changeAngle(body, items, grip.role, point, around);
    use(around);
  } else if (PathArrayData along; readPathArrayData(id, along) == RTNORM) {
    changeAlongPath(body, items, grip.role, point, along);
    use(along);
  }
}

// The start point for typed distances. Spacings and lengths are measured from the first item.
OdGePoint3d originOf(OdDbObjectId id, const ArrayGrip& grip) {
  const auto body = open<Body>(id);
  const bool isForRows = grip.role == ArrayGrip::kRowSpacing || grip.role == ArrayGrip::kRowCount;
  const bool isForItems = grip.role == ArrayGrip::kItemSpacing || grip.role == ArrayGrip::kItemCount;
  if (!body || !(isForRows || isForItems)) return grip.point;
  const bool isAngle = isForItems && body->parametersAs<OdDbAssocArrayPolarParameters>();
  return isAngle ? grip.point : ItemPoints(*body).at(0, 0);
}

// Previews the array without its replaced items.
class GripJig final : public KvEdJig {
 public:
  GripJig(OdDbObjectId body, const ArrayGrip& grip)
      : body_(body), grip_(grip), origin_(originOf(body, grip)), to_(grip.point) {
    setDispPrompt(OdString(askNewPlace));
    setUserInputControls(kFollowOrtho | kAccept3dPoints | kBaseElevation | kNoLimitsCheck);
    setSpecialCursorType(kRubberBand);
  }
  const OdGePoint3d& point() const { return to_; }

 private:
  int sampler() override {
    OdGePoint3d point;
    const int status = acquirePoint(point, origin_);
    if (status != kNormal) return status;
    return point == std::exchange(to_, point) ? kNoChange : kNormal;
  }
  bool update() override {
    items_.clear();
    const auto body = open<Body>(body_);
    const auto source = open<OdDbBlockTableRecord>(body ? body->getArraySourceBTR() : OdDbObjectId());
    if (!source) return true;
    const auto show = [&](const OdDbAssocArrayParameters& parameters, const OdGeVector3d& offset) {
      const OdGeMatrix3d toWorld = OdGeMatrix3d::translation(offset) * body->arrayToWorld();
      for (const ItemPlace& place : itemPlaces(parameters, {source->origin(), body->xAxis(), body->normal()})) {
        if (!place.isShown) continue;
        items_.push_back(std::make_unique<OdDbBlockReference>(source->origin(), source->objectId()));
        items_.back()->setBlockTransform(toWorld * place.move);
      }
    };
    if (grip_.role == ArrayGrip::kMove) {
      show(body->parameters(), to_ - grip_.point);
      return true;
    }
    withGripAt(*body, grip_, to_, [&](auto& data) {
      constexpr int mostShown = 5000;
      const double count = double(data.rowCount) * data.itemCount * data.levelCount;
      if (count <= mostShown) show(*parametersWith(*body, data), {});
    });
    return true;
  }
  OdDbEntity* entity() const override { return &preview_; }

  const OdDbObjectId body_;
  const ArrayGrip grip_;
  const OdGePoint3d origin_;
  OdGePoint3d to_;  // WCS
  std::vector<std::unique_ptr<OdDbBlockReference>> items_;
  mutable DrawnPreview preview_{[this](OdGiGeometry& geometry) {
    for (const auto& item : items_) geometry.draw(item.get());
  }};
};

}  // namespace

void editArrayGrip(OdDbObjectId id, const ArrayGrip& grip) {
  GripJig jig(id, grip);
  const OdDbObjectId array = open<Body>(id) ? open<Body>(id)->arrayId() : OdDbObjectId();
  kvedRedraw(array, kHideEntity);
  const int status = jig.drag();
  kvedRedraw(array, kRedrawEntity);
  if (status != KvEdJig::kNormal) return;
  const OdGePoint3d point = jig.point();
  constexpr int samePlace = 5;  // pixels; a second click at the same place changes nothing
  if (session().typed.empty() && kvedPixelIsClosed(point, grip.point, samePlace)) return;

  const auto body = open<Body>(id);
  if (!body) return;
  if (grip.role == ArrayGrip::kMove) return moveArray(body->arrayId(), point - grip.point);
  withGripAt(*body, grip, point, [&](auto& data) {
    if (checkArrayObjectLimit(data.rowCount, data.itemCount, data.levelCount)) apply(id, data);
  });
}

namespace {

// Lets selected arrays use these grips instead of ordinary ones.
class SelectedArrays final : public ModulePart, CustomGrips {
 public:
  SelectedArrays() { setCustomGrips(this); }
  ~SelectedArrays() override { setCustomGrips(nullptr); }

 private:
  bool get(const OdDbEntity& entity, OdGePoint3dArray& points) const override {
    const OdDbObjectId body = Body::getControllingActionBody(&entity);
    for (const ArrayGrip& grip : arrayGrips(body)) points.append(grip.point);
    return !body.isNull();
  }
  void drag(OdDbObjectId array, int index) const override {
    const OdDbObjectId body = Body::getControllingActionBody(open<OdDbEntity>(array).get());
    if (const auto grips = arrayGrips(body); index < grips.length()) editArrayGrip(body, grips[index]);
  }
};
REGISTER_PART(SelectedArrays);

}  // namespace
