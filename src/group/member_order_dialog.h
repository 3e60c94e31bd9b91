// The order of the members in their groups.
#pragma once
#include "group/group_info.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CGroupSortDlg final : public CKvUiCmdDialog {
 public:
  using Groups = OdArray<std::shared_ptr<GroupCore::GroupInfo>>;
  // The records belong to the caller, too, and follow every change. The name is that of the group to start with.
  CGroupSortDlg(const Groups& groups, bool withUnnamed, const OdString& selected);

  Groups changedGroups() const;

 private:
  using Group = GroupCore::GroupInfo;
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void OnCancel() override;

  std::shared_ptr<Group> selected() const;
  void show();
  void reorder();
  void reverse();
  void stepThrough();
  bool checkField(bool onlyFocused);
  void refuse(const OdString& reason, int field);
  void rememberOrder(const std::shared_ptr<Group>& group);

  Groups groups_, listed_;
  OdString startName_;
  CListBox list_;
  std::map<std::shared_ptr<Group>, OdDbObjectIdArray> before_;  // the order in the groups that were changed
  bool altHelps_ = false;
};
