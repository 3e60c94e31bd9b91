/*
 * Drives a list with colored cells inside a small dialog, by scripted clicks and by direct calls,
 * and checks how it selects, colors, sizes and scrolls. Script lines are queued before the dialog
 * is run. Direct checks run from the OK handler, while the control still exists, and what the
 * script causes is gathered in a log that is compared once the dialog has closed.
 */
#include "controls/cell_table.h"

#include <gtest/gtest.h>

#include "windows/data_exchange.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"

namespace {

constexpr COLORREF red = RGB(255, 0, 0), yellow = RGB(255, 255, 0);

struct Mapping : CDialog {
  CLMColorListCtrl list;
  std::function<void()> check;
  bool mayScroll = false;
  OdString log;

  Mapping() : CDialog(920) {
    addDialogTemplates(
        "dialog 920 \"Mapping\"\ntable 5 lines 6 width 400\nbuttons\n  button 1 \"OK\" | button 6 \"Log\"");
    onMessage(CLMColorListCtrl::kSelectsBlock, [this] { log += L"block: "; });
    // A true answer forbids the scrolling, hence the negation.
    onMessage(CLMColorListCtrl::kMayScroll, [this](WPARAM, LPARAM) { return !mayScroll; });
    on(BN_CLICKED, 6, [this] {
      std::vector<CString> texts;
      list.getSelectedCellTexts(texts);
      for (const CString& text : texts) log += text + L" ";
      log += L"| ";
    });
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
  BOOL OnInitDialog() override {
    CDialog::OnInitDialog();
    for (int column = 0; column < 4; ++column) list.AddColumn(formatText(L"Column %d", column), 80);
    for (int row = 0; row < 8; ++row) {
      // Each text is the row followed by the column, so 43 in the log is the cell in row 4 and
      // column 3.
      list.insertRow(row, formatText(L"%d0", row));
      for (int column = 1; column < 4; ++column) list.SetItemText(row, column, formatText(L"%d%d", row, column));
    }
    return TRUE;
  }
  void OnOK() override {
    // Calling an empty std::function would throw, and not every test sets one.
    check ? check() : void();
    CDialog::OnOK();
  }
};

TEST(ColorList, SelectsBlocksOfCells) {
  Mapping d;
  // Row and column follow the control's number 5. From 4 3 to 3 1 the block covers rows 3 to 4 and
  // columns 1 to 3. The right click on 5 0 lies outside it, so that cell alone is selected and
  // becomes the start of the last block.
  queueWindowLines({L"{shift} click 5 3 2", L"press 6",                      // nothing to extend yet
                    L"click 5 4 3", L"{shift} click 5 3 1", L"press 6",      // from the lower right to the upper left
                    L"right 5 3 2", L"press 6", L"right 5 5 0", L"press 6",  // inside the block it stays
                    L"{shift} click 5 5 1", L"press 6", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.log, L"32 | block: 31 32 33 41 42 43 | 31 32 33 41 42 43 | 50 | block: 50 51 | ");
}

TEST(ColorList, ColorsBelongToTheirRows) {
  Mapping d;
  d.check = [&] {
    CLMColorListCtrl& list = d.list;
    list.setCellColors(2, 1, red, yellow);
    // The answer is the second color that the cell had before the call.
    EXPECT_EQ(list.setCellColors(2, 1, red, yellow), yellow);
    // Row 2 moves up to 1 and takes its colors along, while the former row 3, now at 2, has none.
    list.deleteRow(1);
    EXPECT_EQ(list.getCellTextColor(1, 1), red);
    EXPECT_EQ(list.getCellTextColor(2, 1), 0u);
    // Seven rows are left, 0 to 6. Row 7 can be colored in advance and keeps the colors when it is
    // inserted, but 8 is refused.
    EXPECT_EQ(list.setCellColors(7, 0, red, yellow), 0xFFFFFFu);  // the row to come
    EXPECT_EQ(list.setCellColors(8, 0, red, yellow), COLORREF(-1));
    list.insertRow(7, L"new");
    EXPECT_EQ(list.getCellTextColor(7, 0), red);
    // This takes the colors of the cells away too.
    list.clearSelection();
    EXPECT_EQ(list.getCellTextColor(1, 1), 0u);
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

TEST(ColorList, FitsItsLastColumnAndAsksBeforeItScrolls) {
  Mapping d;
  d.check = [&] {
    const int room = d.list.GetClientRect().Width() - 2;
    // The last column gets what the other three leave, but no less than 3, as the next check shows
    // when the first column takes all the room.
    EXPECT_EQ(d.list.GetColumnWidth(3), room - 3 * 80);
    d.list.SetColumnWidth(0, room);
    d.list.UpdateWindow();
    EXPECT_EQ(d.list.GetColumnWidth(3), 3);
    for (bool may : {false, true}) {
      d.mayScroll = may;
      d.list.SendMessage(WM_MOUSEWHEEL, MAKEWPARAM(0, -120));
      EXPECT_EQ(d.list.GetTopIndex() > 0, may);
    }
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

}  // namespace
