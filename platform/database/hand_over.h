// The change that puts another object in the place of one. For the sources of this folder.
#pragma once
#include "database/drawing_state.h"
#include "database/object_access.h"

// Two objects that take turns in one slot. What belongs to the id goes along.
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
