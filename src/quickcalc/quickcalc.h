// Modal calculator dialog for other commands: shows an initial value and returns the result of an expression.
#pragma once
#include "windows/host_dialog.h"

class CKvQuickCalcDlg;

class CKvQuickcalcModalDlg final : public CKvUiDialog {
 public:
  explicit CKvQuickcalcModalDlg(CWnd* parent = nullptr);
  ~CKvQuickcalcModalDlg() override;
  int DoModal() override;

  OdString value = L"0";        // "[1,2,3]" for a point
  std::vector<double> numbers;  // numeric values of the result
  bool canApply = true;

 private:
  BOOL OnInitDialog() override;
  void OnDestroy() override;
  void apply();

  std::unique_ptr<CKvQuickCalcDlg> calculator_;
  bool hidPalette_ = false;
};
