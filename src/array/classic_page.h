// What both pages of the Array dialog are: fields that are checked when the user leaves them, and a picture beside
// them.
#pragma once
#include "windows/host_dialog.h"

class ArrayPage : public CKvUiDialog {
 public:
  explicit ArrayPage(int templateNumber) : CKvUiDialog(templateNumber) { checkFieldsOnLeaving(); }

  std::function<void()> previewCallback;
  virtual bool validateBeforeClick() = 0;  // also takes the values; false after a message
  bool isInFocusedField(const MSG& click) const;

  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  void fieldLeft(int) override { updatePreview(); }
  void updatePreview() const;
};
