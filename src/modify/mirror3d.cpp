// MIRROR3D: mirrors objects about any plane in space.
#include "app/command.h"
#include "app/remembered.h"
#include "database/database.h"
#include "editor/coordinates.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "geometry/plane.h"
#include "modify/attached_dimensions.h"
#include "modify/space_axis.h"
#include "prompts/prompts.h"

namespace {

constexpr Text askPlane{23845,
                        L"\n指定镜像平面 (三点) 的第一个点或\n  [对象(O)/最近的(L)/Z 轴(Z)/视图(V)/XY 平面(XY)/YZ "
                        L"平面(YZ)/ZX 平面(ZX)/三点(3)] <三点>: "};
constexpr Keywords planeOptions{
    30015, L"Object View Zaxis XY YZ ZX Last 3points Entity _Object View Zaxis XY YZ ZX Last 3points Entity"};
constexpr Text askErase{23821, L"\n是否删除源对象？[是(Y)/否(N)] <否>: "};
constexpr Text noLastPlane{23822, L"\n之前没有使用平面。"};
constexpr Text invalidInput{23823, L"\n无效输入。"}, invalidPoint{23831, L"\n无效输入。\n"};
constexpr PickedCurveWords curveWords{{23825, L"\n选择圆、圆弧或二维多段线线段: "},
                                      {23826, L"\n未拾取对象。"},
                                      {23829, L"\n需要二维多段线。"},
                                      {23828, L"\n所拾取对象的类型不正确。"}};
constexpr Text askOnPlane{23830, L"\n在镜像平面上指定点: "};
constexpr Text askOnNormal{23832, L"\n在镜像平面的 Z 轴 (法向) 上指定点: "}, samePoints{23833, L"\n两点重合。"};
constexpr Text askThrough[] = {{23824, L"\n在视图平面上指定点 <0,0,0>: "},
                               {23834, L"\n指定 XY 平面上的点 <0,0,0>: "},
                               {23835, L"\n指定 YZ 平面上的点 <0,0,0>: "},
                               {23836, L"\n指定 ZX 平面上的点 <0,0,0>: "}};
constexpr Text askPoints[] = {
    {23837, L"在镜像平面上指定第一点: "}, {23838, L"在镜像平面上指定第二点: "}, {23840, L"在镜像平面上指定第三点: "}};
constexpr Text secondIsFirst{23839, L"\n第一点与第二点重合。\n"};
constexpr Text thirdIsFirst{23841, L"\n第一点与第三点重合。\n"}, thirdIsSecond{23843, L"\n第二点与第三点重合。\n"};
constexpr Text soInLine{23842, L"三点共线。\n"}, inLine{23844, L"\n三点共线。\n"};
enum PlaneOption { kObject = 1, kView, kZAxis, kXY, kYZ, kZX, kLast, kThreePoints, kEntity };

constexpr Remembered<OdGePoint3d> lastNormal(L"MIRROR3D_LST_PLANE_NORMAL"), lastPoint(L"MIRROR3D_LST_PLANE_PNT");
constexpr double apart = 0.01;

// With Enter for the origin of the UCS where the prompt offers it.
HostStatus askPlanePoint(const OdGePoint3d* base, const OdString& prompt, bool mayBeOrigin, OdGePoint3d& point) {
  for (;;) {
    kvedInitGet(kAnyText);
    const HostStatus status = base ? askPoint(*base, prompt, point) : askPoint(prompt, point);
    if (status == RTNORM || status == RTCAN) return status;
    if (status == RTNONE && mayBeOrigin) return point = kvdbUcs2Wcs(OdGePoint3d::kOrigin), RTNORM;
    kvutPrintf(mayBeOrigin ? invalidInput : invalidPoint);
  }
}

HostStatus planeThroughPoints(const OdGePoint3d* given, OdGePlane& plane) {
  OdGePoint3d first, second, third;
  if (given) {
    first = *given;
  } else if (askPlanePoint(nullptr, askPoints[0], false, first) != RTNORM) {
    return RTCAN;
  }
  for (;;) {
    if (askPlanePoint(&first, askPoints[1], false, second) != RTNORM) return RTCAN;
    if (second.distanceTo(first) > apart) break;
    kvutPrintf(secondIsFirst);
  }
  for (;;) {
    if (askPlanePoint(&first, askPoints[2], false, third) != RTNORM) return RTCAN;
    const bool isFirst = third.distanceTo(first) <= apart;
    if (isFirst || third.distanceTo(second) <= apart) {
      kvutPrintf(isFirst ? thirdIsFirst : thirdIsSecond);
      kvutPrintf(soInLine);
    } else if ((third - first).isParallelTo(second - first)) {
      kvutPrintf(inLine);
    } else {
      return plane.set(first, (second - first).crossProduct(third - first)), RTNORM;
    }
  }
}

HostStatus planeOfCurve(OdGePlane& plane) {
  PickedCurve picked;
  if (pickFlatCurve(curveWords, false, picked) != RTNORM) return RTCAN;
  plane.set(picked.point, picked.curve->normal());
  return RTNORM;
}

HostStatus planeAcrossAxis(OdGePlane& plane) {
  OdGePoint3d point, above;
  if (askPlanePoint(nullptr, askOnPlane, false, point) != RTNORM) return RTCAN;
  for (;;) {
    if (askPlanePoint(&point, askOnNormal, false, above) != RTNORM) return RTCAN;
    if (above.distanceTo(point) > apart) return plane.set(point, above - point), RTNORM;
    kvutPrintf(samePoints);
  }
}

HostStatus askMirrorPlane(OdGePlane& plane) {
  for (;;) {
    OdGePoint3d point;
    kvedInitGet(kAnyText, planeOptions);
    const HostStatus status = askPoint(askPlane, point);
    if (status == RTNORM) return planeThroughPoints(&point, plane);
    if (status == RTNONE) return planeThroughPoints(nullptr, plane);
    if (status != RTKWORD) return status;
    const int option = chosenKeyword(planeOptions);
    switch (option) {
      case kObject:
      case kEntity:
        return planeOfCurve(plane);
      case kZAxis:
        return planeAcrossAxis(plane);
      case kThreePoints:
        return planeThroughPoints(nullptr, plane);
      case kView:
      case kXY:
      case kYZ:
      case kZX: {
        const OdGeVector3d normal = option == kView ? lmutads::getCurViewDirection()
                                    : option == kXY ? ucsNormalVector()
                                    : option == kYZ ? ucsXDir()
                                                    : ucsYDir();
        const Text& question = askThrough[option == kView ? 0 : option - kXY + 1];
        if (askPlanePoint(nullptr, question, true, point) != RTNORM) return RTCAN;
        return plane.set(point, normal), RTNORM;
      }
      case kLast:
        if (const OdGeVector3d normal = lastNormal.get().asVector(); !normal.isZeroLength()) {
          return plane.set(lastPoint.get(), normal), RTNORM;
        }
        kvutPrintf(noLastPlane);
        break;
      default:
        kvutPrintf(invalidInput);
    }
  }
}

class Mirror3dCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"Mirror3dCmd"; }
  int execute() override;
};

int Mirror3dCmd::execute() {
  RxSelectSet selection = RxSelectSet::editable();
  selection.setSubentity(false);
  if (selection.impliedSelect() != kSelected && selection.userSelect() != kSelected) return RTCAN;
  selection.addAssocViewportToSSget();
  OdGePlane plane;
  bool erase = false;
  if (askMirrorPlane(plane) != RTNORM || askYesNo(askErase, false, erase) == RTCAN) return RTERROR;
  const OdGeMatrix3d mirroring = OdGeMatrix3d::mirroring(plane);
  OdDbObjectIdArray mirrored = selection.ids();
  if (erase) {
    selection.transformBy(mirroring);
  } else if (selection.deepClone(curDatabase()->currentSpaceId(), mirrored, mirroring) != eOk) {
    return RTERROR;
  }
  swapArcDimAssocEnds(mirrored);
  lastNormal.set(plane.normal().asPoint());
  lastPoint.set(plane.pointOnPlane());
  return RTNORM;
}

ANNOUNCE_COMMAND(Mirror3dCmd);

}  // namespace
