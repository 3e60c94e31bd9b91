// The command AUDIT: finds and repairs errors in the open drawing.
#include "core/translation.h"
#include "editor/document.h"
#include "editor/input.h"
#include "host_commands.h"
#include "services/audit.h"

static void auditCommand() {
  kvedInitGet(0, L"Yes No");
  OdString answer;
  const HostStatus status = kvedGetKword(Text{0, L"\nFix the errors that are found? [Yes/No] <No>: "}, answer);
  if (status != RTNORM && status != RTNONE) return;
  const AuditResult result = auditAndPrint(*curDatabase(), answer == L"Yes");
  kvutPrintf(Text{0, L"\n%d objects, %d errors found, %d fixed"}, result.objects, result.errors, result.fixed);
}

void addAuditCommand() { addHostCommand(L"AUDIT", auditCommand); }
