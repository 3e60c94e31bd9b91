#include "app/command.h"
#include "core/writing_failed.h"
#include "editor/refusal.h"
#include "editor/selection.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"
#include "exchange/output_file.h"
#include "exchange/picture_file.h"
#include "services/metafile_output.h"
#include "windows/resources.h"

namespace {

class CKvWmfOutCmd final : public RxCommand {
  const wchar_t* internalName() const override { return L"WMFOUTCMD"; }
  int execute() override;
};

int CKvWmfOutCmd::execute() {
  OdString file;
  if (const HostStatus status = getOutputFileName(L"wmf", file); status != RTNORM) return status;
  SelectionSet selected;
  if (const HostStatus status = kvedSSGet(L":C", selected); status != RTNORM) return status;
  std::vector<Opened<OdDbEntity>> opened;
  std::vector<const OdDbEntity*> entities;
  for (OdDbObjectId id : inDrawOrder(selected.ids())) {
    opened.push_back(open<OdDbEntity>(id));
    if (opened.back()) entities.push_back(opened.back().get());
  }
  if (entities.empty()) return RTNORM;
  if (kvdbWmfOut(file, entities)) return tellSaved(file), tellMissing(selected.ids()), RTNORM;
  kvedRefuse(L"\n%s", writingFailed(file));
  return RTERROR;
}

ANNOUNCE_COMMAND(CKvWmfOutCmd);

}  // namespace
