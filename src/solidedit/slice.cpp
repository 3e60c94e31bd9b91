// SLICE: a plane or a surface cuts solids and surfaces in two; one half or both stay.
#include "app/command.h"
#include "app/command_services.h"
#include "editor/output.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "prompts/prompts.h"
#include "prompts/refusals.h"
#include "section/cutting_plane.h"
#include "solidedit/operands.h"
#include "solidedit/profile.h"
#include "solids/solid3d.h"

namespace {

constexpr Text askObjects{20247, L"\n选择要剖切的对象: "}, askRemoved{20248, L"\n删除对象: "};
constexpr Text nothingSelected{20282, L"未选定对象。"};
constexpr Text askSecond{20250, L"\n指定平面上的第二个点: "};
constexpr Text sameXY{20271, L"\n第一点和第二点必须具有不同的 X,Y 坐标。*无效*"};
constexpr CuttingPlaneTexts planeTexts{
    .plane{20249, L"\n指定 切面 的起点或 [平面对象(O)/曲面(S)/Z 轴(Z)/视图(V)/XY(XY)/YZ(YZ)/ZX(ZX)/三点(3)] <三点>: "},
    .options{35011, L"Object Zaxis View XY YZ ZX 3points Surface _Object Zaxis View XY YZ ZX 3points Surface"},
    .first{20254, L"指定平面上的第一个点: "},
    .second{20255, L"\n指定平面上的第二个点: "},
    .third{20256, L"\n指定平面上的第三个点: "},
    .sameAsFirst{20270, L"\n第一点与第二点不能相同。"},
    .inLine{20272, L"\n需要一个与第一及第二点不同且不共线的点。"},
    .onPlane{20260, L"指定剖面上的点: "},
    .onAxis{20261, L"\n指定平面 Z 轴 (法向) 上的点: "},
    .noAxis{20262, L"\n平面上的点与平面 Z 轴上的点不能相同。"},
    .through{{20263, L"指定当前视图平面上的点 <0,0,0>: "},
             {20264, L"指定 XY 平面上的点 <0,0,0>: "},
             {20265, L"指定 YZ 平面上的点 <0,0,0>: "},
             {20266, L"指定 ZX 平面上的点 <0,0,0>: "}},
    .curve{20257, L"\n选择用于定义剖切平面的圆、椭圆、圆弧、二维样条线或二维多段线: "},
    .noPlane{20259, L"\n无法提取选定对象的平面。"},
    .secondUpright = &askSecond,
    .sameXY = &sameXY};
constexpr Text askSurface{20267, L"\n选择曲面: "}, noSurface{20269, L"\n未选定曲面。"};
constexpr Text askHalf{20252, L"\n选择要保留的剖切对象或 [保留两个侧面(B)] <保留两个侧面>: "};
constexpr Text notAHalf{20283, L"\n *无效选择* \n请从剖切的两个对象中选择一个 "};
constexpr Text askSide{20251, L"\n在所需的侧面上指定点或 [保留两个侧面(B)] <保留两个侧面>: "};
constexpr Keywords sideOptions{35012, L"Both _Both"};
constexpr Text onThePlane{20273, L"\n该点不可以在剖切平面上。"};
constexpr Text missedOne{20274, L"\n剖切平面不与选定的实体相交。"},
    missedSome{20275, L"\n剖切平面不与 %d 个选定实体相交。"};
constexpr Text failedOne{20278, L"\nSLICE 失败于选定的实体。"}, failedSome{20279, L"\nSLICE 失败于 %d 个选定的实体。"};

constexpr Text missedOneOfAll{20276, L"\n剖切平面不与选定图元相交。"},
    missedSomeOfAll{20277, L"\n剖切平面不与 %d 个选定图元相交。"};
constexpr Text unusableOne{20280, L"\nSLICE 无法处理选定的图元。"},
    unusableSome{20281, L"\nSLICE 无法处理 %d 个选定的图元。"};

class CKvSliceCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"SLICECMD"; }
  int execute() override;
  bool select();
  bool isEmpty() const { return operands_.solids.isEmpty() && operands_.surfaces.isEmpty(); }
  HostStatus askKeptSide();
  struct Outcome {
    int missed = 0, failed = 0;
  };
  using Divide = std::function<bool(const BodyShape& whole, BodyShape& front, BodyShape& back)>;
  HostStatus cut();
  HostStatus cutOne(OdDbObjectId id, const Divide& divide, Outcome& outcome);
  void cutBySurface();
  static HostStatus askKeptHalf(OdDbObjectId one, OdDbObjectId other);
  void report(const Outcome& solids, const Outcome& surfaces) const;

  BodyOperands operands_;
  OdGePlane plane_;  // its normal points to the side that stays
  bool keepsBoth_ = false;
};

bool CKvSliceCmd::select() {
  const PreferredBodies bodies;
  do {
    SelectionSet set;
    SelectionPrompts prompts;
    prompts.add = askObjects, prompts.remove = askRemoved;
    const HostStatus status = kvedSSGet(L"_:L:C:P:$:R", prompts, set);
    if (status == RTERROR) kvutPrintf(nothingSelected);
    operands_ = {};
    if (status != RTNORM || !sortOperands(set, operands_)) return false;
  } while (isEmpty() && operands_.hasMeshes);
  const int unusable = operands_.ignored + operands_.regions.length();
  if (isEmpty() && unusable) unusable > 1 ? kvutPrintf(unusableSome, unusable) : kvutPrintf(unusableOne);
  return !isEmpty();
}

HostStatus CKvSliceCmd::askKeptSide() {
  for (OdGePoint3d point;;) {
    kvedInitGet(0, sideOptions);
    const HostStatus status = askPoint(askSide, point);
    if (status == RTNONE || status == RTKWORD) return keepsBoth_ = true, RTNORM;
    if (status != RTNORM) return status;
    if (!plane_.isOn(point)) {
      if (plane_.signedDistanceTo(point) < 0) plane_.reverseNormal();
      return RTNORM;
    }
    kvutPrintf(onThePlane);
  }
}

// RTCAN: the command is given up.
HostStatus CKvSliceCmd::cut() {
  Outcome solids, surfaces;
  if (!operands_.solids.isEmpty() && askKeptSide() != RTNORM) return RTCAN;
  std::vector<BodyShape> wholes;
  for (OdDbObjectId id : operands_.solids) wholes.push_back(open<OdDb3dSolid>(id)->shape());
  const std::vector<Modeller::Halves> halves = modeller().sliceEach(wholes, plane_);
  for (size_t i = 0; i < halves.size(); ++i) {
    auto solid = open<OdDb3dSolid>(operands_.solids[i], OdDb::kForWrite);
    const auto& [done, front, back] = halves[i];
    const bool isCut = solid && done && front && back;
    if (!isCut) ++(solid && done ? solids.missed : solids.failed);
    if (!isCut) continue;
    solid->setShape(front);
    solid->setRecordHistory(true);
    if (!keepsBoth_) continue;
    auto other = std::make_unique<OdDb3dSolid>();
    other->setPropertiesFrom(solid.get());
    other->setShape(back);
    other->setRecordHistory(true);
    appendEntityToCurrentSpace(std::move(other));
  }
  const auto divide = [&](const BodyShape& whole, BodyShape& front, BodyShape& back) {
    return modeller().slice(whole, plane_, front, back);
  };
  for (OdDbObjectId id : operands_.surfaces) {
    if (cutOne(id, divide, surfaces) == RTCAN) return RTCAN;
  }
  return report(solids, surfaces), RTNORM;
}

// In two, of which the user chooses. RTCAN: it is whole again, and the command is given up.
HostStatus CKvSliceCmd::cutOne(OdDbObjectId id, const Divide& divide, Outcome& outcome) {
  const auto body = [&](OdDb::OpenMode mode) { return open<OdDbEntity>(id, mode); };
  const BodyShape whole = dynamic_cast<const BodyEntity&>(*body(OdDb::kForRead)).shape();
  BodyShape front, back;
  if (!whole || !divide(whole, front, back)) return ++outcome.failed, RTNORM;
  if (!front || !back) return ++outcome.missed, RTNORM;
  auto other = bodyFrom(back, castTo<OdDb3dSolid>(body(OdDb::kForRead).get()));
  if (!other) return ++outcome.failed, RTNORM;
  other->setPropertiesFrom(body(OdDb::kForRead).get());
  if (auto* solid = castTo<OdDb3dSolid>(other.get())) solid->setRecordHistory(true);
  dynamic_cast<BodyEntity&>(*body(OdDb::kForWrite)).setShape(front);
  const OdDbObjectId otherId = appendEntityToCurrentSpace(std::move(other));
  if (askKeptHalf(id, otherId) != RTCAN) {
    if (auto solid = open<OdDb3dSolid>(id, OdDb::kForWrite)) solid->setRecordHistory(true);
    return RTNORM;
  }
  dynamic_cast<BodyEntity&>(*body(OdDb::kForWrite)).setShape(whole);
  open<OdDbEntity>(otherId, OdDb::kForWrite)->erase();
  return RTCAN;
}

void CKvSliceCmd::report(const Outcome& solids, const Outcome& surfaces) const {
  const int missed = solids.missed + surfaces.missed;
  if (operands_.surfaces.isEmpty()) {
    if (missed) operands_.solids.length() > 1 ? kvutPrintf(missedSome, missed) : kvutPrintf(missedOne);
  } else if (missed) {
    missed > 1 ? kvutPrintf(missedSomeOfAll, missed) : kvutPrintf(missedOneOfAll);
  }
  if (solids.failed) solids.failed > 1 ? kvutPrintf(failedSome, solids.failed) : kvutPrintf(failedOne);
  if (surfaces.failed) surfaces.failed > 1 ? kvutPrintf(unusableSome, surfaces.failed) : kvutPrintf(unusableOne);
}

// The other half goes. RTCAN: the cut is given up.
HostStatus CKvSliceCmd::askKeptHalf(OdDbObjectId one, OdDbObjectId other) {
  const Highlighted highlighted(OdDbObjectIdArray{one, other});
  SelectionPrompts prompts;
  prompts.add = askHalf, prompts.remove = askRemoved, prompts.keywords = L"Both _Both";
  const auto isHalf = [&](const SelectionSet& set) {
    return set[0].id == one || set[0].id == other || (kvutPrintf(notAHalf), false);
  };
  SelectionSet kept;
  const Picked picked = pickSet({L"_:S:$:K", prompts}, isHalf, kept);
  if (picked == Picked::kObject) open<OdDbEntity>(kept[0].id == one ? other : one, OdDb::kForWrite)->erase();
  return picked == Picked::kNothing ? RTCAN : RTNORM;
}

void CKvSliceCmd::cutBySurface() {
  OdDbObjectId id;
  const auto isFreeSurface = [](OdDbObjectId picked) {
    if (!mayChange(picked)) return false;
    return castTo<OdDbBody>(open<OdDbEntity>(picked).get()) || (kvutPrintf(noSurface), false);
  };
  if (pickObject({askSurface, noSurface}, isFreeSurface, id) != Picked::kObject) return;
  const BodyShape surface = open<OdDbBody>(id)->shape();
  const auto divide = [&](const BodyShape& whole, BodyShape& front, BodyShape& back) {
    return modeller().sliceBy(whole, surface, front, back);
  };
  Outcome solids, surfaces;
  for (OdDbObjectId solid : operands_.solids) {
    if (cutOne(solid, divide, solids) == RTCAN) return;
  }
  for (OdDbObjectId other : operands_.surfaces) {
    if (other != id && cutOne(other, divide, surfaces) == RTCAN) return;
  }
  solids.failed += std::exchange(solids.missed, 0);
  report(solids, surfaces);
}

int CKvSliceCmd::execute() {
  clearPickfirst();
  if (!select()) return RTNORM;
  const HostStatus status = askCuttingPlane(planeTexts, plane_);
  if (status == RTKWORD) cutBySurface();
  if (status != RTNORM) return RTNORM;
  cut();
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvSliceCmd);

}  // namespace
