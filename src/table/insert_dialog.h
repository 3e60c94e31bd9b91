// Insert Table dialog: table style, data source, size, and whether to specify an insertion point or a window.
#pragma once
#include "controls/entity_preview.h"
#include "datalink/link_record.h"
#include "table/new_table.h"
#include "windows/host_dialog.h"

class CKvTableCmdDlg final : public CKvUiDialog {
 public:
  enum Source { kEmpty, kDataLink, kExtraction };

  CKvTableCmdDlg();
  // Results after OK.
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
  void invite();  // shows the placeholder "select a link"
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
  // For a window: whether it determines the number of columns and rows.
  bool byWindow_ = false, columnsFollow_ = false, rowsFollow_ = true;
  bool hasStart_ = false;               // whether the style has a starting table
  int moreColumns_ = 0, moreRows_ = 0;  // rows and columns to add to the starting table
  CKvUiPreviewStatic sample_;
  std::vector<DataLinkRecord> links_ = loadDataLinkRecords();
  DataLinkRecord link_;  // the selected link
  std::unique_ptr<OdDbTable> linked_;
};
