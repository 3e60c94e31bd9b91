// The dialog of TABLE: the style, what the table begins with, its size, and whether a point or a window places it.
#pragma once
#include "controls/entity_preview.h"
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

 private:
  void DoDataExchange(CDataExchange& dx) override;
  BOOL OnInitDialog() override;
  void OnOK() override;
  void fillStyles();
  void styleChosen();
  void showSizes();
  void showSample();
  OdString kindAt(int row) const;
  int leftOut() const;
  bool takeCount(int id, int& value);
  bool takeWidth();
  bool refuse(int id);

  NewTable table_;
  Source source_ = kEmpty;
  bool byWindow_ = false, columnsFollow_ = false, rowsFollow_ = true;  // the last two count in a window
  bool hasStart_ = false;                                              // the style has a table to begin with
  CKvUiPreviewStatic sample_;
};
