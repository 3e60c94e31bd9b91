#include "app/command.h"
#include "core/shown_path.h"
#include "core/variables.h"
#include "editor/selection.h"
#include "entities/entity.h"
#include "exchange/picture_file.h"
#include "prompts/prompts.h"
#include "services/metafile_output.h"
#include "windows/resources.h"

namespace {

constexpr Text cantOpen{41296, L"无法打开文件。"};
constexpr Text askReplace{23452, L"\n%s已经存在，是否覆盖？[是(Y)/否(N)] <N>: "};

class CKvWmfOutCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"WMFOUTCMD"; }
  int execute() override;
};

int CKvWmfOutCmd::execute() {
  OdString file;
  if (const HostStatus status = getOutputFileName(L"wmf", file); status != RTNORM) return status;
  if (shortVariable(L"FILEDIA", 1) == 0 && fileExists(file)) {  // the dialog asks by itself
    bool replaces = false;
    if (getYesNoByString(formatText(askReplace, shownPath(file)), false, replaces) != RTNORM || !replaces) return RTCAN;
  }
  SelectionSet selected;
  if (const HostStatus status = kvedSSGet(L":C", selected); status != RTNORM) return status;
  std::vector<Opened<OdDbEntity>> opened;
  std::vector<const OdDbEntity*> entities;
  for (OdDbObjectId id : selected.ids()) {
    opened.push_back(open<OdDbEntity>(id));
    if (opened.back()) entities.push_back(opened.back().get());
  }
  if (entities.empty() || kvdbWmfOut(file, entities)) return RTNORM;
  kvutPrintf(L"\n%s\n%s", file, OdString(cantOpen));
  return RTERROR;
}

ANNOUNCE_COMMAND(CKvWmfOutCmd);

}  // namespace
