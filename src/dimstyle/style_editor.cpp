#include "dimstyle/style_editor.h"

#include "dimstyle/style_page.h"

namespace {

struct Tab {
  int pageTemplate;
  Text caption;
  std::unique_ptr<StylePage> (*make)(EditedStyle& style);
};
constexpr Tab tabs[] = {
    {474, {24447, L"线"}, makeLinesPage},
    {475, {24448, L"符号和箭头"}, makeArrowsPage},
    {476, {24449, L"文字"}, makeTextPage},
    {477, {24450, L"调整"}, makeFitPage},
    {478, {24451, L"主单位"}, makePrimaryUnitsPage},
    {479, {24452, L"换算单位"}, makeAlternateUnitsPage},
    {480, {24453, L"公差"}, makeTolerancesPage},
};

class CKvDimstyleModifyDlg final : public CKvUiCmdTabMainDialog {
  enum Control { kTabs = 2500 };

 public:
  CKvDimstyleModifyDlg(CWnd* parent, EditedStyle& style, const OdString& title, const wchar_t* name)
      : CKvUiCmdTabMainDialog(473, parent), title_(title) {
    SetDialogName(name);
    for (const Tab& tab : tabs) pages_.push_back(tab.make(style));
  }

 private:
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, kTabs, tab_); }
  BOOL OnInitDialog() override;

  const OdString title_;
  CKvUiTab tab_;
  std::vector<std::unique_ptr<StylePage>> pages_;
};

BOOL CKvDimstyleModifyDlg::OnInitDialog() {
  CKvUiCmdTabMainDialog::OnInitDialog();
  SetWindowText(title_);
  SetTarnTabPointer(&tab_);
  for (int i = 0; i < int(pages_.size()); ++i) AddTab(i, tabs[i].caption, tabs[i].pageTemplate, *pages_[size_t(i)]);
  StartWithTab();
  return TRUE;
}

}  // namespace

bool editDimStyle(CWnd* parent, EditedStyle& style, const OdString& title, const wchar_t* dialogName) {
  return CKvDimstyleModifyDlg(parent, style, title, dialogName).DoModal() == IDOK;
}
