// Base class of both pages of the Array dialog: fields are validated when the user leaves them, and update the preview.
#pragma once
#include "windows/host_dialog.h"

class ArrayPage : public CKvUiDialog {
 public:
  explicit ArrayPage(int templateNumber) : CKvUiDialog(templateNumber) { checkFieldsOnLeaving(); }

  std::function<void()> previewCallback;
  virtual bool validateBeforeClick() = 0;  // also reads the values; false after reporting an error
  bool isInFocusedField(const MSG& click) const;

  BOOL PreTranslateMessage(MSG* message) override;

 protected:
  void fieldLeft(int) override { updatePreview(); }
  void updatePreview() const;
};
