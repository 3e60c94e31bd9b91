// Dimensions with their breaks, and hatches, at what external references show: these change without notice.
#pragma once
#include "annotation/hatches_on_blocks.h"
#include "core/text.h"
#include "database/changed_unit.h"
#include "database/id.h"

class OdDbDatabase;

// A file that came in another unit, or with objects that dimensions are attached to.
struct FollowedFile {
  OdString name;
  int followed = 0;             // dimensions that went along with what has changed
  OdDbObjectIdArray lost = {};  // those that stay as they are from now on: other objects have the handles they know
  ChangedUnit unit{};
  bool isEdited = false;  // what the lost ones measured was erased there
  FollowedHatches hatches{};
};
// Of these references, however deep they lie, after they were loaded: when the command ends. An insertion of the same
// file that was moved while it was unloaded takes all along.
std::vector<FollowedFile> followReferences(const OdDbObjectIdArray& blocks, bool isSameFile = false);
// Of a drawing that was opened, at once.
std::vector<FollowedFile> followReferences(const OdDbDatabase& drawing);
void tellFollowed(const std::vector<FollowedFile>& files);
