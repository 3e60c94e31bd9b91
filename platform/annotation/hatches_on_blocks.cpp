#include "annotation/hatches_on_blocks.h"

#include "database/block_record.h"
#include "database/database.h"
#include "database/external_references.h"
#include "database/objects_of_class.h"
#include "database/unrecorded.h"

OdDbObjectIdArray followersOn(OdDbObjectIdArray blocks) {
  IdSet followers;
  for (size_t i = 0; i < blocks.size(); ++i) {
    for (OdDbObjectId around : referencesAround(blocks[i])) {
      if (!blocks.contains(around)) blocks.append(around);
    }
    const auto block = open<OdDbBlockTableRecord>(blocks[i]);
    for (OdDbObjectId insert : block ? block->getBlockReferenceIds() : OdDbObjectIdArray()) {
      const auto reference = open<OdDbObject>(insert);
      if (!reference) continue;
      for (OdDbObjectId id : reference->persistentReactors()) followers.add(id);
    }
  }
  return OdDbObjectIdArray(followers.all().begin(), followers.all().end());
}

static OdDbEvalWatcherPE* watcher() {
  return static_cast<OdDbEvalWatcherPE*>(OdDbHatch::desc()->getX(OdDbEvalWatcherPE::desc()));
}

// They know the outermost insertion, which may show one of these blocks within others.
static OdDbObjectIdArray hatchesOn(OdDbObjectIdArray blocks) {
  for (size_t i = 0; i < blocks.size(); ++i) {
    const auto block = open<OdDbBlockTableRecord>(blocks[i]);
    for (OdDbObjectId insert : block ? block->getBlockReferenceIds() : OdDbObjectIdArray()) {
      const auto reference = open<OdDbObject>(insert);
      const OdDbObjectId around = reference ? reference->ownerId() : OdDbObjectId();
      if (around && !blocks.contains(around) && !open<OdDbBlockTableRecord>(around)->isLayout()) blocks.append(around);
    }
  }
  OdDbObjectIdArray hatches = followersOn(std::move(blocks));
  std::erase_if(hatches, [](OdDbObjectId id) {
    const auto hatch = id.isResident() ? open<OdDbHatch>(id) : Opened<OdDbHatch>();
    return !hatch || !hatch->associative();
  });
  return hatches;
}

std::optional<IdSet> noteHatches(const OdDbObjectIdArray& blocks) {
  if (!watcher() || blocks.isEmpty() || !blocks[0]) return {};
  if (objectsOfClass(*blocks[0].database(), OdDbHatch::desc()).isEmpty()) return {};
  const OdDbObjectIdArray hatches = hatchesOn(blocks);
  if (hatches.isEmpty()) return {};
  IdSet parts;
  for (OdDbObjectId hatch : hatches)
    for (OdDbObjectId part : watcher()->noteParts(hatch, true)) parts.add(part);
  return parts;
}

void noteHatches(OdDbDatabase& drawing) {
  const std::vector<OdDbObjectId> references = referencesOf(drawing);
  if (references.empty() || !watcher()) return;
  const Unrecorded unrecorded(&drawing);
  for (OdDbObjectId id : hatchesOn({references.begin(), references.end()})) watcher()->noteParts(id, false);
}

FollowedHatches followHatches(const OdDbObjectIdArray& blocks, const HeirsOfParts& heirs) {
  FollowedHatches followed;
  if (!watcher()) return followed;
  for (OdDbObjectId id : hatchesOn(blocks)) {
    const FollowedParts now = watcher()->followParts(id, heirs);
    followed.followed += now == FollowedParts::kFollow, followed.lost += now == FollowedParts::kLost;
  }
  return followed;
}
