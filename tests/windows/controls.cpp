// What single controls do with keys and mouse.
#include <gtest/gtest.h>

#include "windows/controls.h"
#include "windows/dialog.h"
#include "windows/dialog_template.h"
#include "windows/driver.h"
#include "windows/list_view.h"
#include "windows/notification.h"
#include "windows/tree_view.h"

namespace {

struct ControlDialog : CDialog {
  using CDialog::on;
  std::vector<OdString> log;
  std::function<void(CDialog&)> prepare, atTheEnd;
  explicit ControlDialog(const char* controls) : CDialog(941) {
    EXPECT_EQ(addDialogTemplates(std::string("dialog 941 \"Controls\"\n") + controls +
                                 "\nbuttons\n  button 1 \"OK\" default | button 2 \"Cancel\""),
              L"");
  }
  template <class F>
  void hear(int code, int id, F text) {
    on(code, id, [this, text](Notification& n) { log.push_back(text(n)); });
  }
  BOOL OnInitDialog() override {
    if (prepare) prepare(*this);
    return CDialog::OnInitDialog();
  }
  void OnOK() override {
    if (atTheEnd) atTheEnd(*this);
    CDialog::OnOK();
  }
  int answer(std::initializer_list<std::wstring_view> lines) {
    answerWindows(lines);
    return DoModal();
  }
};

TEST(ComboBox, TypedTextSurvivesTheOpenList) {
  ControlDialog d("combo 5 editable\nedit 6");
  std::vector<OdString> seen;
  d.prepare = [](CDialog& d) {
    for (const wchar_t* entry : {L"red", L"green", L"blue"}) d.item<CComboBox>(5).AddString(entry);
    d.item<CComboBox>(5).SetCurSel(0);
  };
  d.on(CBN_SELCHANGE, 5, [&] { seen.push_back(d.GetDlgItemText(5)); });
  d.atTheEnd = [&](CDialog& d) { seen.push_back(d.GetDlgItemText(5)); };
  EXPECT_EQ(d.answer({L"click 5", L"enter 5 x", L"key Enter", L"ok"}), IDOK);
  EXPECT_EQ(d.answer({L"click 5", L"enter 5 y", L"click 6", L"ok"}), IDOK);
  EXPECT_EQ(d.answer({L"key Down", L"key Down", L"key Up", L"ok"}), IDOK);
  EXPECT_EQ(seen, (std::vector<OdString>{L"x", L"y", L"green", L"blue", L"green", L"green"}));
}

}  // namespace
