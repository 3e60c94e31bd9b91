#include "boundary/large_selection.h"

#include "prompts/prompts.h"
#include "windows/resources.h"

namespace {

constexpr Text manySelected{121697, L"\n选择%d个，\n"};
constexpr Text askReally{121698, L"是否确实要执行此操作？<N>"};
constexpr int many = 1000;

}  // namespace

bool ConfirmLargeSelection::confirmLargeSelection(int count) {
  if (count < many) return true;
  kvutPrintf(manySelected, count);
  bool yes = false;
  return getYesNoByString(askReally, false, yes) == RTNORM && yes;
}
