// FILLETEDGE: edges of one solid rounded together.
#include "core/variables.h"
#include "editor/input.h"
#include "editor/output.h"
#include "fillet/solid_edges.h"
#include "prompts/refusals.h"
#include "solids/solid3d.h"

namespace {

constexpr Text radiusText{257531, L"\n半径：%f"}, edgesChosen{257532, L"\n已选定%d个用于圆角。"};
constexpr Text askEdge{25758, L"\n选择边或 [链(C)/半径(R)]: "};
constexpr Keywords edgeOptions{25114, L"Edge Chain Radius RESFIT _Edge Chain Radius RESFIT"};
constexpr Text nothingToRound{25755, L"\n没有要计算的圆角。"}, invalidEdge{257537, L"\n选择边无效。"};
constexpr Text severalBodies{25760, L"\n无法圆角多个主体。"}, chosenAlready{25761, L"\n已拾取到边。"};
constexpr Text askAccept{257533, L"\n按 Enter 接受圆角或[半径(R)]:"};

class CKvFilletedgeCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"FILLEDGECMD"; }
  int execute() override;
  void take(const SelectedObject& picked);

  OdDbObjectId solid_;
  OdArray<OdDbFullSubentPath> edges_;
};

void CKvFilletedgeCmd::take(const SelectedObject& picked) {
  const OdArray<OdDbFullSubentPath> found = partsUnder(picked, OdDb::kEdgeSubentType);
  if (found.isEmpty()) return kvutPrintf(invalidEdge), void();
  if (refuseLocked(picked.id)) return;
  if (!solid_.isNull() && solid_ != picked.id) return kvutPrintf(severalBodies), void();
  solid_ = picked.id;
  if (edges_.contains(found.first())) return kvutPrintf(chosenAlready), void();
  edges_.append(found.first());
}

int CKvFilletedgeCmd::execute() {
  kvutPrintf(radiusText, realVariable(L"FILLETRAD"));
  for (;;) {
    SelectionSet set;
    OdString word;
    HostStatus status = CKvTrimAngleCmd::pick(askEdge, edgeOptions, set, word);
    if (status == RTKWORD && equalNoCase(word, L"Radius")) status = askFilletRadius();
    if (status == RTCAN) return kvutPrintf(edgesChosen, edges_.length()), kvutPrintf(nothingToRound), RTCAN;
    if (status == RTNONE) break;
    if (status == RTNORM && !set.isEmpty()) take(set[0]);
  }
  kvutPrintf(edgesChosen, edges_.length());
  if (edges_.isEmpty()) return kvutPrintf(nothingToRound), RTNORM;
  for (;;) {
    OdString word;
    kvedInitGet(0, L"Radius _Radius");
    const HostStatus status = kvedGetKword(askAccept, word);
    if (status == RTNONE) break;
    if (status != RTNORM) return status;
    askFilletRadius();
  }
  const std::vector<double> radii(edges_.size(), realVariable(L"FILLETRAD"));
  auto solid = open<OdDb3dSolid>(solid_, OdDb::kForWrite);
  const BodyShape rounded = solid ? modeller().fillet(solid->shape(), numbersOf(edges_), radii) : nullptr;
  if (!rounded) return kvutPrintf(nothingToRound), RTERROR;
  return solid->setShape(rounded) == eOk ? RTNORM : RTERROR;
}

ANNOUNCE_COMMAND(CKvFilletedgeCmd);

}  // namespace
