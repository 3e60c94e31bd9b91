#include "entities/spline.h"

#include "database/filer.h"
#include "entities/facts.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/straight.h"
#include "geometry/plane_fit.h"
#include "geometry/tolerances.h"
#include "graphics/draw.h"

ODRX_DEFINE(OdDbSpline, OdDbCurve, L"SPLINE")

OdDbSpline::OdDbSpline(int degree, bool rational, bool closed, bool periodic, const OdGePoint3dArray& controlPoints,
                       const OdGeDoubleArray& knots, const OdGeDoubleArray& weights, double controlPointTolerance,
                       double knotTolerance) {
  setNurbsData(degree, rational, closed, periodic, controlPoints, knots, weights, controlPointTolerance, knotTolerance);
}

OdDbSpline::OdDbSpline(const OdGePoint3dArray& fitPoints, const OdGeVector3d& startTangent,
                       const OdGeVector3d& endTangent, int degree, double fitTolerance) {
  setFitData(fitPoints, degree, fitTolerance, startTangent, endTangent);
}

OdDbSpline::OdDbSpline(const OdGeNurbCurve3d& curve) { setCurve(curve); }

// The parameter range of closed curves starts at 0.
static void startAtZero(OdGeNurbsData& data) {
  const double start = data.interval().lowerBound();
  for (double& knot : data.knots) knot -= start;
}

OdResult OdDbSpline::setCurve(const OdGeNurbCurve3d& curve) {
  if (!curve.data().isValid()) return eInvalidInput;
  if (curve.hasFitData()) {
    Fit fit;
    curve.getFitData(fit.points, fit.tolerance, fit.tangentsGiven, fit.start, fit.end);
    return setFit(fit);
  }
  const bool closed = curve.isPeriodic() || curve.isClosed();
  if (OdResult result = setData(curve.data())) return result;
  if (closed) {
    OdGeNurbsData data = curve_.data();
    startAtZero(data);
    curve_ = OdGeNurbCurve3d(std::move(data));
  }
  closed_ = closed;
  return eOk;
}

OdResult OdDbSpline::setData(OdGeNurbsData data) {
  if (!data.isValid()) return eInvalidInput;
  return change(curve_, OdGeNurbCurve3d(std::move(data)));
}

// ---- Fit data ----

OdDbSpline::Fit OdDbSpline::storedFit() const {
  Fit fit;
  curve_.getFitData(fit.points, fit.tolerance, fit.tangentsGiven, fit.start, fit.end);
  return fit;
}

// Closed splines in files may lack the repeated first fit point or the tangent there. Adds them: otherwise the curve
// would open with the first change.
OdDbSpline::Fit OdDbSpline::fit() const {
  Fit fit = storedFit();
  if (!isClosed() || fit.points.size() < 2) return fit;
  if (!fit.points.first().isEqualTo(fit.points.last())) fit.points.append(OdGePoint3d(fit.points.first()));
  if (fit.start.isZeroLength() || fit.end.isZeroLength()) {
    fit.start = fit.end = derivativeAt(range().start, 1).normal();
    fit.tangentsGiven = true;
  }
  return fit;
}

// Other programs interpolate fit points differently. If our interpolation gives another curve, the fit points are
// ignored: otherwise the whole curve would change as soon as one of them is moved.
bool OdDbSpline::hasFitData() const {
  OdGeNurbCurve3d again;
  const Fit own = curve_.hasFitData() ? fit() : Fit();
  if (own.points.size() < 2 || !again.setFitData(own.points, own.start, own.end, own.tolerance)) return false;
  const OdGePoint3dArray &points = curve_.controlPoints(), &others = again.controlPoints();
  OdGeExtents3d all;
  for (const OdGePoint3d& point : own.points) all.addPoint(point);
  const double slack = 1e-4 * all.minPoint.distanceTo(all.maxPoint);  // files may have few decimals
  return std::ranges::equal(points, others,
                            [&](const OdGePoint3d& a, const OdGePoint3d& b) { return a.distanceTo(b) <= slack; });
}

// A curve that ends at its first point is closed if its direction is the same there, too.
OdResult OdDbSpline::setFit(const Fit& fit) {
  OdGeNurbCurve3d curve;
  if (fit.points.size() < 2 || !curve.setFitData(fit.points, fit.start, fit.end, fit.tolerance)) return eInvalidInput;
  assertWriteEnabled();
  curve_ = std::move(curve);
  closed_ = fit.points.size() > 2 && fit.points.first().isEqualTo(fit.points.last()) && !fit.start.isZeroLength() &&
            fit.start.isCodirectionalTo(fit.end, directionTolerance);
  return eOk;
}

OdResult OdDbSpline::getFitData(OdGePoint3dArray& points, int& degree, double& tolerance, bool& tangentsExist,
                                OdGeVector3d& startTangent, OdGeVector3d& endTangent) const {
  if (!hasFitData()) return eNotApplicable;
  const Fit own = fit();
  points = own.points;
  degree = curve_.degree();
  tolerance = own.tolerance.equalPoint();
  tangentsExist = own.tangentsGiven;
  startTangent = own.start;
  endTangent = own.end;
  return eOk;
}

OdResult OdDbSpline::setFitData(const OdGePoint3dArray& points, int degree, double tolerance,
                                const OdGeVector3d& startTangent, const OdGeVector3d& endTangent) {
  if (degree < 1 || degree > 25) return eInvalidInput;
  return setFit({points, OdGeTol(tolerance), true, startTangent, endTangent});
}

int OdDbSpline::numFitPoints() const { return int(fit().points.size()); }

OdResult OdDbSpline::getFitPointAt(int index, OdGePoint3d& point) const {
  const Fit own = fit();
  if (index < 0 || index >= int(own.points.size())) return eInvalidIndex;
  point = own.points[index];
  return eOk;
}

// A closed spline repeats its first points at the end. Returns the index of the duplicate, which must change with the
// point, or -1 if there is none.
static int twinOf(int index, const OdGePoint3dArray& points, int shared) {
  const int count = int(points.size());
  const int twin = index < shared ? index + count - shared : index >= count - shared ? index - count + shared : -1;
  return twin >= 0 && twin != index && points[size_t(twin)].isEqualTo(points[size_t(index)]) ? twin : -1;
}

static int sharedControlPoints(const OdGeNurbCurve3d& curve, bool closed) {
  return curve.isPeriodic() ? curve.degree() : int(closed);
}

OdResult OdDbSpline::setFitPointAt(int index, const OdGePoint3d& point) {
  Fit changed = fit();
  if (index < 0 || index >= int(changed.points.size())) return eInvalidIndex;
  if (const int twin = twinOf(index, changed.points, closed_); twin >= 0) changed.points[twin] = point;
  changed.points[index] = point;
  return setFit(changed);
}

OdResult OdDbSpline::insertFitPointAt(int index, const OdGePoint3d& point) {
  Fit changed = fit();
  index = std::max(index, 0);
  if (!hasFitData()) return eNotApplicable;
  if (index > int(changed.points.size())) return eInvalidIndex;
  changed.points.insertAt(index, point);
  return setFit(changed);
}

OdResult OdDbSpline::removeFitPointAt(int index) {
  Fit changed = fit();
  if (index < 0 || index >= int(changed.points.size())) return eInvalidIndex;
  if (changed.points.size() <= 2) return eInvalidInput;
  changed.points.removeAt(index);
  return setFit(changed);
}

double OdDbSpline::fitTolerance() const { return hasFitData() ? fit().tolerance.equalPoint() : 0; }

OdResult OdDbSpline::setFitTol(double tolerance) {
  if (!hasFitData()) return eNotApplicable;
  if (!(tolerance >= 0)) return eInvalidInput;
  Fit changed = fit();
  changed.tolerance = OdGeTol(tolerance);
  return setFit(changed);
}

OdResult OdDbSpline::getFitTangents(OdGeVector3d& start, OdGeVector3d& end) const {
  if (!hasFitData()) return eNotApplicable;
  const Fit own = fit();
  start = own.start;
  end = own.end;
  return eOk;
}

OdResult OdDbSpline::setFitTangents(const OdGeVector3d& start, const OdGeVector3d& end) {
  if (!hasFitData()) return eNotApplicable;
  Fit changed = fit();
  changed.start = start;
  changed.end = end;
  return setFit(changed);
}

OdResult OdDbSpline::purgeFitData() {
  if (!hasFitData()) return eNotApplicable;
  assertWriteEnabled();
  curve_.purgeFitData();
  return eOk;
}

// Uses the points at the knots as fit points, because the curve passes through them exactly.
OdResult OdDbSpline::updateFitData() {
  if (range().isEmpty()) return eInvalidInput;
  Fit made{{}, OdGeTol(0), true, derivativeAt(range().start, 1), derivativeAt(range().end, 1)};
  for (double knot : curve_.knots().distinct()) {
    if (curve_.getInterval().contains(knot)) made.points.append(pointAt(knot));
  }
  return setFit(made);
}

// ---- Control points ----

OdResult OdDbSpline::getControlPointAt(int index, OdGePoint3d& point) const {
  if (index < 0 || index >= numControlPoints()) return eInvalidIndex;
  point = curve_.controlPoints()[index];
  return eOk;
}

OdResult OdDbSpline::setControlPointAt(int index, const OdGePoint3d& point) {
  if (index < 0 || index >= numControlPoints()) return eInvalidIndex;
  OdGeNurbsData data = curve_.data();
  const int twin = twinOf(index, data.points, sharedControlPoints(curve_, closed_));
  if (twin >= 0) data.points[twin] = point;
  data.points[index] = point;
  return setData(std::move(data));
}

double OdDbSpline::weightAt(int index) const {
  return index >= 0 && index < int(curve_.weights().size()) ? curve_.weights()[index] : 1;
}

OdResult OdDbSpline::setWeightAt(int index, double weight) {
  if (index < 0 || index >= numControlPoints()) return eInvalidIndex;
  if (!(weight > 0)) return eInvalidInput;
  OdGeNurbsData data = curve_.data();
  if (data.weights.isEmpty()) data.weights.assign(data.points.size(), 1.0);
  const int twin = twinOf(index, data.points, sharedControlPoints(curve_, closed_));
  if (twin >= 0) data.weights[twin] = weight;
  data.weights[index] = weight;
  return setData(std::move(data));
}

OdResult OdDbSpline::insertKnot(double param) {
  OdGeNurbsData data = curve_.data();
  return data.insertKnot(param) ? setData(std::move(data)) : eInvalidInput;
}

OdResult OdDbSpline::elevateDegree(int degree) {
  OdGeNurbsData data = curve_.data();
  return data.elevateDegree(degree) ? setData(std::move(data)) : eInvalidInput;
}

OdResult OdDbSpline::getNurbsData(int& degree, bool& rational, bool& closed, bool& periodic,
                                  OdGePoint3dArray& controlPoints, OdGeDoubleArray& knots, OdGeDoubleArray& weights,
                                  double& controlPointTolerance, double& knotTolerance) const {
  if (!numControlPoints()) return eInvalidInput;
  degree = curve_.degree();
  rational = isRational();
  closed = isClosed();
  periodic = curve_.isPeriodic();
  controlPoints = curve_.controlPoints();
  knots = curve_.knots();
  weights = curve_.weights();
  controlPointTolerance = controlPointTolerance_;
  knotTolerance = knotTolerance_;
  return eOk;
}

OdResult OdDbSpline::setNurbsData(int degree, bool rational, bool closed, bool periodic,
                                  const OdGePoint3dArray& controlPoints, const OdGeDoubleArray& knots,
                                  const OdGeDoubleArray& weights, double controlPointTolerance, double knotTolerance) {
  OdGeNurbsData data;
  data.degree = degree;
  data.points = controlPoints;
  data.periodic = periodic;
  data.knots = OdGeKnotVector(knots, 1e-9);
  if (rational) data.weights = weights;
  if (!data.isValid()) return eInvalidInput;
  if (closed || periodic) startAtZero(data);
  if (OdResult result = setData(std::move(data))) return result;
  closed_ = closed;
  controlPointTolerance_ = controlPointTolerance;
  knotTolerance_ = knotTolerance;
  return eOk;
}

OdResult OdDbSpline::toPolyline(std::unique_ptr<OdDbCurve>& polyline, int precision, int maxSegments) const {
  if (!numControlPoints() || precision < 0 || maxSegments < 1) return eInvalidInput;
  const int segments = std::min(numControlPoints() * (precision + 1), maxSegments);
  // Every knot becomes a vertex: joined pieces may meet there at a corner, and their parameter lengths may differ
  // greatly.
  const Range whole = range();
  OdGeDoubleArray ends = {whole.start};
  for (const double knot : curve_.knots().distinct())
    if (knot > whole.start && knot < whole.end) ends.append(knot);
  ends.append(whole.end);
  const int pieces = int(ends.size()) - 1, steps = std::max(1, (segments + pieces / 2) / pieces);
  OdGePoint3dArray points;
  for (size_t i = 1; i < ends.size(); ++i)
    for (int step = 0; step < steps; ++step)
      points.append(curve_.evalPoint(ends[i - 1] + (ends[i] - ends[i - 1]) * step / steps));
  if (!isClosed()) points.append(curve_.evalPoint(whole.end));
  OdGePlane plane;
  OdDb::Planarity planarity;
  getPlane(plane, planarity);
  if (planarity == OdDb::kNonPlanar) {
    polyline = std::make_unique<OdDb3dPolyline>(OdDb::k3dSimplePoly, points, isClosed());
  } else {
    auto flat = std::make_unique<OdDbPolyline>(int(points.size()));
    const OdGeMatrix3d toPlane = OdGeMatrix3d::worldToPlane(plane.normal());
    flat->setNormal(plane.normal());
    flat->setElevation((toPlane * points.first()).z);
    for (const OdGePoint3d& point : points) flat->addVertexAt(flat->numVerts(), (toPlane * point).convert2d());
    flat->setClosed(isClosed());
    polyline = std::move(flat);
  }
  return polyline->setPropertiesFrom(this);
}

// ---- Curve ----

std::unique_ptr<OdGeCurve3d> OdDbSpline::getGeCurve() const {
  return numControlPoints() ? std::make_unique<OdGeNurbCurve3d>(curve_) : nullptr;
}

OdDbCurve::Range OdDbSpline::range() const {
  if (!numControlPoints()) return {};
  const OdGeInterval interval = curve_.getInterval();
  return {interval.lowerBound(), interval.upperBound()};
}

OdGePoint3d OdDbSpline::pointAt(double param) const { return curve_.evalPoint(param); }

OdGeVector3d OdDbSpline::derivativeAt(double param, int order) const {
  OdGeVector3d derivatives[2];
  curve_.evaluate(param, order, derivatives);
  return derivatives[order - 1];
}

std::unique_ptr<OdDbCurve> OdDbSpline::piece(double from, double to) const {
  const OdGeInterval whole = curve_.getInterval();
  const double end = whole.upperBound();
  const auto part = curve_.trimmed(from, std::min(to, end));
  if (!part) return nullptr;
  auto& curve = static_cast<OdGeNurbCurve3d&>(*part);
  if (to > end) {  // through the start of a closed spline
    const auto rest = curve_.trimmed(whole.lowerBound(), to - whole.length());
    if (!rest || !curve.joinWith(static_cast<const OdGeNurbCurve3d&>(*rest))) return nullptr;
  }
  auto spline = std::make_unique<OdDbSpline>();
  spline->setData(curve.data());
  return spline;
}

OdResult OdDbSpline::reverseCurve() {
  if (!numControlPoints()) return eInvalidInput;
  assertWriteEnabled();
  curve_.reverseParam();
  return eOk;
}

OdResult OdDbSpline::getSpline(std::unique_ptr<OdDbSpline>& spline) const {
  spline = std::make_unique<OdDbSpline>();
  spline->curve_ = curve_;
  spline->closed_ = closed_;
  return spline->setPropertiesFrom(this);
}

OdResult OdDbSpline::getPlane(OdGePlane& plane, OdDb::Planarity& planarity) const {
  planarity = OdDb::kNonPlanar;
  if (!numControlPoints()) return eInvalidInput;
  const OdGePoint3d start = pointAt(range().start);
  if (curve_.isLinear(toleranceAt(start))) {
    plane = planeThrough(start, pointAt(range().end) - start, OdGeVector3d::kZAxis);
    planarity = OdDb::kLinear;
    return eOk;
  }
  if (!curve_.isPlanar(plane, toleranceAt(start))) return eNotPlanar;
  turnUp(plane);
  planarity = OdDb::kPlanar;
  return eOk;
}

OdResult OdDbSpline::getGripPoints(OdGePoint3dArray& points) const {
  points.append(hasFitData() ? fit().points : curve_.controlPoints());
  return eOk;
}

OdResult OdDbSpline::moveGripPointsAt(const OdArray<int>& indices, const OdGeVector3d& offset) {
  const bool hasFit = hasFitData();  // slow: interpolates the fit points to compare the curves
  Fit changedFit = fit();
  OdGeNurbsData changedData = curve_.data();
  OdGePoint3dArray& points = hasFit ? changedFit.points : changedData.points;
  if (indices.size() >= points.size()) return transformBy(OdGeMatrix3d::translation(offset));
  OdArray<int> moved = indices;
  for (int index : indices) {
    const int twin = twinOf(index, points, hasFit ? int(closed_) : sharedControlPoints(curve_, closed_));
    if (twin >= 0 && !moved.contains(twin)) moved.append(twin);
  }
  for (int index : moved) points[index] += offset;
  return hasFit ? setFit(changedFit) : setData(std::move(changedData));
}

OdResult OdDbSpline::subTransformBy(const OdGeMatrix3d& matrix) {
  if (!numControlPoints()) return eOk;
  const auto moved = curve_.transformed(matrix);
  if (!moved) return eInvalidInput;
  curve_ = static_cast<const OdGeNurbCurve3d&>(*moved);
  return eOk;
}

bool OdDbSpline::subWorldDraw(OdGiWorldDraw* draw) const {
  if (numControlPoints()) draw->geometry().nurbs(curve_);
  return true;
}

void OdDbSpline::describe(Facts& facts) const {
  double length = 0, area = 0;
  if (!getDistAtParam(range().end, length)) facts.append({L"length", kvdbRToS(length)});
  if (!getArea(area)) facts.append({L"area", kvdbRToS(area, kDecimal)});
  facts.append({L"order", formatText(L"%d", degree() + 1)});
  facts.append({L"closed", yesText(isClosed())});
  for (const OdGePoint3d& point : curve_.controlPoints()) facts.append({L"control point", pointText(point)});
  for (const OdGePoint3d& point : fit().points) facts.append({L"fit point", pointText(point)});
}

// ---- DXF ----

namespace {
enum SplineFlags { kClosed = 1, kPeriodic = 2, kRational = 4, kPlanar = 8, kLinear = 16 };
}

OdResult OdDbSpline::dxfOutFields(OdDbDxfFiler& filer) const {
  if (OdResult result = OdDbCurve::dxfOutFields(filer)) return result;
  filer.wrSubclassMarker(L"AcDbSpline");
  OdGePlane plane;
  OdDb::Planarity planarity;
  getPlane(plane, planarity);
  if (planarity != OdDb::kNonPlanar) filer.wrVector3d(210, plane.normal());
  filer.wrInt16(
      70, int16_t((isClosed() ? kClosed : 0) | (curve_.isPeriodic() ? kPeriodic : 0) | (isRational() ? kRational : 0) |
                  (planarity != OdDb::kNonPlanar ? kPlanar : 0) | (planarity == OdDb::kLinear ? kLinear : 0)));
  const Fit own = storedFit();
  filer.wrInt16(71, int16_t(degree()));
  filer.wrInt16(72, int16_t(curve_.knots().size()));
  filer.wrInt16(73, int16_t(numControlPoints()));
  filer.wrInt16(74, int16_t(own.points.size()));
  filer.wrDouble(42, knotTolerance_);
  filer.wrDouble(43, controlPointTolerance_);
  if (curve_.hasFitData()) {
    filer.wrDouble(44, own.tolerance.equalPoint());
    if (!own.start.isZeroLength()) filer.wrVector3d(12, own.start);
    if (!own.end.isZeroLength()) filer.wrVector3d(13, own.end);
  }
  for (double knot : curve_.knots()) filer.wrDouble(40, knot);
  for (double weight : curve_.weights()) filer.wrDouble(41, weight);
  for (const OdGePoint3d& point : curve_.controlPoints()) filer.wrPoint3d(10, point);
  for (const OdGePoint3d& point : own.points) filer.wrPoint3d(11, point);
  return eOk;
}

OdResult OdDbSpline::dxfInFields(OdDbDxfFiler& filer) {
  if (OdResult result = OdDbCurve::dxfInFields(filer)) return result;
  if (!filer.atSubclassData(L"AcDbSpline")) return eBadDxfSequence;
  OdGeNurbsData data;
  Fit fit;
  int flags = 0;
  while (int group = filer.nextItem()) {
    switch (group) {
      case 70:
        flags = filer.rdInt16();
        break;
      case 71:
        data.degree = filer.rdInt16();
        break;
      case 42:
        knotTolerance_ = filer.rdDouble();
        break;
      case 43:
        controlPointTolerance_ = filer.rdDouble();
        break;
      case 44:
        fit.tolerance = OdGeTol(filer.rdDouble());
        break;
      case 12:
        fit.start = filer.rdVector3d();
        break;
      case 13:
        fit.end = filer.rdVector3d();
        break;
      case 40:
        data.knots.append(filer.rdDouble());
        break;
      case 41:
        data.weights.append(filer.rdDouble());
        break;
      case 10:
        data.points.append(filer.rdPoint3d());
        break;
      case 11:
        fit.points.append(filer.rdPoint3d());
        break;
    }
  }
  // Some programs omit uniform knots.
  if (data.knots.empty() && data.degree > 0 && data.points.length() > data.degree) {
    const int spans = data.points.length() - data.degree;
    for (int i = -data.degree; i <= spans + data.degree; ++i) data.knots.append(std::clamp(i, 0, spans));
    flags &= ~kPeriodic;
  }
  data.periodic = flags & kPeriodic;
  if (data.isValid()) {
    curve_ = OdGeNurbCurve3d(std::move(data), fit.points, fit.start, fit.end, fit.tolerance);
    closed_ = false;
  } else if (OdResult result = setFit(fit)) {
    return result;
  }
  closed_ |= flags & kClosed;
  return eOk;
}
