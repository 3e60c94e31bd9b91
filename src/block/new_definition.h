// Blocks made of objects of the drawing, or made anew with other objects.
#pragma once
#include "core/text.h"
#include "entities/entity.h"

class OdDbBlockTableRecord;

// Viewports belong to their sheet. False: there is nothing else.
bool leaveViewports(OdDbObjectIdArray& ids);

// Copies the objects into the block; they lie as they do in the current UCS, the base point at the block's origin. What
// can't be copied is taken out of the list. One of that name gets new contents only with `redefine`. The names "*U" and
// "*E" make unnamed blocks. Null: nothing has changed.
OdDbObjectId createBlockFromObjects(const OdString& name, OdDbObjectIdArray& ids, bool redefine,
                                    const OdGePoint3d& ucsBase, const OdString& description = {});
// Of new objects out of a file, which lie in the WCS. One of that name that was made so gets new contents, and a line
// says so; beside any other one it gets a number.
OdDbObjectId createBlockFromEntities(const OdString& wanted, OdDbEntityArray entities);
// Of objects that a command takes away for it, and what the command line says. False: nothing has changed.
bool createBlockFromSelection(const OdString& name, OdDbObjectIdArray ids, bool redefine, const OdGePoint3d& ucsBase,
                              bool annotative, bool matchesOrientation);

bool blockReferencesItself(const OdString& name, const OdDbObjectIdArray& ids);  // with one of them in it
// An annotative block holds its contents as they look on paper, and none that are annotative themselves.
void applyAnnotativeToBlockRecord(OdDbBlockTableRecord& block, bool annotative, bool matchesOrientation);
// The contents move so that the point of the UCS becomes the origin.
void moveBlockOrigin(OdDbBlockTableRecord& block, const OdGePoint3d& ucsBase);

void eraseSourceObjects(const OdDbObjectIdArray& ids);  // OOPS brings them back
// Takes what lies on locked layers out of the list, and says so in a box.
bool removeLockedLayerObjects(OdDbObjectIdArray& ids);
