// EXPLODE, and its functions for other commands that break objects into parts.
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

  // Replaces each object by its parts, at the same position in block and draw order. Objects that can't be exploded
  // stay and are reported.
  void explodeObjectIds(const OdDbObjectIdArray& ids);
  // The entity must be open for write. The caller must erase it if this returns RTNORM and eraseSource is still set; it
  // is cleared for references to blocks that may not be exploded.
  HostStatus explodeEntity(OdDbEntity& entity, bool& eraseSource);
  const OdDbObjectIdArray& resultIds() const { return resultIds_; }  // parts of all objects so far

 protected:
  static bool isNotExplodable(OdDbObjectId id);
  void setWidthWarning(bool on) { warnsOfWidths_ = on; }

  // Called with the parts of a block reference. The reference still exists, and the parts are already in the drawing.
  virtual void onBlockReferenceExploded(const OdDbBlockReference& /*reference*/, const OdDbObjectIdArray& /*parts*/) {}
  // Called with the parts of any other entity before they are added to the drawing. If the result isn't RTNORM, the
  // entity isn't exploded.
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
