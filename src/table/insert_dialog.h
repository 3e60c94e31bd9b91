// The dialog of TABLE: the style, what the table begins with, its size, and whether a point or a window places it.
#pragma once
#include "controls/entity_preview.h"
#include "datalink/link_record.h"
#include "table/new_table.h"
#include "windows/host_dialog.h"

class CKvTableCmdDlg final : public CKvUiDialog {
 public:
  enum Source { kEmpty, kDataLink, kExtraction };

  CKvTableCmdDlg();
  // After OK.
  Source source() const { return source_; }
  const NewTable& table() const { return table_; }
  bool byWindow() const { return byWindow_ && !table_.start; }
  std::unique_ptr<OdDbTable> takeLinkedTable() { return std::move(linked_); }

 private:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  BOOL PreTranslateMessage(MSG* message) override;
  void fillStyles();
  void styleChosen();
  void showSizes();
  void showSample();
  void fillLinks();
  void invite();  // to choose a link
  void linkChosen();
  void manageLinks();
  OdString kindAt(int row) const;
  int leftOut() const;
  bool takeField(int id);
  void stepWidth(Notification& step);
  bool takeCount(int id, int& value);
  bool takeWidth();
  bool refuse(int id);

  NewTable table_;
  Source source_ = kEmpty;
  bool byWindow_ = false, columnsFollow_ = false, rowsFollow_ = true;  // the last two count in a window
  bool hasStart_ = false;                                              // the style has a table to begin with
  int moreColumns_ = 0, moreRows_ = 0;                                 // beside it
  CKvUiPreviewStatic sample_;
  std::vector<DataLinkRecord> links_ = loadDataLinkRecords();
  DataLinkRecord link_;  // the chosen one
  std::unique_ptr<OdDbTable> linked_;
};
