#include "underlay/underlay_pick.h"

#include "editor/current_space.h"
#include "editor/pick_object.h"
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
  const auto accepts = [&](OdDbObjectId picked) {
    if (!isOfKind(picked)) {
      kvutPrintf(L"%s", texts.otherKind);
      return false;
    }
    const bool isRefused = !texts.isLocked.empty() && lmutads::isObjLocked(picked);
    if (!isRefused) return true;
    kvutPrintf(L"%s", texts.isLocked);
    return false;
  };
  return statusOf(pickObject({.prompt = texts.ask, .missed = texts.nothing, .endsProgram = true}, accepts, id));
}
