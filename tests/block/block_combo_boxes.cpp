/*
 * Drives two block combos in a small scripted dialog and checks which list entry and which block
 * record they end up with. Style hosts the combos and runs a test's atStart once they have
 * windows, and its atEnd before OK closes the dialog. BlockComboBoxes fills the drawing with
 * blocks that the lists should offer or leave out. A test sets its hooks first and then calls run,
 * which queues the user's input and returns when the dialog has ended.
 */
#include "block/block_combo_boxes.h"

#include "../editor/command_line.h"
#include "annotation/annotative.h"
#include "block/standard_blocks.h"
#include "database/block_record.h"
#include "editor/current_space.h"
#include "prompts/block_names.h"
#include "windows/data_exchange.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"

namespace {

struct Style : CDialog {
  CKvUiCmdArrowHeadComboBox arrow;
  CKvUiCmdPredefBlockCombo content;
  // Both start as empty lambdas, since calling an unset std::function would throw and some tests
  // set just one.
  std::function<void()> atStart = [] {}, atEnd = [] {};
  int arrowChanges = 0;

  Style() : CDialog(923) {
    addDialogTemplates(
        "dialog 923 \"Style\"\ntext \"Arrow:\" | combo 5 drawn width 160\ntext \"Content:\" | combo 6 drawn width 160\n"
        "buttons\n  button 1 \"OK\"");
    on(CBN_SELCHANGE, 5, [this] { ++arrowChanges; });
  }
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Control(dx, 5, arrow);
    DDX_Control(dx, 6, content);
  }
  BOOL OnInitDialog() override {
    // The base call runs the data exchange that attaches the combos to their windows, so
    // selections have to come after it.
    CDialog::OnInitDialog();
    arrow.selectArrowByName(L"");
    content.selectBlock(L"_DetailCallout");
    atStart();
    return TRUE;
  }
  void OnOK() override {
    atEnd();
    CDialog::OnOK();
  }
  void run(std::initializer_list<std::wstring_view> lines) {
    queueWindowLines(lines);
    DoModal();
  }
};

struct BlockComboBoxes : CommandLine {
  BlockComboBoxes() {
    for (const wchar_t* name : {L"Door", L"Dot", L"*U", L"_Oblique"}) add(name);
    const auto sizedOnPaper = open<OdDbBlockTableRecord>(add(L"Chair"), OdDb::kForWrite);
    query<OdDbAnnotativeObjectPE>(sizedOnPaper.get())->setAnnotative(sizedOnPaper.get(), true);
  }
  OdDbObjectId add(const wchar_t* name) {
    auto block = std::make_unique<OdDbBlockTableRecord>();
    block->setName(name);
    return document->database()->getBlockTable(OdDb::kForWrite)->add(std::move(block))->objectId();
  }
  bool has(const wchar_t* name) { return databaseHasBlock(name, document->database()); }
};

TEST_F(BlockComboBoxes, ChosenArrowsGetTheirBlocks) {
  Style d;
  d.atStart = [&] {
    EXPECT_TRUE(d.arrow.selectedArrowBlockId().isNull());
    EXPECT_EQ(d.arrow.selectArrowByName(L"_closed"), 2);
    EXPECT_FALSE(has(L"_Closed"));
  };
  d.atEnd = [&] {
    EXPECT_TRUE(has(L"_DatumFilled"));
    EXPECT_EQ(d.arrow.selectedArrowBlockId(), findBlockRecordId(L"_DatumFilled"));
    // Selections made by code in OnInitDialog and atStart do not count as changes; the one counted
    // is the scripted choice.
    EXPECT_EQ(d.arrowChanges, 1);
  };
  d.run({L"choose 5 \"Datum triangle filled\"", L"ok"});
}

TEST_F(BlockComboBoxes, UserBlocksKeepApartFromNamesOfArrows) {
  Style d;
  d.atStart = [&] {
    // -1 says that the list had no such entry, but the block is selected all the same, and the
    // next call finds it at 20 or later, ignoring case.
    EXPECT_EQ(d.arrow.selectArrowByName(L"Dot"), -1);
    EXPECT_EQ(d.arrow.selectedArrowBlockId(), findBlockRecordId(L"Dot"));
    EXPECT_GE(d.arrow.selectArrowByName(L"DOT"), 20);
    d.arrow.selectArrowByName(L"_Dot");
  };
  // The second visit to the list of blocks is cancelled and must keep Door from the first.
  d.atEnd = [&] { EXPECT_EQ(d.arrow.selectedArrowBlockId(), findBlockRecordId(L"Door")); };
  // The list of blocks has neither layouts, nor unnamed blocks, nor arrowheads, nor annotative blocks.
  d.run({L"choose 5 \"User arrow...\"", L"choose 1000 1", L"choose 1000 0", L"ok", L"choose 5 \"User arrow...\"",
         L"cancel", L"ok"});
}

TEST_F(BlockComboBoxes, ThePaletteTakesUserBlocksItself) {
  Style d;
  CString used;
  d.arrow.setPaletteMode([&](const CString& block) { used = block; });
  d.atEnd = [&] {
    EXPECT_EQ(used, L"Dot");
    // The callback gets the name, while the combo stays on the entry chosen in OnInitDialog.
    EXPECT_EQ(d.arrow.GetCurSel(), 0);
    EXPECT_FALSE(d.arrow.SelectOther(20));
  };
  d.run({L"choose 5 \"User arrow...\"", L"choose 1000 Dot", L"ok", L"ok"});
}

TEST_F(BlockComboBoxes, ContentIsACalloutATagOrAUserBlock) {
  Style d;
  d.atEnd = [&] {
    EXPECT_TRUE(has(L"_TagHexagon"));
    EXPECT_EQ(d.content.selectedBlockId(), findBlockRecordId(L"Door"));
    EXPECT_EQ(d.content.selectBlock(L"_TagSlot"), 4);
    EXPECT_EQ(d.content.selectBlock(L"DOOR"), 7);
  };
  d.run({L"choose 6 Hexagon", L"choose 6 \"User block...\"", L"cancel", L"choose 6 \"User block...\"",
         L"choose 1000 Door", L"ok", L"ok"});
}

}  // namespace
