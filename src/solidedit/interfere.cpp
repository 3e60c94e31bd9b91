// -INTERFERE: where solids overlap, those of one set with each other or those of two sets.
#include "app/command.h"
#include "app/command_services.h"
#include "blocks/block_reference.h"
#include "core/variables.h"
#include "editor/current_space.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "prompts/prompts.h"
#include "solids/solid3d.h"
#include "windows/resources.h"

namespace {

constexpr Text onlyInModel{20939, L"\n** 该命令只能在模型空间中使用 **\n"};
constexpr Text askFirst{20940, L"\n选择第一组对象或 [嵌套选择(N)]: "};
constexpr Text askSecond{20948, L"\n选择第二组对象或 [嵌套选择(N)/检查第一组(K)] <检查>: "};
constexpr Text askRemoved{20952, L"\n删除对象: "}, askNested{20949, L"\n选择嵌套对象或 [退出(X)] <退出(X)>: "};
constexpr Keywords nestedOptions{25035, L"X _ eXit"};
constexpr Text unequalScales{20982, L"\n非比例块引用不能进行干涉操作。"};
constexpr Text onlyOne{20951, L"\n第一组中仅选定了一个对象\n"}, noneMeet{20950, L"\n对象未干涉\n"};
constexpr Text comparingOne{20979, L"互相比较 %d 个对象。"}, comparingTwo{20980, L"正在比较 %d 个对象和 %d 个对象。"};
constexpr Text firstCount{20941, L"\n干涉对象 (第一组): %d\n"}, secondCount{20942, L"         (第二组): %d\n"};
constexpr Text pairCount{20943, L"干涉点对: %d\n"};
constexpr Text askCreate{20944, L"是否创建干涉对象？ [是(Y)/否(N)] <否(N)>: "};

using Bodies = std::vector<BodyShape>;

class CKvSubInterfereCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-INTERFERECMD"; }
  int execute() override;
  HostStatus select(const Text& prompt, bool isSecond, Bodies& bodies);
  bool collect(OdDbObjectId id, const OdGeMatrix3d& matrix, Bodies& bodies) const;
  void selectNested(Bodies& bodies) const;
};

// Solids, also within blocks. False for a block whose scales differ.
bool CKvSubInterfereCmd::collect(OdDbObjectId id, const OdGeMatrix3d& matrix, Bodies& bodies) const {
  const auto entity = open<OdDbEntity>(id);
  if (const auto* solid = castTo<OdDb3dSolid>(entity.get())) {
    if (const BodyShape shape = modeller().transformed(solid->shape(), matrix)) bodies.push_back(shape);
    return true;
  }
  const auto* block = castTo<OdDbBlockReference>(entity.get());
  if (!block) return true;
  const auto scales = block->scaleFactors();
  const double x = std::abs(scales.sx), y = std::abs(scales.sy), z = std::abs(scales.sz);
  if (std::abs(x - y) > 5e-14 || std::abs(y - z) > 5e-14) return false;
  bool areEqual = true;
  lmutads::travelBlockTableRecord(block->blockTableRecord(), [&](OdDbEntity* part) {
    areEqual &= collect(part->objectId(), matrix * block->blockTransform(), bodies);
  });
  return areEqual;
}

void CKvSubInterfereCmd::selectNested(Bodies& bodies) const {
  for (;;) {
    OdDbObjectId id;
    OdGePoint3d point;
    OdGeMatrix3d toWorld;
    OdDbObjectIdArray containers;
    kvedInitGet(0, nestedOptions);
    const HostStatus status = kvedNEntSelP(askNested, id, point, toWorld, containers);
    if (status == RTERROR && isErrnoPickFailed()) continue;
    if (status != RTNORM) return;
    collect(id, toWorld, bodies);
  }
}

// RTNONE: Enter, or the first set is to be checked alone.
HostStatus CKvSubInterfereCmd::select(const Text& prompt, bool isSecond, Bodies& bodies) {
  SelectionPrompts prompts;
  prompts.add = prompt, prompts.remove = askRemoved;
  prompts.keywords = isSecond ? L"Nested checK _Nested checK" : L"Nested _Nested";
  prompts.keyword = [&](const OdString& word) {
    SelectionReply reply;
    if (equalNoCase(word, L"Nested")) {
      selectNested(bodies);
    } else {
      reply.action = SelectionReply::kEnd;
    }
    return reply;
  };
  SelectionSet set;
  const HostStatus status = kvedSSGet(L":$:K", prompts, set);
  if (status == RTCAN) return RTCAN;
  for (OdDbObjectId id : set.ids()) {
    if (!collect(id, {}, bodies)) return kvutPrintf(unequalScales), RTERROR;
  }
  return bodies.empty() ? RTNONE : RTNORM;
}

int CKvSubInterfereCmd::execute() {
  if (shortVariable(L"TILEMODE", 1) != 1 && shortVariable(L"CVPORT") <= 1) return kvutPrintf(onlyInModel), RTNORM;
  Bodies first, second;
  if (const HostStatus status = select(askFirst, false, first); status != RTNORM) return RTCAN;
  const HostStatus status = select(askSecond, true, second);
  if (status != RTNORM && status != RTNONE) return status;
  const bool isOneSet = second.empty();
  if (isOneSet && first.size() < 2) return kvutPrintf(onlyOne), RTCAN;

  Bodies common;
  std::set<size_t> firstInvolved, secondInvolved;
  for (size_t i = 0; i < first.size(); ++i) {
    const Bodies& others = isOneSet ? first : second;
    for (size_t j = isOneSet ? i + 1 : 0; j < others.size(); ++j) {
      OdDb3dSolid one, other;
      bool meet = false;
      std::unique_ptr<OdDb3dSolid> both;
      if (one.setShape(first[i]) != eOk || other.setShape(others[j]) != eOk) return RTERROR;
      if (one.checkInterference(other, true, meet, both) != eOk) return RTERROR;
      if (!meet) continue;
      common.push_back(both->shape());
      firstInvolved.insert(i);
      (isOneSet ? firstInvolved : secondInvolved).insert(j);
    }
  }
  if (common.empty()) return kvutPrintf(noneMeet), RTCAN;
  kvutPrintf(L"\n");
  isOneSet ? kvutPrintf(comparingOne, int(first.size()))
           : kvutPrintf(comparingTwo, int(first.size()), int(second.size()));
  kvutPrintf(firstCount, int(firstInvolved.size()));
  kvutPrintf(secondCount, int(secondInvolved.size()));
  kvutPrintf(pairCount, int(common.size()));
  bool creates = false;
  if (askYesNo(askCreate, false, creates) == RTCAN || !creates) return RTNORM;
  for (const BodyShape& shape : common) {
    auto solid = std::make_unique<OdDb3dSolid>();
    solid->setShape(shape);
    solid->setDatabaseDefaults();
    appendEntityToCurrentSpace(std::move(solid));
  }
  return RTNORM;
}

ANNOUNCE_COMMAND(CKvSubInterfereCmd);

}  // namespace
