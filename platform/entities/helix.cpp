/*
 * Keeps the parameters of a helix and the cubic spline that follows from them in step. The setters
 * go through remake(), which tries a change on a copy before it touches the object and then calls
 * makeCurve(). Two paths don't recalculate the spline: a transformation is applied to parameters
 * and spline alike, and reading from DXF takes the spline as stored and derives the base radius
 * from the start point.
 */
#include "entities/helix.h"

#include "database/stored_values.h"
#include "entities/facts.h"
#include "entities/plane_image.h"

ODRX_DEFINE(OdDbHelix, OdDbSpline, L"HELIX")

OdDbHelix::OdDbHelix() { makeCurve(); }

// One radius may be 0, but not both. NaN in a radius or in the turns fails the comparisons;
// turnHeight_ may be negative or 0 (a flat spiral), so it needs a test of its own.
bool OdDbHelix::isSound() const {
  return baseRadius_ >= 0 && topRadius_ >= 0 && baseRadius_ + topRadius_ > 0 && turns_ > 0 && turns_ <= 500 &&
         std::isfinite(turnHeight_);
}

// Applies the change twice, first to a copy that can be rejected, then to the object. In the
// second run `helix` is the object itself, so a change must read a member without `helix.` before
// it assigns that member, or the two runs would differ.
template <class Change>
OdResult OdDbHelix::remake(Change change) {
  OdDbHelix changed(*this);
  change(changed);
  if (!changed.isSound()) return eInvalidInput;
  assertWriteEnabled();
  change(*this);
  makeCurve();
  return eOk;
}

OdGeVector3d OdDbHelix::directionAt(double part) const {
  OdGeVector3d direction = startDirection_;
  return direction.rotateBy((counterClockwise_ ? 1 : -1) * part * turns_ * Oda2PI, axis_);
}

// Approximates the helix with cubic segments of 1/32 turn. Adjacent segments have the same tangent and speed, so their
// common point needs no control point.
void OdDbHelix::makeCurve() {
  // Rounding up makes whole segments fit the turns: 3 turns give 96 segments of 11.25 degrees. The
  // arm, here about 0.0655, is the handle length of a cubic arc with radius 1.
  const int count = std::max(1, int(std::ceil(turns_ * 32)));
  const double step = turns_ * Oda2PI / count, arm = 4.0 / 3 * std::tan(step / 4);
  const double sense = counterClockwise_ ? 1 : -1, widening = (topRadius_ - baseRadius_) / count;
  const OdGeVector3d rise = axis_ * (height() / count);
  OdGeNurbsData data;
  data.degree = 3;
  data.knots.append({0, 0});
  for (int i = 0; i <= count; ++i) {
    const OdGeVector3d out = directionAt(double(i) / count), along = axis_.crossProduct(out) * sense;
    const double radius = baseRadius_ + widening * i;
    const OdGePoint3d point = axisPoint_ + rise * i + out * radius;
    // A third of the derivative over one segment: turning, widening and rising. With two points
    // and a double knot per joint, 96 segments have 194 points and 198 knots, which is points +
    // degree + 1.
    const OdGeVector3d third = along * (radius * arm) + out * (widening / 3) + rise / 3;
    data.points.append({i ? point - third : point, i < count ? point + third : point});
    data.knots.append({double(i), double(i)});
  }
  data.knots.append({double(count), double(count)});
  setCurve(OdGeNurbCurve3d(std::move(data)));
}

OdResult OdDbHelix::setAxisPoint(const OdGePoint3d& point, bool moveStartPoint) {
  const OdGePoint3d start = startPoint();
  if (OdResult result = remake([&](OdDbHelix& helix) { helix.axisPoint_ = point; })) return result;
  return moveStartPoint ? eOk : setStartPoint(start);
}

OdResult OdDbHelix::setAxisVector(const OdGeVector3d& axis) {
  OdGeVector3d unit;
  if (!unitNormal(axis, unit)) return eInvalidInput;
  // Keep the start direction if the new axis allows it.
  OdGeVector3d start = startDirection_ - unit * startDirection_.dotProduct(unit);
  // Nothing is left of a start direction parallel to the new axis, so any perpendicular one must
  // do. Otherwise it is tilted: (1, 0, 0) becomes (0.8, 0, -0.6) for the axis (0.6, 0, 0.8).
  if (!unitNormal(start, start) || start.length() < 0.5) start = unit.perpVector();
  return remake([&](OdDbHelix& helix) {
    helix.axis_ = unit;
    helix.startDirection_ = start;
  });
}

OdResult OdDbHelix::setStartPoint(const OdGePoint3d& point) {
  // Only the distance from the axis counts. With the axis along z through the origin, (3, 4, 7)
  // gives radius 5 and direction (0.6, 0.8, 0). A point on the axis keeps the old direction.
  const OdGeVector3d arm = point - axisPoint_, out = arm - axis_ * arm.dotProduct(axis_);
  return remake([&](OdDbHelix& helix) {
    helix.baseRadius_ = out.length();
    if (out.length() > 1e-12) helix.startDirection_ = out / out.length();
  });
}

OdResult OdDbHelix::setBaseRadius(double radius) {
  return remake([&](OdDbHelix& helix) { helix.baseRadius_ = radius; });
}

OdResult OdDbHelix::setTopRadius(double radius) {
  return remake([&](OdDbHelix& helix) { helix.topRadius_ = radius; });
}

OdResult OdDbHelix::setHeight(double height) {
  return remake([&](OdDbHelix& helix) {
    // With turn height 1 kept, a height of -5 gives 5 turns of height -1. Otherwise the turns
    // stay: 3 turns and height 6 give turn height 2.
    if (constrain_ == kTurnHeight && turnHeight_ != 0) {
      helix.turns_ = std::abs(height / turnHeight_);
      helix.turnHeight_ = std::copysign(turnHeight_, height);
    } else {
      helix.turnHeight_ = height / turns_;
    }
  });
}

OdResult OdDbHelix::setTurns(double turns) {
  // Taken before the change, because height() is a product that includes the turns. A division by
  // 0 turns happens only on the copy, which isSound() rejects.
  const double keptHeight = height();
  return remake([&](OdDbHelix& helix) {
    helix.turns_ = turns;
    if (constrain_ != kTurnHeight) helix.turnHeight_ = keptHeight / turns;
  });
}

OdResult OdDbHelix::setTurnHeight(double turnHeight) {
  const double keptHeight = height();
  return remake([&](OdDbHelix& helix) {
    // Turns can't be negative, so the sign goes to the turn height: a kept height of -6 and turn
    // height 2 give 3 turns of -2.
    if (constrain_ == kHeight && turnHeight != 0) helix.turns_ = std::abs(keptHeight / turnHeight);
    helix.turnHeight_ = constrain_ == kHeight ? std::copysign(turnHeight, keptHeight) : turnHeight;
  });
}

OdResult OdDbHelix::setTwist(bool counterClockwise) {
  return remake([&](OdDbHelix& helix) { helix.counterClockwise_ = counterClockwise; });
}

OdResult OdDbHelix::setConstrain(ConstrainType constrain) { return change(constrain_, constrain); }

std::unique_ptr<OdDbCurve> OdDbHelix::piece(double from, double to) const {
  // The parameter runs from 0 to the number of segments, and radius, angle and height are linear
  // in it, so one fraction serves them all.
  const double whole = range().end, first = from / whole, last = to / whole;
  auto part = std::make_unique<OdDbHelix>();
  part->axis_ = axis_;
  part->counterClockwise_ = counterClockwise_;
  part->constrain_ = constrain_;
  part->axisPoint_ = axisPoint_ + axis_ * (height() * first);
  part->startDirection_ = directionAt(first);
  part->baseRadius_ = baseRadius_ + (topRadius_ - baseRadius_) * first;
  part->topRadius_ = baseRadius_ + (topRadius_ - baseRadius_) * last;
  part->turns_ = turns_ * (last - first);
  part->turnHeight_ = turnHeight_;
  part->makeCurve();
  return part;
}

OdResult OdDbHelix::reverseCurve() {
  const OdGeVector3d end = directionAt(1);
  return remake([&](OdDbHelix& helix) {
    // The base moves to the other end along the old axis, so this must precede the flip. The turn
    // height keeps its sign, as the axis now points back.
    helix.axisPoint_ += axis_ * height();
    helix.startDirection_ = end;
    std::swap(helix.baseRadius_, helix.topRadius_);
    helix.axis_ = -axis_;  // seen from the other end, a helix turns the same way
  });
}

OdResult OdDbHelix::subTransformBy(const OdGeMatrix3d& matrix) {
  if (!matrix.isUniScaledOrtho(OdGeTol(1e-9 * matrix.scale()))) return eCannotScaleNonUniformly;
  const double scale = matrix.scale();
  axisPoint_.transformBy(matrix);
  axis_ = matrix * axis_ / scale;
  startDirection_ = matrix * startDirection_ / scale;
  baseRadius_ *= scale;
  topRadius_ *= scale;
  turnHeight_ *= scale;
  if (matrix.det() < 0) counterClockwise_ = !counterClockwise_;
  return OdDbSpline::subTransformBy(matrix);
}

void OdDbHelix::describe(Facts& facts) const {
  facts.append({L"axis base point", pointText(axisPoint_)});
  facts.append({L"axis vector", vectorText(axis_)});
  facts.append({L"base radius", kvdbRToS(baseRadius_)});
  facts.append({L"top radius", kvdbRToS(topRadius_)});
  facts.append({L"height", kvdbRToS(height())});
  facts.append({L"turns", kvdbRToS(turns_, kDecimal)});
  facts.append({L"turn height", kvdbRToS(turnHeight_)});
  facts.append({L"twist", OdString(counterClockwise_ ? L"CCW" : L"CW")});
}

template <class Self, class Row>
void OdDbHelix::storedValues(Self& s, const Row& row) {
  row(90, s.release_);
  row(91, s.maintenance_);
  row(10, s.axisPoint_);
  // The base radius has no group of its own. When reading, startDirection_ holds the whole start
  // point for a while, and dxfInFields() splits it into direction and radius.
  row(
      11, s,
      [](const OdDbHelix& s) {  // the start point of the spline as it was read
        OdGePoint3d start;
        s.getStartPoint(start);
        return start;
      },
      [](OdDbHelix& s, const OdGePoint3d& start) { s.startDirection_ = start.asVector(); });
  row(12, s.axis_, readBy(unitNormal));
  row(40, s.topRadius_);
  row(41, s.turns_);
  row(42, s.turnHeight_);
  row(290, s.counterClockwise_);
  row(280, s.constrain_, between(kTurnHeight, kHeight));
}

OdResult OdDbHelix::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbSpline::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbHelix");
  storedValues(*this, WriteRow{filer});
  return eOk;
}

OdResult OdDbHelix::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbSpline::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbHelix")) return eBadDxfSequence;
  startDirection_ = startPoint().asVector();  // relative to the origin until the axis is known
  while (int group = filer.nextItem()) storedValues(*this, ReadRow{filer, group});
  // Possible only after the last group, because the axis (12) follows the start point (11).
  const OdGeVector3d arm = startDirection_.asPoint() - axisPoint_, out = arm - axis_ * arm.dotProduct(axis_);
  baseRadius_ = out.length();
  startDirection_ = baseRadius_ > 1e-12 ? out / baseRadius_ : axis_.perpVector();
  return isSound() ? eOk : eInvalidInput;
}
