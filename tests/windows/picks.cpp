// One script answers the dialog, the prompt of its pick button, and the dialog again.
#include <deque>

#include "../editor/command_line.h"
#include "windows/controls.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"
#include "windows/main_window.h"
#include "windows/user_input.h"

namespace {

struct BasePointDialog : CKvUiDialog {
  OdGePoint3d point;
  bool isDoubleClicked = false;
  int picks = 0;
  BasePointDialog() : CKvUiDialog(921) { on(BN_CLICKED, 5, &BasePointDialog::pick); }
  void pick() {
    if (!picks++ && isDoubleClicked)
      for (UINT message : {WM_LBUTTONDBLCLK, WM_LBUTTONUP})
        postFromMouse(GetDlgItem(5)->m_hWnd, message, 0, MAKELPARAM(3, 3), 0);
    BeginEditorCommand();
    const HostStatus status = kvedGetPoint(nullptr, L"\nBase point: ", point);
    if (status == RTCAN) return CancelEditorCommand();
    CompleteEditorCommand();
    SetDlgItemText(6, formatText(L"%g,%g", point.x, point.y));
  }
};

class Picks : public CommandLine {
 protected:
  std::deque<OdString> script;
  void SetUp() override {
    ASSERT_EQ(addDialogTemplates("dialog 921 \"Base point\"\nbutton 5 \"Pick\"\nedit 6\nbuttons\n  button 1 \"OK\""),
              L"");
    const auto next = [this](OdString& line) {
      if (script.empty()) return false;
      line = script.front();
      script.pop_front();
      return true;
    };
    document->input().setSource([this, next] {
      OdString line;
      if (!next(line)) return false;
      document->input().type(line + L"\n");
      return true;
    });
    setScriptLines([next](OdString& line) { return next(line) ? ScriptLine::kLine : ScriptLine::kEnd; });
  }
  void TearDown() override { setScriptLines({}); }
};

TEST_F(Picks, TheDialogComesBackWithThePoint) {
  script = {L"press Pick", L"3,4", L"press Pick", L"@1,0", L"ok"};
  BasePointDialog dialog;
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.point, OdGePoint3d(4, 4, 0));
}

// The second press reached the dialog before it stepped aside.
TEST_F(Picks, ADoubleClickAsksOnce) {
  script = {L"press Pick", L"3,4", L"ok"};
  BasePointDialog dialog;
  dialog.isDoubleClicked = true;
  EXPECT_EQ(dialog.DoModal(), IDOK);
  EXPECT_EQ(dialog.picks, 1);
}

TEST_F(Picks, WithoutAnAnswerThePickEndsTheDialog) {
  script = {L"press Pick"};
  BasePointDialog dialog;
  EXPECT_EQ(dialog.DoModal(), IDCANCEL);
  EXPECT_TRUE(dialog.EditorCommandCancelled());
}

}  // namespace
