// The groups of a drawing as plain records, and functions shared by all group commands.
#pragma once
#include "core/text.h"
#include "database/id.h"
#include "database/unrecorded.h"

class OdDbDatabase;

namespace GroupCore {

struct GroupInfo {
  OdString name, description;
  OdDbObjectId objectId;
  bool selectable = true, anonymous = false;
  OdDbObjectIdArray memberIds;

  // Moves a range of members, in the drawing and in this record. eInvalidInput if a position is out of range.
  OdResult transfer(int from, int to, int count);
};

OdArray<GroupInfo> collectGroups(const OdDbDatabase* database);  // in dictionary order
const GroupInfo* findGroup(const OdArray<GroupInfo>& groups, const OdString& name);

// eDuplicateKey if the name exists and replaceExisting is false. The name "*" creates an unnamed group.
OdResult createGroup(GroupInfo& group, bool replaceExisting);
void explodeGroup(OdDbObjectId id);  // keeps the members

// 1 to 31 letters, digits, hyphens, underscores and dollar signs. Names are stored in upper case.
bool isValidGroupName(const OdString& name);

// Asks for objects to add to or remove from the group. If the result is RTNORM, `members` contains the new members.
HostStatus selectGroupMembers(OdDbObjectIdArray& members, OdDbObjectIdArray& added, OdDbObjectIdArray& removed,
                              bool adding);

bool isDefaultSelectable();  // whether new groups are selectable as a whole

// While a drawing is open, the original order of each group's members is remembered and can be restored.
void recordGroupOrder(const OdString& name, const OdDbObjectIdArray& ids);
void applyRecordedOrder(const OdString& name, OdDbObjectIdArray& ids);
bool updateRecordedOrder(const OdString& name, const OdDbObjectIdArray& ids);  // false if there is none
OdDbObjectIdArray recordedOrder(const OdString& name);
void forgetGroupOrder(const OdString& name);

// While the result exists, the members of these groups are selected individually.
TemporaryChange singleMembers(const OdDbObjectIdArray& groups);

}  // namespace GroupCore
