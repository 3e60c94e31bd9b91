#include "windows/edited_list.h"

#include "../editor/command_line.h"
#include "windows/data_exchange.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"

namespace {

struct LayerDialog final : CKvUiDialog {
  EditedList list;
  std::vector<OdString> log;

  LayerDialog() : CKvUiDialog(927) {
    SetDialogName(L"edited_list_test");
    addDialogTemplates("dialog 927 \"Layers\"\ntable 5 lines 6 width 400\nbuttons\n  button 1 \"OK\"");
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    const auto put = [this](LPARAM row, const OdString& text) {
      log.push_back(formatText(L"%d %s", int(row), text));
      return text != L"bad" && text != L"worse";
    };
    list.AddColumn(L"Name", 100, EditedList::typed(put));
    list.AddColumn(L"On", 50, EditedList::switched(L"yes", L"no", put));
    list.AddColumn(L"Unit", 60, EditedList::chosen({L"mm", L"m"}, put));
    list.AddColumn(L"Type", 60,
                   EditedList::asked(
                       [](OdString& text) {
                         text = L"Dashed";
                         return true;
                       },
                       put));
    list.AddColumn(L"Size", 60);
    list.AddRow({L"Walls", L"yes", L"mm", L"Dot", L"Color 10"}, 0);
    list.AddRow({L"Doors", L"no", L"mm", L"Dot", L"Color 9"}, 1);
    list.AddRow({L"Axes", L"yes", L"m", L"Dot", L"Color 100"}, 2);
    list.KeepWidths();
    return TRUE;
  }
};

using EditedLists = CommandLine;

TEST_F(EditedLists, ChangeAllSelectedRows) {
  LayerDialog d;
  queueWindowLines({L"enter 5 1 0 Gates", L"enter 5 1 0 bad", L"click 5 0 0", L"{shift} click 5 1 0", L"click 5 0 1",
                    L"click 5 0 3", L"click 5 2 2", L"choose mm", L"click 5 2 4", L"show 5", L"ok"});
  d.DoModal();
  const std::vector<OdString> expected{L"1 Gates", L"1 bad", L"0 no", L"1 no", L"0 Dashed", L"1 Dashed", L"2 mm"};
  EXPECT_EQ(d.log, expected);
  for (const wchar_t* row : {L"Walls | no | mm | Dashed", L"Gates | no | mm | Dashed", L"Axes | yes | mm | Dot"})
    EXPECT_TRUE(wasShown(row)) << utf8(shown);
}

TEST_F(EditedLists, AreEditedWithTheKeyboard) {
  LayerDialog d;
  queueWindowLines({L"click 5 1 4", L"key Left", L"key Left", L"key Left", L"key Space", L"key Down", L"key Right",
                    L"key Right", L"key Space", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.log, (std::vector<OdString>{L"1 yes", L"2 Dashed"}));
}

TEST_F(EditedLists, TakeWhatWasTypedWhenTheCellIsLeft) {
  LayerDialog d;
  queueWindowLines(
      {L"click 5 2 0", L"click 5 2 0", L"enter 5 Grid", L"click 5 0 0", L"enter 5 0 0 bad", L"key Esc", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  const std::vector<OdString> expected{L"2 Grid", L"0 bad"};
  EXPECT_EQ(d.log, expected);
}

TEST_F(EditedLists, KeepWhatWasRefusedOpenForCorrection) {
  LayerDialog d;
  queueWindowLines({L"click 5 2 0", L"click 5 2 0", L"enter 5 bad", L"click 5 0 1", L"enter 5 worse", L"press 1",
                    L"enter 5 Grid", L"press 1"});
  EXPECT_EQ(d.DoModal(), IDOK);
  const std::vector<OdString> expected{L"2 bad", L"2 worse", L"2 Grid"};
  EXPECT_EQ(d.log, expected);
}

TEST_F(EditedLists, SortAndKeepTheirWidths) {
  for (int run = 0; run < 2; ++run) {
    LayerDialog d;
    shown.clear();
    queueWindowLines({L"click 5 column Size", L"show 5", L"widen 5 Name 150", L"ok"});
    d.DoModal();
    const size_t doors = shown.find(L"Doors"), walls = shown.find(L"Walls"), axes = shown.find(L"Axes");
    EXPECT_TRUE(doors < walls && walls < axes) << utf8(shown);
  }
  LayerDialog d;
  int width = 0;
  OdString kept;
  EXPECT_TRUE(d.GetDialogData(L"Columns-5", kept)) << "no widths";
  width = int(std::wcstol(kept.c_str(), nullptr, 10));
  EXPECT_EQ(width, 150);
}

}  // namespace
