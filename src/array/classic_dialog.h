#pragma once
#include "array/classic_polar_page.h"
#include "array/classic_preview.h"
#include "array/classic_rect_page.h"
#include "editor/selection.h"

class RxCommand;

// The dialog for non-associative arrays. OK adds the copies to the drawing.
class CArray_Dlg final : public CKvUiDialog {
 public:
  CArray_Dlg(RxCommand& command, const RxSelectSet& selection);

  BOOL PreTranslateMessage(MSG* message) override;
  void OnCancel() override;

 private:
  BOOL OnInitDialog() override;
  void createPages();
  ArrayPage& page() { return rectangular_ ? static_cast<ArrayPage&>(rectPage_) : polarPage_; }
  void showPage(bool rectangular);
  void setExpanded(bool on);
  void updatePreview();
  void updateSelectionCount();

  void selectObjectsClicked();
  void removeLockedLayerObjects();
  bool getObjectBasePoint(OdGePoint3d& point) const;

  enum Created { kBuilt, kSingleItem, kRefused };
  Created createArray();
  Created createRectangular();
  void saveSettings();
  void okClicked();
  void previewClicked();
  bool previewAccepted();

  RxCommand& command_;
  RxSelectSet selection_;
  CArrayRectDlg rectPage_;
  CArrayToricDlg polarPage_;
  ArrayPreview preview_;
  bool rectangular_ = true;
  CSize full_;
  int foldedHeight_ = 0;
};
