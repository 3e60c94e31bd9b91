// QUICKCALC: the calculator as a palette. When run inside another command, it is a dialog whose result answers that
// command's prompt.
#include "quickcalc/quickcalc.h"

#include "app/command.h"
#include "calc/calculator.h"
#include "core/scoped_value.h"
#include "core/variables.h"
#include "editor/command_stack.h"
#include "editor/document.h"
#include "editor/session.h"
#include "quickcalc/calculator_window.h"
#include "services/palette_set.h"
#include "windows/help_window.h"

namespace {

class CKvQuickCalcPaletteSet;
CKvQuickCalcPaletteSet* palette = nullptr;

class CKvQuickCalcPaletteSet final : public CKvRxPaletteSet {
 public:
  CKvQuickCalcPaletteSet() { palette = this; }
  ~CKvQuickCalcPaletteSet() override { palette = nullptr; }
  CSize GetMinimumSize() const override { return {285, 335}; }  // fits the number pad
  void open() {
    if (!isVisible()) calculator_.input.setFresh(true);  // typing replaces the last result
    ShowPane(true, true);
    fieldToTypeInto = calculator_.input.m_hWnd;
  }

 private:
  int OnCreate() override {
    if (const int failed = CKvRxPaletteSet::OnCreate()) return failed;
    return calculator_.create(this, GetClientRect()) ? 0 : -1;
  }
  void OnSize(UINT type, int width, int height) override {
    CKvRxPaletteSet::OnSize(type, width, height);
    if (calculator_.m_hWnd) calculator_.MoveWindow(GetClientRect());
  }
  // Closing the palette cancels its prompt for a point.
  void SetSysState(bool shown) override {
    if (!shown && calculator_.m_hWnd && !calculator_.IsWindowEnabled()) session().input.escape();
  }
  CKvQuickCalcDlg calculator_;
};

REGISTER_CLASS(CKvQuickCalcPaletteSet, CKvRxPaletteSet);

enum { kPlace = 547, kClose = 549, kApply };

}  // namespace

CKvQuickcalcModalDlg::CKvQuickcalcModalDlg(CWnd* parent)
    : CKvUiDialog(777, parent), calculator_(std::make_unique<CKvQuickCalcDlg>()) {
  on(BN_CLICKED, kApply, [this] { apply(); });
  on(BN_CLICKED, kClose, [this] { OnCancel(); });
}
CKvQuickcalcModalDlg::~CKvQuickcalcModalDlg() = default;

int CKvQuickcalcModalDlg::DoModal() {
  const ScopedValue topic(helpTopic, OdString(L"QUICKCALC"));
  return CKvUiDialog::DoModal();
}

BOOL CKvQuickcalcModalDlg::OnInitDialog() {
  CKvUiDialog::OnInitDialog();
  hidPalette_ = palette && palette->isVisible();
  if (hidPalette_) palette->ShowPane(false, true, false);
  const CWnd* place = GetDlgItem(kPlace);
  CRect frame = place->GetWindowRect();
  ScreenToClient(frame);
  place->ShowWindow(SW_HIDE);
  EnableItems({kApply}, canApply);
  calculator_->create(this, frame, this);
  calculator_->input.replaceAll(value);
  calculator_->input.setFresh(true);  // typing or picking replaces the value; an operator continues with it
  calculator_->input.SetFocus();
  return FALSE;
}

void CKvQuickcalcModalDlg::OnDestroy() {
  if (std::exchange(hidPalette_, false) && palette) palette->ShowPane(true, true);
  CKvUiDialog::OnDestroy();
}

void CKvQuickcalcModalDlg::apply() {
  OdString shown;
  if (!calculator_->calculatedText(shown)) return;
  const OdString plain = getCurrentCalContext()->resultText();
  value = withBrackets(plain);
  numbers.clear();
  for (size_t at = 0; at <= plain.size();) {
    const size_t end = std::min(plain.find(L',', at), plain.size());
    numbers.push_back(std::wcstod(plain.substr(at, end - at).c_str(), nullptr));
    at = end + 1;
  }
  if (numbers.size() == 2 || numbers.size() == 3)
    lmutads::setVar(L"LASTPOINT", OdGePoint3d(numbers[0], numbers[1], numbers.size() > 2 ? numbers[2] : 0));
  OnOK();
}

namespace {

class CKvQuickCalcCmd final : public RxCommand {
  int execute() override;
};

int CKvQuickCalcCmd::execute() {
  if (shortVariable(L"CMDACTIVE") == 1) {
    if (palette) palette->open();
    return RTNORM;
  }
  CKvQuickcalcModalDlg dialog;
  const bool isApplied = dialog.DoModal() == IDOK;
  KvApDocument* document = kvDocManagerPtr()->curDocument();
  if (document && (isApplied || lmutads::isCalledLispOrArx()))
    kvDocManagerPtr()->sendStringToExecute(document, withoutBrackets(dialog.value) + L"\n");
  return RTNORM;
}

class CKvQCcloseCmd final : public RxCommand {
  int execute() override {
    if (palette) palette->ShowPane(false, true, false);
    return RTNORM;
  }
};

REGISTER_COMMAND(CKvQuickCalcCmd);
REGISTER_COMMAND(CKvQCcloseCmd);

}  // namespace
