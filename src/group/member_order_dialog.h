// The dialog for the order of members in groups.
#pragma once
#include "group/group_info.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

class CGroupSortDlg final : public CKvUiCmdDialog {
 public:
  using Groups = OdArray<std::shared_ptr<GroupCore::GroupInfo>>;
  // The records are shared with the caller and updated with every change. `selected` is the name of the initial group.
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
  std::map<std::shared_ptr<Group>, OdDbObjectIdArray> before_;  // original order in the changed groups
  bool altHelps_ = false;
};
