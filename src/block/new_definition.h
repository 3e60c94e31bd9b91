// Creates and redefines blocks from objects.
#pragma once
#include "core/text.h"
#include "entities/entity.h"

class OdDbBlockTableRecord;

// Removes viewports, which can't be in blocks. Returns false if nothing else is left.
bool leaveViewports(OdDbObjectIdArray& ids);

// Copies the objects into the block, aligned with the current UCS and with the base point at the block's origin.
// Objects that can't be copied are removed from `ids`. An existing block is only changed with `redefine`. The names
// "*U" and "*E" create anonymous blocks. Returns null if nothing has changed.
OdDbObjectId createBlockFromObjects(const OdString& name, OdDbObjectIdArray& ids, bool redefine,
                                    const OdGePoint3d& ucsBase, const OdString& description = {});
// Creates a block from imported entities in world coordinates. If a block of this name was created in the same way, it
// is redefined, with a message. If there is any other block of this name, a number is appended.
OdDbObjectId createBlockFromEntities(const OdString& wanted, OdDbEntityArray entities);
// For commands that replace the objects with a block, and print messages. Returns false if nothing has changed.
bool createBlockFromSelection(const OdString& name, OdDbObjectIdArray ids, bool redefine, const OdGePoint3d& ucsBase,
                              bool annotative, bool matchesOrientation);

bool blockReferencesItself(const OdString& name, const OdDbObjectIdArray& ids);
// An annotative block has its contents in paper size, and none of them are annotative themselves.
void applyAnnotativeToBlockRecord(OdDbBlockTableRecord& block, bool annotative, bool matchesOrientation);
void scaleContents(OdDbBlockTableRecord& block, double factor);
// Moves the contents so that this point becomes the block's origin.
void moveBlockOrigin(OdDbBlockTableRecord& block, const OdGePoint3d& ucsBase);

void eraseSourceObjects(const OdDbObjectIdArray& ids);  // OOPS restores them
// Removes objects on locked layers from the list, with a message box.
bool removeLockedLayerObjects(OdDbObjectIdArray& ids);
