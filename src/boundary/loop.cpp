#include "boundary/loop.h"

#include <cmath>

#include "annotation/hatch.h"
#include "annotation/hatch_edges.h"
#include "annotation/text_boxes.h"
#include "entities/solid.h"
#include "geometry/arc2d.h"
#include "geometry/plane.h"

namespace {

constexpr double arcTolerance = 1e-6;
constexpr double bulgeTolerance = 1e-6;

bool sameArc(const OdGeCircArc2d& a, const OdGeCircArc2d& b) {
  double starts[] = {a.startAng(), b.startAng()}, sweeps[] = {a.endAng() - a.startAng(), b.endAng() - b.startAng()};
  for (double* angle : {&starts[0], &starts[1], &sweeps[0], &sweeps[1]}) normalizeAngle(*angle);
  return a.center().isEqualTo(b.center()) && std::abs(a.radius() - b.radius()) <= arcTolerance &&
         std::abs(starts[0] - starts[1]) <= arcTolerance && std::abs(sweeps[0] - sweeps[1]) <= arcTolerance;
}

HatchLoopInfo::Curves boxOf(const OdDbEntity& text, const OdGePlane& plane) {
  HatchLoopInfo::Curves edges;
  oddbCreateEdgesFromEntity(&text, plane, true, edges);
  return edges;
}

}  // namespace

KeptTextBox::KeptTextBox(OdDbObjectId id, std::unique_ptr<OdDbEntity> clone) : id(id), clone(std::move(clone)) {}
KeptTextBox::~KeptTextBox() = default;

HatchLoopInfo::HatchLoopInfo(int loopType, Curves curves, OdArray<int> edgeTypes)
    : loopType(loopType), curves(std::move(curves)), edgeTypes(std::move(edgeTypes)) {}
HatchLoopInfo::HatchLoopInfo(int loopType, std::unique_ptr<KeptTextBox> text)
    : loopType(loopType), text(std::move(text)) {}
HatchLoopInfo::HatchLoopInfo(int loopType, OdGePoint2dArray vertices, OdGeDoubleArray bulges)
    : loopType(loopType), vertices(std::move(vertices)), bulges(std::move(bulges)) {}
HatchLoopInfo::~HatchLoopInfo() = default;

bool isSameHatchLoop(const HatchLoopInfo& a, const HatchLoopInfo* b) {
  return b && sameEdgeCurves(a.curves, b->curves) && samePoints2d(a.vertices, b->vertices) &&
         sameReals(a.bulges, b->bulges) && collectTextBoundaryEdges(a.text.get(), b->text.get());
}

bool sameCurve(const OdGeCurve2d& a, const OdGeCurve2d& b) {
  if (&a == &b) return true;
  if (a.type() != b.type()) return false;
  if (a.type() != OdGeType::circArc) return a.isEqualTo(b);
  return sameArc(static_cast<const OdGeCircArc2d&>(a), static_cast<const OdGeCircArc2d&>(b));
}

bool sameEdgeCurves(const HatchLoopInfo::Curves& a, const HatchLoopInfo::Curves& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](const auto& p, const auto& q) { return p == q || (p && q && sameCurve(*p, *q)); });
}

bool samePoints2d(const OdGePoint2dArray& a, const OdGePoint2dArray& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](OdGePoint2d p, OdGePoint2d q) { return p.isEqualTo(q); });
}

bool sameReals(const OdGeDoubleArray& a, const OdGeDoubleArray& b) {
  return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                    [](double p, double q) { return std::abs(p - q) <= bulgeTolerance; });
}

bool collectTextBoundaryEdges(const KeptTextBox* a, const KeptTextBox* b) {
  if (a == b) return true;
  if (!a || !b || a->id != b->id || !a->clone || !b->clone) return false;
  const OdDbEntity& text = *a->clone;
  // Hatches leave these free, but they aren't texts.
  if (text.isKindOf(OdDbSolid::desc()) || text.isKindOf(OdDbTrace::desc())) return false;
  const OdGePlane plane(OdGePoint3d(), text.normal());
  return sameEdgeCurves(boxOf(text, plane), boxOf(*b->clone, plane));
}

int collectSameShownLoops(const HatchLoopList& loops, const HatchLoopInfo& loop, OdArray<int>& positions) {
  const int before = positions.length();
  for (size_t i = 0; i < loops.size(); ++i) {
    if (loops[i]->isShown && isSameHatchLoop(loop, loops[i].get())) positions.append(int(i));
  }
  return positions.length() - before;
}

bool hasIdOutside(const HatchLoopInfo& loop, const OdDbObjectIdArray& ids) {
  return std::any_of(loop.boundaryIds.begin(), loop.boundaryIds.end(),
                     [&](OdDbObjectId id) { return !ids.contains(id); });
}

void normalizeAngle(double& angle) {
  if (angle >= 0 && angle <= Oda2PI) return;
  angle = std::fmod(angle, Oda2PI);
  if (angle < 0) angle += Oda2PI;
}

bool edgeTypesOfCurves(const HatchLoopInfo::Curves& curves, OdArray<int>& types) {
  types.clear();
  for (const auto& curve : curves) {
    const int type = curve ? edgeTypeOf(*curve) : 0;
    if (!type) return false;
    types.append(type);
  }
  return true;
}

int loopTypeFromBuilderType(int level) {
  return level == 0 ? OdDbHatch::kExternal : level == 1 ? OdDbHatch::kOutermost : OdDbHatch::kDefault;
}
