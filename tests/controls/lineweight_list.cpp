/*
 * Fills a list of lineweights, each drawn with a sample bar, and checks the thickness of the bars,
 * the texts in both units and the selection by typed characters. The checks run from the OK
 * handler, because they read the painted pixels of a living control.
 */
#include "controls/lineweight_list.h"

#include <gtest/gtest.h>

#include "windows/data_exchange.h"
#include "windows/device_context.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"

namespace {

struct Weights : CDialog {
  CKvLWListBox list;
  std::function<void()> atEnd = [] {};

  Weights() : CDialog(922) {
    addDialogTemplates("dialog 922 \"Lineweight\"\nlist 5 lines 9 width 150 drawn keys\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
  BOOL OnInitDialog() override {
    CDialog::OnInitDialog();
    // Values are hundredths of a millimeter, so 25 is shown as 0.25 mm. The weights 100 and 211
    // end up at the indices 5 and 6.
    for (int value : {-1, -2, 25, 0, 25, 100, 211}) list.addLineweight(value);
    return TRUE;
  }
  void OnOK() override {
    atEnd();
    CDialog::OnOK();
  }
  int barOf(int index) {  // rows that are black in its middle
    const Pixels& p = *list.pixels();
    const CRect r = list.GetItemRect(index);
    int rows = 0;
    // Looks down one column of pixels, 20 from the left, over the full height of the entry.
    for (int y = r.top; y < r.bottom; ++y) rows += (p.at(20, y) & 0xFFFFFF) == 0;
    return rows;
  }
};

TEST(LineweightList, BarsAreAsThickAsTheyShow) {
  Weights d;
  d.atEnd = [&] {
    EXPECT_EQ(d.barOf(5), 1);
    EXPECT_EQ(d.barOf(6), 1);
    for (auto [scale, rows] : {std::pair{4.0, 2}, {5.0, 4}}) {  // 2.98 → 2 and 3.68 → 3 pixels, in pairs
      d.list.displayScale = scale;
      // The count is taken from pixels already painted, so a new scale needs a redraw first.
      d.list.RedrawWindow();
      EXPECT_EQ(d.barOf(6), rows);
    }
    EXPECT_EQ(d.list.getItemText(2), L"Default");
    EXPECT_EQ(d.list.getItemText(4), L"0.25 mm");
    d.list.metricUnits = false;
    // 0.25 / 25.4 is 0.0098, rounded to three places.
    EXPECT_EQ(d.list.getItemText(4), L"0.010\"");
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

TEST(LineweightList, CharactersGoToTheNextEntry) {
  Weights d;
  d.atEnd = [&] { EXPECT_EQ(d.list.GetCurSel(), 0); };
  // Starts at entry 0, and the last B must come back to it from further down, so the search goes
  // on at the top.
  queueWindowLines({L"click 5 0", L"key B", L"key 2", L"key 0", L"key B", L"ok"});
  d.DoModal();
}

}  // namespace
