#include "section/layer_name_dialog.h"

#include "core/translation.h"
#include "prompts/refusals.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"

namespace {

class CKvNewLayerNameDlg final : public CKvUiDialog {
  enum { kText = 55365, kSame = 55367, kPrefix, kSuffix };

 public:
  enum Mode { kObjectLayer, kWithPrefix, kWithSuffix };
  explicit CKvNewLayerNameDlg(CWnd* parent) : CKvUiDialog(55362, parent) {
    for (int id : {kSame, kPrefix, kSuffix}) on(BN_CLICKED, id, &CKvNewLayerNameDlg::update);
  }
  int mode = kObjectLayer;
  OdString name;

 private:
  void update() { EnableItems({kText}, !IsDlgButtonChecked(kSame)); }
  BOOL OnInitDialog() override {
    const BOOL first = CKvUiDialog::OnInitDialog();
    CheckRadioButton(kSame, kSuffix, kSame + mode);
    SetDlgItemText(kText, name);
    update();
    return first;
  }
  void OnOK() override;
};

void CKvNewLayerNameDlg::OnOK() {
  const OdString typed = GetDlgItemText(kText);
  if (refuseBadLetters(typed)) return;
  mode = IsDlgButtonChecked(kSame) ? kObjectLayer : IsDlgButtonChecked(kPrefix) ? kWithPrefix : kWithSuffix;
  name = typed;
  CKvUiDialog::OnOK();
}

}  // namespace

bool chooseLayerName(CWnd* parent, const OdString& marker, OdString& name) {
  CKvNewLayerNameDlg dialog(parent);
  const size_t at = name.find(marker);
  if (at != OdString::npos && at > 0) {
    dialog.mode = CKvNewLayerNameDlg::kWithPrefix;
    dialog.name = name.substr(0, at);
  } else {
    dialog.name = at == 0 ? name.substr(marker.size()) : name;
    dialog.mode = dialog.name.empty() ? CKvNewLayerNameDlg::kObjectLayer : CKvNewLayerNameDlg::kWithSuffix;
  }
  if (dialog.DoModal() != IDOK) return false;
  const bool isBefore = dialog.mode == CKvNewLayerNameDlg::kWithPrefix,
             isAfter = dialog.mode == CKvNewLayerNameDlg::kWithSuffix;
  name = (isBefore ? dialog.name : OdString()) + marker + (isAfter ? dialog.name : OdString());
  return true;
}
