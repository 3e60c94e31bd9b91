// Object snaps of entities that aren't curves but have straight edges: solids, faces, multilines, meshes.
#include "database/database.h"
#include "entities/drawing_context.h"
#include "entities/line.h"
#include "entities/snap_region.h"
#include "graphics/vectorizer.h"
#include "graphics/view.h"

namespace {

// Collects the straight edges that an entity draws. Ignores text, hatches and curves.
class StraightEdges final : public OdGiBaseVectorizer {
 public:
  using OdGiBaseVectorizer::OdGiBaseVectorizer;
  std::vector<std::pair<OdGePoint3d, OdGePoint3d>> edges;

 private:
  using OdGiBaseVectorizer::text;
  void text(const OdGePoint3d&, const OdGeVector3d&, const OdGeVector3d&, std::wstring_view, bool,
            const OdGiTextStyle&) override {}
  void area(const OdGiArea&) override {}
  void circle(const OdGePoint3d&, double, const OdGeVector3d&) override {}
  void circularArc(const OdGePoint3d&, double, const OdGeVector3d&, const OdGeVector3d&, double, OdGiArcType) override {
  }
  void ellipArc(const OdGeEllipArc3d&, const OdGeVector3d*) override {}
  void nurbs(const OdGeNurbCurve3d&) override {}

  void lineOut(Points points, bool takesLineType) override {
    for (size_t i = 0; takesLineType && i + 1 < points.size(); ++i) edges.emplace_back(points[i], points[i + 1]);
  }
  void fillOut(std::span<const OdGePoint3dArray> loops, const Fill&) override {
    for (const OdGePoint3dArray& loop : loops) {
      for (size_t i = 0; i < loop.size(); ++i) edges.emplace_back(loop[i], loop[(i + 1) % loop.size()]);
    }
  }
};

}  // namespace

OdResult OdDbEntity::getOsnapPoints(OdDb::OsnapMode mode, int, const OdGePoint3d& pick, const OdGePoint3d& last,
                                    const OdGeMatrix3d& toDisplay, OdGePoint3dArray& points) const {
  if (mode != OdDb::kSnapEnd && mode != OdDb::kSnapMiddle && mode != OdDb::kSnapNearest &&
      mode != OdDb::kSnapPerpendicular) {
    return eOk;
  }
  const OdGsView view;
  const OdGiContextForDbDatabase context(database());
  StraightEdges drawn(view, &context);
  drawn.draw(this);
  for (const auto& [a, b] : drawn.edges) {
    if (!SnapsOnlyIn::goesOn(0)) break;
    const OdGePoint3d ends[] = {a, b};
    if (offersSnaps(ends)) OdDbLine(a, b).getOsnapPoints(mode, 0, pick, last, toDisplay, points);
  }
  return eOk;
}
