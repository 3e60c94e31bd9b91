// The groups of a drawing as plain records, and what all group commands do with them.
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

  // Moves a run of members, in the drawing and here. eInvalidInput when a position lies beyond the last one.
  OdResult transfer(int from, int to, int count);
};

OdArray<GroupInfo> collectGroups(const OdDbDatabase* database);  // in the order of the dictionary
const GroupInfo* findGroup(const OdArray<GroupInfo>& groups, const OdString& name);

// eDuplicateKey when the name is taken and may not be used again. An unnamed group is called "*".
OdResult createGroup(GroupInfo& group, bool replaceExisting);
void explodeGroup(OdDbObjectId id);  // the members stay

// 1 to 31 letters, digits and - _ $. Groups are stored in capitals.
bool isValidGroupName(const OdString& name);

// Asks for what joins the members or leaves them. RTNORM: the members are the new ones.
HostStatus selectGroupMembers(OdDbObjectIdArray& members, OdDbObjectIdArray& added, OdDbObjectIdArray& removed,
                              bool adding);

bool isDefaultSelectable();  // whether a new group is selected as a whole

// While a drawing is open, it remembers the order in which each group had its members: they come back to it.
void recordGroupOrder(const OdString& name, const OdDbObjectIdArray& ids);
void applyRecordedOrder(const OdString& name, OdDbObjectIdArray& ids);
bool updateRecordedOrder(const OdString& name, const OdDbObjectIdArray& ids);  // false when there is none
OdDbObjectIdArray recordedOrder(const OdString& name);
void forgetGroupOrder(const OdString& name);

// Their members are picked one by one as long as it lives.
WhileAsking singleMembers(const OdDbObjectIdArray& groups);

}  // namespace GroupCore
