// What single controls do with keys and mouse.
#include <gtest/gtest.h>

#include "windows/clipboard.h"
#include "windows/controls.h"
#include "windows/dialog.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/list_view.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/tree_view.h"
#include "windows/window.h"

namespace {

// The tests below share this dialog: a test gives it a few lines of template text, hangs its
// checks on the hooks and then hands a script to answer(). While that runs, prepare fills the
// controls, the script works on them, and atTheEnd reads them before an OK closes the dialog.
// Since the constructor registers number 941 anew, a second dialog is built here only once the
// first one is already open, as the Keys tests do.
struct ControlDialog : CDialog {
  using CDialog::on;
  using CDialog::onMessage;
  std::vector<OdString> log;
  std::function<void(CDialog&)> prepare, atTheEnd;
  // The two buttons are appended here, so that "ok", "cancel" and Enter find something to press
  // whatever controls a test asks for. An empty string from addDialogTemplates means no complaint.
  // It is an EXPECT because the fatal ASSERT macros return, which a constructor can't do with
  // them.
  explicit ControlDialog(const char* controls) : CDialog(941) {
    EXPECT_EQ(addDialogTemplates(std::string("dialog 941 \"Controls\"\n") + controls +
                                 "\nbuttons\n  button 1 \"OK\" default | button 2 \"Cancel\""),
              L"");
  }
  // Turns a notification into a line of the log by way of the given function. The handler keeps a
  // pointer to this dialog, so the dialog has to stay where it was built.
  template <class F>
  void hear(int code, int id, F text) {
    on(code, id, [this, text](Notification& n) { log.push_back(text(n)); });
  }
  // The hook comes before the base class, so entries and texts are in place when that sets up the
  // rest. It runs again at each DoModal, because the controls are new each time.
  BOOL OnInitDialog() override {
    if (prepare) prepare(*this);
    return CDialog::OnInitDialog();
  }
  // Here the controls still exist and can be read; after the base call the dialog is on its way
  // out. A dialog that ends with "cancel" doesn't come through here.
  void OnOK() override {
    if (atTheEnd) atTheEnd(*this);
    CDialog::OnOK();
  }
  // The lines have to be queued first, as DoModal returns only when the dialog is over. The result
  // is the id that closed it, such as IDOK.
  int answer(std::initializer_list<std::wstring_view> lines) {
    queueWindowLines(lines);
    return DoModal();
  }
};

// Three runs of one dialog write into one list. The first two leave "x" and "y" at the end,
// without a change of selection, whether Enter or a click elsewhere follows the typing. The third
// starts at "red": Down, Down and Up report green, blue, green, and the end adds green once more.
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
  // No click comes first: the combo is the first control and has the keyboard from the start.
  EXPECT_EQ(d.answer({L"key Down", L"key Down", L"key Up", L"ok"}), IDOK);
  EXPECT_EQ(seen, (std::vector<OdString>{L"x", L"y", L"green", L"blue", L"green", L"green"}));
}

// Down goes to the first entry that begins with the typed text: "bl" gives "blue". "Blue" already
// is an entry, whatever its case, so Down goes one further, to "brown". Nothing begins with "x",
// which leads to the first entry, "red".
TEST(ComboBox, TypedTextLeadsToTheEntriesThatBeginWithIt) {
  for (const auto& [typed, next] : {std::pair{L"bl", L"blue"}, {L"Blue", L"brown"}, {L"x", L"red"}}) {
    ControlDialog d("combo 5 editable");
    d.prepare = [](CDialog& d) {
      for (const wchar_t* entry : {L"red", L"green", L"blue", L"brown"}) d.item<CComboBox>(5).AddString(entry);
    };
    d.atTheEnd = [&](CDialog& d) { EXPECT_EQ(d.GetDlgItemText(5), next); };
    d.answer({L"enter 5 " + OdString(typed), L"key Down", L"ok"});
  }
}

// Letters without a pause form one beginning: "closed f" passes "Closed" and finds "Closed
// filled". No entry begins with "oo", so there the repeated letter steps through the entries with
// O, from "Closed" over "Oblique" to "Open". "xyz" fits nothing and leaves "Open" chosen.
TEST(ComboBox, LettersTypedSoonAfterOneAnotherAddUp) {
  ControlDialog d("combo 5");
  std::vector<OdString> seen;
  const auto type = [&](CDialog& d, const char* letters) {
    // Sent rather than posted, so the letter has had its effect when the loop goes on, and no time
    // passes between two of them.
    for (const char* c = letters; *c; ++c) d.GetDlgItem(5)->SendMessage(WM_CHAR, WPARAM(*c));
    seen.push_back(d.GetDlgItemText(5));
    // The pause ends the word. Without it "b" would be added to "obl" instead of starting anew and
    // finding "Box".
    advanceTime(1500);
  };
  d.prepare = [](CDialog& d) {
    for (const wchar_t* entry : {L"Box", L"Closed", L"Closed filled", L"Dot", L"Oblique", L"Open", L"Origin"})
      d.item<CComboBox>(5).AddString(entry);
  };
  d.atTheEnd = [&](CDialog& d) {
    for (const char* letters : {"obl", "b", "closed f", "closed", "oo", "op", "xyz"}) type(d, letters);
  };
  // With virtual time the pauses cost nothing and are exact. It is a setting for the whole
  // program, hence switched back before the next test.
  useVirtualTime(true);
  d.answer({L"ok"});
  useVirtualTime(false);
  EXPECT_EQ(seen, (std::vector<OdString>{L"Oblique", L"Box", L"Closed filled", L"Closed", L"Open", L"Open", L"Open"}));
}

TEST(ListBox, TypingChoosesAlsoWhereSeveralCanBeChosen) {
  ControlDialog d("list 5 extended");
  d.prepare = [](CDialog& d) {
    for (const wchar_t* entry : {L"Box", L"Dot", L"Open"}) d.item<CListBox>(5).AddString(entry);
  };
  d.atTheEnd = [&](CDialog& d) {
    // A small letter finds "Dot", the entry with index 1. The list allows several choices, so the
    // result is read as a list of indexes.
    d.GetDlgItem(5)->SendMessage(WM_CHAR, 'd');
    EXPECT_EQ(d.item<CListBox>(5).GetSelItems(), std::vector<int>{1});
  };
  d.answer({L"ok"});
}

// Choosing 30 of 50 entries scrolls the four lines until 30 is the lowest. After refilling, 29 is
// still in view if the list kept its position, and 30 stays where it was. Had the list gone back
// to the top, 29 would now be in the lowest line and 30 below it.
TEST(ListBox, StaysWhereItWasWhenItIsFilledAnew) {
  ControlDialog d("list 5 lines 4");
  const auto fill = [](const CListBox& list) {
    list.ResetContent();
    for (int i = 0; i < 50; ++i) list.AddString(std::to_wstring(i));
  };
  d.atTheEnd = [&](CDialog& dialog) {
    const CListBox& list = dialog.item<CListBox>(5);
    fill(list);
    list.SetCurSel(30);
    const CRect lowest = list.GetItemRect(30);
    fill(list);
    list.SetCurSel(29);
    EXPECT_EQ(list.GetItemRect(30), lowest);
  };
  d.answer({L"ok"});
}

// A program may destroy the edit field inside an editable combo and go on with it as a plain list.
// Choosing, painting and reading the text then have to do without the field.
TEST(ComboBox, TheProgramMayTakeItsFieldAway) {
  ControlDialog d("combo 5 editable");
  OdString shown;
  d.prepare = [](CDialog& d) {
    CComboBox& box = d.item<CComboBox>(5);
    box.AddString(L"red");
    box.AddString(L"green");
    box.edit().DestroyWindow();
    // CBS_DROPDOWNLIST has both low style bits set, so adding it is enough and nothing needs to be
    // removed.
    box.ModifyStyle(0, CBS_DROPDOWNLIST);
    box.SetCurSel(0);
  };
  d.atTheEnd = [&](CDialog& d) { shown = d.GetDlgItemText(5); };
  EXPECT_EQ(d.answer({L"choose 5 green", L"picture /dev/null", L"ok"}), IDOK);
  EXPECT_EQ(shown, L"green");
}

// The field goes from 3 to 5 with two Up keys. The press on the spin and the Down after it have to
// cancel each other for 5 to remain.
TEST(Spin, FollowsTheKeysOfItsField) {
  ControlDialog d("edit 5 | spin 6\nslider 7");
  d.prepare = [](CDialog& d) {
    d.SetDlgItemText(5, L"3");
    // The range has to reach beyond 123, which a slider with the usual 0 to 100 would not accept.
    d.item<CSliderCtrl>(7).SetRange(0, 900);
  };
  int value = 0, slid = 0;
  d.atTheEnd = [&](CDialog& d) {
    value = std::stoi(d.GetDlgItemText(5));
    slid = d.item<CSliderCtrl>(7).GetPos();
  };
  EXPECT_EQ(d.answer({L"key Up", L"key Up", L"press 6", L"key Down", L"enter 7 123", L"ok"}), IDOK);
  EXPECT_EQ(value, 5);
  EXPECT_EQ(slid, 123);
}

// The first change of the text makes 6 the default by its id. Once 6 was pressed, the next change
// merely exchanges the styles of the two buttons, and Enter has to follow these: it presses 7.
// Neither button closes the dialog, so the script ends with "cancel".
TEST(Enter, PressesTheButtonThatLooksLikeTheDefault) {
  ControlDialog d("edit 5\nbutton 6 \"Apply\" | button 7 \"Find\"");
  std::vector<int> pressed;
  d.on(BN_CLICKED, {6, 7}, [&](int id) { pressed.push_back(id); });
  d.on(EN_CHANGE, 5, [&] {
    if (pressed.empty()) return d.SetDefID(6);
    d.item<CButton>(6).SetButtonStyle(BS_PUSHBUTTON);
    d.item<CButton>(7).SetButtonStyle(BS_DEFPUSHBUTTON);
  });
  d.answer({L"key 1", L"key Enter", L"key 2", L"key Enter", L"cancel"});
  EXPECT_EQ(pressed, (std::vector<int>{6, 7}));
}

// Ctrl is held for the click that opens the inner dialog, and GetKeyState is negative while a key
// is down. If it stayed down in there, the letters of "banana" would arrive as shortcuts. The
// inner dialog takes the next lines of the same script, so the first "ok" is its own and the
// second is for the outer one.
TEST(Keys, AreReleasedWhereTheNextWindowAsks) {
  ControlDialog outer("button 5 \"More\"");
  OdString typed;
  outer.on(BN_CLICKED, 5, [&] {
    EXPECT_LT(GetKeyState(VK_CONTROL), 0);
    ControlDialog inner("edit 6");
    inner.atTheEnd = [&](CDialog& d) { typed = d.GetDlgItemText(6); };
    inner.DoModal();
  });
  outer.answer({L"{ctrl} press 5", L"enter 6 banana", L"ok", L"ok"});
  EXPECT_EQ(typed, L"banana");
}

TEST(Keys, TypeNothingWhereTheyHaveOpenedAWindow) {
  ControlDialog outer("edit 5");
  setClipboardText(L"banana");
  // The flag lives in the handler itself, which is why that is mutable. It lets the first change
  // open a window and later ones pass.
  outer.on(EN_CHANGE, 5, [asked = false]() mutable {
    if (!std::exchange(asked, true)) ControlDialog("edit 6").DoModal();
  });
  OdString typed;
  outer.atTheEnd = [&](CDialog& d) { typed = d.GetDlgItemText(5); };
  // Pasting changes the text, and the change opens the inner dialog in the middle of the
  // keystroke. The outer field must end with the pasted word alone, without a "v" from that key or
  // anything of "apple".
  outer.answer({L"key Ctrl+V", L"enter 6 apple", L"ok", L"ok"});
  EXPECT_EQ(typed, L"banana");
}

TEST(Tree, AnItemMayGoWhileItsLabelIsEdited) {
  ControlDialog d("tree 5 labels");
  // The inner call runs first and makes "Branch", whose item is then the parent of "Twig".
  d.prepare = [](CDialog& d) { d.item<CTreeCtrl>(5).InsertItem(L"Twig", d.item<CTreeCtrl>(5).InsertItem(L"Branch")); };
  d.hear(TVN_ENDLABELEDIT, 5, [](const Notification& n) { return n.text ? L"changed" : L"given up"; });
  // The timer starts when editing begins and removes the items 10 ms later, well within the "wait
  // 30" of the script. It is stopped first, so that it fires once. The edit has to end exactly one
  // time, without a text.
  d.onMessage(WM_TIMER, [&](WPARAM, LPARAM) {
    d.KillTimer(1);
    d.item<CTreeCtrl>(5).DeleteAllItems();
  });
  d.on(TVN_BEGINLABELEDIT, 5, [&](Notification&) { d.SetTimer(1, 10); });
  d.answer({L"choose 5 Twig", L"key F2", L"wait 30", L"ok"});
  EXPECT_EQ(d.log, (std::vector<OdString>{L"given up"}));
}

// What the mouse does on lists: headings, widths of columns, texts that are cut off, entries and files dragged.
TEST(Mouse, WorksOnLists) {
  ControlDialog d("table 5 lines 4 width 200 | tree 6 lines 4 width 200");
  d.prepare = [](CDialog& d) {
    CListCtrl& table = d.item<CListCtrl>(5);
    table.AddColumn(L"Name", 60);
    table.AddColumn(L"Type", 60);
    for (const wchar_t* name : {L"Wall", L"A door of solid oak"}) table.AddRow({name});
    d.item<CTreeCtrl>(6).InsertItem(L"Twig", d.item<CTreeCtrl>(6).InsertItem(L"Branch"));
    d.DragAcceptFiles();
  };
  auto& log = d.log;
  d.hear(LVN_COLUMNCLICK, 5, [](const Notification& n) { return formatText(L"heading %d", n.subItem); });
  // Sent by the heading, which is a control of its own with id 0, not by table 5. A result of true
  // refuses the change, so the attempt to make "Type" 100 wide leaves it at 60.
  d.on(HDN_BEGINTRACK, 0, [](Notification& n) { n.result = n.item == 1; });  // the second column keeps its width
  d.hear(LVN_BEGINDRAG, 5, [&](const Notification& n) {
    // With the capture the release of the button comes to the dialog, though the mouse is over the
    // tree by then.
    d.SetCapture();
    return formatText(L"row %d goes", n.item);
  });
  d.onMessage(WM_LBUTTONUP, [&](WPARAM, LPARAM l) {
    CWnd::ReleaseCapture();
    CTreeCtrl& tree = d.item<CTreeCtrl>(6);
    // The point counts from the corner of the dialog, which has the capture. It goes through
    // screen coordinates to those of the tree, where HitTest can use it.
    CPoint p = pointFrom(l);
    d.ClientToScreen(p);
    tree.ScreenToClient(p);
    log.push_back(L"to " + tree.GetItemText(tree.HitTest(p)));
  });
  d.onMessage(WM_DROPFILES, [&](WPARAM, LPARAM l) {
    for (const OdString& path : reinterpret_cast<DroppedFiles*>(l)->paths) log.push_back(path);
  });
  d.atTheEnd = [&](CDialog& d) {
    CListCtrl& table = d.item<CListCtrl>(5);
    log.push_back(formatText(L"%d %d", table.GetColumnWidth(0), table.GetColumnWidth(1)));
    // At a width of 80 the long name in row 1 is cut off and has a tip, while "Wall" fits and
    // gives an empty one. That is why the expected text ends in a comma.
    log.push_back(table.GetToolTip(table.GetSubItemRect(1, 0).CenterPoint()) + L"," +
                  table.GetToolTip(table.GetSubItemRect(0, 0).CenterPoint()));
  };
  // "Name" is made 300 wide in a table of 200, which pushes "Type" out of sight; the click on that
  // heading has to reach it all the same. Afterwards "Name" goes back to 80, the width that the
  // end reads.
  EXPECT_EQ(d.answer({L"click 5 column Type", L"widen 5 Name 80", L"widen 5 Type 100", L"drag 5 Wall to 6 Twig",
                      L"drop /a.dxf \"/b c.png\" to 6", L"click 6 Branch", L"widen 5 Name 300", L"click 5 column Type",
                      L"widen 5 Name 80", L"ok"}),
            IDOK);
  EXPECT_EQ(log, (std::vector<OdString>{L"heading 1", L"row 0 goes", L"to Twig", L"C:\\a.dxf", L"C:\\b c.png",
                                        L"heading 1", L"80 60", L"A door of solid oak,"}));
}

// As when another window was above for a moment: the crosshair was gone until the mouse moved again.
TEST(Mouse, ThatIsBackAtOnceIsThere) {
  ControlDialog d("edit 5");
  d.onMessage(WM_MOUSEMOVE, [&](WPARAM, LPARAM) { d.log.push_back(L"there"); });
  d.onMessage(WM_MOUSELEAVE, [&](WPARAM, LPARAM) { d.log.push_back(L"gone"); });
  d.prepare = [](CDialog& d) {
    d.TrackMouse();
    // A move that belongs to no window: the mouse has left. The next one brings it back before the
    // loop has had a rest, and still "gone" has to come first and "there" last, once each.
    PostMessage(nullptr, WM_MOUSEMOVE, 0, MAKELPARAM(-1, -1));
    d.PostMessage(WM_MOUSEMOVE, 0, MAKELPARAM(1, 1));
  };
  d.answer({L"wait 30", L"ok"});
  EXPECT_EQ(d.log, (std::vector<OdString>{L"gone", L"there"}));
}

TEST(Tabs, CanAllBeReachedAndReadInANarrowRow) {
  ControlDialog d("tabs 5 width 300 height 60");
  const std::vector<OdString> names{L"Model",   L"Ground floor", L"Sections through the whole house and its garden",
                                    L"Details", L"Windows",      L"Roof"};
  d.prepare = [&](CDialog& d) {
    // Inserting at the current count appends, so the index of a tab is its place in names.
    for (const OdString& name : names) d.item<CTabCtrl>(5).InsertItem(d.item<CTabCtrl>(5).GetItemCount(), name);
  };
  std::vector<OdString> tips;
  int chosen = -1;
  d.atTheEnd = [&](CDialog& d) {
    const CTabCtrl& tabs = d.item<CTabCtrl>(5);
    chosen = tabs.GetCurSel();
    // From the last tab back to the first, so that the row has to scroll in between. Each tab must
    // come fully into view, and only the long caption at index 2 is cut off and has a tip.
    for (int i : {5, 2, 0}) {
      const CRect place = tabs.window()->revealItem(i);
      EXPECT_GT(place.Width(), 30);
      EXPECT_LE(place.right, tabs.GetClientRect().right);
      tips.push_back(tabs.GetToolTip(place.CenterPoint()));
    }
  };
  EXPECT_EQ(d.answer({L"click 5 Roof", L"ok"}), IDOK);
  EXPECT_EQ(chosen, 5);
  EXPECT_EQ(tips, (std::vector<OdString>{L"", names[2], L""}));
}

TEST(Mouse, DragsHeadingsToOtherPlaces) {
  ControlDialog d("table 5 lines 4 width 300");
  d.prepare = [](CDialog& d) {
    CListCtrl& table = d.item<CListCtrl>(5);
    table.SetExtendedStyle(LVS_EX_HEADERDRAGDROP);
    for (const wchar_t* name : {L"Name", L"Type", L"Size"}) table.AddColumn(name, 60);
    table.AddRow({L"Wall"});
  };
  d.hear(LVN_COLUMNCLICK, 5, [](const Notification& n) { return formatText(L"heading %d", n.subItem); });
  // The log is captured by itself because the parameter hides the outer dialog and is a plain
  // CDialog without one.
  d.atTheEnd = [&log = d.log](CDialog& d) {
    const CListCtrl& table = d.item<CListCtrl>(5);
    // Asked by column number, not by place. The row now reads Type, Name, Size at 1, 61 and 121,
    // so columns 0, 1 and 2 give 61, 1 and 121.
    for (int column : {0, 1, 2}) log.push_back(formatText(L"%d", table.GetSubItemRect(0, column).left));
  };
  // Just before Size; the columns keep their numbers.
  EXPECT_EQ(d.answer({L"drag 5 column Name to 5 column Size", L"click 5 column Name", L"ok"}), IDOK);
  EXPECT_EQ(d.log, (std::vector<OdString>{L"heading 0", L"61", L"1", L"121"}));
}

// Two quick clicks are two for a window that doesn't know double clicks.
TEST(Window, CountsTwoQuickClicks) {
  struct Counter : CWnd {
    int presses = 0;
    void OnLButtonDown(UINT, CPoint) override { ++presses; }
  } counter;
  ControlDialog d("check 5 \"Tick\"");
  // Made as a child of the dialog with id 7, by which the script finds it. The double click counts
  // two presses and the single one a third.
  d.prepare = [&](CDialog& d) { counter.Create(L"Counter", L"", WS_CHILD | WS_VISIBLE, {0, 0, 20, 20}, &d, 7); };
  EXPECT_EQ(d.answer({L"double 7", L"click 7", L"ok"}), IDOK);
  EXPECT_EQ(counter.presses, 3);
}

TEST(Window, PaintsAgainAfterItFailed) {
  struct Painted : ControlDialog {
    using ControlDialog::ControlDialog;
    int paints = 0;
    bool fails = false;
    void OnPaint() override {
      ++paints;
      // Fails once and clears the flag in the same step, so the next painting goes through.
      if (std::exchange(fails, false)) throw std::runtime_error("no paint");
      ControlDialog::OnPaint();
    }
  } d("edit 6");
  d.atTheEnd = [&d](CDialog&) {
    d.fails = true;
    EXPECT_THROW(d.RedrawWindow(), std::runtime_error);
    // Taken after the failure, which counted as a painting too. A window that still believed
    // itself in the middle of painting would not add one here.
    const int before = d.paints;
    d.RedrawWindow();
    EXPECT_EQ(d.paints, before + 1);
  };
  EXPECT_EQ(d.answer({L"ok"}), IDOK);
}

// A palette that opened right before a dialog is docked while that is open.
TEST(Windows, TakenIntoAnotherWhileADialogIsOpenStayThere) {
  CWnd main, palette;
  for (CWnd* made : {&main, &palette})
    ASSERT_TRUE(made->Create(L"Palette", L"", WS_POPUP | WS_VISIBLE, CRect(0, 0, 90, 90), nullptr, 0));
  activate(palette.window());
  ControlDialog d("edit 5");
  // The palette was active when the dialog opened. When the dialog closes, the keyboard has to go
  // to the window that now holds the palette, and the palette must not return to the top level.
  d.atTheEnd = [&](CDialog&) { palette.window()->setParent(main.window()); };
  EXPECT_EQ(d.answer({L"ok"}), IDOK);
  EXPECT_EQ(std::ranges::count(topLevelWindows(), palette.window()), 0);
  EXPECT_EQ(activeWindow(), main.window());
  palette.DestroyWindow();
  main.DestroyWindow();
}

TEST(Windows, HiddenOnesLeaveTheKeysToWhatLiesBelow) {
  CWnd main, above, highest;
  const auto make = [](CWnd& made, CWnd* owner) {
    return made.Create(L"Dialog", L"", WS_POPUP | WS_VISIBLE, CRect(0, 0, 90, 90), owner, 0);
  };
  ASSERT_TRUE(make(main, nullptr) && make(above, &main) && make(highest, &above));
  activate(highest.window());
  // A chain of owners: main, above, highest. Hiding the middle one doesn't touch the active window
  // on top. When that is hidden as well, the hidden middle one has to be passed over in favor of
  // main.
  above.ShowWindow(SW_HIDE);
  EXPECT_EQ(activeWindow(), highest.window());
  highest.ShowWindow(SW_HIDE);
  EXPECT_EQ(activeWindow(), main.window());
  main.DestroyWindow();
}

}  // namespace
