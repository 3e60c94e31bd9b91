#include "app/command.h"
#include "edit/marks_on_curve.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/pick_object.h"
#include "editor/selection.h"
#include "entities/curve_geometry.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

namespace {

constexpr CurveQuestion curveQuestion{{24277, L"\n选择要定数等分的对象: "},
                                      {24283, L"*无效*"},
                                      {24288, L"\n该对象在锁定的图层上。\n*无效*\n"},
                                      {24278, L"\n无法定数等分该对象。*无效*"}};
constexpr Text askCountOrBlock{24279, L"\n输入线段数目或 [块(B)]: "};
constexpr Text askCount{24280, L"\n输入线段数目: "};
constexpr Text needCountOrKeyword{24281, L"\n需要 2 和 32767 之间的整数, 或选项关键字。"};
constexpr Text needCount{24282, L"\n需要 2 和 32767 之间的整数."};
constexpr Keywords blockOption{20860, L"Block _Block"};
constexpr BlockQuestions blockQuestions{{24284, L"\n输入要插入的块名: "},
                                        {24285, L"\n块名无效。"},
                                        {24286, L"\n找不到块“%s”。"},
                                        {24287, L"\n是否对齐块和对象？[是(Y)/否(N)] <Y>: "}};

class CKvDivideCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"DivideCmd"; }
  int execute() override;
};

HostStatus askSegments(const OdString& prompt, const OdString& refusal, const OdString& keywords, int& count) {
  for (;;) {
    kvedInitGet(kAnyText, keywords);
    const HostStatus status = kvedGetInt(prompt, count);
    if (status == RTNORM && count >= 2 && count <= 32767) return RTNORM;
    if (status == RTKWORD && !keywords.isEmpty() && chosenKeyword(keywords)) return RTKWORD;
    if (status != RTNORM && status != RTNONE && status != RTKWORD) return status;
    printfTerminalLsp(refusal);
  }
}

// An open curve is marked between its ends only.
OdArray<double> dividingDistances(const OdDbCurve& curve, int count) {
  const double length = lengthOf(curve);
  OdArray<double> distances;
  for (int i = curve.isClosed() ? 0 : 1; i < count; ++i) distances.append(length * i / count);
  return distances;
}

int CKvDivideCmd::execute() {
  OdDbObjectId id;
  OdGePoint3d point;
  HostStatus status = pickCurveToMark(curveQuestion, id, point);
  if (status != RTNORM) return status;

  const Highlighted highlighted(SelectionSet({id}));
  int count = 0;
  status = askSegments(askCountOrBlock, needCountOrKeyword, blockOption, count);
  if (status == RTNORM) {
    auto curve = open<OdDbCurve>(id);
    lmutads::kvedSSSetPrevious(markWithPoints(*curve, dividingDistances(*curve, count)));
  } else if (status == RTKWORD) {
    OdDbObjectId block;
    bool aligned = true;
    status = askBlock(blockQuestions, block, aligned);
    if (status == RTNORM) status = askSegments(askCount, needCount, {}, count);
    if (status != RTNORM) return status;
    auto curve = open<OdDbCurve>(id);
    markWithBlocks(*curve, dividingDistances(*curve, count), block, aligned);
  }
  return status;
}

ANNOUNCE_COMMAND(CKvDivideCmd);

}  // namespace
