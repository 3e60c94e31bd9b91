#include "changed_references.h"

#include "core/variables.h"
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
  const OdString names = outdatedReferences(*curDatabase());
  if (names == std::exchange(told, names) || names.empty()) return;
  tellOutdated(names);
  kvedPostCommandPrompt();
}
