/*
 * Finds the places at given distances along a curve and puts point entities or block references
 * there. Curves that can be split into path segments are measured segment by segment, splines
 * through a table of arc lengths, and others by the curve's own distance query. The marking
 * functions return the ids of what was added, without those that failed. The prompts for the curve
 * and the block are here too.
 */
#include "edit/marks_on_curve.h"

#include "annotation/annotative.h"
#include "annotation/leader.h"
#include "app/command_services.h"
#include "blocks/block_reference.h"
#include "database/block_record.h"
#include "database/database.h"
#include "database/symbol_names.h"
#include "edit/polyline_vertices.h"
#include "editor/current_space.h"
#include "editor/document.h"
#include "editor/new_entity.h"
#include "editor/output.h"
#include "editor/pick_object.h"
#include "entities/curve_geometry.h"
#include "entities/ellipse.h"
#include "entities/plane_image.h"
#include "entities/point.h"
#include "entities/polyline.h"
#include "entities/polyline3d.h"
#include "entities/spline.h"
#include "geometry/tolerances.h"
#include "prompts/block_names.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"

namespace {

// Normal of the points and blocks. For free-form curves the one of the UCS or WCS.
OdGeVector3d normalOfMarks(const OdDbCurve& curve) {
  if (castTo<OdDb3dPolyline>(&curve)) return ucsNormalVector();
  for (OdRxClass* type : {OdDbEllipse::desc(), OdDbPolyline::desc(), OdDbLeader::desc(), OdDbSpline::desc()}) {
    if (curve.isKindOf(type)) return OdGeVector3d::kZAxis;
  }
  return curve.normal();
}

// Arc length table of a spline, for many queries.
class LengthsAlong {
 public:
  // Splits every knot span into 8 parts and adds up their lengths. Repeated knots give empty
  // spans, which are skipped, and knots past the end are cut to the range: knots 0 0 0 0 1 2 2 2 2
  // give 2 spans and 17 entries.
  explicit LengthsAlong(const OdGeNurbCurve3d& curve) : curve_(curve) {
    const OdGeKnotVector& knots = curve.knots();
    const OdGeInterval range = curve.getInterval();
    params_ = {range.lowerBound()};
    lengths_ = {0};
    for (double knot : knots) {
      const double from = params_.back(), to = std::min(knot, range.upperBound());
      constexpr int parts = 8;
      for (int i = 1; i <= parts && to > from; ++i) {
        const double param = from + (to - from) * i / parts;
        lengths_.push_back(lengths_.back() + curve.length(params_.back(), param));
        params_.push_back(param);
      }
    }
  }
  // The distance must not be negative. At or past the total length the result is the end of the
  // curve. Otherwise the next entry is greater than the one before it, so the division below is
  // never by zero.
  OdGePoint3d pointAt(double distance) const {
    const size_t next = size_t(std::upper_bound(lengths_.begin(), lengths_.end(), distance) - lengths_.begin());
    if (next >= lengths_.size()) return curve_.evalPoint(params_.back());
    double low = params_[next - 1], high = params_[next];
    const double start = low, wanted = distance - lengths_[next - 1];
    double at = low + (high - low) * wanted / (lengths_[next] - lengths_[next - 1]);
    // Newton's method on the arc length, whose derivative is the speed, kept inside a shrinking
    // interval. If a step leaves it, or the speed is 0, the middle is taken: at 0.5 between 0 and
    // 1, an error of 0.2 with speed 0.25 leads to -0.3, so 0.25 is tried next.
    for (int i = 0; i < 40; ++i) {
      const double error = curve_.length(start, at) - wanted, speed = curve_.firstDeriv(at).length();
      if (std::abs(error) < 1e-10) break;
      (error > 0 ? high : low) = at;
      at = speed > 0 ? at - error / speed : high;
      if (at <= low || at >= high) at = (low + high) / 2;
    }
    return curve_.evalPoint(at);
  }

 private:
  const OdGeNurbCurve3d& curve_;
  std::vector<double> params_, lengths_;
};

struct Mark {
  OdGePoint3d place;
  OdGeVector3d along;  // tangent direction, if requested
};

// Needs at least one segment. With lengths 3 and 4 the table is 0, 3, 7, and distance 5 is halfway
// along the second segment. Distance 3 counts to the second and takes its direction. The search
// omits the last entry so that distance 7 still finds a segment.
std::vector<Mark> marksOnSegments(const std::vector<PathSegment>& segments, const OdArray<double>& distances) {
  std::vector<double> lengths{0};
  for (const PathSegment& segment : segments) lengths.push_back(lengths.back() + segment.length());
  std::vector<Mark> marks;
  for (double distance : distances) {
    const auto next = std::upper_bound(lengths.begin(), lengths.end() - 1, distance);
    const size_t i = size_t(std::max<ptrdiff_t>(next - lengths.begin() - 1, 0));
    const double length = segments[i].length(), part = length > 0 ? std::min((distance - lengths[i]) / length, 1.0) : 0;
    marks.push_back({segments[i].pointAt(part), segments[i].derivativeAt(part, 1)});
  }
  return marks;
}

// Can return fewer marks than distances, since those for which the curve gives no point are
// skipped. Marks on segments have directions even if none are requested.
std::vector<Mark> marksOn(const OdDbCurve& curve, const OdArray<double>& distances, bool withDirections) {
  if (const std::vector<PathSegment> segments = segmentsOf(curve); !segments.empty()) {
    return marksOnSegments(segments, distances);
  }
  std::vector<Mark> marks;
  if (const auto* spline = castTo<OdDbSpline>(&curve)) {
    const LengthsAlong lengths(spline->curve());
    for (double distance : distances) marks.push_back({lengths.pointAt(distance), {}});
  } else {
    OdGePoint3d place;
    for (double distance : distances) {
      if (curve.getPointAtDist(distance, place) == eOk) marks.push_back({place, {}});
    }
  }
  for (Mark& mark : marks) {
    if (withDirections) curve.getFirstDeriv(mark.place, mark.along);
  }
  return marks;
}

}  // namespace

double stepsAlong(const OdDbCurve& curve, double step) {
  OdGePoint3d start;
  curve.getStartPoint(start);
  return stepsWithin(lengthOf(curve), step, start);
}

OdGePoint3dArray pointsAlong(const OdDbCurve& curve, const OdArray<double>& distances) {
  OdGePoint3dArray points;
  for (const Mark& mark : marksOn(curve, distances, false)) points.append(mark.place);
  return points;
}

static bool hasLength(OdDbObjectId id) {
  const auto curve = open<OdDbCurve>(id);
  double length;
  return curve && lmutads::getCurveLength(curve.get(), length) == RTNORM;
}

// The results may be used only with RTNORM: the object has then passed the checks for layer,
// workset and length, and the point has been converted from UCS to WCS.
HostStatus pickCurveToMark(const CurveQuestion& question, OdDbObjectId& id, OdGePoint3d& point) {
  const Picked picked = pickObject({question.ask}, {}, id, &point);
  if (picked == Picked::kEnter) kvutPrintf(question.noAnswer);
  if (picked != Picked::kObject) return statusOf(picked);
  if (lmutads::isObjLocked(id)) return refuseAnswer(question.onLockedLayer);
  if (refuseOutsideWorkset(id)) return RTERROR;
  if (!hasLength(id)) return refuseAnswer(question.hasNoLength);
  point = kvdbUcs2Wcs(point);
  return RTNORM;
}

// Asks again until the name belongs to a usable block. Only a status other than RTNORM from the
// prompt ends the loop early, with the block still null.
HostStatus askBlock(const BlockQuestions& questions, OdDbObjectId& block, bool& aligned) {
  for (block = {}; !block;) {
    kvedInitGet(kNoEnter);
    OdString name;
    const HostStatus status = kvedGetString(true, questions.askName, name);
    if (status != RTNORM) return status;
    name.trim();
    if (!isValidSymbolName(name)) {
      refuseAnswer(questions.invalidName);
    } else if (block = ordinaryBlock(*curDatabase(), name); !block) {
      refuseBlock(name, questions.unknownBlock);
    }
  }
  return askYesNo(questions.askAligned, true, aligned);
}

OdDbObjectIdArray markWithPoints(const OdDbCurve& curve, const OdArray<double>& distances) {
  const OdGeVector3d normal = normalOfMarks(curve);
  // The point symbol is aligned with the UCS X axis.
  const double rotation = normal == ucsNormalVector() ? Oda2PI - ecsAngle(ucsXDir(), normal) : 0;
  OdDbObjectIdArray ids;
  for (const Mark& mark : marksOn(curve, distances, false)) {
    auto point = newEntity<OdDbPoint>(mark.place);
    point->setNormal(normal);
    // An angle of 0 makes the rotation a full turn, which is stored as 0; a quarter turn gives
    // three quarters.
    point->setEcsRotation(rotation < Oda2PI ? rotation : 0);
    if (OdDbObjectId id = lmutads::postToDb(std::move(point))) ids.append(id);
  }
  return ids;
}

OdDbObjectIdArray markWithBlocks(const OdDbCurve& curve, const OdArray<double>& distances, OdDbObjectId block,
                                 bool aligned) {
  const OdGeVector3d normal = normalOfMarks(curve);
  // A 3D polyline counts as tilted whatever its normal, so that blocks not aligned with it follow
  // the UCS X axis.
  const bool isTilted = !normal.isParallelTo(OdGeVector3d::kZAxis) || castTo<OdDb3dPolyline>(&curve);
  const OdGeScale3d size(scaleInDrawing(block));
  const auto scale = getObjectIdAnnotative(block) ? curDatabase()->cannoscale() : nullptr;
  OdDbObjectIdArray ids;
  for (const Mark& mark : marksOn(curve, distances, aligned)) {
    auto reference = newEntity<OdDbBlockReference>(mark.place, block);
    reference->setScaleFactors(size);
    reference->setNormal(normal);
    const OdGeVector3d plain = isTilted ? ucsXDir() : OdGeMatrix3d::planeToWorld(normal).column(0);
    reference->setRotation(ecsAngle(aligned ? mark.along : plain, normal));
    const OdDbObjectId id = lmutads::postToDb(std::move(reference));
    if (!id) continue;
    ids.append(id);
    // The pointer was given away on posting, so the reference is opened again by its id to add the
    // current annotation scale. If the block isn't annotative, the null id makes this step a
    // no-op.
    const auto posted = open<OdDbBlockReference>(scale ? id : OdDbObjectId(), OdDb::kForWrite, kOpenOnLockedLayer);
    if (posted) query<OdDbObjectContextInterface>(posted.get())->addContext(posted.get(), *scale);
  }
  return ids;
}
