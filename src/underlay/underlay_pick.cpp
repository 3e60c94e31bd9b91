#include "underlay/underlay_pick.h"

#include "editor/current_space.h"
#include "editor/selection.h"
#include "images/underlay_reference.h"
#include "prompts/prompts.h"

HostStatus pickUnderlay(const UnderlayKind& kind, const UnderlayPickTexts& texts, OdDbObjectId& id) {
  const auto isOfKind = [&](OdDbObjectId picked) {
    const auto underlay = open<OdDbUnderlayReference>(picked);
    return underlay && underlay->isKindOf(kind.reference);
  };
  RxSelectSet selected;
  if (selected.impliedSelect() == kSelected) {
    clearPickfirst();
    id = selected[0].id;
    if (selected.length() == 1 && isOfKind(id)) return RTNORM;
    kvutPrintf(L"%s", selected.length() > 1 ? texts.several : texts.otherKind);
  }
  for (;;) {
    OdGePoint3d at;
    const HostStatus status = kvedEntSel(texts.ask, id, at);
    if (status == RTCAN || (status == RTERROR && !isErrnoPickFailed())) return status;
    const bool isUnderlay = status == RTNORM && isOfKind(id);
    if (isUnderlay && (texts.isLocked.empty() || !lmutads::isObjLocked(id))) return RTNORM;
    printfTerminalLsp(L"%s", isUnderlay ? texts.isLocked : status == RTNORM ? texts.otherKind : texts.nothing);
  }
}
