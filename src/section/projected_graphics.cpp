#include "section/projected_graphics.h"

#include "annotation/hatch.h"
#include "core/user_break.h"
#include "editor/views.h"
#include "entities/curve.h"
#include "entities/polyline.h"
#include "geometry/arc3d.h"
#include "geometry/clip_boundary.h"
#include "geometry/ellipse3d.h"
#include "geometry/linear3d.h"
#include "geometry/nurbs3d.h"
#include "geometry/plain_curve.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"
#include "solids/hidden_lines.h"

namespace {

class FlatPieces final : public OdGiBaseVectorizer {
 public:
  FlatPieces(const OdGsView& view, const OdGePlane& plane)
      : OdGiBaseVectorizer(view), plane_(plane), toPlane_(OdGeMatrix3d::worldToPlane(plane.normal())) {}
  // Ignores live sections, so that the whole object is drawn.
  OdGiRegenType regenType() const override { return kOdGiForExplode; }
  bool regenAbort() const override { return isEscTyped() || OdGiBaseVectorizer::regenAbort(); }

  // Clipped curves are tessellated by the base class.
  void circle(const OdGePoint3d& center, double radius, const OdGeVector3d& normal) override {
    if (!clips().empty()) return OdGiBaseVectorizer::circle(center, radius, normal);
    add(OdGeCircArc3d(center, normal, radius));
  }
  void circularArc(const OdGePoint3d& center, double radius, const OdGeVector3d& normal, const OdGeVector3d& start,
                   double sweep, OdGiArcType type) override {
    if (type != kOdGiArcSimple || !clips().empty())
      return OdGiBaseVectorizer::circularArc(center, radius, normal, start, sweep, type);
    add(OdGeCircArc3d(center, sweep < 0 ? -normal : normal, start, radius, 0, std::abs(sweep)));
  }
  void ellipArc(const OdGeEllipArc3d& arc, const OdGeVector3d* normal) override {
    if (clips().empty())
      add(arc);
    else
      OdGiBaseVectorizer::ellipArc(arc, normal);
  }
  void nurbs(const OdGeNurbCurve3d& curve) override {
    if (!clips().empty()) return OdGiBaseVectorizer::nurbs(curve);
    const OdGeCurve3dPtr plain = asPlainCurve(curve);  // round edges of stretched bodies
    if (plain)
      add(*plain);
    else
      add(curve);
  }

  OdDbEntityArray pieces;

 protected:
  void lineOut(Points points, bool) override {
    forEachShownPart(points, [&](Points part) { addLine(part); });
  }
  void addLine(Points points) {
    if (points.size() == 2) return addFlat(OdGeLineSeg3d(points[0], points[1]).orthoProject(plane_));
    const OdGePoint2dArray corners = flat(points);
    if (corners.size() < 2) return;
    auto line = std::make_unique<OdDbPolyline>();
    line->setNormal(plane_.normal());
    line->setElevation(elevation());
    const bool isClosed = corners.size() > 3 && corners.front() == corners.back();
    for (size_t i = 0; i + isClosed < corners.size(); ++i) line->addVertexAt(int(i), corners[i]);
    line->setClosed(isClosed);
    if (known_.add(*line)) pieces.append(std::move(line));
  }
  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill&) override {
    auto hatch = std::make_unique<OdDbHatch>();
    hatch->setNormal(plane_.normal());
    hatch->setElevation(elevation());
    for (const OdGePoint3dArray& loop : loops)
      if (const OdGePoint2dArray corners = flat(clipped(loop)); corners.size() > 2)
        hatch->appendLoop(OdDbHatch::kPolyline, corners, {});
    if (!hatch->numLoops()) return;
    hatch->setPattern(OdDbHatch::kPreDefined, L"SOLID");
    hatch->evaluateHatch();
    pieces.append(std::move(hatch));
  }

 private:
  void add(const OdGeCurve3d& curve) {
    if (const auto placed = curve.transformed(getModelToWorldTransform())) addFlat(placed->orthoProject(plane_));
  }
  void addFlat(const OdGeCurve3dPtr& curve) {
    if (!curve || curve->isDegenerate() == OdGeDegenerate::point) return;
    auto entity = OdDbCurve::fromGeCurve(*curve, plane_.normal());
    if (entity && known_.add(*entity)) pieces.append(std::move(entity));
  }
  // Clips a filled loop to all clip boundaries. Inverted boundaries are ignored.
  OdGePoint3dArray clipped(OdGePoint3dArray loop) const {
    for (const Clip& clip : clips()) {
      OdGePoint2dArray corners, left;
      for (const OdGePoint3d& point : loop) corners.push_back((clip.worldToClip * point).convert2d());
      if (clip.inverted || loop.isEmpty() || OdGeClipBoundary2d(clip.polygon).clipPolyline(corners, left) != eOk)
        continue;
      const double height = (clip.worldToClip * loop[0]).z;
      loop.clear();
      for (const OdGePoint2d& corner : left)
        loop.append(clip.worldToClip.inverse() * OdGePoint3d(corner.x, corner.y, height));
    }
    return loop;
  }
  double elevation() const { return (toPlane_ * plane_.pointOnPlane()).z; }
  OdGePoint2dArray flat(Points points) const {
    OdGePoint2dArray corners;
    for (const OdGePoint3d& point : points) {
      const OdGePoint2d corner = (toPlane_ * point).convert2d();
      if (corners.empty() || !(corner == corners.back())) corners.push_back(corner);
    }
    return corners;
  }

  OdGePlane plane_;
  OdGeMatrix3d toPlane_;
  DistinctCurves known_;
};

}  // namespace

OdDbEntityArray projectGraphics(const OdDbEntity& entity, const OdGePlane& plane) {
  const OdGsView view = currentGsView();
  FlatPieces flat(view, plane);
  flat.draw(&entity);
  for (auto& piece : flat.pieces) piece->setPropertiesFrom(&entity);
  return std::move(flat.pieces);
}
