// -OSNAP: the points of objects that clicks land on.
#include "app/command.h"
#include "core/variables.h"
#include "editor/input.h"
#include "editor/keywords.h"
#include "editor/output.h"
#include "prompts/prompts.h"
#include "windows/resources.h"

namespace {

constexpr Text askModes{22115, L"输入对象捕捉模式列表: "};
constexpr Text noSuchMode{22116, L"\n无效的对象捕捉模式。"};
constexpr Text currentModes{22131, L"\n当前对象捕捉模式: "};
constexpr Keywords offWord{30043, L"OFF _OFF"};

// From bit 1 of OSMODE on, each with its comma.
constexpr Text modeNames[] = {{22117, L"端点"},    {22118, L",中点"},   {22119, L",圆心"},   {22120, L",节点"},
                              {22121, L",象限点"}, {22122, L",交点"},   {22123, L",插入点"}, {22124, L",垂足"},
                              {22125, L",切点"},   {22126, L",最近点"}, {22127, L",快速"},   {22128, L",外观交点"},
                              {22129, L",扩展"},   {22130, L",平行"}};
constexpr int quickOnly = 1024;

class CKvOsnapCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"-OSNAPCMD"; }
  int execute() override;
};

void tellModes() {
  const int modes = shortVariable(L"OSMODE");
  OdString list;
  for (size_t i = 0; i < std::size(modeNames); ++i) {
    if (modes & 1 << i) list += OdString(modeNames[i]);
  }
  if (list.empty()) return;
  kvedPrompt(OdString(currentModes) + (list[0] == L',' ? list.mid(1) : list) + L"\n");
}

// "end,mid": the bits of OSMODE, or -1. One comma may stand at the end.
int modesFromText(const OdString& text) {
  static const KeywordList words(
      L"NONe ENDpoint MIDpoint CENter NODe QUAdrant INTersection INSertion PERpendicular TANgent NEArest QUIck APP "
      L"EXTension PARallel");
  if (text.starts_with(L',') || text.ends_with(L",,")) return -1;
  int modes = 0;
  for (size_t start = 0; start < text.size();) {
    const size_t end = std::min(text.find(L',', start), text.size());
    if (end > start) {
      const int word = words.match(std::wstring_view(text).substr(start, end - start));
      if (word < 0) return -1;
      if (word > 0) modes |= 1 << (word - 1);
    }
    start = end + 1;
  }
  return modes == quickOnly ? -1 : modes;
}

int CKvOsnapCmd::execute() {
  tellModes();
  for (;;) {
    kvedInitGet(kAnyText, offWord);
    OdString answer;
    const HostStatus status = kvedGetKword(askModes, answer);
    if (status != RTNORM && status != RTNONE) return status;
    const int modes = status == RTNONE || equalNoCase(answer, L"OFF") ? 0 : modesFromText(answer);
    if (modes >= 0) return lmutads::setVar(L"OSMODE", modes);
    printfTerminalLsp(L"%s\n", OdString(noSuchMode));
  }
}

ANNOUNCE_COMMAND(CKvOsnapCmd);

}  // namespace
