/*
 * Moves through a list of ids in either direction, passing over empty, unappended and, on request,
 * erased or hidden entries.
 */
#include "database/id_iterator.h"

#include "database/slot.h"
#include "database/styles/layer_record.h"

void IdIterator::start(bool atBeginning) {
  at_ = atBeginning ? 0 : ids_->size() - 1;  // for an empty list this is past the end
  settle(atBeginning);
}

void IdIterator::settle(bool forward) {
  // Stepping back from 0 wraps at_ to the largest size_t, which done() takes as the end.
  for (; !done(); at_ += forward ? 1 : -1) {
    const OdDbStub* slot = (*ids_)[at_].stub();
    if (!slot->object || slot->is(OdDbStub::kUnappended)) continue;
    if (skipErased_ && slot->isErased()) continue;
    if (!skipHidden_ || !static_cast<const OdDbLayerTableRecord*>(slot->object)->isHidden()) return;
  }
}

bool IdIterator::seek(OdDbObjectId id) {
  at_ = size_t(std::find(ids_->begin(), ids_->end(), id) - ids_->begin());
  return !done();
}
