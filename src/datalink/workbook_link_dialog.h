// The dialog for one data link: workbook, path type, sheet and range.
//
//   CKvTableDataLinkNewDlg dialog(name, &records, this);
//   dialog.modify(record);                                 // else a new one
//   if (dialog.DoModal() == IDOK) …dialog.record()         // it is among the records now
#pragma once
#include <map>

#include "controls/view_control.h"
#include "datalink/link_record.h"
#include "windows/host_dialog.h"

class CKvTableDataLinkNewDlg final : public CKvUiDialog {
 public:
  CKvTableDataLinkNewDlg(const OdString& name, std::vector<DataLinkRecord>* records, CWnd* parent = nullptr);
  void modify(const DataLinkRecord& record);
  const DataLinkRecord& record() const { return record_; }

 private:
  void DoDataExchange(CDataExchange& exchange) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  const class CBrush* OnCtlColor(CDC& dc, CWnd& control, UINT message) override;

  void fillFiles();
  void fillSheets();
  void showFile();     // in the list of files, marked if missing
  void showDetails();  // of a readable file
  void showLinkType();
  bool loadSpreadsheetFile(const OdString& path);
  void fileChosen();
  bool browseForFile();
  void pathTypeChosen();
  bool checkRelativePath(const OdString& path);
  void sheetChosen();
  void linkTypeChosen(int button);
  bool validateRange(bool showsMessage);
  bool hasExample() const;
  void refreshPreview();

  OdString name_;
  DataLinkRecord record_;
  std::vector<DataLinkRecord>* records_;
  std::map<OdString, std::vector<DataLinkSheet>> knownFiles_;
  ViewControl preview_;
  bool modifies_ = false, browsesAgain_ = false;
};

// Shows the cells of a link in a control, or a placeholder if there are none or too many.
void showLinkPreview(CWnd& dialog, ViewControl& preview, int placeholder, const DataLinkRecord& record, bool isWanted);
OdString browseSpreadsheetFile();  // empty: cancelled
