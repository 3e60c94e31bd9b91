#pragma once
#include "dgn/import.h"
#include "dgn/mapping.h"
#include "windows/host_dialog.h"

// Import dialog for design files: options, and a preview of the selected mapping for levels, line styles, weights and
// colours.
class CDgnImportDlg final : public CKvUiDialog {
 public:
  explicit CDgnImportDlg(DgnImportRequest& request);

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void enableControls();
  void fillSetups(const OdString& selected);
  void setupSelected();
  void modelSelected();
  void fillMapping();
  void editSetups();
  const MappingSetup* selectedSetup();

  DgnImportRequest& request_;
  MappingSetups setups_;
  bool isUp_[2] = {true, true};
};
