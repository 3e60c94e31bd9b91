/*
 * Puts number fields with different limits into a dialog, together with the arrows that step two
 * of them, and checks how values are corrected, refused and shown. Some checks run as soon as the
 * start values are set, before the script types anything. The rest look at the final values and at
 * what the script has shown on the way.
 */
#include "controls/value_edits.h"

#include "../editor/command_line.h"
#include "core/variables.h"
#include "windows/data_exchange.h"
#include "windows/dialog_script.h"
#include "windows/dialog_template.h"
#include "windows/host_dialog.h"

namespace {

struct ValueDialog final : CKvUiDialog {
  CKvUiDimPlusdblEdit size;
  CKvUiDimAbsdblEdit gap;
  CKvUiDimdoubleSpin arrows;
  IntegerRangeEdit points{2, 10};
  CKvUiIntegerSpin pointArrows;
  CKvUiDimCoefdblEdit factor{false};
  std::function<void()> begin = [] {};

  ValueDialog() : CKvUiDialog(925) {
    addDialogTemplates(
        "dialog 925 \"Values\"\ntext \"Size\" | edit 5 | spin 6\ntext \"Gap\" | edit 7\ntext \"Points\" | edit 8 | "
        "spin "
        "9\ntext \"Factor\" | edit 10\nbuttons\n  button 1 \"OK\" | button 2 \"Cancel\"");
  }
  void DoDataExchange(CDataExchange& dx) override {
    DDX_Control(dx, 5, size);
    DDX_Control(dx, 6, arrows);
    DDX_Control(dx, 7, gap);
    DDX_Control(dx, 8, points);
    DDX_Control(dx, 9, pointArrows);
    DDX_Control(dx, 10, factor);
  }
  BOOL OnInitDialog() override {
    CKvUiDialog::OnInitDialog();
    // The call above attaches the controls, so they can be paired and filled only from here on.
    arrows.setBuddyEdit(&size);
    pointArrows.setBuddyEdit(&points);
    size.setValue(0.001);
    // This value and the next two break the rules on purpose: the gap becomes 0, the points stop
    // at their upper limit of 10, and the factor loses its sign.
    gap.setValue(-3);
    points.setValue(99);
    factor.setValue(-2);
    begin();
    return TRUE;
  }
};

struct ValueEdits : CommandLine {
  // Keeps trailing zeros, on which expected texts such as 2.0000 depend.
  const TemporaryVariable allZeros{L"DIMZIN", 0};
};

TEST_F(ValueEdits, KeepTheirRules) {
  ValueDialog d;
  d.begin = [&] {
    EXPECT_EQ(d.gap.getValue(), 0);
    EXPECT_EQ(d.points.getValue(), 10);
    EXPECT_EQ(d.factor.GetWindowText(), L"2.0000");
    // The first step goes from 0.001 to 0.0005. The second would reach 0 and is refused.
    d.size.stepValue(-0.0005);
    d.size.stepValue(-0.0005);  // 0 is not more than 0
    EXPECT_DOUBLE_EQ(d.size.getValue(), 0.0005);
  };
  // One arrow takes the size from 0.0005 to 0.0010, the other the points from 10 to 9. The gap
  // does not accept -1, so the points are entered again after it has been given 2.
  queueWindowLines({L"click 6 0", L"show 5", L"click 9 1", L"show 8", L"enter 5 1.123456", L"enter 7 -1", L"enter 8 4",
                    L"show 7", L"enter 7 2", L"enter 8 4", L"ok"});
  EXPECT_EQ(d.DoModal(), IDOK);
  EXPECT_DOUBLE_EQ(d.size.getValue(), 1.123456);
  EXPECT_EQ(d.gap.getValue(), 2);
  EXPECT_TRUE(wasShown(L"= 0.0010")) << utf8(shown);
  EXPECT_TRUE(wasShown(L"= 9")) << utf8(shown);
  EXPECT_TRUE(wasShown(L"= -1")) << utf8(shown);  // the wrong value holds the user there
}

TEST_F(ValueEdits, ShowWhatThePrecisionWouldHide) {
  ValueDialog d;
  d.begin = [&] {
    // Four places are the least that is shown here. Further digits appear as far as the sixth
    // place, so 1.1234567 is rounded to 1.123457.
    const std::pair<double, const wchar_t*> cases[] = {
        {1.25, L"1.2500"}, {1.123456, L"1.123456"}, {1.1234567, L"1.123457"}, {1.12345, L"1.12345"}};
    for (const auto& [value, text] : cases) {
      d.size.setValue(value);
      EXPECT_EQ(d.size.GetWindowText(), text);
    }
    // Even with no decimal places asked for, 2.5 is not rounded, while 3 needs none.
    const TemporaryVariable whole(L"LUPREC", 0);
    d.size.setValue(2.5);
    EXPECT_EQ(d.size.GetWindowText(), L"2.5");
    d.size.setValue(3);
    EXPECT_EQ(d.size.GetWindowText(), L"3");
  };
  queueWindowLines({L"ok"});
  d.DoModal();
}

}  // namespace
