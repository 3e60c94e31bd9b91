// -GROUP, whose parts serve the other group commands.
#pragma once
#include "app/command.h"
#include "group/group_info.h"

class CKvSubGroupCmd final : public RxCommand {
 public:
  OdArray<GroupCore::GroupInfo> groupList;  // where names are looked up
  GroupCore::GroupInfo currentGroup;        // the chosen one

  int execute() override;
  HostStatus listGroups(bool useCurrentList);      // "?"
  HostStatus chooseGroup(const OdString& prompt);  // RTNORM: currentGroup
  void explodeGroup() { GroupCore::explodeGroup(currentGroup.objectId); }

 private:
  void readGroups();
  HostStatus askNewName(OdString& name);
  void create();
  void changeMembers(bool adding);
  HostStatus rename();
  void changeSelectable();
  void order();
};

// Says that a name can't be used. True when the question is given up: the answer was an expression that failed.
bool refuseGroupName(const OdString& answer);
// Whether a group of that name may be replaced; asks when there is one.
bool mayRedefineGroup(const OdArray<GroupCore::GroupInfo>& groups, const OdString& name);
