/*
 * Runs a combo box whose entries may be disabled or have tips, and checks the tips, the picking,
 * the place of the open list and the mouse wheel. Some checks go through a log, which a button and
 * a key extend while the script runs, and the others run from the OK handler.
 */
#include "controls/tip_combo_box.h"

#include <gtest/gtest.h>

#include "windows/data_exchange.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/message_loop.h"
#include "windows/window.h"

namespace {

struct Setups : CDialog {
  CLMTipComboBox box;
  OdString log;
  std::function<void()> atEnd = [] {};

  Setups() : CDialog(921) {
    addDialogTemplates(
        "dialog 921 \"Setups\"\ntext \"Setup:\" | combo 5 drawn width 120\nbuttons\n  button 1 \"OK\" | button 6 "
        "\"Log\"");
    on(BN_CLICKED, 6, [this] { log += box.GetWindowText() + L" | "; });
    // "key F1" notes the tip in sight, wherever the focus is.
  }
  BOOL PreTranslateMessage(MSG* message) override {
    if (message->message != WM_KEYDOWN || message->wParam != VK_F1) return CDialog::PreTranslateMessage(message);
    // A tip is a top-level window of its own, so it is looked for there and not among the controls
    // of the dialog. If none is shown, only the bar is logged.
    for (Window* w : topLevelWindows())
      if (w->kind == L"Tip" && w->isShown()) log += w->text();
    log += L" | ";
    return TRUE;
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, box); }
  BOOL OnInitDialog() override {
    CDialog::OnInitDialog();
    // The entries differ on purpose: 0 is short, 1 is too long for the box, 2 gets disabled and 3
    // gets a tip of its own.
    for (const wchar_t* name : {L"Standard", L"Mapping of the land survey", L"Architecture", L"Roads"})
      box.AddString(name);
    box.setItemTip(3, L"Roads and railways");
    box.setItemDisabled(2, true);
    box.SetCurSel(1);
    return TRUE;
  }
  void OnOK() override {
    atEnd();
    CDialog::OnOK();
  }
};

TEST(TipComboBox, ShowsWhatIsTooLongOrHasATip) {
  CLMTipComboBox::setTipDisplayTime(40);
  useVirtualTime(true);  // the tip stays as long as the script takes
  Setups d;
  // Standard fits and has no tip, the long name shows itself in full, and Roads shows the tip set
  // for it. The wait of 60 outlasts the display time of 40, so the next part is empty, and the
  // last one is the text of the box.
  queueWindowLines({L"click 5", L"hover 5 0", L"key F1", L"hover 5 1", L"key F1", L"hover 5 3", L"key F1", L"wait 60",
                    L"key F1", L"click 5 3", L"press 6", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.log, L" | Mapping of the land survey | Roads and railways |  | Roads | ");
  // The setting would otherwise stay on for the tests that follow.
  useVirtualTime(false);
}

TEST(TipComboBox, DisabledEntriesAreNotPicked) {
  Setups d;
  // The click on the disabled entry changes nothing, so the box keeps entry 1 until the second
  // round picks entry 0.
  queueWindowLines({L"click 5", L"click 5 2", L"key Esc", L"press 6", L"click 5", L"click 5 0", L"press 6", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.log, L"Mapping of the land survey | Standard | ");
}

TEST(TipComboBox, TheListMayOpenToTheLeftAndTheWheelSkips) {
  Setups d;
  d.atEnd = [&] {
    const CRect box = d.box.GetWindowRect();
    d.box.SetDroppedWidth(box.Width() + 40);
    // The list is 40 wider than the box. With the right edges aligned all of it sticks out on the
    // left, and centered it is 20 on each side.
    for (auto [align, left] : {std::pair{CLMTipComboBox::kRightEdges, 40}, {CLMTipComboBox::kCentered, 20}}) {
      d.box.setDropAlign(align);
      d.box.ShowDropDown();
      EXPECT_EQ(d.box.list().GetWindowRect().left, box.left - left);
      d.box.ShowDropDown(false);
    }
    const auto turn = [&](int delta) {
      d.box.SendMessage(WM_MOUSEWHEEL, MAKEWPARAM(0, delta));
      return d.box.GetCurSel();
    };
    // From 1 the wheel passes over the disabled 2 to 3, and back again. Once 3 is disabled too,
    // nothing below can be picked and the selection stays.
    EXPECT_EQ(turn(-120), 3);
    EXPECT_EQ(turn(120), 1);
    d.box.setItemDisabled(3, true);
    EXPECT_EQ(turn(-120), 1);
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

}  // namespace
