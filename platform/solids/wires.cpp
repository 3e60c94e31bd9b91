#include "database/filer.h"
#include "database/upcalls.h"
#include "geometry/linear3d.h"
#include "solids/body_entity.h"
#include "solids/region.h"

namespace {

enum Kind { kLine = 1, kCircle, kArc };  // numbers in .dwg files

// Circles are stored as three evenly spaced points, arcs as start, middle and end. The encoding of other curves is
// unknown, so they are approximated by lines.
class WireWriter {
 public:
  WireWriter(OdDbDxfFiler& filer, double deviation) : filer_(filer), deviation_(deviation) {}

  void write(const OdGeCurve3d& curve, int face) {
    const OdGeInterval range = curve.getInterval();
    const double start = range.lowerBound(), length = range.upperBound() - start;
    const auto at = [&](double part) { return curve.evalPoint(start + part * length); };
    if (curve.type() == OdGeType::lineSeg) return wire(face, kLine, {at(0), at(1)});
    if (curve.type() == OdGeType::circArc && curve.isClosed())
      return wire(face, kCircle, {at(0), at(1.0 / 3), at(2.0 / 3)});
    if (curve.type() == OdGeType::circArc) return wire(face, kArc, {at(0), at(0.5), at(1)});
    OdGePoint3dArray points;
    curve.getSamplePoints(start, start + length, deviation_, points);
    for (int i = 1; i < points.length(); ++i) wire(face, kLine, {points[i - 1], points[i]});
  }

 private:
  void wire(int face, Kind kind, std::initializer_list<OdGePoint3d> points) {
    filer_.wrInt32(90, face);
    filer_.wrInt16(70, kind);
    for (const OdGePoint3d& point : points) filer_.wrPoint3d(11, point);
  }

  OdDbDxfFiler& filer_;
  const double deviation_;
};

}  // namespace

void writeWires(OdDbDxfFiler& filer, const OdDbObject& object) {
  const auto* body = dynamic_cast<const BodyEntity*>(&object);
  const auto* entity = body ? body : static_cast<const OdDbEntity*>(castTo<OdDbRegion>(&object));
  OdGeExtents3d box;
  if (!entity || entity->getGeomExtents(box)) return;
  constexpr int isolines = 4;
  constexpr double exactness = 1e-3;
  filer.wrSubclassMarker(L"Wires");
  filer.wrPoint3d(10, box.center());
  filer.wrInt32(91, isolines);
  if (!body) return;
  WireWriter writer(filer, exactness * box.minPoint.distanceTo(box.maxPoint));
  int face = 0;
  for (const auto& lines : modeller().isolines(body->shape(), isolines)) {
    ++face;
    for (const BodyCurve& line : lines) writer.write(*line, face);
  }
}
