// What dialogs observe, in order, while a script works on them like a user.
#include <gtest/gtest.h>

#include <thread>

#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/file_dialog.h"
#include "windows/list_view.h"
#include "windows/main_window.h"
#include "windows/message_box.h"
#include "windows/message_loop.h"
#include "windows/notification.h"
#include "windows/tab_dialog.h"
#include "windows/user_input.h"
#include "windows/window.h"

namespace {

// A global, because printText is a plain function pointer and what is put there can't capture
// anything.
OdString printed;  // by the driver

// Before each test of this fixture the templates 901 to 906 are registered and whatever the script
// driver prints is led into a string. A test then queues lines, opens a dialog with DoModal, which
// works through them, and compares what the dialog logged, returned or printed. The former output
// function is put back afterwards, so other tests print as usual.
class Dialogs : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(addDialogTemplates(R"(
dialog 901 "Scale"
text "&Factor:" | edit 10
text "&Unit:"   | combo 11
check 12 "&Keep" | radio 13 "Up" | radio 14 "Down" start | radio 15 "Left"
table 16 lines 3
buttons
  button 1 "OK" default | button 2 "Cancel"
dialog 902 "Pages" resizable
tabs 20
edit 21
buttons
  button 1 "OK" | button 2 "Cancel"
dialog 903 "Page"
text "&Name:" | edit 30
dialog 904 "Order"
list 40 lines 3
button 41 "&Down"
button 42 "D&elete"
buttons
  button 1 "OK" default | button 2 "Cancel"
dialog 905 "Tools"
columns
  rows
    button 51 "A"
    button 52 "B"
  rows
    button 53 "C"
    button 54 "D"
dialog 906 "Mixed"
edit 61 | edit 62 words
buttons
  button 1 "OK" default
)"),
              L"");
    printed.clear();
    old_ = std::exchange(printText, [](const wchar_t* text) { printed += text; });
  }
  void TearDown() override { printText = old_; }
  void (*old_)(const wchar_t*) = nullptr;
};

// Writes down what it is told, in order, so that a test can compare the whole course. Factor and
// unit go into the controls at the start and come back with OK; after Cancel they are as before.
struct ScaleDialog : CDialog {
  std::vector<OdString> log;
  double factor = 2;
  OdString unit = L"mm";
  bool refuseZero = false;

  ScaleDialog() : CDialog(901) {
    on(EN_KILLFOCUS, 10, &ScaleDialog::factorLeft);
    // The codes appear in the log as numbers: 7 is the list opening, 8 closing, 9 a choice
    // accepted, 10 a choice given up and 1 the selection changed. The text is read at that moment,
    // which shows when the field takes on the new entry.
    for (int code : {CBN_DROPDOWN, CBN_SELENDOK, CBN_CLOSEUP, CBN_SELCHANGE, CBN_SELENDCANCEL})
      on(code, 11, [this, code] { log.push_back(formatText(L"combo %d %s", code, GetDlgItemText(11))); });
    on(BN_CLICKED, {12, 13, 14, 15}, [this](int id) { log.push_back(formatText(L"click %d", id)); });
    on(LVN_ITEMCHANGED, 16, [this](Notification& n) {
      // The same notification also comes when a row loses its selection; only the row that gains
      // it is of interest.
      if (n.newState & LVIS_SELECTED) log.push_back(formatText(L"row %d", n.item));
    });
  }
  // The focus has already moved on when this is called, so GetFocus tells where to; 0 stands for
  // no window at all. With refuseZero a "0" calls the focus back into the field.
  void factorLeft() {
    CWnd* next = GetFocus();
    log.push_back(formatText(L"left for %d", next ? next->GetDlgCtrlID() : 0));
    if (refuseZero && GetDlgItemText(10) == L"0") item<CEdit>(10).SetFocus();
  }
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Text(dx, 10, factor);
    DDX_CBString(dx, 11, unit);
  }
  int OnCreate() override {
    // The count is 0 because the window is created before the controls in it.
    log.push_back(formatText(L"create with %d controls", children().size()));
    return CDialog::OnCreate();
  }
  BOOL OnInitDialog() override {
    // The entries have to be there before the base class puts the values into the controls, so
    // that "mm" meets its entry in the list.
    for (const wchar_t* unit : {L"mm", L"cm", L"m"}) item<CComboBox>(11).AddString(unit);
    auto& table = item<CListCtrl>(16);
    table.AddColumn(L"Layer");
    for (int i = 0; i < 5; ++i) table.AddRow({formatText(L"Layer %d", i)});
    return CDialog::OnInitDialog();
  }
  void OnShowWindow(BOOL on) override { log.push_back(on ? L"shown" : L"hidden"); }
  BOOL DestroyWindow() override {
    // Logged before the base call, while the combo can still be asked for its text.
    log.push_back(L"destroyed with " + GetDlgItemText(11));
    return CDialog::DestroyWindow();
  }
};

using Log = std::vector<OdString>;

TEST_F(Dialogs, ReportEverythingInOrder) {
  ScaleDialog d;
  // The script may name a field by its label or its id: "Factor" is edit 10. Alt+K ticks "Keep",
  // and "layer 3" finds the row "Layer 3" in spite of the small letter.
  queueWindowLines(
      {L"enter Factor 0.5", L"choose 11 cm", L"key Alt+K", L"press 15", L"press 14", L"click 16 \"layer 3\"", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  // The list closes before the choice is reported, and by then the field shows it.
  EXPECT_EQ(d.log,
            (Log{L"create with 0 controls", L"shown", L"left for 11", L"combo 7 mm", L"combo 9 cm", L"combo 8 cm",
                 L"combo 1 cm", L"click 12", L"click 15", L"click 14", L"row 3", L"hidden", L"destroyed with cm"}));
  EXPECT_EQ(d.factor, 0.5);
  EXPECT_EQ(d.unit, L"cm");
}

// Also when it doesn't say whose it is.
TEST_F(Dialogs, OneOpenedFromAnotherHoldsThatBack) {
  // Knows the outer dialog just to look at it. The question has to be asked during OnInitDialog,
  // when the inner one is open and the outer one should already be disabled.
  struct Inner : ScaleDialog {
    const CWnd& outer;
    bool wasOuterFree = true;
    explicit Inner(const CWnd& outer) : outer(outer) {}
    BOOL OnInitDialog() override {
      wasOuterFree = outer.IsWindowEnabled();
      return ScaleDialog::OnInitDialog();
    }
  };
  struct Outer : ScaleDialog {
    Inner inner{*this};
    Outer() {
      on(BN_CLICKED, 15, [this] { inner.DoModal(); });
    }
  } outer;
  // The first "cancel" closes the inner dialog, the second the outer one.
  queueWindowLines({L"press 15", L"cancel", L"cancel"});
  outer.DoModal();
  EXPECT_FALSE(outer.inner.wasOuterFree);
}

// Fast hands type on while another window opens or closes: Enter there would answer what nobody has read yet, or repeat
// the last command. What is typed into a field may have begun before its dialog came.
TEST_F(Dialogs, KeysAreForTheWindowThatHadTheKeyboard) {
  // Posts a key together with the window that had the keyboard when it was pressed, which need not
  // be the one that will read it.
  const auto type = [](int key, HWND window, bool isRepeated = false) {
    postTyped({WM_KEYDOWN, key, 0, 0, window, isRepeated});
  };
  struct Inner : ScaleDialog {
    std::function<void(HWND)> opened;
    BOOL OnInitDialog() override {
      opened(m_hWnd);
      return ScaleDialog::OnInitDialog();
    }
  };
  struct Outer : ScaleDialog {
    Inner inner;
    Outer() {
      on(BN_CLICKED, 15, [this] {
        // The click left the focus on button 15. It is moved to the field beforehand, so that the
        // 7 typed after the inner dialog has closed lands there.
        item<CEdit>(10).SetFocus();
        inner.DoModal();
      });
    }
  } outer;
  // Stands in the command line to show that none of the typed keys ends up there.
  CEdit line;
  line.Create(L"Edit", L"", WS_CHILD | WS_VISIBLE, {}, commandLineWindow(), 1);
  // The keys are posted before the inner dialog reads any. It drops the Enter meant for the outer
  // one, but takes the digits, whoever had the keyboard: 1, 2 and 5 make 125. The first Enter of
  // its own closes it, the two after that belong to a window that is gone and must not close the
  // outer one. That gets 7 and its own Enter.
  outer.inner.opened = [&](HWND inner) {
    type(VK_RETURN, outer.m_hWnd);  // twice by habit
    type('1', mainFrame()->m_hWnd);
    type('2', outer.m_hWnd);
    type('5', inner);
    type(VK_RETURN, inner);
    type(VK_RETURN, inner, true);  // held down a little longer
    type(VK_RETURN, inner);        // pressed once more while the dialog still showed
    type('7', outer.m_hWnd);
    type(VK_RETURN, outer.m_hWnd);
  };
  queueWindowLines({L"press 15"});
  EXPECT_EQ(outer.DoModal(), IDOK);
  EXPECT_EQ(outer.inner.factor, 125);
  EXPECT_EQ(outer.factor, 7);
  EXPECT_EQ(line.GetWindowText(), L"");
}

// On many keyboards it types a comma, which would make two numbers of one.
TEST_F(Dialogs, TheNumberPadTypesAPointExceptIntoWords) {
  struct Mixed : CDialog {
    OdString number, words;
    Mixed() : CDialog(906) {}
    void DoDataExchange(CDataExchange& dx) override {
      DDX_Text(dx, 61, number);
      DDX_Text(dx, 62, words);
    }
    BOOL OnInitDialog() override {
      // The letter is what the keyboard layout makes of the key, here a comma for VK_DECIMAL, as
      // on many keyboards.
      const auto type = [this](int key, wchar_t letter = 0) { postTyped({WM_KEYDOWN, key, letter, 0, m_hWnd, false}); };
      // The same four keys twice: Tab goes from the number to the field for words, and Enter
      // closes the dialog. The values are kept as strings, so the test sees the very character
      // that was typed.
      for (int next : {VK_TAB, VK_RETURN}) {
        type('1');
        type(VK_DECIMAL, L',');
        type('5');
        type(next);
      }
      return CDialog::OnInitDialog();
    }
  } dialog;
  queueWindowLines({L"show"});
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.number, L"1.5");
  EXPECT_EQ(dialog.words, L"1,5");
}

// "Save changes?" may come while the next command is typed, fast or slowly: its N must not discard the drawing, nor its
// Enter save it.
TEST_F(Dialogs, QuestionsAreAnsweredByWhoeverHasChosen) {
  // Runs a question and types into it. The typing is put off until the question is open, so
  // windowWithKeyboard() then names the window that has the keyboard at that moment. If the keys
  // don't decide, the script cancels after 400 ms, so IDCANCEL is what remains when the typing was
  // not taken for an answer.
  const auto answered = [](UINT message, int held, std::string_view typed) {
    runLater([=] {
      for (char c : typed) postTyped({message, c, 0, held, windowWithKeyboard(), false});
    });
    queueWindowLines({L"wait 400", L"cancel"});
    return KvUiMessageBox(L"Plan", L"Save changes to it?", MB_YESNOCANCEL, {L"Save", L"Don't save", true});
  };
  useVirtualTime(true);
  // The characters are used as key codes: ' is 0x27, the right arrow, and & is 0x26, the up arrow.
  // Letters, even with Tab and Enter after them, may be a command in the making and must not give
  // Yes or No.
  for (const char* word : {"N", "D", "LINE", "NN", " \r", "NEW\r", "LIN\t\r", "LIN\t\t\r", "''\r", "&&\r"})
    EXPECT_EQ(answered(WM_KEYDOWN, 0, word), IDCANCEL) << word;
  // With Alt a letter is meant for a button: N for No and D for the caption "Don't save".
  for (const char* letter : {"N", "D"}) EXPECT_EQ(answered(WM_SYSKEYDOWN, MOD_ALT, letter), IDNO) << letter;
  // % is 0x25, the left arrow. Enter alone takes the first button, and Left can go no further from
  // there. In the last case Tab goes one on, the first Left comes back, the second stays, and
  // Space presses "Save".
  for (const char* keys : {"\r", "%%%\r", "\t%% "}) EXPECT_EQ(answered(WM_KEYDOWN, 0, keys), IDYES) << keys;
  useVirtualTime(false);
}

TEST_F(Dialogs, AHandlerKeepsTheFocusAndTheClickIsLost) {
  ScaleDialog d;
  d.refuseZero = true;
  // The first "ok" moves the focus to button 1, the handler calls it back because of the 0, and
  // the click has no effect. With 3 in the field the second one goes through. Both leave the field
  // for button 1, hence the count of 2.
  queueWindowLines({L"enter 10 0", L"ok", L"show 10", L"enter 10 3", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.factor, 3);
  EXPECT_EQ(std::count(d.log.begin(), d.log.end(), L"left for 1"), 2);
}

TEST_F(Dialogs, BadInputIsToldAndLosesNothing) {
  ScaleDialog d;
  // Both ways to press OK fail on "abc" and leave the dialog open. "show 10" then prints the
  // field, which still holds the text, and after Cancel the factor is the 2 it began with.
  queueWindowLines({L"enter 10 abc", L"ok", L"press OK", L"show 10", L"cancel"});
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  EXPECT_NE(printed.find(L"Please enter a number."), printed.npos);
  EXPECT_NE(printed.find(L"= abc"), printed.npos);
  EXPECT_EQ(d.factor, 2);
}

TEST_F(Dialogs, KeysWorkLikeTheMouse) {
  ScaleDialog d;
  // 7 replaces the selected 2, Tab and Down turn "mm" into "cm", and Space ticks the check box.
  // Enter is pressed from a radio button, so it goes to the default button.
  queueWindowLines(
      {L"key 7", L"key Tab", L"key Down", L"key Tab", L"key Space", L"key Tab", L"key Down", L"key Enter"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.factor, 7);  // the first field is selected when the dialog opens
  EXPECT_EQ(d.unit, L"cm");
  EXPECT_EQ(std::count(d.log.begin(), d.log.end(), L"click 12"), 1);
}

// A button that can go no further hands the keys on, but not to its neighbor.
TEST_F(Dialogs, EnterPressesNoButtonThatNobodyChose) {
  struct Order : CDialog {
    int deleted = 0;
    Order() : CDialog(904) {
      // The button disables itself while it has the focus. The Enter that follows must go to OK
      // and not to "Delete", the next control.
      on(BN_CLICKED, 41, [this] { EnableItems({41}, false); });
      on(BN_CLICKED, 42, [this] { ++deleted; });
    }
  } d;
  queueWindowLines({L"press 41", L"key Enter"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.deleted, 0);
}

TEST_F(Dialogs, ArrowsGoToTheButtonThatLiesThere) {
  struct Tools : CDialog {
    std::vector<int> pressed;
    Tools() : CDialog(905) {
      on(BN_CLICKED, {51, 52, 53, 54}, [this](int id) { pressed.push_back(id); });
    }
  } d;
  // A stands above B on the left, C above D on the right. From A, Right goes to C and Down to D.
  // There is nothing to the right of D, so that key changes nothing, and Left goes to B: 51, 53,
  // 54, 52.
  queueWindowLines({L"press 51", L"key Right", L"key Space", L"key Down", L"key Space", L"key Right", L"key Left",
                    L"key Space", L"cancel"});
  d.DoModal();
  EXPECT_EQ(d.pressed, (std::vector<int>{51, 53, 54, 52}));
}

// Delete, for instance, while its list is filled anew.
TEST_F(Dialogs, AButtonDisabledForAMomentKeepsTheFocus) {
  struct Order : CDialog {
    int deleted = 0;
    Order() : CDialog(904) {
      on(BN_CLICKED, 42, [this] {
        ++deleted;
        EnableItems({42}, false);
        EnableItems({42}, true);
      });
    }
  } d;
  // Space has no target of its own, so the second deletion proves that the button got the focus
  // back, or kept it, after it was disabled and enabled in its handler.
  queueWindowLines({L"press 42", L"key Space", L"ok"});
  d.DoModal();
  EXPECT_EQ(d.deleted, 2);
}

TEST_F(Dialogs, WhatCannotBeDoneIsSaid) {
  struct Case {
    const wchar_t *line, *fault;
  };
  for (const Case& c : {Case{L"press 99", L"no control 99"},
                        {L"press 12", L"disabled"},
                        {L"press 13", L"hidden"},
                        {L"choose 11 km", L"no entry \"km\""},
                        {L"enter 14 x", L"does not accept text"},
                        {L"LINE", L"is not a button or an action"}}) {
    struct Closed : ScaleDialog {
      BOOL OnInitDialog() override {
        ScaleDialog::OnInitDialog();
        // Done after the base class has set up the controls, so that the cases for 12 and 13 meet
        // one disabled and one hidden control.
        EnableItems({12}, false);
        ShowItems({13}, false);
        return TRUE;
      }
    } d;
    // Emptied for each case, or the message of an earlier one could pass for this one. The count
    // of failures runs on over the whole program and is therefore compared with its value before.
    printed.clear();
    const int before = failedActions();
    queueWindowLines({c.line, L"cancel"});
    d.DoModal();
    EXPECT_NE(printed.find(c.fault), printed.npos) << utf8(c.line) << utf8(printed);
    EXPECT_GT(failedActions(), before);
  }
}

TEST_F(Dialogs, WithoutAnswersTheyAreCancelled) {
  ScaleDialog d;
  // With nothing queued, a dialog ends as cancelled, a Yes/No question as No and a mere notice as
  // OK. A template number that doesn't exist gives -1, since no dialog could be made.
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  EXPECT_EQ(KvUiMessageBox(L"Layers", L"Delete?", MB_YESNO), IDNO);
  EXPECT_EQ(KvUiMessageBox(L"Layers", L"Done", MB_OK), IDOK);
  EXPECT_NE(printed.find(L"[Layers] Delete? (Yes, No)"), printed.npos);
  EXPECT_EQ(CDialog(12345).DoModal(), -1);
}

TEST_F(Dialogs, QuestionsAreAnsweredByTheirVerbsAndByYesAndNo) {
  const auto answered = [](const wchar_t* line) {
    queueWindowLines({line});
    return KvUiMessageBox(L"Plan", L"It exists. Replace it?", MB_YESNO, {L"Replace", L"Don't replace"});
  };
  // The caption, the plain Yes and Alt with the letter of either are the same answer; so are their
  // counterparts, and "Don't" is enough for "Don't replace".
  for (const wchar_t* line : {L"Replace", L"Yes", L"key Alt+R", L"key Alt+Y"})
    EXPECT_EQ(answered(line), IDYES) << utf8(line);
  for (const wchar_t* line : {L"Don't", L"press No", L"key Alt+D", L"key Alt+N"})
    EXPECT_EQ(answered(line), IDNO) << utf8(line);
  useVirtualTime(true);
  for (const auto& [letter, answer] : {std::pair{L"key R", IDYES}, {L"key D", IDNO}, {L"key N", IDNO}}) {
    // A letter without Alt counts once the question has stood there for a while. The test with
    // "Save changes?" shows the opposite: typed at once, N and D decide nothing.
    queueWindowLines({L"wait 700", letter});  // the user has seen the question
    EXPECT_EQ(KvUiMessageBox(L"Plan", L"It exists. Replace it?", MB_YESNO, {L"Replace", L"Don't replace"}), answer);
  }
  useVirtualTime(false);
}

// The log belongs to the dialog that holds the pages. Both pages and the dialog write into the
// same one, which is how their order among each other can be seen.
struct Page : CKvUiTabChildDialog {
  Log& log;
  OdString name;
  bool stays = false;
  Page(Log& log, const wchar_t* name) : log(log), name(name) {}
  BOOL OnInitDialog() override {
    log.push_back(name + L" made");
    return CKvUiTabChildDialog::OnInitDialog();
  }
  // False keeps the page in front, and the change of tabs is off.
  bool OnTabChanging() override {
    log.push_back(name + L" left?");
    return !stays;
  }
  void OnTabActivation(bool on) override { log.push_back(name + (on ? L" on" : L" off")); }
  void OnMainDialogOK() override { log.push_back(name + L" ok"); }
};

struct Pages : CKvUiTabMainDialog {
  // Declared before the pages, which hold a reference to it, and so also destroyed after them.
  Log log;
  CKvUiTab tab;
  Page first{log, L"A"}, second{log, L"B"};
  Pages() : CKvUiTabMainDialog(902) {
    on(TCN_SELCHANGING, 20, [this] { log.push_back(L"changing"); });
    on(TCN_SELCHANGE, 20, [this] { log.push_back(L"changed"); });
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 20, tab); }
  BOOL OnInitDialog() override {
    // The base class comes first: its data exchange ties the member to control 20, and the pages
    // can be added only to a tab control that exists. Both pages are made before the first one is
    // activated.
    CKvUiTabMainDialog::OnInitDialog();
    SetTarnTabPointer(&tab);
    AddTab(0, L"First", 903, first);
    AddTab(1, L"Second", 903, second);
    SetActiveTab(0);
    return TRUE;
  }
};

TEST_F(Dialogs, PagesAreAskedAndTold) {
  Pages d;
  // The page in front is asked between "changing" and "changed", goes off, and the other comes on.
  // OK reaches both pages, also the one that isn't showing.
  queueWindowLines({L"enter Name walls", L"choose 20 Second", L"enter Name doors", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.log, (Log{L"A made", L"B made", L"A on", L"changing", L"A left?", L"A off", L"B on", L"changed", L"A ok",
                        L"B ok"}));

  Pages stays;
  stays.first.stays = true;
  // Chosen by index this time, so 1 is the second tab. The first page refuses: the log ends with
  // the question, and Cancel adds nothing for the pages.
  queueWindowLines({L"choose 20 1", L"cancel"});
  EXPECT_EQ(stays.DoModal(), IDCANCEL);
  EXPECT_EQ(stays.log.back(), L"A left?");
}

// A dialog whose button picks in the drawing.
struct PickDialog : CKvUiDialog {
  bool cancels, finished = false, restored = false;
  explicit PickDialog(bool cancels) : CKvUiDialog(901), cancels(cancels) { on(BN_CLICKED, 13, &PickDialog::pick); }
  // The dialog hides for the time of the pick. When it is completed, the window is back with the
  // focus on the button that started it, and the handler goes on. When it is cancelled, the dialog
  // closes by way of OnCancel, and finished stays false.
  void pick() {
    BeginEditorCommand();
    EXPECT_FALSE(IsWindowVisible());
    if (cancels) return CancelEditorCommand();
    CompleteEditorCommand();
    EXPECT_TRUE(IsWindowVisible());
    EXPECT_EQ(GetFocus()->GetDlgCtrlID(), 13);
    finished = true;
  }
  void OnCancel() override {
    restored = true;
    CKvUiDialog::OnCancel();
  }
};

TEST_F(Dialogs, StepAsideForAPick) {
  PickDialog given(false), cancelled(true);
  queueWindowLines({L"press 13", L"cancel"});
  given.DoModal();
  EXPECT_TRUE(given.finished && !given.EditorCommandCancelled());
  // No "cancel" in the script: the cancelled pick closes the dialog itself. As both dialogs end
  // with IDCANCEL, EditorCommandCancelled is what tells the two apart.
  queueWindowLines({L"press 13"});
  EXPECT_EQ(cancelled.DoModal(), IDCANCEL);
  EXPECT_TRUE(cancelled.restored && cancelled.EditorCommandCancelled());
}

TEST_F(Dialogs, ControlsFollowTheSizeAndItIsKept) {
  struct Sized : Pages {
    CRect before, after;
    BOOL OnInitDialog() override {
      // Named before the base class sets the dialog up, because the size is kept under this name.
      SetDialogName(L"Sized");
      Pages::OnInitDialog();
      // The field takes 50 percent of what the window gains in width, so 100 more make it 50
      // wider. Button 1 moves along with the whole gain in both directions.
      StretchControlX(21, 50);
      MoveControlXY(1, 100, 100);
      before = GetDlgItem(21)->GetWindowRect();
      return TRUE;
    }
    void OnOK() override {
      const CRect r = GetWindowRect();
      SetWindowPos(r.left, r.top, r.Width() + 100, r.Height() + 40);
      after = GetDlgItem(21)->GetWindowRect();
      // Stores the enlarged window under the name, where another dialog called "Sized" finds it as
      // "bounds".
      StorePixelData();
      Pages::OnOK();
    }
  } d;
  queueWindowLines({L"ok"});
  d.DoModal();
  EXPECT_EQ(d.after.Width(), d.before.Width() + 50);
  Sized again;
  OdString bounds;
  again.SetDialogName(L"Sized");
  EXPECT_TRUE(again.GetDialogData(L"bounds", bounds));
  // Left by a smaller dialog of the same name: buttons would lie beyond the edge.
  again.SetDialogData(L"bounds", L"10,10,60,40");
  queueWindowLines({L"ok"});
  again.DoModal();
  EXPECT_EQ(again.after.Width(), d.after.Width());
}

TEST_F(Dialogs, KeepRoomForAllThatIsInThem) {  // also when another one of the same name was smaller
  struct Files : CKvUiNavDialog {
    Files() { SetDialogName(L"Files"); }
    int width = 0;
    void OnCancel() override {
      // Measured before the base call closes the window. The usual width is the measure for the
      // second dialog, whose stored bounds are just 200 wide.
      width = GetWindowRect().Width();
      CKvUiNavDialog::OnCancel();
    }
  } usual, later;
  queueWindowLines({L"cancel"});
  usual.DoModal();
  later.SetDialogData(L"Bounds", L"0,0,200,100");
  queueWindowLines({L"cancel"});
  later.DoModal();
  EXPECT_EQ(later.width, usual.width);
}

TEST(Timers, FireInOrderWhenTimePasses) {
  struct Clock : CWnd {
    Log log;
    void OnTimer(uintptr_t id) override {
      log.push_back(formatText(L"%d at %d", int(id), int(GetTickCount() - start)));
      // The second timer stops itself at 300, or it would fire again at 600 and 900. The first one
      // goes on and fires at 500 and 1000; 1500 lies beyond the 1100 that pass.
      if (id == 2) KillTimer(2);
    }
    DWORD start = 0;
  } clock;
  useVirtualTime(true);
  clock.Create(L"", L"", 0, {0, 0, 10, 10}, nullptr, 0);
  clock.start = GetTickCount();
  clock.SetTimer(1, 500);
  clock.SetTimer(2, 300);
  // A hot key has an id as well, but it isn't a timer, so no 7 may turn up in the log.
  clock.RegisterHotKey(7, MOD_ALT | MOD_SHIFT, 'K');
  advanceTime(1100);
  useVirtualTime(false);
  EXPECT_EQ(clock.log, (Log{L"2 at 300", L"1 at 500", L"1 at 1000"}));
}

// A worker reports to its progress window, which reads no answers meanwhile, and waits for its decision.
TEST_F(Dialogs, WorkersReachTheirWindow) {
  struct Progress : CDialog {
    std::thread worker;
    int sum = 0;
    Progress() : CDialog(903) {
      // Runs in the thread of the window while the worker waits in SendMessage, so the sum needs
      // no lock. The worker gets it back as the result: 1, 3, 6, 10.
      onMessage(WM_USER + 100, [this](WPARAM part, LPARAM) { return sum += int(part); });
      onMessage(WM_USER + 101, [this] { EndDialog(sum); });
    }
    // Without this the dialog would be cancelled at once, as no answers are queued for it.
    bool isBusy() const override { return true; }
    BOOL OnInitDialog() override {
      // Started here because the window now exists. The worker gets just the handle and speaks to
      // the dialog through messages, not through its members.
      worker = std::thread([window = m_hWnd] {
        int sum = 0;
        for (int part = 1; part <= 4; ++part) sum = int(::SendMessage(window, WM_USER + 100, WPARAM(part)));
        // Posted, not sent, so the worker can end without waiting for the dialog to close.
        if (sum == 10) ::PostMessage(window, WM_USER + 101);
      });
      return CDialog::OnInitDialog();
    }
  } d;
  EXPECT_EQ(d.DoModal(), 10);
  // A thread that is still joinable when it is destroyed ends the program, so this comes before
  // the dialog goes.
  d.worker.join();
}

// A failure in a dialog ends what opened it, and the windows below can be used again. Others are told, no more.
TEST_F(Dialogs, AFailureHoldsNothingUp) {
  struct Broken : ScaleDialog {
    Broken() {
      on(BN_CLICKED, 15, [] { throw std::runtime_error("no unit"); });
    }
  } broken;
  Log told;
  onHandlerException = [&](const OdString& reason) { told.push_back(reason); };
  queueWindowLines({L"press 15"});
  // The exception passes through DoModal to the caller. On its way the main window has to be
  // enabled again and the dialog taken off the list of modal ones. As the caller gets it,
  // onHandlerException hears nothing.
  EXPECT_THROW(broken.DoModal(), std::runtime_error);
  EXPECT_TRUE(mainFrame()->IsWindowEnabled());
  EXPECT_TRUE(modalWindows().empty());
  EXPECT_EQ(told, Log());
  bool goesOn = false;
  // A task has no caller to catch its exception. It is reported through onHandlerException
  // instead, and the next task still gets its turn.
  runLater([] { throw OdError(eOnLockedLayer); });
  runLater([&] { goesOn = true; });
  pumpWaitingMessages();
  EXPECT_TRUE(goesOn);
  EXPECT_EQ(told, Log{L"an object lies on a locked layer"});
  // The handler refers to a local variable and must be gone before the test returns.
  onHandlerException = {};
}

// Every control of every dialog has its place inside the window, and the window fits on a screen.
TEST(Templates, LeaveRoomForEverything) {
  for (int number : dialogTemplateNumbers()) {
    const auto plan = dialogTemplate(number);
    ASSERT_TRUE(plan) << number;
    const DialogLayout layout = layOut(*plan, CFont());
    EXPECT_LE(layout.size.cx, 1100) << "dialog " << number;
    EXPECT_LE(layout.size.cy, 760) << "dialog " << number;
    std::set<int> ids;
    for (size_t i = 0; i < layout.controls.size(); ++i) {
      const int id = layout.controls[i]->id;
      // Texts and the like that nobody asks for share ids such as 0 or 0xFFFF, so these may
      // repeat. For the others insert() tells whether the id is new.
      const bool isNew = id <= 0 || id == 0xFFFF || ids.insert(id).second;
      EXPECT_TRUE(isNew) << "dialog " << number << ", control " << id << " stands there twice";
      // The part of a control inside the window equals the whole control just when nothing of it
      // sticks out.
      EXPECT_EQ(layout.places[i].Intersect({0, 0, layout.size.cx, layout.size.cy}), layout.places[i])
          << "dialog " << number << ", control " << id << " reaches over the edge";
    }
  }
}

// Alt and a letter reach one control.
TEST(Templates, UseEachLetterOnce) {
  const std::set<int> exceptions{512, 15842};  // shows one of two groups; has more boxes than letters
  for (int number : dialogTemplateNumbers()) {
    std::map<wchar_t, OdString> captions;
    const auto plan = dialogTemplate(number);
    const DialogLayout layout = layOut(*plan, CFont());
    for (const TemplateItem* control : layout.controls) {
      // The caption of an edit field is its content, where an & marks no letter. A 0 stands for no
      // letter.
      const wchar_t letter = control->windowKind == L"Edit" ? 0 : mnemonicOf(control->caption);
      if (!letter || exceptions.contains(number)) continue;
      // If the letter is taken, emplace changes nothing and returns the earlier entry, so the
      // message can name both captions.
      const auto [other, isNew] = captions.emplace(letter, control->caption);
      EXPECT_TRUE(isNew) << "dialog " << number << ": " << utf8(other->second) << " and " << utf8(control->caption);
    }
  }
}

}  // namespace
