// The dialog around a package or a conversion: the files that come along, as a tree and as a table, and the setups.
#pragma once
#include "controls/setup_manager.h"
#include "core/translation.h"
#include "transmit/files.h"
#include "windows/tab_dialog.h"
#include "windows/tree_view.h"

struct FileColumn;  // of the table

class FilesDialog : public CKvUiTabMainDialog {
 protected:
  struct Controls {
    int dialog, tabs, treePage, tree, tablePage, table, summary, preview;
    int setups, editSetups, description, user;
    bool showsStatus;  // in the table
  };
  FilesDialog(const Controls& ids, const SetupStore& store);
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;

  virtual void takeSetup(const OdString& name) = 0;  // the user has chosen it, or changed it
  virtual TransmittalSetup packageSetup() const = 0;
  virtual void startTree() {}                              // with groups that always stand there
  virtual HTREEITEM groupOf(const PackageFile& file) = 0;  // where one that stands for itself belongs
  virtual void checksChanged(int /*included*/) {}

  HTREEITEM groupNamed(const OdString& text, HTREEITEM parent = nullptr) const;  // made where it is missing
  void showSetups(const OdString& current);
  void showFiles();

  PackageFiles files_;
  SetupListBox setups_;

 private:
  // A page of the tabs tells the dialog of what happens in it.
  class Page final : public CKvUiCmdTabChildDialog {
   public:
    explicit Page(int number) : CKvUiCmdTabChildDialog(number) {}
    using CWnd::item;
    using CWnd::on;
  };
  const CTreeCtrl& tree() const { return treePage_.item<CTreeCtrl>(ids_.tree); }
  const CListCtrl& table() const;
  void chooseSetup();
  void addToTree(HTREEITEM parent, const PackageFile& file, const TransmittalSetup& setup) const;
  void addToTable(PackageFile& file) const;
  void showChecks();
  void showChecksFrom(HTREEITEM item) const;
  void checkAll(bool on);
  void expandAll(bool on, HTREEITEM from) const;
  void preview(const PackageFile* file) const;
  void openMenu(const CWnd& over, const Notification& click);
  void sortBy(int column);
  void sortTable() const;

  const Controls& ids_;
  const SetupStore& store_;
  CPwUiTab tabs_;
  Page treePage_, tablePage_;
  std::vector<const FileColumn*> columns_;
  bool isShowing_ = false;
  int sorted_ = 0;  // the column's number from 1, below 0 when its last comes first
};
