// Base class of the dialogs for packages and conversions: shows the files as a tree and as a table, and the list of
// setups.
#pragma once
#include "controls/setup_manager.h"
#include "core/translation.h"
#include "transmit/files.h"
#include "windows/tab_dialog.h"
#include "windows/tree_view.h"

struct FileColumn;

class FilesDialog : public CKvUiTabMainDialog {
 protected:
  struct Controls {
    int dialog, tabs, treePage, tree, tablePage, table, summary, preview;
    int setups, editSetups, description, user;
    bool showsStatus;  // the table has a status column
  };
  // A tab page that forwards its notifications to the dialog.
  class Page final : public CKvUiCmdTabChildDialog {
   public:
    explicit Page(int number) : CKvUiCmdTabChildDialog(number) {}
    using CWnd::item;
    using CWnd::on;
  };
  FilesDialog(const Controls& ids, PresetActions store);
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;

  virtual void takeSetup(const OdString& name) = 0;  // called when the user has selected or changed a setup
  virtual TransmittalSetup packageSetup() const = 0;
  virtual void startTree() {}                              // adds the groups that always exist
  virtual HTREEITEM groupOf(const PackageFile& file) = 0;  // group for a file without a parent
  virtual void checksChanged(int /*included*/) {}

  HTREEITEM groupNamed(const OdString& text, HTREEITEM parent = nullptr) const;  // creates the group if necessary
  // Adds a page with a tree of files. Items without a file have no check box.
  const CTreeCtrl& addTreePage(int index, const Text& caption, int pageTemplate, Page& page, int tree);
  static HTREEITEM addFile(const CTreeCtrl& tree, HTREEITEM parent, const PackageFile& file);
  static HTREEITEM addGroup(const CTreeCtrl& tree, HTREEITEM parent, const OdString& text);
  void showSetups(const OdString& current);
  void showFiles();

  PackageFiles files_;
  SetupListBox setups_;

 private:
  const CTreeCtrl& tree() const { return treePage_.item<CTreeCtrl>(ids_.tree); }
  const CListCtrl& table() const;
  void chooseSetup();
  void addToTree(HTREEITEM parent, const PackageFile& file, const TransmittalSetup& setup) const;
  void addToTable(PackageFile& file) const;
  void showChecks();
  void checkAll(bool on, bool withDataFile);
  void preview(const PackageFile* file) const;
  void openMenu(const CWnd& over, const Notification& click);
  void sortBy(int column);
  void sortTable() const;

  const Controls& ids_;
  const PresetActions store_;
  CPwUiTab tabs_;
  Page treePage_, tablePage_;
  std::vector<const CTreeCtrl*> trees_;
  std::vector<const FileColumn*> columns_;
  bool isShowing_ = false;
  int sorted_ = 0;  // number of the sort column from 1; negative for descending order
};
