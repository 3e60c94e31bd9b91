#include "hatch/pattern_type_dialog.h"

#include "annotation/hatch.h"
#include "hatch/pattern_list.h"
#include "hatch/pattern_palette.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/resources.h"

namespace {

constexpr Text types[] = {{21609, L"用户定义"}, {21610, L"预定义"}, {21611, L"自定义"}};

class CKVPatteryType final : public CKvUiDialog {
  enum { kType = 1201, kName = 12021, kBrowse };

 public:
  CKVPatteryType(CWnd* parent, int& type, OdString& name) : CKvUiDialog(833, parent), type_(type), name_(name) {
    patterns_.loadAllPatterns();
    on(CBN_SELCHANGE, kType, &CKVPatteryType::fillNames);
    on(BN_CLICKED, kBrowse, [this] {
      OdString chosen = item<CComboBox>(kName).GetWindowText();
      if (choosePattern(this, patterns_, chosen)) item<CComboBox>(kName).SelectString(-1, chosen);
    });
  }

 private:
  BOOL OnInitDialog() override {
    const BOOL first = CKvUiDialog::OnInitDialog();
    for (const Text& type : types) item<CComboBox>(kType).AddString(type);
    item<CComboBox>(kType).SetCurSel(type_);
    fillNames();
    return first;
  }
  void fillNames() {
    const int type = item<CComboBox>(kType).GetCurSel();
    const auto& names = item<CComboBox>(kName);
    names.ResetContent();
    const CKvPatternEnum::Patterns none;
    const auto& patterns = type == OdDbHatch::kPreDefined      ? patterns_.standard()
                           : type == OdDbHatch::kCustomDefined ? patterns_.additional()
                                                               : none;
    for (const SiglePattern& pattern : patterns) names.AddString(pattern.name);
    names.SetCurSel(std::max(0, names.FindStringExact(-1, name_)));
    EnableItems({kName, kBrowse}, type != OdDbHatch::kUserDefined);
  }
  void OnOK() override {
    const int type = item<CComboBox>(kType).GetCurSel();
    const OdString name = type == OdDbHatch::kUserDefined ? L"_U" : item<CComboBox>(kName).GetWindowText();
    if (name.empty()) return;  // no custom pattern is known
    type_ = type, name_ = name;
    CKvUiDialog::OnOK();
  }

  int& type_;
  OdString& name_;
  CKvPatternEnum patterns_;
};

}  // namespace

bool choosePatternType(CWnd* parent, int& type, OdString& name) {
  return CKVPatteryType(parent, type, name).DoModal() == IDOK;
}
