// LOFT: a body through cross sections, in the order of their selection.
#include "app/command.h"
#include "core/variables.h"
#include "editor/output.h"
#include "editor/selection.h"
#include "prompts/prompts.h"
#include "solidedit/profile.h"
#include "windows/resources.h"

namespace {

constexpr Text askSections{22330, L"\n按放样次序选择横截面: "}, nothingSelected{22331, L"\n至少必须选择两条曲线。"};
constexpr Text tooFew{22332, L"\n少于两个横截面无法执行放样。"},
    tooFewToClose{22340, L"\n闭合选项至少需要三个横截面。\n"};
constexpr Text removedText{20297, L"\n%d 个对象已从选择集中删除。"}, invalid{22337, L"\n选定的图元无效。"};
constexpr Text askOption{22333, L"\n输入选项 [导向(G)/路径(P)/仅横截面(C)] <仅横截面>: "};
constexpr Keywords loftOptions{25109, L"Guides Path Cross _Guides Path Cross"};
constexpr wchar_t onlySections[] = L"\nLofting along guides or a path isn't available.";
constexpr Remembered<bool> lastErases(L"key_DeleteObjStatus_App", true, RememberedFor::kProgram);

class CKvLoftCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"LOFTCMD"; }
  int execute() override;
};

int CKvLoftCmd::execute() {
  std::vector<BodyProfile> sections;
  if (selectProfiles(askSections, removedText, sections) != RTNORM) return kvutPrintf(nothingSelected), RTCAN;
  if (sections.size() < 2) return kvutPrintf(tooFew), RTNONE;
  for (;;) {
    OdString option;
    kvedInitGet(0, loftOptions);
    const HostStatus status = kvedGetKword(askOption, option);
    if (status == RTNONE || (status == RTNORM && equalNoCase(option, L"Cross"))) break;
    if (status != RTNORM) return status;
    kvutPrintf(onlySections);
  }
  std::vector<BodyShape> shapes;
  OdDbObjectIdArray sources;
  for (const BodyProfile& section : sections) {
    if (section.isClosed != sections.front().isClosed) return kvedPrompt(invalid), RTERROR;
    shapes.push_back(section.shape), sources.append(section.source);
  }
  const bool isRing = shortVariable(L"LOFTPARAM") & 8;
  if (isRing && sections.size() < 3) return kvedPrompt(tooFewToClose), RTERROR;
  const bool isRuled = shortVariable(L"LOFTNORMALS") == 0;
  const BodyProfile whole{
      {}, modeller().loft(shapes, isRuled, isRing, sections.front().isClosed), sections.front().isClosed, {}};
  const auto [made, none] = makeBodies(
      {whole}, [](const BodyProfile& loft) { return loft.shape; }, invalid, invalid);
  return made.isEmpty() ? RTERROR : settleSources(sources, {}, made, lastErases);
}

ANNOUNCE_COMMAND(CKvLoftCmd);

}  // namespace
