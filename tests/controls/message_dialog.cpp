#include "controls/message_dialog.h"

#include <gtest/gtest.h>

#include "windows/driver.h"

namespace {

struct Message : CKvMessageDlg {
  int width = 0, height = 0, okWidth = 0, cancelWidth = 0;
  Message() { addParagraph(L"Purge the layer?", true); }
  void OnPaint() override {
    CKvMessageDlg::OnPaint();
    width = GetClientRect().Width(), height = GetClientRect().Height();
    okWidth = GetDlgItem(IDOK)->GetClientRect().Width(), cancelWidth = GetDlgItem(IDCANCEL)->GetClientRect().Width();
  }
  int answered(std::initializer_list<std::wstring_view> lines) { return answerWindows(lines), DoModal(); }
};

TEST(MessageDialog, IsAsHighAsItsTextAndButtonsNeed) {
  Message plain, withIcon, longer;
  plain.setShowIcon(false);
  EXPECT_EQ(plain.answered({L"ok"}), IDOK);
  EXPECT_EQ(plain.height, 10 + 15 + 10 + 35);
  EXPECT_EQ(plain.okWidth, plain.cancelWidth);
  EXPECT_EQ(withIcon.answered({L"cancel"}), IDCANCEL);
  EXPECT_EQ(withIcon.height, 10 + 15 + 30 + 35);
  longer.addParagraph(L"One line\nand another");
  longer.setOkCaption(L"Purge it and all that is on it");
  EXPECT_EQ(longer.answered({L"close"}), IDCANCEL);
  EXPECT_EQ(longer.height, withIcon.height + 10 + 2 * fontMetrics({12}).height);
  EXPECT_GT(longer.okWidth, longer.cancelWidth);
}

TEST(MessageDialog, IsAsWideAsItsCallerWants) {
  Message narrow;
  narrow.setWidth(300);
  narrow.setShowIcon(false);
  narrow.addParagraph(L"It holds objects that are seen in none of the viewports of this sheet");
  EXPECT_EQ(narrow.answered({L"ok"}), IDOK);
  EXPECT_EQ(narrow.width, 300);
  EXPECT_EQ(narrow.height, 10 + 15 + 10 + 2 * fontMetrics({12}).height + 10 + 35)
      << "the text is broken into two lines";
}

TEST(MessageDialog, CanInsistOnAnAnswer) {
  Message message;
  message.setAllowClose(false);
  EXPECT_EQ(message.answered({L"key Esc", L"close", L"press OK"}), IDOK);
  Message alone;
  alone.setShowOkButton(false);
  EXPECT_EQ(alone.answered({L"key Enter"}), IDCANCEL);  // the only button is the default one
}

TEST(MessageDialog, RemembersTheCheckBoxWhateverEndsIt) {
  Message message, undecided;
  for (Message* m : {&message, &undecided}) m->setShowCheckBox(true), m->setCheckBoxCaption(L"Don't ask again");
  EXPECT_EQ(message.answered({L"tick 177 on", L"key Esc"}), IDCANCEL);
  EXPECT_TRUE(message.getCheckState());
  EXPECT_EQ(undecided.answered({L"press 177 2", L"key Enter"}), IDOK);
  EXPECT_FALSE(undecided.getCheckState());
}

}  // namespace
