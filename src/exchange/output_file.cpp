#include "exchange/output_file.h"

#include <unordered_set>

#include "core/displayed_path.h"
#include "core/translation.h"
#include "core/variables.h"
#include "core/writing_failed.h"
#include "editor/command_stack.h"
#include "editor/current_space.h"
#include "editor/input.h"
#include "editor/output.h"
#include "editor/refusal.h"
#include "editor/views.h"
#include "entities/spatial_index.h"
#include "prompts/prompts.h"
#include "services/folders.h"

namespace {

constexpr Text askFile{0, L"\nEnter file name <%s>: "};

HostStatus fileFromDialog(const OdString& title, const CNavFilterArray& filters, const OdString& offered,
                          OdString& path, int& chosen) {
  CKvUiNavDialog dialog(filters);
  dialog.SetDialogCaption(title);
  dialog.SetCreatingFile(true);
  dialog.SetConfirmReplace(true);
  dialog.SetInitialFileName(offered);
  if (dialog.DoModal() != IDOK || dialog.GetCount() != 1) return RTCAN;
  path = dialog.GetData(0);
  chosen = dialog.GetFilterIndex();
  return RTNORM;
}

}  // namespace

bool usesFileDialogs() { return shortVariable(L"FILEDIA") == 1 && !lmutads::isCalledLispOrArx(); }

HostStatus askOutputFile(const OdString& title, const CNavFilter& filter, const OdString& offered, OdString& path) {
  int chosen;
  return askOutputFile(title, CNavFilterArray{filter}, offered, path, chosen);
}

HostStatus askOutputFile(const OdString& title, const CNavFilterArray& filters, const OdString& offered, OdString& path,
                         int& chosen) {
  chosen = 0;
  if (usesFileDialogs()) return fileFromDialog(title, filters, offered, path, chosen);
  const OdString extension = fileExtension(filters[0].patterns);
  const OdString usual = equalNoCase(fileExtension(offered), extension) ? offered : OdString(offered + extension);
  for (;;) {
    OdString typed, message;
    const HostStatus status = kvedGetString(true, formatText(askFile, displayedPath(usual)), typed);
    if (status != RTNORM && status != RTNONE) return status;
    if (typed.trim().empty()) typed = usual;
    switch (lmutads::KvEdCheckFileName(typed, path, message, {extension}, extension)) {
      case FileNameCheck::kAskWithDialog:
        return fileFromDialog(title, filters, offered, path, chosen);
      case FileNameCheck::kRefused:
        refuse(L"%s", message);
        continue;
      case FileNameCheck::kUsable:
        break;
    }
    if (const HostStatus status = askToReplace(path); status != RTREJ) return status;
  }
}

OdString folderOfDrawing() { return shortVariable(L"DWGTITLED") ? folderForNewFiles() : OdString(); }

HostStatus reportSaved(bool written, const OdString& path, const OdDbObjectIdArray& seen) {
  if (!written) return refuse(L"\n%s", writingFailed(path));
  kvutPrintf(Text{0, L"\nSaved as %s"}, displayedPath(path));
  if (seen.isEmpty()) return RTNORM;
  std::unordered_set<OdDbObjectId> missing(seen.begin(), seen.end());
  visit(lmutads::getCurrentSpaceId(), ViewPrism::all(currentGsView()), [&](OdDbObjectId id) {
    missing.erase(id);
    return true;
  });
  if (!missing.empty())
    kvutPrintf(Text{0, L"\nObjects outside the view, missing in the file: %d."}, int(missing.size()));
  return RTNORM;
}
