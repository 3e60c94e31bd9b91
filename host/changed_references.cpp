#include "changed_references.h"

#include "core/translation.h"
#include "core/variables.h"
#include "database/block_record.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "long_waits.h"
#include "services/references.h"
#include "windows/message_loop.h"

void tellChangedReferences() {
  static DWORD last = GetTickCount();
  static OdString told;
  const DWORD interval = DWORD(shortVariable(L"XNOTIFYTIME")) * 1000;
  if (GetTickCount() - last < interval || !curDatabase() || session().isBusy()) return;
  last = GetTickCount();
  const InBackground background;
  OdDbObjectIdArray changed;
  if (!shortVariable(L"XREFNOTIFY") || !kvdbGetXrefNeedReloadList(curDatabase(), changed)) return;
  OdString names;
  for (OdDbObjectId id : changed)
    names += (names.empty() ? L"\"" : L", \"") + open<OdDbBlockTableRecord>(id)->getName() + L"\"";
  if (names == std::exchange(told, names) || names.empty()) return;
  kvutPrintf(Text{7113010, L"\nReferences that others have changed: %s. -XREF Reload shows them as they are now."},
             names);
  kvedPostCommandPrompt();
}
