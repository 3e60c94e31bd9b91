// EXPLODE, and what other commands use to break objects into their parts.
//
//   CKvExplodeCmd exploding;
//   exploding.explodeObjectIds(ids);        // the parts: exploding.resultIds()
#pragma once
#include <unordered_map>

#include "app/command.h"
#include "entities/entity.h"

class OdDbBlockReference;

class CKvExplodeCmd : public RxCommand {
 public:
  int execute() override;
  bool rejectSelectedObject(OdDbObjectId id) override;
  void reportRejectedObjects(const OdDbObjectIdArray& selected, const OdDbObjectIdArray& newlySelected,
                             const OdDbObjectIdArray& rejected) override;

  // The parts take the place of each object in its block and in the draw order. What can't be exploded stays, and is
  // told of.
  void explodeObjectIds(const OdDbObjectIdArray& ids);
  // The entity is open for write and stays; the caller erases it when the answer is RTNORM and `eraseSource` came back
  // set. It comes back cleared for a reference of a block that may not be exploded.
  HostStatus explodeEntity(OdDbEntity& entity, bool& eraseSource);
  const OdDbObjectIdArray& resultIds() const { return resultIds_; }  // all parts so far

 protected:
  static bool isNotExplodable(OdDbObjectId id);
  void setWidthWarning(bool on) { warnsOfWidths_ = on; }

  // The parts of a block reference, which is there still; they are in the drawing already.
  virtual void onBlockReferenceExploded(const OdDbBlockReference& /*reference*/, const OdDbObjectIdArray& /*parts*/) {}
  // The parts of anything else before they join the drawing. Other answers than RTNORM keep the entity whole.
  virtual HostStatus adjustExplodedEntities(const OdDbEntity& entity, OdDbEntityArray& parts);

 private:
  HostStatus selectAndExplode();
  HostStatus explodeOneForProgram();
  HostStatus explodeInto(OdDbEntity& entity, bool& eraseSource);
  void explodeNamelessBlocks(OdDbEntityArray& parts);
  HostStatus explodeBlockReference(const OdDbBlockReference& reference);
  void putPartsInPlace();
  void protectViewports();

  bool warnsOfWidths_ = true;
  OdDbObjectIdArray protectedIds_, resultIds_;
  std::unordered_map<OdDbObjectId, OdDbObjectIdArray> newParts_;  // not in their place yet, by what they come from
};
