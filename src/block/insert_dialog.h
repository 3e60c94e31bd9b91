// The Insert dialog: block or drawing file, insertion point, scale and rotation. The block is inserted after the dialog
// has closed.
#pragma once
#include "block/block_source_dialog.h"

class CKvInsertDlg final : public BlockSourceDialog {
 public:
  explicit CKvInsertDlg(OdString block = {}, OdString file = {});  // initial values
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
  int wantsUniform_ = 0;      // the user's choice, if the block allows one
  OdString yScale_, zScale_;  // texts to restore when uniform scale is switched off
  OdGePoint3d point_;         // in UCS coordinates
  OdGeScale3d scale_;
  double rotation_ = 0;
};
