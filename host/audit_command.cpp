// AUDIT looks through the open drawing for errors.
#include "core/translation.h"
#include "editor/document.h"
#include "editor/input.h"
#include "host_commands.h"
#include "services/audit.h"

static void auditCommand() {
  kvedInitGet(0, L"Yes No");
  OdString answer;
  const HostStatus status = kvedGetKword(Text{9300087, L"\nFix the errors that are found? [Yes/No] <No>: "}, answer);
  if (status != RTNORM && status != RTNONE) return;
  constexpr int longestList = 100;
  int told = 0;
  const AuditResult result = audit(*curDatabase(), answer == L"Yes", [&](const OdString& error) {
    if (told++ < longestList) kvutPrintf(L"\n%s", error);
  });
  if (told > longestList) kvutPrintf(Text{7113011, L"\n… and %d more"}, told - longestList);
  kvutPrintf(Text{7113012, L"\n%d objects, %d errors found, %d fixed"}, result.objects, result.errors, result.fixed);
}

void addAuditCommand() { addHostCommand(L"AUDIT", auditCommand); }
