#include "exchange/plot_settings.h"

#include "windows/controls.h"

namespace {

constexpr Text colors[] = {{49015, L"Red"},  {49016, L"Yellow"},  {49017, L"Green"}, {49018, L"Cyan"},
                           {49019, L"Blue"}, {49020, L"Magenta"}, {49021, L"White"}};

enum Control { kColor = 1019, kLineweight = 49009, kOutlines = 49011 };

}  // namespace

CDlgPLTSetting::CDlgPLTSetting(const CLineProperty& settings, CWnd* parent)
    : CKvUiDialog(49001, parent), settings_(settings) {
  field(kOutlines, settings_.drawsOutlines);
  const auto follow = [this](int list, int& value) {
    on(CBN_SELCHANGE, list, [this, list, &value] {
      const CComboBox& box = item<CComboBox>(list);
      if (box.GetCurSel() >= 0) value = int(box.GetItemData(box.GetCurSel()));
    });
  };
  follow(kLineweight, settings_.lineweight);
  follow(kColor, settings_.color);
}

// Initially shows the first entries.
BOOL CDlgPLTSetting::OnInitDialog() {
  const CComboBox &weight = item<CComboBox>(kLineweight), &color = item<CComboBox>(kColor);
  weight.AddString(L"Default", OdDb::kLnWtByLwDefault);
  weight.AddString(L"BYBLOCK", OdDb::kLnWtByBlock);
  weight.AddString(L"BYLAYER", OdDb::kLnWtByLayer);
  for (int hundredths : OdDb::lineWeights) weight.AddString(formatText(L"%.2f mm", hundredths / 100.0), hundredths);
  color.AddString(L"BYLAYER", 256);
  color.AddString(L"BYBLOCK", 0);
  for (int i = 0; i < int(std::size(colors)); ++i) color.AddString(colors[i], i + 1);
  weight.SetCurSel(0);
  color.SetCurSel(0);
  return CKvUiDialog::OnInitDialog();
}
