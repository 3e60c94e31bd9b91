#include "database/slot.h"

#include <algorithm>
#include <map>

namespace {
// Address ranges of all allocated blocks of slots.
std::map<uintptr_t, uintptr_t>& blocksInUse() {
  static auto* blocks = new std::map<uintptr_t, uintptr_t>;
  return *blocks;
}
}  // namespace

uint64_t OdDbStub::changes_ = 1;

// Caches the result along the chain of owners, as thousands of objects may be nested in each other.
bool OdDbStub::isErased() const {
  const auto isGone = [](const OdDbStub* slot) { return !slot->object || slot->is(kErased | kUnappended); };
  const OdDbStub* last = this;
  while (!last->isAnswered() && !isGone(last) && last->owner_) last = last->owner_;
  const bool answer = last->isAnswered() ? last->answer_ & 1 : isGone(last);
  for (const OdDbStub* slot = this;; slot = slot->owner_) {
    slot->answer_ = changes_ << 1 | uint64_t(answer);
    if (slot == last) return answer;
  }
}

Slots::~Slots() {
  forEach([](OdDbStub& slot) {
    slot.set(OdDbStub::kErased);  // for slots that are deleted later
    delete std::exchange(slot.object, nullptr);
  });
  for (auto& block : blocks_) blocksInUse().erase(uintptr_t(block.get()));
}

OdDbStub* Slots::find(uint64_t handle) const {
  const uint64_t number = handle / kPage;
  if (number < near_.size()) return near_[number] ? (*near_[number])[handle % kPage] : nullptr;
  const auto slot = far_.find(handle);
  return slot == far_.end() ? nullptr : slot->second;
}

OdDbStub*& Slots::at(uint64_t handle) {
  const uint64_t number = handle / kPage;
  if (number >= kNearPages) return far_[handle];
  if (number >= near_.size()) near_.resize(number + 1);
  if (!near_[number]) near_[number] = std::make_unique<Page>();
  return (*near_[number])[handle % kPage];
}

OdDbStub* Slots::make(uint64_t handle) {
  if (!handle) handle = next_;
  if (count_ == blocks_.size() * kBlock) {
    blocks_.push_back(std::make_unique<OdDbStub[]>(kBlock));
    blocksInUse()[uintptr_t(blocks_.back().get())] = uintptr_t(blocks_.back().get() + kBlock);
  }
  OdDbStub* slot = &blocks_[count_ / kBlock][count_ % kBlock];
  ++count_;
  slot->database = database_;
  slot->handle = handle;
  at(handle) = slot;
  next_ = std::max(next_, handle + 1);
  return slot;
}

void Slots::list(OdDbStub* slot) {
  if (slot->is(OdDbStub::kRelisted)) return;
  if (slot->is(OdDbStub::kListed)) {
    slot->set(OdDbStub::kRelisted);
    return relisted_.push_back(slot);
  }
  slot->set(OdDbStub::kListed);
  const OdRxClass* type = slot->object->isA();
  const size_t at = size_t(std::find(classes_.begin(), classes_.end(), type) - classes_.begin());
  if (at == classes_.size()) {
    classes_.push_back(type);
    byClass_.emplace_back();
  }
  byClass_[at].push_back(slot);
}

OdDbObjectIdArray Slots::ofClass(const OdRxClass* type) const {
  OdDbObjectIdArray ids;
  forEachOf([&](const OdRxClass* own) { return own->isDerivedFrom(type); },
            [&](OdDbStub& slot) { ids.push_back(OdDbObjectId(&slot)); });
  return ids;
}

bool Slots::isSlot(uint64_t number) {
  auto after = blocksInUse().upper_bound(uintptr_t(number));
  if (after == blocksInUse().begin()) return false;
  auto block = std::prev(after);
  if (number >= block->second || (number - block->first) % sizeof(OdDbStub)) return false;
  return reinterpret_cast<const OdDbStub*>(number)->database != nullptr;  // in an allocated block, but perhaps unused
}
