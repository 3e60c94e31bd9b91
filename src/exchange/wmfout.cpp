#include "app/command.h"
#include "core/missing_files.h"
#include "editor/document.h"
#include "editor/selection.h"
#include "entities/entity.h"
#include "entities/spatial_index.h"
#include "exchange/output_file.h"
#include "exchange/picture_file.h"
#include "plot/page_output.h"
#include "services/metafile_output.h"

namespace {

class CKvWmfOutCmd final : public RxCommand {
  int execute() override;
};

int CKvWmfOutCmd::execute() {
  OdString file;
  if (const HostStatus status = getOutputFileName(L"wmf", file); status != RTNORM) return status;
  SelectionSet selected;
  if (const HostStatus status = kvedSSGet(L":C", selected); status != RTNORM) return status;
  return selected.isEmpty() ? RTNORM : writeMetafile(file, selected.ids());
}

REGISTER_COMMAND(CKvWmfOutCmd);

}  // namespace

HostStatus writeMetafile(const OdString& file, const OdDbObjectIdArray& objects) {
  takeMissingFiles();  // discard files that the window recorded as missing
  std::vector<Opened<OdDbEntity>> opened;
  std::vector<const OdDbEntity*> entities;
  for (OdDbObjectId id : inDrawOrder(objects)) {
    opened.push_back(open<OdDbEntity>(id));
    if (opened.back()) entities.push_back(opened.back().get());
  }
  const bool isWritten = kvdbWmfOut(file, entities);
  printMissingParts(file);
  return reportSaved(isWritten, file, objects);
}
