// The object table of a drawing: one slot (OdDbStub) for each id, which also stores the object's state.
// Internal to this folder.
#pragma once
#include <deque>
#include <memory>
#include <unordered_map>
#include <vector>

#include "database/object.h"

class OdDbStub {
 public:
  enum Flags : uint16_t {
    kErased = 1,
    kUnappended = 2,  // its creation was undone
    kChanged = 4,     // since the reactors were last notified
    kAnnounced = 8,   // openedForModify was sent for this open
    kSettling = 16,   // subClose is running
    kNotified = 32,   // it is being notified as a persistent reactor
    kFresh = 64,      // added to the drawing and not closed yet
    kInUndo = 128,    // the current undo affects it
    kChangedByUndo = 256,
    kListed = 512,         // by the class of its first object
    kRelisted = 1024,      // it has had another one
    kHighlighted = 2048,   // stands out on the screen as a whole
    kNumberedHere = 4096,  // the file that was read has no handle for it, or none that can be kept
    kAsInFile = 8192,      // unchanged since the file was read
    kLeftFile = 16384,     // changed since then, without an undo entry
  };
  bool is(int flags) const { return flags_ & flags; }
  void set(int flags, bool on = true) {
    flags_ = uint16_t(on ? flags_ | flags : flags_ & ~flags);
    if (flags & (kErased | kUnappended)) forgetAnswers();
  }
  OdDbStub* owner() const { return owner_; }
  void setOwner(OdDbStub* owner) {
    owner_ = owner;
    forgetAnswers();
  }
  bool isErased() const;  // also true if an owner is erased
  // Version number of the isErased() cache. Incremented when a cached result may have become invalid.
  static uint64_t changes() { return changes_; }

  // Owned by the drawing; null until it is read, and after its undone creation is discarded.
  OdDbObject* object = nullptr;
  OdDbDatabase* database = nullptr;
  uint64_t handle = 0;
  uint32_t keptAt = 0;  // time of the change log when undo last saved this object
  uint32_t place = 0;   // index among the entities of its block, in the order of insertion
  uint16_t readers = 0, writers = 0;

 private:
  bool isAnswered() const { return answer_ >> 1 == changes_; }
  void forgetAnswers() {  // unless it was cached, no result depends on this slot
    if (isAnswered()) ++changes_;
  }

  static uint64_t changes_;
  uint16_t flags_ = 0;  // fills the gap after the counters
  OdDbStub* owner_ = nullptr;
  // Cached result of isErased(): bit 0 is the result, the others the value of changes_. A single value,
  // since several threads use it.
  mutable uint64_t answer_ = 0;
};

// RAII guard that sets a flag of a slot.
class FlagSet {
 public:
  FlagSet(OdDbStub* slot, int flag) : slot_(slot), flag_(flag) { slot_->set(flag_); }
  ~FlagSet() { slot_->set(flag_, false); }
  FlagSet(const FlagSet&) = delete;

 private:
  OdDbStub* slot_;
  int flag_;
};

class Slots {
 public:
  explicit Slots(OdDbDatabase* database) : database_(database) {}
  ~Slots();
  Slots(const Slots&) = delete;

  OdDbStub* find(uint64_t handle) const;
  OdDbStub* make(uint64_t handle);  // 0 assigns the next free handle
  uint64_t nextHandle() const { return next_; }
  size_t count() const { return count_; }

  // Adds the slot to the index by class.
  void list(OdDbStub* slot);
  OdDbObjectIdArray ofClass(const OdRxClass* type) const;  // including subclasses, without erased ones
  // Visits objects of the matching classes, without erased ones. Doesn't iterate over other objects.
  template <class IsWanted, class Visit>
  void forEachOf(IsWanted&& isWanted, Visit&& visit) const {
    for (size_t i = 0; i < classes_.size(); ++i) {
      if (!isWanted(classes_[i])) continue;
      for (OdDbStub* slot : byClass_[i])
        if (!slot->is(OdDbStub::kRelisted) && !slot->isErased()) visit(*slot);
    }
    for (OdDbStub* slot : relisted_)
      if (!slot->isErased() && isWanted(slot->object->isA())) visit(*slot);
  }

  template <class Visit>
  void forEach(Visit&& visit) const {  // in the order of creation
    for (size_t i = 0; i < count_; ++i) visit(blocks_[i / kBlock][i % kBlock]);
  }
  // Whether a number is the address of a slot. Doesn't dereference it.
  static bool isSlot(uint64_t number);

 private:
  static constexpr size_t kBlock = 1024, kPage = 256, kNearPages = 65536;
  using Page = std::array<OdDbStub*, kPage>;
  OdDbStub*& at(uint64_t handle);

  OdDbDatabase* database_;
  std::vector<std::unique_ptr<OdDbStub[]>> blocks_;
  std::vector<std::unique_ptr<Page>> near_;      // slots by handle; dense for the low handles that most drawings use
  std::unordered_map<uint64_t, OdDbStub*> far_;  // sparse, since files may contain any handle
  size_t count_ = 0;
  uint64_t next_ = 1;
  std::vector<const OdRxClass*> classes_;
  std::vector<std::deque<OdDbStub*>> byClass_;  // parallel to classes_
  std::vector<OdDbStub*> relisted_;
};
