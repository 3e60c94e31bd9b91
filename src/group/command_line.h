// -GROUP. Other group commands use its parts.
#pragma once
#include "app/command.h"
#include "group/group_info.h"

class CKvSubGroupCmd final : public RxCommand {
 public:
  OdArray<GroupCore::GroupInfo> groupList;  // the groups that can be selected
  GroupCore::GroupInfo currentGroup;        // the selected one

  int execute() override;
  HostStatus listGroups(bool useCurrentList);      // the "?" option
  HostStatus chooseGroup(const OdString& prompt);  // sets currentGroup if the result is RTNORM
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

// Reports that a name can't be used. Returns true if the prompt must not be repeated, because the answer came from a
// failed expression.
bool refuseGroupName(const OdString& answer);
// Returns true if there is no group of this name, or the user agrees to replace it.
bool mayRedefineGroup(const OdArray<GroupCore::GroupInfo>& groups, const OdString& name);
