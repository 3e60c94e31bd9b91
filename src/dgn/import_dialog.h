#pragma once
#include "dgn/import.h"
#include "dgn/mapping.h"
#include "windows/host_dialog.h"

// What to import and how, with what the chosen setup makes of the file's levels, styles, weights and colours.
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
