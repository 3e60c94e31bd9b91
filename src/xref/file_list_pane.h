// Upper pane of the palette: the references as a list or tree, with context menus.
#pragma once
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/list_view.h"
#include "windows/notification.h"
#include "windows/tree_view.h"
#include "xref/reference_tree.h"

class CKvXRefControlPanel;
class CMenu;

class CXrefPanelDlg final : public CKvUiDialog {
 public:
  explicit CXrefPanelDlg(CKvXRefControlPanel& palette);
  void fill(const OdDbObjectIdArray& selected);
  std::vector<XrefTreeNode*> selectedReferences() const;
  void select(const OdDbObjectIdArray& ids);
  void setViewMode(bool asList);
  void showFolded(bool folded) const;

 private:
  BOOL OnInitDialog() override;
  void OnOK() override {}
  void OnCancel() override {}
  BOOL PreTranslateMessage(MSG* message) override;
  LRESULT WindowProc(UINT message, WPARAM w, LPARAM l) override;

  void fillList();
  void fitColumns();
  void OnSize(UINT type, int width, int height) override;
  void fillTree();
  void sort();
  void columnClicked(Notification& click);
  bool isListShown() const { return list().IsWindowVisible(); }
  void selectionMoved();

  void listRightClicked(Notification& click);
  void treeRightClicked(Notification& click);
  void openReferenceMenu(const std::vector<XrefTreeNode*>& references, CPoint at);
  void openPlainMenu(CPoint at);

  void beginRename(int row);
  void renameSelected();
  void endListRename();
  void endTreeRename(Notification& label);

  void open();
  void attachAgain();
  void unload();
  void reload();
  void detach();
  void bind();
  void applyPathType(int command);
  void selectAll();

  const CListCtrl& list() const { return item<CListCtrl>(591); }
  const CTreeCtrl& tree() const { return item<CTreeCtrl>(171); }
  XrefTreeNode* of(HTREEITEM row) const {
    return row ? reinterpret_cast<XrefTreeNode*>(tree().GetItemData(row)) : nullptr;
  }
  XrefTreeNode* of(int row) const {
    return row < 0 ? nullptr : reinterpret_cast<XrefTreeNode*>(list().GetItemData(row));
  }

  CKvXRefControlPanel& palette_;
  std::vector<HTREEITEM> treeItems_;
  int sortColumn_ = 1, renamedRow_ = -1;
  bool ascending_ = true, isFilling_ = false;
  std::vector<int> fitted_;  // automatic column widths
};

bool checkReferenceName(const OdString& name);  // shows a message if the name is invalid
