/*
 * Answers message dialogs by script and checks their size, which buttons and keys may end them,
 * and what the check box remembers afterwards.
 */
#include "controls/message_dialog.h"

#include <gtest/gtest.h>

#include "windows/dialog_script.h"

namespace {

struct Message : CKvMessageDlg {
  int width = 0, height = 0;
  Message() { addParagraph(L"Purge the layer?"); }
  int answered(std::initializer_list<std::wstring_view> lines) {
    queueWindowLines(lines);
    return DoModal();
  }
  // Each call overwrites the last, so the size of the final layout is left for the test to
  // compare.
  void OnSize(UINT, int wide, int high) override {
    width = wide;
    height = high;
  }
};

TEST(MessageDialog, IsAsLargeAsItsTextAndButtonsNeed) {
  Message plain, longer;
  EXPECT_EQ(plain.answered({L"ok"}), IDOK);
  longer.addParagraph(L"It holds objects that are seen in none of the viewports of this sheet, and one that is locked");
  longer.setOkCaption(L"Purge it and all that is on it");
  // The script finds the button by the beginning of its new caption.
  EXPECT_EQ(longer.answered({L"Purge"}), IDOK);
  EXPECT_GT(longer.width, plain.width + 100);
  EXPECT_LT(longer.width, 500) << "a long text is broken into lines";
  EXPECT_GT(longer.height, plain.height);
}

TEST(MessageDialog, CanInsistOnAnAnswer) {
  Message message;
  message.setAllowClose(false);
  // If Esc or the close command ended the dialog, the result would not be IDOK.
  EXPECT_EQ(message.answered({L"key Esc", L"close", L"press OK"}), IDOK);
  EXPECT_EQ(message.answered({L"key Enter", L"press Cancel"}), IDCANCEL);  // one typed without looking
  Message alone;
  alone.setShowOkButton(false);
  EXPECT_EQ(alone.answered({L"key Enter"}), IDCANCEL);  // the only button is the default one
}

TEST(MessageDialog, RemembersTheCheckBoxWhateverEndsIt) {
  Message message, undecided;
  for (Message* m : {&message, &undecided}) {
    m->setShowCheckBox(true);
    m->setCheckBoxCaption(L"Don't ask again");
  }
  // Esc cancels the dialog, yet the tick is kept and can be read after the dialog has closed.
  EXPECT_EQ(message.answered({L"tick 177 on", L"key Esc"}), IDCANCEL);
  EXPECT_TRUE(message.getCheckState());
  // Pressed twice, the box is off again.
  EXPECT_EQ(undecided.answered({L"press 177 2", L"key Enter", L"key Tab", L"key Enter"}), IDOK);
  EXPECT_FALSE(undecided.getCheckState());
}

}  // namespace
