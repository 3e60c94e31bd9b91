/*
 * Limits changes to the current annotation scale by a flag, or repeats them at every scale through
 * the annotation module.
 */
#include "entities/scale_representations.h"

#include "entities/entity.h"

const ScaleRepresentations* scaleRepresentations = nullptr;
static bool changesOnlyThisScale = false;

OnlyThisScale::OnlyThisScale(const OdDbEntity* open)
    : open_(scaleRepresentations ? open : nullptr), before_(std::exchange(changesOnlyThisScale, true)) {
  // Has to precede the changes, since ignoreChanges() in the destructor drops what has not been
  // passed on by then.
  if (open_) scaleRepresentations->updateNow(*open_);
}
OnlyThisScale::~OnlyThisScale() {
  if (open_) scaleRepresentations->ignoreChanges(*open_);
  changesOnlyThisScale = before_;
}
bool OnlyThisScale::isOn() { return changesOnlyThisScale; }

bool changeAtAllScales(OdDbEntity& entity, const std::function<bool(OdDbEntity&)>& change) {
  std::function<void()> finish;
  if (scaleRepresentations && entity.extensionDictionary())
    finish = scaleRepresentations->prepareChange(entity, change);
  bool isChanged = false;
  {
    const OnlyThisScale alone(&entity);
    isChanged = change(entity);
  }
  // `finish` is skipped if the object itself refused the change, so the other representations
  // don't get ahead of it.
  if (isChanged && finish) finish();
  return isChanged;
}
