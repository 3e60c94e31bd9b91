// Windows that ask for one thing: files, colours, pages of a wizard, entries of a menu.
#include <gtest/gtest.h>

#include "core/path.h"
#include "core/write_file.h"
#include "windows/choice_box.h"
#include "windows/color_combo_box.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"
#include "windows/menu.h"
#include "windows/notification.h"
#include "windows/property_sheet.h"
#include "windows/property_tree.h"
#include "windows/tree_view.h"

namespace {

TEST(FileDialog, GivesWholeNames) {
  const OdString folder = makeTemporaryFile(L"files");
  // The temporary file just provides an unused name: it is removed so that a folder can take its
  // place.
  ASSERT_TRUE(removeFile(folder) && createFolder(folder + L"\\sub") && writeFile(folder + L"\\old.dxf", "x"));
  // Queues the answers before the window opens, since the call returns when it has closed. The
  // chosen files come back relative to the folder, each followed by a space, and "none" stands for
  // any status but RTNORM.
  const auto choose = [&](std::initializer_list<std::wstring_view> lines, int flags) {
    OdResBufList files;
    queueWindowLines(lines);
    const HostStatus status = kvedGetFileNavDialog(L"Files", folder + L"\\", L"dxf;dwg", L"", flags, files);
    OdString all;
    for (const OdResBuf& file : files) all += relativePath(folder, file.text()) + L" ";
    return status == RTNORM ? all : OdString(L"none");
  };
  // The missing name raises a message that has to be answered before the window goes on. OLD then
  // finds old.dxf regardless of case, keeps the case as typed and gets its extension.
  EXPECT_EQ(choose({L"enter \"File name\" missing", L"ok", L"press OK", L"enter \"File name\" OLD", L"ok"}, 0),
            L".\\OLD.dxf ");
  EXPECT_EQ(choose({L"cancel"}, 0), L"none");
  // Nothing called new exists, so the first extension of the list, dxf, is added.
  EXPECT_EQ(choose({L"enter 12 new", L"ok"}, kNewFile), L".\\new.dxf ");
  // An existing file raises a question, and No leads back to the window instead of ending it. The
  // name of a folder opens that folder, and an extension typed from the list is kept.
  EXPECT_EQ(choose({L"enter 12 old", L"ok", L"press No", L"enter 12 sub", L"ok", L"enter 12 x.dwg", L"ok"}, kNewFile),
            L".\\sub\\x.dwg ");
  EXPECT_EQ(choose({L"double 11 sub/", L"enter 12 y", L"ok"}, kNewFile), L".\\sub\\y.dxf ");
  EXPECT_EQ(choose({L"enter 12 sub", L"ok"}, kFolderOnly), L".\\sub ");
  // With nothing typed, the folder that was entered is the answer.
  EXPECT_EQ(choose({L"double 11 sub/", L"ok"}, kFolderOnly), L".\\sub ");
  EXPECT_EQ(choose({L"enter 12 old.dxf;old.dxf", L"ok"}, kSeveralFiles), L".\\old.dxf .\\old.dxf ");
  ASSERT_TRUE(writeFile(folder + L"\\plan.dxf", "x"));
  // Ctrl+A takes the files but not the folder sub, which is listed too.
  EXPECT_EQ(choose({L"click 11 old.dxf", L"key Ctrl+A", L"ok"}, kSeveralFiles), L".\\old.dxf .\\plan.dxf ");
  ASSERT_TRUE(writeFile(folder + L"\\part.dwg", "x"));
  EXPECT_EQ(choose({L"enter 12 part", L"ok"}, 0), L".\\part.dwg ") << "the extension that is there";
  ASSERT_TRUE(removeFile(folder + L"\\part.dwg") && writeFile(folder + L"\\sub\\far.dxf", "x"));
  EXPECT_EQ(choose({L"enter 15 sub", L"ok", L"click 11 0", L"ok"}, 0), L".\\sub\\far.dxf ") << "goes where it is typed";
  // The click on the heading reverses the order of the files, so plan comes before old. The folder
  // sub still holds row 0, and row 1 is plan.
  EXPECT_EQ(choose({L"click 11 column Name", L"click 11 1", L"ok"}, 0), L".\\plan.dxf ") << "folders stay first";
  ASSERT_TRUE(writeFile(folder + L"\\sub\\far10.dxf", "x") && writeFile(folder + L"\\sub\\far9.dxf", "x"));
  EXPECT_EQ(choose({L"enter 15 sub", L"ok", L"click 11 1", L"ok"}, 0), L".\\sub\\far9.dxf ") << "9 before 10";
  ASSERT_TRUE(writeFile(folder + L"\\far; old.dxf", "x"));
  EXPECT_EQ(choose({L"click 11 \"far; old.dxf\"", L"ok"}, kSeveralFiles), L".\\far; old.dxf ") << "one file";
  // A semicolon separates names, as in the test with old.dxf twice, but a name that exists as a
  // whole, here with its extension added, is taken undivided.
  EXPECT_EQ(choose({L"enter 12 \"far; old\"", L"ok"}, kSeveralFiles), L".\\far; old.dxf ");
}

// A page that logs what the wizard calls on it, with its template number. All pages write to one
// log, which shows the order across pages; the log must outlive them, as they hold a reference.
struct Step : CPropertyPage {
  std::vector<OdString>& log;
  // Handed back by OnWizardNext(): 0 goes on to the following page, the number of a template leads
  // to that page.
  int next = 0;
  Step(std::vector<OdString>& log, int number) : CPropertyPage(number), log(log) {}
  void note(const wchar_t* what) { log.push_back(formatText(L"%d %s", templateNumber(), what)); }
  int OnWizardNext() override {
    note(L"next");
    return next;
  }
  bool OnKillActive() override {
    note(L"left");
    return CPropertyPage::OnKillActive();
  }
  bool OnSetActive() override {
    note(L"shown");
    return true;
  }
};

TEST(Wizard, PagesDecideWhereItGoes) {
  ASSERT_EQ(addDialogTemplates("dialog 911 \"A\"\nedit 5\ndialog 912 \"B\"\nedit 5\ndialog 913 \"C\"\nedit 5"), L"");
  std::vector<OdString> log;
  Step a(log, 911), b(log, 912), c(log, 913);
  // Next on the first page leaps over 912.
  a.next = 913;
  CPropertySheet wizard(L"Wizard");
  wizard.SetWizardMode();
  for (Step* page : {&a, &b, &c}) wizard.AddPage(*page);
  queueWindowLines({L"press \"Next >\"", L"press \"< Back\"", L"press Finish", L"press \"Next >\"", L"press Finish"});
  EXPECT_EQ(wizard.DoModal(), ID_WIZFINISH);
  // Back from 913 shows 912, the page before it in the order of adding, though the wizard came
  // from 911. Finish on 912 leaves no trace, since it works on the last page alone. Back and the
  // final Finish log "left" without "next".
  EXPECT_EQ(log, (std::vector<OdString>{L"911 shown", L"911 next", L"911 left", L"913 shown", L"913 left", L"912 shown",
                                        L"912 next", L"912 left", L"913 shown", L"913 left"}));
}

TEST(ColorList, OtherColorsAreChosenBeforeTheParentHears) {
  ASSERT_EQ(addDialogTemplates("dialog 914 \"Colors\"\ncombo 5\nbuttons\n  button 1 \"OK\""), L"");
  struct Colors : CDialog {
    CKvUiTrueColorComboBox list;
    std::vector<OdString> log;
    Colors() : CDialog(914) {
      on(CBN_SELCHANGE, 5, [this] { log.push_back(list.GetCurrentItemColor().colorNameForDisplay()); });
    }
    void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
    BOOL OnInitDialog() override {
      // First, because this runs DoDataExchange(), which ties list to the combo box. Before that
      // there is nothing to select in.
      CDialog::OnInitDialog();
      list.SetCurSel(list.FindItemByColor(OdCmEntityColor::fromIndex(1)));
      return TRUE;
    }
  } d;
  // 300 is out of range for a part of a colour, so a message appears and the colour window stays
  // open for 1,2,3. The second visit is cancelled and must not be logged.
  queueWindowLines({L"choose 5 \"Select color...\"", L"enter 11 1,2,300", L"ok", L"press OK", L"enter 11 1,2,3", L"ok",
                    L"choose 5 \"Select color...\"", L"cancel", L"choose 5 ByLayer", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  // Red, selected while the dialog was set up, is absent: a selection made by code isn't reported
  // to the parent.
  EXPECT_EQ(d.log, (std::vector<OdString>{L"1,2,3", L"ByLayer"}));
  ASSERT_EQ(kvuiGetColors().size(), 1u);
}

TEST(ColorList, DigitsChooseTheColorOfThatNumber) {
  ASSERT_EQ(addDialogTemplates("dialog 915 \"Colors\"\ncombo 5\nbuttons\n  button 1 \"OK\""), L"");
  struct Colors : CDialog {
    CKvUiTrueColorComboBox list;
    int chosen = 0, added = 0;
    Colors() : CDialog(915) {
      on(CBN_SELCHANGE, 5, [this] { chosen = list.GetCurrentItemColor().colorIndex(); });
    }
    void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, list); }
    BOOL OnInitDialog() override {
      CDialog::OnInitDialog();
      const int before = list.GetCount();
      // The digits follow each other at once and build one number: 1, then 12, then 120. The steps
      // in between may select something, but must not leave an entry behind.
      for (wchar_t digit : {L'1', L'2', L'0'}) list.SendMessage(WM_CHAR, WPARAM(digit));
      added = list.GetCount() - before;
      return TRUE;
    }
  } d;
  queueWindowLines({L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.chosen, 120);
  EXPECT_EQ(d.added, 1);  // not one for 12, too
}

TEST(PropertyTree, RowsReportToTheOwner) {
  ASSERT_EQ(
      addDialogTemplates("dialog 916 \"Tool\"\narea PropertyTree 5 width 320 height 130\nbuttons\n  button 1 \"OK\""),
      L"");
  struct Tool : CDialog {
    CPropTree tree;
    std::vector<OdString> log;
    Tool() : CDialog(916) {
      // An edit row reports when the focus leaves it, so the log gets the finished "Gate" once and
      // not a line for each letter.
      on(EN_KILLFOCUS, 101, [this] { log.push_back(tree.GetDlgItemText(101)); });
      on(CBN_SELCHANGE, {102, 109},
         [this](int id) { log.push_back(formatText(L"%d %s", id, tree.GetDlgItemText(id))); });
    }
    void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 5, tree); }
    BOOL OnInitDialog() override {
      CDialog::OnInitDialog();
      tree.AddCategory(L"General");
      tree.AddEdit(101, L"Name", L"Door");
      tree.AddCombo(102, L"Layer", {L"0", L"Walls"});
      tree.AddCategory(L"Looks");
      // Six rows as filler push the colour row below the 130 high area, so choosing in it needs
      // scrolling.
      for (int id = 103; id < 109; ++id) tree.AddText(id, formatText(L"Row %d", id), L"fixed");
      tree.AddRow<CKvUiTrueColorComboBox>(109, L"Color");
      return TRUE;
    }
  } d;
  // The last row lies out of sight at first.
  queueWindowLines({L"enter 101 Gate", L"choose 102 Walls", L"choose 109 Red", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.log, (std::vector<OdString>{L"Gate", L"102 Walls", L"109 Red"}));
}

TEST(Lists, EntriesAreReachedAndTicked) {
  ASSERT_EQ(addDialogTemplates(
                "dialog 917 \"Lists\"\ntree 5 lines 3 checks\ntable 6 lines 3\nedit 7 lines 3\nbutton 1 \"OK\""),
            L"");
  struct Lists : CDialog {
    HTREEITEM leaf = nullptr;
    std::vector<OdString> log;
    Lists() : CDialog(917) {
      on(TVN_SELCHANGED, 5, [this](Notification& n) { log.push_back(item<CTreeCtrl>(5).GetItemText(n.treeItem)); });
      // Without text the editing was given up. The result decides whether the new text is kept,
      // and an empty one is refused; the pointer is tested before its first character is read.
      on(LVN_ENDLABELEDIT, 6, [this](Notification& n) {
        log.push_back(n.text ? n.text : L"given up");
        n.result = n.text && *n.text;
      });
    }
    BOOL OnInitDialog() override {
      CTreeCtrl& tree = item<CTreeCtrl>(5);
      // Leaf sits two levels down in branches that nobody opened, so the script has to reach it
      // through its parents.
      leaf = tree.InsertItem(L"Leaf", tree.InsertItem(L"Twig", tree.InsertItem(L"Branch")));
      CListCtrl& table = item<CListCtrl>(6);
      table.SetExtendedStyle(LVS_EX_CHECKBOXES);
      table.ModifyStyle(0, LVS_EDITLABELS);
      table.AddColumn(L"Name");
      // Nine rows in a table of three lines: rows 7 and 8, which the script uses, lie out of sight
      // at first.
      for (int i = 0; i < 9; ++i) table.AddRow({formatText(L"Row %d", i)});
      return CDialog::OnInitDialog();
    }
    void OnOK() override {
      // Read before CDialog::OnOK() ends the dialog. The expected 110 means that leaf and row 7
      // are ticked and row 8 is not.
      log.push_back(formatText(L"%d%d%d", item<CTreeCtrl>(5).GetCheck(leaf), item<CListCtrl>(6).GetCheck(7),
                               item<CListCtrl>(6).GetCheck(8)));
      log.push_back(item<CListCtrl>(6).GetItemText(8, 0));
      log.push_back(GetDlgItemText(7));
      CDialog::OnOK();
    }
  } d;
  // F2 edits row 8 twice. Enter keeps the w, while Esc gives up the x, so the text read at the end
  // is still w. The \n in the last entry becomes a line break, which the edit box returns as \r\n.
  queueWindowLines({L"choose 5 Leaf", L"tick 5 Leaf on", L"tick 6 7 on", L"tick 6 \"Row 8\" off", L"click 6 8",
                    L"key F2", L"key W", L"key Enter", L"key F2", L"key X", L"key Esc", L"enter 7 a\\nb", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.log, (std::vector<OdString>{L"Leaf", L"w", L"given up", L"110", L"w", L"a\r\nb"}));
}

TEST(Menu, TheOwnerHearsAfterwards) {
  ASSERT_EQ(addDialogTemplates("dialog 915 \"Owner\"\nbutton 5 \"Menu\""), L"");
  struct Owner : CDialog {
    std::vector<int> log;
    Owner() : CDialog(915) {
      // Logs what the menu returns and then a 0 to mark the end of this handler. A command logged
      // after that 0 shows that the owner was told when the handler was done, not from within it.
      on(BN_CLICKED, 5, [this] {
        CMenu menu;
        menu.AppendMenu(100, L"&Delete");
        menu.AppendSubMenu(L"Size").AppendMenu(101, L"&Large");
        menu.EnableMenuItem(100, false);
        log.push_back(menu.TrackPopupMenu({10, 10}, this));
        log.push_back(0);
      });
      on(BN_CLICKED, {100, 101}, [this](int id) { log.push_back(id); });
    }
  } d;
  queueWindowLines({L"press 5", L"choose Delete", L"press 5", L"choose Large", L"press 5", L"cancel", L"press 5",
                    L"key Down", L"key Enter", L"press 5", L"key D", L"key Esc", L"close"});
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  // Large gives 101, 0, 101: returned, handler done, command heard. Delete is disabled, so
  // choosing it, or typing D and then Esc, gives 0, 0 as a cancelled menu does. Down passes over
  // it too, so Enter arrives at Large.
  EXPECT_EQ(d.log, (std::vector<int>{0, 0, 101, 0, 101, 0, 0, 101, 0, 101, 0, 0}));
}

TEST(Menu, LettersReachNames) {
  CMenu menu;
  int command = 0;
  for (const wchar_t* name : {L"Radius", L"Table height", L"Table style", L"Area"}) menu.AppendName(++command, name);
  queueWindowLines({L"key T", L"key T", L"key Enter"});
  // The first T selects "Table height" and the second moves on to "Table style", the third name.
  // As two names share the letter, Enter has to confirm. There is no owner here, so the return
  // value is all that tells.
  EXPECT_EQ(menu.TrackPopupMenu({}, nullptr), 3);
  queueWindowLines({L"key A"});  // the only one
  EXPECT_EQ(menu.TrackPopupMenu({}, nullptr), 4);
}

TEST(ChoiceBox, AnswersAreCounted) {
  // Returns how the box was closed together with the index of the chosen entry, counted from 0, or
  // -1 if none was chosen.
  const auto ask = [](std::initializer_list<std::wstring_view> lines, bool canCancel = true) {
    CKvSelectMessageboxDlg box;
    box.SetWarnningText(L"Redefine the block?");
    box.AddSelectedItem(L"Redefine", L"All references change");
    box.AddSelectedItem(L"Keep the old one");
    // An empty text takes the Cancel button away. Esc must still close the box as cancelled.
    if (!canCancel) box.SetCancelButtonText(L"");
    queueWindowLines(lines);
    const int result = box.DoModal();
    return std::pair(result, box.SelectResult());
  };
  EXPECT_EQ(ask({L"press \"Keep the old one\""}), std::pair(int(IDOK), 1));
  EXPECT_EQ(ask({L"press Cancel"}), std::pair(int(IDCANCEL), -1));
  EXPECT_EQ(ask({L"key Esc"}, false), std::pair(int(IDCANCEL), -1));
  EXPECT_EQ(ask({L"key Enter"}), std::pair(int(IDOK), 0)) << "the first one is recommended";
}

}  // namespace
