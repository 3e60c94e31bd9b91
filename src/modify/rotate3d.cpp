// ROTATE3D: turns objects about any axis in space.
#include "app/command.h"
#include "app/remembered.h"
#include "core/variables.h"
#include "editor/coordinates.h"
#include "editor/selection.h"
#include "entities/arc.h"
#include "entities/circle.h"
#include "entities/line.h"
#include "entities/polyline.h"
#include "geometry/arc3d.h"
#include "geometry/linear3d.h"
#include "modify/space_axis.h"
#include "prompts/number_text.h"
#include "prompts/prompts.h"

namespace {

constexpr Text angleTitle{25536, L"当前正向角度"};
constexpr Text askAxis{
    25558, L"\n指定轴上的第一个点或定义轴依据\n[对象(O)/最近的(L)/视图(V)/X 轴(X)/Y 轴(Y)/Z 轴(Z)/两点(2)]: "};
constexpr Keywords axisOptions{30094,
                               L"A AO Object View Xaxis Yaxis Zaxis Last 2points Entity  _A AO Object View Xaxis Yaxis "
                               L"Zaxis Last 2points Entity"};
constexpr Text askFirst{25541, L"\n指定轴上的第一点: "}, askSecond{25539, L"指定轴上的第二点: "};
constexpr Text askThrough[] = {{25543, L"\n指定视图方向轴上的点 <0,0,0>: "},
                               {25544, L"\n指定 X 轴上的点 <0,0,0>: "},
                               {25545, L"\n指定 Y 轴上的点 <0,0,0>: "},
                               {25546, L"\n指定 Z 轴上的点 <0,0,0>: "}};
constexpr PickedCurveWords curveWords{{25552, L"\n选择直线、圆、圆弧或二维多段线线段: "},
                                      {25553, L"\n未拾取对象。"},
                                      {25555, L"\n需要二维多段线。"},
                                      {25556, L"\n所拾取对象的类型不正确。"}};
constexpr Text askReference{25549, L"\n指定参照角 <%s>: "};
constexpr Text askAngle{25550, L"\n指定旋转角度或 [参照(R)]: "}, askNewAngle{25551, L"指定新角度: "};
constexpr Keywords referenceOption{30095, L"Reference _Reference"};
constexpr Text noLastAxis{25537, L"\n之前没有使用轴。"};
constexpr Text invalidInput{25538, L"\n无效输入。"};
constexpr Text samePoint{25559, L"\n两点重合。\n"};
enum AxisOption { kA = 1, kAo, kObject, kView, kX, kY, kZ, kLast, kTwoPoints, kEntity };

constexpr Remembered<OdGePoint3d> lastDirection(L"LASTROTATEAXIS"), lastOrigin(L"KEY_LASTORIGINPNT");

struct Axis {
  OdGePoint3d origin;  // WCS
  OdGeVector3d direction;
};

// RTNONE with the origin of the UCS where Enter may take it.
HostStatus askAxisPoint(const OdGePoint3d* base, const OdString& prompt, bool mayBeOrigin, OdGePoint3d& point) {
  for (;;) {
    kvedInitGet(kAnyText);
    const HostStatus status = base ? askPoint(*base, prompt, point) : askPoint(prompt, point);
    if (status == RTNORM || status == RTCAN) return status;
    if (status == RTNONE && mayBeOrigin) return point = kvdbUcs2Wcs(OdGePoint3d::kOrigin), RTNORM;
    kvutPrintf(invalidInput);
    kvutPrintf(L"\n");
  }
}

HostStatus axisThroughPoints(const OdGePoint3d* first, Axis& axis) {
  if (first) {
    axis.origin = *first;
  } else if (askAxisPoint(nullptr, askFirst, false, axis.origin) != RTNORM) {
    return RTCAN;
  }
  for (;;) {
    OdGePoint3d second;
    if (askAxisPoint(&axis.origin, askSecond, false, second) != RTNORM) return RTCAN;
    axis.direction = second - axis.origin;
    if (!axis.direction.isZeroLength()) return RTNORM;
    kvutPrintf(samePoint);
  }
}

// A line is taken to the right as the viewer sees it, or up.
OdGeVector3d asSeen(const OdGeVector3d& direction) {
  const OdGeVector3d seen = lmutads::getCurViewWcs2DcsMatrix() * direction;
  return (std::abs(seen.x) >= std::abs(seen.y) ? seen.x : seen.y) < -1e-6 ? -direction : direction;
}

HostStatus axisOfCurve(Axis& axis) {
  PickedCurve picked;
  if (pickFlatCurve(curveWords, true, picked) != RTNORM) return RTCAN;
  const OdDbCurve& curve = *picked.curve;
  axis = {picked.point, curve.normal()};
  if (const auto* line = castTo<OdDbLine>(&curve)) {
    axis = {line->startPoint(), asSeen(line->endPoint() - line->startPoint())};
  } else if (const auto* polyline = castTo<OdDbPolyline>(&curve)) {
    double param = 0;
    curve.getParamAtPoint(picked.point, param);
    const int segment = std::min(int(param), polyline->numSegments() - 1);
    OdGeCircArc3d arc;
    OdGePoint3d start, end;
    if (polyline->segType(segment) == OdDbPolyline::kArc && polyline->getArcSegAt(segment, arc) == eOk) {
      axis.origin = arc.center();
    } else if (curve.getPointAtParam(segment, start) == eOk && curve.getPointAtParam(segment + 1, end) == eOk) {
      axis = {start, asSeen(end - start)};
    }
  } else {
    if (const auto* circle = castTo<OdDbCircle>(&curve)) axis.origin = circle->center();
    if (const auto* arc = castTo<OdDbArc>(&curve)) axis.origin = arc->center();
    if (axis.direction.dotProduct(ucsNormalVector()) <= 0) axis.direction.negate();
  }
  return axis.direction.isZeroLength() ? RTERROR : RTNORM;
}

HostStatus askRotationAxis(Axis& axis) {
  for (;;) {
    OdGePoint3d first;
    kvedInitGet(kAnyText, axisOptions);
    HostStatus status = askPoint(askAxis, first);
    if (status == RTCAN) return RTCAN;
    if (status == RTNORM) {
      status = axisThroughPoints(&first, axis);
    } else if (status == RTNONE) {
      status = axisThroughPoints(nullptr, axis);
    } else {
      const int option = chosenKeyword(axisOptions);
      switch (option) {
        case kA:
        case kAo:
        case kObject:
        case kEntity:
          status = axisOfCurve(axis);
          break;
        case kView:
        case kX:
        case kY:
        case kZ:
          axis.direction = option == kView ? lmutads::getCurViewDirection()
                           : option == kX  ? ucsXDir()
                           : option == kY  ? ucsYDir()
                                           : ucsNormalVector();
          status = askAxisPoint(nullptr, askThrough[option - kView], true, axis.origin);
          break;
        case kLast:
          axis = {lastOrigin.get(), lastDirection.get().asVector()};
          if (!axis.direction.isZeroLength()) return RTNORM;
          kvutPrintf(noLastAxis);
          continue;
        case kTwoPoints:
          status = axisThroughPoints(nullptr, axis);
          break;
        default:
          kvutPrintf(invalidInput);
          continue;
      }
    }
    if (status != RTNORM) return status;
    lastOrigin.set(axis.origin);
    lastDirection.set(axis.direction.asPoint());
    return RTNORM;
  }
}

HostStatus askRotationAngle(double& angle) {
  HostStatus status;
  do {
    kvedInitGet(kNoEnter | kNoZero, referenceOption);
    status = getTurn(nullptr, askAngle, angle);
  } while (status != RTNORM && status != RTCAN && status != RTKWORD);
  if (status != RTKWORD) return status;
  double reference = realVariable(L"ANGBASE");
  status = kvedGetOrient(nullptr, formatText(askReference, angleToStringDimzin(reference)), reference);
  if (status != RTNORM && status != RTNONE) return RTCAN;
  kvedInitGet(kNoEnter);
  if (kvedGetOrient(nullptr, askNewAngle, angle) != RTNORM) return RTCAN;
  angle -= reference;
  return RTNORM;
}

class CKvRotate3dCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"ROTATE3dCMD"; }
  int execute() override;
};

int CKvRotate3dCmd::execute() {
  tellAngleSettings(angleTitle);
  RxSelectSet selection = RxSelectSet::editable();
  if (selection.impliedSelect() != kSelected && selection.userSelect() != kSelected) return RTCAN;
  selection.addAssocViewportToSSget();
  Axis axis;
  double angle = 0;
  if (const HostStatus status = askRotationAxis(axis); status != RTNORM) return status;
  if (const HostStatus status = askRotationAngle(angle); status != RTNORM) return status;
  selection.transformBy(OdGeMatrix3d::rotation(angle, axis.direction, axis.origin));
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvRotate3dCmd);

}  // namespace
