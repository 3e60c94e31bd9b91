// Settings dialogs for dynamic input, i.e. the input fields and tooltips at the cursor.
#pragma once
#include "windows/host_dialog.h"

// Format and visibility of coordinates.
class CKvdlgPointerInputSet final : public CKvUiDialog {
 public:
  explicit CKvdlgPointerInputSet(CWnd* parent = nullptr);

 private:
  int cartesian_ = 0, absolute_ = 0, shownWhen_ = 0;
};

// Which dimensions are shown while a grip is dragged.
class CKvdlgLabelInputSet final : public CKvUiDialog {
 public:
  explicit CKvdlgLabelInputSet(CWnd* parent = nullptr);

 private:
  BOOL OnInitDialog() override;
  void OnOK() override;
  void enableFields();

  int shown_ = 0;
};

// Size and transparency of the tooltips.
class CKvdlgToolPromptFaceSet final : public CKvUiDialog {
 public:
  explicit CKvdlgToolPromptFaceSet(CWnd* parent = nullptr);

 private:
  BOOL OnInitDialog() override;
  void OnHScroll(int code, int position, CWnd* bar) override;
  void fieldChanged(int id) override;

  const OdString widthMessage_, transparencyMessage_;
  int size_ = 0, width_ = 100, transparency_ = 0, scope_ = 0;
};
