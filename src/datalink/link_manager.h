// The dialog with all data links of the drawing. OK saves the links and updates the tables of those with a new source.
// The list passed in is modified even if the dialog is cancelled.
//
//   std::vector<DataLinkRecord> links = loadDataLinkRecords();
//   CKvTableDataLinkManagerDlg dialog(links, this);
//   if (dialog.DoModal() == IDOK) …dialog.getCurrentName()         // the chosen one
#pragma once
#include "controls/view_control.h"
#include "datalink/link_record.h"
#include "windows/host_dialog.h"

void openLinkedFile(const DataLinkRecord& record);  // in its own program, with a message if there is none

class CKvTableDataLinkManagerDlg final : public CKvUiDialog {
 public:
  explicit CKvTableDataLinkManagerDlg(std::vector<DataLinkRecord>& records, CWnd* parent = nullptr);
  void setManageMode() { manages_ = true; }  // OK doesn't need a selection
  void setTitle(const OdString& title) { title_ = title; }
  void setCurrentName(const OdString& name) { current_ = name; }
  const OdString& getCurrentName() const { return current_; }

 private:
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void OnTimer(uintptr_t) override { showDetails(); }

  const class CTreeCtrl& tree() const;
  DataLinkRecord* current() { return findDataLinkRecordByName(records_, current_); }
  bool isOnCreateItem() const;
  BOOL PreTranslateMessage(MSG* message) override;
  void fill();
  void selectionChanged();
  void showSelected();
  void showDetails();
  void create();
  void modify();
  void remove();
  void openFile();
  void doubleClicked();
  void openMenu(struct Notification& click);
  void beginRename(Notification& edit);
  void rename(Notification& edit);

  std::vector<DataLinkRecord>& records_;
  OdString title_, current_;
  HTREEITEM createItem_ = nullptr;
  ViewControl preview_;
  bool manages_ = false, isFilling_ = false;
};
