// The Insert dialog: which block or drawing file, where, how large, how turned. The insertion follows when it is
// closed.
#pragma once
#include "block/block_source_dialog.h"

class CKvInsertDlg final : public BlockSourceDialog {
 public:
  explicit CKvInsertDlg(OdString block = {}, OdString file = {});  // what to begin with
  HostStatus insert();

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void sourceChanged() override;
  void enableControls();
  bool takeScale();

  OdString given_, givenFile_;
  int placeOnScreen_ = 1, scaleOnScreen_ = 0, rotationOnScreen_ = 0, isUniform_ = 0, explodes_ = 0;
  bool forcesUniform_ = false, isExplodable_ = true, showsUniform_ = false;
  int wantsUniform_ = 0;      // by the user, where he may choose
  OdString yScale_, zScale_;  // while the one for X stands for all
  OdGePoint3d point_;         // UCS
  OdGeScale3d scale_;
  double rotation_ = 0;
};
