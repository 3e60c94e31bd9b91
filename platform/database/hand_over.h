// The undo entry for OdDbObject::handOverTo. Internal to this folder.
#pragma once
#include "database/drawing_state.h"
#include "database/object_access.h"

// Swaps two objects in one slot. Reactors and the extension dictionary belong to the id and are
// moved to the new object.
class HandOver final : public LoggedChange {
 public:
  HandOver(OdDbStub* slot, std::unique_ptr<OdDbObject> other) : slot_(slot), other_(std::move(other)) {}
  ~HandOver() override { slot_->database->state().log.retire(slot_, std::move(other_)); }
  void swap() override {
    OdDbObject* now = other_.release();
    other_.reset(std::exchange(slot_->object, now));
    ObjectAccess::setSlot(*other_, nullptr);
    ObjectAccess::setSlot(*now, slot_);
    slot_->database->state().slots.list(slot_);
    if (ObjectAccess::extrasIfAny(*other_) || ObjectAccess::extrasIfAny(*now)) {
      std::swap(ObjectAccess::extras(*other_).links, ObjectAccess::extras(*now).links);
    }
  }
  const OdDbObject* other() const { return other_.get(); }

 private:
  OdDbStub* slot_;
  std::unique_ptr<OdDbObject> other_;
};
