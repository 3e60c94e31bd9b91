// Dialogs that step aside, grow, and are opened more than once.
#include <gtest/gtest.h>

#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/main_window.h"
#include "windows/message_box.h"
#include "windows/property_sheet.h"
#include "windows/tab_dialog.h"
#include "windows/window.h"

namespace {

class HostDialogs : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(addDialogTemplates(R"(
dialog 931 "Size" resizable
edit 5 lines 3 width 200
buttons
  button 1 "OK" default | button 2 "Cancel"
dialog 932 "Main" resizable
tabs 20
buttons
  button 1 "OK" default | button 2 "Cancel"
dialog 933 "Page" child
text "&Factor:" | edit 30 | button 31 "Pick"
dialog 934 "Large page" child
list 40 lines 20 width 500
dialog 935 "Point"
button 31 "Pick" | button 1 "OK"
)"),
              L"");
  }
};

// The page of a dialog lets the user pick something in the drawing.
struct PickPage : CKvUiTabChildDialog {
  double factor = 1;
  PickPage() {
    on(BN_CLICKED, 31, [this] {
      if (turns) return turnThere();
      BeginEditorCommand();
      EXPECT_FALSE(GetMainDialog()->IsWindowVisible());
      CancelEditorCommand();
    });
  }
  void DoDataExchange(CDataExchange& dx) override { DDX_Text(dx, 30, factor); }
  bool turns = false;
  void turnThere();
};

struct MainDialog : CKvUiTabMainDialog {
  CKvUiTab tab;
  PickPage first;
  CKvUiTabChildDialog second;
  int cancels = 0;
  bool refusesOnce = false;
  MainDialog() : CKvUiTabMainDialog(932) {}
  void DoDataExchange(CDataExchange& dx) override { DDX_Control(dx, 20, tab); }
  BOOL OnInitDialog() override {
    CKvUiTabMainDialog::OnInitDialog();
    SetTarnTabPointer(&tab);
    AddTab(0, L"First", 933, first);
    AddTab(1, L"Second", 934, second);
    SetActiveTab(0);
    return TRUE;
  }
  void OnCancel() override {
    if (++cancels > 1 || !refusesOnce) CKvUiTabMainDialog::OnCancel();
  }
};

void PickPage::turnThere() {
  auto& tab = static_cast<MainDialog*>(GetMainDialog())->tab;
  tab.SetActiveTab(1);
  EXPECT_EQ(GetFocus()->GetDlgCtrlID(), 40);
  tab.SetActiveTab(0);
  EXPECT_EQ(GetFocus()->GetDlgCtrlID(), 30);
}

TEST_F(HostDialogs, ACancelledPickOnAPageEndsTheWholeDialog) {
  MainDialog d;
  queueWindowLines({L"press Pick"});
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  EXPECT_EQ(d.cancels, 1);
  EXPECT_TRUE(d.EditorCommandCancelled());
  EXPECT_TRUE(mainFrame()->IsWindowEnabled());
}

// Not to what follows the page that is left: letters would press buttons there.
TEST_F(HostDialogs, TheFocusGoesAlongToThePageThatIsShown) {
  MainDialog d;
  d.first.turns = true;
  queueWindowLines({L"press Pick", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
}

TEST_F(HostDialogs, OneThatRefusesToBeCancelledComesBack) {
  MainDialog d;
  d.refusesOnce = true;
  queueWindowLines({L"press Pick", L"enter Factor 3", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.first.factor, 3);
}

TEST_F(HostDialogs, TheDialogBelowStepsAsideToo) {
  struct Inner : CKvUiDialog {
    CWnd& below;
    bool cancels;
    Inner(CWnd& below, bool cancels) : CKvUiDialog(935, &below), below(below), cancels(cancels) {
      on(BN_CLICKED, 31, [this] {
        BeginEditorCommand();
        EXPECT_FALSE(IsWindowVisible() || this->below.IsWindowVisible());
        EXPECT_TRUE(mainFrame()->IsWindowEnabled());
        if (this->cancels) return CancelEditorCommand();
        CompleteEditorCommand();
        EXPECT_TRUE(IsWindowVisible() && this->below.IsWindowVisible() && !mainFrame()->IsWindowEnabled());
      });
    }
  };
  struct Outer : CKvUiDialog {
    std::vector<int> results;
    Outer() : CKvUiDialog(931) {
      on(EN_CHANGE, 5, [this] {
        Inner inner(*this, results.size() == 1);
        results.push_back(inner.DoModal());
        EXPECT_TRUE(IsWindowVisible() && IsWindowEnabled() && !mainFrame()->IsWindowEnabled());
        if (inner.EditorCommandCancelled()) EndDialog(IDCANCEL);
      });
    }
  } d;
  queueWindowLines({L"key a", L"press Pick", L"ok", L"key b", L"press Pick"});
  EXPECT_EQ(d.DoModal(), IDCANCEL);
  EXPECT_EQ(d.results, (std::vector<int>{IDOK, IDCANCEL}));
  EXPECT_TRUE(mainFrame()->IsWindowEnabled());
}

TEST_F(HostDialogs, AWizardPageComesBackAfterACancelledPick) {
  struct Step : CPropertyPage {
    bool seen = false;
    Step() : CPropertyPage(933) {
      on(BN_CLICKED, 31, [this] {
        BeginEditorCommand();
        CancelEditorCommand();
        seen = IsWindowVisible();
      });
    }
  } step;
  CPropertySheet wizard(L"Wizard");
  wizard.SetWizardMode();
  wizard.AddPage(step);
  queueWindowLines({L"press Pick", L"press Finish"});
  EXPECT_EQ(wizard.DoModal(), ID_WIZFINISH);
  EXPECT_TRUE(step.seen);
}

TEST_F(HostDialogs, ThePageWithBadInputIsShown) {
  MainDialog d;
  queueWindowLines({L"enter Factor x", L"choose 20 Second", L"ok", L"press OK", L"enter Factor 2", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_EQ(d.first.factor, 2);
}

TEST_F(HostDialogs, AnchorsCountFromTheSizeAtTheStart) {
  struct Sized : MainDialog {
    CRect button;
    int moved = 0;
    void OnInitDialogBegin() override { MoveControlX(1, 100); }
    // Some dialogs run the base twice. The pages widen the dialog after the anchors were set.
    BOOL OnInitDialog() override {
      CKvUiTabMainDialog::OnInitDialog();
      return MainDialog::OnInitDialog();
    }
    void OnOK() override {
      const int before = GetDlgItem(1)->GetWindowRect().left;
      EXPECT_LT(before + 80, GetWindowRect().right);
      const CRect r = GetWindowRect();
      SetWindowPos(r.left, r.top, r.Width() + 100, r.Height());
      moved = GetDlgItem(1)->GetWindowRect().left - before;
      MainDialog::OnOK();
    }
  } d;
  for (int run = 0; run < 2; ++run) {
    queueWindowLines({L"ok"});
    EXPECT_EQ(d.DoModal(), IDOK);
    EXPECT_EQ(d.moved, 100) << "run " << run;
  }
}

TEST_F(HostDialogs, WithoutAnchorsTheContentsFillTheNewSize) {
  struct Sized : CKvUiDialog {
    int grown = 0;
    Sized() : CKvUiDialog(931) {}
    void OnOK() override {
      const CRect r = GetWindowRect(), edit = GetDlgItem(5)->GetWindowRect();
      SetWindowPos(r.left, r.top, r.Width() + 100, r.Height() + 50);
      grown = GetDlgItem(5)->GetWindowRect().Height() - edit.Height();
      CKvUiDialog::OnOK();
    }
  } d;
  queueWindowLines({L"ok"});
  d.DoModal();
  EXPECT_EQ(d.grown, 50);
}

}  // namespace
