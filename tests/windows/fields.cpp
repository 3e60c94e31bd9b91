// One row tells all about a field of a dialog.
#include "windows/fields.h"

#include "../editor/command_line.h"
#include "windows/controls.h"
#include "windows/data_exchange.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"
#include "windows/tab_dialog.h"

namespace {

constexpr Text badRows{0, L"Rows: 1 to 100."}, badOffset{0, L"The offset is a distance."},
    evenNeeded{0, L"An even number, please."};

struct Kept {
  int* place;
  void recall(int& value) const { value = *place; }
  void keep(int value) const { *place = value; }
};

struct FieldDialog final : CKvUiDialog {
  int rows = 2, method = 1, side = 2;
  double offset = 1.23456789;
  bool turned = true;

  explicit FieldDialog(int& kept) : CKvUiDialog(926) {
    addDialogTemplates(
        "dialog 926 \"Fields\"\ntext \"Rows\" | edit 5\ntext \"Offset\" | edit 6\ncombo 7\ncheck 8 \"Turn\"\nradio 9 "
        "\"Left\" "
        "| radio 10 \"Middle\" | radio 11 \"Right\"\nbuttons\n  button 1 \"OK\" default | button 2 \"Cancel\"");
    const auto isEven = [](int value) { return value % 2 == 0; };
    field(5, rows, count(1, 100).where(isEven, evenNeeded), badRows, Kept{&kept});
    field(6, offset, distance(), badOffset);
    field(7, method);
    field(8, turned, VariableValue{L"ORTHOMODE"});
    field({9, 10, 11}, side);
  }
  BOOL OnInitDialog() override {
    for (const wchar_t* method : {L"Fill", L"Fit"}) item<CComboBox>(7).AddString(method);
    return CKvUiDialog::OnInitDialog();
  }
};

using Fields = CommandLine;

TEST_F(Fields, AreShownCheckedReadAndKept) {
  int kept = 6;
  FieldDialog d(kept);
  queueWindowLines({L"show", L"enter 5 7", L"ok", L"ok", L"enter 5 101", L"ok", L"ok", L"enter 5 x", L"ok", L"ok",
                    L"enter 5 8", L"choose 7 Fill", L"tick 8 on", L"press Left", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.rows, 8);
  EXPECT_EQ(kept, 8);
  EXPECT_EQ(d.method, 0);
  EXPECT_EQ(d.side, 0);
  EXPECT_EQ(d.offset, 1.23456789);  // nobody typed the rounded one
  EXPECT_EQ(shortVariable(L"ORTHOMODE"), 1);
  for (const wchar_t* text : {L"= 6", L"An even number, please.", L"Rows: 1 to 100."})
    EXPECT_TRUE(wasShown(text)) << utf8(shown);
}

TEST_F(Fields, StayWhenTheDialogIsCancelled) {
  int kept = 6;
  FieldDialog d(kept);
  queueWindowLines({L"enter 5 8", L"tick 8 on", L"cancel"});
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  EXPECT_EQ(kept, 6);
  EXPECT_EQ(shortVariable(L"ORTHOMODE"), 0);
}

struct RowsPage final : CKvUiTabChildDialog {
  int rows = 1, kept = 3;
  RowsPage() { field(5, rows, count(1, 9), badRows, Kept{&kept}); }
};

struct PagesDialog final : CKvUiTabMainDialog {
  CPwUiTab tab;
  RowsPage first, second;
  bool isTwice = false;
  PagesDialog() : CKvUiTabMainDialog(932) {
    addDialogTemplates(
        "dialog 932 \"Pages\"\ntabs 4 width 200 height 100\ncheck 6 \"Twice\"\nbuttons\n  button 1 \"OK\"\n"
        "dialog 933 \"\" child\nedit 5");
    SetDialogName(L"pages_test");
    field(6, isTwice, DialogValue{L"Twice"});
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 4, tab); }
  BOOL OnInitDialog() override {
    CKvUiTabMainDialog::OnInitDialog();
    SetTarnTabPointer(&tab);
    AddTab(0, L"First", 933, first);
    AddTab(1, L"Second", 933, second);
    StartWithTab();
    return TRUE;
  }
};

TEST_F(Fields, OfPagesAreKeptWhenAllAreGood) {
  PagesDialog d;
  queueWindowLines({L"enter 5 12", L"choose 4 Second", L"enter 5 7", L"ok", L"ok", L"enter 5 4", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK) << utf8(shown);
  EXPECT_EQ(d.first.kept, 4);
  EXPECT_EQ(d.second.kept, 7);
}

TEST_F(Fields, TheDialogKeepsValuesAndThePageForTheNextRun) {
  queueWindowLines({L"choose 4 Second", L"tick 6 on", L"ok"});
  EXPECT_EQ(PagesDialog().DoModal(), IDOK);
  PagesDialog again;
  queueWindowLines({L"enter 5 8", L"ok"});
  EXPECT_EQ(again.DoModal(), IDOK) << utf8(shown);
  EXPECT_EQ(again.second.rows, 8);
  EXPECT_TRUE(again.isTwice);
}

}  // namespace
