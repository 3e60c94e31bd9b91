// PICKMIRRDRAWAXIS: a line or a straight segment becomes the axis that drawing is mirrored about.
#include "app/command.h"
#include "core/variables.h"
#include "draw/mirror_drawing.h"
#include "editor/coordinates.h"
#include "editor/input.h"
#include "editor/selection.h"
#include "editor/views.h"
#include "entities/line.h"
#include "entities/vertex.h"
#include "windows/resources.h"

namespace {

constexpr Text askAxis{28174, L"\n请拾取对称轴:"}, notStraight{258531, L"\n请选择直线段!"};

// The straight piece of a curve at a point; false when there is none.
bool straightAt(const OdDbCurve& curve, const OdGePoint3d& point, const OdGeVector3d& sight, OdGePoint3d& start,
                OdGePoint3d& end) {
  if (const auto* line = dynamic_cast<const OdDbLine*>(&curve)) {
    start = line->startPoint(), end = line->endPoint();
    return true;
  }
  OdGePoint3d closest, middle;
  double at = 0, last = 0;
  if (curve.getClosestPointTo(point, sight, closest) != eOk || curve.getParamAtPoint(closest, at) != eOk) return false;
  if (curve.getEndParam(last) == eOk && at >= last) at = last - 0.5;  // the far end belongs to the last segment
  at = std::floor(at);
  return curve.getPointAtParam(at, start) == eOk && curve.getPointAtParam(at + 1, end) == eOk &&
         curve.getPointAtParam(at + 0.5, middle) == eOk && middle.isEqualTo(start + (end - start) / 2);
}

class CKvPickMirrDrawAxis final : public RxCommand {
  const wchar_t* internalName() const override { return L"PICKMIRRDRAWAXISCMD"; }
  int execute() override {
    for (;;) {
      OdDbObjectId id;
      OdGePoint3d point, start, end;
      OdGeMatrix3d toWorld;
      OdDbObjectIdArray containers;
      kvedInitGet(kNoEnter, {});
      const HostStatus status = kvedNEntSelP(askAxis, id, point, toWorld, containers);
      if (status == RTCAN) return RTCAN;
      if (status != RTNORM) continue;
      if (auto vertex = open<OdDbVertex>(id)) id = vertex->ownerId();
      const auto curve = open<OdDbCurve>(id);
      point = kvdbUcs2Wcs(point);
      const OdGeMatrix3d toPart = toWorld.inverse();  // as the part of a block has it
      const OdGeVector3d sight = toPart * sightOf(point);
      if (!curve || !straightAt(*curve, toPart * point, sight, start, end)) {
        kvutPrintf(notStraight);
        continue;
      }
      start.transformBy(toWorld), end.transformBy(toWorld);
      const OdGeVector3d along = end - start, up = ucsNormalVector();
      const OdGeVector3d normal = along.crossProduct(along.isParallelTo(up) ? ucsXDir() : up);
      if (normal.isZeroLength()) continue;
      setMirrorPlane({start, normal.normal()});
      return RTNORM;
    }
  }
};

ANNOUNCE_COMMAND(CKvPickMirrDrawAxis);

}  // namespace
