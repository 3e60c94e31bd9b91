#include "database/open.h"

#include "core/result_text.h"
#include "core/translation.h"
#include "core/worker_thread.h"
#include "database/drawing_state.h"
#include "database/object_access.h"
#include "database/styles/layer_record.h"

// Checked each time an object is opened, as commands may unlock the layer. Objects created by the current command
// remain editable on locked layers.
static bool isLocked(const OdDbStub& slot) {
  const OdDbObjectId layer = slot.object->layerId();
  if (!layer) return false;
  const auto* record = castTo<OdDbLayerTableRecord>(static_cast<const OdRxObject*>(layer.stub()->object));
  if (record && record->isLocked() && !slot.database->state().log.isOfThisStep(&slot)) return true;
  // Attributes are locked together with their block reference.
  const OdDbStub* const whole = slot.object->ownerId().stub();
  return whole && whole->object && isLocked(*whole);
}

OpenedObject::OpenedObject(OdDbObjectId id, OdDb::OpenMode mode, int options, const OdRxClass* type) : mode_(mode) {
  OdDbStub* slot = id.stub();
  if (!slot || !slot->object || slot->is(OdDbStub::kUnappended)) return;
  requireMainThread();
  if (!(options & kOpenErased) && slot->isErased()) {
    status_ = eInvalidInput;
  } else if (type && !slot->object->isKindOf(type)) {
    status_ = eNotThatKindOfClass;
  } else if (mode == OdDb::kForWrite && !(options & kOpenOnLockedLayer) && isLocked(*slot)) {
    status_ = eOnLockedLayer;
  } else {
    status_ = eOk;
    slot_ = slot;
    object_ = slot->object;
    ++(mode == OdDb::kForRead ? slot->readers : slot->writers);
  }
}

OpenedObject& OpenedObject::operator=(OpenedObject&& other) noexcept {
  if (this == &other) return *this;
  close();
  object_ = std::exchange(other.object_, nullptr);
  slot_ = std::exchange(other.slot_, nullptr);
  mode_ = other.mode_;
  status_ = std::exchange(other.status_, eNullObjectId);
  return *this;
}

// Reports exceptions instead of propagating them, since close() is called by destructors.
template <class Work>
static void guarded(Work&& work) {
  try {
    work();
  } catch (const OdError& error) {
    kvutPrintf(Text{0, L"\nDependent objects could not be updated: %s."}, reasonOf(error.code()));
  } catch (const std::exception& error) {
    kvutPrintf(Text{0, L"\nDependent objects could not be updated: %s."}, fromUtf8(error.what()));
  }
}

void OpenedObject::close() {
  object_ = nullptr;
  OdDbStub* slot = std::exchange(slot_, nullptr);
  if (!slot) return;
  if (mode_ == OdDb::kForRead) {
    --slot->readers;
    return;
  }
  if (slot->writers == 1) guarded([&] { ObjectAccess::settle(slot); });
  if (!--slot->writers) guarded([&] { ObjectAccess::notifyModified(slot); });
}

OpenedObject ObjectAccess::openFresh(OdDbStub* slot) {
  OpenedObject opened;
  opened.object_ = slot->object;
  opened.slot_ = slot;
  opened.mode_ = OdDb::kForWrite;
  opened.status_ = eOk;
  ++slot->writers;
  return opened;
}

OpenedObject ObjectAccess::refused(OdResult status) {
  OpenedObject opened;
  opened.status_ = status;
  return opened;
}

OdResult OpenedObject::upgradeOpen() {
  if (!slot_ || !slot_->object) return eNullObjectId;
  if (mode_ != OdDb::kForRead) return eOk;
  if (isLocked(*slot_)) return eOnLockedLayer;
  --slot_->readers;
  ++slot_->writers;
  mode_ = OdDb::kForWrite;
  return eOk;
}
