#include "windows/property_dialogs.h"

#include "core/color.h"
#include "database/database.h"
#include "database/styles/linetype_record.h"
#include "windows/controls.h"
#include "windows/host_dialog.h"
#include "windows/message_box.h"
#include "windows/property_combo_boxes.h"

namespace {

constexpr int kList = 10;

// Lineweights -----------------------------------------------------------------------------------------------------

class LineWeightDialog final : public CKvUiDialog {
 public:
  LineWeightDialog(int current, bool byLayerAndBlock) : CKvUiDialog(70006, GetActiveWindow()), weight(current) {
    if (byLayerAndBlock) weights_ = {OdDb::kLnWtByLayer, OdDb::kLnWtByBlock};
    weights_.push_back(OdDb::kLnWtByLwDefault);
    for (int each : OdDb::lineWeights) weights_.push_back(each);
    on(LBN_DBLCLK, kList, [this] { OnOK(); });
  }
  int weight;

 protected:
  BOOL OnInitDialog() override {
    fillList();
    return CKvUiDialog::OnInitDialog();
  }
  void fillList() const {
    const CListBox& list = item<CListBox>(kList);
    list.ResetContent();
    for (int each : weights_) list.AddString(lineWeightLabel(each), each);
    list.SetCurSel(std::max(int(std::find(weights_.begin(), weights_.end(), weight) - weights_.begin()), 0));
  }
  void OnOK() override {
    const int row = item<CListBox>(kList).GetCurSel();
    if (row >= 0 && row < int(weights_.size())) weight = weights_[size_t(row)];
    CKvUiDialog::OnOK();
  }

  std::vector<int> weights_;
};

// Plot styles and transparency ------------------------------------------------------------------------------------

class PlotStyleDialog final : public CKvUiDialog {
 public:
  PlotStyleDialog(const OdString& current, const OdArray<OdString>& styles)
      : CKvUiDialog(70008, GetActiveWindow()), style(current), styles_(styles) {
    on(LBN_DBLCLK, kList, [this] { OnOK(); });
  }
  OdString style;

 private:
  BOOL OnInitDialog() override {
    const CListBox& list = item<CListBox>(kList);
    for (const OdString& name : styles_) list.AddString(name);
    list.SetCurSel(std::max(list.FindStringExact(-1, style), 0));
    return CKvUiDialog::OnInitDialog();
  }
  void OnOK() override {
    const CListBox& list = item<CListBox>(kList);
    style = list.GetText(list.GetCurSel());
    CKvUiDialog::OnOK();
  }
  const OdArray<OdString>& styles_;
};

class TransparencyDialog final : public CKvUiDialog {
 public:
  explicit TransparencyDialog(int value) : CKvUiDialog(70009, GetActiveWindow()), percent(value) {
    field(kValue, percent, count(0, 90), badValue);
    onMessage(WM_HSCROLL, [this] {
      percent = item<CSliderCtrl>(kSlider).GetPos();
      showField(kValue);
    });
  }
  int percent;

 private:
  enum Control { kValue = 10, kSlider = 11 };
  static constexpr Text badValue{0, L"Transparency is a whole number from 0 to 90."};

  BOOL OnInitDialog() override {
    item<CSliderCtrl>(kSlider).SetRange(0, 90);
    item<CSliderCtrl>(kSlider).SetPos(percent);
    return CKvUiDialog::OnInitDialog();
  }
  void fieldChanged(int) override { item<CSliderCtrl>(kSlider).SetPos(percent); }
};

}  // namespace

bool kvedLinetypeDialog(OdDbObjectId current, bool byLayerAndBlock, OdString& name, OdDbObjectId& chosen) {
  if (!chooseLinetype || !chooseLinetype(current, byLayerAndBlock)) return false;
  const auto record = open<OdDbLinetypeTableRecord>(current);
  if (!record) return false;
  name = record->getName();
  chosen = current;
  return true;
}

bool kvedLineWeightDialog(int current, bool byLayerAndBlock, int& chosen) {
  LineWeightDialog dialog(current, byLayerAndBlock);
  if (dialog.DoModal() != IDOK) return false;
  chosen = dialog.weight;
  return true;
}

bool kvedPlotstyleDialog(const OdString& current, const OdArray<OdString>& styles, OdString& chosen) {
  if (!workingDatabase() || shortVariable(L"PSTYLEMODE") != 0) return false;
  PlotStyleDialog dialog(current, styles);
  if (dialog.DoModal() != IDOK) return false;
  chosen = dialog.style;
  return true;
}

bool getDlgLayerTransparency(const OdString& current, OdString& chosen) {
  TransparencyDialog dialog(std::clamp(int(std::wcstol(current.c_str(), nullptr, 10)), 0, 90));
  if (dialog.DoModal() != IDOK) return false;
  chosen = std::to_wstring(dialog.percent);
  return true;
}
